#include "geometry/Areas.h"

#include <gtest/gtest.h>
#include <juce_core/juce_core.h>

using namespace ClipperLib;
using namespace Kestrovan;

namespace
{
Path bar (double x, double y, double length, double width, double angle)
{
    const double c = std::cos (angle), s = std::sin (angle);
    Path corners;
    for (const auto& [along, aside] : {std::pair (0.0, 0.0), {length, 0.0}, {length, width}, {0.0, width}})
        corners.emplace_back (cInt (1e6 * (x + c * along - s * aside)), cInt (1e6 * (y + s * along + c * aside)));
    return corners;
}

Areas inOneCall (const Areas& shapes)
{
    Clipper clipper;
    for (const auto& shape : shapes)
        clipper.AddPaths (shape.paths, ptSubject, true);
    Paths outlines;
    clipper.Execute (ctUnion, outlines, pftNonZero, pftNonZero);
    return {outlines.begin(), outlines.end()};
}

double sizeOf (const Areas& outlines)
{
    double size = 0;
    for (const auto& outline : outlines)
        size += ClipperLib::Area (outline.paths[0]);
    return size;
}
}

// Many shapes are united in portions, and long outlines are cut for that. Nothing of it may be left in the result.
TEST (Areas, PortionsMakeTheSameOutlinesAsOneCall)
{
    juce::Random random (1);
    const auto upTo = [&] (double limit) { return limit * random.nextDouble(); };
    Areas rows, tangle;
    for (int i = 0; i < 3000; ++i)
    {
        rows.emplace_back (bar (i % 100, i / 100, 1.2, 0.4, 0.2));
        tangle.emplace_back (bar (upTo (200), upTo (200), upTo (20), 0.5, upTo (6.28)));
    }
    for (auto* shapes : {&rows, &tangle})
    {
        const Areas expected = inOneCall (*shapes);
        ASSERT_TRUE (unite (*shapes, [] (double) { return true; }));
        EXPECT_EQ (shapes->size(), expected.size());
        EXPECT_NEAR (sizeOf (*shapes) / sizeOf (expected), 1, 1e-6);
    }
}

TEST (Areas, AHoleBesideThePlaceWhereTwoMeetStays)
{
    const Areas frame = combine (ctDifference, fill (bar (0, 0, 10, 10, 0)), fill (bar (4, 2, 2, 2, 0)));
    const Areas others = {Kestrovan::Area (bar (5, 9, 2, 3, 0)), Kestrovan::Area (bar (20, 0, 1, 1, 0))};
    EXPECT_NEAR (sizeOf (combine (ctUnion, frame, others)) / 1e12, 100 - 4 + 2 * 2 + 1, 1e-3);
}
