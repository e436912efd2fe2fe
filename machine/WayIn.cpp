#include "machine/WayIn.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr double level = 0.001; // mm: a move that changes less than this runs along the other axis
constexpr double aside = 1.0;   // mm: who jogs a tap across in its hole has not freed it
}

void WayIn::ForgetTool()
{
    side = Unknown;
    highestX = highestZ = -std::numeric_limits<double>::infinity();
}

void WayIn::BeginInTheOpen()
{
    way = Open;
    isCutting = false;
    infeed = 0.0;
    threadMode = 0;
}

void WayIn::Add (int32_t type, const MotionCmd::MoveData& move, int toolNumber)
{
    if (toolNumber != tool)
    {
        BeginInTheOpen();
        ForgetTool();
        tool = toolNumber;
    }
    const VECTOR start (move.startPosition), end (move.endPosition), distance = end - start;
    const bool isThread = type == MotionCmd::MoveLine && move.speedMode >= MotionCmd::SpeedSynchronised;
    if (isThread)
        AddThread (move, start, end);
    else if (! IsOnThread (end))
        threadMode = 0;
    if (std::abs (distance.X) < level && std::abs (distance.Z) < level)
        return;

    const auto isWithin = [&] (double value, double lowest, double highest)
    { return value > lowest - standing && value < highest + standing; };
    if (! isWithin (start.X, low.X, high.X) || ! isWithin (start.Z, low.Z, high.Z))
        isCutting = false; // it was jogged off
    const bool begins = ! isCutting;
    if (type == MotionCmd::MoveTraverse)
        Leave (start, distance);
    else
        Cut (begins, type == MotionCmd::MoveLine && ! isThread, distance);
    if (begins || ! isCutting)
        low = high = start;
    for (int axis = 0; axis < 3; ++axis)
    {
        low[axis] = std::min (low[axis], end[axis]);
        high[axis] = std::max (high[axis], end[axis]);
    }
    highestX = std::max (highestX, high.X);
    highestZ = std::max (highestZ, high.Z);
}

void WayIn::AddThread (const MotionCmd::MoveData& move, const VECTOR& start, const VECTOR& end)
{
    const bool comesOut = move.speedMode == MotionCmd::SpeedSynchronised && end.Z > start.Z;
    threadMode = move.speedMode;
    mouth = comesOut ? end : start;
    depth = comesOut ? start : end;
    if (move.speedMode == MotionCmd::SpeedSynchronised && infeed != 0.0)
        side = infeed < 0.0 ? Outside : Inside;
}

/** At rapid speed. Where a tool is pulled off its cut, it is free. */
void WayIn::Leave (const VECTOR& start, const VECTOR& distance)
{
    const bool isAcross = std::abs (distance.X) >= level;
    const bool isApproach = start.X > highestX - standing; // from there it may go to a bore as well
    if (isCutting)
        side = ! isAcross ? Unknown : distance.X > 0.0 ? Outside : Inside;
    infeed = isCutting || isApproach || std::abs (distance.Z) >= level ? 0.0 : distance.X;
    way = isAcross ? Open : Along;
    isCutting = false;
}

void WayIn::Cut (bool begins, bool isStraight, const VECTOR& distance)
{
    const bool isAlong = std::abs (distance.X) < level, isAcross = std::abs (distance.Z) < level;
    const Way cut = isAlong ? Along : isAcross ? Across : Closed;
    const bool isWayIn = isAlong ? distance.Z < 0.0 : distance.X < 0.0 && way == Open;
    if (! isStraight || (begins ? ! isWayIn : cut != way))
        way = Closed;
    else
        way = cut;
    isCutting = true;
}

bool WayIn::IsFreeAcross (const VECTOR& place) const
{
    return side == Outside || (side == Unknown && (way == Open || way == Across)) || place.X > high.X + standing;
}

bool WayIn::IsFreeAlong (const VECTOR& place) const
{
    return way == Open || way == Along || place.X > high.X + standing || place.X < low.X - standing;
}

bool WayIn::IsInThread (const VECTOR& place, int toolNumber, bool isLathe) const
{
    return toolNumber == tool && threadMode >= (isLathe ? MotionCmd::SpeedTapping : MotionCmd::SpeedSynchronised) &&
           IsOnThread (place);
}

bool WayIn::IsOnThread (const VECTOR& place) const
{
    const VECTOR direction = (depth - mouth).Normalized (1.0), distance = place - mouth;
    const double turnedIn = distance.Dot (direction);
    return turnedIn > standing && (distance - direction * turnedIn).Length() < aside;
}
