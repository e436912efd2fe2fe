#pragma once

#include <cstdint>
#include <juce_gui_basics/juce_gui_basics.h>

// A stored shortcut (modifier flags in the upper 32 bits, key code in the lower ones) as menus show it. 0 is none.
juce::String keyPressToText (uint64_t shortcut);

// The number of a pressed key, as shortcuts are stored and looked up.
uint64_t keyOf (const juce::KeyPress& key);

// Caps Lock makes no other key of a letter.
constexpr uint64_t withoutCase (uint64_t key)
{
    const auto code = uint32_t (key);
    return code >= 'a' && code <= 'z' ? key - 'a' + 'A' : key;
}
