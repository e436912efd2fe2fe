#pragma once

#include <juce_core/juce_core.h>
#include <string>

// Built-in programs for where the profile has no script of its own. Plain functions; any thread may call them.

/** The program behind M2 to M6; empty for every other code. An M code inside its own program is the machine's. */
std::string GetDefaultMCodeScript (int code);
juce::String GetDefaultMCodeScriptText (int code);

/** Ends a script that is going to probe without a configured pin, or without a probe in the spindle. */
juce::String GetProbeCheckText (bool checkTool);

/** Ends a script that is going to travel to the tool sensor while its place was never set: that would be machine zero. */
juce::String GetSensorPlaceCheckText();

/** Plain modes and no overrides for a program that moves the machine by itself; the caller's come back at its end. */
extern const char* const machinePreamble;
