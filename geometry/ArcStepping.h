#pragma once

#include "core/Position.h"
#include "core/Vector.h"

namespace Kestrovan
{
class Vertex;
}

// Cuts a circular or helical arc into straight pieces whose chords stay within a tolerance. The last piece ends exactly on
// the arc's end position, all nine axes.
class ArcIteratorCls
{
public:
    // The number of pieces; below 1 the caller makes one straight move to the end and never calls Next. `sweep` turns about
    // `axis` by the right-hand rule, `helix` is the displacement along the axis over the whole arc.
    int Init (const POSITION& start, const POSITION& end, const VECTOR& centre, const VECTOR& helix, const VECTOR& axis,
              double sweep, double radius, double tolerance);

    // Writes the end of the next piece; true when it was the last one.
    bool Next (POSITION& out);

private:
    POSITION end;
    VECTOR startOffset;
    double startRest[6] = {};
    VECTOR centre;
    VECTOR offsetPerRadian;
    double restPerRadian[6] = {};
    VECTOR axis;
    double sign = 1.0, sweep = 0.0, angle = 0.0, stepAngle = 0.0;
    int stepIndex = 0, stepCount = 0;
};

// One arc of a biarc. The point at angle a is centre + startVector * cos a + tangent * sin a; the second arc of a biarc is
// described from the biarc's end backwards. A radius of 0 marks a straight piece.
struct BiarcArc
{
    VECTOR centre, startVector, tangent;
    double radius = 0.0, angle = 0.0, length = 0.0;
};

// Two arcs that leave p1 along t1, arrive at p2 along t2 and meet tangentially. False when the points are less than 0.01 apart.
bool fitBiarc (BiarcArc& first, BiarcArc& second, const VECTOR& p1, const VECTOR& t1, const VECTOR& p2, const VECTOR& t2);

// A new vertex, owned by the caller: at the joint for the first arc, at the biarc's end for the second.
Kestrovan::Vertex* arcToVertex (const BiarcArc& arc, bool first);

// The arc that leaves p along the unit tangent t and ends at p + w; false when it is a straight piece.
bool arcFromPointTangent (VECTOR& centre, double& radius, double& angle, const VECTOR& p, const VECTOR& t, const VECTOR& w);

struct ArcMiddle
{
    double sagitta, cosHalf;
};
ArcMiddle arcMidpoint (int dir, double& mx, double& my, double sx, double sy, double ex, double ey, double cx, double cy);

void biarcPointAt (VECTOR& out, const BiarcArc& first, const BiarcArc& second, double fraction);
