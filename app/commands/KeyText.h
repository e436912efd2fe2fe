#pragma once

#include <cstdint>
#include <juce_core/juce_core.h>

// A stored shortcut (modifier flags in the upper 32 bits, key code in the lower ones) as menus show it. 0 is none.
juce::String keyPressToText (uint64_t shortcut);
