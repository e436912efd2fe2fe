#pragma once

#include <juce_events/juce_events.h>

/**
    Tells whether the windows were held up. A press that was made meanwhile reaches them late, when the operator doesn't expect it
    to start anything any more. While one lives, a timer ticks on the message thread.
*/
class WindowBeat : private juce::Timer
{
public:
    WindowBeat();
    ~WindowBeat() override;

    /** Message thread: the press that is handled now may have been made while the windows were held up. */
    static bool IsLate();

private:
    void timerCallback() override;
};
