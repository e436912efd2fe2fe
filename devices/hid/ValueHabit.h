#pragma once

#include <cstdint>

/** What a value of a device has been like so far: where it rests, and which of its bits are keys that are held. */
class ValueHabit
{
public:
    /** A report tells it, at that time in seconds. isAtRest: nobody has asked for a jog until now. */
    void Take (double value, double now, bool isAtRest);
    /** Between the two, keys were let go, or the lever: nobody has pushed anything. */
    bool IsLetGo (double before, double now) const;
    /** The bits that the last change has taken away from rest; 0 when it was no push of keys. */
    uint32_t GetPushed() const { return pushed; }
    double GetPrevious() const { return previous; }
    bool IsHeld (uint32_t keys) const { return keys != 0 && (GetKeys (current) & keys) == keys; }

private:
    uint32_t GetKeys (double value) const;

    double rest = 0.0, longestRest = 3.0; // s; another value has to stand for longer
    double current = 0.0, previous = 0.0;
    double begin = -1.0; // s; below 0 until there is a first report
    uint32_t pushed = 0;
};
