#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

// None when no format can read the file. It may take as long as the disk does.
std::unique_ptr<juce::AudioFormatReader> openSound (const juce::File& file, const juce::AudioFormatManager& formats);
