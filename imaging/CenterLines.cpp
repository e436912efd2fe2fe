#include "imaging/EdgeDetection.h"

namespace ImgMath
{
namespace
{
// Counter-clockwise from north, as the picture is seen
enum Direction
{
    N,
    NW,
    W,
    SW,
    S,
    SE,
    E,
    NE
};
constexpr int columnSteps[] = {0, -1, -1, -1, 0, 1, 1, 1}, rowSteps[] = {-1, -1, 0, 1, 1, 1, 0, -1};

constexpr int opposite (int direction)
{
    return (direction + 4) % 8;
}
constexpr int bit (int direction)
{
    return 1 << direction;
}
// All directions but this one and its opposite: traces there belong to a line that crosses this one.
constexpr int across (int direction)
{
    return 0xff - bit (direction) - bit (opposite (direction));
}

// Surroundings are nine bits, row by row, set where a pixel has the colour of the one in the middle:
//
//     100  080  040
//     020  010  008
//     004  002  001
//
// The middle can go when its neighbours hang together without it, and it isn't the end of a line.
bool canGo (int surroundings)
{
    constexpr int ring[] = {0x080, 0x040, 0x008, 0x001, 0x002, 0x004, 0x020, 0x100}; // clockwise from the north
    const auto isSet = [&] (int i) { return (surroundings & ring[i % 8]) != 0; };
    int count = 0, groups = 0;
    for (int side = 0; side < 8; side += 2)
    {
        count += isSet (side) + isSet (side + 1);
        groups += ! isSet (side) && (isSet (side + 1) || isSet (side + 2));
    }
    return (surroundings & 0x010) != 0 && count >= 2 && groups <= 1;
}

std::array<bool, 512> makeRemovable()
{
    std::array<bool, 512> table{};
    for (int i = 0; i < 512; ++i)
        table[size_t (i)] = canGo (i);
    return table;
}
}

bool ImgProcessEdgeDetectionCenter::FindOutlines (const ImageCls& picture)
{
    pixels.resize (size_t (picture.GetPixelCount()));
    for (int y = 0; y < height; ++y)
        for (int x = 0, end; x < width; x = end)
        {
            end = picture.FindRunEnd (x, y);
            std::fill_n (pixels.begin() + ptrdiff_t (IndexOf ({x, y})), end - x, picture.GetNumber (IndexOf ({x, y})));
        }
    const bool done = Thin() && TraceLines();
    pixels = {};
    return done;
}

int ImgProcessEdgeDetectionCenter::GetSurroundings (Pixel p) const
{
    const uint32_t colour = ColourAt (p);
    if (p.x > 0 && p.x < width - 1 && p.y > 0 && p.y < height - 1)
    {
        const uint32_t* row = &pixels[IndexOf ({p.x - 1, p.y - 1})];
        const auto read = [&] (ptrdiff_t at)
        { return (row[at] == colour) << 2 | (row[at + 1] == colour) << 1 | (row[at + 2] == colour); };
        return read (0) << 6 | read (width) << 3 | read (2 * ptrdiff_t (width));
    }
    int code = 0;
    for (int y = p.y - 1; y <= p.y + 1; ++y)
        for (int x = p.x - 1; x <= p.x + 1; ++x)
            code = code << 1 | int (IsInside ({x, y}) && ColourAt ({x, y}) == colour);
    return code;
}

// Takes the pixels at the border of an area away, from the north, south, west and east in turn, until only lines are left.
bool ImgProcessEdgeDetectionCenter::Thin()
{
    static const auto removable = makeRemovable();
    constexpr int neighbours[] = {0x080, 0x002, 0x020, 0x008}, passes = 4;

    // Once a pixel has stood through all four passes, it stays until something beside it goes.
    Pixels<uint8_t> passesLeft (pixels.size());
    std::vector<Pixel> open, gone;
    for (Pixel p{0, 0}; p.y < height; ++p.y)
    {
        if (! progress.Report (0.5 * p.y / height))
            return false;
        for (p.x = 0; p.x < width; ++p.x)
            if (ColourAt (p) != background && GetSurroundings (p) != 0x1ff)
            {
                passesLeft[IndexOf (p)] = passes;
                open.push_back (p);
            }
    }

    for (int pass = 0; ! open.empty(); pass = (pass + 1) % passes)
    {
        gone.clear();
        size_t kept = 0;
        for (const Pixel p : open)
        {
            if (! progress.GoOn())
                return false;
            const int surroundings = GetSurroundings (p);
            if ((surroundings & neighbours[pass]) == 0 && removable[size_t (surroundings)] && ! IsKept (p, pass))
                gone.push_back (p);
            else if (--passesLeft[IndexOf (p)] > 0)
                open[kept++] = p;
        }
        open.resize (kept);

        for (const Pixel p : gone)
            pixels[IndexOf (p)] = background;
        for (const Pixel middle : gone)
            for (int direction = 0; direction < 8; ++direction)
            {
                const Pixel p{middle.x + columnSteps[direction], middle.y + rowSteps[direction]};
                if (! IsInside (p) || ColourAt (p) == background)
                    continue;
                auto& left = passesLeft[IndexOf (p)];
                if (left == 0)
                    open.push_back (p);
                left = passes;
            }
    }
    return true;
}

// Coloured pictures keep what touches their edge, but for the top.
bool ImgProcessEdgeDetectionCenter::IsKept (Pixel p, int pass) const
{
    return ! isGray &&
           ((pass == 1 && p.y == height - 1) || (pass == 2 && p.x == 0) || (pass == 3 && p.x == width - 1 && p.y != height - 1));
}

bool ImgProcessEdgeDetectionCenter::CanStep (int direction, Pixel p) const
{
    const Pixel next{p.x + columnSteps[direction], p.y + rowSteps[direction]};
    return IsInside (next) && ColourAt (next) == ColourAt (p) && (traced[IndexOf (p)] & bit (direction)) == 0;
}

// Where a line begins at this pixel, its direction; else -1.
int ImgProcessEdgeDetectionCenter::FindStart (Pixel p) const
{
    const auto countNeighbours = [&] (Pixel at) { return __builtin_popcount (unsigned (GetSurroundings (at))) - 1; };
    for (const int direction : {E, SE, S, SW})
    {
        if (! CanStep (direction, p))
            continue;
        const Pixel next{p.x + columnSteps[direction], p.y + rowSteps[direction]};
        const int count = countNeighbours (p), others = across (direction);
        if ((CanStep (direction, next) || count <= 2) && count <= 4 && countNeighbours (next) <= 4 &&
            ((traced[IndexOf (p)] & others) == 0 || (traced[IndexOf (next)] & others) == 0))
            return direction;
    }
    return -1;
}

// False: stopped.
bool ImgProcessEdgeDetectionCenter::Follow (Pixel start, int direction, OutlineCls& line)
{
    // Straight on, then by 90, 45 and 135 degrees, to the left first
    constexpr int turns[] = {0, 2, 6, 1, 7, 3, 5};
    const auto toPoint = [&] (Pixel p) { return PointCls{p.x, height - 1 - p.y}; };

    line.points.push_back (toPoint (start));
    int heading = direction;
    for (Pixel p = start;;)
    {
        if (! progress.GoOn())
            return false;
        const auto* turn =
            std::find_if (std::begin (turns), std::end (turns), [&] (int t) { return CanStep ((heading + t) % 8, p); });
        line.isOpen = turn == std::end (turns);
        if (line.isOpen)
            break;
        heading = (heading + *turn) % 8;
        const Pixel next{p.x + columnSteps[heading], p.y + rowSteps[heading]};
        const int others = across (heading);
        line.isOpen = (traced[IndexOf (p)] & others) != 0 && (traced[IndexOf (next)] & others) != 0;
        if (line.isOpen)
            break;

        if (p.x != start.x || p.y != start.y)
            traced[IndexOf (p)] |= uint8_t (bit (heading));
        traced[IndexOf (next)] |= uint8_t (bit (opposite (heading)));
        if (next.x == start.x && next.y == start.y)
            break;
        line.points.push_back (toPoint (next));
        p = next;
    }
    traced[IndexOf (start)] |= uint8_t (bit (direction));
    return true;
}

bool ImgProcessEdgeDetectionCenter::TraceLines()
{
    traced.assign (pixels.size(), 0);
    for (Pixel p{0, 0}; p.y < height; ++p.y)
    {
        if (! progress.Report (0.5 + 0.5 * p.y / height))
            return false;
        for (p.x = 0; p.x < width; ++p.x)
        {
            const int direction = ColourAt (p) != background ? FindStart (p) : -1;
            if (direction < 0)
                continue;
            OutlineCls line = BeginOutline (ColourAt (p));
            if (! Follow (p, direction, line))
                return false;

            // A line that was met in its middle goes on the other way, too.
            constexpr int otherWays[][3] = {{SE, E, S}, {E, SE, SW}, {SW, E, S}, {S, SW, SE}}; // after SW, S, SE, E
            for (const int other : otherWays[direction - SW])
                if (line.isOpen && CanStep (other, p))
                {
                    OutlineCls branch;
                    if (! Follow (p, other, branch))
                        return false;
                    line.points.insert (line.points.begin(), branch.points.rbegin(), branch.points.rend() - 1);
                    break;
                }
            if (line.points.size() >= 2)
                outlines.push_back (std::move (line));
        }
    }
    return true;
}
}
