/*
 * Unites and subtracts sets of closed outlines with Clipper while giving the library as little as
 * possible at a time. Areas carry their bounding boxes, and the boxes decide which of them can
 * affect each other; the others are moved to the result unchanged. Two groups that meet are united
 * at their seam where possible. For many shapes the set is halved by position again and again,
 * small groups are united in one call, and the halves are combined on the way back, with progress
 * reported and a stop possible between the steps.
 */
#include "geometry/Areas.h"

#include "geometry/Seam.h"

#include <atomic>

using namespace ClipperLib;

namespace Kestrovan
{
namespace
{
IntRect boxOf (const Areas& areas)
{
    // Needs at least one area, so callers check for empty lists first.
    IntRect box = areas.front().box;
    for (const auto& area : areas)
    {
        box.left = std::min (box.left, area.box.left);
        box.right = std::max (box.right, area.box.right);
        box.top = std::min (box.top, area.box.top);
        box.bottom = std::max (box.bottom, area.box.bottom);
    }
    return box;
}

Areas clip (ClipType operation, const Areas& subject, const Areas& other)
{
    Clipper clipper;
    for (const auto& area : subject)
        clipper.AddPaths (area.paths, ptSubject, true);
    for (const auto& area : other)
        clipper.AddPaths (area.paths, ptClip, true);
    // Not as a tree: for one the library would search the outline around every hole, at each call.
    Paths paths;
    // Non-zero filling lets overlapping outlines count as one surface, and a hole works by its
    // opposite direction. In the result a hole is an Area of its own, so its direction must be
    // kept.
    clipper.Execute (operation, paths, pftNonZero, pftNonZero);
    Areas areas;
    areas.reserve (paths.size());
    for (auto& path : paths)
        areas.emplace_back (std::move (path));
    return areas;
}

// Unites only what lies where both sides meet, because long outlines would take their time at each call again.
Areas uniteAtSeam (const Areas& a, const Areas& b)
{
    const IntRect boxA = boxOf (a), boxB = boxOf (b);
    // The box common to both sides: from 0..10 and 8..20 it is 8..10. The caller has checked that
    // the boxes meet, so it is not inside out.
    Seam seam ({std::max (boxA.left, boxB.left), std::max (boxA.top, boxB.top), std::min (boxA.right, boxB.right),
                std::min (boxA.bottom, boxB.bottom)});
    Areas insideA, insideB;
    // Cutting and joining may each fail; a and b are still unchanged then, and the full union
    // below gives the result.
    if (seam.Cut (a, insideA) && seam.Cut (b, insideB))
        if (Areas united = clip (ctUnion, insideA, insideB); seam.Join (united))
            return united;
    return clip (ctUnion, a, b);
}

// Unites shapes that lie near each other first. One call of the library for all would take long, and could not be stopped.
class Uniting
{
public:
    Uniting (size_t count, const Progress& unitingProgress) : total (double (count)), progress (unitingProgress) {}

    // False: stopped
    bool Run (Areas& shapes, int level = 0)
    {
        // 1000 shapes are halved to 500, 250 and 125, which makes eight small unions. The level
        // counts the halvings so far and decides whether the halves run side by side.
        constexpr size_t fewEnough = 200;
        constexpr int levelsAtOnce = 2; // the halves of the halves make four threads
        // Asked before the work of each group. With several threads running, the function may be
        // called from more than one at a time.
        if (! progress (double (done) / total))
            return false;
        if (shapes.size() <= fewEnough)
        {
            done += shapes.size();
            shapes = clip (ctUnion, shapes, {});
            return true;
        }
        const IntRect box = boxOf (shapes);
        const bool wide = box.right - box.left > box.bottom - box.top;
        const auto middle = shapes.begin() + ptrdiff_t (shapes.size() / 2);
        // Splits at the median centre along the longer side. Left plus right is twice the centre,
        // which orders the same without a division, and a full sort is not needed for two halves.
        std::nth_element (shapes.begin(), middle, shapes.end(),
                          [wide] (const Area& a, const Area& b) {
                              return wide ? a.box.left + a.box.right < b.box.left + b.box.right
                                          : a.box.top + a.box.bottom < b.box.top + b.box.bottom;
                          });
        Areas second (std::make_move_iterator (middle), std::make_move_iterator (shapes.end()));
        shapes.erase (middle, shapes.end());
        const auto run = [&] (size_t half) { return Run (half == 0 ? shapes : second, level + 1); };
        // One after the other, the second half is not begun once the first was stopped. After a
        // stop `shapes` lacks the half that was moved out.
        if (! (level < levelsAtOnce ? runParts (2, run) : run (0) && run (1)))
            return false;
        shapes = combine (ctUnion, std::move (shapes), std::move (second));
        return true;
    }

private:
    const double total;
    // Atomic, because the halves add to it from different threads.
    std::atomic<size_t> done{0};
    const Progress& progress;
};
}

Area::Area (Paths outlines) : paths (std::move (outlines)), box{}
{
    bool first = true;
    for (const auto& path : paths)
        for (const auto& p : path)
        {
            // The first point sets the box. Growing it from the zero box would pull the origin
            // into it. Without points the box stays zero.
            box = first ? IntRect{p.X, p.Y, p.X, p.Y}
                        : IntRect{std::min (box.left, p.X), std::min (box.top, p.Y), std::max (box.right, p.X),
                                  std::max (box.bottom, p.Y)};
            first = false;
        }
}

// Moves the outline in through a range of one element; an initializer list would copy it.
Area::Area (Path outline) : Area (Paths (std::make_move_iterator (&outline), std::make_move_iterator (&outline + 1))) {}

bool meet (const IntRect& a, const IntRect& b)
{
    // Boxes that merely touch count as meeting, so shapes with a common edge are united.
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

bool contains (const IntRect& a, const IntRect& b)
{
    return a.left <= b.left && b.right <= a.right && a.top <= b.top && b.bottom <= a.bottom;
}

Areas fill (const Path& outline)
{
    // Fewer than three points enclose nothing. The union with nothing resolves an outline that
    // crosses itself.
    return outline.size() < 3 ? Areas() : clip (ctUnion, {Area (outline)}, {});
}

// Only what reaches into the other side can change.
Areas combine (ClipType operation, Areas a, Areas b)
{
    // What b does not reach stays in the result whatever the operation, which suits union and
    // difference.
    if (b.empty() || (a.empty() && operation != ctUnion))
        return a;
    if (a.empty())
        return b;
    const auto takeMeeting = [] (Areas& areas, const IntRect& box)
    {
        const auto far = std::partition (areas.begin(), areas.end(), [&] (const Area& area) { return ! meet (area.box, box); });
        Areas near (std::make_move_iterator (far), std::make_move_iterator (areas.end()));
        areas.erase (far, areas.end());
        return near;
    };
    // Both boxes are taken before areas are moved out, because takeMeeting shortens the lists and
    // may empty them.
    const IntRect boxA = boxOf (a), boxB = boxOf (b);
    Areas nearA = takeMeeting (a, boxB), nearB = takeMeeting (b, boxA), result;
    const auto append = [&] (Areas& areas)
    { result.insert (result.end(), std::make_move_iterator (areas.begin()), std::make_move_iterator (areas.end())); };
    // Tested again, as the smaller groups may lie apart although the whole sets met. The checks
    // for empty come first because boxOf needs an area.
    if (! nearA.empty() && ! nearB.empty() && meet (boxOf (nearA), boxOf (nearB)))
        result = operation == ctUnion ? uniteAtSeam (nearA, nearB) : clip (operation, nearA, nearB);
    else
        for (auto* areas : {&nearA, &nearB})
            if (operation == ctUnion || areas == &nearA)
                append (*areas);
    append (a);
    if (operation == ctUnion)
        append (b);
    return result;
}

bool unite (Areas& areas, const Progress& progress)
{
    // After false the areas may be incomplete, so the caller cannot go on with them.
    return Uniting (areas.size(), progress).Run (areas);
}
}
