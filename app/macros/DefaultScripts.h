#pragma once

#include "app/commands/CommandItem.h"

// The program behind a command of the Machine menu where the profile has no script of its own; empty for commands without
// one. A plain function; any thread may call it.
juce::String GetDefaultCommandScript (const CommandItemStruct& item);

// Its parts, by command.
juce::String coordinateScript (CommandID id); // tools, moves, positions and offsets
