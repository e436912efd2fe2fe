#pragma once

/**
    When somebody made the press that arrives now, at the latest. Where the message thread was held up (by a disk that hangs, or with
    the whole computer), presses arrive behind that. Message thread only.
*/
namespace PressMoment
{
/** Called again and again while the thread is free, with what the machine is doing. */
void Beat (bool moving);
/** In seconds of the clock. */
double Get();
/** The machine moved then, or so shortly before that somebody who presses a stop hasn't seen its end. */
bool WasMoving();
}
