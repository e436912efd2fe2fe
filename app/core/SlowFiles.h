#pragma once

#include <juce_core/juce_core.h>

#include <functional>

// A network share that hangs blocks each access to its files for minutes. So these ask on a thread of their own.

/** Runs the question on a thread, and `answered` on the message thread: at once when it ends within half a second, else later. */
void askFiles (std::function<void()> question, std::function<void()> answered);

/** False for a file that is known to be missing. One that hasn't answered in half a second may be there. */
bool mayExist (const juce::File& file);
