#pragma once

#include <array>
#include <cstdint>
#include <juce_graphics/juce_graphics.h>
#include <vector>

namespace ImgMath
{
using RGB = std::array<uint8_t, 3>;

// The grey value of a colour, not rounded.
inline double grayValue (const RGB& colour)
{
    return 0.3 * colour[0] + 0.59 * colour[1] + 0.11 * colour[2];
}
inline uint8_t roundedGray (const RGB& colour)
{
    return uint8_t (grayValue (colour) + 0.5);
}

// Memory for what there is once for each pixel. It takes the system far longer to give it in small pages.
void* allocatePixels (size_t bytes);

template <typename T>
struct PixelAllocator
{
    using value_type = T;
    PixelAllocator() = default;
    template <typename Other>
    PixelAllocator (const PixelAllocator<Other>&)
    {
    }
    T* allocate (size_t count) { return static_cast<T*> (allocatePixels (count * sizeof (T))); }
    void deallocate (T* memory, size_t) { free (memory); }
    bool operator== (const PixelAllocator&) const { return true; }
    bool operator!= (const PixelAllocator&) const { return false; }
};
template <typename T>
using Pixels = std::vector<T, PixelAllocator<T>>;

// The pixels on which filters and edge detection work: rows from the top, without gaps; a pixel is R, G, B or one grey value.
// Outside the picture pixels read as black and are not written.
class ImageCls
{
public:
    ImageCls() = default;
    ImageCls (int width, int height, int channels); // black; not valid when there is no room for it

    void Clear() { *this = {}; }
    void Fill (uint8_t value) { std::fill (data.begin(), data.end(), value); }
    int GetWidth() const { return width; }
    int GetHeight() const { return height; }
    int GetChannels() const { return channels; }
    int GetPixelCount() const { return width * height; }
    const uint8_t* GetData() const { return data.data(); }
    uint8_t* GetData() { return data.data(); }
    bool IsValid() const { return ! data.empty(); }
    bool Contains (int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }

    // Both replace the content and return the number of bytes, 0 when there is no picture. Transparent ones are laid on white.
    int64_t FromImage (const juce::Image& image);
    int64_t LoadFromFile (const juce::String& path);
    int64_t LoadFromFile (const juce::File& file);
    // Into a bitmap of the same size; else nothing is written, and 0 returned.
    int64_t CopyToBitmap (juce::Image::BitmapData& bitmap) const;
    juce::Image ToImage() const; // in colour
    // Both replace the file and return its size; 0 when it is the old one still.
    int64_t SaveToPng (const juce::File& file) const;
    int64_t SaveToJpeg (const juce::File& file) const;

    RGB GetPixelRGB (int x, int y) const
    {
        if (! Contains (x, y))
            return {};
        const uint8_t* pixel = At (x, y);
        return channels == 3 ? RGB{pixel[0], pixel[1], pixel[2]} : RGB{pixel[0], pixel[0], pixel[0]};
    }
    int GetPixelGray (int x, int y) const;
    void SetPixel (int x, int y, const RGB& colour);    // a grey picture takes the grey value cut off: 127 for (128, 128, 128)
    void SetPixelRGB (int x, int y, const RGB& colour); // it is rounded here
    void SetPixelGray (int x, int y, uint8_t value) { SetPixelRGB (x, y, {value, value, value}); }
    void SetRun (int x, int y, int count, const RGB& colour); // rounded too; all of them must lie in the row
    void ToGray();

    // A pixel as one number, to compare colours at once: grey, or R, G and B from the lowest byte on.
    uint32_t GetNumber (size_t index) const
    {
        const uint8_t* pixel = data.data() + index * size_t (channels);
        return channels == 3 ? uint32_t (pixel[0] | pixel[1] << 8 | pixel[2] << 16) : *pixel;
    }
    // The next pixel of a row, this one included, that differs from the one above it; the width when there is none.
    int FindChange (int x, int y) const;
    // The next pixel of a row that differs from this one; the width when there is none.
    int FindRunEnd (int x, int y) const;

    enum Marker
    {
        Cross,
        DiagonalCross,
        HorizontalLine,
        VerticalLine,
        Square,
        Diamond,
        Disc
    };
    // As many pixels wide as the size says when that is odd, one more when it is even.
    void DrawMarker (Marker marker, int centreX, int centreY, int size, const RGB& colour);

private:
    const uint8_t* At (int x, int y) const { return data.data() + (int64_t (y) * width + x) * channels; }
    uint8_t* At (int x, int y) { return data.data() + (int64_t (y) * width + x) * channels; }

    int width = 0, height = 0, channels = 0;
    Pixels<uint8_t> data;
};
}
