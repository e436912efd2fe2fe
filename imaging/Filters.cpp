/*
 * Turns a picture into its negative or into greys, and asks before each row whether to go on. The
 * negative inverts raw bytes, so it needs equal channel counts too; the greys go through RGB
 * pixels and don't. A stop leaves the rows done so far in the destination.
 */
#include "imaging/Filters.h"

namespace ImgMath
{
bool ImgProcessNegative::Process (const ImageCls& source, ImageCls& destination)
{
    if (! source.IsValid() || source.GetWidth() != destination.GetWidth() || source.GetHeight() != destination.GetHeight() ||
        source.GetChannels() != destination.GetChannels())
        return false;
    // Rows follow each other without padding; 64 bits keep the offsets of large pictures from
    // overflowing.
    const int64_t rowSize = int64_t (source.GetWidth()) * source.GetChannels();
    for (int y = 0; y < source.GetHeight(); ++y)
    {
        if (! progress.Report (double (y) / source.GetHeight()))
            return false;
        const uint8_t* row = source.GetData() + y * rowSize;
        std::transform (row, row + rowSize, destination.GetData() + y * rowSize, [] (uint8_t v) { return uint8_t (255 - v); });
    }
    return true;
}

bool ImgProcessGray::Process (const ImageCls& source, ImageCls& destination)
{
    if (! source.IsValid() || source.GetWidth() != destination.GetWidth() || source.GetHeight() != destination.GetHeight())
        return false;
    for (int y = 0; y < source.GetHeight(); ++y)
    {
        if (! progress.Report (double (y) / source.GetHeight()))
            return false;
        for (int x = 0; x < source.GetWidth(); ++x)
        {
            const uint8_t gray = roundedGray (source.GetPixelRGB (x, y));
            destination.SetPixelRGB (x, y, {gray, gray, gray});
        }
    }
    return true;
}
}
