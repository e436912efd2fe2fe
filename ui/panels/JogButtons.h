#pragma once

#include "ui/widgets/Panels.h"

struct JogArrow;
class Comp_JogButtons;

class Comp_JogDrawableButton : public juce::DrawableButton
{
public:
    Comp_JogDrawableButton (const JogArrow& arrow, int axis);

    const int dirMask; // AxisDirMask
    const bool isStep; // else it jogs as long as it is held
};

// The arrows of one axis, or those of two axes around a centre.
class Comp_JogButton : public juce::Component
{
public:
    Comp_JogButton (int axis, bool cross, Comp_JogButtons& listener);
    int GetColumnWidth() const { return width; }

private:
    void AddLetter (int axis, juce::Rectangle<int> bounds, juce::Justification justification);

    const int width;
    std::vector<std::unique_ptr<juce::Component>> parts;
};

// Jogs the machine by mouse. The columns stand in the order of the position rows.
class Comp_JogButtons : public juce::Component, public juce::Button::Listener, private juce::Timer
{
public:
    ~Comp_JogButtons() override;

    void Build(); // from the settings
    int GetPreferredWidth() const { return preferredWidth; }
    void resized() override;
    void mouseDown (const juce::MouseEvent& event) override;

private:
    void buttonClicked (juce::Button*) override {}
    void buttonStateChanged (juce::Button* button) override;
    void timerCallback() override { Tell(); }
    void Tell();
    void VisitColumns (const std::function<void (Comp_JogButton* column, int gap)>& visit) const; // null where a row has none

    std::array<std::unique_ptr<Comp_JogButton>, axisCount> columns;
    int preferredWidth = 0;
    const Comp_JogDrawableButton* held = nullptr;
};
