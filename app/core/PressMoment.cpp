#include "app/core/PressMoment.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/Clock.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace
{
constexpr int beatMs = 50;
constexpr double heldUp = 0.5;   // s between two beats
constexpr double arriving = 0.5; // s behind that, in which what was pressed meanwhile arrives

std::atomic<double> lastBeat{HUGE_VAL}; // nobody presses
std::atomic<double> from{0.0}, until{-HUGE_VAL};
std::atomic<double> lastMoving{-HUGE_VAL};
}

PressMoment::PressMoment()
{
    lastBeat = Clock::Seconds();
    until = lastMoving = -HUGE_VAL;
    startTimer (beatMs);
}

PressMoment::~PressMoment()
{
    lastBeat = HUGE_VAL;
}

void PressMoment::timerCallback()
{
    const double now = Clock::Seconds(), last = lastBeat.exchange (now);
    if (now - last > heldUp)
    {
        if (last - until >= arriving) // else the same presses still wait
            from = last;
        until = now;
    }
    if (Globals().commands != nullptr && Globals().commands->IsMachineMoving())
        lastMoving = now;
}

double PressMoment::Get()
{
    const double now = Clock::Seconds(), last = std::min (now, lastBeat.load());
    return last - until < arriving ? from.load() : last;
}

bool PressMoment::HasLapsed()
{
    constexpr double patience = 10.0; // s
    return Clock::Seconds() - Get() > patience;
}

bool PressMoment::WasMoving()
{
    constexpr double reaction = 0.5; // s
    return lastMoving > Get() - reaction;
}
