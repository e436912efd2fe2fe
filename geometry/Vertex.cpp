#include "geometry/Poly.h"

namespace
{
constexpr double fullCircle = 2.0 * pi;
constexpr double epsilon = std::numeric_limits<double>::epsilon();

double reduced (double angle)
{
    return angle >= fullCircle ? angle - fullCircle : angle;
}
}

namespace Kestrovan
{
Vertex::Vertex() : position (POSITION::Invalid()), centre (VECTOR::Invalid()) {}

Vertex::Vertex (const Vertex* geometry) : Vertex (*geometry)
{
    flags = 0;
}

Vertex::Vertex (const POSITION& p) : position (p), centre (VECTOR::Invalid()) {}

Vertex::Vertex (const VECTOR& point) : Vertex (point.X, point.Y, point.Z) {}

Vertex::Vertex (double x, double y, double z) : Vertex()
{
    position.SetXYZValues (x, y, z);
}

Vertex::Vertex (const POSITION& p, const VECTOR& arcCentre, int direction) : position (p), centre (arcCentre), dir (direction) {}

Vertex::Vertex (const VECTOR& point, const VECTOR& arcCentre, int direction) : Vertex (point, arcCentre, direction, 0) {}

Vertex::Vertex (const VECTOR& point, const VECTOR& arcCentre, int direction, int attribute) : Vertex (point)
{
    centre = arcCentre;
    dir = direction;
    flags = attribute;
}

bool Vertex::operator== (const Vertex& other) const
{
    return position.IsEqual (other.position) && centre.IsEqual (other.centre) && dir == other.dir;
}

void Vertex::SetInvalid()
{
    *this = Vertex();
}

double Vertex::GetRadius() const
{
    return IsArc() ? std::hypot (centre.X - position.X, centre.Y - position.Y) : 0.0;
}

bool segmentAngles (const Vertex& from, const Vertex& to, double& startAngle, double& endAngle, double& sweep)
{
    if (! to.IsArc())
    {
        endAngle = angleFromXY (to.position.X - from.position.X, to.position.Y - from.position.Y);
        startAngle = endAngle - pi;
        if (startAngle < 0.0)
            startAngle += fullCircle;
        sweep = pi;
        return false;
    }

    startAngle = angleFromXY (from.position.X - to.centre.X, from.position.Y - to.centre.Y);
    endAngle = angleFromXY (to.position.X - to.centre.X, to.position.Y - to.centre.Y);
    sweep = to.dir > 0 ? endAngle - startAngle : startAngle - endAngle;
    if (from.position.DistanceXY (to.position) < VECTOR::Tolerance())
        sweep = fullCircle; // whatever rounding makes of the angles
    else if (sweep <= 0.0)
        sweep += fullCircle;
    return true;
}

double segmentGeometry (const Vertex& from, const Vertex& to, double& radius, double& startAngle, double& endAngle, double& sweep)
{
    radius = to.GetRadius();
    if (segmentAngles (from, to, startAngle, endAngle, sweep))
        return std::abs (sweep * radius);
    return from.position.DistanceXY (to.position);
}

bool tangentsFromAngles (const Vertex&, const Vertex& to, double& startTangent, double& endTangent, double startAngle,
                         double endAngle)
{
    if (! to.IsArc())
    {
        startTangent = reduced (startAngle + pi);
        endTangent = endAngle;
        return false;
    }
    const auto turned = [&to] (double angle)
    {
        if (to.dir > 0)
            return reduced (angle + pi / 2.0);
        return angle < pi / 2.0 ? angle - pi / 2.0 + fullCircle : angle - pi / 2.0;
    };
    startTangent = turned (startAngle);
    endTangent = turned (endAngle);
    return true;
}

bool segmentTangents (const Vertex& from, const Vertex& to, double& startTangent, double& endTangent)
{
    double startAngle, endAngle, sweep;
    segmentAngles (from, to, startAngle, endAngle, sweep);
    const bool arc = tangentsFromAngles (from, to, startTangent, endTangent, startAngle, endAngle);
    if (! arc)
        startTangent = endTangent;
    return arc;
}

double segmentLength (const Vertex& from, const Vertex& to)
{
    double radius, startAngle, endAngle, sweep;
    return segmentGeometry (from, to, radius, startAngle, endAngle, sweep);
}

VECTOR pointTowards (const VECTOR& from, const VECTOR& to, double distance)
{
    VECTOR way = to - from;
    if (! std::isfinite (way.Z))
        way.Z = 0.0;
    return from + way.Normalized (distance);
}

void bulgeToArc (double x1, double y1, double x2, double y2, double bulge, double& radius, double& cx, double& cy, double& angle,
                 double& startTangent, double& endTangent)
{
    const double chord = std::hypot (x2 - x1, y2 - y1);
    const double half = 2.0 * std::atan (bulge);
    angle = 2.0 * half;
    const double size = std::abs (chord / (2.0 * std::sin (half)));
    radius = std::abs (half) > pi / 2.0 ? -size : size; // negative: more than a half circle

    const double chordAngle = std::atan2 (y2 - y1, x2 - x1);
    const int side = (bulge > 0.0) - (bulge < 0.0);
    const double toCentre = side == 0 ? 0.0 : side * (size - std::abs (chord / 2.0 * bulge));
    cx = (x1 + x2) / 2.0 - std::sin (chordAngle) * toCentre;
    cy = (y1 + y2) / 2.0 + std::cos (chordAngle) * toCentre;
    startTangent = angleFromXY ((cy - y1) * side, -(cx - x1) * side);
    endTangent = angleFromXY ((cy - y2) * side, -(cx - x2) * side);
}

bool arcToBulge (int dir, double& bulge, double xs, double ys, double xe, double ye, double cx, double cy)
{
    const auto squared = [] (double dx, double dy) { return dx * dx + dy * dy; };

    bulge = 0.0;
    if (squared (xs - cx, ys - cy) < epsilon || squared (xe - cx, ye - cy) < epsilon)
        return true;
    if (squared (xe - xs, ye - ys) < epsilon)
    {
        bulge = dir == 0 ? 0.0 : dir * std::numeric_limits<double>::infinity(); // a full circle has no bulge
        return true;
    }

    const auto angleOf = [=] (double x, double y)
    {
        const double a = std::atan2 (y - cy, x - cx);
        return a < 0.0 ? a + fullCircle : a;
    };
    double sweep = angleOf (xe, ye) - angleOf (xs, ys);
    if (sweep <= 0.0)
        sweep += fullCircle;
    if (dir < 0 && fullCircle - sweep > epsilon)
        sweep = fullCircle - sweep;
    bulge = std::tan (sweep / 4.0) * dir;
    return true;
}
}
