/*
 * Turns traced outlines into lines and cubic Bézier curves. For each outline, fitOutline() drops
 * the stair corners of its curves, looks up widths, smooths the points, closes cyclic curves and
 * hands them to Fit, whose Run() splits a curve until its pieces fit. The order counts: stairs can
 * only be told while points lie one pixel apart, and widths are looked up before smoothing moves
 * the points off their pixels.
 */
#include "imaging/Curves.h"

namespace ImgMath
{
namespace
{
constexpr int smoothPasses = 4;
constexpr double standstill = 0.3;  // pixels; points that smoothing has moved so near together are smooth enough
constexpr int tangentPoints = 3;    // on each side that make the direction of a curve
constexpr double maxError = 2;      // pixels
constexpr double lineTolerance = 1; // pixels that a line may be off in the mean
constexpr double exactLine = 0.01;  // the same beside a cubic

// The outline of a slanted edge is a staircase. Without the steps' outer corners it follows the edge.
void dropStairs (CurveCls& curve, bool isHole)
{
    // With Y upwards, an outer corner is a right turn after a step of one, or a left turn in a
    // hole. The open curve (0,0), (1,0), (1,-1), (2,-1), (2,-2) becomes (0,0), (1,-1), (2,-2).
    const auto& from = curve.points;
    const size_t count = from.size(), ends = curve.cyclic ? 0 : 1;
    if (count < 3)
        return;
    std::vector<VECTOR> kept;
    kept.reserve (count + 1); // a closed one will end where it begins
    if (! curve.cyclic)
        kept.push_back (from.front());
    // The last point kept, not the last one seen. After a dropped corner it lies diagonally
    // behind, so the next point can't be dropped too.
    VECTOR before = curve.cyclic ? from.back() : from.front();
    for (size_t i = ends; i < count - ends; ++i)
    {
        const VECTOR back = before - from[i], on = from[(i + 1) % count] - from[i];
        const bool isStep = std::abs (back.X) + std::abs (back.Y) == 1;
        const bool isOuter = isHole ? on.X == back.Y && on.Y == -back.X : on.X == -back.Y && on.Y == back.X;
        if (isStep && isOuter)
            continue;
        kept.push_back (from[i]);
        before = from[i];
    }
    if (! curve.cyclic)
        kept.push_back (from.back());
    curve.points = std::move (kept);
}

// Each pass moves a point by a sixth of its ways to the two neighbours on either side. Open curves
// keep their ends. Up to 4 points are left alone; a closed curve of 4 would count the same
// neighbour twice.
void smooth (CurveCls& curve)
{
    auto& points = curve.points;
    const int count = int (points.size()), ends = curve.cyclic ? 0 : 1;
    VECTOR before = VECTOR::Highest();
    std::vector<VECTOR> smoothed;
    for (int pass = 0; pass < smoothPasses && count > 4; ++pass)
    {
        smoothed = points;
        bool moves = true;
        for (int i = ends; i < count - ends && moves; ++i)
        {
            VECTOR sum;
            for (const int step : {-2, -1, 1, 2})
                if (curve.cyclic || (i + step >= 0 && i + step < count))
                    sum += points[size_t ((i + step + count) % count)] - points[size_t (i)];
            const VECTOR point = points[size_t (i)] + sum / 6;
            // A point that lands too near the one before it ends the pass, and the whole pass is
            // dropped. Later passes start from the same points and end likewise.
            moves = (point - before).Abs().MaxValue() >= standstill;
            smoothed[size_t (i)] = before = point;
        }
        if (moves)
            points.swap (smoothed);
    }
}

// Fits curves, each for itself: a cubic from end to end; where that is too far off, one for each half, and so on.
class Fit
{
public:
    explicit Fit (ProgressCls& fitProgress) : progress (fitProgress) {}

    // False: there is no fit, or it was stopped.
    bool Run (std::vector<VECTOR> curvePoints, bool cyclic, std::vector<SplineSegmentStruct>& segments)
    {
        points = std::move (curvePoints);
        positions.resize (points.size());
        const int last = int (points.size()) - 1;
        if (last < 1)
            return false;
        // Directions run forwards along the curve, also at its end. Both ends of a closed one
        // share a direction taken across the join, which avoids a kink there.
        Piece whole{0, last, GetDirection (0, 0, last), GetDirection (0, last, last)};
        if (cyclic)
            whole.start = whole.end = GetDirection (0, 0, last, true);

        const size_t first = segments.size();
        for (open.assign (1, whole); ! open.empty();)
        {
            const Piece piece = open.back();
            open.pop_back();
            // Up to three points make one segment with its handles on its ends; a middle point is
            // passed over.
            if (piece.last - piece.first < 3)
            {
                SplineSegmentStruct line;
                line.p0 = line.p1 = points[size_t (piece.first)];
                line.p2 = line.p3 = points[size_t (piece.last)];
                segments.push_back (line);
                continue;
            }

            SplineSegmentStruct cubic;
            double error = 0;
            int worst = 0;
            if (! FitCubic (piece, cubic) || ! FindWorst (piece, cubic, error, worst))
                return false;
            // A closed curve is split at least once, even if the cubic fits: from a point to
            // itself there is no chord for Straighten() to measure against.
            const bool closed = cyclic && piece.first == 0 && piece.last == last;
            if (error < maxError && ! closed)
            {
                if (! Straighten (piece, cubic))
                    return false;
                segments.push_back (cubic);
                continue;
            }
            // Both halves share the direction at the split, so they join without a kink. The first
            // half is pushed last and taken first, which keeps the segments in the order of the
            // curve.
            const VECTOR direction = GetDirection (piece.first, worst, piece.last);
            open.push_back ({worst, piece.last, direction, piece.end});
            open.push_back ({piece.first, worst, piece.start, direction});
        }

        // Beside a curve, what is nearly straight shows.
        const auto isCubic = [] (const auto& segment) { return segment.kind == SplineSegmentStruct::Cubic; };
        // A mean deviation of 0.4 passes for a line only if no segment of this curve is a cubic.
        // Straighten() leaves the handles in place, so changing the kind back is enough.
        if (std::any_of (segments.begin() + ptrdiff_t (first), segments.end(), isCubic))
            for (size_t i = first; i < segments.size(); ++i)
                if (segments[i].deviation > exactLine)
                    segments[i].kind = SplineSegmentStruct::Cubic;
        return true;
    }

private:
    struct Piece
    {
        int first, last;   // indexes of its points
        VECTOR start, end; // directions there; only the angle counts
    };

    // The ways from up to `reach` points before a point to it, and from it to as many after it, on a piece.
    VECTOR Sum (int first, int at, int last, int reach) const
    {
        // Looks at most half the way to the end of the piece, rounded up: with 4 points before
        // `at`, a reach of 3 is cut to 2.
        VECTOR sum;
        for (int i = 1; i <= std::min (reach, (at - first + 1) / 2); ++i)
            sum += points[size_t (at)] - points[size_t (at - i)];
        for (int i = 1; i <= std::min (reach, (last - at + 1) / 2); ++i)
            sum += points[size_t (at + i)] - points[size_t (at)];
        return sum;
    }

    // Of a closed piece, both ends are one point.
    VECTOR GetDirection (int first, int at, int last, bool closed = false) const
    {
        // The ways can cancel out, as at the tip of a spike; then a shorter reach is tried.
        VECTOR sum;
        for (int reach = tangentPoints; reach > 0 && sum.X == 0 && sum.Y == 0; --reach)
            sum = closed ? Sum (first, first, last, reach) + Sum (first, last, last, reach) : Sum (first, at, last, reach);
        return sum;
    }

    // Visitors get the position by reference. FitCubic() fills it and FindWorst() and Straighten()
    // read it, so FitCubic() must come first for each piece; a split point has position 1 in one
    // half and 0 in the other.
    template <typename Visit>
    bool ForEachPoint (const Piece& piece, Visit visit)
    {
        for (int i = piece.first; i <= piece.last; ++i)
        {
            if (! progress.GoOn())
                return false;
            visit (points[size_t (i)], positions[size_t (i)], i);
        }
        return true;
    }

    // The cubic with the piece's ends and directions that passes its points at the least distance.
    bool FitCubic (const Piece& piece, SplineSegmentStruct& cubic)
    {
        double length = 0;
        const VECTOR begin = points[size_t (piece.first)], end = points[size_t (piece.last)];
        VECTOR before = begin;
        // Positions follow the way along the points: after steps of 3, 4 and 3 they become 0, 0.3,
        // 0.7 and 1 once divided by the length.
        const auto measure = [&] (const VECTOR& point, double& position, int)
        {
            position = length += (point - before).Length();
            before = point;
        };
        if (! ForEachPoint (piece, measure))
            return false;

        // Only the lengths of the two handles are unknown. `rest` is what a point needs beyond a
        // curve whose handles lie on its ends; the sums make the two equations of least squares.
        double c11 = 0, c12 = 0, c22 = 0, x1 = 0, x2 = 0;
        const auto add = [&] (const VECTOR& point, double& u, int)
        {
            u /= length;
            const double v = 1 - u;
            const VECTOR a1 = piece.start * (3 * u * v * v), a2 = piece.end * (3 * u * u * v);
            const VECTOR rest = point - begin * (v * v * v + 3 * u * v * v) - end * (3 * u * u * v + u * u * u);
            c11 += a1.Dot (a1);
            c12 += a1.Dot (a2);
            c22 += a2.Dot (a2);
            x1 += rest.Dot (a1);
            x2 += rest.Dot (a2);
        };
        if (! ForEachPoint (piece, add))
            return false;

        // Cramer's rule. A determinant of 0 gives no finite handles, hence the check at the end.
        // The factor for p2 is normally negative, because piece.end points forwards.
        const double determinant = c11 * c22 - c12 * c12;
        cubic.kind = SplineSegmentStruct::Cubic;
        cubic.p0 = begin;
        cubic.p1 = begin + piece.start * ((c22 * x1 - c12 * x2) / determinant);
        cubic.p2 = end + piece.end * ((c11 * x2 - c12 * x1) / determinant);
        cubic.p3 = end;
        return cubic.p1.IsValid() && cubic.p2.IsValid();
    }

    bool FindWorst (const Piece& piece, const SplineSegmentStruct& cubic, double& error, int& worst)
    {
        // The ends lie on the cubic, so their distance is 0 and they are never chosen; if all
        // distances are 0, the middle stays. With 4 points or more the split is thus inside the
        // piece, the halves are shorter, and Run() comes to an end.
        worst = (piece.first + piece.last) / 2;
        return ForEachPoint (piece,
                             [&] (const VECTOR& point, double u, int i)
                             {
                                 const double distance = (point - cubic.GetPoint (u)).Length();
                                 if (distance >= error && distance > 0)
                                 {
                                     error = distance;
                                     worst = i;
                                 }
                             });
    }

    // False: stopped.
    bool Straighten (const Piece& piece, SplineSegmentStruct& cubic)
    {
        const VECTOR chord = cubic.p3 - cubic.p0;
        const double square = chord.Dot (chord);
        double sum = 0;
        const auto add = [&] (const VECTOR&, double u, int)
        {
            const VECTOR way = cubic.GetPoint (u) - cubic.p0;
            sum += (way - chord * (way.Dot (chord) / square)).Length();
        };
        if (! ForEachPoint (piece, add))
            return false;
        cubic.deviation = sum / (piece.last - piece.first);
        // Short chords get less tolerance: a chord of 1 pixel allows 0.5, one of 0.5 pixels only
        // 0.125.
        if (cubic.deviation < std::min (lineTolerance, 0.5 * square))
            cubic.kind = SplineSegmentStruct::Line;
        return true;
    }

    ProgressCls& progress;
    std::vector<VECTOR> points;    // of the curve
    std::vector<double> positions; // of each point on its piece, 0 to 1
    std::vector<Piece> open;       // without a fit so far, the next one last
};

// An outline without a fit stays out of the result.
bool fitOutline (CurveListCls list, const DistanceMapCls& widths, SplineListCls& spline, Fit& fit)
{
    spline.isHole = list.isHole;
    spline.isOpen = list.isOpen;
    for (auto& curve : list.curves)
    {
        dropStairs (curve, list.isHole);
        if (! widths.IsEmpty())
            for (auto& point : curve.points)
                point.Z = widths.GetLargestAround (point);
        smooth (curve);
        // Only now, because dropStairs() and smooth() wrap round by themselves and would take the
        // repeated point for a neighbour.
        if (curve.cyclic && ! curve.points.empty())
            curve.points.push_back (VECTOR (curve.points.front()));
        if (! fit.Run (std::move (curve.points), curve.cyclic, spline.segments))
            return false;
    }
    return true;
}
}

VECTOR SplineSegmentStruct::GetPoint (double u) const
{
    const double v = 1 - u;
    return p0 * (v * v * v) + p1 * (3 * u * v * v) + p2 * (3 * u * u * v) + p3 * (u * u * u);
}

void SplineSegmentStruct::Sample (std::vector<VECTOR>& points, double step) const
{
    if (kind == Line)
        points.push_back (p0);
    else
    {
        constexpr double smallestStep = 1e-6, most = 1e6;
        const auto distance = [] (const VECTOR& a, const VECTOR& b) { return std::hypot (b.X - a.X, b.Y - a.Y); };
        // The way over the handles is at least as long as the curve. Length 10 with step 2.5 gives
        // 4 points and p3; with step 0 the root counts, which gives 3 and p3. Of a cubic's points,
        // only p3 keeps its Z.
        const double length = distance (p0, p1) + distance (p1, p2) + distance (p2, p3);
        const double count = std::min (most, std::round (step < smallestStep ? std::sqrt (length) : length / step));
        for (double i = 0; i < count; ++i)
            points.push_back (GetPoint (i / count).SetZ (std::numeric_limits<double>::quiet_NaN()));
    }
    points.push_back (p3);
}

bool fitCurves (std::vector<CurveListCls> curves, const DistanceMapCls& widths, std::vector<SplineListCls>& splines,
                ProgressCls& progress)
{
    splines.reserve (splines.size() + curves.size());
    Fit fit (progress);
    for (size_t i = 0; i < curves.size(); ++i)
    {
        if (! progress.Report (double (i) / double (curves.size())))
            return false;
        SplineListCls spline;
        // False can mean a stop or just no fit. `progress` remembers a stop, so the next Report()
        // or the last GoOn() returns it.
        if (fitOutline (std::move (curves[i]), widths, spline, fit))
            splines.push_back (std::move (spline));
    }
    return progress.GoOn();
}
}
