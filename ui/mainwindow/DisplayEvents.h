#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <vector>

// Reads events that the toolkit has missed. It looks for events only when the display sends something, but one that came along
// with an answer has been received already. Without this call a click on Stop would wait for the next event, or a closed menu
// would stay on the screen. Message thread, often.
void handleWaitingDisplayEvents();

// A held key repeats. By default the display reports a release before each repeat, and a jog would end and start anew. After this
// call it reports only real releases.
void reportOnlyRealKeyReleases();

// After this call the toolkit resizes windows by itself. When it leaves that to the window manager, as some versions do, it
// doesn't hear that the mouse button was released, and the edge of the window goes on following the mouse.
void resizeWithoutWindowManager();

// The toolkit misses the release of Ctrl, Alt and Shift while another program has the keyboard, and an arrow alone would jog.
// After this call it goes by what each key press says of them. It also accepts files that are dropped by a newer version of the
// protocol, as GNOME does: the versions differ in nothing that it needs.
void correctDisplayEvents();

// The keys that are down now, as the toolkit numbers them. This asks the display, since the toolkit hears of no release while
// another program has the keyboard, and doesn't know the keys of the number pad. Message thread.
std::vector<int> getHeldKeys();

// Enlarges all windows as the desktop does at 125, 150 or 175 %: the toolkit by itself knows only whole factors. Called before
// the first window opens.
void followScaleOfDesktop();

// The window fills the free area of the display that shows it. The toolkit's setFullScreen may choose another display when the
// desktop enlarges all windows.
void maximise (juce::TopLevelWindow& window);

// While one lives, windows stay in view and clear of the desktop's panels, also when a display gets smaller or is removed.
class DisplayWatch
{
public:
    DisplayWatch();
    ~DisplayWatch();
    DisplayWatch (const DisplayWatch&) = delete;
    DisplayWatch& operator= (const DisplayWatch&) = delete;

private:
    void ReadEvents();

    struct _XDisplay* const connection; // of its own: the toolkit passes on only the events of its windows
};
