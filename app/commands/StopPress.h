#pragma once

#include "app/commands/CommandItem.h"

#include <optional>

// A pressed key or input that stops. It waits for no lock, window or message thread, so any thread may call. An emergency stop
// that is in force is released by the same key, but not by a press that is told late.
void obeyStop (CommandID id, bool late);

// For programs, on any thread. What stops or pauses the machine, or sends it on after a pause, waits for nobody either, and this
// gives its result. Empty for all other commands.
std::optional<bool> runAtOnce (CommandID id, CommandArgsStruct* args);

// Before the program ends: ends a run, and switches spindle and coolant off.
void stopMachine();
