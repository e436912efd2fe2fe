#pragma once

#include "core/Permission.h"

#include <map>
#include <set>

/**
    Where a value of a device rests, as far as it has been seen, and where it is now. It may tell the place of a lever or a hat,
    the number of a key, or many keys and switches at once, each with its own bits.
*/
class ValueHabit
{
public:
    /** A report tells it, at that time in seconds. Until then somebody has asked for a jog, or not. */
    void Take (double value, double now, bool asks, const Permission& heard);
    double GetRest() const { return rest; }
    double GetValue() const { return current; }
    /** The place nearest to rest where it has been since the last stop, if it can have been let go there; else where it is. */
    double GetStart() const;
    /** Nobody has touched it there for a while: it may be beside its rest because of a switch that shares the value with keys. */
    bool HasRestedAt (double place) const;
    /** It may have been held since before, as behind a stop. */
    void Forget() { since = Permission::None(); }
    struct Ways
    {
        unsigned forward = 0, back = 0; // a bit for each axis
    };
    /**
        The device asks for a jog again. Until somebody has left a lever or a hat alone for a while, it rests where he has passed
        from one way to the opposite one: neither a place between two directions nor a brake beside it leads there. What would ask
        for no other way at 0 is a switch, and rests there.
    */
    void BeginJog (const Ways& ways, bool isOtherAtZero);
    double GetPrevious() const { return previous; }
    /** A key that had changed the value so is still held, though another one beside it may have changed it since. */
    bool IsHeld (double before, double pressed) const;

private:
    void NoteStay (double now, bool asks);
    void NotePlace (const Permission& heard);
    bool IsNoise (double value) const;
    bool IsLetGo (double from, double place) const;

    double rest = 0.0, current = 0.0, previous = 0.0;
    double last = 0.0, lastJog = 0.0; // s; the last report, and the last one while a jog was asked for
    double stay = 0.0;                // s that count of the current one
    int reports = 0;                  // of the current one
    bool isTouched = false;
    bool isRestSeen = false;        // it has been left alone there
    bool isDirection = false;       // a lever or a hat
    std::map<double, double> pause; // s; at each value since a jog was asked for
    Ways lastWays;
    std::map<double, Ways> waysAround; // the jogs in front of and behind each place
    std::map<double, double> stays;    // s; at each value while no jog was asked for
    double lowest = 0.0, highest = 0.0;
    bool isLever = false;    // it tells more different values than keys would
    std::set<double> places; // where it has been
    Permission since;
};
