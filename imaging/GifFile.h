#pragma once

#include <juce_graphics/juce_graphics.h>

// The first picture of a GIF file; an invalid image when there is none, not all of it, or too much.
juce::Image readGif (const juce::MemoryBlock& file, double mostPixels);
