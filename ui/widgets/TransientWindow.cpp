#include "ui/widgets/DialogHost.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

// Some window managers put a window that fills the display above those that are "always on top", but never above its own.
void keepAbove (const juce::Component& window, const juce::Component& parent)
{
    const auto* peer = window.getPeer();
    const auto* parentPeer = parent.getPeer();
    auto* display = peer != nullptr && parentPeer != nullptr ? XOpenDisplay (nullptr) : nullptr;
    if (display == nullptr)
        return;
    XSetTransientForHint (display, Window (peer->getNativeHandle()), Window (parentPeer->getNativeHandle()));
    XCloseDisplay (display);
}
