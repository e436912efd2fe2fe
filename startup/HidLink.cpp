#include "startup/HidLink.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"

SettingsStruct& HidLink::GetSettings()
{
    return Settings();
}

MachineStateCls& HidLink::GetMachine()
{
    return *globals.machineState;
}

JogDeviceCls& HidLink::GetJog()
{
    return *globals.jogDevice;
}

Kestrovan::ExpressionUtils::Evaluator& HidLink::GetEvaluator()
{
    return *globals.evaluator;
}

juce::File HidLink::GetProfileFolder()
{
    return globals.GetProfileFolder();
}

void HidLink::PrintLine (const juce::String& text)
{
    globals.PrintLine (text, true);
}

void HidLink::SetStatusText (const juce::String& text)
{
    globals.SetStatusText (Translate (text));
}

void HidLink::LoadPendantKeys()
{
    keys.Load (globals.GetProfileFolder().getChildFile ("Handwheel.txt"));
}

// A wheel that stands still also reports: the spindle must not get its speed anew each time.
void HidLink::ChangeOverride (Override which, double by)
{
    auto& commands = *globals.commands;
    auto args = CommandArgsStruct::WithValue (by);
    if (by != 0.0)
    {
        if (which == Feed)
            commands.machine_OverrideFeedIncrease (&args);
        else if (which == Traverse)
            commands.machine_OverrideTraverseIncrease (&args);
        else
            commands.machine_OverrideSpindleIncrease (&args);
    }
    if (which == Spindle)
        commands.machine_OverrideSpindleEnsureVisible();
    else
        commands.machine_OverrideSpeedEnsureVisible();
}

void HidLink::ResetOverride (Override which)
{
    auto& commands = *globals.commands;
    if (which == Feed)
        commands.machine_OverrideFeedReset (nullptr);
    else if (which == Traverse)
        commands.machine_OverrideTraverseReset (nullptr);
    else
        commands.machine_OverrideSpindleReset (nullptr);
}
