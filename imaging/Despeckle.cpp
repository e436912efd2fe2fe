#include "imaging/Filters.h"

namespace ImgMath
{
namespace
{
// Several passes over the small areas of a picture. An area are pixels of one colour that touch at their sides; one that is large
// enough for all passes is never looked at again.
class Specks
{
public:
    Specks (ImageCls& work, int largeEnough, ProgressCls& passProgress)
        : picture (work), width (work.GetWidth()), height (work.GetHeight()), enough (largeEnough), progress (passProgress),
          marks (size_t (work.GetPixelCount()))
    {
    }

    // False: stopped.
    bool Find (double share)
    {
        pass = 1;
        for (int y = 0; y < height; ++y)
        {
            if (! progress.Report (share * y / height))
                return false;
            for (int x = 0; (x = FindBegin (x, y)) < width; ++x)
            {
                if (! Walk (x, y))
                    return false;
                if (size < enough)
                    specks.push_back ({x, y, size, least, changes});
            }
        }
        return true;
    }

    // Changes areas below the smallest size, when a neighbour's colour is near enough. False: stopped.
    bool Run (int smallest, int furthest, double begin, double share)
    {
        ++pass;
        size_t next = 0, kept = 0;
        for (int y = 0; y < height; ++y)
        {
            if (! progress.Report (begin + share * y / height))
                return false;
            for (; next < specks.size() && specks[next].y == y; ++next)
            {
                Speck speck = specks[next];
                if (marks[Index (speck.x, y)] == pass)
                    continue; // one with another speck by now
                const auto goes = [&] { return speck.size < smallest && std::sqrt (speck.least / 3.0) <= furthest; };
                if (speck.changes != changes || goes())
                {
                    if (! Walk (speck.x, y))
                        return false;
                    if (size >= enough)
                        continue;
                    speck = {speck.x, y, size, least, changes};
                    if (goes())
                        Recolour (picture.GetPixelRGB (nearest.x, nearest.y));
                }
                specks[kept++] = speck;
            }
        }
        specks.resize (kept);
        return true;
    }

private:
    enum Mark : uint8_t
    {
        Unseen, // next come the numbers of the passes
        Walked = 254,
        Large
    };
    struct Pixel
    {
        int x, y;
    };
    struct Speck
    {
        int x, y;         // its first pixel, in the order of the rows
        int size, least;  // least: how far off the most similar colour beside it is, squared
        uint32_t changes; // that had been made when this was found
    };
    struct Row
    {
        int left, right, y, next; // next: which of the pixels above and below it is looked at next
    };

    size_t Index (int x, int y) const { return size_t (y) * size_t (width) + size_t (x); }
    uint32_t ColourAt (int x, int y) const { return picture.GetNumber (Index (x, y)); }

    // The next pixel of a row where an area may begin: beside and below other colours. The width when there is none.
    int FindBegin (int x, int y) const
    {
        const auto isBegin = [&] { return marks[Index (x, y)] == Unseen && (x == 0 || ColourAt (x - 1, y) != ColourAt (x, y)); };
        while ((x = y == 0 ? x : picture.FindChange (x, y)) < width && ! isBegin())
            ++x;
        return x;
    }

    // Measures an area and finds the most similar colour beside it, unless it is large. It goes from row to row: above and below
    // each pixel, from left to right, and always as deep as it goes. This order decides between colours that are equally near.
    // False: stopped.
    bool Walk (int x, int y)
    {
        colour = ColourAt (x, y);
        least = std::numeric_limits<int>::max();
        size = 0;
        rows.clear();
        open.clear();
        for (Look (x, y); ! open.empty() && size < enough;)
        {
            if (! progress.GoOn())
                return false;
            Row& top = rows[open.back()];
            if (top.next > 2 * (top.right - top.left) + 1)
            {
                open.pop_back();
                continue;
            }
            const int column = top.left + top.next / 2, line = top.y + (top.next % 2 == 0 ? -1 : 1);
            ++top.next;
            if (line >= 0 && line < height)
                Look (column, line);
        }
        for (const Row& row : rows)
            Fill (row, size < enough ? pass : uint8_t (Large));
        return true;
    }

    void Look (int x, int y)
    {
        const auto belongs = [&] (int column) { return ColourAt (column, y) == colour; };
        const auto isLarge = [&] (int column) { return marks[Index (column, y)] == Large; };
        if (marks[Index (x, y)] == Walked)
            return;
        if (! belongs (x))
        {
            Offer (x, y);
            return;
        }
        Row row{x, x, y, 0};
        while (row.left > 0 && belongs (row.left - 1) && ! isLarge (row.left))
            --row.left;
        while (row.right < width - 1 && belongs (row.right + 1) && ! isLarge (row.right))
            ++row.right;
        size = isLarge (row.left) || isLarge (row.right) ? enough : size + row.right - row.left + 1;
        Fill (row, Walked);
        open.push_back (rows.size());
        rows.push_back (row);
        if (row.left > 0)
            Offer (row.left - 1, y);
        if (row.right < width - 1)
            Offer (row.right + 1, y);
    }

    void Offer (int x, int y)
    {
        const uint32_t candidate = ColourAt (x, y);
        int distance = 0;
        for (int shift = 0; shift < 24; shift += 8)
        {
            const int difference = int (candidate >> shift & 255) - int (colour >> shift & 255);
            distance += difference * difference;
        }
        if (distance < least)
        {
            least = distance;
            nearest = {x, y};
        }
    }

    void Recolour (const RGB& other)
    {
        ++changes;
        for (const Row& row : rows)
            picture.SetRun (row.left, row.y, row.right - row.left + 1, other);
    }

    void Fill (const Row& row, uint8_t mark)
    {
        std::fill_n (marks.begin() + ptrdiff_t (Index (row.left, row.y)), row.right - row.left + 1, mark);
    }

    ImageCls& picture;
    const int width, height, enough;
    ProgressCls& progress;
    Pixels<uint8_t> marks;
    uint8_t pass = 0;
    std::vector<Speck> specks; // in the same order
    uint32_t changes = 0;

    // Of the last walk
    uint32_t colour = 0;
    int size = 0, least = 0;
    Pixel nearest{}; // of the most similar colour
    std::vector<Row> rows;
    std::vector<size_t> open; // rows whose neighbours are being looked at, the innermost last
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
    if (level <= 1)
        return true;

    Specks specks (destination, 1 << (level - 1), progress);
    if (! specks.Find (1.0 / level))
        return false;
    for (int pass = 1; pass < level; ++pass)
        if (! specks.Run (1 << pass, int (256 / (pass * tightness + 1)), double (pass) / level, 1.0 / level))
            return false;
    return true;
}
}
