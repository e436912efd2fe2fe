#include "imaging/Filters.h"

namespace ImgMath
{
namespace
{
enum Mark : uint8_t
{
    Unseen,
    Counted,
    Searched,
    Finished, // in this pass
    Large     // for good
};

enum class Enter
{
    No,
    Yes,
    Stop
};

// Several passes over a picture. An area are pixels of one colour that touch at their sides; one that is large enough for all
// passes is looked at once.
class Passes
{
public:
    Passes (std::vector<uint32_t>& picture, int pictureWidth, int largeEnough, ProgressCls& passProgress)
        : pixels (picture), width (pictureWidth), height (int (picture.size() / size_t (pictureWidth))), enough (largeEnough),
          progress (passProgress), marks (makePixels<uint8_t> (picture.size()))
    {
    }

    // Changes areas below the smallest size, when a neighbour's colour is near enough. False: stopped.
    bool Run (int smallest, int furthest, double begin, double share)
    {
        for (uint8_t *mark = marks.data(), *end = mark + marks.size(); (mark = Find (Finished, mark, end)) != nullptr;)
            *mark = Unseen;
        for (int y = 0; y < height; ++y)
        {
            if (! progress.Report (begin + share * y / height))
                return false;
            uint8_t* const row = marks.data() + Index (0, y);
            for (uint8_t* next = row; (next = Find (Unseen, next, row + width)) != nullptr;)
                if (! Settle (int (next - row), y, smallest, furthest))
                    return false;
        }
        return true;
    }

private:
    struct Row
    {
        int left, right, y, next; // next: which of the pixels above and below it is looked at next
    };

    // Far faster than a look at each, when most are large
    static uint8_t* Find (Mark mark, uint8_t* from, uint8_t* end)
    {
        return static_cast<uint8_t*> (std::memchr (from, mark, size_t (end - from)));
    }

    size_t Index (int x, int y) const { return size_t (y) * size_t (width) + size_t (x); }

    template <typename Belongs>
    Row FindRow (int x, int y, Belongs belongs) const
    {
        int left = x, right = x;
        while (left > 0 && belongs (Index (left - 1, y)))
            --left;
        while (right < width - 1 && belongs (Index (right + 1, y)))
            ++right;
        return {left, right, y, 0};
    }

    // From row to row of an area: above and below each pixel, from left to right, and always as deep as it goes. This order
    // decides between colours that are equally near. False: stopped.
    template <typename Visit>
    bool Walk (int x, int y, Visit visit)
    {
        Row row{};
        rows.clear();
        if (visit (x, y, row) == Enter::Yes)
            rows.push_back (row);
        while (! rows.empty())
        {
            if (! progress.GoOn())
                return false;
            Row& top = rows.back();
            if (top.next > 2 * (top.right - top.left) + 1)
            {
                rows.pop_back();
                continue;
            }
            const int column = top.left + top.next / 2, line = top.y + (top.next % 2 == 0 ? -1 : 1);
            ++top.next;
            if (line < 0 || line >= height)
                continue;
            const auto enter = visit (column, line, row);
            if (enter == Enter::Stop)
                break;
            if (enter == Enter::Yes)
                rows.push_back (row);
        }
        return true;
    }

    // Enters the rows that belong to an area, and marks them.
    template <typename Belongs>
    Enter Take (int x, int y, Row& row, Mark mark, Belongs belongs)
    {
        if (! belongs (Index (x, y)))
            return Enter::No;
        row = FindRow (x, y, belongs);
        std::fill_n (marks.begin() + ptrdiff_t (Index (row.left, y)), row.right - row.left + 1, mark);
        return Enter::Yes;
    }

    bool Settle (int x, int y, int smallest, int furthest)
    {
        const uint32_t colour = pixels[Index (x, y)];
        int count = 0;
        const auto isLarge = [&] (int column, int line)
        {
            const size_t i = Index (column, line);
            return marks[i] == Large && pixels[i] == colour;
        };
        const auto countRow = [&] (int column, int line, Row& row)
        {
            if (marks[Index (column, line)] == Counted || pixels[Index (column, line)] != colour)
                return Enter::No;
            if (isLarge (column, line))
            {
                count = enough;
                return Enter::Stop;
            }
            row = FindRow (column, line, [&] (size_t i) { return pixels[i] == colour && marks[i] != Large; });
            std::fill_n (marks.begin() + ptrdiff_t (Index (row.left, line)), row.right - row.left + 1, Counted);
            const bool goesOn =
                (row.left > 0 && isLarge (row.left - 1, line)) || (row.right < width - 1 && isLarge (row.right + 1, line));
            count = goesOn ? enough : count + row.right - row.left + 1;
            return count < enough ? Enter::Yes : Enter::Stop;
        };
        if (! Walk (x, y, countRow))
            return false;
        if (count < smallest)
            return Merge (x, y, colour, furthest);

        const Mark mark = count < enough ? Finished : Large;
        const auto unfinished = [&] (size_t i) { return marks[i] != mark && marks[i] != Large && pixels[i] == colour; };
        return Walk (x, y, [&] (int column, int line, Row& row) { return Take (column, line, row, mark, unfinished); });
    }

    bool Merge (int x, int y, uint32_t colour, int furthest)
    {
        uint32_t nearest = colour;
        int least = std::numeric_limits<int>::max();
        const auto offer = [&] (int column, int line)
        {
            const uint32_t candidate = pixels[Index (column, line)];
            int distance = 0;
            for (int shift = 0; shift < 24; shift += 8)
            {
                const int difference = int (candidate >> shift & 255) - int (colour >> shift & 255);
                distance += difference * difference;
            }
            if (distance < least)
            {
                least = distance;
                nearest = candidate;
            }
        };
        const auto search = [&] (int column, int line, Row& row)
        {
            if (marks[Index (column, line)] == Searched)
                return Enter::No;
            if (pixels[Index (column, line)] != colour)
            {
                offer (column, line);
                return Enter::No;
            }
            Take (column, line, row, Searched, [&] (size_t i) { return pixels[i] == colour; });
            if (row.left > 0)
                offer (row.left - 1, line);
            if (row.right < width - 1)
                offer (row.right + 1, line);
            return Enter::Yes;
        };
        if (! Walk (x, y, search))
            return false;

        const uint32_t fill = std::sqrt (least / 3.0) <= furthest ? nearest : colour;
        const auto searched = [&] (size_t i) { return marks[i] == Searched; };
        return Walk (x, y,
                     [&] (int column, int line, Row& row)
                     {
                         const auto enter = Take (column, line, row, Finished, searched);
                         if (enter == Enter::Yes)
                             std::fill_n (pixels.begin() + ptrdiff_t (Index (row.left, line)), row.right - row.left + 1, fill);
                         return enter;
                     });
    }

    std::vector<uint32_t>& pixels;
    const int width, height, enough;
    ProgressCls& progress;
    std::vector<uint8_t> marks;
    std::vector<Row> rows; // of the walk, the innermost last
};
}

bool ImgProcessDespeckle::Process (const ImageCls& source, ImageCls& destination)
{
    if (! source.IsValid())
        return false;
    if (&source != &destination)
        destination = source;
    level = juce::jmin (level, 20);
    tightness = juce::jlimit (0.0, 8.0, tightness);

    auto pixels = packPixels (source);
    Passes passes (pixels, source.GetWidth(), 1 << std::max (0, level - 1), progress);
    for (int pass = 1; pass < level; ++pass)
        if (! passes.Run (1 << pass, int (256 / (pass * tightness + 1)), double (pass) / level, 1.0 / level))
            return false;
    unpackPixels (pixels, destination);
    return true;
}
}
