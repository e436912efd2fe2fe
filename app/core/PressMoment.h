#pragma once

#include <juce_events/juce_events.h>

/**
    Tells when somebody made the press that arrives now, at the latest. Where the message thread was held up (by other work,
    a disk that hangs, or with the whole computer), presses arrive behind that.
*/
class PressMoment : private juce::Timer
{
public:
    PressMoment();
    ~PressMoment() override;

    // Any thread:

    /** In seconds of the clock. */
    static double Get();
    /** So long ago that nobody expects any more that it starts something. */
    static bool HasLapsed();
    /** The machine moved then, or so shortly before that somebody who presses a stop hasn't seen its end. */
    static bool WasMoving();

private:
    void timerCallback() override;
};
