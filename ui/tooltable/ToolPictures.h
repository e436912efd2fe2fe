#pragma once

#include <juce_graphics/juce_graphics.h>

// What the tool types look like, null for a type without a picture. Types that differ only in use share one.
juce::Image getToolPicture (int toolType); // 80 x 80
juce::Image getToolDrawing (int toolType); // 200 x 300, with the letters of the dimensions
