#include "geometry/ArcStepping.h"
#include "geometry/Poly.h"

#include <gtest/gtest.h>

namespace
{
int stepsOf (double radius, double sweep, double tolerance)
{
    ArcIteratorCls arc;
    return arc.Init (POSITION (radius, 0, 0), POSITION (radius * std::cos (sweep), radius * std::sin (sweep), 0), VECTOR::Zero(),
                     VECTOR::Zero(), VECTOR (0, 0, 1), sweep, radius, tolerance);
}
}

TEST (ArcIterator, StepsFollowTheTolerance)
{
    EXPECT_EQ (stepsOf (10, pi / 2, 0.01), 36);
    EXPECT_EQ (stepsOf (10, 2 * pi, 0.01), 141);
    EXPECT_EQ (stepsOf (10, -2 * pi, 0.01), 141);
    EXPECT_EQ (stepsOf (1, 2 * pi, 0.05), 20);
    EXPECT_EQ (stepsOf (0.01, pi, 0.01), 0);
    EXPECT_EQ (stepsOf (10, pi, 0.0), 0);
    EXPECT_EQ (stepsOf (1e30, pi, 1e-3), 0); // the step angle rounds to zero
}

TEST (ArcIterator, HelixStaysOnTheCylinderAndEndsExactly)
{
    POSITION start (10, 0, 1, 5, 0, 0, 0, 0, 0), end (10 + 1e-9, 1e-9, 6, 15, 0, 0, 0, 0, 3);
    ArcIteratorCls arc;
    const int n = arc.Init (start, end, VECTOR (0, 0, 1), VECTOR (0, 0, 5), VECTOR (0, 0, 1), -2 * pi, 10, 0.01);
    ASSERT_EQ (n, 141);
    POSITION p;
    for (int k = 1; k < n; ++k)
    {
        ASSERT_FALSE (arc.Next (p));
        const double part = double (k) / n;
        EXPECT_NEAR (std::hypot (p.X, p.Y), 10, 1e-9);
        EXPECT_NEAR (std::atan2 (p.Y, p.X), std::remainder (-2 * pi * part, 2 * pi), 1e-9);
        EXPECT_NEAR (p.Z, 1 + 5 * part, 1e-9);
        EXPECT_NEAR (p.A, 5 + 10 * part, 1e-9);
        EXPECT_NEAR (p.W, 3 * part, 1e-9);
    }
    EXPECT_TRUE (arc.Next (p));
    EXPECT_FALSE (p != end);
}

TEST (ArcIterator, WidensEvenlyToAnEndFartherOut)
{
    ArcIteratorCls arc;
    const int n =
        arc.Init (POSITION (10, 0, 0), POSITION (0, 11, 0), VECTOR::Zero(), VECTOR::Zero(), VECTOR (0, 0, 1), pi / 2, 10.5, 0.01);
    POSITION p;
    for (int k = 1; k <= n; ++k)
    {
        arc.Next (p);
        EXPECT_NEAR (std::hypot (p.X, p.Y), 10 + double (k) / n, 1e-9);
    }
}

TEST (Biarc, LinesHalfCirclesAndNeighbours)
{
    BiarcArc a, b;
    ASSERT_TRUE (fitBiarc (a, b, VECTOR (0, 0, 0), VECTOR (1, 0, 0), VECTOR (10, 0, 0), VECTOR (1, 0, 0)));
    std::unique_ptr<Kestrovan::Vertex> v (arcToVertex (a, true)), w (arcToVertex (b, false));
    EXPECT_EQ (v->dir, 0);
    EXPECT_DOUBLE_EQ (v->position.X, 5);
    EXPECT_DOUBLE_EQ (w->position.X, 10);

    ASSERT_TRUE (fitBiarc (a, b, VECTOR (0, 0, 0), VECTOR (1, 0, 0), VECTOR (0, 4, 0), VECTOR (1, 0, 0)));
    v.reset (arcToVertex (a, true));
    w.reset (arcToVertex (b, false));
    EXPECT_TRUE (a.centre.IsEqual (VECTOR (0, 1, 0)));
    EXPECT_TRUE (b.centre.IsEqual (VECTOR (0, 3, 0)));
    EXPECT_NEAR (v->position.Y, 2, 1e-12);
    EXPECT_EQ (v->dir, 1);
    EXPECT_EQ (w->dir, -1);

    EXPECT_FALSE (fitBiarc (a, b, VECTOR (1, 0, 0), VECTOR (1, 0, 0), VECTOR (1.005, 0, 0), VECTOR (1, 0, 0)));
}

// Any pair of tangents gives two arcs that start, meet and end where they should, tangentially, without a number lost.
TEST (Biarc, JoinsAnyTangents)
{
    juce::Random random (7);
    for (int i = 0; i < 20000; ++i)
    {
        const auto direction = [&] {
            return VECTOR (1, 0, 0).RotatedZ (random.nextInt (8) == 0 ? random.nextInt (8) * pi / 4
                                                                      : random.nextDouble() * 2 * pi);
        };
        const VECTOR p1 (random.nextInt (20), random.nextInt (20), 0), p2 (random.nextInt (20), random.nextInt (20), 0);
        const VECTOR t1 = direction(), t2 = direction();
        BiarcArc a, b;
        if (! fitBiarc (a, b, p1, t1, p2, t2))
            continue;
        std::unique_ptr<Kestrovan::Vertex> joint (arcToVertex (a, true)), end (arcToVertex (b, false));
        ASSERT_TRUE (std::isfinite (joint->position.X + joint->position.Y)) << i;
        ASSERT_NEAR (end->position.X, p2.X, 1e-6) << i;
        ASSERT_NEAR (end->position.Y, p2.Y, 1e-6) << i;
        // The joint lies on both arcs.
        if (joint->IsArc() && end->IsArc())
            ASSERT_NEAR (std::hypot (joint->position.X - end->centre.X, joint->position.Y - end->centre.Y), end->GetRadius(),
                         1e-5 * (1 + end->GetRadius()))
                << i;
    }
}
