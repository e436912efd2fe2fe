#include "imaging/Curves.h"

namespace ImgMath
{
namespace
{
constexpr double cornerAngle = 60;     // degrees; up to this, every point is a corner
constexpr double candidateAngle = 100; // up to this, the sharpest point nearby is one
constexpr int mostNeighbours = 4;      // on each side of a point that make its angle
constexpr double sameAngle = 1e-6;

// The corners of one outline, as indexes of its points.
class Corners
{
public:
    Corners (const OutlineCls& outlineToSearch, ProgressCls& splitProgress)
        : points (outlineToSearch.points), isOpen (outlineToSearch.isOpen), count (int (points.size())),
          neighbours (2 * mostNeighbours + 2 < count ? mostNeighbours : (count - 3) / 2), progress (splitProgress)
    {
    }

    // False: stopped.
    bool Find (std::vector<int>& corners, bool mergeAdjacent)
    {
        if (neighbours <= 1 || (isOpen && count - 1 <= 2 * neighbours))
            return true;
        if (isOpen)
            found.push_back (0);
        const int last = isOpen ? count - 1 - neighbours : count - 1;
        for (int i = isOpen ? neighbours : 0; i <= last; ++i)
        {
            if (! progress.GoOn())
                return false;
            const double angle = GetAngle (i);
            if (angle <= candidateAngle)
                i = SearchSharpest (i, angle);
        }
        std::sort (found.begin(), found.end());
        if (mergeAdjacent)
            MergeAdjacent();
        DropDoubled();
        corners = std::move (found);
        return true;
    }

private:
    // Between the sums of the ways to the neighbours on both sides, in degrees; 180 is straight.
    double GetAngle (int i) const
    {
        double back[2] = {}, on[2] = {};
        const auto add = [&] (double (&sum)[2], int index)
        {
            const auto& point = points[size_t ((index + count) % count)];
            sum[0] += point.x - points[size_t (i)].x;
            sum[1] += point.y - points[size_t (i)].y;
        };
        for (int step = 1; step <= neighbours; ++step)
        {
            add (back, i - step);
            add (on, i + step);
        }
        const auto dot = [] (const double (&a)[2], const double (&b)[2]) { return a[0] * b[0] + a[1] * b[1]; };
        const double product = dot (back, on);
        constexpr double nearlyStraight = -0.2; // the cosine of more than any angle that counts
        if (product < 0 && product * product > nearlyStraight * nearlyStraight * dot (back, back) * dot (on, on))
            return 180;
        const double lengths = std::hypot (back[0], back[1]) * std::hypot (on[0], on[1]);
        return std::acos (juce::jlimit (-1.0, 1.0, product / lengths)) * 180 / M_PI;
    }

    // Looks on as long as the bend gets sharper. Returns the last point that it has looked at.
    int SearchSharpest (int i, double angle)
    {
        int sharpest = i;
        double least = angle;
        std::vector<int> equal;
        for (;;)
        {
            if (angle <= cornerAngle)
                found.push_back (i);
            if (i + 1 >= sharpest + neighbours || i + 1 >= count)
                break;
            angle = GetAngle (++i);
            if (std::abs (angle - least) < sameAngle)
                equal.push_back (i);
            if (angle < least)
            {
                sharpest = i;
                least = angle;
                equal.clear();
            }
        }
        if (least > cornerAngle)
        {
            found.push_back (sharpest);
            found.insert (found.end(), equal.begin(), equal.end());
        }
        return i;
    }

    // Of two corners side by side only the first stays. DropDoubled sees to the last two.
    void MergeAdjacent()
    {
        std::vector<int> kept;
        for (size_t i = 0; i < found.size(); ++i)
        {
            kept.push_back (found[i]);
            if (i + 2 < found.size() && found[i + 1] == found[i] + 1)
                ++i;
        }
        found = std::move (kept);
    }

    void DropDoubled()
    {
        // No curve begins at the end of a line.
        if (isOpen && found.back() == count - 1)
            found.pop_back();
        const size_t size = found.size();
        const bool meetsFirst = ! found.empty() && found.front() == 0 && found.back() == count - (isOpen ? 2 : 1);
        if (size > 1 && found[size - 1] == found[size - 2] + 1 && ! meetsFirst)
            found.pop_back();
    }

    const std::vector<PointCls>& points;
    const bool isOpen;
    const int count, neighbours;
    ProgressCls& progress;
    std::vector<int> found;
};

void appendPoints (const OutlineCls& outline, int first, int last, CurveCls& curve)
{
    curve.points.reserve (curve.points.size() + size_t (last - first + 1));
    for (int i = first; i <= last; ++i)
    {
        const auto& point = outline.points[size_t (i)];
        curve.points.emplace_back (point.x, point.y, 0);
    }
}
}

bool splitOutlines (std::vector<OutlineCls> outlines, std::vector<CurveListCls>& curves, ProgressCls& progress,
                    bool mergeAdjacent)
{
    curves.reserve (curves.size() + outlines.size());
    for (size_t i = 0; i < outlines.size(); ++i)
    {
        const auto outline = std::move (outlines[i]); // makes room for its curves
        std::vector<int> corners;
        if (! progress.Report (double (i) / double (outlines.size())) ||
            ! Corners (outline, progress).Find (corners, mergeAdjacent))
            return false;

        const int last = int (outline.points.size()) - 1;
        CurveListCls list;
        list.isHole = outline.isHole;
        list.isOpen = outline.isOpen;
        list.curves.resize (std::max<size_t> (corners.size(), 1));
        for (size_t corner = 0; corner + 1 < corners.size(); ++corner)
            appendPoints (outline, corners[corner], corners[corner + 1], list.curves[corner]);

        auto& end = list.curves.back();
        end.cyclic = corners.empty() && ! outline.isOpen;
        appendPoints (outline, corners.empty() ? 0 : corners.back(), last, end);
        if (! corners.empty() && ! outline.isOpen)
            appendPoints (outline, 0, corners.front(), end);
        curves.push_back (std::move (list));
    }
    return true;
}
}
