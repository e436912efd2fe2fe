#pragma once

#include "app/core/PressMoment.h"

// Presses that answer what the machine asks, by whatever key, button or input. They count only when whoever pressed can have seen
// the question.

/** The machine asks something on the screen, from now on. Message thread. */
void questionShown();
bool isQuestionSeen (double pressed = PressMoment::GetBegin());

/** Start also is the OK for what the machine asks. Any thread. */
void answerOK();
