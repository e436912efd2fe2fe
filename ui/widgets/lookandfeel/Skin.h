#pragma once

#include <juce_graphics/juce_graphics.h>

// Tiled over the background of every window; null without a skin. Message thread only.
juce::Image& skinImage();
