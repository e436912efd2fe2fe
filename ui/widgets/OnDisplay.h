#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// A remembered place may lie on a display that is gone or was larger.
inline juce::Rectangle<int> onDisplay (juce::Rectangle<int> bounds)
{
    const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (bounds);
    return display != nullptr ? bounds.constrainedWithin (display->userArea) : bounds;
}
