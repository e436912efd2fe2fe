/*
 * Follows the way from a picture to curves: detection filters turn pixels into outlines,
 * splitOutlines cuts these at corners into curves, and fitCurves turns the curves into splines,
 * optionally with widths from a distance map. Small text pictures pin down point counts, while
 * drawn circles and squares are compared with their known radius or area. The helpers detect and
 * fit run the stages in this order and check that each succeeds. The last test stops the stages
 * early through their progress callback.
 */
#include "imaging/Curves.h"
#include "imaging/tests/Pictures.h"

#include <gtest/gtest.h>

using namespace ImgMath;

namespace
{
template <typename Detection>
std::vector<OutlineCls> detect (const ImageCls& picture, bool useBackColor = true)
{
    Detection filter;
    filter.useBackColor = useBackColor;
    ImageCls preview = picture;
    EXPECT_TRUE (filter.Process (picture, preview));
    return filter.outlines;
}
const auto centerLines = [] (const ImageCls& picture) { return detect<ImgProcessEdgeDetectionCenter> (picture); };
const auto borders = [] (const ImageCls& picture) { return detect<ImgProcessEdgeDetectionOutline> (picture); };

std::vector<SplineListCls> fit (const std::vector<OutlineCls>& outlines, const DistanceMapCls& widths = {})
{
    ProgressCls progress;
    std::vector<CurveListCls> curves;
    std::vector<SplineListCls> splines;
    EXPECT_TRUE (splitOutlines (outlines, curves, progress));
    EXPECT_TRUE (fitCurves (std::move (curves), widths, splines, progress));
    return splines;
}

// Positive counter-clockwise
double getArea (const SplineListCls& spline)
{
    // Shoelace formula over the closed path, which is why it starts from the end of the last
    // segment. Cubics are replaced by 20 chords. A line yields its end point 20 times, and the
    // repeats add nothing because both points are then equal.
    double area = 0;
    VECTOR before = spline.segments.back().p3;
    for (const auto& segment : spline.segments)
        for (int i = 1; i <= 20; ++i)
        {
            const VECTOR point = segment.kind == SplineSegmentStruct::Cubic ? segment.GetPoint (i / 20.0) : segment.p3;
            area += (before.X * point.Y - point.X * before.Y) / 2;
            before = point;
        }
    return area;
}
}

// Points are pixel positions, and neighbouring colours give separate lines. The ring of eight
// pixels shrinks to the four at its sides, since diagonal steps skip the corners. In the last case
// the topmost pixel is the middle of the stroke, and both halves must still end up in one line.
TEST (CenterLines, FollowWhatIsDrawn)
{
    struct Case
    {
        const char* what;
        std::vector<std::string> picture;
        std::vector<std::pair<int, bool>> lines; // number of points, and whether it is open
    };
    const Case cases[] = {
        {"nothing", {"....", "...."}, {}},
        {"a single pixel", {"...", ".#.", "..."}, {}},
        {"from edge to edge", {"....", "####"}, {{4, true}}},
        {"a ring", {".....", ".###.", ".#.#.", ".###.", "....."}, {{4, false}}},
        {"two colours", {"###rrr"}, {{3, true}, {3, true}}},
        {"met in its middle", {"..#..", ".#.#.", "#...#"}, {{5, true}}},
    };
    for (const auto& c : cases)
    {
        std::vector<std::pair<int, bool>> lines;
        for (const auto& line : centerLines (fromText (c.picture)))
            lines.emplace_back (int (line.points.size()), line.isOpen);
        EXPECT_EQ (lines, c.lines) << c.what;
    }
    const auto line = centerLines (fromText ({"....", ".###", "...."}));
    ASSERT_EQ (line.size(), 1u);
    EXPECT_EQ (line[0].points[0].x, 1);
    EXPECT_EQ (line[0].points[0].y, 1);
}

TEST (CenterLines, StayInTheMiddleOfThickStrokes)
{
    const auto picture = drawn (400, 300, [] (auto& g) { g.drawEllipse (60, 60, 180, 180, 12); });
    auto buffer = toBuffer (picture);
    // Drawing smooths the edges into many shades, and detection goes by colour, so the colours are
    // reduced first. The widths below must come from this same picture.
    ImgProcessQuantize filter;
    EXPECT_TRUE (filter.Process (buffer, buffer));
    const auto outlines = centerLines (buffer);
    ASSERT_EQ (outlines.size(), 1u);
    EXPECT_FALSE (outlines[0].isOpen);

    ProgressCls progress;
    DistanceMapCls widths;
    ASSERT_TRUE (widths.Build (buffer, progress));
    const auto splines = fit (outlines, widths);
    ASSERT_EQ (splines.size(), 1u);
    EXPECT_LT (splines[0].segments.size(), 20u);
    for (const auto& segment : splines[0].segments)
        for (int i = 0; i <= 10; ++i)
        {
            const VECTOR p = segment.GetPoint (i / 10.0);
            // The ellipse has its centre at 150 and a radius of 90. Pixel indices name pixel
            // centres, which moves the centre to 149.5. Z carries half the stroke width, 12 / 2 =
            // 6.
            EXPECT_NEAR (std::hypot (p.X - 149.5, p.Y - 149.5), 90, 3);
            EXPECT_NEAR (p.Z, 6, 2);
        }
}

// Borders run along the pixel corners, so a single pixel has 4 points and a ring of 3 by 3 has 12
// outside and 4 around its hole. A hole filled with another colour is reported as that area's own
// outline, not as a hole. Pixels that touch at a corner share one border of 4 + 4 points.
TEST (Borders, EnclosePixels)
{
    struct Case
    {
        const char* what;
        std::vector<std::string> picture;
        std::vector<std::pair<int, bool>> outlines; // number of points, and whether it is a hole
    };
    const Case cases[] = {
        {"nothing", {"....", "...."}, {}},
        {"a single pixel", {"...", ".#.", "..."}, {{4, false}}},
        {"a ring", {".....", ".###.", ".#.#.", ".###.", "....."}, {{12, false}, {4, true}}},
        {"a filled ring", {".....", ".###.", ".#r#.", ".###.", "....."}, {{12, false}, {4, false}}},
        {"two pixels that touch at a corner", {"....", ".#..", "..#.", "...."}, {{8, false}}},
        {"a bar from top to bottom", {".#.", ".#.", ".#."}, {{8, false}}},
        {"a bar at the left edge", {"#..", "#..", "#.."}, {{8, false}}},
        {"from the top edge", {".#.", "..."}, {{4, true}}},
    };
    for (const auto& c : cases)
    {
        std::vector<std::pair<int, bool>> outlines;
        for (const auto& outline : borders (fromText (c.picture)))
            outlines.emplace_back (int (outline.points.size()), outline.isHole);
        EXPECT_EQ (outlines, c.outlines) << c.what;
    }
    EXPECT_EQ (detect<ImgProcessEdgeDetectionOutline> (fromText ({"...", ".#.", "..."}), false).size(), 1u);
}

TEST (Outlines, CornersSideBySideMayCountAsOne)
{
    OutlineCls bar; // one pixel wide
    for (int y = 0; y <= 10; ++y)
        bar.points.push_back ({0, y});
    for (int y = 10; y >= 0; --y)
        bar.points.push_back ({1, y});
    for (const bool merge : {false, true})
    {
        ProgressCls progress;
        std::vector<CurveListCls> curves;
        ASSERT_TRUE (splitOutlines ({bar}, curves, progress, merge));
        // A closed outline has as many curves as corners. The bar has two corners one step apart
        // at both ends, and merging joins one of these pairs, leaving three.
        EXPECT_EQ (curves[0].curves.size(), merge ? 3u : 4u);
    }
}

TEST (Curves, GivePointsAboutAStepApart)
{
    SplineSegmentStruct segment;
    segment.p1 = {2, 0, 0};
    segment.p2 = {8, 0, 0};
    segment.p3 = {10, 0, 7};
    std::vector<VECTOR> points;
    segment.Sample (points, 1);
    EXPECT_EQ (points.size(), 2u); // a line
    segment.kind = SplineSegmentStruct::Cubic;
    // The control points span a length of 10, so step 1 gives 10 + 1 points and 1e-5 gives a
    // million and one. Step 0 must not lead to an endless loop, and a step longer than the curve
    // leaves just the end point.
    for (const auto& [step, count] : {std::pair{1.0, 11u}, {0.0, 4u}, {100.0, 1u}, {1e-5, 1000001u}})
    {
        points.clear();
        segment.Sample (points, step);
        ASSERT_EQ (points.size(), count) << step;
        EXPECT_EQ (points.back(), segment.p3);
        EXPECT_TRUE (count == 1 || (points[0].X == 0 && std::isnan (points[0].Z)));
    }
}

TEST (Borders, KeepCornersAndRoundings)
{
    const auto square = borders (toBuffer (drawn (40, 40, [] (auto& g) { g.fillRect (10, 10, 20, 20); })));
    ProgressCls progress;
    std::vector<CurveListCls> curves;
    ASSERT_TRUE (splitOutlines (square, curves, progress));
    ASSERT_EQ (curves[0].curves.size(), 4u);
    // A side of 20 pixels has 21 points because neighbouring curves both contain the corner
    // between them.
    for (const auto& curve : curves[0].curves)
        EXPECT_EQ (curve.points.size(), 21u);
    const auto sides = fit (square);
    ASSERT_EQ (sides[0].segments.size(), 4u);
    for (const auto& side : sides[0].segments)
        EXPECT_EQ (side.kind, SplineSegmentStruct::Line);
    EXPECT_NEAR (getArea (sides[0]), 400, 1e-6);

    auto disc = toBuffer (drawn (400, 400, [] (auto& g) { g.fillEllipse (100, 100, 200, 200); }));
    ImgProcessQuantize filter;
    EXPECT_TRUE (filter.Process (disc, disc));
    const auto splines = fit (borders (disc));
    ASSERT_EQ (splines.size(), 1u);
    EXPECT_LT (splines[0].segments.size(), 20u);
    // Besides the size this checks the direction, as a clockwise path would give a negative area.
    EXPECT_NEAR (getArea (splines[0]) / (M_PI * 100 * 100), 1, 0.01);
}

TEST (Curves, ALineWithAHookAtItsEndStays)
{
    OutlineCls line;
    line.isOpen = true;
    for (int x = 0; x < 30; ++x)
        line.points.push_back ({x, 0});
    for (int y = 1; y <= 6; ++y)
        line.points.push_back ({29, y});
    const auto splines = fit ({line});
    ASSERT_EQ (splines.size(), 1u);
    // The short piece of six steps must not be dropped or smoothed away, so the spline has to end
    // at the hook's tip.
    EXPECT_EQ (splines[0].segments.back().p3.Y, 6);
}

TEST (Outlines, EveryStepStops)
{
    const auto picture = noise (300, 300);
    // The callback says stop at its tenth call. The step must then return false without calling
    // again, hence exactly 10, which also means that it has to report at least ten times on this
    // picture.
    const auto stopsSoon = [] (const char* what, const auto& run)
    {
        int calls = 0;
        ProgressCls progress;
        progress.callback = [&] (double fraction)
        {
            EXPECT_GE (fraction, 0) << what;
            EXPECT_LT (fraction, 1) << what;
            return ++calls < 10;
        };
        EXPECT_FALSE (run (progress)) << what;
        EXPECT_EQ (calls, 10) << what;
    };
    const auto filterStops = [&] (const char* what, ImgProcessCls&& filter)
    {
        stopsSoon (what,
                   [&] (ProgressCls& progress)
                   {
                       filter.progress = progress;
                       ImageCls result = picture;
                       return filter.Process (picture, result);
                   });
    };
    ImgProcessDespeckle despeckle;
    // Level 8 gives seven passes; at level 1 there would be none to stop.
    despeckle.level = 8;
    filterStops ("negative", ImgProcessNegative());
    filterStops ("grey", ImgProcessGray());
    filterStops ("dither", ImgProcessDither (ImgProcessDither::Stucki));
    filterStops ("quantize", ImgProcessQuantize());
    filterStops ("despeckle", std::move (despeckle));
    filterStops ("centre lines", ImgProcessEdgeDetectionCenter());
    filterStops ("borders", ImgProcessEdgeDetectionOutline());

    const auto outlines = borders (picture);
    std::vector<CurveListCls> curves;
    std::vector<SplineListCls> splines;
    DistanceMapCls widths;
    stopsSoon ("widths", [&] (ProgressCls& progress) { return widths.Build (picture, progress); });
    stopsSoon ("split", [&] (ProgressCls& progress) { return splitOutlines (outlines, curves, progress); });
    // Works on what the stopped split left in curves, so it has to come after it.
    stopsSoon ("fit", [&] (ProgressCls& progress) { return fitCurves (curves, {}, splines, progress); });
}
