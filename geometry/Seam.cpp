/*
 * Cuts areas along the two edges of a strip and later puts the parts together again. Cut hands out
 * what lies between the edges as closed outlines and keeps the rest: pieces outside in one map,
 * untouched outlines in a list. Join takes areas back, splits them at the same edges and links
 * them with the kept pieces. Cut must therefore run before Join, which uses up what was kept. Both
 * return false when the pieces do not fit together, and their output may be incomplete then.
 */
#include "geometry/Seam.h"

using namespace ClipperLib;

namespace Kestrovan
{
namespace
{
// Each piece begins where another one ends. False when one is missing.
template <typename Pieces, typename Add>
bool connect (Pieces& pieces, const Add& add)
{
    while (! pieces.empty())
    {
        std::vector<Path> outline;
        const auto start = pieces.begin()->first;
        auto next = start;
        do
        {
            const auto found = pieces.find (next);
            if (found == pieces.end())
                return false;
            outline.push_back (std::move (found->second));
            pieces.erase (found);
            next = {outline.back().back().X, outline.back().back().Y};
        } while (next != start);
        add (outline);
    }
    return true;
}

// Outlines end at their lowest point, as the clipping library leaves them.
void startBehindLowest (Path& path)
{
    // Among equally low points the one with the larger X counts. (0,0), (5,0), (5,5), (0,5)
    // becomes (5,5), (0,5), (0,0), (5,0).
    const auto isLower = [] (const IntPoint& a, const IntPoint& b) { return a.Y < b.Y || (a.Y == b.Y && a.X > b.X); };
    std::rotate (path.begin(), std::min_element (path.begin(), path.end(), isLower) + 1, path.end());
}
}

// The edges cross the shorter side of the overlap and lie one unit outside it. An overlap from 100
// to 160 across and 0 to 1000 down is upright, with edges at 99 and 161. low and high read
// upright, so it must be declared before them.
Seam::Seam (const IntRect& overlap)
    : upright (overlap.right - overlap.left < overlap.bottom - overlap.top), low ((upright ? overlap.left : overlap.top) - 1),
      high ((upright ? overlap.right : overlap.bottom) + 1)
{
}

bool Seam::Cut (const Areas& areas, Areas& inside)
{
    Pieces pieces;
    Path cut;
    for (const auto& area : areas)
        for (const auto& outline : area.paths)
        {
            if (! AddCuts (outline, cut))
                return false;
            // No point was added, so the outline crosses neither edge and its first point speaks
            // for all of it.
            if (cut.size() == outline.size())
                (IsInside (outline[0]) ? inside : apart).emplace_back (outline);
            else
                for (auto& piece : Split (cut))
                {
                    // Two points are two cuts with no vertex between them, which means a straight
                    // run across the strip: a line cannot leave through an edge and return without
                    // a vertex. Otherwise the first vertex after the cut decides.
                    const bool isInside = piece.size() == 2 || IsInside (piece[1]);
                    // Taken before the piece is moved away. A second piece from the same place
                    // would make the links ambiguous, so that ends the cut.
                    const Place start = PlaceOf (piece.front());
                    if (! (isInside ? pieces : outside).emplace (start, std::move (piece)).second)
                        return false;
                }
        }
    return CloseAlongEdges (pieces) && connect (pieces,
                                                [&] (const std::vector<Path>& parts)
                                                {
                                                    Path outline;
                                                    // The last point of a part is the first of the next
                                                    // one and is left out.
                                                    for (const auto& part : parts)
                                                        outline.insert (outline.end(), part.begin(), part.end() - 1);
                                                    inside.emplace_back (std::move (outline));
                                                });
}

bool Seam::Join (Areas& united)
{
    Areas whole = std::move (apart);
    for (auto& area : united)
    {
        if (std::none_of (area.paths[0].begin(), area.paths[0].end(), [&] (const IntPoint& p) { return IsCut (p); }))
        {
            whole.push_back (std::move (area));
            continue;
        }
        for (auto& piece : Split (area.paths[0]))
        {
            // Two points on the same edge are a closing line along it. It has no counterpart
            // outside and is dropped.
            const bool isEdge = piece.size() == 2 && Across (piece[0]) == Across (piece[1]);
            const Place start = PlaceOf (piece.front());
            if (! isEdge && ! outside.emplace (start, std::move (piece)).second)
                return false;
        }
    }
    const bool fits = connect (outside,
                               [&] (const std::vector<Path>& parts)
                               {
                                   Path outline;
                                   // Both cut points go, so an original segment runs from vertex
                                   // to vertex again, free of the rounding at the cut. A piece of
                                   // two points adds nothing.
                                   for (const auto& part : parts)
                                       outline.insert (outline.end(), part.begin() + 1, part.end() - 1);
                                   startBehindLowest (outline);
                                   whole.emplace_back (std::move (outline));
                               });
    united = std::move (whole);
    return fits;
}

bool Seam::AddCuts (const Path& outline, Path& cut) const
{
    cut.clear();
    // Starting from the last point includes the segment that closes the outline.
    IntPoint from = outline.back();
    for (const auto& to : outline)
    {
        if (IsCut (to))
            return false;
        // For a segment parallel to the edges this divides by zero, but the result is not used, as
        // both ends then lie on the same side.
        const double slope = double (Along (to) - Along (from)) / double (Across (to) - Across (from));
        const bool rises = Across (from) < Across (to);
        // The edge met first comes first. Upright, with edges at 100 and 200, the segment from
        // (50,0) to (250,100) has slope 0.5 and gets (100,25), then (200,75).
        for (const cInt edge : {rises ? low : high, rises ? high : low})
            if ((Across (from) < edge) != (Across (to) < edge))
            {
                const cInt along = Along (from) + cInt (std::round (double (edge - Across (from)) * slope));
                cut.push_back (upright ? IntPoint (edge, along) : IntPoint (along, edge));
            }
        cut.push_back (to);
        from = to;
    }
    return true;
}

// Needs at least one cut point. Neighbouring pieces share theirs, and the last piece wraps round:
// a, C1, b, C2, c gives C1, b, C2 and C2, c, a, C1.
std::vector<Path> Seam::Split (const Path& cut) const
{
    std::vector<Path> pieces;
    const auto isCut = [this] (const IntPoint& p) { return IsCut (p); };
    const auto first = std::find_if (cut.begin(), cut.end(), isCut);
    auto start = first;
    for (auto end = std::find_if (start + 1, cut.end(), isCut); end != cut.end();
         end = std::find_if (start + 1, cut.end(), isCut))
    {
        pieces.emplace_back (start, end + 1);
        start = end;
    }
    pieces.emplace_back (start, cut.end());
    pieces.back().insert (pieces.back().end(), cut.begin(), first + 1);
    return pieces;
}

// Material lies between the first and the second cut of an edge, the third and the fourth, and so on.
bool Seam::CloseAlongEdges (Pieces& inside) const
{
    struct End
    {
        IntPoint place;
        bool isStart;
    };
    std::vector<End> ends[2];
    // Ends are collected completely before closing lines are added to the same map.
    for (const auto& [start, piece] : inside)
        for (const End end : {End{piece.front(), true}, End{piece.back(), false}})
            ends[Across (end.place) == high].push_back (end);
    for (auto& edge : ends)
    {
        std::sort (edge.begin(), edge.end(), [&] (const End& a, const End& b) { return Along (a.place) < Along (b.place); });
        for (size_t i = 0; i < edge.size(); i += 2)
        {
            // An odd number of ends, or two starts or two finishes side by side, cannot be paired.
            if (i + 1 == edge.size() || edge[i].isStart == edge[i + 1].isStart)
                return false;
            // The closing line runs from where one piece finishes to where one starts, so connect
            // can follow it. Ends at 10, 30, 50 and 80 along an edge give lines between 10 and 30
            // and between 50 and 80.
            const auto [from, to] =
                edge[i].isStart ? std::pair (edge[i + 1].place, edge[i].place) : std::pair (edge[i].place, edge[i + 1].place);
            if (! inside.emplace (PlaceOf (from), Path{from, to}).second)
                return false;
        }
    }
    return true;
}
}
