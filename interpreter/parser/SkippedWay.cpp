/*
 * Boils the moves of skipped lathe lines down to a short chain of legs that starts off the part.
 * Add takes the moves in their order, CutShort drops what lies between two visits to one place,
 * and rapids in a straight line become one leg. Two extents, of all places and of the cuts, decide
 * where the chain may begin anew. A single Closed leg makes the way unknown.
 */
#include "interpreter/parser/SkippedWay.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Interpreter
{

namespace
{

constexpr double touches = 0.001; // mm
constexpr size_t mostLegs = 200;  // somebody waits for the tool; and each line looks at them all

/** The first place from a to b that lies on the way from c to d too. */
bool FindMeeting (const VECTOR& a, const VECTOR& b, const VECTOR& c, const VECTOR& d, VECTOR& meeting)
{
    const VECTOR leg = b - a, move = d - c;
    const auto along = [] (const VECTOR& way, const VECTOR& from, const VECTOR& place)
    {
        const double square = way.Dot (way);
        return square > 0.0 ? std::clamp ((place - from).Dot (way) / square, 0.0, 1.0) : 0.0;
    };
    const double legSquare = leg.Dot (leg), moveSquare = move.Dot (move), both = leg.Dot (move);
    const double angle = legSquare * moveSquare - both * both;
    std::array<double, 4> candidates{0.0, along (leg, a, c), along (leg, a, d), 1.0};
    // Where the two lines come closest; for parallel ones angle is 0 and the end of the leg
    // remains. A leg from X0 to X10, crossed squarely at X4, gives 0.4.
    if (angle > 0.0)
        candidates[3] = std::clamp (((c - a).Dot (leg) * moveSquare - (c - a).Dot (move) * both) / angle, 0.0, 1.0);
    std::sort (candidates.begin(), candidates.end());
    for (const double t : candidates)
    {
        meeting = a + leg * t;
        if (meeting.Distance (c + move * along (move, c, meeting)) < touches)
            return true;
    }
    return false;
}

} // namespace

void SkippedWay::Extent::Add (const VECTOR& place)
{
    lowestX = std::min (lowestX, place.X);
    highestX = std::max (highestX, place.X);
    front = std::max (front, place.Z);
}

void SkippedWay::Add (Kind kind, const VECTOR& start, const VECTOR& end, double axis)
{
    if (legs.empty())
    {
        *this = {};
        legs = {{kind == Rapid ? end : start, Rapid}};
        all.Add (legs[0].end);
    }
    else if (kind == Rapid && IsOff (end, touches))
    {
        legs = {{end, Rapid}}; // as where tools are changed: nobody has to go that far
        return;
    }
    // The first place more than 0.05 mm off the axis decides: with the axis at 0, X0.03 leaves
    // side at 0 and X12 makes it 1.
    for (const double x : {legs[0].end.X, end.X})
        if (side == 0 && std::abs (x - axis) > near)
            side = x > axis ? 1 : -1;
    // Only after the test with IsOff, as no place lies beyond an extent that includes it.
    all.Add (end);
    if (kind != Rapid)
    {
        cuts.Add (start);
        cuts.Add (end);
    }
    // A Closed move need not run straight, so just its end is tested.
    CutShort (kind == Closed ? end : start, end);
    if (legs.back().end.Distance (end) < touches)
        return;
    const bool goesOn = kind == Rapid && legs.size() > 1 && legs.back().kind == Rapid;
    if (VECTOR meeting; goesOn && FindMeeting (legs.back().end, legs.back().end, legs[legs.size() - 2].end, end, meeting))
        legs.back().end = end;
    else if (legs.size() < mostLegs)
        legs.push_back ({end, kind});
    else
        legs.back() = {end, Closed};
}

void SkippedWay::ChangeTool()
{
    // The extents remain until the next Add, which finds no legs and resets everything, isChanged
    // too.
    legs.clear();
    isChanged = true;
}

void SkippedWay::Halt (const VECTOR& place)
{
    const bool hasCut = std::isfinite (cuts.front);
    if (! hasCut || side * (place.X - cuts.GetFurthestX (side)) < touches || place.Z < cuts.front + touches)
        return;
    *this = {};
    // With its own X as the axis, side stays 0 until a later move decides it.
    Add (Rapid, place, place, place.X);
}

void SkippedWay::Turn()
{
    bool inside = false; // the cuts are elsewhere now
    for (auto& leg : legs)
    {
        inside = inside || leg.kind != Rapid;
        if (inside)
            leg.kind = Closed;
    }
}

/** Where a move comes back to the way, it goes on from there. */
void SkippedWay::CutShort (const VECTOR& start, const VECTOR& end)
{
    VECTOR meeting;
    // From the front, so that the earliest meeting counts and the whole detour behind it goes.
    for (size_t i = 1; i < legs.size(); ++i)
        if (legs[i].kind != Closed && FindMeeting (legs[i - 1].end, legs[i].end, start, end, meeting))
        {
            legs.resize (i + 1);
            legs[i].end = meeting;
            if (meeting.Distance (legs[i - 1].end) < touches)
                legs.pop_back();
            return;
        }
}

VECTOR SkippedWay::GetOff() const
{
    // Needs at least one leg, and so does IsOff.
    return {all.GetFurthestX (side), legs.front().end.Y, all.front};
}

bool SkippedWay::IsOff (const VECTOR& place, double further) const
{
    return side * (place.X - GetOff().X) >= further && place.Z >= all.front + further;
}

bool SkippedWay::IsKnown() const
{
    return std::none_of (legs.begin(), legs.end(), [] (const Leg& leg) { return leg.kind == Closed; });
}

} // namespace Interpreter
