/*
 * Replaces each pixel by its nearest palette colour and, for kinds above Generic, hands what each
 * channel missed to pixels not yet visited. Process() goes through the rows from the top and each
 * row from the left; spread() adds shares of the error to the working picture that Process() goes
 * on reading, so this order matters. The palette has to be filled beforehand.
 */
#include "imaging/Filters.h"

namespace ImgMath
{
namespace
{
enum Rounding
{
    Down,
    TowardsZero
};

// The shares that the pixels to come get of an error, by row: those right of the pixel, then from two left to two right of it.
struct Kernel
{
    int divisor;
    Rounding rounding;
    int shares[3][5];
};

// Process() picks an entry by kind - FloydSteinberg, so these must stay in the order of Kind.
// Shares may add up to less than the divisor: Atkinson hands on 6 parts of 8 and drops the rest.
constexpr Kernel kernels[] = {
    {16, Down, {{0, 0, 0, 7, 0}, {0, 3, 5, 1, 0}, {}}},                     // Floyd-Steinberg
    {48, TowardsZero, {{0, 0, 0, 7, 5}, {3, 5, 7, 5, 3}, {1, 3, 5, 3, 1}}}, // Jarvis-Judice-Ninke
    {42, TowardsZero, {{0, 0, 0, 8, 4}, {2, 4, 8, 4, 2}, {1, 2, 4, 2, 1}}}, // Stucki
    {8, TowardsZero, {{0, 0, 0, 1, 1}, {0, 1, 1, 1, 0}, {0, 0, 1, 0, 0}}},  // Atkinson
    {32, TowardsZero, {{0, 0, 0, 8, 4}, {2, 4, 8, 4, 2}, {}}},              // Burkes
    {32, TowardsZero, {{0, 0, 0, 5, 3}, {2, 4, 5, 4, 2}, {0, 2, 3, 2, 0}}}, // Sierra
    {16, TowardsZero, {{0, 0, 0, 4, 3}, {1, 2, 3, 2, 1}, {}}},              // Sierra two-row
    {4, TowardsZero, {{0, 0, 0, 2, 0}, {0, 1, 1, 0, 0}, {}}},               // Sierra lite
};

// The roundings differ for negative errors: -5 with weight 7 of 16 is -35 / 16, which gives -3
// downwards and -2 towards zero.
int share (const Kernel& kernel, int error, int weight)
{
    const int value = error * weight;
    return kernel.rounding == Down ? int (std::floor (double (value) / kernel.divisor)) : value / kernel.divisor;
}

// Clips, because uint8_t would wrap: 250 + 10 would become 4.
uint8_t addTo (uint8_t value, int change)
{
    return uint8_t (juce::jlimit (0, 255, value + change));
}

void spread (const Kernel& kernel, ImageCls& picture, int x, int y, const int (&error)[3])
{
    for (int dy = 0; dy < 3; ++dy)
        for (int dx = -2; dx <= 2; ++dx)
        {
            // A share that falls outside the picture is lost; the other pixels don't get more for
            // it.
            const int weight = kernel.shares[dy][dx + 2];
            if (weight == 0 || ! picture.Contains (x + dx, y + dy))
                continue;
            RGB colour = picture.GetPixelRGB (x + dx, y + dy);
            for (size_t i = 0; i < 3; ++i)
                colour[i] = addTo (colour[i], share (kernel, error[i], weight));
            picture.SetPixel (x + dx, y + dy, colour);
        }
}
}

// Levels lie evenly from 0 to 255: 3 of them are 0, 128 and 255. A count below 2 leaves the
// palette empty and never divides by 0.
void ImgProcessDither::SetGrayLevels (int count)
{
    palette.clear();
    for (int i = 0; i < count && count > 1; ++i)
    {
        const auto level = uint8_t (std::lround (255.0 / (count - 1) * i));
        palette.push_back ({level, level, level});
    }
}

void ImgProcessDither::SetColourCube()
{
    palette.clear();
    // The index has three digits to base 6, red first: 100 is 2, 4, 4 and gives 102, 204, 204.
    for (int i = 0; i < 216; ++i)
        palette.push_back ({uint8_t (i / 36 * 51), uint8_t (i / 6 % 6 * 51), uint8_t (i % 6 * 51)});
}

RGB ImgProcessDither::GetNearest (const RGB& colour) const
{
    RGB nearest{};
    int least = std::numeric_limits<int>::max();
    for (const auto& candidate : palette)
    {
        int distance = 0;
        for (size_t i = 0; i < 3; ++i)
            distance += (colour[i] - candidate[i]) * (colour[i] - candidate[i]);
        if (distance < least)
        {
            least = distance;
            nearest = candidate;
        }
    }
    return nearest;
}

bool ImgProcessDither::Process (const ImageCls& source, ImageCls& destination)
{
    if (! source.IsValid() || source.GetWidth() != destination.GetWidth() || source.GetHeight() != destination.GetHeight())
        return false;
    const Kernel* kernel = kind > Generic ? &kernels[kind - FloydSteinberg] : nullptr;
    ImageCls spreading = kernel != nullptr ? source : ImageCls();
    const ImageCls& from = kernel != nullptr ? spreading : source;
    for (int y = 0; y < source.GetHeight(); ++y)
    {
        if (! progress.Report (double (y) / source.GetHeight()))
            return false;
        for (int x = 0; x < source.GetWidth(); ++x)
        {
            const RGB colour = from.GetPixelRGB (x, y), nearest = GetNearest (colour);
            destination.SetPixel (x, y, nearest);
            const int error[] = {colour[0] - nearest[0], colour[1] - nearest[1], colour[2] - nearest[2]};
            if (kernel != nullptr)
                spread (*kernel, spreading, x, y, error);
        }
    }
    return true;
}
}
