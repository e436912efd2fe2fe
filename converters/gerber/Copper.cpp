#include "converters/gerber/Copper.h"

#include <atomic>

using namespace ClipperLib;

namespace Gerber
{
using Kestrovan::contains;
using Kestrovan::fill;

namespace
{
// Holes are outlines of their own, which run the other way. What is to be united must hold an outline with its holes.
Paths toPaths (const Areas& areas)
{
    Paths paths;
    for (const auto& area : areas)
        paths.insert (paths.end(), area.paths.begin(), area.paths.end());
    return paths;
}

void addShape (Paths paths, Areas& shapes)
{
    if (! paths.empty())
        shapes.emplace_back (std::move (paths));
}

// Each hole goes to the smallest outline around it. From left to right, so that only those are looked at that reach so far.
Areas withHoles (const Areas& copper)
{
    std::vector<std::pair<cInt, const Area*>> outers, holes; // by their left side
    for (const auto& area : copper)
        (Orientation (area.paths[0]) ? outers : holes).emplace_back (area.box.left, &area);
    std::sort (outers.begin(), outers.end());
    std::sort (holes.begin(), holes.end());

    Areas shapes;
    std::set<std::pair<double, size_t>> open; // by size
    for (const auto& [left, hole] : holes)
    {
        for (; shapes.size() < outers.size() && outers[shapes.size()].first <= left;
             shapes.push_back (*outers[shapes.size()].second))
            open.emplace (ClipperLib::Area (outers[shapes.size()].second->paths[0]), shapes.size());
        const auto& path = hole->paths[0];
        const double size = -ClipperLib::Area (path);
        for (auto outer = open.begin(); outer != open.end();)
        {
            auto& shape = shapes[outer->second];
            if (outer->first > size && contains (shape.box, hole->box) && PointInPolygon (path[0], shape.paths[0]) != 0)
            {
                shape.paths.push_back (path);
                break;
            }
            outer = shape.box.right < left ? open.erase (outer) : std::next (outer);
        }
    }
    while (shapes.size() < outers.size())
        shapes.push_back (*outers[shapes.size()].second);
    return shapes;
}

// The shape between two places of a convex one
Path sweep (const Outline& outline, Point from, Point to)
{
    std::vector<Point> points;
    for (const auto& point : outline)
    {
        points.push_back (from + point);
        points.push_back (to + point);
    }
    std::sort (points.begin(), points.end(), [] (Point a, Point b) { return a.x < b.x || (a.x == b.x && a.y < b.y); });

    // Its lower side from left to right, then the upper one back
    Outline hull;
    const auto addSide = [&] (auto begin, auto end)
    {
        const size_t start = hull.size();
        for (auto point = begin; point != end; ++point)
        {
            const auto turnsLeft = [&]
            {
                const Point a = hull[hull.size() - 2], b = hull.back();
                return (b.x - a.x) * (point->y - a.y) - (b.y - a.y) * (point->x - a.x) > 0;
            };
            while (hull.size() >= start + 2 && ! turnsLeft())
                hull.pop_back();
            hull.push_back (*point);
        }
        hull.pop_back(); // the other side begins with it
    };
    addSide (points.begin(), points.end());
    addSide (points.rbegin(), points.rend());
    return toPath (hull);
}

// The edge of copper or of a hole in it, at a distance from the copper
Paths moveEdge (Path edge, double distance, double tolerance)
{
    const bool isHole = ! Orientation (edge);
    if (isHole)
        ReversePath (edge);
    ClipperOffset offset;
    offset.ArcTolerance = double (Kestrovan::toClipperInt (tolerance));
    offset.AddPath (edge, jtRound, etClosedPolygon);
    Paths moved;
    offset.Execute (moved, double (Kestrovan::toClipperInt (isHole ? -distance : distance)));
    if (isHole)
        ReversePaths (moved);
    return moved;
}

class Shaping
{
public:
    explicit Shaping (const CopperParts& copperParts) : parts (copperParts) {}

    void Add (const Element& element, Areas& shapes)
    {
        const auto& points = element.points;
        if (element.kind == Element::Region)
        {
            if (parts.regions)
                addShape (toPaths (fill (toPath (points))), shapes);
        }
        else if (element.aperture == nullptr)
        {
            return;
        }
        else if (element.kind == Element::Flash)
        {
            if (parts.pads)
                AddPad (*element.aperture, points[0], shapes);
        }
        else if (parts.tracks && ! element.aperture->draw.empty())
        {
            // One that doesn't move is a dot.
            for (size_t i = points.size() > 1 ? 1 : 0; i < points.size(); ++i)
                shapes.emplace_back (sweep (element.aperture->draw, points[i > 0 ? i - 1 : 0], points[i]));
        }
    }

private:
    // Boards have many pads of a few kinds.
    void AddPad (const Aperture& aperture, Point place, Areas& shapes)
    {
        const auto found = pads.find (&aperture);
        Paths pad = found != pads.end() ? found->second : pads.emplace (&aperture, MakePad (aperture)).first->second;
        const IntPoint offset (Kestrovan::toClipperInt (place.x), Kestrovan::toClipperInt (place.y));
        for (auto& path : pad)
            for (auto& point : path)
            {
                point.X += offset.X;
                point.Y += offset.Y;
            }
        addShape (std::move (pad), shapes);
    }

    Paths MakePad (const Aperture& aperture) const
    {
        Areas pad;
        for (const auto& part : aperture.flash)
            pad = combine (part.adds ? ctUnion : ctDifference, std::move (pad), fill (toPath (part.outline)));
        return toPaths (parts.holes ? combine (ctDifference, std::move (pad), fill (toPath (aperture.hole))) : pad);
    }

    const CopperParts parts;
    std::map<const Aperture*, Paths> pads; // around the origin
};
}

Path toPath (const Outline& outline, Point offset)
{
    Path path;
    path.reserve (outline.size());
    for (const auto& point : outline)
        path.emplace_back (Kestrovan::toClipperInt (point.x + offset.x), Kestrovan::toClipperInt (point.y + offset.y));
    return path;
}

bool mergeCopper (const Board& board, const CopperParts& parts, Areas& copper, const Progress& progress)
{
    Shaping shaping (parts);
    const auto& elements = board.elements;
    const double total = double (elements.size());
    for (size_t begin = 0, end = 0; begin < elements.size(); begin = end)
    {
        Areas shapes;
        for (; end < elements.size() && elements[end].clears == elements[begin].clears; ++end)
        {
            if (end % 256 == 0 && ! progress (double (begin) / total))
                return false;
            shaping.Add (elements[end], shapes);
        }
        const Progress runProgress = [&] (double done)
        { return progress ((double (begin) + done * double (end - begin)) / total); };
        if (! unite (shapes, runProgress))
            return false;
        copper = combine (elements[begin].clears ? ctDifference : ctUnion, std::move (copper), std::move (shapes));
    }
    copper = withHoles (copper);
    return true;
}

bool growCopper (const Areas& copper, double distance, double tolerance, Paths& outlines, const Progress& progress)
{
    // Each outline for itself, as a plane has thousands of holes
    std::vector<const Path*> drawn;
    for (const auto& shape : copper)
        for (const auto& path : shape.paths)
            drawn.push_back (&path);
    std::vector<Paths> moved (drawn.size());
    std::atomic<size_t> done{0};
    const auto move = [&] (size_t i)
    {
        moved[i] = moveEdge (*drawn[i], distance, tolerance);
        return ++done % 64 != 0 || progress (0.5 * double (done) / double (drawn.size()));
    };
    if (! Kestrovan::runParts (drawn.size(), move))
        return false;

    Areas grown;
    auto next = moved.begin();
    for (const auto& shape : copper)
    {
        Paths paths;
        for (size_t i = 0; i < shape.paths.size(); ++i, ++next)
            std::move (next->begin(), next->end(), std::back_inserter (paths));
        addShape (std::move (paths), grown);
    }
    const Progress second = [&] (double united) { return progress (0.5 + 0.5 * united); };
    if (! unite (grown, second))
        return false;
    for (auto& area : grown)
        std::move (area.paths.begin(), area.paths.end(), std::back_inserter (outlines));
    Kestrovan::decimatePaths (outlines, Kestrovan::toClipperInt (tolerance));
    return true;
}
}
