#pragma once

#include "core/Position.h"

/** Walks an arc or helix in equal angle steps, as many as keep the chords within a tolerance. */
class ArcStepperCls
{
public:
    /** The travel is what every axis moves over the whole sweep; returns the number of steps. */
    int Init (const POSITION& start, const VECTOR& centre, const POSITION& travel, const VECTOR& axis, double sweep,
              double radius, double tolerance);
    /** True for the last point, which is the exact end. */
    bool Next (POSITION& out);

private:
    POSITION relativeStart;
    POSITION travelPerRadian;
    VECTOR centre;
    VECTOR axis;
    int direction = 1;
    double sweep = 0.0;
    double angle = 0.0;
    double angleStep = 0.0;
    int stepsTaken = 0;
    int stepCount = 0;
};
