#pragma once

#include "app/commands/CommandItem.h"

#include <optional>

// For programs, on any thread. What stops or pauses the machine, or releases it again, waits for nobody, and this gives its result.
// Empty for all other commands.
std::optional<bool> runAtOnce (CommandID id, CommandArgsStruct* args);

// Before the program ends: ends a run, and switches spindle and coolant off.
void stopMachine();
