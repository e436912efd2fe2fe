#include "app/core/WindowBeat.h"

#include "core/Clock.h"

#include <limits>

// Message thread
static constexpr double never = std::numeric_limits<double>::infinity();
static double lastTick = never; // s
static bool isCatchingUp = false;

static bool isHeldUp()
{
    constexpr double longest = 0.35; // s between two ticks
    return Clock::Seconds() - lastTick > longest;
}

WindowBeat::WindowBeat()
{
    constexpr int interval = 50; // ms
    lastTick = Clock::Seconds();
    startTimer (interval);
}

WindowBeat::~WindowBeat()
{
    lastTick = never;
    isCatchingUp = false;
}

bool WindowBeat::IsLate()
{
    return isCatchingUp || isHeldUp();
}

// The first tick after a hold-up may come before the presses that have waited. By the next one they have been handled, but for
// the messages that they have sent.
void WindowBeat::timerCallback()
{
    if (isHeldUp())
        isCatchingUp = true;
    else if (isCatchingUp)
        juce::MessageManager::callAsync ([] { isCatchingUp = false; });
    lastTick = Clock::Seconds();
}
