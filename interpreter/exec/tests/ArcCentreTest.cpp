/*
 * Checks FindArcCentre, which works out the centre of an arc from the words of its block and gives
 * back an empty text, or the message that says why the words do not fit.
 */
#include "interpreter/exec/ArcCentre.h"

#include <gtest/gtest.h>

using namespace Interpreter;

// Marks a word that the block does not give; zero could not, because it is a valid coordinate and
// offset.
static constexpr double no = std::numeric_limits<double>::quiet_NaN();

TEST (ArcCentre, LiesOnTheSideThatRadiusAndDirectionName)
{
    // Half the chord is 1, so a radius of 1.5 puts the centre sqrt(2.25 - 1) = 1.118 beside it.
    // Changing the sign of radius or turns changes the side, changing both keeps it. A radius of
    // 0.996 still passes, with the centre on the chord, while 0.994 is refused below.
    const struct
    {
        double radius;
        int turns;
        double y;
    } cases[] = {{1.5, 1, 1.118}, {-1.5, 1, -1.118}, {1.5, -1, -1.118}, {-1.5, -1, 1.118}, {1.0, 1, 0.0}, {0.996, -1, 0.0}};

    for (const auto& c : cases)
    {
        VECTOR centre;
        EXPECT_EQ (FindArcCentre ({0, 1, {2, 0, no}, {0, 0, 0}, {2, 0, 5}, c.radius, c.turns, {no, no, no}}, centre), "");
        EXPECT_NEAR (centre.X, 1.0, 1e-9);
        EXPECT_NEAR (centre.Y, c.y, 1e-3) << c.radius << " " << c.turns;
        EXPECT_EQ (centre.Z, 5.0);
    }
}

TEST (ArcCentre, FollowsThePlane)
{
    VECTOR centre;
    // ZX: K goes with Z, I with X
    EXPECT_EQ (FindArcCentre ({2, 1, {no, no, no}, {10, 3, 20}, {10, 4, 20}, no, 1, {2, no, no}}, centre), "");
    EXPECT_TRUE (centre.IsEqual ({12, 4, 20})) << centre.ToShortString();
    EXPECT_EQ (FindArcCentre ({1, 0, {no, no, no}, {0, 0, 0}, {0, 0, 0}, no, 1, {no, 3, 4}}, centre), "");
    EXPECT_TRUE (centre.IsEqual ({0, 3, 4})) << centre.ToShortString();
}

TEST (ArcCentre, RefusesWordsThatDoNotFit)
{
    const struct
    {
        ArcCentreWords words;
        const char* message;
    } cases[] = {
        {{0, 1, {1, 0, 0}, {}, {1, 0, 0}, 1, 1, {1, no, no}}, "Arc with IJK and R at same time is not valid"},
        {{0, 1, {1, 0, 0}, {}, {1, 0, 0}, no, 1, {no, no, no}}, "Arc without IJK or R is not valid"},
        {{0, 0, {1, 0, 0}, {}, {1, 0, 0}, no, 1, {1, no, no}}, "Arc without J is not valid in absolute mode"},
        {{2, 1, {1, 0, 0}, {}, {1, 0, 0}, no, 1, {no, 1, no}}, "Arc with J word is invalid in ZX plane"},
        {{0, 1, {no, no, 1}, {}, {0, 0, 1}, 2, 1, {no, no, no}}, "Arc with R and without words X or Y is not valid in XY plane"},
        {{0, 1, {0, 0, no}, {}, {0, 0, 0}, 2, 1, {no, no, no}}, "Arc with same start and end position is not valid"},
        {{0, 1, {2, 0, no}, {}, {2, 0, 0}, 0.994, 1, {no, no, no}},
         "Arc radius is too small to reach end position \n\n    Radius: 0.994\n    Half distance: 1"},
    };
    VECTOR centre;
    for (const auto& c : cases)
        EXPECT_EQ (FindArcCentre (c.words, centre), c.message);
}
