/*
 * Finds where straight and round pieces of an offset path run into each other, and trims them
 * there. Places on a piece are given as a way, the length from its start; angles are radians,
 * positive to the left. FindTurn() drops pairs that are too far apart, lets FindMeetings()
 * intersect the whole lines and circles, and converts each meeting with WayTo(), as it may lie
 * outside the pieces. CutBefore() moves the start, so ways measured earlier on that piece no
 * longer hold after it.
 */
#include "interpreter/exec/OffsetPiece.h"

#include "core/Units.h"

#include <algorithm>

namespace Interpreter
{

static constexpr double tolerance = 1e-7;

static double Cross (PlanePoint a, PlanePoint b)
{
    return a.x * b.y - a.y * b.x;
}

OffsetPiece::OffsetPiece (PlanePoint from, PlanePoint to) : start (from), end (to), heading ((to - from).Angle())
{
    wholeLength = GetLength();
}

// The heading is the tangent at the start, a quarter turn ahead of the start angle: from angle 0
// with a positive sweep it is pi / 2. It isn't reduced to one turn, because FindTurn() needs
// headings that count full turns.
OffsetPiece::OffsetPiece (PlanePoint centre, double arcRadius, double fromAngle, double signedSweep)
    : start (centre + PlanePoint::AtAngle (fromAngle, arcRadius)),
      end (centre + PlanePoint::AtAngle (fromAngle + signedSweep, arcRadius)), isArc (true), center (centre), radius (arcRadius),
      startAngle (fromAngle), sweep (signedSweep), heading (fromAngle + std::copysign (0.5 * pi, signedSweep))
{
    wholeLength = GetLength();
}

double OffsetPiece::GetLength() const
{
    return isArc ? std::abs (sweep * radius) : (end - start).Length();
}

PlanePoint OffsetPiece::GetDirection (PlanePoint place) const
{
    const PlanePoint along =
        isArc ? PlanePoint{center.y - place.y, place.x - center.x} * (sweep < 0.0 ? -1.0 : 1.0) : end - start;
    const double length = along.Length();
    return length > 0.0 ? along * (1.0 / length) : along;
}

/** Most pieces are: it must be quick to tell. */
bool OffsetPiece::IsFarFrom (const OffsetPiece& other) const
{
    // Pieces can't meet if their starts are further apart than both lengths together: lengths 3
    // and 4 with starts 8 apart in X are settled without a root.
    const double reach = wholeLength + other.wholeLength + tolerance;
    return std::abs (other.start.x - start.x) > reach || std::abs (other.start.y - start.y) > reach;
}

/** The places where the whole lines and circles of two pieces meet, at most two. */
int OffsetPiece::FindMeetings (const OffsetPiece& other, PlanePoint* places) const
{
    if (isArc && ! other.isArc)
        return other.FindMeetings (*this, places);

    const PlanePoint along = GetDirection (start);
    if (! other.isArc)
    {
        const PlanePoint otherAlong = other.GetDirection (other.start);
        const double cross = Cross (along, otherAlong);
        // The sine of the angle between the lines: parallel ones, even if they coincide, have no
        // single meeting.
        if (std::abs (cross) < 1e-9)
            return 0;
        places[0] = start + along * (Cross (other.start - start, otherAlong) / cross);
        return 1;
    }
    if (! isArc)
    {
        const PlanePoint from = start - other.center;
        // Solves for the ways at which the line is one radius away from the centre. From (-5, 3)
        // along +X past a circle of radius 5 about the origin, half is -5 and square is 16, so the
        // ways are 1 and 9.
        const double half = Dot (from, along), square = half * half - Dot (from, from) + other.radius * other.radius;
        if (! (square >= -tolerance))
            return 0;
        const double root = std::sqrt (std::max (0.0, square));
        places[0] = start + along * (-half - root);
        places[1] = start + along * (-half + root);
        return 2;
    }

    const PlanePoint between = other.center - center;
    const double distance = between.Length();
    if (distance < tolerance || distance > radius + other.radius + tolerance ||
        distance < std::abs (radius - other.radius) - tolerance)
        return 0;
    // How far from this centre the chord through both meetings crosses the line of centres: two
    // radii of 5 at distance 8 give reach 4 and height 3.
    const double reach = (distance * distance + radius * radius - other.radius * other.radius) / (2.0 * distance);
    const double height = std::sqrt (std::max (0.0, radius * radius - reach * reach));
    const PlanePoint foot = center + between * (reach / distance), up = PlanePoint{-between.y, between.x} * (height / distance);
    places[0] = foot + up;
    places[1] = foot - up;
    return 2;
}

/** A circle that turns more than once comes by several times. */
double OffsetPiece::WayTo (PlanePoint place, bool lastPass) const
{
    if (! isArc)
        return Dot (place - start, GetDirection (start));
    const double fullTurn = 2.0 * pi, touch = tolerance / std::max (radius, tolerance);
    double angle = ((place - center).Angle() - startAngle) * (sweep < 0.0 ? -1.0 : 1.0);
    // Brings the angle into one turn, yet a place a hair before the start stays near 0 instead of
    // becoming a full turn.
    angle -= fullTurn * std::floor ((angle + touch) / fullTurn);
    // With a sweep of 800 degrees, a place 30 degrees after the start is passed for the last time
    // at 750.
    if (lastPass && std::abs (sweep) > angle)
        angle += fullTurn * std::floor ((std::abs (sweep) - angle + touch) / fullTurn);
    return angle * radius;
}

double OffsetPiece::HeadingAt (double way) const
{
    return isArc && radius > 0.0 ? heading + std::copysign (way / radius, sweep) : heading;
}

PlanePoint OffsetPiece::At (double way) const
{
    if (isArc)
        return center + PlanePoint::AtAngle (startAngle + (radius > 0.0 ? std::copysign (way / radius, sweep) : 0.0), radius);
    return start + GetDirection (start) * way;
}

double OffsetPiece::WayToNearest (PlanePoint point) const
{
    const double way = WayTo (point, false), length = GetLength();
    if (way >= 0.0 && way <= length)
        return way;
    return (point - start).Length() <= (point - end).Length() ? 0.0 : length;
}

bool OffsetPiece::FindTurn (const OffsetPiece& later, int side, double& way, double& laterWay) const
{
    if (radius < 0.0 || later.radius < 0.0 || IsFarFrom (later))
        return false;
    const double length = GetLength(), laterLength = later.GetLength();

    PlanePoint places[2];
    bool found = false;
    for (int i = FindMeetings (later, places) - 1; i >= 0; --i)
    {
        const double here = WayTo (places[i], true), there = later.WayTo (places[i], false);
        if (here < -tolerance || here > length + tolerance || there < -tolerance || there > laterLength + tolerance)
            continue;
        // With the tool on the left, headings 0 and pi / 2 give a turn of pi / 2, which counts; a
        // right turn is negative and is refused. Of two meetings the earlier one on this piece
        // wins.
        const double turn = side * (later.HeadingAt (there) - HeadingAt (here));
        if (turn < -1e-9 || turn > pi || (found && here > way))
            continue;
        way = here;
        laterWay = there;
        found = true;
    }
    return found;
}

void OffsetPiece::CutAfter (double way)
{
    if (isArc)
    {
        // copysign drops the sign of the way, so a negative way must become 0 first.
        sweep = radius > 0.0 ? std::copysign (std::max (0.0, way) / radius, sweep) : 0.0;
        end = center + PlanePoint::AtAngle (startAngle + sweep, radius);
    }
    else
        end = start + GetDirection (start) * way;
}

void OffsetPiece::CutBefore (double way)
{
    if (isArc)
    {
        // Start angle and heading advance by what the sweep loses, so the end stays in place.
        const double angle = radius > 0.0 ? std::copysign (std::max (0.0, way) / radius, sweep) : 0.0;
        startAngle += angle;
        heading += angle;
        sweep -= angle;
        start = center + PlanePoint::AtAngle (startAngle, radius);
    }
    else
        start = start + GetDirection (start) * way;
}

void OffsetPiece::MoveStart (PlanePoint place)
{
    const PlanePoint chord = start - end, wanted = place - end;
    const double square = Dot (chord, chord);
    if (square > 0.0)
    {
        // The cosine and sine of the turn from the old chord to the wanted one, times the stretch.
        // Centre, radius and start angle follow them, while the end and the sweep stay. An arc
        // whose ends coincide has no chord to compare with.
        const double along = Dot (chord, wanted) / square, across = Cross (chord, wanted) / square;
        const PlanePoint out = center - end;
        center = end + PlanePoint{out.x * along - out.y * across, out.x * across + out.y * along};
        radius *= std::hypot (along, across);
        startAngle += std::atan2 (across, along);
    }
    start = place;
}

} // namespace Interpreter
