#pragma once

#include "app/commands/CommandItem.h"

#include <optional>

// For commands of programs, on any thread. One that stops or pauses the machine, or releases it again, runs at once and waits for
// no other thread; this gives its result. Empty for all other commands.
std::optional<bool> runAtOnce (CommandID id, CommandArgsStruct* args);

// Before the program ends: ends a run, and switches spindle and coolant off.
void stopMachine();
