/*
 * Runs the despeckle, dither and quantize filters on tiny pictures whose results can be worked out
 * by hand, and on seeded noise or a ramp where a rule is checked instead. Pictures are built from
 * text or pixel by pixel, go through Process and are read back as packed pixels or single values.
 * Several tests pass one picture as both source and target, so the filters must work in place.
 * Settings have to be made before Process runs.
 */
#include "imaging/Filters.h"
#include "imaging/tests/Pictures.h"

#include <gtest/gtest.h>

using namespace ImgMath;

// Passes count from 1 up to, but not including, the level, and pass n takes areas of fewer than
// 2^n pixels: level 2 removes a single pixel and leaves a pair, level 1 does nothing. The
// tolerated colour distance is 256 / (n * tightness + 1), so tightness 2 allows 85 in pass 1, too
// little for black on white.
TEST (Filters, SpecksTakeTheNearestColourBesideThem)
{
    struct Case
    {
        const char* what;
        int level;
        double tightness;
        std::vector<std::string> before, after;
    };
    const Case cases[] = {
        {"a speck goes", 2, 0, {"....", ".#..", "...."}, {"....", "....", "...."}},
        {"the colours are too different", 2, 2, {"....", ".#..", "...."}, {"....", ".#..", "...."}},
        {"the first pass does nothing", 1, 0, {"....", ".#..", "...."}, {"....", ".#..", "...."}},
        {"an area of the smallest size stays", 2, 0, {"....", ".##.", "...."}, {"....", ".##.", "...."}},
        {"the nearer colour wins", 2, 0, {"rrrr", "r#..", "...."}, {"rrrr", "rr..", "...."}},
        {"one colour", 20, 0, {"##", "##"}, {"##", "##"}},
    };
    for (const auto& c : cases)
    {
        auto picture = fromText (c.before);
        ImgProcessDespeckle filter;
        filter.level = c.level;
        filter.tightness = c.tightness;
        EXPECT_TRUE (filter.Process (picture, picture));
        EXPECT_EQ (packPixels (picture), packPixels (fromText (c.after))) << c.what;
    }
}

// Area by area as the rule says it, on noise whose grey levels all have different distances
TEST (Filters, SpecksGoPassByPass)
{
    // The ten distances between these greys run from 10 to 150 without a repeat, so two different
    // neighbouring greys are never equally near and the expected result has no ties.
    constexpr int side = 80, level = 7, grays[] = {0, 10, 30, 70, 150};
    juce::Random random (1);
    for (const double tightness : {0.0, 0.3, 1.0, 2.0, 5.0})
    {
        std::vector<int> expected;
        ImageCls picture (side, side, 3);
        for (int i = 0; i < side * side; ++i)
        {
            // Copying the pixel to the left or above makes connected areas of many sizes. The
            // first row is drawn at random, which keeps i - before from falling below zero.
            const int before = random.nextInt (3) == 0 ? 1 : side;
            expected.push_back (i < side || random.nextInt (3) == 0 ? grays[random.nextInt (5)] : expected[size_t (i - before)]);
            picture.SetPixelGray (i % side, i / side, uint8_t (expected.back()));
        }
        ImgProcessDespeckle filter;
        filter.level = level;
        filter.tightness = tightness;
        EXPECT_TRUE (filter.Process (picture, picture));

        // Six passes, for areas below 2, 4, 8, 16, 32 and 64 pixels. Changes count at once, so an
        // area visited later in the same pass may absorb one that has just been recoloured.
        for (int pass = 1; pass < level; ++pass)
        {
            std::vector<bool> seen (expected.size()), inArea;
            for (int first = 0; first < side * side; ++first)
            {
                if (seen[size_t (first)])
                    continue;
                const int gray = expected[size_t (first)];
                // Farther from these greys than the largest limit of 256, so an area without
                // neighbours stays.
                int nearest = 1000;
                std::vector<int> area{first};
                inArea.assign (expected.size(), false);
                inArea[size_t (first)] = true;
                for (size_t k = 0; k < area.size(); ++k)
                    for (const auto& [dx, dy] : {std::pair (-1, 0), {1, 0}, {0, -1}, {0, 1}})
                    {
                        const int x = area[k] % side + dx, y = area[k] / side + dy, next = y * side + x;
                        // At the left or right edge, next would name a pixel of another row, so
                        // the bounds must be tested before it serves as an index.
                        if (x < 0 || y < 0 || x >= side || y >= side || inArea[size_t (next)])
                            continue;
                        const int other = expected[size_t (next)];
                        if (other == gray)
                            area.push_back (next);
                        else if (std::abs (other - gray) < std::abs (nearest - gray))
                            nearest = other;
                        inArea[size_t (next)] = other == gray;
                    }
                const bool goes =
                    int (area.size()) < 1 << pass && std::abs (nearest - gray) <= int (256 / (pass * tightness + 1));
                for (const int pixel : area)
                {
                    seen[size_t (pixel)] = true;
                    expected[size_t (pixel)] = goes ? nearest : gray;
                }
            }
        }
        for (int i = 0; i < side * side; ++i)
            ASSERT_EQ (picture.GetPixelRGB (i % side, i / side)[0], expected[size_t (i)]) << tightness << " " << i;
    }
}

// An area that winds through the whole picture
TEST (Filters, DespecklingNeedsNoDeepStack)
{
    // The loop overwrites the noise. Black rows are joined by one pixel at alternating ends, which
    // gives a single strip of 500 * 1000 + 500 = 500500 pixels; a fill that called itself for each
    // pixel would go that deep. Level 20 raises the size limit to 2^19 = 524288, above the strip's
    // size.
    auto picture = noise (1000, 1000);
    for (int y = 0; y < 1000; ++y)
        for (int x = 0; x < 1000; ++x)
            if (y % 2 == 0 || x == (y % 4 == 1 ? 999 : 0))
                picture.SetPixel (x, y, {});
            else
                picture.SetPixel (x, y, {255, 255, 255});
    ImgProcessDespeckle filter;
    filter.level = 20;
    EXPECT_TRUE (filter.Process (picture, picture));
}

TEST (Filters, DitheringKeepsTheBrightness)
{
    ImageCls ramp (256, 64, 3);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 256; ++x)
            ramp.SetPixel (x, y, {uint8_t (x), uint8_t (x), uint8_t (x)});
    // Starting from 0.0 makes the sums doubles; with int, the ratio below would be an integer
    // division.
    const auto getSum = [] (const ImageCls& image)
    { return std::accumulate (image.GetData(), image.GetData() + image.GetPixelCount() * 3, 0.0); };

    for (int kind = ImgProcessDither::Generic; kind <= ImgProcessDither::SierraLite; ++kind)
    {
        ImgProcessDither filter (kind);
        filter.SetGrayLevels (2);
        ImageCls result = ramp;
        EXPECT_TRUE (filter.Process (ramp, result));
        const auto pixels = packPixels (result);
        EXPECT_EQ (std::set<uint32_t> (pixels.begin(), pixels.end()), (std::set<uint32_t>{0, 0xffffff})) << kind;
        // This one passes on three quarters of the errors only.
        if (kind != ImgProcessDither::Atkinson)
            EXPECT_NEAR (getSum (result) / getSum (ramp), 1, 0.02) << kind;
    }
}

// The second values are chosen so that one step of rounding flips the result: 130 - 3 = 127 is
// nearer to black, while -2 would give 128 and white. Likewise 142 - 14 = 128 becomes white, while
// -15 would give black.
TEST (Filters, ErrorsAreSharedAsPublished)
{
    // The first pixel becomes white, and its error decides about the second one, which is near the middle.
    const std::tuple<int, uint8_t, uint8_t, int> cases[] = {
        {ImgProcessDither::FloydSteinberg, 250, 130, 0},      // -5 * 7 / 16 is -3, rounded down
        {ImgProcessDither::JarvisJudiceNinke, 155, 142, 255}, // -100 * 7 / 48 is -14, cut off
    };
    for (const auto& [kind, first, second, expected] : cases)
    {
        ImageCls picture (2, 1, 3);
        picture.SetPixel (0, 0, {first, first, first});
        picture.SetPixel (1, 0, {second, second, second});
        ImgProcessDither filter (kind);
        filter.SetGrayLevels (2);
        EXPECT_TRUE (filter.Process (picture, picture));
        EXPECT_EQ (picture.GetPixelGray (0, 0), 255) << kind;
        EXPECT_EQ (picture.GetPixelGray (1, 0), expected) << kind;
    }
}

// Counted colours enter the palette with the lowest bit of each channel set, so black comes back
// as 1, 1, 1 and white stays 255. The given background is kept exactly.
TEST (Filters, QuantizingKeepsTheBackground)
{
    for (const bool keep : {false, true})
    {
        auto picture = fromText ({"#.", ".#"});
        ImgProcessQuantize filter;
        filter.colors = 2;
        filter.useBackColor = keep;
        filter.backColor = {0, 0, 0};
        EXPECT_TRUE (filter.Process (picture, picture));
        const RGB black = keep ? RGB{0, 0, 0} : RGB{1, 1, 1};
        EXPECT_EQ (picture.GetPixelRGB (0, 0), black);
        EXPECT_EQ (picture.GetPixelRGB (1, 0), (RGB{255, 255, 255}));
    }
}

// Counts add up over several CountColours calls until BuildPalette uses them; without counts the
// palette is empty. Eight colours are allowed, but the pictures hold three, and no others are made
// up.
TEST (Filters, SeveralPicturesShareAPalette)
{
    ImgProcessQuantize counted;
    counted.colors = 8;
    counted.BuildPalette();
    EXPECT_TRUE (counted.palette.empty());
    for (const auto& picture : {fromText ({"#."}), fromText ({"rr"})})
        EXPECT_TRUE (counted.CountColours (picture));
    counted.BuildPalette();
    EXPECT_EQ (std::set<RGB> (counted.palette.begin(), counted.palette.end()),
               (std::set<RGB>{{1, 1, 1}, {255, 1, 1}, {255, 255, 255}}));

    ImgProcessDither limited (ImgProcessDither::Generic);
    limited.SetColourCube();
    EXPECT_EQ (limited.palette.size(), 216u);
    EXPECT_EQ (limited.GetNearest ({20, 130, 240}), (RGB{0, 153, 255}));
}

TEST (Filters, QuantizingFindsTheNearestColour)
{
    ImageCls picture (64, 64, 3);
    juce::Random random (1);
    for (int i = 0; i < picture.GetPixelCount() * 3; ++i)
        picture.GetData()[i] = uint8_t (random.nextInt (256));
    ImageCls result;
    ImgProcessQuantize filter;
    filter.colors = 1000; // more than there can be
    EXPECT_TRUE (filter.Process (picture, result));
    EXPECT_EQ (filter.palette.size(), 256u);

    const auto getDistance = [] (const RGB& a, const RGB& b)
    {
        const int r = (a[0] | 1) - b[0], g = (a[1] | 1) - b[1], blue = (a[2] | 1) - b[2];
        return 4 * r * r + 9 * g * g + blue * blue;
    };
    for (int i = 0; i < 64; ++i)
    {
        const RGB pixel = picture.GetPixelRGB (i, i);
        int least = std::numeric_limits<int>::max();
        for (const auto& colour : filter.palette)
            least = std::min (least, getDistance (pixel, colour));
        // Distances are compared instead of colours, since two palette entries may be equally
        // near.
        EXPECT_EQ (getDistance (pixel, result.GetPixelRGB (i, i)), least) << i;
    }
}
