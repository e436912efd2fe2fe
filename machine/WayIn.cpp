#include "machine/WayIn.h"

#include <algorithm>

namespace
{
constexpr double turnedIn = 0.05; // mm
constexpr double aside = 1.0;     // mm: who jogs a tap across in its hole has not freed it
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
    else if (! IsOnThread (end))
        threadMode = 0;
}

bool WayIn::IsInThread (const VECTOR& place, int toolNumber, bool isLathe) const
{
    return toolNumber == tool && threadMode >= (isLathe ? MotionCmd::SpeedTapping : MotionCmd::SpeedSynchronised) &&
           IsOnThread (place);
}

bool WayIn::IsOnThread (const VECTOR& place) const
{
    const VECTOR direction = (depth - mouth).Normalized (1.0), distance = place - mouth;
    const double depthOfPlace = distance.Dot (direction);
    return depthOfPlace > turnedIn && (distance - direction * depthOfPlace).Length() < aside;
}
