#pragma once

#include "app/commands/CommandItem.h"

// The program behind a command of the Machine menu where the profile has no script of its own; empty for commands without
// one. Plain functions; any thread may call them.
juce::String GetDefaultCommandScript (const CommandItemStruct& item);

// Its parts: tools, moves, positions and offsets; machining cycles; probing; homing and gantry squaring. They know commands by
// the numbers in CommandTable.cpp, not by name.
juce::String coordinateScript (CommandID id);
juce::String cycleScript (CommandID id);
juce::String measureScript (CommandID id);
juce::String homeScript (CommandID id);
