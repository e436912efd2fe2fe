#pragma once

#include "machine/MotionCmd.h"

struct SettingsStruct;

/**
    The last look at a planned position before the controller gets it. Whatever has gone wrong before, the machine must
    not follow a position that its axis can't reach in that time, or that leaves the soft limits.
*/
class PositionGuard
{
public:
    enum Fault
    {
        None,
        NotFinite,
        TooFar,
        OutsideLimits
    };
    struct Finding
    {
        Fault fault = None;
        int axis = 0;
    };

    /** Here the axes stand. */
    void Begin (const double* position);
    /** The position of a move or jog, one cycle after the last one. A position with a fault counts as not sent. */
    Finding Check (const SettingsStruct& settings, const MotionCmd::Data& record, const double* position);

private:
    bool IsLeavingLimits (const SettingsStruct& settings, const MotionCmd::Data& record, int axis, double position) const;

    double last[9] = {};
    double lastStep[9] = {};
    double fastest[9] = {}; // since the run began: what is planned already keeps a limit that has been changed
};
