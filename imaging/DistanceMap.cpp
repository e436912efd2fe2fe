/*
 * Sums up, for each pixel, the darkness on the cheapest way from it to light ground or past the
 * edge, and tells how large that sum gets near a point. Build() has to fill the size and the
 * distances before GetLargestAround() reads them. A Build() that is stopped returns false and
 * leaves the distances half done.
 */
#include "imaging/Curves.h"

namespace ImgMath
{
// Two passes over the picture: each pixel takes the least of what its neighbours have, and one step more. Steps in light
// pixels are short.
bool DistanceMapCls::Build (const ImageCls& image, ProgressCls& progress)
{
    constexpr double diagonal = 1.4142135623730951;
    width = image.GetWidth();
    height = image.GetHeight();
    distances.assign (size_t (image.GetPixelCount()), 0);

    const auto at = [&] (int x, int y) -> double& { return distances[size_t (y) * size_t (width) + size_t (x)]; };
    const auto getStep = [&] (int x, int y)
    {
        // Squaring keeps dark greys near the full cost: gray 51 is light 0.2 and costs 0.96, while
        // 255 costs 0.
        const double light = roundedGray (image.GetPixelRGB (x, y)) / 255.0;
        return 1 - light * light;
    };
    for (int y = 0; y < height; ++y)
    {
        if (! progress.Report (0.2 * y / height))
            return false;
        for (int x = 0; x < width; ++x)
        {
            const double step = getStep (x, y);
            const bool edge = x == 0 || y == 0 || x == width - 1 || y == height - 1;
            // Beyond the edge counts as light, one step away. No way can be shorter than that, so
            // the passes may skip edge pixels. 1e10 means not reached yet.
            at (x, y) = step <= 0 ? 0 : edge ? step : 1e10;
        }
    }

    // `back` leads to the pixels that this pass has been at.
    const auto shorten = [&] (int x, int y, int back)
    {
        double& distance = at (x, y);
        if (distance == 0)
            return;
        const double step = getStep (x, y);
        distance =
            std::min ({distance, step * diagonal + at (x + back, y + back), step + at (x, y + back), step + at (x + back, y)});
        // Only this neighbour can lie outside: at the right edge in the first pass, at the left
        // one in the second.
        if (x - back >= 0 && x - back < width)
            distance = std::min (distance, step * diagonal + at (x - back, y + back));
    };
    for (int y = 1; y < height; ++y)
    {
        if (! progress.Report (0.2 + 0.4 * y / height))
            return false;
        for (int x = 1; x < width; ++x)
            shorten (x, y, -1);
    }
    for (int y = height - 2; y >= 0; --y)
    {
        if (! progress.Report (1 - 0.4 * (y + 1) / height))
            return false;
        for (int x = width - 2; x >= 0; --x)
            shorten (x, y, 1);
    }
    return true;
}

double DistanceMapCls::GetLargestAround (const VECTOR& point) const
{
    // Y counts upwards, rows downwards: of 10 rows, Y 3.7 is row 6, and rows 5 to 7 are searched.
    const int x = int (point.X), y = height - int (point.Y) - 1;
    double largest = 0;
    for (int row = std::max (y - 1, 0); row <= std::min (y + 1, height - 1); ++row)
        for (int column = std::max (x - 1, 0); column <= std::min (x + 1, width - 1); ++column)
            largest = std::max (largest, distances[size_t (row) * size_t (width) + size_t (column)]);
    return largest;
}
}
