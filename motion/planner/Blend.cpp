/*
 * Rounds the corner between two successive moves with an arc that touches both, separately in each
 * of the three axis groups. A first radius is estimated as if both moves were straight, then
 * shrunk until an arc can be placed that keeps to the tolerance and leaves enough of each move.
 * Only then are the moves shortened, and the arc is stored in two halves: the first as the end
 * piece of the earlier move, the second as the start piece of the later one. The tolerances and
 * the earlier move's corner angles have to be set beforehand.
 */
#include "motion/planner/Blend.h"

#include "motion/planner/Backlash.h"
#include "motion/planner/Geometry.h"
#include "settings/Settings.h"

using namespace PlannerGeometry;

// Null sets all three tolerances to 0, which AnalyzePoints takes as leaving the corners sharp.
void BlendCls::SetTolerance (const double* newTolerance)
{
    for (int g = 0; g < 3; ++g)
        tolerance[g] = newTolerance != nullptr ? newTolerance[g] : 0.0;
}

void BlendCls::AnalyzePoints (MotionCmd::Data& a, MotionCmd::Data& b)
{
    const auto& settings = services.GetSettings();
    Init();
    // A single group that reaches its break angle keeps the corner sharp in all three, so this
    // check is finished before any group is changed.
    for (int g = 0; g < 3; ++g)
        if (a.move.cornerAngle[g] >= settings.motionBreakAngle[g] - 0.001)
            return;
    for (int g = 0; g < 3; ++g)
    {
        // ClassifyRecord compares with the same join angle and margin. A smaller corner is run
        // through without a blend; a larger one that stays sharp keeps its angle and so makes the
        // plan stop there, while a rounded one is set to 0.
        groupBlend[g] = a.move.cornerAngle[g] > settings.motionJoinAngle[g] + 0.001 && tolerance[g] >= zero;
        if (groupBlend[g] && _StartBlend (a, b, g))
            a.move.cornerAngle[g] = 0.0;
    }
}

/** False when no arc fits: the corner stays sharp. */
bool BlendCls::_StartBlend (MotionCmd::Data& a, MotionCmd::Data& b, int group)
{
    // Only the first group can follow an arc; the others run straight even in an arc record.
    const bool withArc = group == 0 && (a.IsArc() || b.IsArc());
    Arc arc{};
    arc.radius = _CalcBlendingArc (a, b, group);
    // A failed attempt goes on with 0.7 times the radius. The 24th attempt is at about 1/3650 of
    // the first radius, unless the lower bound ends the loop earlier.
    for (int attempt = 0; attempt < 24 && arc.radius > 1e-6; ++attempt, arc.radius *= 0.7)
    {
        if (! (withArc ? PlaceAtArcs (a, b, arc) : PlaceBetweenLines (a, b, group, arc)))
            continue;
        const double* corner = a.move.endPosition + 3 * group;
        // The estimate treats arcs as straight, so the placed arc is measured again. For an arc
        // move, what is taken and the room are both angles; otherwise both are lengths.
        if (arc.takenFromA > GetRoom (a, group, true) + zero || arc.takenFromB > GetRoom (b, group, false) + zero ||
            Distance (corner, arc.middle) > tolerance[group] + zero)
            continue;
        // Up to here neither move has been changed, so giving up leaves the corner as it was. The
        // corner pointer refers to the end position that TrimEnd overwrites and must not be used
        // after it.
        TrimEnd (a, group, arc);
        TrimStart (b, group, arc);
        WritePieces (a, b, group, arc);
        return true;
    }
    return false;
}

/**
    Radius of the largest arc that the tolerance and the moves' lengths allow, as if both were straight, but no larger than
    it takes to pass at full speed.
*/
double BlendCls::_CalcBlendingArc (const MotionCmd::Data& a, const MotionCmd::Data& b, int group) const
{
    const auto& settings = services.GetSettings();
    const double half = 0.5 * (pi - a.move.cornerAngle[group]); // between the bisector and each move
    const double sine = std::sin (half), slope = std::tan (half);
    // The arc's middle lies radius / sine - radius from the corner; this is solved for the radius.
    // A right-angled corner has half = 45 degrees, so a tolerance of 0.1 allows a radius of about
    // 0.241. A straight passage would divide by zero, but the join angle has ruled that out.
    double radius = tolerance[group] * sine / (1.0 - sine);

    const auto limit = [&] (const MotionCmd::Data& move, bool atEnd)
    {
        const bool arc = move.IsArc() && group == 0;
        const double room = GetRoom (move, group, atEnd);
        // An arc of this radius takes radius / slope from each straight move. For an arc move, the
        // chord of the permitted angle stands in for the length.
        radius = std::min (radius, slope * (arc ? 2.0 * move.move.arcRadius * std::sin (0.5 * room) : room));
        // This keeps the difference of the two radii positive, at least half the move's radius,
        // when the blend lies inside the arc.
        if (arc)
            radius = std::min (radius, 0.5 * move.move.arcRadius);
    };
    limit (a, true);
    limit (b, false);

    const auto overrides = SpeedOverrides::Read (services);
    double speed = std::min (a.move.speed * overrides.GetFactor (settings, a), b.move.speed * overrides.GetFactor (settings, b));
    if (settings.motionMaxSpeed > zero)
        speed = std::min (speed, settings.motionMaxSpeed);
    const double acceleration = GetPassingAcceleration (a, b, group);
    // At this radius the centripetal acceleration at full speed just equals the limit, and a
    // larger one would gain no speed: speed 50 and acceleration 500 give 5. Without a positive
    // speed or limit the radius stays as it is.
    if (speed > zero && acceleration > zero)
        radius = std::min (radius, speed * speed / acceleration);
    return radius;
}

// The smallest of the limits that apply, or 0 if none is set. An axis counts only if it moves on
// at least one side of the corner.
double BlendCls::GetPassingAcceleration (const MotionCmd::Data& a, const MotionCmd::Data& b, int group) const
{
    const auto& settings = services.GetSettings();
    double result = 0.0;
    const auto lower = [&result] (double limit)
    {
        // A limit that is not positive counts as not set, and a result still at 0 is replaced by
        // the first one that is.
        if (limit > zero && (result < zero || limit < result))
            result = limit;
    };
    lower (settings.motionMaxAcceleration);
    lower (settings.motionMaxDeceleration);
    for (int k = 3 * group; k < 3 * group + 3; ++k)
        if (std::fabs (a.move.endDir[k]) > zero || std::fabs (b.move.startDir[k]) > zero)
        {
            lower (settings.motorMaxAcceleration[k]);
            lower (settings.motorMaxDeceleration[k]);
        }
    return result;
}

/** What a blend may take off a move: a length, or an angle of an arc. The next corner needs its part as well. */
double BlendCls::GetRoom (const MotionCmd::Data& move, int group, bool atEnd) const
{
    if (move.IsArc() && group == 0)
        return GetArcRoom (move.move, atEnd);
    // A move's start is trimmed before its end is looked at. Of a length of 10 the first corner
    // can take 5, and the next one 3.75 of the remaining 5, so that some of the move is left.
    return (atEnd ? 0.75 : 0.5) * move.move.groupLength[group];
}

double BlendCls::GetArcRoom (const MotionCmd::MoveData& arc, bool atEnd) const
{
    const double half = 0.5 * std::fabs (arc.arcSweep);
    const auto& settings = services.GetSettings();
    const auto& play = settings.motorBacklashRounded;
    if (settings.motorBacklashType == BacklashDisabled ||
        std::none_of (play, play + 9, [] (double value) { return value > zero; }))
        return half;

    // The arc will be cut at its quadrant points, and the piece at the corner is all there is.
    const double corner = atEnd ? arc.arcEndAngle : arc.arcStartAngle;
    // At the end the sweep is reversed, to search back into the arc. An arc that starts at 80
    // degrees and sweeps +180 meets its quadrant point at 90, so its room is 5 degrees instead of
    // 90.
    const double quadrant = nextQuadrantAngle (corner, atEnd ? -arc.arcSweep : arc.arcSweep);
    return std::min (half, 0.5 * std::fabs (NormalAngle (quadrant - corner)));
}

bool BlendCls::PlaceBetweenLines (const MotionCmd::Data& a, const MotionCmd::Data& b, int group, Arc& arc) const
{
    const double *corner = a.move.endPosition + 3 * group, *in = a.move.endDir + 3 * group, *out = b.move.startDir + 3 * group;
    const double half = 0.5 * (pi - a.move.cornerAngle[group]);
    // At a right-angled corner a radius of 1 takes 1 from each move and puts the centre 1.414 from
    // the corner, the middle of the arc 0.414.
    const double taken = arc.radius / std::tan (half), toCentre = std::hypot (taken, arc.radius);
    double bisector[3] = {out[0] - in[0], out[1] - in[1], out[2] - in[2]};
    const double length = Norm (bisector);
    // The difference of the directions points to the inside of the corner. It vanishes when they
    // are equal, and then there is no side to put the arc on.
    if (length <= zero)
        return false;
    for (int k = 0; k < 3; ++k)
    {
        bisector[k] /= length;
        arc.start[k] = corner[k] - taken * in[k];
        arc.end[k] = corner[k] + taken * out[k];
        arc.centre[k] = corner[k] + toCentre * bisector[k];
        arc.middle[k] = corner[k] + (toCentre - arc.radius) * bisector[k];
    }
    arc.takenFromA = arc.takenFromB = taken;
    return true;
}

namespace
{
struct Point
{
    double x, y;
    Point operator+ (Point p) const { return {x + p.x, y + p.y}; }
    Point operator- (Point p) const { return {x - p.x, y - p.y}; }
    Point operator* (double f) const { return {f * x, f * y}; }
    double Length() const { return std::hypot (x, y); }
};

/** One of the two moves at a corner, seen in the plane of the arcs. */
struct Leg
{
    bool isArc;
    Point away;    // unit direction from the corner along the move
    Point inside;  // unit normal of the move, to the side on which the blend lies
    Point centre;  // of an arc
    double radius; // of an arc
    double offset; // distance of the blend's centre from the arc's centre
};

/** The arc's centre lies on the same side as the blend's, or on the other one. */
Leg MakeLeg (const MotionCmd::Data& record, const Plane& plane, const double* direction, double away, double turn,
             double blendRadius)
{
    const auto& move = record.move;
    const Point along{direction[plane.first], direction[plane.second]};
    Leg leg{};
    leg.isArc = record.IsArc();
    // The end direction of the first move points into the corner, so it is reversed with -1; both
    // legs then lead away from the corner.
    leg.away = along * away;
    leg.inside = Point{-along.y, along.x} * turn;
    leg.centre = {move.arcCenter[plane.first], move.arcCenter[plane.second]};
    leg.radius = move.arcRadius;
    // Circles that touch have their centres apart by the difference of the radii if one lies
    // inside the other, else by the sum: 10 and 2 give 8 or 12. For a line the value is not used.
    leg.offset = move.arcRadius + (turn * move.arcSweep > 0.0 ? -blendRadius : blendRadius);
    return leg;
}

/** The point beside a line whose distance from the arc's centre is right. */
bool FindCentre (const Leg& line, const Leg& arc, Point corner, double radius, Point& centre)
{
    // The centre lies on the parallel to the line at the blend's radius. Shifting along it by t to
    // the right distance from the arc's centre gives t * t + 2 * b * t + c = 0; without a solution
    // the caller tries a smaller radius.
    const Point beside = corner + line.inside * radius, way = beside - arc.centre;
    const double b = way.x * line.away.x + way.y * line.away.y;
    const double c = way.x * way.x + way.y * way.y - arc.offset * arc.offset;
    const double discriminant = b * b - c;
    if (discriminant < 0.0)
        return false;
    const double root = std::sqrt (discriminant), near = -b - root, far = -b + root;
    // The smaller shift belongs to the crossing near the corner: b = 3 and c = 5 give -5 and -1,
    // and -1 is taken.
    centre = beside + line.away * (std::fabs (near) < std::fabs (far) ? near : far);
    return true;
}

/** Of the two points where the circles around both arcs' centres meet, the one at the corner. */
bool FindCentreBetweenArcs (const Leg& a, const Leg& b, Point corner, Point& centre)
{
    const Point way = b.centre - a.centre;
    const double distance = way.Length();
    if (distance <= zero)
        return false;
    // Distance from the first centre to the foot of the line through both meeting points. Offsets
    // of 5 and 5 with centres 6 apart give 3, and the points lie 4 to either side.
    const double along = (a.offset * a.offset - b.offset * b.offset + distance * distance) / (2.0 * distance);
    const double square = a.offset * a.offset - along * along;
    if (square < 0.0)
        return false;
    const Point unit = way * (1.0 / distance), side = Point{-unit.y, unit.x} * std::sqrt (square);
    const Point foot = a.centre + unit * along, first = foot + side, second = foot - side;
    centre = (first - corner).Length() < (second - corner).Length() ? first : second;
    return true;
}

/** Where the blend touches the move, and how much of the move that takes: a length, or an angle. */
double Touch (const Leg& leg, double sweepAway, Point corner, Point centre, Point& touch)
{
    if (! leg.isArc)
    {
        const Point way = centre - corner;
        const double taken = way.x * leg.away.x + way.y * leg.away.y;
        touch = corner + leg.away * taken;
        return taken;
    }
    const Point way = centre - leg.centre, toCorner = corner - leg.centre;
    touch = leg.centre + way * (leg.radius / way.Length());
    // Positive when the touching point lies on the move, negative when it lies beyond the corner,
    // which PlaceAtArcs rejects.
    return Sign (sweepAway) * NormalAngle (std::atan2 (way.y, way.x) - std::atan2 (toCorner.y, toCorner.x));
}
} // namespace

bool BlendCls::PlaceAtArcs (const MotionCmd::Data& a, const MotionCmd::Data& b, Arc& arc) const
{
    // AnalyzePlane has let through only arcs without motion along the normal, and two arcs only in
    // the same plane, so the corner can be solved in two dimensions.
    const Plane plane (a.IsArc() ? a.move.arcPlane : b.move.arcPlane);
    const double* corner3 = a.move.endPosition;
    const Point corner{corner3[plane.first], corner3[plane.second]};
    const double turn = Sign (a.move.endDir[plane.first] * b.move.startDir[plane.second] -
                              a.move.endDir[plane.second] * b.move.startDir[plane.first]);
    const Leg first = MakeLeg (a, plane, a.move.endDir, -1.0, turn, arc.radius);
    const Leg second = MakeLeg (b, plane, b.move.startDir, 1.0, turn, arc.radius);

    Point centre{};
    const bool found = first.isArc && second.isArc ? FindCentreBetweenArcs (first, second, corner, centre)
                       : first.isArc               ? FindCentre (second, first, corner, arc.radius, centre)
                                                   : FindCentre (first, second, corner, arc.radius, centre);
    const Point toCorner = corner - centre;
    // A circle that reaches the corner or encloses it does not cut it off.
    if (! found || toCorner.Length() <= arc.radius)
        return false;

    Point start{}, end{};
    arc.takenFromA = Touch (first, -a.move.arcSweep, corner, centre, start);
    arc.takenFromB = Touch (second, b.move.arcSweep, corner, centre, end);
    if (arc.takenFromA <= 0.0 || arc.takenFromB <= 0.0)
        return false;

    const Point middle = centre + toCorner * (arc.radius / toCorner.Length());
    const auto store = [&] (Point p, double* point)
    {
        point[plane.first] = p.x;
        point[plane.second] = p.y;
        point[plane.normal] = corner3[plane.normal];
    };
    store (centre, arc.centre);
    store (start, arc.start);
    store (middle, arc.middle);
    store (end, arc.end);
    return true;
}

void BlendCls::TrimEnd (MotionCmd::Data& a, int group, const Arc& arc) const
{
    auto& move = a.move;
    std::copy_n (arc.start, 3, move.endPosition + 3 * group);
    if (! a.IsArc() || group != 0)
    {
        move.groupLength[group] -= arc.takenFromA;
        return;
    }
    // The taken angle has no sign of its own. With a sweep from 90 to 0 degrees and 10 taken, the
    // end angle becomes 10, the sweep -80, and the end direction is turned back by +10.
    const double angle = Sign (move.arcSweep) * arc.takenFromA;
    move.arcEndAngle -= angle;
    move.arcSweep -= angle;
    move.groupLength[0] = std::fabs (move.arcSweep) * move.arcRadius;
    Rotate (move.endDir, Plane (move.arcPlane), -angle);
}

// No position is changed here: the move's end stays, and its new beginning is the end point of its
// start piece.
void BlendCls::TrimStart (MotionCmd::Data& b, int group, const Arc& arc) const
{
    auto& move = b.move;
    if (! b.IsArc() || group != 0)
    {
        move.groupLength[group] -= arc.takenFromB;
        return;
    }
    const double angle = Sign (move.arcSweep) * arc.takenFromB;
    move.arcStartAngle += angle;
    move.arcSweep -= angle;
    move.groupLength[0] = std::fabs (move.arcSweep) * move.arcRadius;
    Rotate (move.startDir, Plane (move.arcPlane), angle);
}

void BlendCls::WritePieces (MotionCmd::Data& a, MotionCmd::Data& b, int group, const Arc& arc) const
{
    double normal[3];
    Cross (a.move.endDir + 3 * group, b.move.startDir + 3 * group, normal);
    // The normal is turned so that its Z component is not negative; the sign of the sweep then
    // tells the sense of rotation, negative for a right turn in XY.
    const double length = Norm (normal) * (normal[2] < 0.0 ? -1.0 : 1.0);
    for (double& component : normal)
        component /= length;

    // Angles are measured in the frame that turns the normal onto +Z, as the interpolation does.
    const double q = normal[0] * normal[0] + normal[1] * normal[1], f = q > 0.0 ? (1.0 - normal[2]) / q : 0.0;
    const auto angleOf = [&] (const double* point)
    {
        const double way[3] = {point[0] - arc.centre[0], point[1] - arc.centre[1], point[2] - arc.centre[2]};
        const double across = f * (normal[0] * way[0] + normal[1] * way[1]) + way[2];
        return std::atan2 (way[1] - normal[1] * across, way[0] - normal[0] * across);
    };
    const auto write = [&] (MotionCmd::CornerPiece& piece, const double* from, const double* to)
    {
        std::copy_n (to, 3, piece.endPoint + 3 * group);
        std::copy_n (arc.centre, 3, piece.centre + 3 * group);
        std::copy_n (normal, 3, piece.normal + 3 * group);
        piece.radius[group] = arc.radius;
        piece.startAngle[group] = angleOf (from);
        piece.endAngle[group] = angleOf (to);
        piece.sweep[group] = NormalAngle (piece.endAngle[group] - piece.startAngle[group]);
        piece.length[group] = std::fabs (piece.sweep[group]) * arc.radius;
    };
    write (a.move.endCorr, arc.start, arc.middle);
    write (b.move.startCorr, arc.middle, arc.end);
}
