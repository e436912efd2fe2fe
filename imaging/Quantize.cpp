/*
 * Reduces a picture to a palette of at most 256 colours made from its own. Process goes over the
 * picture twice: first CountColours fills the histogram, from which BuildPalette divides the
 * colour space into boxes and averages each; then Nearest finds the palette entry for each run of
 * equal pixels. Both passes use the coarse cells of cellOf, so colours that differ only in the
 * lowest bits are treated alike. The histogram must hold at least one pixel when the palette is
 * built, and the palette one colour when Nearest is asked.
 */
#include "imaging/Filters.h"

namespace ImgMath
{
namespace
{
// The colour space in cells of two values a channel
constexpr int cells = 128, cellCount = cells * cells * cells, blockSize = 16;
using Cell = std::array<int, 3>;

int indexOf (const Cell& cell)
{
    // Blue runs fastest, as in ForEachCell: cell (1, 2, 3) has the index (1 * 128 + 2) * 128 + 3 =
    // 16643.
    return (cell[0] * cells + cell[1]) * cells + cell[2];
}
Cell cellOf (const RGB& colour)
{
    return {colour[0] / 2, colour[1] / 2, colour[2] / 2};
}
int centre (int cell)
{
    // Cell 50 holds the values 100 and 101 and counts as 101; the last one, 127, counts as 255.
    return 2 * cell + 1;
}
int square (int value)
{
    return value * value;
}

struct Box
{
    Cell low{}, high{cells - 1, cells - 1, cells - 1};

    int GetRange (size_t channel) const { return high[channel] - low[channel]; }
    int GetSquaredDiagonal() const { return square (GetRange (0)) + square (GetRange (1)) + square (GetRange (2)); }

    template <typename Visit>
    void ForEachCell (Visit visit) const
    {
        for (int r = low[0]; r <= high[0]; ++r)
            for (int g = low[1]; g <= high[1]; ++g)
                for (int b = low[2]; b <= high[2]; ++b)
                    visit (Cell{r, g, b});
    }
};

using Histogram = Pixels<uint32_t>;

void shrink (Box& box, const Histogram& histogram)
{
    // Inside out to begin with, so that the first filled cell sets both corners.
    Box used{box.high, box.low};
    box.ForEachCell (
        [&] (const Cell& cell)
        {
            if (histogram[size_t (indexOf (cell))] == 0)
                return;
            for (size_t i = 0; i < 3; ++i)
            {
                used.low[i] = std::min (used.low[i], cell[i]);
                used.high[i] = std::max (used.high[i], cell[i]);
            }
        });
    box = used;
}

std::vector<Box>::iterator findLargest (std::vector<Box>& boxes)
{
    return std::max_element (boxes.begin(), boxes.end(),
                             [] (const Box& a, const Box& b) { return a.GetSquaredDiagonal() < b.GetSquaredDiagonal(); });
}

// Halves the largest box along its longest side, until there are enough.
std::vector<Box> divide (const Histogram& histogram, int count)
{
    std::vector<Box> boxes (1);
    shrink (boxes[0], histogram);
    while (int (boxes.size()) < count)
    {
        const auto largest = findLargest (boxes);
        // When the largest box is a single cell, all are, and the palette gets fewer colours than
        // asked for.
        if (largest->GetSquaredDiagonal() == 0)
            break;
        const int r = largest->GetRange (0), g = largest->GetRange (1), b = largest->GetRange (2);
        const size_t axis = g >= r && g >= b ? 1 : r >= b ? 0 : 2;
        // The middle of the range, not of the pixels: 10 to 21 becomes 10 to 15 and 16 to 21. A
        // shrunk box has filled cells at both ends, so neither half is empty.
        const int middle = (largest->low[axis] + largest->high[axis]) / 2;
        Box upper = *largest;
        upper.low[axis] = middle + 1;
        largest->high[axis] = middle;
        shrink (*largest, histogram);
        shrink (upper, histogram);
        // Comes last, as it can move the boxes in memory, and largest then points nowhere.
        boxes.push_back (upper);
    }
    return boxes;
}

RGB average (const Box& box, const Histogram& histogram)
{
    uint64_t total = 0, sums[3] = {};
    box.ForEachCell (
        [&] (const Cell& cell)
        {
            const uint64_t population = histogram[size_t (indexOf (cell))];
            total += population;
            for (size_t i = 0; i < 3; ++i)
                sums[i] += population * uint64_t (centre (cell[i]));
        });
    RGB colour{};
    // Rounded: one pixel at 101 and two at 105 give (311 + 1) / 3 = 104. The box needs a filled
    // cell, or the total would be 0.
    for (size_t i = 0; i < 3; ++i)
        colour[i] = uint8_t ((sums[i] + total / 2) / total);
    return colour;
}

// Which colour of the palette a cell gets. Found for a whole block of cells when the first of them is asked for.
class Nearest
{
public:
    explicit Nearest (const std::vector<RGB>& colours) : palette (colours), indexes (cellCount) {}

    const RGB& Get (const Cell& cell)
    {
        // A reference, so that it shows what FillBlock has written.
        auto& index = indexes[size_t (indexOf (cell))];
        if (index == 0)
            FillBlock (cell);
        return palette[index - 1u];
    }

private:
    // Applied before squaring, so the squares of red, green and blue count 4, 9 and 1 times.
    static constexpr int weights[] = {2, 3, 1};

    void FillBlock (const Cell& cell)
    {
        Box block;
        for (size_t i = 0; i < 3; ++i)
        {
            block.low[i] = cell[i] / blockSize * blockSize;
            block.high[i] = block.low[i] + blockSize - 1;
        }

        // A colour whose nearest point of the block is further than another's furthest can't win anywhere in it.
        std::vector<int> least, candidates;
        int limit = std::numeric_limits<int>::max();
        for (const auto& colour : palette)
        {
            int nearest = 0, furthest = 0;
            for (size_t i = 0; i < 3; ++i)
            {
                // In cells 48 to 63 the centres go from 97 to 127. A red value of 90 is 7 to 37
                // away, weighted 14 to 74, and adds 196 to nearest and 5476 to furthest; one of
                // 100 lies among the centres and adds 0 to nearest.
                const int low = centre (block.low[i]) - colour[i], high = centre (block.high[i]) - colour[i];
                nearest += low > 0 || high < 0 ? square (std::min (std::abs (low), std::abs (high)) * weights[i]) : 0;
                furthest += square (std::max (std::abs (low), std::abs (high)) * weights[i]);
            }
            least.push_back (nearest);
            limit = std::min (limit, furthest);
        }
        // At least the colour that set the limit stays, so every cell of the block gets an index.
        // On a tie the earlier entry wins.
        for (int i = 0; i < int (palette.size()); ++i)
            if (least[size_t (i)] <= limit)
                candidates.push_back (i);

        block.ForEachCell (
            [&] (const Cell& at)
            {
                int best = std::numeric_limits<int>::max();
                for (const int candidate : candidates)
                {
                    int distance = 0;
                    for (size_t i = 0; i < 3; ++i)
                        distance += square ((centre (at[i]) - palette[size_t (candidate)][i]) * weights[i]);
                    if (distance < best)
                    {
                        best = distance;
                        indexes[size_t (indexOf (at))] = uint16_t (candidate + 1);
                    }
                }
            });
    }

    const std::vector<RGB>& palette;
    // 16 bits, as entry 255 is kept as 256.
    Pixels<uint16_t> indexes; // 0: not known yet
};

// One half of the work, from `begin` on, by runs of pixels of one colour. False: stopped.
template <typename Visit>
bool forEachRun (const ImageCls& image, ProgressCls& progress, double begin, Visit visit)
{
    for (int y = 0; y < image.GetHeight(); ++y)
    {
        if (! progress.Report (begin + 0.5 * y / image.GetHeight()))
            return false;
        for (int x = 0, end; x < image.GetWidth(); x = end)
        {
            end = image.FindRunEnd (x, y);
            visit (x, y, end - x);
        }
    }
    return true;
}
}

void ImgProcessQuantize::ClearHistogram()
{
    // Gives the memory back, which clear() wouldn't.
    Histogram().swap (histogram);
}

bool ImgProcessQuantize::CountColours (const ImageCls& image)
{
    if (! image.IsValid())
        return true;
    // Keeps counts that are already there, so they add up over several calls until ClearHistogram.
    histogram.resize (cellCount);
    return forEachRun (image, progress, 0,
                       [&] (int x, int y, int count)
                       { histogram[size_t (indexOf (cellOf (image.GetPixelRGB (x, y))))] += uint32_t (count); });
}

void ImgProcessQuantize::BuildPalette()
{
    palette.clear();
    if (! histogram.empty())
        for (const auto& box : divide (histogram, juce::jlimit (1, 256, colors)))
            palette.push_back (average (box, histogram));
}

// Both may be the same picture. When stopped in the second pass, the destination is left with its
// upper rows done and the others as in the source.
bool ImgProcessQuantize::Process (const ImageCls& source, ImageCls& destination)
{
    if (! source.IsValid())
        return false;
    if (&source != &destination)
        destination = source;

    ClearHistogram();
    const bool counted = CountColours (source);
    if (counted)
        BuildPalette();
    // Frees 8 MB before Nearest takes 4 of its own, and does so when stopped too.
    ClearHistogram();
    if (! counted)
        return false;

    Nearest nearest (palette);
    const RGB backEntry = nearest.Get (cellOf (backColor));
    return forEachRun (source, progress, 0.5,
                       [&] (int x, int y, int count)
                       {
                           const RGB old = source.GetPixelRGB (x, y), &found = nearest.Get (cellOf (old));
                           // Whatever falls to the entry nearest to the back colour gets the back
                           // colour itself, not the average.
                           const RGB& colour = useBackColor && found == backEntry ? backColor : found;
                           // The destination starts as a copy, so only changes are written. In
                           // place, too, this touches no pixel of a run still to come.
                           if (colour != old)
                               destination.SetRun (x, y, count, colour);
                       });
}
}
