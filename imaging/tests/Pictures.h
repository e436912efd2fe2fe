/*
 * Builds small pictures for image tests and brings them into a form that can be compared. A
 * picture is painted through a callback and then converted, or made directly as a buffer from text
 * rows or repeatable noise; packPixels flattens a buffer into a list of numbers.
 */
#pragma once

#include "imaging/Image.h"

#include <functional>

// White pictures that tests draw on in black.
inline juce::Image drawn (int width, int height, const std::function<void (juce::Graphics&)>& draw)
{
    juce::Image image (juce::Image::RGB, width, height, true);
    juce::Graphics graphics (image);
    graphics.fillAll (juce::Colours::white);
    graphics.setColour (juce::Colours::black);
    draw (graphics);
    return image;
}

inline ImgMath::ImageCls toBuffer (const juce::Image& image)
{
    ImgMath::ImageCls buffer;
    buffer.FromImage (image);
    return buffer;
}

// One character a pixel: '.' white, '#' black, 'r' red
inline ImgMath::ImageCls fromText (const std::vector<std::string>& rows)
{
    // The first row sets the width, so there must be at least one row, and none may be shorter
    // than it.
    ImgMath::ImageCls image (int (rows[0].size()), int (rows.size()), 3);
    for (int y = 0; y < image.GetHeight(); ++y)
        for (int x = 0; x < image.GetWidth(); ++x)
        {
            const char c = rows[size_t (y)][size_t (x)];
            // Any character but '.' and 'r' comes out black.
            image.SetPixel (x, y, c == '.' ? ImgMath::RGB{255, 255, 255} : c == 'r' ? ImgMath::RGB{255, 0, 0} : ImgMath::RGB{});
        }
    return image;
}

inline ImgMath::ImageCls noise (int width, int height)
{
    ImgMath::ImageCls image (width, height, 3);
    // The fixed seed gives the same noise on each run.
    juce::Random random (1);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.SetPixel (x, y, random.nextBool() ? ImgMath::RGB{255, 255, 255} : ImgMath::RGB{});
    return image;
}

namespace ImgMath
{
// The number of every pixel
inline std::vector<uint32_t> packPixels (const ImageCls& image)
{
    std::vector<uint32_t> pixels;
    for (int i = 0; i < image.GetPixelCount(); ++i)
        pixels.push_back (image.GetNumber (size_t (i)));
    return pixels;
}
}
