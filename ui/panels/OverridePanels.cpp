/*
 * Shows the feed and spindle speeds with their override sliders and carries changes both ways. An
 * operator's change runs from a button or the end of a drag through TakeSlider and onChange into
 * the settings. UpdateState brings the settings back through SetValue, which doesn't call
 * onChange, so the two paths can't feed each other. Factors are used outside a row, where 1 is
 * full speed, and percent inside its slider. Heights come from visibility, so a change of
 * visibility has to be followed by a new layout.
 */
#include "ui/panels/OverridePanels.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "core/Live.h"
#include "core/NumberText.h"
#include "motion/engine/MachineState.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
constexpr int fullSpeed = 100; // percent

// Half a percent counts as a change: 1.004 is 0.4 away from 100 and doesn't, 1.01 is 1 away and
// does.
bool isChanged (double factor)
{
    return std::abs (factor * 100 - fullSpeed) >= 0.5;
}
}

// ---- Comp_BasePanelSlider ----

Comp_BasePanelSlider::Comp_BasePanelSlider() : Comp_Base (FrameNone)
{
    label.setJustificationType (juce::Justification::centredRight);
    label.addMouseListener (this, false);
    addAndMakeVisible (label);
    for (auto* button : {&decreaseButton, &increaseButton, &resetButton})
    {
        button->addListener (this);
        addAndMakeVisible (button);
    }
    slider.setSliderStyle (juce::Slider::LinearBar);
    slider.setTextBoxStyle (juce::Slider::NoTextBox, true, 0, 0);
    slider.setRange (1, 250, 0.1);
    slider.setValue (fullSpeed, juce::dontSendNotification);
    slider.addListener (this);
    addAndMakeVisible (slider);
    ShowPercent (fullSpeed);
}

void Comp_BasePanelSlider::ShowPercent (double percent)
{
    label.setText (formatFixed (percent, 1, false) + "%", juce::dontSendNotification);
}

// Shows a factor without calling onChange. During a drag the value field stays as it was, so the
// same factor coming in again returns early and doesn't pull the slider back under the mouse.
// Factors that aren't finite are dropped.
void Comp_BasePanelSlider::SetValue (double factor)
{
    if (factor == value || ! std::isfinite (factor))
        return;
    value = factor;
    ShowPercent (value * 100);
    slider.setValue (value * 100, juce::dontSendNotification);
}

void Comp_BasePanelSlider::TakeSlider()
{
    // The slider has already limited the number to its range. A drag that ends where it began
    // reports nothing.
    const double factor = slider.getValue() / 100;
    if (factor == value)
        return;
    SetValue (factor);
    onChange (factor);
}

void Comp_BasePanelSlider::SetRange (double minimum, double maximum, double newStep)
{
    // Factors become percent: 0.1, 2 and 0.05 give a range from 10 to 200 and a step of 5. The
    // step is taken even when the range is empty or reversed, in which case the slider keeps its
    // former range.
    step = newStep * 100;
    if (maximum > minimum)
        slider.setRange (minimum * 100, maximum * 100, 0.1);
}

void Comp_BasePanelSlider::SetLabelHeight (float pixels)
{
    label.setFont (makeDisplayFontBold (pixels));
}

void Comp_BasePanelSlider::SetColour (juce::Colour newColour)
{
    colour = newColour;
    label.setColour (juce::Label::textColourId, colour);
    for (const int id : {juce::Slider::thumbColourId, juce::Slider::trackColourId, juce::Slider::backgroundColourId,
                         juce::Slider::textBoxTextColourId, juce::Slider::textBoxOutlineColourId})
        slider.setColour (id, colour);

    const auto setIcon = [this] (Comp_DrawableButton& button, const char* name)
    {
        const auto shape = getShape (name);
        button.SetImage (createDrawableFromPathDataSimple (shape.data, shape.bytes, colour, 4, 36));
    };
    setIcon (resetButton, "Reset");
    setIcon (decreaseButton, "Decrease");
    setIcon (increaseButton, "Increase");
    restyleDrawable (extraIcon.get(), colour, -1, 1);
}

void Comp_BasePanelSlider::SetExtraIcon (IconData image)
{
    extraIcon = createToolbarButtonImage ({}, image.data, image.bytes, true, colour, {}, 0, 50, 0.5f, 1, 0, false);
    // Index 0 puts the icon behind the other children, so it doesn't cover the label or the
    // buttons.
    addAndMakeVisible (*extraIcon, 0);
    resized();
}

void Comp_BasePanelSlider::buttonClicked (juce::Button* button)
{
    // The reset button is the case that falls through with 100. With a minimum of 1 and a step of
    // 10, decreasing from 10 asks for 0, which the slider raises to 1, and increasing from there
    // gives 10 again.
    double percent = fullSpeed;
    if (button == &decreaseButton)
        percent = slider.getValue() - step;
    else if (button == &increaseButton) // 1, 10, 20 rather than 1, 11, 21
        percent = slider.getValue() <= slider.getMinimum() && step > slider.getMinimum() ? step : slider.getValue() + step;
    // No notification is sent, so sliderValueChanged doesn't run, and TakeSlider updates the label
    // and reports the change.
    slider.setValue (percent, juce::dontSendNotification); // within its range
    TakeSlider();
}

void Comp_BasePanelSlider::resized()
{
    constexpr int side = 28;
    const int width = getWidth();
    // The slider fills the room between the two step buttons. At a width of 300 the increase
    // button is at 130, and the slider starts at 68 and is 62 wide, so it ends there. Up to 250
    // the slider is left out and the buttons do its work. Up to 233 the increase button stays at
    // 63.
    const int middle = width > 233 ? width - 170 : 63;
    label.setBounds (0, 2, width, 30);
    resetButton.setBounds (6, 0, side, side);
    decreaseButton.setBounds (37, 0, side, side);
    increaseButton.setBounds (middle, 0, side, side);
    if (extraIcon != nullptr)
        extraIcon->setTransformToFit ({float (middle + 34), 4, 20, 20}, juce::RectanglePlacement::centred);
    slider.setBounds (width > 250 ? juce::Rectangle<int> (68, 4, width - 238, 20) : juce::Rectangle<int>());
}

// ---- Comp_BasePanelOvrd ----

Comp_BasePanelOvrd::Comp_BasePanelOvrd (const juce::String& name, int rowCount) : Comp_BasePanel (FrameBottom)
{
    setName (name);
    setWantsKeyboardFocus (true);
    setMouseClickGrabsKeyboardFocus (true);
    for (int i = 0; i < rowCount; ++i)
        addAndMakeVisible (*rows.emplace_back (std::make_unique<Comp_BasePanelSlider>()));
}

void Comp_BasePanelOvrd::SetExpanded (bool newExpanded, bool relayout)
{
    expanded = newExpanded;
    // Rows that are switched off in the settings stay hidden when the panel unfolds.
    for (auto& row : rows)
        row->setVisible (expanded && row->IsEnabled());
    if (! relayout)
        return;
    // Folding changes the preferred height, which the ancestors use to place this panel. The
    // column goes first, because it gives the container its new size, and the container then
    // divides that size.
    auto* container = getParentComponent();
    if (auto* column = container != nullptr ? container->getParentComponent() : nullptr)
        column->resized();
    if (container != nullptr)
        container->resized();
}

int Comp_BasePanelOvrd::GetPreferredHeight() const
{
    if (! isVisible())
        return 0;
    // A folded or disabled row answers 0. With two visible rows the panel is 66 pixels higher than
    // the speed alone.
    int height = Comp_BasePanel::GetPreferredHeight();
    for (const auto& row : rows)
        height += row->GetPreferredHeight();
    return height;
}

void Comp_BasePanelOvrd::SetValueColour (juce::Colour newColour)
{
    Comp_BasePanel::SetValueColour (newColour);
    for (auto& row : rows)
        row->SetColour (newColour);
}

void Comp_BasePanelOvrd::resized()
{
    Comp_BasePanel::resized();
    auto area = getLocalBounds();
    area.removeFromTop (Comp_BasePanel::GetPreferredHeight());
    for (auto& row : rows)
        if (row->isVisible())
            row->setBounds (area.removeFromTop (row->GetPreferredHeight()).translated (0, 2));
}

void Comp_BasePanelOvrd::UpdateSize (int size)
{
    const auto& s = Settings();
    SetValueColour (juce::Colour (s.uiSpeedColorValue));
    UpdateValueFont (float (size));
    // The label size follows the speed's size within bounds: 40 gives 30, raised to 32, times
    // 0.85, so 27.2 pixels.
    for (auto& row : rows)
        row->SetLabelHeight (0.85f * float (juce::jlimit (32, 38, size - 10)));
    // Speeds show one decimal less than positions.
    SetDecimals (s.uiPositionNoOfDecimals - 1);
}

bool Comp_BasePanelOvrd::IsOverridden() const
{
    return std::any_of (rows.begin(), rows.end(), [] (const auto& row) { return isChanged (row->GetValue()); });
}

void Comp_BasePanelOvrd::ShowOverride (bool enabledOnMachine)
{
    const auto& s = Settings();
    // This test is exact, unlike isChanged, so a factor of 1.001 already colours the icon. An
    // override that is disabled on the machine comes first and hides this state.
    const bool active = std::any_of (rows.begin(), rows.end(), [] (const auto& row) { return row->GetValue() != 1; });
    const juce::Colour wanted (! enabledOnMachine ? s.uiSpeedColorBtnAlert : active ? s.uiSpeedColorBtnAct : s.uiSpeedColorBtn);
    if (GetCaptionColour() != wanted)
        SetCaptionColour (wanted);
}

// ---- Comp_FeedPanel ----

Comp_FeedPanel::Comp_FeedPanel() : Comp_BasePanelOvrd ("FeedPanel", 2)
{
    UpdateSettings();
    rows[0]->onChange = [] (double factor) { writeLive (Settings().speedFeedOverride, factor); };
    rows[1]->onChange = [] (double factor) { writeLive (Settings().speedTraverseOverride, factor); };
    SetValue (0);
    // UpdateSettings has loaded the factors into the rows by now, so the panel starts unfolded
    // only if one of them is changed.
    SetExpanded (IsOverridden(), false);
}

void Comp_FeedPanel::UpdateSettings()
{
    const auto& s = Settings();
    UpdateSize (s.uiSpeedSize);
    SetCaptionImage (getPaneIcon ("Feed"), true, juce::Colour (s.uiSpeedColorBtn));

    // The range comes before the value, because the slider limits a value to the range it has at
    // that moment.
    rows[0]->SetRange (s.uiSpeedOverrideFeedMin, s.uiSpeedOverrideFeedMax, s.uiSpeedOverrideFeedStep);
    rows[0]->SetValue (s.speedFeedOverride);
    // Bit 0 shows the feed row and bit 1 the traverse row, so 3 shows both.
    rows[0]->SetEnabled ((s.uiSpeedOverrideSlider & 1) != 0);
    rows[1]->SetExtraIcon (getPaneIcon ("Traverse"));
    rows[1]->SetRange (s.uiSpeedOverrideTraverseMin, s.uiSpeedOverrideTraverseMax, s.uiSpeedOverrideTraverseStep);
    rows[1]->SetValue (s.speedTraverseOverride);
    rows[1]->SetEnabled ((s.uiSpeedOverrideSlider & 2) != 0);
    // Applies the new enabled flags to the visibility without changing the fold. The caller does
    // the layout.
    SetExpanded (IsExpanded(), false);
}

void Comp_FeedPanel::UpdateState()
{
    if (! isShowing())
        return;
    SetValue (mmToDisplayUnits (Globals().machineState->GetSpeed() * 60));
    rows[0]->SetValue (readLive (Settings().speedFeedOverride));
    rows[1]->SetValue (readLive (Settings().speedTraverseOverride));
    ShowOverride (Globals().machineState->IsSpeedOverrideEnabled());
}

// ---- Comp_SpindlePanel ----

Comp_SpindlePanel::Comp_SpindlePanel() : Comp_BasePanelOvrd ("SpindlePanel", 1)
{
    UpdateSettings();
    rows[0]->onChange = [] (double factor)
    {
        writeLive (Settings().speedSpindleOverride, factor);
        // Storing the factor isn't enough for the spindle: the command is needed as well, while
        // the feed rows only write their setting.
        Globals().commands->machine_ApplySpindleOverride();
    };
    SetValue (0);
    SetExpanded (IsOverridden(), false);
}

void Comp_SpindlePanel::UpdateSettings()
{
    const auto& s = Settings();
    UpdateSize (s.uiSpindleSize);
    SetCaptionImage (getPaneIcon ("Spindle"), true, juce::Colour (s.uiSpeedColorBtn));
    rows[0]->SetRange (s.uiSpindleOverrideMin, s.uiSpindleOverrideMax, s.uiSpindleOverrideStep);
    rows[0]->SetValue (s.speedSpindleOverride);
    SetExpanded (IsExpanded(), false);
}

void Comp_SpindlePanel::UpdateState()
{
    if (! isShowing())
        return;
    SetValue (Globals().machineState->GetSpindleUISpeed());
    rows[0]->SetValue (readLive (Settings().speedSpindleOverride));
    ShowOverride (Globals().machineState->IsSpindleOverrideEnabled());
}

// ---- Comp_SpeedPanels ----

Comp_SpeedPanels::Comp_SpeedPanels() : Comp_Base (FrameBox)
{
    setName ("SpeedPanels");
    addAndMakeVisible (feed);
    addAndMakeVisible (spindle);
    Globals().stateManager->AddUIState (this);
}

Comp_SpeedPanels::~Comp_SpeedPanels()
{
    // The state manager holds a plain pointer to this panel, so it has to be taken out before the
    // panel goes.
    Globals().stateManager->RemoveUIState (this);
}

void Comp_SpeedPanels::UpdateSettings()
{
    const auto& s = Settings();
    const juce::Colour outline (s.uiColorOutline);
    SetBackgroundColour (juce::Colour (s.uiSpeedColorBack));
    SetFrameColour (outline);
    for (Comp_BasePanelOvrd* panel : {static_cast<Comp_BasePanelOvrd*> (&feed), static_cast<Comp_BasePanelOvrd*> (&spindle)})
    {
        panel->SetBackgroundColour (juce::Colours::transparentBlack);
        panel->SetFrameColour (outline);
        panel->UpdateSettings();
    }
    // Visibility is settled before the frames and the layout, since both depend on it. The spindle
    // draws a line on top only when the feed is above it.
    feed.setVisible (s.uiSpeedPanel != 0);
    spindle.setVisible (s.uiSpindlePanel != 0);
    setVisible (feed.isVisible() || spindle.isVisible());
    feed.SetFrameStyle (FrameNone);
    spindle.SetFrameStyle (feed.isVisible() ? FrameTop : FrameNone);
    resized();
    repaint();
}

void Comp_SpeedPanels::UpdateState()
{
    feed.UpdateState();
    spindle.UpdateState();
}

int Comp_SpeedPanels::GetPreferredHeight() const
{
    // The gap counts only between two visible panels. A hidden panel answers 0, so the sum needs
    // no further cases.
    const int gap = feed.isVisible() && spindle.isVisible() ? Settings().uiGap2 : 0;
    return feed.GetPreferredHeight() + gap + spindle.GetPreferredHeight();
}

void Comp_SpeedPanels::resized()
{
    auto area = getLocalBounds();
    area.removeFromLeft (Settings().uiGap);
    area.removeFromRight (18); // in line with the positions, which have a scroll bar there
    if (feed.isVisible())
    {
        feed.setBounds (area.removeFromTop (feed.GetPreferredHeight()));
        area.removeFromTop (Settings().uiGap2);
    }
    if (spindle.isVisible())
        spindle.setBounds (area.removeFromTop (spindle.GetPreferredHeight()));
}
