#include "interpreter/state/WarpPoints.h"

namespace Interpreter
{

POSITION WarpPointsCls::GetPoint (int index) const
{
    return index >= 0 && index < GetCount() ? points[(size_t) index] : POSITION::Invalid();
}

namespace
{

// The nearest point in each quadrant about the query; bit 0 of the index: right, bit 1: upper.
enum Corner
{
    LowerLeft,
    LowerRight,
    UpperLeft,
    UpperRight,
    CornerCount
};

struct Corners
{
    const POSITION* point[CornerCount] = {};
    double distance[CornerCount] = {};

    bool Has (int corner) const { return point[corner] != nullptr; }
    void Copy (int to, int from)
    {
        point[to] = point[from];
        distance[to] = distance[from];
    }
};

// clang-format off
constexpr int sameRow (int corner) { return corner ^ 1; }
constexpr int sameColumn (int corner) { return corner ^ 2; }
constexpr int opposite (int corner) { return corner ^ 3; }
// clang-format on

double lineThrough (double x1, double y1, double x2, double y2, double x)
{
    return x1 == x2 ? (y1 + y2) / 2.0 : y1 + (y2 - y1) / (x2 - x1) * (x - x1);
}

/** Two points on both sides of the query: the height on their line, at the place nearest to the query. */
double heightOnDiagonal (const POSITION& a, const POSITION& b, const VECTOR& at)
{
    const double dx = b.X - a.X, dy = b.Y - a.Y;
    const double t = ((at.X - a.X) * dx + (at.Y - a.Y) * dy) / (dx * dx + dy * dy);
    return a.Z + (b.Z - a.Z) * std::clamp (t, 0.0, 1.0);
}

/** Corners without a point take that of a neighbour, of the same row or column. */
void fillCorners (Corners& corners)
{
    const Corners found = corners;
    for (int corner = 0; corner < CornerCount; ++corner)
    {
        if (found.Has (corner))
            continue;
        const int row = sameRow (corner), column = sameColumn (corner);
        if (found.Has (row) && found.Has (column))
            corners.Copy (corner, found.distance[row] < found.distance[column] ? row : column);
        else if (found.Has (row) || found.Has (column))
            corners.Copy (corner, found.Has (row) ? row : column);
        else
            corners.Copy (corner, opposite (corner));
    }
}

} // namespace

bool WarpPointsCls::GetZOffset (const VECTOR& at, double& offset) const
{
    offset = 0.0;
    if (! IsValid() || ! std::isfinite (at.X) || ! std::isfinite (at.Y))
        return false;

    Corners corners;
    int found = 0;
    for (const POSITION& point : points)
    {
        if (point.X == at.X && point.Y == at.Y)
        {
            offset = point.Z;
            return true;
        }
        const int corner = (point.X >= at.X ? 1 : 0) + (point.Y >= at.Y ? 2 : 0);
        const double distance = std::hypot (point.X - at.X, point.Y - at.Y);
        if (corners.Has (corner) && distance > corners.distance[corner])
            continue;
        found += corners.Has (corner) ? 0 : 1;
        corners.point[corner] = &point;
        corners.distance[corner] = distance;
    }

    for (const int corner : {LowerLeft, LowerRight})
        if (found == 2 && corners.Has (corner) && corners.Has (opposite (corner)))
        {
            offset = heightOnDiagonal (*corners.point[corner], *corners.point[opposite (corner)], at);
            return true;
        }

    fillCorners (corners);
    const POSITION &ll = *corners.point[LowerLeft], &lr = *corners.point[LowerRight];
    const POSITION &ul = *corners.point[UpperLeft], &ur = *corners.point[UpperRight];
    const double zLower = lineThrough (ll.X, ll.Z, lr.X, lr.Z, at.X);
    const double zUpper = lineThrough (ul.X, ul.Z, ur.X, ur.Z, at.X);
    const double height = lineThrough ((ll.Y + lr.Y) / 2.0, zLower, (ul.Y + ur.Y) / 2.0, zUpper, at.Y);
    // Points that lie almost on a line would send the height anywhere.
    const auto [lowest, highest] = std::minmax ({ll.Z, lr.Z, ul.Z, ur.Z});
    offset = std::clamp (height, lowest, highest);
    return true;
}

void WarpPointsCls::SplitMove (std::vector<POSITION>& pieces, const POSITION& start, const POSITION& end, bool split,
                               double& endOffset, double step) const
{
    endOffset = 0.0;
    if (! IsValid())
    {
        pieces.push_back (end);
        return;
    }

    const auto addRaised = [&] (POSITION point, double& offset)
    {
        GetZOffset (point.GetXYZ(), offset);
        pieces.push_back (point.AddZ (offset));
    };
    const double distance = start.DistanceXY (end);
    if (split && step > 0.0 && start.IsValid() && distance > step)
    {
        const int count = (int) std::min (std::round (distance / step), 1e6);
        double offset = 0.0;
        for (int i = 1; i < count; ++i)
            addRaised (start + (end - start) / count * i, offset);
    }
    addRaised (end, endOffset);
}

} // namespace Interpreter
