#include "ui/mainwindow/DisplayEvents.h"

#include "ui/widgets/OnDisplay.h"

#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#include <juce_events/juce_events.h>
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#include <juce_gui_basics/juce_gui_basics.h>
#include <juce_gui_basics/native/x11/juce_linux_XWindowSystem.h>

#include <sys/socket.h>
#include <sys/un.h>

namespace
{
// It has no name, unlike the display's.
bool isMessageQueue (int socket)
{
    sockaddr_un peer{};
    socklen_t size = sizeof (peer);
    return getpeername (socket, reinterpret_cast<sockaddr*> (&peer), &size) == 0 && peer.sun_family == AF_UNIX &&
           size == sizeof (sa_family_t);
}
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

// ---- Displays that change ----

static void bringWindowsBack()
{
    // The toolkit has looked at them only once.
    const_cast<juce::Displays&> (juce::Desktop::getInstance().getDisplays()).refresh();
    for (int i = juce::TopLevelWindow::getNumTopLevelWindows(); --i >= 0;)
    {
        auto* window = juce::TopLevelWindow::getTopLevelWindow (i);
        const auto* peer = window->getPeer();
        if (peer != nullptr && ! peer->isFullScreen())
            window->setBounds (onDisplay (window->getBounds()));
    }
}

DisplayWatch::DisplayWatch() : connection (XOpenDisplay (nullptr))
{
    if (connection == nullptr)
        return;
    XRRSelectInput (connection, DefaultRootWindow (connection), RRScreenChangeNotifyMask);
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
    for (XEvent event; XPending (connection) > 0; changed = true)
        XNextEvent (connection, &event);
    if (changed)
        bringWindowsBack();
}
