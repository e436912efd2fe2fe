#include "geometry/PolyList.h"

using namespace ClipperLib;

namespace
{
constexpr double unitsPerLength = 1e6;
constexpr double miterLimit = 10.0;
constexpr double thinning = 0.05;

bool endedBy (const std::function<bool()>& stop)
{
    return stop && stop();
}

PolyTree& offsetPath (PolyTree& tree, const Path& path, double delta, JoinType join, EndType ends, double arcTolerance)
{
    ClipperOffset offsetter (miterLimit, double (Kestrovan::toClipperInt (arcTolerance)));
    offsetter.AddPath (path, join, ends);
    offsetter.Execute (tree, double (Kestrovan::toClipperInt (delta)));
    return tree;
}

struct Box
{
    cInt left, top, right, bottom;

    explicit Box (const Path& path) : left (loRange * 4), top (left), right (-left), bottom (-left)
    {
        for (const auto& p : path)
        {
            left = std::min (left, p.X);
            right = std::max (right, p.X);
            top = std::min (top, p.Y);
            bottom = std::max (bottom, p.Y);
        }
    }

    bool Contains (const Box& other) const
    {
        return left <= other.left && right >= other.right && top <= other.top && bottom >= other.bottom;
    }
};

bool contains (const Path& outer, const Path& inner)
{
    return std::all_of (inner.begin(), inner.end(), [&outer] (const IntPoint& p) { return PointInPolygon (p, outer) != 0; });
}

// The points of a closed path from its smallest one on, so that equal outlines compare equal whichever vertex starts them.
std::vector<std::pair<cInt, cInt>> canonical (const Path& path)
{
    std::vector<std::pair<cInt, cInt>> points;
    for (const auto& p : path)
        if (points.empty() || points.back() != std::make_pair (p.X, p.Y))
            points.emplace_back (p.X, p.Y);
    if (points.size() > 1 && points.front() == points.back())
        points.pop_back();
    if (points.empty())
        return points;

    // The lexicographically smallest rotation.
    const size_t n = points.size();
    size_t i = 0, j = 1, k = 0;
    while (i < n && j < n && k < n)
    {
        const auto &a = points[(i + k) % n], &b = points[(j + k) % n];
        if (a == b)
        {
            ++k;
            continue;
        }
        (a > b ? i : j) += k + 1;
        if (i == j)
            ++j;
        k = 0;
    }
    std::rotate (points.begin(), points.begin() + std::ptrdiff_t (std::min (i, j)), points.end());
    return points;
}

// An outline drawn twice would count as a hole in itself.
void dropRepeated (Paths& closed)
{
    std::map<std::vector<std::pair<cInt, cInt>>, bool> seen;
    closed.erase (std::remove_if (closed.begin(), closed.end(),
                                  [&seen] (const Path& path) { return ! seen.emplace (canonical (path), true).second; }),
                  closed.end());
}

// Paths inside an odd number of others become holes: reversed and apart.
bool separateHoles (Paths& closed, Paths& holes, const std::function<bool()>& stop)
{
    std::vector<Box> boxes (closed.begin(), closed.end());
    std::vector<bool> isHole (closed.size());
    for (size_t j = 0; j < closed.size(); ++j)
    {
        if (endedBy (stop))
            return false;
        int depth = 0;
        for (size_t i = 0; i < closed.size(); ++i)
            if (i != j && boxes[i].Contains (boxes[j]) && contains (closed[i], closed[j]))
                ++depth;
        isHole[j] = depth % 2 == 1;
    }

    Paths areas;
    for (size_t j = 0; j < closed.size(); ++j)
    {
        if (isHole[j])
        {
            holes.push_back (closed[j]);
            ReversePath (holes.back());
        }
        else if (! closed[j].empty())
        {
            areas.push_back (std::move (closed[j]));
        }
    }
    closed = std::move (areas);
    return true;
}

bool offsetAll (const Paths& paths, double delta, JoinType join, EndType ends, double arcTolerance, Paths& outer,
                const std::function<bool()>& stop)
{
    for (const auto& path : paths)
    {
        if (endedBy (stop))
            return false;
        PolyTree tree;
        Paths unusedOpen, unusedHoles;
        Kestrovan::splitPolyTree (offsetPath (tree, path, delta, join, ends, arcTolerance), unusedOpen, outer, unusedHoles);
    }
    return true;
}

// What the clipping library takes without an exception, in drawing units.
bool isUsable (const Kestrovan::Poly& poly)
{
    constexpr double limit = double (hiRange) / unitsPerLength / 4.0;
    for (int i = 0; i < poly.GetCount(); ++i)
    {
        const auto& p = poly.GetVertex (i)->position;
        if (! (std::abs (p.X) < limit && std::abs (p.Y) < limit))
            return false;
    }
    return std::abs (poly.GetWidth()) < limit;
}
}

namespace Kestrovan
{
cInt toClipperInt (double value)
{
    return static_cast<cInt> (value * unitsPerLength);
}

double fromClipperInt (cInt value)
{
    return double (value) / unitsPerLength;
}

size_t Poly::ToClipperPath (Path& out) const
{
    out.reserve (out.size() + vertices.size());
    for (auto& v : vertices)
        out.emplace_back (toClipperInt (v->position.X), toClipperInt (v->position.Y));
    return out.size();
}

int Poly::AppendClipperPath (const Path& path, double z)
{
    for (const auto& p : path)
        AddVertex (new Vertex (fromClipperInt (p.X), fromClipperInt (p.Y), z));
    return GetCount();
}

void decimatePath (Path& path, cInt minDist)
{
    if (path.size() < 3)
        return;
    size_t kept = 1;
    IntPoint ref = path.front();
    double sum = 0.0;
    for (size_t i = 1; i + 1 < path.size(); ++i)
    {
        // Floating point: the square of three metres is beyond 64 bits.
        sum += std::hypot (double (path[i].X - ref.X), double (path[i].Y - ref.Y));
        if (sum > double (minDist))
        {
            ref = path[kept++] = path[i];
            sum = 0.0;
        }
    }
    path[kept++] = path.back();
    path.resize (kept);
}

void decimatePaths (Paths& paths, cInt minDist)
{
    for (auto& path : paths)
        decimatePath (path, minDist);
}

void pathsToPolys (Paths& paths, bool close, PolyArray& out)
{
    for (auto& path : paths)
    {
        decimatePath (path, toClipperInt (thinning));
        auto poly = std::make_unique<Poly>();
        poly->AppendClipperPath (path, 0.0);
        if (close)
            poly->Close (0.0);
        out.push_back (std::move (poly));
    }
}

void splitPolyTree (const PolyTree& tree, Paths& open, Paths& outer, Paths& holes)
{
    const std::function<void (const PolyNode&)> visit = [&] (const PolyNode& node)
    {
        if (! node.Contour.empty())
            (node.IsOpen() ? open : node.IsHole() ? holes : outer).push_back (node.Contour);
        for (const auto* child : node.Childs)
            visit (*child);
    };
    visit (tree);
}

namespace
{
struct Areas
{
    Paths open, closed, holes;
};

void collect (const Poly& poly, bool path, bool stroke, bool fill, Areas& areas)
{
    const bool filled = poly.IsFilled() && fill;
    const bool stroked = stroke && poly.GetWidth() > 0.0;
    if (poly.GetCount() == 0 || ! (path || stroked || filled))
        return;

    const bool closed = poly.IsClosed();
    Path p;
    poly.ToClipperPath (p);
    if (closed && ! Orientation (p))
        ReversePath (p);

    if (stroked)
    {
        PolyTree tree;
        Paths unused, outer, inner;
        splitPolyTree (offsetPath (tree, p, std::abs (poly.GetWidth() * 0.5), jtRound, etOpenRound, 1e-4), unused, outer, inner);
        if (filled && ! closed)
        {
            Clipper clipper;
            clipper.AddPath (p, ptSubject, true);
            clipper.AddPaths (outer, ptClip, true);
            Paths united;
            clipper.Execute (ctUnion, united, pftEvenOdd, pftEvenOdd);
            outer = std::move (united);
        }
        areas.closed.insert (areas.closed.end(), outer.begin(), outer.end());
        if (! filled)
        {
            for (auto& hole : inner)
            {
                ReversePath (hole);
                areas.closed.push_back (std::move (hole));
            }
        }
    }
    else
    {
        (filled || closed ? areas.closed : areas.open).push_back (std::move (p));
    }
}

bool applyOffset (Areas& areas, bool round, double offset, const PolyList::Stop& stop)
{
    const double arcTolerance = std::abs (offset) >= 0.3 ? 1e-4 : 1e-5;
    const JoinType join = round ? jtRound : jtMiter;
    Paths outer, holes;
    if (! offsetAll (areas.open, offset, join, round ? etOpenRound : etOpenSquare, arcTolerance, outer, stop) ||
        ! offsetAll (areas.closed, offset, join, etClosedPolygon, arcTolerance, outer, stop) ||
        ! offsetAll (areas.holes, -offset, join, etClosedPolygon, arcTolerance, holes, stop))
        return false;
    ReversePaths (holes);
    areas = {{}, std::move (outer), std::move (holes)};
    return true;
}

void uniteAreas (Areas& areas)
{
    Paths open, outer, holes;
    if (! areas.open.empty() || ! areas.closed.empty())
    {
        Clipper clipper;
        clipper.StrictlySimple (true);
        clipper.AddPaths (areas.open, ptSubject, false);
        clipper.AddPaths (areas.closed, ptSubject, true);
        clipper.AddPaths (areas.holes, ptSubject, true);
        PolyTree tree;
        clipper.Execute (ctUnion, tree, pftNonZero, pftNonZero);
        splitPolyTree (tree, open, outer, holes);
    }
    areas = {std::move (open), std::move (outer), std::move (holes)};
}
}

bool PolyList::Process (bool path, bool stroke, bool fill, bool unite, bool offsetRound, double offset, const Stop& stop)
{
    if (polys.empty())
        return true;
    if (! std::all_of (polys.begin(), polys.end(), [] (const auto& poly) { return isUsable (*poly); }))
        return false;

    PolyArray results;
    try
    {
        Areas areas;
        for (auto& poly : polys)
        {
            if (endedBy (stop))
                return false;
            collect (*poly, path, stroke, fill, areas);
        }
        dropRepeated (areas.closed);
        if (! separateHoles (areas.closed, areas.holes, stop))
            return false;
        if (std::abs (offset) >= 1e-6 && ! applyOffset (areas, offsetRound, offset, stop))
            return false;
        if (unite)
            uniteAreas (areas);
        pathsToPolys (areas.open, false, results);
        pathsToPolys (areas.closed, true, results);
        pathsToPolys (areas.holes, true, results);
    }
    catch (const std::exception&)
    {
        return false;
    }

    results.erase (std::remove_if (results.begin(), results.end(), [] (const auto& poly) { return poly->GetCount() == 0; }),
                   results.end());
    const juce::ScopedWriteLock guard (lock);
    polys = std::move (results);
    return true;
}
}
