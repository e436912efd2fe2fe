#pragma once

#include "ui/dialogs/TransformDialog.h"
#include "ui/widgets/Sliders.h"

// The transformation of the program as numbers: three rows A, B, C of a matrix, whose last column is the shift in millimetres.
class Comp_Trans : public Comp_Transforming
{
public:
    Comp_Trans();

    void OnOK() override;
    void OnCancel() override { preview.TakeBack (MayChange()); }
    void OnButton (juce::Button* button) override;
    void ResizedContent (juce::Rectangle<int> area) override;
    void mouseDown (const juce::MouseEvent& event) override;

    // The line with which a program sets this transformation.
    void Copy() const;
    void Paste();
    void SetAsDefault() const;

    std::array<MySlider, 12> elements; // column by column
    juce::TextButton switchButton, clearButton, redrawButton;

private:
    using Values = std::array<double, 12>;

    void DoubleValueChanged (MyBaseComp* field, double value) override;
    Values GetValues() const;
    void Show (const Interpreter::TransformCls& transform);
    void ShowSwitch();
    void MarkCaption (MyBaseComp* wrong); // null: none is

    TransformPreview preview;
    MySeparatorH line;
};
