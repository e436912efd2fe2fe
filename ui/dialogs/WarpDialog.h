/*
 * Declares the dialog for the warp points, which is also the model of its own table. The points
 * aren't held here: the table asks for them row by row and the methods fetch them from the
 * program's state. What the dialog shares with other threads is the flag that tells whether it is
 * open.
 */
#pragma once

#include "ui/dialogs/TransformDialog.h"
#include "ui/widgets/Sliders.h"

#include <atomic>

// The measured surface that programs follow. Everything takes effect at once.
class Comp_Warp : public Comp_Transforming, private juce::TableListBoxModel
{
public:
    Comp_Warp();
    ~Comp_Warp() override;

    static bool IsOpen() { return open; } // any thread

    void OnOK() override {}
    void OnButton (juce::Button* button) override;
    void ResizedContent (juce::Rectangle<int> area) override;

    MySlider resolution; // in millimetres
    juce::Label count;
    juce::TextButton switchButton, clearButton, fileButton, pointsButton;

private:
    // Asked by the timer, by clicks and by the Return key of the base class.
    bool MayChange() const override { return IsAtRest(); }
    void DoubleValueChanged (MyBaseComp* field, double value) override;
    int getNumRows() override;
    void paintRowBackground (juce::Graphics& g, int row, int width, int height, bool selected) override;
    void paintCell (juce::Graphics& g, int row, int column, int width, int height, bool selected) override;

    void Take (const std::vector<POSITION>& points);
    void Refresh();

    static std::atomic<bool> open;
    juce::Label resolutionLabel;
    juce::TableListBox table;
};
