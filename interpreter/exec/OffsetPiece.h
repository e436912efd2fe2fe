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

inline double Dot (PlanePoint a, PlanePoint b)
{
    return a.x * b.x + a.y * b.y;
}

/**
    A straight or round piece of the path of the tool's centre. Beside an arc that curves round a tool larger than itself the
    radius is negative: the tool never follows it, as it touches the pieces before and after it first.
*/
class OffsetPiece
{
public:
    OffsetPiece() = default;
    OffsetPiece (PlanePoint from, PlanePoint to);
    OffsetPiece (PlanePoint centre, double arcRadius, double fromAngle, double signedSweep);

    double GetLength() const;
    PlanePoint GetDirection (PlanePoint place) const;
    PlanePoint At (double way) const;
    double HeadingAt (double way) const;
    /** The way to the place of this piece that is nearest to a point. */
    double WayToNearest (PlanePoint point) const;

    /**
        Where this piece must turn into a later one, because it would come too near to the later one's contour: the tool is on
        the given side of both, +1 left. The ways lead from the start of each piece, in its length. Pieces that meet after a
        turn round the whole contour are no obstacle to each other, so the headings must count full turns.
    */
    bool FindTurn (const OffsetPiece& later, int side, double& way, double& laterWay) const;
    void CutAfter (double way);
    void CutBefore (double way);
    /** Turns and stretches an arc about its end so that it begins somewhere else nearby. */
    void MoveStart (PlanePoint place);

    PlanePoint start;
    PlanePoint end;
    bool isArc = false;
    PlanePoint center;
    double radius = 0.0;
    double startAngle = 0.0;
    double sweep = 0.0;
    double heading = 0.0; // direction at the start

private:
    bool IsFarFrom (const OffsetPiece& other) const;
    int FindMeetings (const OffsetPiece& other, PlanePoint* places) const;
    double WayTo (PlanePoint place, bool lastPass) const;

    double wholeLength = 0.0; // before it was cut
};

} // namespace Interpreter
