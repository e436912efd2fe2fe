// The toolkit gives its functions of the display only to who asks so for them, before any other header.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include <juce_gui_basics/juce_gui_basics.h>

#include "app/core/InputStamps.h"
#include "core/Clock.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

namespace
{
constexpr int keyPress = 2; // the toolkit needs its name in the headers for something else

std::function<void (double)> begun;
std::function<void()> ended;
int (*toolkitsNext) (::Display*, XEvent*) = nullptr;
int (*toolkitsPending) (::Display*) = nullptr;

/** How long ago the display gave this stamp, in s. The clocks count from different moments: what came fastest came at once. */
double delayOf (uint32_t stamp)
{
    constexpr double drift = 1.0e-4;    // of two clocks
    constexpr double forgotten = 1.0e6; // s; the stamps begin anew after 50 days
    static uint32_t previousStamp = 0;
    static double previous = -HUGE_VAL, delay = 0.0;

    const double now = Clock::Seconds(), passed = now - previous;
    if (passed > forgotten)
        delay = 0.0;
    else
        delay = std::max (delay + (1.0 - drift) * passed - 0.001 * int32_t (stamp - previousStamp), 0.0);
    previous = now;
    previousStamp = stamp;
    return delay;
}

int nextEvent (::Display* display, XEvent* event)
{
    const int result = toolkitsNext (display, event);
    // Keys, buttons and the pointer have the stamp in the same place. What another program sent may have none.
    const bool input = event->type >= keyPress && event->type <= LeaveNotify;
    const auto stamp = input ? event->xkey.time : event->type == PropertyNotify ? event->xproperty.time : CurrentTime;
    if (stamp == CurrentTime)
        return result;
    const double delay = delayOf (uint32_t (stamp));
    if (begun && event->type <= ButtonRelease)
        begun (delay);
    return result;
}

int pending (::Display* display)
{
    if (ended)
        ended();
    return toolkitsPending (display);
}
}

void watchInput (std::function<void (double)> begins, std::function<void()> ends)
{
    auto& toolkit = *juce::X11Symbols::getInstance();
    if (toolkit.xNextEvent != nextEvent)
    {
        toolkitsNext = std::exchange (toolkit.xNextEvent, nextEvent);
        toolkitsPending = std::exchange (toolkit.xPending, pending);
    }
    begun = std::move (begins);
    ended = std::move (ends);
}
