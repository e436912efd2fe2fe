#pragma once

#include <functional>
#include <vector>

/**
    Puts itself between the display and the toolkit, which doesn't tell when a key was pressed. On the message thread, for each
    key and mouse button that goes down or up: `begins` before the toolkit handles it, with the seconds since the display got it
    and those that the key or button had been held by then; `ends` before it looks for the next event. Two empty functions end it.
*/
void watchInput (std::function<void (double delay, double held)> begins, std::function<void()> ends);

// The toolkit's own answer is wrong for keys whose code no symbol of the keyboard has, as on the number pad and for many letters.
// These know every key, by the events that the toolkit has handled, and a code that no held key gives is not down. Message thread.

/** A key is held that gives this code with Shift and the locks as they are, or the same letter in the other case. */
bool isKeyDown (int keyCode);
/** All codes for which `isKeyDown` holds by the same key. The code itself comes first. */
std::vector<int> getSameCodes (int keyCode);
/** What the held key with this code gives with and without Shift, Caps Lock and Num Lock. The code itself comes first. */
std::vector<int> getCodesOfKey (int keyCode);
