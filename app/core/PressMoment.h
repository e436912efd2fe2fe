#pragma once

#include <juce_events/juce_events.h>

#include <cmath>

/**
    Knows when somebody made the press that the message thread works on. Where that was held up (by other work, a disk that hangs,
    or with the whole computer), presses arrive late. What they ask for has the permission of their own moment, and none when the
    program has come to a halt or its end since: who pressed saw another machine.
*/
class PressMoment : private juce::Timer
{
public:
    PressMoment();
    ~PressMoment() override;

    /** Somebody has pressed elsewhere than on the display: while one lives, the message thread works for that. */
    class Elsewhere
    {
    public:
        explicit Elsewhere (double moment);
        ~Elsewhere();
        Elsewhere (const Elsewhere&) = delete;
        Elsewhere& operator= (const Elsewhere&) = delete;
    };

    // Any thread. Where no press is handled, it is as if it had come now.

    /** In seconds of the clock. */
    static double Get();
    /** When the key or button went down that now repeats or goes up: somebody decided then. */
    static double GetBegin();
    /** The key or button that the message thread handles right now was down before: it repeats, or goes up. */
    static bool GoesOn();
    /** So long ago that nobody expects any more that it starts something. */
    static bool HasLapsed();
    /** Somebody who pressed then has seen what there is since that time. */
    static bool HasSeen (double since, double pressed = GetBegin());
    /** Since when somebody can see what opened then, or else the main window: each window that closes may have covered it. */
    static double ShownSince (double opened = -HUGE_VAL);
    /** Whoever presses has read what opened then. His own dialog he knows as it opens, but not what has covered and left it. */
    static bool HasRead (double opened, bool isOwn = false);
    /** The machine moved then, or so shortly before that somebody who presses a stop hasn't seen its end. */
    static bool WasMoving();

private:
    void timerCallback() override;
};
