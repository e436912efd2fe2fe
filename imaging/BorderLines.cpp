#include "imaging/EdgeDetection.h"

// A border is walked side by side, with the area on the left hand:
//
//     north side, to the west
//     +---+
//     | P |  east side, to the north
//     +---+
//     south side, to the east
//
// The next side belongs to the pixel ahead, to the one diagonally ahead beyond the border, or to P itself.
namespace ImgMath
{
namespace
{
struct Step
{
    int x, y;
};
constexpr Step steps[] = {{0, -1}, {-1, 0}, {0, 1}, {1, 0}}; // along the four sides

constexpr Step ahead (int side)
{
    return steps[side % 4];
}
constexpr Step beyond (int side)
{
    return steps[(side + 3) % 4];
}
}

// The next side on the border. False: it ends here.
bool ImgProcessEdgeDetectionOutline::FindNext (Side& s, Mode mode) const
{
    const auto [p, side] = s;
    const Step on = ahead (side), out = beyond (side);
    const Pixel next{p.x + on.x, p.y + on.y}, across{p.x + out.x, p.y + out.y}, diagonal{next.x + out.x, next.y + out.y};
    const uint32_t colour = ColourAt (p);
    const bool nextBelongs = IsInside (next) && ColourAt (next) == colour;
    const bool diagonalBelongs = IsInside (diagonal) && ColourAt (diagonal) == colour;

    const Side straight{next, side}, corner{diagonal, (side + 3) % 4}, turn{p, (side + 1) % 4};
    const bool canGoStraight = nextBelongs && ! diagonalBelongs && ! IsTraced (straight);
    const bool canTurn = ! nextBelongs && ! IsTraced (turn);
    bool canCross = diagonalBelongs && ! IsTraced (corner);
    // A corner where two areas meet crosswise belongs to the one that came first.
    if (canCross && mode == Outer)
        canCross = ! (IsTraced ({next, (side + 3) % 4}) && IsTraced ({across, (side + 2) % 4})) &&
                   ! (IsTraced ({next, side}) && IsTraced ({across, (side + 1) % 4}));

    if (mode == Hole && canTurn)
        s = turn;
    else if (canGoStraight)
        s = straight;
    else if (canCross)
        s = corner;
    else if (canTurn)
        s = turn;
    else
        return false;
    return true;
}

bool ImgProcessEdgeDetectionOutline::Trace (Side from, Mode mode)
{
    border.clear();
    Side s = from;
    do
    {
        if (! progress.GoOn())
            return false;
        const bool east = s.side == 0 || s.side == 3, south = s.side >= 2;
        border.push_back ({s.pixel.x + east, height - s.pixel.y - south});
        traced[IndexOf (s.pixel)] |= uint8_t (1 << s.side);
    } while (FindNext (s, mode));
    return true;
}

bool ImgProcessEdgeDetectionOutline::AddOutline (Side from, Mode mode)
{
    if (! Trace (from, mode))
        return false;
    outlines.push_back (BeginOutline (ColourAt (from.pixel)));
    outlines.back().isHole = mode == Hole;
    outlines.back().points = border;
    return true;
}

bool ImgProcessEdgeDetectionOutline::FindOutlines (const ImageCls& picture)
{
    constexpr int north = 1, south = 3;
    image = &picture;
    traced.assign (size_t (picture.GetPixelCount()), 0);
    for (int y = 1; y < height; ++y)
    {
        if (! progress.Report (double (y) / height))
            return false;
        for (int x = 1; (x = picture.FindChange (x, y)) < width; ++x)
        {
            const Pixel p{x, y}, above{x, y - 1};
            if (! IsBackground (p) && ! IsTraced ({p, north}) && ! AddOutline ({p, north}, Outer))
                return false;
            if (IsBackground (above) || IsTraced ({above, south}))
                continue;
            // An area inside has its own outline; the one around it needs none there.
            if (! (IsBackground (p) ? AddOutline ({above, south}, Hole) : Trace ({above, south}, Hole)))
                return false;
        }
    }
    if (! useBackColor)
        return true;

    // What reaches from edge to edge of the picture has no border that begins inside.
    const auto addAtEdge = [&] (Pixel p)
    {
        const bool begins = p.y == 0 || ColourAt (p) != ColourAt ({p.x, p.y - 1});
        return IsBackground (p) || ! begins || IsTraced ({p, north}) || AddOutline ({p, north}, Outer);
    };
    for (int x = 0; x < width; ++x)
        if (! addAtEdge ({x, 0}))
            return false;
    for (int y = 1; y < height; ++y)
        if (! addAtEdge ({0, y}))
            return false;
    return true;
}
}
