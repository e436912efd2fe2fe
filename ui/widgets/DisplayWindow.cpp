/*
 * Tells the X server and the window manager what JUCE offers no call for: which window stands
 * above which, and the outline of a window where nothing blends transparency. Both functions open
 * a connection of their own for the few requests and do nothing without a native window or a
 * display.
 */
#include "ui/widgets/DialogHost.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/shape.h>

// Some window managers put a window that fills the display above those that are "always on top", but never above its own.
void keepAbove (const juce::Component& window, const juce::Component& parent)
{
    const auto* peer = window.getPeer();
    const auto* parentPeer = parent.getPeer();
    auto* display = peer != nullptr && parentPeer != nullptr ? XOpenDisplay (nullptr) : nullptr;
    if (display == nullptr)
        return;
    XSetTransientForHint (display, Window (peer->getNativeHandle()), Window (parentPeer->getNativeHandle()));
    // Closing also sends the waiting requests, so no flush is needed.
    XCloseDisplay (display);
}

void cutToOutline (const juce::Component& window, const juce::Image& mask)
{
    const auto* peer = window.isOnDesktop() ? window.getPeer() : nullptr;
    auto* display = peer != nullptr ? XOpenDisplay (nullptr) : nullptr;
    if (display == nullptr)
        return;
    // A compositing manager owns this selection; if one runs, the window keeps its full shape.
    if (XGetSelectionOwner (display, XInternAtom (display, "_NET_WM_CM_S0", False)) == None)
    {
        constexpr int seen = 128;
        const juce::Image::BitmapData pixels (mask, juce::Image::BitmapData::readOnly);
        std::vector<XRectangle> rows;
        for (int y = 0; y < pixels.height; ++y)
        {
            int left = 0, right = pixels.width;
            // Trims a row from both ends only: 0, 0, 200, 50, 255, 0 gives left 2 and width 3, and
            // the faint pixel inside stays.
            while (left < right && *pixels.getPixelPointer (left, y) < seen)
                ++left;
            while (right > left && *pixels.getPixelPointer (right - 1, y) < seen)
                --right;
            if (left < right)
                rows.push_back ({short (left), short (y), (unsigned short) (right - left), 1});
        }
        // YXBanded promises rectangles sorted from top to bottom, which the loop over y ensures.
        XShapeCombineRectangles (display, Window (peer->getNativeHandle()), ShapeBounding, 0, 0, rows.data(), int (rows.size()),
                                 ShapeSet, YXBanded);
    }
    XCloseDisplay (display);
}
