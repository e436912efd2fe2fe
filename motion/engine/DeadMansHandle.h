#pragma once

/**
    A jog lasts while its source holds it: a key, a button, an input, a stick. Whatever ends the jog, the source has to let go
    before it can move the axes again. Times are in seconds of the clock.
*/
class DeadMansHandle
{
public:
    /** A window or device that is held up for longer can't tell of a release. */
    static constexpr double longestSilence = 0.4;

    /**
        silence: how long a jog goes on without news of its source. rest: how long the source must have asked for nothing, after
        something else has ended its jog, before it can begin another one.
    */
    explicit DeadMansHandle (double silence = longestSilence, double rest = 0.0) : mostSilence (silence), leastRest (rest) {}

    /** Called by the source, again and again. mayBegin: false where the press isn't meant for the machine. */
    void Tell (bool isHeldNow, bool mayBegin, double now)
    {
        if (isHeld && now - lastTold > mostSilence)
            isSpent = true; // it may have been released meanwhile, and pressed for something else
        if (! isHeld && now - lastHeld >= leastRest)
            isSpent = false;
        if (isHeldNow && ! isHeld && ! mayBegin)
            isSpent = true;
        isHeld = isHeldNow;
        lastTold = now;
        if (isHeld)
            lastHeld = now;
    }

    /** A stop, a program, a dialog or another source has the machine. */
    void Spend() { isSpent = true; }

    bool IsHeld() const { return isHeld; }
    bool MayMove (double now) const { return isHeld && ! isSpent && now - lastTold <= mostSilence; }

private:
    double mostSilence, leastRest;
    bool isHeld = false, isSpent = false;
    double lastTold = -1e9, lastHeld = -1e9;
};
