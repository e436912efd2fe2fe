#pragma once

#include <functional>

/**
    Puts itself between the display and the toolkit, which doesn't tell when a key was pressed. On the message thread, for each
    key and mouse button that goes down or up: `begins` before the toolkit handles it, with the seconds since the display got it;
    `ends` before it looks for the next event. Two empty functions end it.
*/
void watchInput (std::function<void (double delay)> begins, std::function<void()> ends);
