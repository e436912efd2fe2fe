#pragma once

#include <juce_graphics/juce_graphics.h>

// The pictures of the measuring dialogs: "data::MeasureHole" and so on, whatever the case. Null for any other name.
juce::Image getMeasurePicture (const juce::String& name);
