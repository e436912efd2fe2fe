/*
 * Runs the search that derived classes supply as FindOutlines() and draws the points found on
 * white. Process() first sets the size, isGray and background for the search. If that is stopped,
 * the whole list is emptied, with the outlines of earlier runs.
 */
#include "imaging/EdgeDetection.h"

namespace ImgMath
{
bool ImgProcessEdgeDetection::Process (const ImageCls& source, ImageCls& destination)
{
    if (! source.IsValid())
        return false;
    width = source.GetWidth();
    height = source.GetHeight();
    isGray = source.GetChannels() == 1;
    const RGB back = useBackColor ? backColor : RGB{255, 255, 255};
    // Red is in the lowest byte, as BeginOutline() unpacks it.
    background = isGray ? roundedGray (back) : uint32_t (back[0] | back[1] << 8 | back[2] << 16);

    if (! FindOutlines (source))
    {
        outlines.clear();
        return false;
    }

    // Neighbours get different colours.
    constexpr RGB colours[] = {{0, 0, 200}, {0, 200, 0}, {200, 0, 0}, {0, 200, 200}, {200, 200, 0}, {200, 0, 200}};
    destination.Fill (255);
    // Turns Y round: with 10 rows and a lowest Y of 1, Y 4 goes to row 6.
    for (size_t i = 0; i < outlines.size(); ++i)
        for (const auto& point : outlines[i].points)
            destination.SetPixelRGB (point.x, height - 1 + GetLowestY() - point.y, colours[i % std::size (colours)]);
    return true;
}

OutlineCls ImgProcessEdgeDetection::BeginOutline (uint32_t colour) const
{
    const auto first = uint8_t (colour);
    OutlineCls outline;
    outline.color = isGray ? RGB{first, first, first} : RGB{first, uint8_t (colour >> 8), uint8_t (colour >> 16)};
    return outline;
}
}
