#pragma once

#include "ui/dialogs/TransformDialog.h"
#include "ui/widgets/Sliders.h"

// Adds one step to the transformation of the program, about the program's zero point.
class Comp_Step : public Comp_Transforming
{
public:
    void OnOK() override;
    void ResizedContent (juce::Rectangle<int> area) override;

protected:
    Comp_Step (const juce::String& name, int fieldsLeft);

    void AddField (MyBaseComp& field, juce::Component& component, const juce::String& caption);
    void AddSlider (MySlider& slider, const juce::String& caption, const juce::String& unitsText, double value);

    // False: nothing to do, or it can't be taken back.
    virtual bool AddStep (Interpreter::TransformCls& transform) const = 0;

private:
    const int fieldsLeft;
    std::vector<juce::Component*> fields;
};

class Comp_Shift : public Comp_Step
{
public:
    Comp_Shift();

    std::array<MySlider, 3> shift; // in display units
    MyComboBox source;

private:
    bool AddStep (Interpreter::TransformCls& transform) const override;
    void IntValueChanged (MyBaseComp* field, int id) override;
};

class Comp_Scale : public Comp_Step
{
public:
    Comp_Scale();

    std::array<MySlider, 3> factors;

private:
    bool AddStep (Interpreter::TransformCls& transform) const override;
};

class Comp_Rotate : public Comp_Step
{
public:
    Comp_Rotate();

    std::array<MySlider, 3> angles; // XY, YZ, ZX

private:
    bool AddStep (Interpreter::TransformCls& transform) const override;
};

class Comp_Mirror : public Comp_Step
{
public:
    Comp_Mirror();

    std::array<MyRadioButton, 3> axes;

private:
    bool AddStep (Interpreter::TransformCls& transform) const override;
};
