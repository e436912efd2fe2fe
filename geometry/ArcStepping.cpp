/*
 * Computes points on arcs for tool paths and joins points by pairs of arcs. The iterator is set up
 * once and then gives the end points of the pieces, turning the start offset about the axis and
 * moving the remaining axes evenly. The biarc functions place a joint between two points with
 * tangents, describe both arcs in one common form, and turn that form into vertices or into points
 * at a fraction of the length. The second arc is described backwards from the end, which reverses
 * signs and angles wherever it is read.
 */
#include "geometry/ArcStepping.h"

#include "geometry/Poly.h"

namespace
{
// Compared with lengths and also with a squared length in fitBiarc, where it stands for a distance
// of 0.01.
constexpr double smallest = 0.0001;

int signOf (double value)
{
    return (value > 0.0) - (value < 0.0);
}

// The point at `angle` along the arc.
VECTOR onArc (const BiarcArc& arc, double angle)
{
    return arc.centre + arc.startVector * std::cos (angle) + arc.tangent * std::sin (angle);
}
}

// The axis must have length 1, as the projections here rely on it, and the sweep must not be 0, as
// the rates are divided by it. The radius decides the number of pieces alone; the points follow
// from start, centre and end.
int ArcIteratorCls::Init (const POSITION& start, const POSITION& endPosition, const VECTOR& arcCentre, const VECTOR& helix,
                          const VECTOR& arcAxis, double signedSweep, double radius, double tolerance)
{
    end = endPosition;
    centre = arcCentre;
    axis = arcAxis;
    startOffset = start.GetXYZ() - centre;
    sign = signedSweep < 0.0 ? -1.0 : 1.0;
    sweep = std::abs (signedSweep);
    angle = 0.0;
    offsetPerRadian = helix * (1.0 / sweep);

    // Where start and end are not equally far from the centre, the arc widens evenly.
    const VECTOR endOffset = end.GetXYZ() - centre, out = startOffset - axis * axis.Dot (startOffset);
    const double startRadius = out.Length(), endRadius = (endOffset - axis * axis.Dot (endOffset)).Length();
    // The widening is added to the start offset before the rotation, so it turns with it. From
    // radius 10 to 12 the offset grows by a factor of 1.1 at half the sweep and 1.2 at the end. A
    // start on the axis has no direction to widen in.
    if (startRadius > 0.0)
        offsetPerRadian += out * ((endRadius / startRadius - 1.0) / sweep);
    for (unsigned i = 0; i < 6; ++i)
    {
        startRest[i] = start.Get (i + 3);
        restPerRadian[i] = (end.Get (i + 3) - startRest[i]) / sweep;
    }

    stepIndex = 0;
    stepCount = 0;
    stepAngle = sweep;
    // A radius above the tolerance keeps the argument of acos between 0 and 1; otherwise the count
    // stays 0 and one straight move is enough.
    if (radius > tolerance && tolerance > 0.0)
    {
        // The angle whose chord is off the arc by the tolerance; a radius out of all proportion rounds it to zero.
        const double largest = std::acos (1.0 - tolerance / radius);
        const double steps = std::ceil (sweep / largest);
        // Radius 10 and tolerance 0.01 give about 0.0447 a piece; a quarter circle needs 35.1 of
        // them, so 36 of 0.0436. The upper limit keeps the conversion to int in range.
        if (largest > 0.0 && steps >= 1.0 && steps < std::numeric_limits<int>::max())
        {
            stepCount = static_cast<int> (steps);
            stepAngle = sweep / stepCount;
        }
    }
    return stepCount;
}

bool ArcIteratorCls::Next (POSITION& out)
{
    ++stepIndex;
    // The last piece takes the given end, so rounding in the summed angle leaves no gap. Setting
    // the index back makes further calls repeat the end.
    if (stepIndex >= stepCount)
    {
        stepIndex = stepCount;
        angle = sweep;
        out = end;
        return true;
    }

    angle += stepAngle;
    double rotation[16];
    // Turns the original start offset by the whole angle so far and not the previous point by one
    // step, so rounding does not pile up in the points.
    axis.RotationMatrix (sign * angle, rotation);
    const VECTOR point = centre + (startOffset + offsetPerRadian * angle).Transformed (rotation);
    out.SetXYZValues (point.X, point.Y, point.Z);
    for (unsigned i = 0; i < 6; ++i)
        out[i + 3] = startRest[i] + restPerRadian[i] * angle;
    return false;
}

// The centre lies on the line through p at right angles to t, where it is equally far from p and p
// + w. With t = (1, 0) and w = (1, 1) it is p + (0, 1), with radius 1 and a quarter turn. The
// angle is that of the shorter way, up to half a circle; makeArc changes it where the arc goes the
// long way.
bool arcFromPointTangent (VECTOR& centre, double& radius, double& angle, const VECTOR& p, const VECTOR& t, const VECTOR& w)
{
    angle = 0.0;
    const VECTOR across = VECTOR::Cross (t, VECTOR::Cross (w, t)); // the part of w at right angles to t
    const double den = 2.0 * across.Dot (w);
    if (std::abs (den) < smallest)
    {
        // For a straight piece the centre is the middle of the chord, so centre plus and minus the
        // start vector are its two ends. Later functions count on this.
        centre = p + w * 0.5;
        radius = 0.0;
        return false;
    }

    const VECTOR toCentre = across * (w.Dot (w) / den);
    centre = p + toCentre;
    radius = toCentre.Length();
    if (radius < smallest)
        return false;

    const VECTOR from = (p - centre) * (1.0 / radius);
    const VECTOR to = (p + w - centre) * (1.0 / radius);
    // Rounding takes the cosine of a half circle a little beyond -1.
    angle = std::acos (juce::jlimit (-1.0, 1.0, from.Dot (to))) * signOf (across.Dot (w));
    return true;
}

namespace
{
// The tangent sign is -1 for the second arc: t points in the direction of arrival, but the arc is
// described from p backwards.
BiarcArc makeArc (const VECTOR& p, const VECTOR& t, double tangentSign, const VECTOR& joint, bool longWay)
{
    BiarcArc arc;
    arcFromPointTangent (arc.centre, arc.radius, arc.angle, p, t, joint - p);
    // A quarter turn becomes three quarters. A straight piece has angle 0 and must keep it.
    if (longWay && arc.angle != 0.0)
        arc.angle = signOf (arc.angle) * 2.0 * pi - arc.angle;
    arc.startVector = p - arc.centre;
    arc.tangent = t * (tangentSign * arc.radius);
    arc.length = arc.radius != 0.0 ? std::abs (arc.angle * arc.radius) : joint.Distance (p);
    return arc;
}

BiarcArc halfCircle (const VECTOR& centre, const VECTOR& startVector, const VECTOR& tangent, double radius)
{
    return {centre, startVector, tangent, radius, pi, pi * radius};
}
}

// Both tangents must have length 1. The joint is the middle between p1 + t1 * d and p2 - t2 * d,
// and d is chosen so that these two points are 2 * d apart, which makes the arcs meet smoothly.
bool fitBiarc (BiarcArc& first, BiarcArc& second, const VECTOR& p1, const VECTOR& t1, const VECTOR& p2, const VECTOR& t2)
{
    const VECTOR v = p2 - p1;
    const double vv = v.Dot (v);
    if (vv < smallest)
    {
        // No arc fits here, but centre plus start vector is still p2, so arcToVertex gives the end
        // point for both.
        first = second = BiarcArc{p1, v, v, 0.0, 0.0, 0.0};
        return false;
    }

    const double vt = v.Dot (t1 + t2);
    const double den = 2.0 * (1.0 - t1.Dot (t2));
    double d;
    if (den < smallest)
    {
        const double along = v.Dot (t2);
        if (std::abs (along) < smallest)
        {
            // The chord runs across the tangents: two half circles.
            const double radius = v.Length() / 4.0;
            // Points along t2 with the length of the radius. For v = (4, 0) and t2 = (0, 1) the
            // radius is 1, the centres lie at 1 and 3 along the chord, and the path goes up over
            // the first half and down under the second.
            const VECTOR tangent = VECTOR::Cross (VECTOR::Cross (v, t2), v) * (radius / vv);
            first = halfCircle (p1 + v * 0.25, v * -0.25, tangent, radius);
            second = halfCircle (p2 - v * 0.25, v * 0.25, -tangent, radius);
            return true;
        }
        // With equal tangents the quadratic term vanishes and the equation is linear. A chord
        // running against the tangents makes d negative, and both arcs then take the long way.
        d = vv / (4.0 * along);
    }
    else
    {
        // The root that is not negative. From (0, 0) to (2, 0) with tangents up and down, vt = 0,
        // den = 4 and vv = 4 give d = 1 and the joint (1, 1): two quarters of one circle.
        d = (std::sqrt (vt * vt + den * vv) - vt) / den;
    }

    const VECTOR joint = (p1 + p2 + (t1 - t2) * d) * 0.5;
    first = makeArc (p1, t1, 1.0, joint, d < 0.0);
    second = makeArc (p2, t2, -1.0, joint, d < 0.0);
    return true;
}

Kestrovan::Vertex* arcToVertex (const BiarcArc& arc, bool first)
{
    // The end for a second arc and for an arc without length; the branches below change it where
    // the joint is wanted.
    VECTOR end = arc.centre + arc.startVector;
    VECTOR centre = VECTOR::Invalid();
    int dir = 0;
    if (arc.length >= smallest)
    {
        if (arc.radius != 0.0)
        {
            end = onArc (arc, first ? arc.angle : 0.0);
            centre = arc.centre;
            // 1 for counterclockwise in the XY plane, -1 for clockwise, and 0 for an arc that is
            // seen edge-on there. The second arc runs backwards, so its sign is reversed.
            dir = signOf (arc.startVector.Y * arc.tangent.X - arc.startVector.X * arc.tangent.Y) * (first ? -1 : 1);
        }
        else if (first)
        {
            end = arc.centre - arc.startVector;
        }
    }
    // The other axes stay without value, as on the straight vertices around it.
    return new Kestrovan::Vertex (end, centre, dir);
}

ArcMiddle arcMidpoint (int dir, double& mx, double& my, double sx, double sy, double ex, double ey, double cx, double cy)
{
    const double from = std::atan2 (sy - cy, sx - cx);
    double to = std::atan2 (ey - cy, ex - cx);
    const double radius = std::hypot (sx - cx, sy - cy);
    // The difference of two atan2 values can be as low as -2 pi, so one turn may only bring it to
    // 0 and a second is needed. Equal start and end give a full circle: from 170 to -170 degrees
    // counterclockwise, `to` becomes 190 and the middle 180.
    for (int turn = 0; turn < 2; ++turn)
    {
        if (dir >= 0 && to - from <= 0.00001)
            to += 2.0 * pi;
        else if (dir < 0 && to - from >= -0.00001)
            to -= 2.0 * pi;
    }
    const double middle = (from + to) / 2.0;
    mx = cx + radius * std::cos (middle);
    my = cy + radius * std::sin (middle);
    const double cosHalf = std::cos ((to - from) / 2.0);
    // Beyond a half circle the cosine is negative and the sagitta exceeds the radius; a full
    // circle gives -1 and twice the radius.
    return {(1.0 - cosHalf) * radius, cosHalf};
}

void biarcPointAt (VECTOR& out, const BiarcArc& first, const BiarcArc& second, double fraction)
{
    const double x = fraction * (first.length + second.length);
    if (x < first.length)
    {
        const double s = x / first.length;
        out = first.length < smallest ? first.centre + first.startVector
              : first.radius != 0.0   ? onArc (first, s * first.angle)
                                      : first.centre + first.startVector * (1.0 - 2.0 * s);
        return;
    }
    // May divide by zero when the second arc has no length; the first branch below then leaves s
    // unread.
    const double s = (x - first.length) / second.length;
    // At s = 0 the joint is due, which is the far end of this backward arc, hence 1 - s. With
    // lengths 1 and 3 and fraction 0.5, x is 2, s is 1/3 and the angle two thirds of the whole.
    out = second.length < smallest ? second.centre + second.startVector
          : second.radius != 0.0   ? onArc (second, (1.0 - s) * second.angle)
                                   : second.centre + second.startVector * (2.0 * s - 1.0);
}
