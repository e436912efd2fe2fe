// The toolkit gives its functions of the display only to who asks so for them, before any other header.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include <juce_gui_basics/juce_gui_basics.h>

#include "app/core/InputStamps.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <utility>

namespace
{
constexpr int keyPress = 2; // the toolkit needs its name in the headers for something else

std::function<void (double)> begun;
std::function<void()> ended;
int (*toolkitsNext) (::Display*, XEvent*) = nullptr;
int (*toolkitsPending) (::Display*) = nullptr;

/** The clock of the display server. It stamps each change of a window, and tells a connection of its own at once. */
class DisplayClock
{
public:
    ~DisplayClock()
    {
        if (display != nullptr)
            XCloseDisplay (display);
    }

    bool IsThere() const { return display != nullptr; }

    uint32_t Now() const
    {
        XChangeProperty (display, window, XA_WM_NAME, XA_STRING, 8, PropModeReplace, nullptr, 0);
        XEvent event;
        XWindowEvent (display, window, PropertyChangeMask, &event);
        return uint32_t (event.xproperty.time);
    }

private:
    static ::Window makeWindow (::Display* display)
    {
        if (display == nullptr)
            return 0;
        const auto window = XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, 1, 1, 0, 0, 0);
        XSelectInput (display, window, PropertyChangeMask);
        return window;
    }

    ::Display* const display = XOpenDisplay (nullptr);
    const ::Window window = makeWindow (display);
};

std::unique_ptr<DisplayClock> displayClock;

int nextEvent (::Display* display, XEvent* event)
{
    const int result = toolkitsNext (display, event);
    // Keys and buttons have their stamp in the same place. What another program sends may have any.
    if (begun && displayClock->IsThere() && event->type >= keyPress && event->type <= ButtonRelease && ! event->xany.send_event)
        begun (std::max (0.001 * int32_t (displayClock->Now() - uint32_t (event->xkey.time)), 0.0));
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
    displayClock = begins ? std::make_unique<DisplayClock>() : nullptr;
    begun = std::move (begins);
    ended = std::move (ends);
}
