/*
 * Checks the plane and space geometry of VECTOR and its free helper functions against values that
 * can be worked out by hand. The cases lean on the edges: zero lengths, missing coordinates, level
 * lines and rounding near a cosine of 1. Matrix rotations are held against the direct rotations
 * about each axis, so that both keep the same sense of turning.
 */
#include "core/Vector.h"

#include <gtest/gtest.h>

namespace
{
// Marks a coordinate that isn't given. NaN differs from itself, so the comparisons of whole
// vectors below pass only because VECTOR treats two missing coordinates as equal.
constexpr double none = std::numeric_limits<double>::quiet_NaN();
}

TEST (Vector, DirectionAngles)
{
    const struct
    {
        double x, y, angle;
    } cases[] = {{1, 0, 0},   {1, 1, pi / 4},       {0, 1, pi / 2},      {-1, 1, 3 * pi / 4},
                 {-1, 0, pi}, {-1, -1, 5 * pi / 4}, {0, -1, 3 * pi / 2}, {1, -1, 7 * pi / 4}};
    for (const auto& c : cases)
    {
        // Angles run from 0 up to 2 pi, not from -pi to pi: (0, -1) gives 3 pi / 2.
        EXPECT_NEAR (angleFromXY (c.x, c.y), c.angle, 1e-12) << c.x << "," << c.y;
        EXPECT_NEAR (angleFromXYf (float (c.x), float (c.y)), c.angle, 1e-6) << c.x << "," << c.y;
    }
    // Without a direction the double version answers NaN, the float version 0.
    EXPECT_TRUE (std::isnan (angleFromXY (0, 0)));
    EXPECT_EQ (angleFromXYf (0, 0), 0.0f);
}

TEST (Vector, AnglesBetween)
{
    const VECTOR x (1, 0, 0);
    EXPECT_NEAR (x.AngleTo ({-1, 0, 0}), pi, 1e-12);
    EXPECT_TRUE (std::isnan (x.AngleTo ({0, 0, 0})));
    bool outOfRange = true;
    const VECTOR v (0.1, 0.7, 0.3);
    // Rounding can lift the cosine of a vector with itself just above 1. That must give neither
    // NaN nor an alarm.
    EXPECT_NEAR (v.AngleToChecked (v, outOfRange), 0.0, 1e-7);
    EXPECT_FALSE (outOfRange);
    // The corner is the last argument: from (1, 1) the arms go to (2, 1) and (1, 2).
    EXPECT_NEAR (VECTOR (2, 1, 0).AngleAt ({1, 2, 0}, {1, 1, 0}), pi / 2, 1e-12);
}

TEST (Vector, LengthsOfZero)
{
    EXPECT_EQ (VECTOR (3, 4, 0).Normalize (10), VECTOR (6, 8, 0));
    EXPECT_EQ (VECTOR().Normalize (1), VECTOR());
    EXPECT_EQ (VECTOR().Normalized (1), VECTOR());
    // The missing y is left out: the square root of 3 * 3 + 4 * 4 is 5.
    EXPECT_EQ (VECTOR (1, none, 5).DistanceValid ({4, 7, 9}), 5.0);
}

TEST (Vector, RotationAboutAnAxisIsCounterClockwise)
{
    double matrix[16];
    VECTOR (0, 0, 1).RotationMatrix (pi / 2, matrix);
    EXPECT_TRUE (VECTOR (1, 0, 5).Transformed (matrix).IsEqual ({0, 1, 5}));
    EXPECT_TRUE (VECTOR (1, 0, 5).RotatedZ (pi / 2).IsEqual ({0, 1, 5}));
    VECTOR (0, 1, 0).RotationMatrix (0.3, matrix);
    EXPECT_TRUE (VECTOR (1, 2, 3).Transformed (matrix).IsEqual (VECTOR (1, 2, 3).RotatedY (0.3)));
    VECTOR (1, 0, 0).RotationMatrix (0.3, matrix);
    EXPECT_TRUE (VECTOR (1, 2, 3).Transformed (matrix).IsEqual (VECTOR (1, 2, 3).RotatedX (0.3)));
}

TEST (Vector, PointsAtAHeightAndCrossings)
{
    const VECTOR a (0, 0, 0), b (10, 20, 10);
    // Height 5 is halfway from 0 to 10. The result lies in the plane, with z 0.
    EXPECT_EQ (VECTOR::AtZ (a, b, 5), VECTOR (5, 10, 0));
    EXPECT_EQ (VECTOR::AtZ (a, b, 10), VECTOR (10, 20, 0));
    // A level line never reaches height 3, so its middle is taken.
    EXPECT_EQ (VECTOR::AtZ (a, {10, 20, 0}, 3), VECTOR (5, 10, 0));
    EXPECT_EQ (VECTOR::AtZ (b, {0, 0, 0}, 5), VECTOR (10, 20, 0));
    EXPECT_EQ (lineIntersection ({0, 0, 0}, {2, 2, 0}, {0, 2, 0}, {2, 0, 0}), VECTOR (1, 1, none));
    // Each line is given by a point and an angle: 45 degrees from (0, 0) and 135 degrees from (4,
    // 0) meet at (2, 2).
    EXPECT_TRUE (lineIntersectionAngles ({0, 0, 0}, {4, 0, 0}, pi / 4, 3 * pi / 4).IsEqual ({2, 2, none}));
}

TEST (Vector, Text)
{
    EXPECT_EQ (VECTOR (1.5, -0.25, 100).ToShortString(), "X1.5 Y-0.25 Z100");
    // The space belongs to the coordinate before it, so it stays when z is missing.
    EXPECT_EQ (VECTOR (1, 2, none).ToShortString(), "X1 Y2 ");
    EXPECT_EQ (VECTOR (none, none, 7.25).ToShortString(), "Z7.25");
    EXPECT_EQ (VECTOR (1, 2, 3).ToString(), "X1.000000 Y2.000000 Z3.000000");
}
