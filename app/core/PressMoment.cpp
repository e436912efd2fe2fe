#include "app/core/PressMoment.h"

#include "core/Clock.h"

#include <cmath>
#include <optional>

namespace
{
constexpr double heldUp = 2.0;   // s between two beats
constexpr double arriving = 0.5; // s behind that, in which what was pressed meanwhile arrives
std::optional<double> lastBeat;
double from = 0.0, until = -arriving;
double lastMoving = -HUGE_VAL;
}

void PressMoment::Beat (bool moving)
{
    const double now = Clock::Seconds();
    if (lastBeat && now - *lastBeat > heldUp)
    {
        from = *lastBeat;
        until = now;
    }
    lastBeat = now;
    if (moving)
        lastMoving = now;
}

double PressMoment::Get()
{
    const double now = Clock::Seconds();
    if (lastBeat && now - *lastBeat > heldUp)
        return *lastBeat;
    return now - until < arriving ? from : now;
}

bool PressMoment::WasMoving()
{
    constexpr double reaction = 0.5; // s
    return lastMoving > Get() - reaction;
}
