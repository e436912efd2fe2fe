#include "ui/mainwindow/DisplayEvents.h"

#include "ui/widgets/OnDisplay.h"

#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xcursor/Xcursor.h>
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>
#include <X11/extensions/Xinerama.h>
#include <X11/extensions/Xrandr.h>
#include <juce_events/juce_events.h>
#include <juce_gui_basics/juce_gui_basics.h>
#if __has_include(<juce_events/native/juce_EventLoopInternal_linux.h>)
#include <juce_events/native/juce_EventLoopInternal_linux.h>
#include <juce_gui_basics/native/juce_XSymbols_linux.h>
#include <juce_gui_basics/native/juce_XWindowSystem_linux.h>
#else // Debian 12
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#include <juce_gui_basics/native/x11/juce_linux_X11_Symbols.h>
#include <juce_gui_basics/native/x11/juce_linux_XWindowSystem.h>
#endif

#include <sys/socket.h>
#include <sys/un.h>

namespace
{
// The toolkit's own message queue is a socket without a name, unlike the display's.
bool isMessageQueue (int socket)
{
    sockaddr_un peer{};
    socklen_t size = sizeof (peer);
    return getpeername (socket, reinterpret_cast<sockaddr*> (&peer), &size) == 0 && peer.sun_family == AF_UNIX &&
           size == sizeof (sa_family_t);
}

constexpr char workArea[] = "_NET_WORKAREA"; // what panels leave free
}

void handleWaitingDisplayEvents()
{
    for (const int socket : juce::LinuxEventLoopInternal::getRegisteredFds())
        if (! isMessageQueue (socket))
            juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd (socket);
}

void reportOnlyRealKeyReleases()
{
    if (auto* display = juce::XWindowSystem::getInstance()->getDisplay())
        XkbSetDetectableAutoRepeat (display, True, nullptr);
}

void resizeWithoutWindowManager()
{
    juce::X11Symbols::getInstance()->xInternAtom = [] (Display* display, const char* name, int onlyIfExists) -> Atom
    { return std::strcmp (name, "_NET_WM_MOVERESIZE") == 0 ? None : XInternAtom (display, name, onlyIfExists); };
}

void correctDisplayEvents()
{
    juce::X11Symbols::getInstance()->xNextEvent = [] (Display* display, XEvent* event)
    {
        constexpr int keyPress = 2; // Xlib's KeyPress, which the toolkit undefines
        const int result = XNextEvent (display, event);
        if (event->type == keyPress)
        {
            using Keys = juce::ModifierKeys;
            const auto with = event->xkey.state;
            Keys::currentModifiers = Keys::currentModifiers.withOnlyMouseButtons().withFlags (
                ((with & ShiftMask) != 0 ? Keys::shiftModifier : 0) | ((with & ControlMask) != 0 ? Keys::ctrlModifier : 0) |
                ((with & Mod1Mask) != 0 ? Keys::altModifier : 0));
        }
        // The toolkit looks for keys that it doesn't know, like the number pad's minus, in the first byte. Xlib never sets that
        // byte, so such a key could seem held for good.
        if (event->type == KeymapNotify)
            event->xkeymap.key_vector[0] = 0;
        if (event->type == ClientMessage && event->xclient.message_type == XInternAtom (display, "XdndEnter", False))
            event->xclient.data.l[1] = (event->xclient.data.l[1] & 0xffffff) | 3 << 24;
        return result;
    };
}

// The code that the toolkit gives to a pressed key. Keys of the number pad share theirs with other keys.
static int codeOf (KeySym symbol)
{
    if (symbol == XK_KP_Subtract)
        return XK_hyphen;
    if (symbol >= XK_KP_Multiply && symbol <= XK_KP_9)
        return int (symbol & 0x7f);
    if (symbol >= XK_KP_Home && symbol <= XK_KP_End)
        symbol += XK_Home - XK_KP_Home;
    if (symbol == XK_BackSpace || symbol == XK_Tab || symbol == XK_Return || symbol == XK_Escape || symbol == XK_KP_Enter)
        return int (symbol & 0x1f);
    constexpr int withoutCharacter = 0x10000000;
    return symbol < 0xff00 ? int (symbol) : int (symbol & 0xff) | withoutCharacter;
}

std::vector<int> getHeldKeys()
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    char isDown[32]{};
    XkbStateRec state{};
    XQueryKeymap (display, isDown);
    XkbGetState (display, XkbUseCoreKbd, &state);
    std::vector<int> codes;
    for (int key = 8; key < 256; ++key)
    {
        unsigned used;
        KeySym symbol;
        if ((isDown[key / 8] >> (key % 8) & 1) != 0 &&
            XkbLookupKeySym (display, ::KeyCode (key), XkbBuildCoreState (state.mods, state.group), &used, &symbol))
            codes.push_back (codeOf (symbol));
    }
    return codes;
}

void followScaleOfDesktop()
{
    constexpr double normalDpi = 96, fewestLines = 650; // every dialog fits into these
    auto* connection = juce::XWindowSystem::getInstance()->getDisplay();
    const char* dpi = connection != nullptr ? XGetDefault (connection, "Xft", "dpi") : nullptr;
    if (dpi == nullptr)
        return;
    auto& desktop = juce::Desktop::getInstance();
    const auto& main = *desktop.getDisplays().getPrimaryDisplay();
    const double wanted = std::round (juce::String (dpi).getDoubleValue() / normalDpi / main.scale * 4) / 4;
    desktop.setGlobalScaleFactor (float (std::max (1.0, std::min (wanted, main.totalArea.getHeight() / fewestLines))));
}

// ---- Displays that change ----

// The toolkit reads the list of displays only once, and doesn't know of panels. The desktop tells one free area for all displays
// together, which holds for the main one.
static void readDisplays()
{
    const auto& desktop = juce::Desktop::getInstance();
    auto& displays = const_cast<juce::Displays&> (desktop.getDisplays());
    displays.refresh();
    auto* connection = juce::XWindowSystem::getInstance()->getDisplay();
    const juce::XWindowSystemUtilities::GetXProperty area (connection, DefaultRootWindow (connection),
                                                           XInternAtom (connection, workArea, False), 0, 4, false, XA_CARDINAL);
    if (! area.success || area.actualFormat != 32 || area.numItems != 4)
        return;
    const auto* edge = reinterpret_cast<const long*> (area.data);
    const juce::Rectangle<int> free{int (edge[0]), int (edge[1]), int (edge[2]), int (edge[3])};
    auto& main = displays.displays.getReference (0); // the toolkit puts it first
    const auto scaled = displays.physicalToLogical (free.toFloat(), &main) / desktop.getGlobalScaleFactor();
    const auto freeOfMain = main.totalArea.getIntersection (scaled.toNearestInt());
    if (! freeOfMain.isEmpty())
        main.userArea = freeOfMain;
    // Without a panel a maximised window would fill the display. Some window managers take such a window for a full-screen one,
    // and hide an on-screen keyboard below it. So the window becomes one column wider.
    if (main.userArea == main.totalArea)
        main.userArea.setWidth (main.totalArea.getWidth() + 1);
}

void maximise (juce::TopLevelWindow& window)
{
    const auto& desktop = juce::Desktop::getInstance();
    const auto& free = desktop.getDisplays().getDisplayForRect (window.getBounds())->userArea;
    window.getPeer()->setBounds ((free.toFloat() * desktop.getGlobalScaleFactor()).toNearestInt(), true);
    window.resized(); // the title's button changes even when the size stays
}

static void bringWindowsBack()
{
    readDisplays();
    for (int i = juce::TopLevelWindow::getNumTopLevelWindows(); --i >= 0;)
    {
        auto* window = juce::TopLevelWindow::getTopLevelWindow (i);
        auto* peer = window->getPeer();
        if (peer != nullptr && peer->isFullScreen())
            maximise (*window);
        else if (peer != nullptr)
            window->setBounds (onDisplay (window->getBounds()));
    }
}

DisplayWatch::DisplayWatch() : connection (XOpenDisplay (nullptr))
{
    if (connection == nullptr)
        return;
    readDisplays();
    XRRSelectInput (connection, DefaultRootWindow (connection), RRScreenChangeNotifyMask);
    XSelectInput (connection, DefaultRootWindow (connection), PropertyChangeMask);
    XFlush (connection);
    juce::LinuxEventLoop::registerFdCallback (ConnectionNumber (connection), [this] (int) { ReadEvents(); });
}

DisplayWatch::~DisplayWatch()
{
    if (connection == nullptr)
        return;
    juce::LinuxEventLoop::unregisterFdCallback (ConnectionNumber (connection));
    XCloseDisplay (connection);
}

void DisplayWatch::ReadEvents()
{
    bool changed = false;
    for (XEvent event; XPending (connection) > 0;)
    {
        XNextEvent (connection, &event);
        changed = changed || event.type != PropertyNotify || event.xproperty.atom == XInternAtom (connection, workArea, False);
    }
    if (changed)
        bringWindowsBack();
}
