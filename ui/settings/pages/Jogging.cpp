/*
 * Builds the jogging pages: defaults and pins, keyboard, and handwheel. The ranges for speed and
 * rounding are shared, so a change to one of them reaches several rows. The handwheel page works
 * on arrays, with one element for each of 5 modes and 9 axes.
 */
#include "app/core/Globals.h"
#include "devices/hid/HidManager.h"
#include "ui/settings/pages/SettingsRows.h"

namespace
{
constexpr NumberRange speed{0.01, 1, 10000}, rounding{0.001, 1, 5};
}

void SettingsRows::Jogging()
{
    Number ("Default Speed", &S::jogSpeedDef, speed, Units::perMinute);
    Number ("Default Step", &S::jogStepDef, {0.001, 1, 25}, Units::length);
    Number ("Default Round", &S::jogRoundDef, rounding, Units::length);
    Separator();
    Toggle ("Probe Lock", &S::jogProbeLock, "Enable", 90);
    Separator();
    // The order is that of the array elements: "1" is element 0, "SHIFT" 8 and "ALT2" 10. A name
    // put in between would shift the stored values of those after it.
    const char* const pins[] = {"1", "2", "3", "4", "5", "6", "7", "8", "SHIFT", "ALT1", "ALT2"};
    int element = 0;
    for (const auto* pin : pins)
        Toggle ("", {&S::jogPinInvert, element++}, "Invert", 150).Indent (20).Caption (Translated ("Jog Pin") + " " + pin + ":");
}

void SettingsRows::Keyboard()
{
    Title ("Set/Jogging:Keyboard/Jogging Keyboard");
    Number ("Speed", &S::jogSpeedKbd, speed, Units::perMinute);
    Number ("PotCenter", &S::jogPotCenter, {1, 1, 1023});
}

void SettingsRows::Handwheel()
{
    for (int mode = 0; mode < 5; ++mode)
    {
        auto& steps = Toggle ("", {&S::ioMPGModeStep, mode}, "", 60)
                          .Caption (Translated ("Mode") + " " + juce::String (mode + 1) + ":  " + Translated ("Step"));
        Number ("Speed", {&S::ioMPGModeSpeed, mode}, speed, Units::perMinute).Width (120).Beside (90).widget->SetUnitsText ({});
        auto& distance = Number ("Step", {&S::ioMPGModeRound, mode}, rounding, Units::length).Width (120).Beside (280);
        distance.widget->SetUnitsText ({});
        // One field serves as step or as rounding, depending on the toggle. The mode is captured
        // by value because the loop variable is gone when the handler runs.
        const auto name = [this, mode, &distance]
        { distance.Caption (Translated (settings.ioMPGModeStep[mode] != 0 ? "Step" : "Round") + ":"); };
        name();
        steps.OnChange (name);
    }
    Separator();
    for (int axis = 0; axis < 9; ++axis)
    {
        // Stores a sign, -1 for reversed and 1 otherwise. Only the first toggle has a caption; the
        // others follow 25 apart, the last at 200.
        auto& reverse = Toggle (axis == 0 ? "Reverse" : "", {&S::ioMPGAxisDir, axis}, "", 25).OnlyFor (-1, 1);
        if (axis > 0)
            reverse.Beside (25 * axis);
    }
    Separator();
    Heading ("Wireless Handwheel");
    auto pendant = std::make_unique<MyRadioButton>();
    // Shows whether there is a pendant at the moment the page is built. The row has no field in
    // the settings and is disabled.
    pendant->AddItem (Translated ("@Enable"), Globals().hidManager->HasPendant(), false, 90);
    Add ("", std::move (pendant)).Enabled (false);
    Separator();
    Heading ("Ctrl Handwheel");
    Toggle ("", &S::ioMPGEnabled, "@Enable", 90);
    Number ("PPR", &S::ioMPGPPR, {1, 1, 6000});
    Toggle ("", &S::ioMPGReverse, "Reverse", 120).Beside (170);
}
