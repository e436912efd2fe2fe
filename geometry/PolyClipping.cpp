#include "geometry/Areas.h"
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
struct Outlines
{
    Paths open, closed;
};

// The outlines of one shape and its holes
void offsetShape (const Paths& shape, double delta, JoinType join, EndType ends, double arcTolerance, Paths& outer, Paths& holes)
{
    ClipperOffset offsetter (miterLimit, double (toClipperInt (arcTolerance)));
    offsetter.AddPaths (shape, join, ends);
    PolyTree tree;
    offsetter.Execute (tree, double (toClipperInt (delta)));
    Paths unused;
    splitPolyTree (tree, unused, outer, holes);
}

Paths offsetArea (const Paths& shape, double delta, JoinType join = jtMiter, double arcTolerance = 1e-4)
{
    Paths outlines, holes;
    offsetShape (shape, delta, join, etClosedPolygon, arcTolerance, outlines, holes);
    outlines.insert (outlines.end(), holes.begin(), holes.end());
    return outlines;
}

// A copy of what a polyline draws, because the clipping may go on alone after its caller has given up.
struct Shape
{
    Path path;
    bool closed, filled;
    double stroke; // its width, 0 without one
};

void collect (Shape& shape, Outlines& drawn)
{
    if (shape.stroke == 0.0)
    {
        (shape.filled || shape.closed ? drawn.closed : drawn.open).push_back (std::move (shape.path));
        return;
    }

    Paths outer, inner;
    offsetShape ({shape.path}, shape.stroke * 0.5, jtRound, etOpenRound, 1e-4, outer, inner);
    if (shape.filled)
        inner.clear();
    if (shape.filled && ! shape.closed)
    {
        Clipper clipper;
        clipper.AddPath (shape.path, ptSubject, true);
        clipper.AddPaths (outer, ptClip, true);
        Paths united;
        clipper.Execute (ctUnion, united, pftEvenOdd, pftEvenOdd);
        outer = std::move (united);
    }
    for (const auto& edges : {outer, inner})
        drawn.closed.insert (drawn.closed.end(), edges.begin(), edges.end());
}

// An outline that touches itself is several, which a tool follows one by one.
void splitWhereTouching (const Path& outline, Paths& parts)
{
    Path path;
    std::map<std::pair<cInt, cInt>, size_t> places;
    const auto addPart = [&parts] (Path part)
    {
        if (part.size() > 2)
            parts.push_back (std::move (part));
    };
    for (const auto& p : outline)
    {
        const auto [place, isNew] = places.emplace (std::make_pair (p.X, p.Y), path.size());
        if (! isNew)
        {
            const auto start = path.begin() + std::ptrdiff_t (place->second);
            for (auto passed = start + 1; passed != path.end(); ++passed)
                places.erase ({passed->X, passed->Y});
            addPart ({start, path.end()});
            path.erase (start, path.end());
        }
        path.push_back (p);
    }
    addPart (std::move (path));
}

// Whether p lies between two points. Beyond them it doesn't: the path turns back there, so p is a corner.
bool isOnLine (const IntPoint& p, const IntPoint& from, const IntPoint& to)
{
    constexpr double straight = 0.002; // mm
    const double dx = double (to.X - from.X), dy = double (to.Y - from.Y);
    const double px = double (p.X - from.X), py = double (p.Y - from.Y);
    const double part = std::clamp ((px * dx + py * dy) / (dx * dx + dy * dy), 0.0, 1.0); // NaN when both points are the same
    return std::hypot (px - part * dx, py - part * dy) <= straight * unitsPerLength;
}

// Leaves out the points on the line between their neighbours. Some curves have thousands, with which an offset takes minutes.
// To be called just before the offset: parts that share a curve no longer fit together afterwards.
void straighten (Path& path)
{
    constexpr ptrdiff_t mostInARow = 100; // points that are left out: each further one is checked together with all of them
    Path kept;
    auto last = path.begin();
    for (auto p = path.begin(); p != path.end(); ++p)
    {
        const auto next = p + 1;
        const auto isBetween = [&] (const IntPoint& passed) { return isOnLine (passed, *last, *next); };
        if (p == path.begin() || next == path.end() || p - last > mostInARow || ! std::all_of (last + 1, next, isBetween))
        {
            kept.push_back (*p);
            last = p;
        }
    }
    path = std::move (kept);
}

// Without the tiny steps between lines that nearly meet: an offset would make spikes of them.
void clean (Path& path, bool closed)
{
    const auto meet = [] (const IntPoint& a, const IntPoint& b)
    { return std::hypot (double (a.X - b.X), double (a.Y - b.Y)) <= touching * unitsPerLength; };
    path.erase (std::unique (path.begin(), path.end(), meet), path.end());
    while (closed && path.size() > 1 && meet (path.front(), path.back()))
        path.pop_back();
}

// Each outline becomes the edge of all that it goes round, however it crosses itself. One that encloses nothing is a line.
bool simplify (Outlines& drawn, const PolyList::Stop& stop)
{
    for (auto& path : drawn.open)
        clean (path, false);
    Paths simple;
    for (auto& path : drawn.closed)
    {
        clean (path, true);
        if (endedBy (stop))
            return false;
        const Areas inside = fill (path);
        for (const auto& area : inside)
            splitWhereTouching (area.paths[0], simple);
        if (inside.empty())
            drawn.open.push_back (std::move (path));
    }
    drawn.closed = std::move (simple);
    return true;
}

IntRect boxOf (const IntPoint& a, const IntPoint& b)
{
    return {std::min (a.X, b.X), std::min (a.Y, b.Y), std::max (a.X, b.X), std::max (a.Y, b.Y)};
}

IntRect widened (const IntRect& box)
{
    const cInt margin = toClipperInt (touching);
    return {box.left - margin, box.top - margin, box.right + margin, box.bottom + margin};
}

Paths toPaths (Areas areas)
{
    Paths paths;
    for (auto& area : areas)
        std::move (area.paths.begin(), area.paths.end(), std::back_inserter (paths));
    return paths;
}

// Outlines that touch may overlap a little, by rounding or because they are drawn so.
bool liesIn (const Area& outer, const Area& inner)
{
    if (! contains (widened (outer.box), inner.box))
        return false;
    const auto& around = outer.paths[0];
    IntPoint last = around.back();
    const auto isNear = [&, box = widened (inner.box)] (const IntPoint& p)
    { return meet (box, boxOf (std::exchange (last, p), p)); };
    if (std::none_of (around.begin(), around.end(), isNear))
        return PointInPolygon (inner.paths[0][0], around) != 0;
    return offsetArea (toPaths (combine (ctDifference, {inner}, {outer})), -touching).empty();
}

// For each outline those that it lies in, and whether it repeats an earlier one. Repeated outlines don't count as lying around
// others.
struct Nesting
{
    std::vector<std::vector<size_t>> around;
    std::vector<bool> repeated;

    bool IsHole (size_t i) const { return around[i].size() % 2 == 1; }
};

bool findNesting (const Areas& outlines, Nesting& nesting, const PolyList::Stop& stop)
{
    const size_t count = outlines.size();
    auto& around = nesting.around;
    around.resize (count);
    for (size_t i = 0; i < count; ++i)
    {
        if (endedBy (stop))
            return false;
        for (size_t k = 0; k < count; ++k)
            if (i != k && liesIn (outlines[k], outlines[i]))
                around[i].push_back (k);
    }

    auto& repeated = nesting.repeated;
    for (size_t i = 0; i < count; ++i)
        repeated.push_back (std::any_of (
            around[i].begin(), around[i].end(),
            [&] (size_t k) { return k < i && std::find (around[k].begin(), around[k].end(), i) != around[k].end(); }));
    for (auto& others : around)
        others.erase (std::remove_if (others.begin(), others.end(), [&] (size_t k) { return repeated[k]; }), others.end());
    return true;
}

// What lies inside an odd number of outlines is a hole of the smallest area around it, and runs the other way round.
bool nest (Paths& closed, Areas& areas, const PolyList::Stop& stop)
{
    Areas outlines;
    for (auto& path : closed)
    {
        if (! Orientation (path))
            ReversePath (path);
        outlines.emplace_back (std::move (path));
    }
    Nesting nesting;
    if (! findNesting (outlines, nesting, stop))
        return false;

    const auto isSmaller = [&] (size_t i, size_t k)
    { return std::abs (ClipperLib::Area (outlines[i].paths[0])) < std::abs (ClipperLib::Area (outlines[k].paths[0])); };
    std::vector<bool> isHole (outlines.size());
    for (size_t i = 0; i < outlines.size(); ++i)
    {
        auto owners = nesting.around[i];
        owners.erase (std::remove_if (owners.begin(), owners.end(), [&] (size_t k) { return nesting.IsHole (k); }), owners.end());
        isHole[i] = nesting.IsHole (i) && ! owners.empty();
        if (! isHole[i] || nesting.repeated[i])
            continue;
        Path hole = outlines[i].paths[0];
        ReversePath (hole);
        outlines[*std::min_element (owners.begin(), owners.end(), isSmaller)].paths.push_back (std::move (hole));
    }
    for (size_t i = 0; i < outlines.size(); ++i)
        if (! isHole[i] && ! nesting.repeated[i])
            areas.push_back (std::move (outlines[i]));
    return true;
}

double lengthOf (const Paths& outlines)
{
    double length = 0.0;
    for (const auto& outline : outlines)
        for (size_t i = 0; i < outline.size(); ++i)
        {
            const auto &a = outline[i], &b = outline[i > 0 ? i - 1 : outline.size() - 1];
            length += std::hypot (double (a.X - b.X), double (a.Y - b.Y));
        }
    return length / unitsPerLength;
}

bool cutHoles (Areas& areas, const PolyList::Stop& stop)
{
    for (auto& area : areas)
    {
        if (endedBy (stop))
            return false;
        if (area.paths.size() == 1)
            continue;
        const Area outline (area.paths[0]), holes (Paths (area.paths.begin() + 1, area.paths.end()));
        area.paths = toPaths (combine (ctDifference, {outline}, {holes}));

        // A hole that reaches the edge leaves no wall there, not even one as thin as the rounding.
        Paths sound = offsetArea (offsetArea (area.paths, -touching), touching);
        if (std::abs (lengthOf (sound) - lengthOf (area.paths)) > touching)
            area.paths = std::move (sound);
    }
    return true;
}

// Moves an area together with its holes, so that nothing is left where the area is too thin for both sides. A hole as wide as the
// tool would vanish by that, because its curve consists of chords. So each outline goes the last bit by itself, unless a part of
// it gets lost.
Paths moveArea (const Paths& area, double offset, JoinType join, double arcTolerance)
{
    constexpr double lastBit = 0.02, lostPart = 1.0; // mm
    const double rest = std::clamp (offset, -lastBit, lastBit);
    Paths outlines = offsetArea (area, offset - rest, join, arcTolerance);
    for (auto& outline : outlines)
    {
        const bool isHole = ! Orientation (outline); // gets smaller when the area grows
        const double way = isHole ? -rest : rest;
        Paths moved = offsetArea ({outline}, way);
        const Paths back = offsetArea (moved, -way); // without what got lost
        if (moved.size() != 1 || lengthOf (back) < lengthOf ({outline}) - lostPart)
            continue;
        outline = std::move (moved[0]);
        if (isHole)
            ReversePath (outline);
    }
    return outlines;
}

// Lines become the outlines around them, points stay.
bool applyOffset (Paths& lines, Areas& areas, bool round, double offset, const PolyList::Stop& stop)
{
    const double arcTolerance = std::abs (offset) >= 0.3 ? 1e-4 : 1e-5;
    const JoinType join = round ? jtRound : jtMiter;
    Paths points;
    Areas moved;
    for (auto& line : lines)
    {
        if (endedBy (stop))
            return false;
        if (line.size() == 1)
        {
            points.push_back (std::move (line));
            continue;
        }
        straighten (line);
        Paths outer, unused;
        offsetShape ({line}, offset, join, round ? etOpenRound : etOpenSquare, arcTolerance, outer, unused);
        moved.emplace_back (std::move (outer));
    }
    for (auto& area : areas)
    {
        if (endedBy (stop))
            return false;
        for (auto& outline : area.paths)
            straighten (outline);
        moved.emplace_back (moveArea (area.paths, offset, join, arcTolerance));
    }
    lines = std::move (points);
    areas = std::move (moved);
    return true;
}

// On their edges too: these are cut already.
bool isInside (const Areas& areas, const IntPoint& point)
{
    bool inside = false;
    for (const auto& area : areas)
    {
        if (! meet (area.box, boxOf (point, point)))
            continue;
        const int place = PointInPolygon (point, area.paths[0]);
        if (place < 0)
            return true;
        inside = inside != (place > 0);
    }
    return inside;
}

// Where a line crosses outlines, as parts of its length, both ends included
std::vector<double> findCrossings (const IntPoint& from, const IntPoint& to, const Areas& areas)
{
    const IntRect box = boxOf (from, to);
    const double dx = double (to.X - from.X), dy = double (to.Y - from.Y);
    std::vector<double> crossings = {0.0, 1.0};
    for (const auto& area : areas)
    {
        if (! meet (area.box, box))
            continue;
        IntPoint a = area.paths[0].back();
        for (const auto& b : area.paths[0])
        {
            const IntPoint start = std::exchange (a, b);
            if (! meet (boxOf (start, b), box))
                continue;
            const double ex = double (b.X - start.X), ey = double (b.Y - start.Y);
            const double sx = double (start.X - from.X), sy = double (start.Y - from.Y);
            const double at = (sx * ey - sy * ex) / (dx * ey - dy * ex); // none when they are parallel
            if (at > 0.0 && at < 1.0)
                crossings.push_back (at);
        }
    }
    std::sort (crossings.begin(), crossings.end());
    return crossings;
}

// What of a line lies outside of all areas, each outline being one
void cutLine (const Path& line, const Areas& areas, Paths& pieces)
{
    if (line.size() == 1 && ! isInside (areas, line[0]))
        pieces.push_back (line);
    bool outside = false;
    for (size_t i = 1; i < line.size(); ++i)
    {
        const auto &from = line[i - 1], &to = line[i];
        const auto pointAt = [&] (double part)
        {
            return IntPoint (from.X + cInt (std::round (part * double (to.X - from.X))),
                             from.Y + cInt (std::round (part * double (to.Y - from.Y))));
        };
        const auto crossings = findCrossings (from, to, areas);
        for (size_t k = 1; k < crossings.size(); ++k)
        {
            const IntPoint start = pointAt (crossings[k - 1]), end = pointAt (crossings[k]);
            if (std::abs (start.X - end.X) + std::abs (start.Y - end.Y) < 4) // nothing lies between them
                continue;
            const bool wasOutside =
                std::exchange (outside, ! isInside (areas, pointAt ((crossings[k - 1] + crossings[k]) / 2.0)));
            if (outside && ! wasOutside)
                pieces.push_back ({start});
            else if (wasOutside && ! outside && pieces.back().back() != start)
                pieces.back().push_back (start);
        }
        if (outside)
            pieces.back().push_back (to);
    }
}

// The areas become the outlines of all of them together.
bool takeUnited (Areas& areas, Paths& outlines, const PolyList::Stop& stop)
{
    if (! unite (areas, [&stop] (double) { return ! endedBy (stop); }))
        return false;
    for (const auto& area : areas)
        splitWhereTouching (area.paths[0], outlines);
    areas.clear();
    return true;
}

// Called before areas shrink: else the tool would go between areas that are one piece. They are widened first, to close gaps that
// come from rounding.
bool mergeAreas (Areas& areas, const PolyList::Stop& stop)
{
    const auto moveAll = [&] (double offset)
    {
        for (auto& area : areas)
        {
            if (endedBy (stop))
                return false;
            area = Area (offsetArea (area.paths, offset));
        }
        return true;
    };
    Paths outlines;
    return moveAll (touching) && takeUnited (areas, outlines, stop) && nest (outlines, areas, stop) && moveAll (-touching);
}

// Lines are left where no area is.
bool uniteAll (Paths& lines, Areas& areas, const PolyList::Stop& stop)
{
    Paths outlines;
    if (! takeUnited (areas, outlines, stop))
        return false;
    for (auto& outline : outlines)
        areas.emplace_back (std::move (outline));

    Paths pieces;
    for (const auto& line : lines)
    {
        if (endedBy (stop))
            return false;
        cutLine (line, areas, pieces);
    }
    lines = std::move (pieces);
    return true;
}

struct Contours
{
    std::vector<Shape> shapes;
    Paths open, outer, holes; // what becomes of them

    bool Make (bool unite, bool offsetRound, double offset, const PolyList::Stop& stop)
    {
        Outlines drawn;
        for (auto& shape : shapes)
        {
            if (endedBy (stop))
                return false;
            collect (shape, drawn);
        }
        const bool moves = std::abs (offset) >= 1e-6, stays = ! moves && ! unite;
        Areas areas;
        if ((! stays && ! simplify (drawn, stop)) || ! nest (drawn.closed, areas, stop) ||
            (! stays && ! cutHoles (areas, stop)) || (moves && offset < 0 && unite && ! mergeAreas (areas, stop)) ||
            (moves && ! applyOffset (drawn.open, areas, offsetRound, offset, stop)) ||
            (unite && ! uniteAll (drawn.open, areas, stop)))
            return false;

        open = std::move (drawn.open);
        for (auto& area : areas)
            for (auto& outline : area.paths)
                (Orientation (outline) ? outer : holes).push_back (std::move (outline));
        return true;
    }
};
}

bool PolyList::Process (bool path, bool stroke, bool fill, bool unite, bool offsetRound, double offset, const Stop& stop)
{
    if (polys.empty())
        return true;
    if (! std::all_of (polys.begin(), polys.end(), [] (const auto& poly) { return isUsable (*poly); }))
        return false;

    const auto contours = std::make_shared<Contours>();
    for (const auto& poly : polys)
    {
        const bool filled = poly->IsFilled() && fill;
        const double width = stroke ? std::max (0.0, poly->GetWidth()) : 0.0;
        if (poly->GetCount() == 0 || ! (path || width > 0.0 || filled))
            continue;
        contours->shapes.push_back ({{}, poly->IsClosed(), filled, width});
        poly->ToClipperPath (contours->shapes.back().path);
    }
    const Job make = [=] (const Progress& report)
    { return contours->Make (unite, offsetRound, offset, [&report] { return ! report (0); }); };
    try
    {
        if (! runJob (make, [&stop] (double) { return ! endedBy (stop); }))
            return false;
    }
    catch (const std::exception&)
    {
        return false;
    }

    PolyArray results;
    pathsToPolys (contours->open, false, results);
    pathsToPolys (contours->outer, true, results);
    pathsToPolys (contours->holes, true, results);
    results.erase (std::remove_if (results.begin(), results.end(), [] (const auto& poly) { return poly->GetCount() == 0; }),
                   results.end());
    const juce::ScopedWriteLock guard (lock);
    polys = std::move (results);
    return true;
}
}
