/*
 * Moves pixels between a packed byte buffer and the toolkit's pictures and files, and edits them
 * in place. Loading goes through readPicture and FromImage; saving goes back through ToImage,
 * CopyToBitmap and the helper save. All of it shares one buffer whose size must match width,
 * height and channels. Reading or setting a single pixel checks the bounds, while SetRun,
 * FindChange and FindRunEnd go straight to the memory and count on the caller for a place within
 * the picture.
 */
#include "imaging/Image.h"

#include "core/ReplaceFile.h"
#include "imaging/PictureFile.h"

#include <sys/mman.h>

namespace ImgMath
{
namespace
{
// How many bytes are equal at the beginning of both.
int64_t countEqual (const uint8_t* one, const uint8_t* other, int64_t count)
{
    constexpr int many = 16;
    int64_t i = 0;
    while (i + many <= count && memcmp (one + i, other + i, many) == 0)
        i += many;
    // Also finds the exact byte inside the block of 16 that differed, and does what is left when
    // fewer than 16 remain.
    while (i < count && one[i] == other[i])
        ++i;
    return i;
}

// Refuses too large a picture itself: the toolkit doesn't notice when the library refuses it.
int64_t save (const ImageCls& picture, const juce::File& file, juce::ImageFileFormat& format, int largestSide)
{
    // The invalid image ends in the same way as failed writing, with 0. The picture is encoded in
    // memory first, so the old file is replaced only once that has worked.
    const auto image = std::max (picture.GetWidth(), picture.GetHeight()) <= largestSide ? picture.ToImage() : juce::Image();
    juce::MemoryOutputStream bytes;
    const bool saved =
        image.isValid() && format.writeImageToStream (image, bytes) &&
        replaceFile (file.getFullPathName().toStdString(), {static_cast<const char*> (bytes.getData()), bytes.getDataSize()});
    return saved ? int64_t (bytes.getDataSize()) : 0;
}
}

void* allocatePixels (size_t bytes)
{
    constexpr size_t page = 2 << 20;
    // aligned_alloc wants a multiple of the alignment: 3,000,000 bytes become 4,194,304, two
    // pages. Requests below one page go to malloc; free takes both kinds.
    const size_t whole = (bytes + page - 1) / page * page;
    void* memory = bytes < page ? malloc (bytes) : aligned_alloc (page, whole);
    if (memory == nullptr)
        throw std::bad_alloc();
    if (bytes >= page)
        madvise (memory, whole, MADV_HUGEPAGE);
    return memory;
}

ImageCls::ImageCls (int w, int h, int channelCount)
{
    // Pixels are counted by an int everywhere, bytes are not.
    if (w <= 0 || h <= 0 || int64_t (w) * h > std::numeric_limits<int>::max() || (channelCount != 1 && channelCount != 3))
        return;
    try
    {
        data.resize (size_t (w) * size_t (h) * size_t (channelCount));
    }
    catch (const std::bad_alloc&)
    {
        return;
    }
    // Set last: after a failure above, all three are still 0 and data is empty, which is what
    // Contains and IsValid go by.
    width = w;
    height = h;
    channels = channelCount;
}

int64_t ImageCls::FromImage (const juce::Image& image)
{
    const auto format = image.getFormat();
    // Frees the old pixels before the new ones are allocated, so that there needn't be room for
    // both.
    Clear();
    *this = ImageCls (image.getWidth(), image.getHeight(), format == juce::Image::SingleChannel ? 1 : 3);
    if (! IsValid())
        return 0;

    const juce::Image::BitmapData bitmap (image, juce::Image::BitmapData::readOnly);
    for (int y = 0; y < height; ++y)
    {
        const uint8_t* from = bitmap.getLinePointer (y);
        uint8_t* to = At (0, y);
        for (int x = 0; x < width; ++x, from += bitmap.pixelStride, to += channels)
        {
            if (format == juce::Image::SingleChannel)
            {
                *to = *from;
                continue;
            }
            const int alpha = format == juce::Image::ARGB ? from[3] : 255;
            for (int channel = 0; channel < 3; ++channel)
            {
                // The bitmap holds B, G, R in this order, so red, channel 0, is byte 2.
                const int value = from[2 - channel];
                to[channel] = uint8_t (alpha < 127 ? 255 : value + (((255 - value) * (255 - alpha)) >> 8));
            }
        }
    }
    return int64_t (data.size());
}

int64_t ImageCls::LoadFromFile (const juce::String& path)
{
    return LoadFromFile (juce::File (path));
}

int64_t ImageCls::LoadFromFile (const juce::File& file)
{
    // A file that can't be read gives an invalid image, which leaves this one empty and returns 0.
    return FromImage (readPicture (file, mostPicturePixels));
}

int64_t ImageCls::CopyToBitmap (juce::Image::BitmapData& bitmap) const
{
    if (! IsValid() || bitmap.width != width || bitmap.height != height)
        return 0;
    for (int y = 0; y < height; ++y)
    {
        uint8_t* to = bitmap.getLinePointer (y);
        for (int x = 0; x < width; ++x, to += bitmap.pixelStride)
        {
            if (bitmap.pixelFormat == juce::Image::SingleChannel)
            {
                *to = uint8_t (GetPixelGray (x, y));
                continue;
            }
            const RGB colour = GetPixelRGB (x, y);
            for (int channel = 0; channel < 3; ++channel)
                to[2 - channel] = colour[size_t (channel)];
            if (bitmap.pixelFormat == juce::Image::ARGB)
                to[3] = 255;
        }
    }
    return int64_t (data.size());
}

juce::Image ImageCls::ToImage() const
{
    auto image = makePicture (juce::Image::RGB, width, height);
    if (image.isValid())
    {
        juce::Image::BitmapData bitmap (image, juce::Image::BitmapData::writeOnly);
        CopyToBitmap (bitmap);
    }
    return image;
}

int64_t ImageCls::SaveToPng (const juce::File& file) const
{
    juce::PNGImageFormat format;
    return save (*this, file, format, 1000000);
}

int64_t ImageCls::SaveToJpeg (const juce::File& file) const
{
    juce::JPEGImageFormat format;
    return save (*this, file, format, 65500);
}

int ImageCls::GetPixelGray (int x, int y) const
{
    if (! Contains (x, y))
        return 0;
    return channels == 3 ? int (grayValue (GetPixelRGB (x, y))) : *At (x, y);
}

void ImageCls::SetPixel (int x, int y, const RGB& colour)
{
    if (! Contains (x, y))
        return;
    // Cut off, not rounded: (0, 0, 5) has the grey value 0.55 and becomes 0 here, but 1 in
    // SetPixelRGB.
    if (channels == 3)
        std::copy (colour.begin(), colour.end(), At (x, y));
    else
        *At (x, y) = uint8_t (grayValue (colour));
}

void ImageCls::SetPixelRGB (int x, int y, const RGB& colour)
{
    if (channels == 3)
        SetPixel (x, y, colour);
    else if (Contains (x, y))
        *At (x, y) = roundedGray (colour);
}

void ImageCls::SetRun (int x, int y, int count, const RGB& colour)
{
    uint8_t* pixel = At (x, y);
    if (channels == 1)
        std::fill_n (pixel, count, roundedGray (colour));
    else
        for (; count > 0; --count)
            for (const uint8_t value : colour)
                *pixel++ = value;
}

// Row y - 1 is read, so y must be at least 1. Equal bytes are divided down to whole pixels: from x
// = 4 in colour, 7 equal bytes are 2 pixels, and pixel 6 is the first that differs.
int ImageCls::FindChange (int x, int y) const
{
    return x + int (countEqual (At (x, y), At (x, y - 1), int64_t (width - x) * channels) / channels);
}

// Compares the row with itself moved on by one pixel: for the grey values 5 5 5 9 from x = 0, 2
// bytes are equal and the run ends at 0 + 1 + 2 = 3. The result is greater than x even in the last
// column, so loops over runs get on.
int ImageCls::FindRunEnd (int x, int y) const
{
    return x + 1 + int (countEqual (At (x, y), At (x, y) + channels, int64_t (width - x - 1) * channels) / channels);
}

void ImageCls::ToGray()
{
    if (channels != 3)
        return;
    const int count = GetPixelCount();
    // Works in place: pixel i goes to byte i, which is never beyond its own colour at 3 * i, so no
    // colour is overwritten before it is read.
    for (int i = 0; i < count; ++i)
    {
        const uint8_t* pixel = data.data() + int64_t (i) * 3;
        data[size_t (i)] = uint8_t (grayValue ({pixel[0], pixel[1], pixel[2]}));
    }
    data.resize (size_t (count));
    channels = 1;
}

void ImageCls::DrawMarker (Marker marker, int centreX, int centreY, int size, const RGB& colour)
{
    // 64 bits, so that a centre far outside can't overflow when the reach is added.
    const int64_t reach = size / 2;
    const auto isPart = [&] (int64_t dx, int64_t dy)
    {
        // The distances come without a sign, so dx == dy covers both diagonals. Square takes the
        // default, the whole area.
        switch (marker)
        {
            case Cross: return dx == 0 || dy == 0;
            case DiagonalCross: return dx == dy;
            case HorizontalLine: return dy == 0;
            case VerticalLine: return dx == 0;
            case Diamond: return dx + dy <= reach;
            case Disc: return dx * dx + dy * dy <= reach * reach;
            default: return true;
        }
    };
    const auto lastX = std::min<int64_t> (width - 1, centreX + reach), lastY = std::min<int64_t> (height - 1, centreY + reach);
    for (auto y = std::max<int64_t> (0, centreY - reach); y <= lastY; ++y)
        for (auto x = std::max<int64_t> (0, centreX - reach); x <= lastX; ++x)
            if (isPart (std::abs (x - centreX), std::abs (y - centreY)))
                SetPixelRGB (int (x), int (y), colour);
}
}
