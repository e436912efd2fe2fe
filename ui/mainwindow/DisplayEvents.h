#pragma once

#include <vector>

// The toolkit looks for events only when the display sends something. One that came along with an answer has been read by then,
// and would wait for the next: a click on Stop, or a closed menu that stays on the screen. Message thread, often.
void handleWaitingDisplayEvents();

// A held key repeats. By default the display tells of a release before each press, and a jog would end and start anew.
void reportOnlyRealKeyReleases();

// What the keys that are down now give, as the toolkit numbers them. The display is asked, since the toolkit hears of no release while
// another program has the keyboard, and doesn't know the keys of the number pad. Message thread.
std::vector<int> getHeldKeys();

// While one lives, a display that gets smaller or goes leaves no window out of the mouse's reach.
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
