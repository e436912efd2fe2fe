/*
 * Keeps the polylines of a drawing, adds points to the last one and passes whole-list changes on
 * to each polyline in turn. Access to single polylines takes the lock, while the passes over all
 * of them do not. The point and arc methods go through GetLast, which supplies a first polyline
 * when needed, so drawing can start on an empty list.
 */
#include "geometry/PolyList.h"

#include "geometry/ArcStepping.h"

namespace Kestrovan
{
PolyList::~PolyList()
{
    const juce::ScopedWriteLock guard (lock);
    polys.clear();
}

void PolyList::Clear()
{
    polys.clear();
}

// The list keeps ownership, and the lock ends on return: the pointer holds until that polyline is
// removed. An index out of range gives null.
Poly* PolyList::GetAt (int index) const
{
    const juce::ScopedReadLock guard (lock);
    return index >= 0 && index < GetCount() ? polys[static_cast<size_t> (index)].get() : nullptr;
}

Poly* PolyList::PeekFirst() const
{
    return GetAt (0);
}

Poly* PolyList::PeekLast() const
{
    const juce::ScopedReadLock guard (lock);
    return polys.empty() ? nullptr : polys.back().get();
}

void PolyList::Add (Poly* poly)
{
    if (poly == nullptr)
        return;
    const juce::ScopedWriteLock guard (lock);
    polys.emplace_back (poly);
}

Poly* PolyList::GetLast()
{
    if (auto* last = PeekLast())
        return last;
    // PeekLast has released its read lock by now, so another thread may have added a polyline in
    // between. Hence the second test for an empty list.
    const juce::ScopedWriteLock guard (lock);
    if (polys.empty())
        polys.push_back (std::make_unique<Poly>());
    return polys.back().get();
}

// Hands the polyline over to the caller and moves later ones down by one index. On an empty list
// RemoveLast passes -1 and gets null.
std::unique_ptr<Poly> PolyList::Remove (int index)
{
    const juce::ScopedWriteLock guard (lock);
    if (index < 0 || index >= GetCount())
        return nullptr;
    const auto place = polys.begin() + index;
    auto taken = std::move (*place);
    polys.erase (place);
    return taken;
}

void PolyList::DeleteAt (int index)
{
    // The returned owner is dropped at once, which deletes the polyline.
    Remove (index);
}

// Copies the vertices and leaves the list unchanged. The target must not be one of the list's own
// polylines, since the count is read anew at each step.
int PolyList::AppendAllTo (Poly* target) const
{
    if (target == nullptr)
        return 0;
    int count = 0;
    for (auto& poly : polys)
        for (int i = 0; i < poly->GetCount(); ++i, ++count)
            target->AddVertexCopy (poly->GetVertex (i));
    return count;
}

Vertex* PolyList::GetLastVertex() const
{
    const juce::ScopedReadLock guard (lock);
    return polys.empty() ? nullptr : polys.back()->GetLastVertex();
}

void PolyList::AddPoint (const POSITION& position)
{
    GetLast()->AddVertex (new Vertex (position));
}

void PolyList::AddPoint (double x, double y, double z)
{
    GetLast()->AddVertex (new Vertex (x, y, z));
}

// A direction of 0 makes a straight vertex and drops the centre; others are reduced to their sign,
// so -3 becomes -1.
void PolyList::AddArcPoint (const POSITION& position, const VECTOR& centre, int dir)
{
    GetLast()->AddVertex (dir == 0 ? new Vertex (position) : new Vertex (position, centre, dir > 0 ? 1 : -1));
}

void PolyList::AddArcPoint (int dir, double x, double y, double z, double cx, double cy, double cz)
{
    POSITION position = POSITION::Invalid();
    position.SetXYZValues (x, y, z);
    AddArcPoint (position, VECTOR (cx, cy, cz), dir);
}

// The start direction comes from the last two vertices, hence the minimum of two. (tx, ty, tz) is
// a point beyond the end, not a direction: an end at (10, 0) with (11, 0) leaves along +X. Nothing
// is added when the fit fails.
bool PolyList::BiarcTo (double x, double y, double z, double tx, double ty, double tz)
{
    auto* poly = PeekLast();
    if (poly == nullptr || poly->GetCount() < 2)
        return false;

    const auto point = [poly] (int fromEnd) { return poly->GetVertexFromEnd (fromEnd)->position.GetXYZ(); };
    const VECTOR from = point (0), to (x, y, z);
    BiarcArc first, second;
    if (! fitBiarc (first, second, from, (from - point (-1)).Normalized (1.0), to, (VECTOR (tx, ty, tz) - to).Normalized (1.0)))
        return false;
    poly->AddVertex (arcToVertex (first, true));
    poly->AddVertex (arcToVertex (second, false));
    return true;
}

void PolyList::ExtendBounds (POSITION& min, POSITION& max) const
{
    for (auto& poly : polys)
        poly->ExtendBounds (min, max);
}

void PolyList::GetBounds (POSITION& min, POSITION& max) const
{
    // Starting from the extremes lets the first coordinate replace both limits. ExtendBounds alone
    // keeps earlier limits and can gather several lists.
    min.SetHighest();
    max.SetLowest();
    ExtendBounds (min, max);
}

void PolyList::Translate (const POSITION& offset)
{
    for (auto& poly : polys)
        poly->Translate (offset);
}

void PolyList::ScaleXY (double factor)
{
    for (auto& poly : polys)
        poly->ScaleXY (factor);
}

void PolyList::RotateXY (double angle)
{
    for (auto& poly : polys)
        poly->RotateXY (angle);
}

void PolyList::MirrorX (double sum)
{
    for (auto& poly : polys)
        poly->MirrorX (sum);
}

void PolyList::MirrorY (double sum)
{
    for (auto& poly : polys)
        poly->MirrorY (sum);
}

// Turns each polyline round; their order in the list stays.
void PolyList::Reverse()
{
    for (auto& poly : polys)
        poly->Reverse();
}

void PolyList::MoveToUVW()
{
    for (auto& poly : polys)
        poly->MoveToUVW();
}

void PolyList::RotateToYZ()
{
    for (auto& poly : polys)
        poly->RotateToYZ();
}

void PolyList::RotateToXZ()
{
    for (auto& poly : polys)
        poly->RotateToXZ();
}

void PolyList::Smooth (double value)
{
    for (auto& poly : polys)
        poly->Smooth (value);
}

void PolyList::InterpolateArcs (double tolerance)
{
    for (auto& poly : polys)
        poly->InterpolateArcs (tolerance);
}
}
