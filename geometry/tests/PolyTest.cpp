#include "geometry/PolyList.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

using namespace Kestrovan;

namespace
{
struct Point
{
    double x, y, z = 0.0;
};

Poly* lines (std::initializer_list<Point> points)
{
    auto* poly = new Poly;
    for (const auto& p : points)
        poly->AddVertex (new Vertex (p.x, p.y, p.z));
    return poly;
}

Vertex* arc (double x, double y, double cx, double cy, int dir, double z = 0.0)
{
    return new Vertex (VECTOR (x, y, z), VECTOR (cx, cy, 0), dir);
}

Poly* circle (double x, double y, double radius, int corners)
{
    auto* poly = new Poly;
    for (int i = 0; i < corners; ++i)
        poly->AddVertex (
            new Vertex (x + radius * std::cos (2 * pi * i / corners), y + radius * std::sin (2 * pi * i / corners), 0));
    poly->Close (0);
    return poly;
}

std::string shape (const Poly& poly)
{
    juce::String text;
    for (int i = 0; i < poly.GetCount(); ++i)
    {
        const auto& p = poly.GetVertex (i)->position;
        text << (i > 0 ? " " : "") << juce::String (std::round (p.X * 1e4) / 1e4) << ","
             << juce::String (std::round (p.Y * 1e4) / 1e4);
    }
    return text.toStdString();
}

std::string shapes (const PolyList& list)
{
    std::string text;
    for (int i = 0; i < list.GetCount(); ++i)
        text += (i > 0 ? " | " : "") + shape (*list.GetAt (i));
    return text;
}

double lengthOf (const Poly& poly)
{
    double sum = 0.0;
    for (int i = 1; i < poly.GetCount(); ++i)
        sum += segmentLength (*poly.GetVertex (i - 1), *poly.GetVertex (i));
    return sum;
}

// What closed outlines enclose, holes taken off
double areaOf (const PolyList& list)
{
    double area = 0.0;
    for (int i = 0; i < list.GetCount(); ++i)
    {
        ClipperLib::Path path;
        if (list.GetAt (i)->IsClosed())
            list.GetAt (i)->ToClipperPath (path);
        area += ClipperLib::Area (path) / 1e12;
    }
    return area;
}

POSITION sizeOf (const PolyList& list)
{
    POSITION min, max;
    list.GetBounds (min, max);
    return max - min;
}
}

TEST (Segment, BulgeAndBack)
{
    double radius, cx, cy, angle, t1, t2, bulge;
    bulgeToArc (0, 0, 2, 0, 1, radius, cx, cy, angle, t1, t2);
    EXPECT_NEAR (radius, 1, 1e-12);
    EXPECT_NEAR (cx, 1, 1e-12);
    EXPECT_NEAR (angle, pi, 1e-12);
    for (const double wanted : {0.1, 0.5, 0.99, 1.01, 3.0, -0.2, -1.5})
    {
        bulgeToArc (1, 2, 5, -3, wanted, radius, cx, cy, angle, t1, t2);
        EXPECT_NEAR (std::hypot (cx - 1, cy - 2), std::abs (radius), 1e-9) << wanted;
        arcToBulge (wanted > 0 ? 1 : -1, bulge, 1, 2, 5, -3, cx, cy);
        EXPECT_NEAR (bulge, wanted, 1e-9);
    }
    arcToBulge (-1, bulge, 2, 0, 2, 0, 1, 0);
    EXPECT_EQ (bulge, -std::numeric_limits<double>::infinity());
}

TEST (Poly, ReverseMovesArcsToTheirOtherEnd)
{
    Poly poly;
    poly.AddVertex (new Vertex (0, 0, 0));
    poly.AddVertex (new Vertex (10, 0, 0));
    poly.AddVertex (arc (10, 10, 10, 5, 1));
    poly.Reverse();
    EXPECT_EQ (shape (poly), "10,10 10,0 0,0");
    EXPECT_EQ (poly.GetVertex (0)->dir, 0);
    EXPECT_EQ (poly.GetVertex (1)->dir, -1);
    EXPECT_EQ (poly.GetVertex (1)->centre.Y, 5);
    EXPECT_EQ (poly.GetVertex (2)->dir, 0);

    juce::Random random (3);
    for (int round = 0; round < 200; ++round)
    {
        Poly a, b;
        for (int i = 0; i < 12; ++i)
            a.AddVertex (i > 0 && random.nextBool()
                             ? arc (random.nextInt (50), random.nextInt (50), 3, random.nextInt (9), random.nextBool() ? 1 : -1)
                             : new Vertex (random.nextInt (50), random.nextInt (50), 0));
        a.CopyTo (b);
        b.Reverse();
        b.Reverse();
        for (int i = 0; i < a.GetCount(); ++i)
        {
            EXPECT_TRUE (a.GetVertex (i)->position.IsEqual (b.GetVertex (i)->position));
            EXPECT_EQ (a.GetVertex (i)->dir, b.GetVertex (i)->dir);
            if (a.GetVertex (i)->IsArc())
                EXPECT_TRUE (a.GetVertex (i)->centre.IsEqual (b.GetVertex (i)->centre));
        }
    }
}

TEST (Poly, ScalingCarriesArcs)
{
    const auto halfCircle = []
    {
        auto poly = std::make_unique<Poly>();
        poly->AddVertex (new Vertex (1, 0, 0));
        poly->AddVertex (arc (-1, 0, 0, 0, 1));
        return poly;
    };
    auto mirrored = halfCircle();
    mirrored->MultiplyAxes (POSITION (-2, 2, 1, 1, 1, 1, 1, 1, 1), 0.01);
    POSITION min, max;
    min.SetHighest();
    max.SetLowest();
    mirrored->ExtendBounds (min, max);
    EXPECT_NEAR (max.Y, 2, 1e-12); // still the upper half
    EXPECT_NEAR (min.Y, 0, 1e-12);

    auto stretched = halfCircle();
    stretched->MultiplyAxes (POSITION (10, 1, 1, 1, 1, 1, 1, 1, 1), 0.01);
    for (int i = 0; i < stretched->GetCount(); ++i)
    {
        const auto& p = stretched->GetVertex (i)->position;
        EXPECT_NEAR (std::hypot (p.X / 10, p.Y), 1, 1e-9);
    }
    EXPECT_GT (stretched->GetCount(), 50);
}

TEST (Poly, SmoothRoundsShallowCornersOnly)
{
    std::unique_ptr<Poly> poly (lines ({{0, 0}, {10, 0}, {20, 1}}));
    poly->Smooth (0.5);
    ASSERT_EQ (poly->GetCount(), 4);
    EXPECT_NEAR (poly->GetVertex (1)->position.X, 8.99876, 1e-5);
    EXPECT_NEAR (poly->GetVertex (2)->position.X, 10.99627, 1e-5);
    EXPECT_NEAR (poly->GetVertex (2)->position.Y, 0.09963, 1e-5);
    EXPECT_NEAR (poly->GetVertex (2)->centre.Y, 20.0748, 1e-3);
    EXPECT_EQ (poly->GetVertex (2)->dir, 1);

    // A right angle stays, and so do points that differ in height only.
    poly.reset (lines ({{0, 0}, {10, 0}, {10, 0, 5}, {10, 10, 5}}));
    poly->Smooth (0.5);
    EXPECT_EQ (shape (*poly), "0,0 10,0 10,0 10,10");
}

TEST (Poly, SteppedArcsStayWithinTheTolerance)
{
    Poly poly;
    poly.AddVertex (new Vertex (10, 0, 0));
    poly.AddVertex (arc (0, 10, 0, 0, 1));
    poly.InterpolateArcs (0.01);
    ASSERT_EQ (poly.GetCount(), 36);
    EXPECT_EQ (poly.GetLastVertex()->position.Y, 10);
    for (int i = 1; i < poly.GetCount(); ++i)
    {
        const POSITION middle = (poly.GetPosition (i - 1) + poly.GetPosition (i)) * 0.5;
        EXPECT_LE (10 - std::hypot (middle.X, middle.Y), 0.01);
    }
}

TEST (PolyList, OffsetAndTwiceDrawnOutlines)
{
    const auto process = [] (int copies, bool unite, double offset)
    {
        PolyList list;
        list.Add (lines ({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}));
        if (copies > 1) // the same square from another corner, and the other way round
            list.Add (lines ({{10, 10}, {10, 0}, {0, 0}, {0, 10}, {10, 10}}));
        EXPECT_TRUE (list.Process (true, false, false, unite, true, offset));
        return sizeOf (list).X;
    };
    EXPECT_NEAR (process (1, false, 1), 12, 0.01);
    EXPECT_NEAR (process (2, false, 1), 12, 0.01);
    EXPECT_NEAR (process (2, true, 0), 10, 0.01);
}

TEST (PolyList, APlateOfSeveralMetresKeepsItsCorners)
{
    PolyList list;
    list.Add (lines ({{0, 0}, {4000, 0}, {4000, 6000}, {0, 6000}, {0, 0}}));
    ASSERT_TRUE (list.Process (true, false, false, false, false, 0));
    ASSERT_EQ (list.GetCount(), 1);
    EXPECT_EQ (list.GetAt (0)->GetCount(), 5);
    EXPECT_NEAR (lengthOf (*list.GetAt (0)), 20000, 1e-6);
}

// Flat drawings have no height.
TEST (PolyList, PointsWithoutHeightAreSmoothedAndCutToo)
{
    const double none = std::nan ("");
    std::unique_ptr<Poly> poly (lines ({{0, 0, none}, {10, 0, none}, {20, 1, none}}));
    poly->Smooth (0.5);
    ASSERT_EQ (poly->GetCount(), 4);
    EXPECT_NEAR (poly->GetVertex (1)->position.X, 8.99876, 1e-5);
    EXPECT_NEAR (poly->GetVertex (2)->position.Y, 0.09963, 1e-5);
    EXPECT_NEAR (poly->GetVertex (2)->centre.Y, 20.0748, 1e-3);

    PolyList list;
    list.Add (lines ({{0, 0, none}, {30, 0, none}}));
    list.AddTabs (10, 2, 2.5);
    EXPECT_EQ (shapes (list), "0,0 2.5,0 | 4.5,0 14.5,0 | 16.5,0 26.5,0 | 28.5,0 30,0");
}

TEST (PolyList, HolesShrinkWhenTheShapeGrows)
{
    PolyList list;
    list.Add (lines ({{5, 5}, {15, 5}, {15, 15}, {5, 15}, {5, 5}}));
    list.Add (lines ({{0, 0}, {20, 0}, {20, 20}, {0, 20}, {0, 0}}));
    ASSERT_TRUE (list.Process (true, false, false, false, false, 1));
    ASSERT_EQ (list.GetCount(), 2);
    POSITION min, max;
    min.SetHighest();
    max.SetLowest();
    list.GetAt (1)->ExtendBounds (min, max);
    EXPECT_NEAR (max.X - min.X, 8, 0.01);
}

// Some drawings have a point every few hundredths, and nearly on a line.
TEST (PolyList, LinesAndCurvesOfManyPointsAreOffsetInSeconds)
{
    PolyList list;
    list.Add (new Poly);
    for (int i = 0; i <= 100000; ++i)
        list.PeekLast()->AddVertex (new Vertex (i * 0.01, i % 2 * 0.0002, 0));
    list.Add (lines ({{0, 20}, {1000, 20}, {1000, 50}, {0, 50}, {0, 20}}));
    for (int hole = 0; hole < 40; ++hole)
        list.Add (circle (15 + 24 * hole, 35, 9, 1900));
    const auto begin = std::chrono::steady_clock::now();
    const auto stop = [begin] { return std::chrono::steady_clock::now() - begin > std::chrono::seconds (10); };
    ASSERT_TRUE (list.Process (true, false, false, false, false, 9, stop));
    EXPECT_NEAR (areaOf (list), 1018 * 18 + 1018 * 48, 0.5);
}

// Curves consist of chords, and coordinates are rounded: exactly as wide as the tool is nearly always a little less.
TEST (PolyList, HolesSlotsAndNotchesAsWideAsTheToolAreCut)
{
    const double radius = 1.5875;
    for (const double narrower : {0.0, 0.06})
        for (const double angle : {0.0, 0.3})
        {
            const double width = 2 * radius - narrower;
            const auto drawGaps = [&] (PolyList& list)
            {
                list.Add (circle (10, 10, width / 2, 40));
                list.Add (lines ({{20, 5}, {50, 5}, {50, 5 + width}, {20, 5 + width}, {20, 5}}));
                list.RotateXY (angle);
            };
            PolyList plate, pockets;
            plate.Add (
                lines ({{0, 0}, {60, 0}, {60, 40}, {30 + width, 40}, {30 + width, 20}, {30, 20}, {30, 40}, {0, 40}, {0, 0}}));
            drawGaps (plate);
            ASSERT_TRUE (plate.Process (true, false, false, false, false, radius));
            drawGaps (pockets);
            ASSERT_TRUE (pockets.Process (true, false, false, false, false, -radius));

            const bool fits = narrower == 0;
            EXPECT_EQ (plate.GetCount(), fits ? 3 : 1) << angle;
            EXPECT_EQ (pockets.GetCount(), fits ? 2 : 0) << angle;
            EXPECT_NEAR (lengthOf (*plate.GetAt (0)), 200 + 8 * radius + (fits ? 2 * 20 : 0), 0.3) << angle;
        }
}

TEST (PolyList, ADrillMarkStaysAPoint)
{
    PolyList list;
    list.Add (lines ({{5, 5}}));
    ASSERT_TRUE (list.Process (true, false, false, false, true, 1.5));
    EXPECT_EQ (shapes (list), "5,5");
}

TEST (PolyList, PartsThatShareACurveAreUnitedWithoutCrumbs)
{
    PolyList list;
    for (const double side : {0.0, 100.0})
    {
        list.Add (new Poly);
        for (int i = 0; i <= 2000; ++i)
            list.PeekLast()->AddVertex (new Vertex (50 + 5 * std::sin (i * 0.01), i * 0.05, 0));
        list.PeekLast()->AddVertex (new Vertex (side, 100, 0));
        list.PeekLast()->AddVertex (new Vertex (side, 0, 0));
        list.PeekLast()->Close (0);
    }
    list.PeekLast()->Reverse();
    ASSERT_TRUE (list.Process (true, false, false, true, false, 0));
    EXPECT_EQ (list.GetCount(), 1);
}

// Whatever angle the drawing has: most of its coordinates are rounded then.
TEST (PolyList, ContoursEncloseWhatWasDrawn)
{
    using Points = std::vector<Point>;
    const auto box = [] (double x1, double y1, double x2, double y2) {
        return Points{{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}, {x1, y1}};
    };
    const Points u = {{0, 0}, {30, 0}, {30, 30}, {20, 30}, {20, 10}, {10, 10}, {10, 30}, {0, 30}, {0, 0}};
    const struct
    {
        const char* what;
        std::vector<Points> drawn;
        bool filled, unite;
        double offset, area, lines; // what the outlines enclose, and how long the rest is
    } cases[] = {
        {"a frame too thin for the tool", {box (0, 0, 20, 20), box (2, 2, 18, 18)}, false, false, -1.5, 0, 0},
        {"a block in the gap of another part", {u, box (12, 12, 18, 28)}, false, false, -1, 2 * 8 * 28 + 12 * 8 + 4 * 14, 0},
        {"a hole that reaches the edge", {box (0, 0, 20, 20), box (0, 5, 5, 15)}, false, true, 1, 22 * 22 - 5 * 8, 0},
        {"overlapping parts, one with a hole that the other half covers",
         {box (0, 0, 20, 20), box (5, 5, 15, 15), box (10, 2, 40, 18)},
         false,
         true,
         -1,
         18 * 18 + 20 * 14 - 7 * 12,
         0},
        {"parts that meet", {box (0, 0, 10, 10), box (10, 2, 20, 8)}, false, true, -1, 8 * 8 + 10 * 4, 0},
        {"parts that meet, not united", {box (0, 0, 10, 10), box (10, 2, 20, 8)}, false, false, -1, 8 * 8 + 8 * 4, 0},
        {"crossing itself", {{{0, 0}, {20, 10}, {20, 0}, {0, 10}, {0, 0}}}, false, true, 0, 100, 0},
        {"contours that begin at one point", {box (0, 0, 10, 10), box (0, 0, -10, -10)}, false, false, 0, 200, 0},
        {"a line to and fro", {{{0, 0}, {10, 0}, {0, 0}}}, false, false, 1, 24, 0},
        {"fills that don't end where they began",
         {{{0, 0}, {20, 0}, {20, 20}, {0, 20}}, {{5, 5}, {5, 15}, {15, 15}, {15, 5}}},
         true,
         true,
         0,
         300,
         0},
        {"a line across a part", {box (0, 0, 10, 10), {{-5, 5}, {15, 5}, {15, 20}}}, false, true, 0, 100, 25},
        {"level lines", {{{40, 10}, {10, 0}, {40, 0}, {10, 30}, {40, 10}, {20, 0}, {10, 0}}}, false, true, 0, 0, 172.4654},
    };
    for (const auto& c : cases)
        for (const double angle : {0.0, 0.3})
        {
            PolyList list;
            for (const auto& points : c.drawn)
            {
                list.Add (new Poly);
                list.PeekLast()->SetFilled (c.filled);
                for (const auto& p : points)
                    list.PeekLast()->AddVertex (new Vertex (p.x, p.y, 0));
            }
            list.RotateXY (angle);
            list.Join (5e-4);
            ASSERT_TRUE (list.Process (true, false, c.filled, c.unite, false, c.offset)) << c.what;
            double lines = 0.0;
            for (int i = 0; i < list.GetCount(); ++i)
                lines += list.GetAt (i)->IsClosed() ? 0.0 : lengthOf (*list.GetAt (i));
            EXPECT_NEAR (areaOf (list), c.area, 0.01) << c.what << " " << angle;
            EXPECT_NEAR (lines, c.lines, 0.01) << c.what << " " << angle;
        }
}

// Parts as CAD programs write them: single lines in any order, whose ends nearly meet.
TEST (PolyList, PartsOfSingleLinesGrowByTheOffset)
{
    juce::Random random (7);
    for (int round = 0; round < 100; ++round)
    {
        const double offsets[] = {-1.0, -0.3, 0.0, 0.4, 1.5}, offset = offsets[round % 5];
        std::vector<std::unique_ptr<Poly>> lines;
        double expected = 0.0;
        for (int part = 0; part < 3; ++part)
        {
            const double angle = random.nextDouble() * 6;
            const auto draw = [&] (double left, double bottom, double width, double height)
            {
                const Point corners[] = {
                    {left, bottom}, {left + width, bottom}, {left + width, bottom + height}, {left, bottom + height}};
                for (int i = 0; i < 4; ++i)
                {
                    lines.emplace_back (random.nextBool() ? ::lines ({corners[i], corners[(i + 1) % 4]})
                                                          : ::lines ({corners[(i + 1) % 4], corners[i]}));
                    lines.back()->RotateXY (angle);
                    for (int end = 0; end < 2; ++end)
                    {
                        lines.back()->GetVertex (end)->position.X += 100 * part + random.nextDouble() * 1e-4;
                        lines.back()->GetVertex (end)->position.Y += random.nextDouble() * 1e-4;
                    }
                }
            };
            const double width = 35 + random.nextInt (9), height = 20 + random.nextInt (9);
            draw (0, 0, width, height);
            expected += (width + 2 * offset) * (height + 2 * offset);
            for (int hole = random.nextInt (4); --hole >= 0;)
            {
                const double w = 4 + random.nextInt (4), h = 4 + random.nextInt (11);
                draw (3 + 10 * hole, 3, w, h);
                expected -= (w - 2 * offset) * (h - 2 * offset);
            }
        }
        PolyList list;
        while (! lines.empty())
        {
            std::swap (lines[size_t (random.nextInt (int (lines.size())))], lines.back());
            list.Add (lines.back().release());
            lines.pop_back();
        }
        list.Order (true);
        list.Join (5e-4);
        ASSERT_TRUE (list.Process (true, false, false, round % 2 == 0, false, offset));
        EXPECT_NEAR (areaOf (list), expected, 0.1) << round;
    }
}

TEST (PolyList, AnUnusableCoordinateLeavesTheListAsItWas)
{
    for (const double bad : {std::nan (""), 1e300})
    {
        PolyList list;
        list.Add (lines ({{0, 0}, {1, bad}, {2, 0}}));
        EXPECT_FALSE (list.Process (true, false, false, true, true, 1));
        EXPECT_EQ (list.GetCount(), 1);
    }
}

TEST (PolyList, OffsetOutAndBackContainsTheOutline)
{
    juce::Random random (11);
    for (int round = 0; round < 30; ++round)
    {
        PolyList list;
        auto* poly = new Poly;
        const int corners = 3 + random.nextInt (12);
        for (int i = 0; i < corners; ++i)
        {
            const double angle = 2 * pi * i / corners, r = 20 + (round % 2 == 0 ? 0 : random.nextDouble() * 15);
            poly->AddVertex (new Vertex (r * std::cos (angle), r * std::sin (angle), 0));
        }
        poly->Close (0);
        list.Add (poly);
        ClipperLib::Path original;
        poly->ToClipperPath (original);

        ASSERT_TRUE (list.Process (true, false, false, false, true, 3));
        ASSERT_TRUE (list.Process (true, false, false, false, true, -3));
        ASSERT_EQ (list.GetCount(), 1);
        ClipperLib::Path back;
        list.GetAt (0)->ToClipperPath (back);
        // A convex outline comes back as it was, any other at least as large.
        const double areaBefore = ClipperLib::Area (original) / 1e12, areaAfter = ClipperLib::Area (back) / 1e12;
        EXPECT_GT (areaAfter, areaBefore - 1.0);
        if (round % 2 == 0)
            EXPECT_NEAR (areaAfter, areaBefore, 0.06 * lengthOf (*list.GetAt (0)));
    }
}

TEST (PolyList, OrderTakesTheNearestEnd)
{
    PolyList list;
    list.Add (lines ({{5, 0}, {6, 0}}));
    list.Add (lines ({{1, 0}, {2, 0}}));
    list.Add (lines ({{3, 0}, {2.5, 0}}));
    for (int again = 0; again < 2; ++again)
    {
        list.Order (true);
        EXPECT_EQ (shapes (list), "1,0 2,0 | 2.5,0 3,0 | 5,0 6,0");
    }
}

// The grid search finds what comparing all ends would find, earlier polylines first among equals.
TEST (PolyList, OrderMatchesThePlainSearch)
{
    juce::Random random (5);
    for (int round = 0; round < 60; ++round)
    {
        const bool reverse = round % 2 == 0;
        const int range = round % 3 == 0 ? 4 : 1000;
        PolyList list;
        std::vector<std::pair<VECTOR, VECTOR>> rest;
        for (int i = 0; i < 120; ++i)
        {
            const VECTOR a (random.nextInt (range) - range / 3, random.nextInt (range), random.nextInt (3)),
                b (random.nextInt (range), random.nextInt (range), 0);
            list.Add (lines ({{a.X, a.Y, a.Z}, {b.X, b.Y, b.Z}}));
            rest.emplace_back (a, b);
        }
        list.Order (reverse);
        VECTOR current;
        for (int i = 0; i < list.GetCount(); ++i)
        {
            double best = 1e300;
            size_t choice = 0;
            bool turned = false;
            for (size_t k = 0; k < rest.size(); ++k)
            {
                const double first = current.Distance (rest[k].first), last = current.Distance (rest[k].second);
                const bool fromEnd = reverse && last < first;
                if ((fromEnd ? last : first) < best)
                {
                    best = fromEnd ? last : first;
                    choice = k;
                    turned = fromEnd;
                }
            }
            const auto taken = rest[choice];
            rest.erase (rest.begin() + std::ptrdiff_t (choice));
            current = turned ? taken.first : taken.second;
            const auto end = list.GetAt (i)->GetLastVertex()->position;
            ASSERT_TRUE (VECTOR (end.X, end.Y, end.Z).IsEqual (current)) << round << " " << i;
        }
    }
}

TEST (PolyList, JoinNeedsEqualAttributes)
{
    const auto joined = [] (double gap, double width)
    {
        PolyList list;
        list.Add (lines ({{0, 0}, {1, 0}}));
        list.Add (lines ({{1 + gap, 0}, {2, 0}}));
        list.GetAt (1)->SetWidth (width);
        list.Join (5e-4);
        return shapes (list);
    };
    EXPECT_EQ (joined (0, 0), "0,0 1,0 2,0");
    EXPECT_EQ (joined (0.0003, 0), "0,0 1,0 1.0003,0 2,0");
    EXPECT_EQ (joined (0, 1), "0,0 1,0 | 1,0 2,0");
}

TEST (PolyList, Tabs)
{
    const auto cut = [] (double distance, double size, double first)
    {
        PolyList list;
        list.Add (lines ({{0, 0}, {30, 0}}));
        list.AddTabs (distance, size, first);
        return shapes (list);
    };
    EXPECT_EQ (cut (10, 2, 2.5), "0,0 2.5,0 | 4.5,0 14.5,0 | 16.5,0 26.5,0 | 28.5,0 30,0");
    EXPECT_EQ (cut (10, 0, 0), "0,0 10,0 | 10,0 20,0 | 20,0 30,0 | 30,0 30,0");
    EXPECT_EQ (cut (0, 0, 0), "0,0 30,0");

    // Circles of every size, among them those whose length a cut divides evenly, keep their gaps and never go round twice.
    for (int k = 0; k < 400; ++k)
    {
        const double radius = k == 0 ? 0.0 : k < 200 ? 12.0 * k / (2 * pi) : 0.1 * k;
        PolyList list;
        auto* circle = new Poly;
        circle->AddVertex (new Vertex (radius, 0, 0));
        circle->AddVertex (arc (radius, 0, 0, 0, k % 2 == 0 ? 1 : -1));
        list.Add (circle);
        list.AddTabs (10, 2, 0);
        double sum = 0.0;
        for (int i = 0; i < list.GetCount(); ++i)
            sum += lengthOf (*list.GetAt (i));
        if (k > 0)
            EXPECT_NEAR (sum, 2 * pi * radius * 10 / 12, 10.001) << k;
    }
}

TEST (PolyFiles, TextComesBackArcsIncluded)
{
    TempFolder folder;
    Poly poly;
    poly.AddVertex (new Vertex (1, 2.5, 0));
    poly.GetVertex (0)->position.Z = std::nan ("");
    poly.AddVertex (arc (0, 10, -0.5, 0.25, -1, -1));
    poly.AddVertex (new Vertex);
    const auto path = folder.file ("points.txt");
    EXPECT_EQ (poly.SaveToFile (path), 3);
    EXPECT_EQ (TempFolder::read (path),
               "X1.000000 Y2.500000 \nX0.000000 Y10.000000 Z-1.000000 R-1 CX-0.500000 CY0.250000 \n;INVALID\n");

    Poly back;
    EXPECT_EQ (back.LoadFromFile (path), 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE (back.GetVertex (i)->position.IsEqual (poly.GetVertex (i)->position));
    EXPECT_EQ (back.GetVertex (1)->dir, -1);
    EXPECT_EQ (back.GetVertex (1)->centre.X, -0.5);

    EXPECT_EQ (back.LoadFromFile (folder.file ("missing")), 0);
    EXPECT_EQ (back.GetCount(), 0);
    EXPECT_EQ (poly.SaveToFile (folder.path() + "/no/folder"), 0);
}

TEST (PolyFiles, DxfKeepsThePolylineAsItIs)
{
    TempFolder folder;
    Poly poly;
    poly.AddVertex (new Vertex (0, 0, 2));
    poly.AddVertex (arc (10, 0, 5, 0, 1, 2));
    poly.AddVertex (new Vertex (20, 0, std::nan ("")));
    ASSERT_EQ (poly.SaveDxf (folder.file ("a.dxf")), 1);
    EXPECT_TRUE (std::isnan (poly.GetPosition (2).Z));
    const auto text = TempFolder::read (folder.file ("a.dxf"));
    EXPECT_NE (text.find (" 42\n0.9999999999999999\n"), std::string::npos);
    EXPECT_NE (text.find (" 70\n0\n 10\n0.0\n 20\n0.0\n 30\n2.0\n"), std::string::npos); // its elevation
    EXPECT_NE (text.find ("$ACADVER\n  1\nAC1009\n"), std::string::npos);
    EXPECT_EQ (poly.SaveDxf (folder.path() + "/no/folder.dxf"), 0);

    Poly circle; // as two halves
    circle.AddVertex (new Vertex (10, 0, 0));
    circle.AddVertex (arc (10, 0, 4, 0, -1));
    ASSERT_EQ (circle.SaveDxf (folder.file ("a.dxf")), 1);
    const auto halves = TempFolder::read (folder.file ("a.dxf"));
    EXPECT_NE (halves.find (" 10\n10.0\n 20\n0.0\n 30\n0.0\n 42\n-1.0\n"), std::string::npos);
    EXPECT_NE (halves.find (" 10\n-2.0\n 20\n0.0\n 30\n0.0\n 42\n-1.0\n"), std::string::npos);
}

TEST (PolyFiles, StlHoldsTheTriangles)
{
    TempFolder folder;
    std::unique_ptr<Poly> square (lines ({{0, 0, 5}, {1, 0, std::nan ("")}, {1, 1}, {0, 1}}));
    ASSERT_EQ (square->SaveStl (folder.file ("a.stl")), 2);
    const auto bytes = TempFolder::read (folder.file ("a.stl"));
    ASSERT_EQ (bytes.size(), 84u + 2 * 50);
    float second[3]; // of the first triangle: vertex 0
    memcpy (second, bytes.data() + 108, sizeof (second));
    EXPECT_EQ (second[2], 5.0f);
}
