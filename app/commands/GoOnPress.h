#pragma once

#include "app/commands/CommandItem.h"
#include "app/core/PressMoment.h"

// Presses that make a machine go on, by whatever key, button or input. They count only when whoever pressed can have seen what it
// rests for: the second of two quick ones was meant for the machine as it was before.

/** This command would send on a machine that nobody has seen at rest. Any thread. */
bool isTooEarly (CommandID id);

/** The machine asks something on the screen, from now on. Message thread. */
void questionShown();
bool isQuestionSeen (double pressed = PressMoment::GetBegin());

/** Start also is the OK for what the machine asks. Any thread. */
void answerOK();
