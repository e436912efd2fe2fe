#pragma once

// The toolkit looks for events only when the display sends something. One that came along with an answer has been read by then,
// and would wait for the next: a click on Stop, or a closed menu that stays on the screen. Message thread, often.
void handleWaitingDisplayEvents();

// A held key repeats. By default the display tells of a release before each press, and a jog would end and start anew.
void reportOnlyRealKeyReleases();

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
