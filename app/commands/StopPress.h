#pragma once

#include "app/commands/CommandItem.h"

// A pressed key or input that stops. It waits for no lock, window or message thread, so any thread may call. An emergency stop
// that is in force is released by the same key, but not by a press that is told late.
void obeyStop (CommandID id, bool late);

// Before the program ends: ends a run, and switches spindle and coolant off.
void stopMachine();
