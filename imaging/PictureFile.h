#pragma once

#include <juce_graphics/juce_graphics.h>

// The most pixels that are read, as a small file can claim far more. The lower limit is for pictures that stay in memory as long
// as a window shows them.
constexpr double mostPicturePixels = 300e6, mostShownPixels = 25e6;

// A PNG, JPEG or GIF file. An invalid image: the file is missing, damaged or too large.
juce::Image readPicture (const juce::File& file, double mostPixels = mostShownPixels);

// Black or transparent; invalid when there is no room for it.
juce::Image makePicture (juce::Image::PixelFormat format, int width, int height, double mostPixels = mostPicturePixels);
