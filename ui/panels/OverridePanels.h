/*
 * Builds a panel from a speed and a set of slider rows, and stacks two such panels in a box. The
 * concrete panels connect each row's onChange to a setting, and the shared base handles folding,
 * height and the warning colour. Rows are made once in the constructor and are then only shown or
 * hidden.
 */
#pragma once

#include "ui/panels/BasePanel.h"

// Changes one override factor in percent, by a slider and by buttons.
class Comp_BasePanelSlider : public Comp_Base, private juce::Button::Listener, private juce::Slider::Listener
{
public:
    Comp_BasePanelSlider();

    void SetValue (double factor);
    double GetValue() const { return value; }
    void SetRange (double minimum, double maximum, double newStep); // factors
    void SetEnabled (bool newEnabled) { enabled = newEnabled; }     // others are never shown
    bool IsEnabled() const { return enabled; }
    void SetColour (juce::Colour newColour);
    void SetExtraIcon (IconData image);
    void SetLabelHeight (float pixels);

    // Being 0 when hidden lets the parent add up its rows without asking which are shown.
    int GetPreferredHeight() const override { return isVisible() ? 33 : 0; }
    void resized() override;

    // Has to be set before the operator can use the row, since TakeSlider calls it without a test.
    std::function<void (double factor)> onChange; // by the operator

private:
    void buttonClicked (juce::Button* button) override;
    // While dragging, only the label follows. The factor is taken when the drag ends, so values in
    // between never reach the settings.
    void sliderValueChanged (juce::Slider*) override { ShowPercent (slider.getValue()); }
    void sliderDragEnded (juce::Slider*) override { TakeSlider(); }
    void TakeSlider();
    void ShowPercent (double percent);

    bool enabled = true;
    // The last factor taken, where 1 is 100 percent, unlike the slider and the step.
    double value = 1;
    double step = 10; // percent
    juce::Colour colour;
    std::unique_ptr<juce::Drawable> extraIcon;
    juce::Label label;
    Comp_DrawableButton decreaseButton, increaseButton, resetButton;
    juce::Slider slider;
};

// A speed, and below it the overrides. A click on the icon folds them.
class Comp_BasePanelOvrd : public Comp_BasePanel
{
public:
    Comp_BasePanelOvrd (const juce::String& name, int rowCount);

    bool IsExpanded() const { return expanded; }
    void SetExpanded (bool newExpanded, bool relayout); // relayout: of the whole column
    int GetPreferredHeight() const override;
    void SetValueColour (juce::Colour newColour) override;
    void resized() override;

protected:
    void UpdateSize (int size);
    void ShowOverride (bool enabledOnMachine);
    bool IsOverridden() const;

    std::vector<std::unique_ptr<Comp_BasePanelSlider>> rows;

private:
    void buttonClicked (juce::Button*) override { SetExpanded (! expanded, true); }

    bool expanded = true;
};

// Row 0 is the feed override and row 1 the traverse override.
class Comp_FeedPanel : public Comp_BasePanelOvrd
{
public:
    Comp_FeedPanel();
    void UpdateSettings() override;
    void UpdateState() override;
};

// Its one row changes the spindle override.
class Comp_SpindlePanel : public Comp_BasePanelOvrd
{
public:
    Comp_SpindlePanel();
    void UpdateSettings() override;
    void UpdateState() override;
};

// Hides itself when both panels are switched off.
class Comp_SpeedPanels : public Comp_Base
{
public:
    Comp_SpeedPanels();
    ~Comp_SpeedPanels() override;

    void UpdateSettings() override;
    void UpdateState() override;
    int GetPreferredHeight() const override;
    void resized() override;

    Comp_FeedPanel feed;
    Comp_SpindlePanel spindle;
};
