/*
 * Shows the jog speed as an editable value and offers jogging by mouse, in a strip above the value
 * or in a call-out opened by a click. Settings keep lengths in mm and the speed in mm/s; they
 * become display units, per minute for the speed, only on the way to the screen. UpdateSettings
 * decides whether the strip is visible, and height and layout follow from that. A typed speed
 * leaves as a command, while the menu's presets are written straight to the live settings.
 */
#include "ui/panels/JogPanel.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "core/Live.h"
#include "core/NumberText.h"
#include "motion/engine/JogDevice.h"
#include "ui/widgets/TypedNumber.h"

namespace
{
constexpr int buttonsHeight = 120;

// With another value of uiJogPanel the strip stays hidden and a click opens nothing.
enum JogPanelMode
{
    ButtonsInCallOut = 1,
    ButtonsEmbedded = 2
};

juce::String lengthText (double mm)
{
    return juce::String (formatFixed (mmToDisplayUnits (mm), Settings().uiPositionNoOfDecimals, true)) + " " + displayUnitsText();
}

// The current value, and a tenth, all and ten times of the default to choose from.
void addPresets (juce::PopupMenu& menu, const char* title, double SettingsStruct::*current, double preset)
{
    // This entry only shows the value; choosing it does nothing.
    menu.addItem (Translate (title) + ": " + lengthText (Settings().*current), [] {});
    // A default of 1 mm gives 0.1, 1 and 10 mm.
    for (const double value : {preset / 10, preset, preset * 10})
        menu.addItem ("->    " + lengthText (value), [current, value] { writeLive (Settings().*current, value); });
}
}

Comp_JogPanel::Comp_JogPanel() : Comp_BasePanel (FrameBox)
{
    setName ("JogPanel");
    addChildComponent (jogButtons);
    SetValue (0);
    UpdateSettings();
    Globals().stateManager->AddUIState (this);
}

Comp_JogPanel::~Comp_JogPanel()
{
    Globals().stateManager->RemoveUIState (this);
}

void Comp_JogPanel::UpdateState()
{
    // 50 mm/s is shown as 3000 when the display unit is mm.
    SetValue (mmToDisplayUnits (readLive (Settings().jogSpeed) * 60));
}

void Comp_JogPanel::UpdateSettings()
{
    const auto& s = Settings();
    SetBackgroundColour (juce::Colour (s.uiJogColorBack));
    SetFrameColour (juce::Colour (s.uiColorOutline));
    SetValueColour (juce::Colour (s.uiJogColorValue));
    UpdateValueFont (float (s.uiJogSize));
    SetCaptionImage (getShape ("Jog"), false, juce::Colour (s.uiJogColorBtn));
    SetDecimals (s.uiPositionNoOfDecimals - 1);

    const bool embedded = s.uiJogPanel == ButtonsEmbedded;
    if (embedded)
        jogButtons.Build();
    jogButtons.setVisible (embedded);
    // setBounds calls resized() only when the size changes, so new columns of the same total width
    // would stay without a layout.
    jogButtons.resized();
    resized();
    repaint();
}

int Comp_JogPanel::GetPreferredHeight() const
{
    return Comp_BasePanel::GetPreferredHeight() + (jogButtons.isVisible() ? Settings().uiGap2 + buttonsHeight : 0);
}

void Comp_JogPanel::resized()
{
    auto area = getLocalBounds();
    if (jogButtons.isVisible())
    {
        const auto strip = area.removeFromTop (buttonsHeight);
        const int width = juce::jmax (1, jogButtons.GetPreferredWidth());
        const float scale = juce::jmin (1.0f, float (strip.getWidth()) / float (width)); // smaller where many axes don't fit
        // The buttons keep their full width and are shrunk about the strip's centre. In a strip of
        // 200, a width of 400 spans -100 to 300 and at scale 0.5 lands on 0 to 200.
        jogButtons.setTransform (
            juce::AffineTransform::scale (scale, scale, float (strip.getCentreX()), float (strip.getCentreY())));
        jogButtons.setBounds (strip.withSizeKeepingCentre (width, strip.getHeight()));
        area.removeFromTop (Settings().uiGap2);
    }
    LayOutValues (area.withTrimmedRight (17)); // in line with the positions, which have a scroll bar there
}

void Comp_JogPanel::buttonClicked (juce::Button*)
{
    if (Settings().uiJogPanel != ButtonsInCallOut)
        return;
    // The call-out takes ownership, so each click builds a new set from the current settings.
    auto buttons = std::make_unique<Comp_JogButtons>();
    buttons->Build();
    buttons->setName ("Jog");
    buttons->setSize (buttons->GetPreferredWidth(), buttonsHeight);
    juce::CallOutBox::launchAsynchronously (std::move (buttons), getScreenBounds(), nullptr);
}

void Comp_JogPanel::EditJogSpeed()
{
    const auto& s = Settings();
    OpenValueEditor (-1, Command::setJogSpeed, GetValue(), juce::Colour (s.uiJogColorBtn), juce::Colour (s.uiJogColorBack));
}

void Comp_JogPanel::ValueEntered (const juce::String& text, CommandID command)
{
    constexpr double slowest = 0.01, fastest = 1000000; // mm/s
    const double typed = typedNumber (text);
    if (! std::isfinite (typed) || typed <= 0)
        return;
    // The limits apply after the conversion: 3000 mm/min becomes 50 mm/s, and 0.1 mm/min is raised
    // to 0.01 mm/s. The value is then set again from the result, so the panel shows 0.6 and not
    // what was typed.
    const double speed = juce::jlimit (slowest, fastest, cutToFourDecimals (displayUnitsToMm (typed / 60)));
    SetValue (mmToDisplayUnits (speed * 60));
    auto args = CommandArgsStruct::WithValue (speed);
    Globals().commands->ExecutePressed (command, &args);
}

void Comp_JogPanel::ShowPopupMenu (juce::Point<int> screenPosition)
{
    const auto& s = Settings();
    juce::PopupMenu menu;
    addPresets (menu, "Set/Jogging/Current Step", &SettingsStruct::jogStep, s.jogStepDef);
    menu.addSeparator();
    addPresets (menu, "Set/Jogging/Current Round", &SettingsStruct::jogRound, s.jogRoundDef);
    menu.addItem ("->    " + Translate ("Disable"), [] { writeLive (Settings().jogRound, 0.0); });
    menu.showMenuAsync (
        juce::PopupMenu::Options().withTargetComponent (this).withTargetScreenArea ({screenPosition.x, screenPosition.y, 0, 0}));
}
