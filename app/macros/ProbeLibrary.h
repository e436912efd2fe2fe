#pragma once

#include <juce_core/juce_core.h>
#include <string>

// The subprograms o100 to o192, which probe the workpiece or a tool sensor and leave what they measure in system parameters.
// Empty for every other number. Plain functions; any thread may call them.
std::string GetDefaultSubprogram (int number);
juce::String GetDefaultSubprogramText (int number);
bool GetDefaultSubprogramName (int number, juce::String& name);

/** Lines that set #<poswx> and #<poswy> to the measured X and Y in the work coordinates that hold now. */
extern const char* const measuredPlace;
