#include "machine/WayIn.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr double turnedIn = 0.05; // mm
constexpr double aside = 1.0;     // mm: who jogs a tap across in its hole has not freed it
constexpr double straight = 0.05; // mm: so far the axes may rest beside the place that a line names
}

void WayIn::Add (int32_t type, const MotionCmd::MoveData& move, int toolNumber)
{
    if (toolNumber != tool)
    {
        BeginInTheOpen();
        ForgetTool();
        tool = toolNumber;
    }
    const VECTOR start (move.startPosition), end (move.endPosition);
    highestZ = std::max ({highestZ, start.Z, end.Z});
    if (type == MotionCmd::MoveLine && move.speedMode >= MotionCmd::SpeedSynchronised)
    {
        const bool comesOut = move.speedMode == MotionCmd::SpeedSynchronised && end.Z > start.Z;
        threadMode = move.speedMode;
        mouth = comesOut ? end : start;
        depth = comesOut ? start : end;
    }
    else
        RestAt (start); // it may be stopped on its way out
}

void WayIn::RestAt (const VECTOR& place)
{
    if (! IsOnThread (place))
        threadMode = 0;
}

bool WayIn::IsInThread (const VECTOR& place, int toolNumber, bool isLathe) const
{
    return toolNumber == tool && threadMode >= (isLathe ? MotionCmd::SpeedTapping : MotionCmd::SpeedSynchronised) &&
           IsOnThread (place);
}

bool WayIn::IsAlongThread (const VECTOR& start, const VECTOR& end) const
{
    return GetAside (end - start) < straight;
}

bool WayIn::IsOnThread (const VECTOR& place) const
{
    return GetDepth (place - mouth) > turnedIn && GetAside (place - mouth) < aside;
}

double WayIn::GetDepth (const VECTOR& way) const
{
    return way.Dot ((depth - mouth).Normalized (1.0));
}

double WayIn::GetAside (const VECTOR& way) const
{
    return (way - (depth - mouth).Normalized (GetDepth (way))).Length();
}
