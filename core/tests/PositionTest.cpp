#include "core/Position.h"
#include "core/ArcStepper.h"

#include <gtest/gtest.h>

#include <map>

namespace
{
constexpr double none = std::numeric_limits<double>::quiet_NaN();
constexpr double infinite = std::numeric_limits<double>::infinity();

POSITION onX (double x)
{
    return POSITION::Zero().SetX (x);
}
}

TEST (Position, ComparesWithinToleranceAndBothWithoutValue)
{
    const struct
    {
        double a, b;
        bool nearlyEqual, equal;
    } cases[] = {
        {0.0, 1e-9, true, false},     {0.0, 2e-9, false, false}, {0.0, 1e-120, true, true},        {none, none, true, true},
        {infinite, none, true, true}, {none, 0.0, false, false}, {infinite, infinite, true, true},
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ (onX (c.a).IsEqual (onX (c.b)), c.nearlyEqual) << c.a << " " << c.b;
        EXPECT_EQ (onX (c.a) == onX (c.b), c.equal) << c.a << " " << c.b;
        EXPECT_EQ (VECTOR (c.a, 0, 0).IsEqual (VECTOR (c.b, 0, 0)), c.nearlyEqual) << c.a << " " << c.b;
        EXPECT_EQ (VECTOR (c.a, 0, 0) != VECTOR (c.b, 0, 0), ! c.equal) << c.a << " " << c.b;
    }
}

TEST (Position, WrongIndexTouchesNoAxisOfAnyThread)
{
    POSITION p = POSITION::One();
    p[9] = 7.0;
    p[(unsigned int) -1] = 7.0;
    EXPECT_EQ (p, POSITION::One());
    EXPECT_EQ (p.Get (9), 0.0);
    double* others = nullptr;
    std::thread ([&] { others = &p[9]; }).join();
    EXPECT_NE (others, &p[9]);
}

TEST (Position, ReadsAndWritesAxisWords)
{
    EXPECT_EQ (POSITION::Invalid().SetX (1.5).SetA (-0.25).ToString(), "X1.500000 A-0.250000 ");
    EXPECT_EQ (POSITION::Invalid().SetW (2).ToString(), "W2.000000");

    const struct
    {
        const char* text;
        bool ok;
        POSITION expected;
    } cases[] = {
        {"x1.5 y-2", true, POSITION::Invalid().SetX (1.5).SetY (-2)},
        {"X10Y20 ; note", true, POSITION::Invalid().SetX (10).SetY (20)},
        {"X1 G0", false, POSITION::Invalid().SetX (1)},
        {"Y0X10", true, POSITION::Invalid().SetX (10).SetY (0)},
        {"X0B10", true, POSITION::Invalid().SetX (0).SetB (10)},
        {"X", false, POSITION::Invalid()},
        {"X;1", false, POSITION::Invalid()},
        {"Xinf", false, POSITION::Invalid()},
        {"", true, POSITION::Invalid()},
        {"U1\rV2", true, POSITION::Invalid().SetU (1)},
    };
    for (const auto& c : cases)
    {
        bool ok = ! c.ok;
        EXPECT_EQ (POSITION::Parse (c.text, ok), c.expected) << c.text;
        EXPECT_EQ (ok, c.ok) << c.text;
    }
}

TEST (Position, ConvertsLinearAxesOnly)
{
    const POSITION mm = POSITION::One().InchToMm (true);
    EXPECT_EQ (mm, POSITION (25.4, 25.4, 25.4, 1, 1, 1, 25.4, 25.4, 25.4));
    EXPECT_EQ (mm.MmToInch (true), POSITION::One());
    EXPECT_EQ (POSITION::One().InchToMm (false), POSITION::One());
}

TEST (Position, MergesByValidity)
{
    const POSITION mine (1, none, 3, none, 5, none, infinite, none, 9);
    const POSITION other (10, 20, none, none, none, 60, 70, infinite, 90);
    EXPECT_EQ (POSITION (mine).SetValid (other), POSITION (10, 20, 3, none, 5, 60, 70, none, 90));
    EXPECT_EQ (POSITION (mine).FillInvalid (other), POSITION (1, 20, 3, none, 5, 60, 70, none, 9));
    EXPECT_EQ (POSITION (mine).InvalidateWhere (other), POSITION (1, none, none, none, none, none, none, none, 9));
    EXPECT_EQ (POSITION (mine).ReplaceValid (other), POSITION (10, none, none, none, none, none, none, none, 90));
    EXPECT_EQ (POSITION::Merge (mine, other), POSITION (mine).FillInvalid (other));
    EXPECT_EQ (POSITION::SelectWhereValidOrZero (other, mine), POSITION (10, 0, none, 0, none, 0, 0, 0, 90));
    EXPECT_EQ (POSITION (mine).SetValidFrom (nullptr), mine);
    EXPECT_EQ (POSITION (mine).InvalidToZero(), POSITION (1, 0, 3, 0, 5, 0, 0, 0, 9));

    const bool mask[] = {true, true, false, false, false, false, false, false, false};
    EXPECT_EQ (POSITION (mine).SetMasked (other, mask), POSITION (10, 20, 3, none, 5, none, none, none, 9));
    EXPECT_EQ (POSITION (mine).FillInvalidMasked (other, mask), POSITION (1, 20, 3, none, 5, none, none, none, 9));
    EXPECT_EQ (POSITION (mine).SetMasked (other, nullptr), mine);
}

TEST (Position, MinimumAndMaximumKeepUnsetAxes)
{
    const POSITION mine (4, none, 4, 4, 4, 4, 4, 4, 4);
    const POSITION other (3, 3, none, 5, 4, infinite, 3, 3, 3);
    EXPECT_EQ (POSITION (mine).SetMin (other), POSITION (3, none, 4, 4, 4, 4, 3, 3, 3));
    EXPECT_EQ (POSITION (mine).SetMax (other), POSITION (4, none, 4, 5, 4, infinite, 4, 4, 4));

    const bool mask[] = {true, true, true, false, false, false, false, false, false};
    const POSITION low = POSITION::Same (1).SetU (none);
    EXPECT_EQ (POSITION (mine).SetMinMasked (other, mask), POSITION (3, none, 4, 4, 4, 4, 4, 4, 4));
    EXPECT_EQ (POSITION (mine).SetMinMaskedOr (other, mask, low), POSITION (3, none, 4, 1, 1, 1, 4, 1, 1));
    EXPECT_EQ (POSITION (mine).SetMinMaskedOr (other, nullptr, low), mine);
}

TEST (Position, MarksOfLowestAndHighest)
{
    const double limit = DBL_MAX / 10.0;
    const POSITION marked (-DBL_MAX, DBL_MAX, limit, -limit, infinite, none, 1, 2, 3);
    EXPECT_EQ (POSITION (marked).LimitsToInvalid(), POSITION (none, none, limit, -limit, none, none, 1, 2, 3));
    EXPECT_EQ (POSITION::Same (-DBL_MAX).ReplaceLimits (POSITION::Same (DBL_MAX), POSITION::Same (5)), POSITION::Same (5));
    EXPECT_TRUE (marked.HasLowest() && marked.HasHighest());
}

TEST (Position, TestsForZeroPassUnsetAxes)
{
    EXPECT_TRUE (POSITION::Invalid().IsZero());
    EXPECT_FALSE (onX (infinite).IsZero());
    EXPECT_FALSE (onX (2e-9).IsZero());
    EXPECT_TRUE (onX (1e-13).ZeroToInvalid().X == 1e-13 && std::isnan (onX (1e-14).ZeroToInvalid().X));
    EXPECT_EQ (POSITION (-5, 1, infinite, none, 0, 0, 0, 0, 0).ClampMagnitude (2), POSITION (-2, 1, 2, none, 0, 0, 0, 0, 0));
}

TEST (Position, GroupsAndPlanes)
{
    const POSITION p (1, 2, 3, 4, 5, 6, 7, 8, 9);
    EXPECT_EQ (p.GetGroup (1), VECTOR (4, 5, 6));
    EXPECT_EQ (p.GetGroup (3), VECTOR::Invalid());
    EXPECT_EQ (POSITION (p).SetGroup (-1, VECTOR()), p);
    EXPECT_EQ (p.WithABC ({0, 0, 0}), POSITION (1, 2, 3, 0, 0, 0, 7, 8, 9));
    EXPECT_EQ (p + VECTOR (1, 1, 1), POSITION (2, 3, 4, 4, 5, 6, 7, 8, 9));
    EXPECT_EQ (p.SwapXYZandUVW(), POSITION (7, 8, 9, 4, 5, 6, 1, 2, 3));
    EXPECT_EQ (POSITION (p).RotateToPlane (1), POSITION (2, 3, 1, 4, 5, 6, 7, 8, 9));
    EXPECT_EQ (POSITION (p).RotateToPlane (2), POSITION (3, 1, 2, 4, 5, 6, 7, 8, 9));
}

TEST (Position, ArcStepsFollowTheCircleToItsExactEnd)
{
    ArcStepperCls arc;
    const POSITION travel = POSITION::Zero().SetZ (5).SetA (90);
    ASSERT_EQ (arc.Init (POSITION (20, 10, 0), {10, 10, 0}, travel, {0, 0, 1}, -pi / 2, 10, 0.01), 36);
    POSITION at;
    int steps = 1;
    while (! arc.Next (at))
    {
        EXPECT_NEAR (at.WithXYZ ({at.X, at.Y, 0}).GetXYZ().Distance ({10, 10, 0}), 10.0, 1e-9);
        ++steps;
    }
    EXPECT_EQ (steps, 36);
    EXPECT_TRUE (at.IsEqual (POSITION (10, 0, 5, 90, 0, 0, 0, 0, 0))) << at.ToString();
    EXPECT_EQ (arc.Init (POSITION(), VECTOR(), travel, {0, 0, 1}, 1, 0.01, 0.01), 0);
    EXPECT_TRUE (arc.Next (at));
}

TEST (Axis, LettersBitsAndDirections)
{
    EXPECT_EQ (axisIndexFromLetter ('x'), -1);
    EXPECT_EQ (axisIndexFromLetterAnyCase ('w'), 8);
    EXPECT_EQ (axisIndexFromLetterAnyCase ('-'), -1);
    EXPECT_EQ (axisBitFromLetterAnyCase ('_'), 0);
    EXPECT_EQ (axisLetterFromIndex (-1), '-');
    EXPECT_EQ (axisLetterFromIndex (8), 'W');
    EXPECT_EQ (axisLetterFromIndex (9), '\0');
    EXPECT_EQ (dirBitFromLetter ('Y', true), 0x8);
    EXPECT_EQ (dirBitFromLetter ('Y', false), 0x4);

    char letter;
    int sign, index;
    dirBitToAxis (0x8000, letter, sign, index);
    EXPECT_TRUE (letter == 'V' && sign == 1 && index == 7);
    dirBitToAxis (0x3, letter, sign, index);
    EXPECT_TRUE (letter == '?' && sign == 0 && index == -1);

    POSITION signs;
    dirMaskToUnitValues (0x10001, signs.values);
    EXPECT_EQ (signs, POSITION (-1, 0, 0, 0, 0, 0, 0, 0, -1));
    EXPECT_EQ (dirMaskFromSigns (signs.values), 0x10001);
    dirMaskToUnitValues (0x3, signs.values);
    EXPECT_TRUE (signs.IsZero());
    EXPECT_EQ (dirMaskFromSignsTol (POSITION (1, 1.5, -1, none, 0, 0, 0, 0, 0).values, 1.0), 0x8);

    for (const auto& [command, mask] : std::map<int, int>{
             {1000, 0}, {1001, 0x1}, {1018, 0x20000}, {1021, 0x6}, {1024, 0x9000}, {1027, 0x1}, {1052, 0xa000}, {1053, 0}})
        EXPECT_EQ (jogDirections (command), mask) << command;
}
