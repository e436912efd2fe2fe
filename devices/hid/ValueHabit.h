#pragma once

#include <map>

/** Where a value of a device rests, as far as it has been seen, and where it is now. */
class ValueHabit
{
public:
    /** A report tells it, at that time in seconds. The one before has asked for a jog, or not. */
    void Take (double value, double now, bool asks);
    double GetRest() const { return rest; }
    double GetValue() const { return current; }
    /** From one to the other, a key or lever was let go, be it a part of the way: nobody has pushed it. */
    bool IsLetGo (double before, double now) const;
    double GetPrevious() const { return previous; }
    /** A key that had changed the value so is still held, though another one beside it may have changed it since. */
    bool IsHeld (double before, double pressed) const;

private:
    double rest = 0.0, current = 0.0, previous = 0.0;
    double last = 0.0, stay = 0.0; // s; the last report, and how long it has stood there
    int reports = 0;               // of the current one
    bool isTouched = false;
    bool askedBefore = false, drives = false;   // a jog, by having come there
    std::map<double, double> stays{{0.0, 3.0}}; // s; at each value, but for those that drive a jog
};
