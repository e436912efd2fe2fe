#include "app/core/Language.h"
#include "core/Axis.h"
#include "ui/settings/pages/MachinePages.h"
#include "ui/settings/pages/SettingsRows.h"

namespace
{
// "Motor X:"
juce::String motorCaption (int axis)
{
    return Translate ("Set/Motors/Motor") + " " + juce::String::charToString (axisLetterFromIndex (axis)) + ":";
}
}

void SettingsRows::Motors()
{
    Number ("Step Width", &S::motorStepWidth, {1, 1, 100}, {"µs"});
    Toggle ("Enable Pin", &S::motorEnable, "Enable", 90);
    Toggle ("", &S::motorEnableInvert, "Invert", 90).Beside (90);
    Toggle ("", &S::motorEnableEStop, "On EStop", 90).Beside (180);
    Toggle ("", &S::motorEnableDynamic, "Dynamic", 90).Beside (270);
    Separator();
    Heading ("Motor");
    for (int output = 0; output < 9; ++output)
    {
        Choice ("", {&S::motorOutputOrder, output}, Axes())
            .Width (100)
            .Caption (Translated ("Axis Output") + " " + juce::String (output + 1) + ":");
        Toggle ("", {&S::motorOutputReverse, output}, "Reverse", 90).Beside (150);
        Toggle ("", {&S::motorOutputInvert, output}, "Invert", 90).Beside (250);
    }
}

void SettingsRows::StepsPerUnit()
{
    Heading ("StepsPerUnit");
    for (int axis = 0; axis < 9; ++axis)
        Positive ("", {&S::motorStepsPerUnit, axis}, {0.00001, 1, 1000}, Units::steps).Caption (motorCaption (axis));
}

void SettingsRows::MotorSpeed()
{
    Heading ("Max Speed");
    for (int axis = 0; axis < 9; ++axis)
        Positive ("", {&S::motorMaxSpeed, axis}, {0.01, 1, 1000}, Units::perMinute).Caption (motorCaption (axis));
}

void SettingsRows::MotorAcceleration()
{
    constexpr NumberRange range{0.01, 1, 1000};
    Heading ("Max Acceleration").Width (190);
    Heading ("Max Deceleration").Width (190).Beside (200);
    for (int axis = 0; axis < 9; ++axis)
    {
        Positive ("", {&S::motorMaxAcceleration, axis}, range, Units::acceleration).Caption (motorCaption (axis));
        Positive ("", {&S::motorMaxDeceleration, axis}, range, Units::acceleration).Beside (200);
    }
}

// ---- Backlash ----

Form_Settings_MotorsBacklash::Form_Settings_MotorsBacklash (Form_Settings& window, const char* path)
    : Form_SettingsBase (window, path)
{
    Heading ("Backlash");
    for (int axis = 0; axis < 9; ++axis)
        Number ("", {&S::motorBacklash, axis}, {0.00001, 0.01, 5}, Units::length)
            .Caption (motorCaption (axis))
            .OnChange ([=] { BacklashChanged (axis); });
    Separator();
    mode = &Options ("Backlash", &S::motorBacklashType, {"@Disable", "External", "Internal"}, 90)
                .OnChange ([=] { ResetSimulation(); });
    Options ("Simulation", &S::simBacklashEnabled, {"@Disable", "@Enable"}, 90).OnChange ([=] { ResetSimulation(); });
    UpdateMode();
}

void Form_Settings_MotorsBacklash::BacklashChanged (int axis)
{
    // Only this axis: the others may wait for their steps per unit to be set right.
    const auto limited = std::make_unique<SettingsStruct> (settings);
    limited->UpdateDerived();
    settings.motorBacklash[axis] = limited->motorBacklash[axis];
    const double steps = limited->motorBacklashRounded[axis] * limited->motorStepsPerUnit[axis];
    settings.simBacklash[axis] = settings.simBacklash[axis] > 1e-10 ? steps : 0;
    UpdateMode();
    ShowAll();
}

// Compensation needs a backlash.
void Form_Settings_MotorsBacklash::UpdateMode()
{
    const auto& backlash = settings.motorBacklash;
    const bool any = std::any_of (std::begin (backlash), std::end (backlash), [] (double value) { return value != 0; });
    if (! any)
        settings.motorBacklashType = BacklashDisabled;
    mode->Enabled (any).show();
}

void Form_Settings_MotorsBacklash::ResetSimulation()
{
    std::fill (std::begin (settings.simBacklash), std::end (settings.simBacklash), 0.0);
}

// ---- Limits ----

void SettingsRows::MotorLimits()
{
    constexpr NumberRange range{0.0001, 1, 1000};
    constexpr int numbersFirst = 1; // Tab goes from number to number, then to the ticks
    Heading ("Limit", " -").Width (190);
    Heading ("Limit", " +").Width (190).Beside (200);
    for (int axis = 0; axis < 9; ++axis)
    {
        auto& lower = Number ("", {&S::motorLimitNeg, axis}, range, Units::length).Caption (motorCaption (axis));
        lower.control->setExplicitFocusOrder (numbersFirst);
        Toggle ("", {&S::motorLimitNegEn, axis}, "", 25).Beside (175);
        auto& upper = Number ("", {&S::motorLimitPos, axis}, range, Units::length).Beside (200);
        upper.control->setExplicitFocusOrder (numbersFirst);
        Toggle ("", {&S::motorLimitPosEn, axis}, "", 25).Beside (375);
    }
}

void SettingsRows::LimitSwitches()
{
    Heading ("Limit", " -").Width (100);
    Heading ("Limit", " +").Width (100).Beside (140);
    for (int axis = 0; axis < 9; ++axis)
    {
        Choice ("", {&S::motorLimitPinNeg, axis}, Numbers (9)).Width (100).Caption (motorCaption (axis));
        Choice ("", {&S::motorLimitPinPos, axis}, Numbers (9)).Width (100).Beside (140);
    }
    Separator();
    for (int input = 0; input < 9; ++input)
    {
        Toggle ("", {&S::motorLimitPinInv, input}, "Invert", 120)
            .Indent (20)
            .Caption (Translated ("Limit Pin") + " " + juce::String (input + 1) + ":");
        Toggle ("", {&S::motorLimitPinEStop, input}, "EStop", 120).Beside (140);
    }
}
