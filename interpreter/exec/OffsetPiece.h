#pragma once

#include <cmath>

namespace Interpreter
{

struct PlanePoint
{
    double x = 0.0;
    double y = 0.0;

    PlanePoint operator+ (const PlanePoint& p) const { return {x + p.x, y + p.y}; }
    PlanePoint operator- (const PlanePoint& p) const { return {x - p.x, y - p.y}; }
    PlanePoint operator* (double factor) const { return {x * factor, y * factor}; }
    double Length() const { return std::hypot (x, y); }
    double Angle() const { return std::atan2 (y, x); }
    static PlanePoint AtAngle (double angle, double radius) { return {radius * std::cos (angle), radius * std::sin (angle)}; }
};

/** A straight or round piece of the path of the tool's centre. */
class OffsetPiece
{
public:
    OffsetPiece() = default;
    OffsetPiece (PlanePoint from, PlanePoint to) : start (from), end (to) {}
    OffsetPiece (PlanePoint centre, double arcRadius, double fromAngle, double signedSweep);

    double GetLength() const;
    PlanePoint GetDirection (PlanePoint place) const;

    /**
        Where this piece must turn into a later one, because it would come too near to the later one's contour: the tool is on
        the given side of both, +1 left. The ways lead from the start of each piece, in its length.
    */
    bool FindTurn (const OffsetPiece& later, int side, double& way, double& laterWay) const;
    void CutBehind (double way);
    void CutBefore (double way);

    PlanePoint start;
    PlanePoint end;
    bool isArc = false;
    PlanePoint center;
    double radius = 0.0;
    double startAngle = 0.0;
    double sweep = 0.0;

private:
    int FindMeetings (const OffsetPiece& other, PlanePoint* places) const;
    double WayTo (PlanePoint place, bool lastPass) const;
};

} // namespace Interpreter
