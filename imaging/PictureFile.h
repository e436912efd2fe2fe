#pragma once

#include <juce_graphics/juce_graphics.h>

// A PNG, JPEG or GIF file. An invalid image: the file is missing, damaged or too large.
juce::Image readPicture (const juce::File& file);

constexpr double mostPicturePixels = 300e6; // a small file can claim far more

// Black or transparent; invalid when there is no room for it.
juce::Image makePicture (juce::Image::PixelFormat format, int width, int height);
