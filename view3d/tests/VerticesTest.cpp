/*
 * Feeds moves into the vertex store as a program run would and checks the points, colours, line
 * ranges and lengths it keeps. A load goes through Begin, a row of Move calls and End, where -1
 * means success and the final colours and late axis values are settled. Afterwards the store
 * answers questions in both directions: from a line to its vertices or end position, and from a
 * fraction of the path or a position back to a line or a pass.
 */
#include "view3d/Vertices.h"
#include "interpreter/run/Program.h"
#include "settings/Settings.h"

#include <gtest/gtest.h>

namespace
{
constexpr int rapid = 2, feed = 3, arc = 4;

class VerticesTest : public testing::Test
{
protected:
    // Origins and turns are zeroed so that stored points equal the coordinates given, unless a
    // test sets them.
    VerticesTest()
    {
        for (auto& origin : settings.ui3DAxisOrigin)
            origin = 0;
        for (auto& turns : settings.ui3DAxisRotation)
            turns = 0;
        store.Reset();
        store.Begin (lineCount, {});
    }

    // The nine bytes of given tell which axes the line names; a zero byte is an axis not named,
    // not the end of a text. Colour 0 means the line has no colour of its own. A failed assertion
    // leaves only this helper, and the test goes on.
    void Move (int line, const POSITION& end, int kind = feed, const char* given = "\1\1\1\0\0\0\0\0\0", int colour = 0)
    {
        ASSERT_TRUE (store.Move (line, end, kind, 1, given, colour));
    }

    // Finds a vertex by its number over the whole path: the quotient picks the block, the
    // remainder the place in it.
    const GCodeVertexStruct& At (int index) const
    {
        int count;
        const auto* block = store.GetBlock (index / GCode_Vertices::blockSize, &count);
        EXPECT_LT (index % GCode_Vertices::blockSize, count);
        return block[index % GCode_Vertices::blockSize];
    }

    std::vector<std::pair<int, int>> RangesOf (int line) const
    {
        std::vector<std::pair<int, int>> ranges;
        int first, count;
        // The call returns how many ranges the line has and fills in the one asked for, so a line
        // without any ends the loop at once.
        for (int i = 0; i < store.GetLineRange (line, i, &first, &count); ++i)
            ranges.emplace_back (first, count);
        return ranges;
    }

    static constexpr int lineCount = 100;
    SettingsStruct settings{};
    Interpreter::ProgramSummary summary;
    // Declared last, because it is constructed with the two members above.
    GCode_Vertices store{settings, summary};
};
}

TEST_F (VerticesTest, APathIsCutWhereItsColourChanges)
{
    Move (0, {10, 0, 0}, rapid);
    Move (1, {10, 10, 0});
    ASSERT_EQ (store.GetVertexCount(), 3);
    // The second vertex repeats the first in the new colour and adds no length. Until End, the
    // colour field holds the kind of move rather than a colour.
    const struct
    {
        float x, y, length;
        uint32_t code;
    } expected[] = {{10, 0, 0, rapid}, {10, 0, 0, feed}, {10, 10, 10, feed}};
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_EQ (At (i).axis[0], expected[i].x) << i;
        EXPECT_EQ (At (i).axis[1], expected[i].y) << i;
        EXPECT_EQ (At (i).length, expected[i].length) << i;
        EXPECT_EQ (At (i).colour, expected[i].code) << i;
    }
}

TEST_F (VerticesTest, AnArcAtTheBeginningStartsWhereTheMachineStands)
{
    store.Begin (lineCount, {1, 2, 3});
    Move (0, {5, 2, 3}, arc);
    // A first move that is straight stores only its end, but an arc also needs the point it starts
    // from.
    ASSERT_EQ (store.GetVertexCount(), 2);
    EXPECT_EQ (At (0).axis[0], 1);
    EXPECT_EQ (At (1).axis[0], 5);
}

TEST_F (VerticesTest, EachBlockBeginsWithTheLastPointOfTheOneBefore)
{
    constexpr int size = GCode_Vertices::blockSize;
    // The colour changes with two, with one and with no place left in the block.
    for (const int before : {size - 2, size - 1, size})
    {
        store.Clear();
        for (int i = 0; i < before; ++i)
            Move (i / 1000, {double (i), 0, 0});
        // The change of colour repeats a vertex, and so does a new block; the three fill levels
        // make these two meet in different ways.
        Move (90, {-1, 0, 0}, rapid);
        Move (91, {-2, 0, 0}, rapid);
        ASSERT_EQ (store.GetBlockCount(), 2);
        for (int i = size - 1; i <= size; ++i)
            EXPECT_EQ (At (size).axis[0], At (size - 1).axis[0]) << before;
        const auto range = RangesOf (90);
        ASSERT_EQ (range.size(), 1u);
        EXPECT_EQ (At (range[0].first).axis[0], -1) << before;
        // A line's range leaves out the point it starts from; that is the vertex just before, here
        // the last one fed, with X at before - 1.
        EXPECT_EQ (At (range[0].first - 1).axis[0], before - 1) << before;
    }
}

TEST_F (VerticesTest, TurnsOfTheWorkpieceBendThePath)
{
    settings.ui3DAxisRotation[0] = settings.ui3DAxisRotationInterpolation = 1;
    // A piece spans 15 degrees at most in these cases: 40 / 15 rounds up to 3, 31 / 15 also to 3,
    // and 15 fits in one. Vertex 0 is the starting point, so the last piece ends at index
    // c.pieces.
    const struct
    {
        double angle;
        int pieces;
    } cases[] = {{40, 3}, {15, 1}, {-31, 3}};
    for (const auto& c : cases)
    {
        store.Clear();
        store.Begin (lineCount, {});
        Move (0, {0, 10, 0});
        Move (1, {0, 10, 0, c.angle, 0, 0, 0, 0, 0});
        ASSERT_EQ (store.GetVertexCount(), 1 + c.pieces) << c.angle;
        const double end = c.angle * juce::MathConstants<double>::pi / 180;
        EXPECT_NEAR (At (c.pieces).axis[1], 10 * std::cos (end), 1e-4);
        EXPECT_NEAR (At (c.pieces).axis[2], 10 * std::sin (end), 1e-4);
    }
}

TEST_F (VerticesTest, AxesThatComeLateStandWhereTheyWillBe)
{
    settings.ui3DAxisOrigin[2] = 100;
    store.Begin (lineCount, {0, 0, 7});
    Move (0, {1, 0, 7}, feed, "\1\0\0\0\0\0\0\0\0");
    Move (1, {2, 0, 7}, feed, "\1\0\0\0\0\0\0\0\0");
    Move (2, {2, 0, -5}, feed, "\0\0\1\0\0\0\0\0\0");
    Move (3, {2, 0, -6}, feed, "\0\0\1\0\0\0\0\0\0");
    store.End (-1);
    const float z[] = {95, 95, 95, 94};
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ (At (i).axis[2], z[i]) << i;
    EXPECT_TRUE (store.dataReady);
}

TEST_F (VerticesTest, ColoursTellKindAndDepth)
{
    settings.ui3DColorToolpathTraverse = 0xff102030;
    settings.ui3DColorToolpathLine = 0xff405060;
    settings.ui3DAlphaTrav = 0.5;
    settings.ui3DAlpha = 0.2;
    summary.minCut = POSITION::Same (-10);
    summary.maxCut = POSITION::Same (0);
    Move (0, {0, 0, 5}, rapid);
    Move (1, {0, 0, -10});
    Move (2, {0, 0, 0}, feed, "\0\0\1\0\0\0\0\0\0", int (0xff0000ff));
    store.End (-1);
    // Stored colours have red in the lowest byte, so 0x102030 turns into 0x302010. Alpha 0.5
    // becomes 0x7f and 0.2 becomes 0x33; the line with its own colour keeps its full alpha. Odd
    // indices are skipped because they are the repeated points at colour changes.
    EXPECT_EQ (At (0).colour, 0x7f302010u);
    EXPECT_EQ (At (2).colour, 0x33605040u);
    EXPECT_EQ (At (4).colour, 0xffff0000u);
}

TEST_F (VerticesTest, ALineThatRunsAgainHasSeveralRanges)
{
    for (int pass = 0; pass < 3; ++pass)
        for (int line = 5; line < 8; ++line)
            Move (line, {double (pass), double (line), 0});
    using Ranges = std::vector<std::pair<int, int>>;
    EXPECT_EQ (RangesOf (6), (Ranges{{1, 1}, {4, 1}, {7, 1}}));
    EXPECT_EQ (RangesOf (8), Ranges());
    EXPECT_EQ (RangesOf (-1), Ranges());
    EXPECT_EQ (RangesOf (lineCount), Ranges());
}

TEST_F (VerticesTest, ASliderMovesAlongTheLines)
{
    Move (10, {0, 0, 0});
    Move (11, {100, 0, 0});
    Move (12, {100, 100, 0});
    store.End (-1);
    const struct
    {
        double fraction, x, y;
        int line;
    } cases[] = {{0, 0, 0, 10}, {0.25, 50, 0, 11}, {0.6, 100, 20, 12}, {1, 100, 100, 12}};
    for (const auto& c : cases)
    {
        POSITION p;
        int line;
        ASSERT_TRUE (store.GetPositionAtFraction (&p, &line, c.fraction));
        EXPECT_NEAR (p.X, c.x, 1e-3) << c.fraction;
        EXPECT_NEAR (p.Y, c.y, 1e-3) << c.fraction;
        EXPECT_EQ (line, c.line) << c.fraction;
    }

    POSITION p;
    double length;
    ASSERT_TRUE (store.GetLineEndPosition (40, &p, &length)) << "the nearest line before it that moves";
    EXPECT_EQ (p.Y, 100);
    EXPECT_EQ (length, 200);
    EXPECT_FALSE (store.GetLineEndPosition (72, &p, &length));
    EXPECT_FLOAT_EQ (length, 200 * 0.73f);
}

TEST_F (VerticesTest, ASliderReachesTheEndOfALongPath)
{
    Move (10, {0, 0, 0});
    Move (11, {100000.003, 0, 0}); // a length that no float has
    store.End (-1);
    POSITION p;
    int line;
    ASSERT_TRUE (store.GetPositionAtFraction (&p, &line, 1.0));
    EXPECT_EQ (line, 11);
    EXPECT_NEAR (p.X, 100000.0, 0.01);
}

TEST_F (VerticesTest, ASliderGoesRoundTheWorkpieceThatTurns)
{
    settings.ui3DAxisRotation[0] = 1;
    settings.ui3DAxisRotationInterpolation = 0;
    settings.ui3DAxisOrigin[1] = 7;
    Move (0, {0, 10, 0});
    Move (1, {0, 10, 0, 90, 0, 0, 0, 0, 0});
    store.End (-1);
    POSITION p;
    int line;
    ASSERT_TRUE (store.GetPositionAtFraction (&p, &line, 0.5));
    // Halfway along a straight chord would be only 7.07 from the axis. The turn itself must be
    // halved, so the way back from display to machine coordinates gives Y 10 at 45 degrees.
    EXPECT_TRUE (store.FromDisplay (p).IsEqualTol ({0, 10, 0, 45, 0, 0, 0, 0, 0}, 1e-3)) << p.ToString();
}

TEST_F (VerticesTest, AnArcMayNameAnAxisFirst)
{
    ASSERT_TRUE (store.Move (0, {10, 0, 0}, rapid, 1, "\1\1\0\0\0\0\0\0\0", 0));
    for (int i = 1; i <= 4; ++i) // a helix; arcs have no move number
        ASSERT_TRUE (store.Move (1, {10, double (i), 2.0 * i}, arc, 0, "\1\1\1\0\0\0\0\0\0", 0));
    Move (2, {20, 4, 50});
    store.End (-1);
    EXPECT_EQ (At (store.GetVertexCount() - 3).axis[2], 8); // not the height of what comes later
}

TEST_F (VerticesTest, KnowsThePassOfALoop)
{
    Move (0, {0, 0, 0});
    for (int pass = 0; pass < 3; ++pass)
    {
        Move (1, {10, 0, -1.0 * pass});
        Move (2, {0, 0, -1.0 * pass});
    }
    store.End (-1);
    int first[3], count;
    for (int pass = 0; pass < 3; ++pass)
        ASSERT_EQ (store.GetLineRange (1, pass, &first[pass], &count), 3);
    // The second argument is the vertex to search from, and the nearest pass from there on wins.
    // From the second pass on, the nearer first pass no longer counts; behind the last pass the
    // answer is -1.
    EXPECT_EQ (store.FindPass (1, 0, {5, 0, -0.1}), first[0]);
    EXPECT_EQ (store.FindPass (1, 0, {9, 0, -2}), first[2]);
    EXPECT_EQ (store.FindPass (1, first[1], {5, 0, 0}), first[1]);
    EXPECT_EQ (store.FindPass (1, first[2] + 1, {5, 0, 0}), -1);
    EXPECT_EQ (store.FindPass (50, 0, {5, 0, 0}), -1);
}

// The path is a single vertex with no length, which must still count as an end.
TEST_F (VerticesTest, ASingleMoveHasAnEnd)
{
    Move (3, {1, 2, 0});
    store.End (-1);
    POSITION p;
    double length;
    EXPECT_TRUE (store.GetLineEndPosition (3, &p, &length));
    EXPECT_EQ (p.Y, 2);
}

TEST_F (VerticesTest, AFailedLoadLeavesNothing)
{
    Move (0, {1, 0, 0});
    store.End (1);
    EXPECT_EQ (store.GetVertexCount(), 0);
    EXPECT_TRUE (store.dataCleared);
    EXPECT_FALSE (store.dataReady);
    POSITION p;
    int line;
    double length;
    EXPECT_FALSE (store.GetPositionAtFraction (&p, &line, 0.5));
    // When nothing is found, line and length are set to -1 rather than left as they were.
    EXPECT_EQ (line, -1);
    EXPECT_FALSE (store.GetLineEndPosition (0, &p, &length));
    EXPECT_EQ (length, -1);
}
