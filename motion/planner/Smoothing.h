#pragma once

#include "motion/planner/MotionInterp.h"

#include <deque>

/**
    Programs round the coordinates of their short moves, and so the proportion between the path and a rotary axis changes with
    each of them. At speed no axis can follow that. It runs on a smooth curve beside the programmed points instead, within the
    blend tolerance; the path stays as it is:

        A ^          x .
          |        . '
          |     . x          x  programmed
          |  x '             .  where the axis goes
          |. '
          x-------------------> path

    A curve is a row of moves on which the axis turns one way or stands. It keeps its first and its last point.
*/
class SmoothingCls
{
public:
    explicit SmoothingCls (PlannerServices& plannerServices) : services (plannerServices) {}

    /** A run begins with this record of the ring. */
    void Init (int index);
    /** The path is final up to this record. Returns up to which one the rotary axes are final, too. tolerance: theirs, 0 none. */
    int Follow (int finalIndex, double tolerance);
    /** The moves that it has taken will run as they are. */
    void End();

private:
    /** The end of a move; the first one is where the curve begins. */
    struct Point
    {
        int index;
        double path; // from the beginning of the curve
        double time; // as long as it takes at full speed
        double angle;
        double shift; // along with the direction
    };

    void Add (MotionCmd::Data& record);
    bool CanTake (const MotionCmd::Data& record) const;
    void Settle (bool atEnd);
    double GetReach() const;
    double GetSmoothAngle (size_t index, double reach, bool atEnd) const;
    void Move (const Point& from, const Point& to) const;

    PlannerServices& services;
    std::deque<Point> points;
    size_t next = 0;        // that is not settled
    bool fromBegin = false; // the first of the points is the beginning of the curve
    double direction[3] = {};
    double tolerance = 0.0;
    int followed = 0;
};
