/*
 * Measures how far a position lies from the programmed path of one record, taking one group of
 * three axes at a time. Lines, and the groups beside an arc, go to the segment distance, while the
 * first group of an arc is measured against its helix.
 */
#pragma once

#include "machine/MotionCmd.h"
#include "motion/planner/Geometry.h"

// How far a position is from the path of a move.

inline double DistanceToSegment (const double* p, const double* a, const double* b)
{
    using namespace PlannerGeometry;
    const double way[3] = {b[0] - a[0], b[1] - a[1], b[2] - a[2]}, to[3] = {p[0] - a[0], p[1] - a[1], p[2] - a[2]};
    const double square = Dot (way, way);
    // A segment without length takes t = 0, which gives the distance to its start.
    const double t = square > 0.0 ? std::clamp (Dot (to, way) / square, 0.0, 1.0) : 0.0;
    const double foot[3] = {a[0] + t * way[0], a[1] + t * way[1], a[2] + t * way[2]};
    return Distance (p, foot);
}

/** position holds all nine axes; group counts from 0. */
inline double DistanceToPath (const MotionCmd::Data& record, const double* position, int group)
{
    using namespace PlannerGeometry;
    const auto& move = record.move;
    const double* p = position + 3 * group;
    if (! record.IsArc() || group != 0)
        return DistanceToSegment (p, move.startPosition + 3 * group, move.endPosition + 3 * group);

    // Distance from the helix, by the angle at which the point lies.
    const Plane plane (move.arcPlane);
    const double x = p[plane.first] - move.arcCenter[plane.first], y = p[plane.second] - move.arcCenter[plane.second];
    double best = std::min (Distance (p, move.startPosition), Distance (p, move.endPosition));
    const double sweep = NormalAngle (std::atan2 (y, x) - move.arcStartAngle);
    // The angle is known only up to whole turns. For a sweep of -pi/2 and a point halfway, -pi/4
    // gives t = 0.5 and counts, while 7 pi/4 gives -3.5 and is dropped.
    for (const double candidate : {sweep, sweep + 2 * pi, sweep - 2 * pi})
    {
        const double t = candidate / move.arcSweep;
        if (t < 0.0 || t > 1.0)
            continue;
        const double height =
            move.startPosition[plane.normal] + t * (move.endPosition[plane.normal] - move.startPosition[plane.normal]);
        best = std::min (best, std::hypot (std::hypot (x, y) - move.arcRadius, p[plane.normal] - height));
    }
    return best;
}
