/*
 * Reorders, joins and cuts the polylines of a list. Each pass reads the list without its lock,
 * builds the outcome beside it and puts it in place under the write lock at the end. Ordering
 * alternates between finding the nearest free end and taking its polyline out of the search.
 * Joining grows the latest result for as long as the next polyline continues it. Cutting walks
 * along a polyline and switches between piece and gap whenever the remaining length is used up.
 * Empty polylines drop out of a rebuilt list.
 */
#include "geometry/PolyList.h"

namespace
{
using Kestrovan::Poly;
using Kestrovan::Vertex;

// Finds the end nearest to a point among many, the earliest polyline first among equals. The ends lie in the cells of a
// grid; the search widens ring by ring until nothing nearer can be left. Ends without X or Y are compared one by one.
class NearestEnd
{
public:
    // A poly of -1 means that no end is left. reversed says that the last vertex was the nearer
    // one, so the polyline has to be run backwards.
    struct Choice
    {
        int poly = -1;
        bool reversed = false;
        double distance = std::numeric_limits<double>::max();
    };

    NearestEnd (const Kestrovan::PolyArray& polys, bool bothEnds)
    {
        std::vector<End> placed;
        for (size_t i = 0; i < polys.size(); ++i)
        {
            if (polys[i]->GetCount() == 0)
                continue;
            Add (placed, int (i), polys[i]->GetFirstVertex()->position.GetXYZ(), false);
            if (bothEnds)
                Add (placed, int (i), polys[i]->GetLastVertex()->position.GetXYZ(), true);
        }
        // Sized before the early return, because the search through the loose ends needs it even
        // without a grid.
        used.resize (polys.size());
        if (placed.empty())
            return;

        VECTOR low = placed.front().point, high = low;
        for (const auto& end : placed)
        {
            low = VECTOR (std::min (low.X, end.point.X), std::min (low.Y, end.point.Y), 0.0);
            high = VECTOR (std::max (high.X, end.point.X), std::max (high.Y, end.point.Y), 0.0);
        }
        origin = low;
        // The lower limit keeps the cell size above zero when all ends lie on one point.
        const double side = std::max ({high.X - low.X, high.Y - low.Y, 1e-6});
        // The grid is square, with about as many cells as ends. For 100 ends over 50 by 20 it has
        // 10 columns and 10 rows with cells of just over 5. The slight stretch puts the largest
        // coordinate inside the last cell rather than on its far edge.
        columns = juce::jlimit (1, 2000, int (std::sqrt (double (placed.size()))));
        cell = side / columns * 1.0000001;
        cells.resize (size_t (columns) * size_t (columns));
        for (const auto& end : placed)
            cells[size_t (Row (end.point.Y)) * size_t (columns) + size_t (Column (end.point.X))].push_back (end);
    }

    // Only marks the polyline. Its ends stay in their cells until Search comes across them and
    // throws them out.
    void Take (int poly) { used[size_t (poly)] = true; }

    Choice Find (const VECTOR& from)
    {
        Choice best;
        Search (loose, from, best);
        if (cells.empty())
            return best;

        // Without a finite X or Y there is no cell to start from. The search then begins in the
        // corner with a least distance of 0, so it never stops early and visits the whole grid.
        const bool flat = std::isfinite (from.X) && std::isfinite (from.Y);
        const int column = flat ? Column (from.X) : 0, row = flat ? Row (from.Y) : 0;
        // Twice the number of columns is enough to reach every cell from any start.
        for (int ring = 0; ring < columns * 2; ++ring)
        {
            // Everything in this ring is at least that far away; equal distances may still hide an earlier polyline.
            const double least = flat ? ring == 0 ? 0.0 : RingDistance (from, column, row, ring) : 0.0;
            if (best.poly >= 0 && least > best.distance)
                break;
            for (int y = row - ring; y <= row + ring; ++y)
            {
                if (y < 0 || y >= columns)
                    continue;
                // The top and bottom rows of a ring are visited in full, the rows between them at
                // their two outer cells. Ring 2 takes five cells in each of the rows 2 away and
                // steps by 4 in the three between, 16 cells in all.
                const int step = std::abs (y - row) == ring ? 1 : std::max (1, 2 * ring);
                for (int x = column - ring; x <= column + ring; x += step)
                    if (x >= 0 && x < columns)
                        Search (cells[size_t (y) * size_t (columns) + size_t (x)], from, best);
            }
        }
        return best;
    }

private:
    struct End
    {
        int poly;
        bool last;
        VECTOR point;
    };

    void Add (std::vector<End>& placed, int poly, const VECTOR& point, bool last)
    {
        (std::isfinite (point.X) && std::isfinite (point.Y) ? placed : loose).push_back ({poly, last, point});
    }

    // Points outside the grid are moved into its border cells, so any finite position has a cell
    // to start from.
    int Column (double x) const { return int (juce::jlimit (0.0, columns - 1.0, (x - origin.X) / cell)); }
    int Row (double y) const { return int (juce::jlimit (0.0, columns - 1.0, (y - origin.Y) / cell)); }

    // How far `from` is from the ring of cells around its own, wherever it lies.
    double RingDistance (const VECTOR& from, int column, int row, int ring) const
    {
        // Measured to the inner edges of the ring. With the origin at 0, cells of 10 and a start
        // at (14, 15) in column 1, row 1, ring 1 is 4 away on the left, 6 on the right and 5 below
        // and above, which gives 4. A start outside the grid can give negative values, which count
        // as 0.
        const double left = from.X - (origin.X + (column - ring + 1) * cell), right = origin.X + (column + ring) * cell - from.X;
        const double below = from.Y - (origin.Y + (row - ring + 1) * cell), above = origin.Y + (row + ring) * cell - from.Y;
        return std::max (0.0, std::min (std::min (left, right), std::min (below, above)));
    }

    // Looks for a better end and clears out used ones on the way. The last end fills the hole, so
    // i stays where it is to test that one next. The changed order does no harm, because ties are
    // settled by index.
    void Search (std::vector<End>& ends, const VECTOR& from, Choice& best)
    {
        for (size_t i = 0; i < ends.size();)
        {
            const auto& end = ends[i];
            if (used[size_t (end.poly)])
            {
                ends[i] = ends.back();
                ends.pop_back();
                continue;
            }
            const double d = from.DistanceValid (end.point);
            const bool nearer = d < best.distance;
            // At equal distance the lower index wins, and within one polyline its start, so a
            // closed one is not reversed needlessly.
            const bool earlier = d == best.distance && (end.poly < best.poly || (end.poly == best.poly && ! end.last));
            if (best.poly < 0 || nearer || earlier)
                best = {end.poly, end.last, d};
            ++i;
        }
    }

    VECTOR origin;
    double cell = 1.0;
    int columns = 0;
    std::vector<std::vector<End>> cells;
    // Ends without a finite X or Y, which fit no cell.
    std::vector<End> loose;
    std::vector<bool> used;
};
}

namespace Kestrovan
{
// The list is untouched until the sequence is complete, since the choices hold indices into it.
// With reversal allowed, a line from X10 to X2 is entered from the origin at X2, and the search
// goes on from X10.
bool PolyList::Order (bool allowReverse, const Stop& stop)
{
    NearestEnd ends (polys, allowReverse);
    std::vector<NearestEnd::Choice> sequence;
    VECTOR current;
    for (;;)
    {
        if (stop && stop())
            return false;
        const auto choice = ends.Find (current);
        if (choice.poly < 0)
            break;
        ends.Take (choice.poly);
        sequence.push_back (choice);
        const auto& poly = *polys[size_t (choice.poly)];
        // A reversed polyline is left at its first vertex.
        current = (choice.reversed ? poly.GetFirstVertex() : poly.GetLastVertex())->position.GetXYZ();
    }

    const juce::ScopedWriteLock guard (lock);
    PolyArray before = std::move (polys);
    polys.clear();
    for (const auto& choice : sequence)
    {
        auto poly = std::move (before[size_t (choice.poly)]);
        if (choice.reversed)
            poly->Reverse();
        poly->SetMark (2);
        polys.push_back (std::move (poly));
    }
    return true;
}

bool PolyList::Join (double tolerance, const Stop& stop)
{
    // Written as "not greater", so a distance that is NaN would count as meeting.
    const auto meet = [tolerance] (const Vertex& a, const Vertex& b)
    { return ! (a.position.GetXYZ().DistanceValid (b.position.GetXYZ()) > tolerance); };
    const auto isClosed = [&] (const Poly& poly)
    {
        bool leaves = false; // else a tiny arc would become a full circle
        for (int i = 1; i < poly.GetCount() && ! leaves; ++i)
            leaves = segmentLength (*poly.GetVertex (i - 1), *poly.GetVertex (i)) > tolerance;
        return leaves && meet (*poly.GetFirstVertex(), *poly.GetLastVertex());
    };

    PolyArray results;
    const Vertex* last = nullptr;
    for (auto& poly : polys)
    {
        if (stop && stop())
            return false;
        if (poly->GetCount() == 0)
            continue;

        const auto* open = results.empty() ? nullptr : results.back().get();
        // Only the latest result can grow, so lines that meet but lie apart in the list stay
        // separate. Fill and width must match, and closed outlines neither continue nor are
        // continued. The walk over the vertices in isClosed comes last, after the cheaper tests.
        const bool continues = open != nullptr && open->IsFilled() == poly->IsFilled() && open->GetWidth() == poly->GetWidth() &&
                               meet (*open->GetLastVertex(), *poly->GetFirstVertex()) && ! isClosed (*open) && ! isClosed (*poly);
        if (! continues)
        {
            results.push_back (std::make_unique<Poly>());
            results.back()->SetFilled (poly->IsFilled());
            results.back()->SetWidth (poly->GetWidth());
            // A new result has no vertex before it, so its first one must not be taken for a
            // duplicate of the previous result's end.
            last = nullptr;
        }
        for (int i = 0; i < poly->GetCount(); ++i)
        {
            const auto* vertex = poly->GetVertex (i);
            // Drops the doubled vertex where two lines meet. An arc stays even if it ends where it
            // starts, since that is a full circle.
            if (last != nullptr && ! vertex->IsArc() && vertex->position.IsEqual (last->position))
                continue;
            results.back()->AddVertexCopy (vertex);
            last = results.back()->GetLastVertex();
        }
    }
    for (auto& poly : results)
        if (isClosed (*poly))
        {
            const auto& start = poly->GetFirstVertex()->position;
            auto& last = *poly->GetLastVertex();
            // With a gap of 0.003 after an arc, a short straight line closes the outline; with
            // 0.0003 the arc's end itself is moved.
            if (last.IsArc() && ! last.position.IsEqualTol (start, touching)) // moved, its end would have another radius
                poly->AddVertex (new Vertex (start));
            else
                last.position = start;
        }

    const juce::ScopedWriteLock guard (lock);
    polys = std::move (results);
    return true;
}

namespace
{
// Cuts one polyline into pieces with gaps between them.
class TabCutter
{
public:
    TabCutter (const Poly& source, double pieceLength, double gapLength, PolyArray& target)
        : poly (source), distance (pieceLength), size (gapLength), pieces (target)
    {
    }

    // With pieces of 10, gaps of 2 and a first piece of 4, a line of 25 gives 0 to 4, 6 to 16 and
    // 18 to 25. A first length of 0 or less starts with a gap. The polyline needs at least one
    // vertex.
    void Run (double first)
    {
        point = *poly.GetFirstVertex();
        rest = first > 0.0 ? first : size;
        if (first > 0.0)
            Open();
        for (int i = 1; i < poly.GetCount(); ++i)
            Follow (*poly.GetVertex (i));
    }

private:
    void Open()
    {
        pieces.push_back (std::make_unique<Poly>());
        pieces.back()->SetFilled (poly.IsFilled());
        pieces.back()->SetWidth (poly.GetWidth());
        pieces.back()->AddVertexCopy (&point);
        open = true;
    }

    void Follow (const Vertex& v)
    {
        double radius, start, end, sweep;
        double length = segmentGeometry (point, v, radius, start, end, sweep);
        // Each turn cuts once and then measures what is left from the new point. A segment without
        // a finite length is not cut: it goes whole into an open piece and uses up none of rest.
        while (std::isfinite (length) && rest <= length)
        {
            const double left = length - rest;
            // The angle advances by the share of the length covered: 4 of 10 along a quarter turn
            // is 36 degrees from the start, against the sweep when dir is -1.
            CutAt (v, radius, start + v.dir * sweep * (length > 0.0 ? rest / length : 0.0));
            if (left < 1e-9)
            {
                EndAt (v);
                return;
            }
            length = segmentGeometry (point, v, radius, start, end, sweep);
        }

        if (open)
            pieces.back()->AddVertexCopy (&v);
        point = v;
        if (std::isfinite (length))
            rest -= length;
    }

    // The cut fell on the segment's end. What is left of an arc there would measure as a full circle.
    void EndAt (const Vertex& v)
    {
        // With gaps of zero length, a piece closed here is followed at once by the next one.
        if (! open && rest <= 0.0)
            CutAt (v, 0.0, 0.0);
        point = v;
        if (open)
            pieces.back()->AddVertex (v.IsArc() ? new Vertex (v.position) : new Vertex (v));
    }

    void CutAt (const Vertex& v, double radius, double angle)
    {
        VECTOR cut = point.position.GetXYZ();
        if (v.IsArc() && radius > 0.0)
            cut = VECTOR (v.centre.X + radius * std::cos (angle), v.centre.Y + radius * std::sin (angle), v.position.Z);
        else if (! v.IsArc())
            cut = pointTowards (cut, v.position.GetXYZ(), rest);

        // A plain vertex, because it starts the next stretch. The arc data belongs to the vertex
        // at the end of a segment, so the closing vertex below gets the centre and direction and
        // the piece still ends in an arc.
        point = Vertex (cut);
        if (open)
        {
            Vertex partial = point;
            partial.centre = v.centre;
            partial.dir = v.dir;
            pieces.back()->AddVertexCopy (&partial);
            open = false;
            rest = size;
        }
        else
        {
            Open();
            rest = distance;
        }
    }

    const Poly& poly;
    const double distance, size;
    PolyArray& pieces;
    // The place reached on the source: the last cut or the last vertex passed.
    Vertex point;
    // Length still to go until the next cut, in a piece or in a gap.
    double rest = 0.0;
    bool open = false;
};
}

bool PolyList::AddTabs (double distance, double size, double first, const Stop& stop)
{
    // Phrased as a negation so that NaN, too, leaves the list unchanged.
    if (! (distance > 0.0 && size >= 0.0))
        return true;

    PolyArray pieces;
    for (auto& poly : polys)
    {
        if (stop && stop())
            return false;
        // A single point has no length to cut and is copied whole.
        if (poly->GetCount() == 1)
        {
            pieces.push_back (std::make_unique<Poly>());
            poly->CopyTo (*pieces.back());
            pieces.back()->SetMark (0);
        }
        else if (poly->GetCount() > 1)
        {
            TabCutter (*poly, distance, size, pieces).Run (first);
        }
    }

    const juce::ScopedWriteLock guard (lock);
    polys = std::move (pieces);
    return true;
}
}
