#include "machine/Transform.h"
#include "interpreter/state/WarpPoints.h"

#include <gtest/gtest.h>

using namespace Interpreter;

TEST (Transform, LaterStepsActLater)
{
    TransformCls t;
    EXPECT_FALSE (t.IsActive());
    EXPECT_TRUE (t.Scale (2, 1, 1));
    EXPECT_TRUE (t.Translate (1, 0, 0));
    EXPECT_EQ (t.Apply (POSITION (1, 0, 0)).X, 3.0);
    EXPECT_EQ (t.ApplyInverse (POSITION (3, 0, 0)).X, 1.0);

    t.SetIdentity();
    t.Translate (1, 0, 0);
    t.Scale (2, 1, 1);
    EXPECT_EQ (t.Apply (POSITION (1, 0, 0)).X, 4.0);
}

TEST (Transform, RefusesWhatCannotBeUndone)
{
    TransformCls t;
    t.Translate (1, 2, 3);
    EXPECT_FALSE (t.Scale (0, 1, 1));
    const double flat[12] = {1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0};
    EXPECT_FALSE (t.SetAffine (flat));
    EXPECT_FALSE (TransformCls::IsInvertible (flat));
    EXPECT_FALSE (t.Translate (std::numeric_limits<double>::quiet_NaN(), 0, 0));
    EXPECT_EQ (t.Apply (POSITION()).Z, 3.0);
    EXPECT_EQ (t.ApplyInverse (POSITION (1, 2, 3)).Z, 0.0);

    EXPECT_FALSE (t.Translate (0, 0, 0));
    EXPECT_FALSE (t.Scale (1, 1, 1));
    EXPECT_FALSE (t.Mirror (false, false, false));
    EXPECT_TRUE (t.Rotate (0, 0, 0));
}

TEST (Transform, GivesItsRotationBack)
{
    TransformCls t;
    ASSERT_TRUE (t.Rotate (20, -30, 40));
    EXPECT_NEAR (t.GetRotX(), 20.0, 1e-9);
    EXPECT_NEAR (t.GetRotY(), -30.0, 1e-9);
    EXPECT_NEAR (t.GetRotZ(), 40.0, 1e-9);
    const POSITION p (1, 2, 3, 4, 5, 6, 7, 8, 9);
    EXPECT_TRUE (t.ApplyInverse (t.Apply (p)).IsEqual (p));

    t.SetIdentity();
    t.Rotate (0, 0, 90);
    EXPECT_TRUE (t.Apply (POSITION (1, 0, 0)).IsEqual (POSITION (0, 1, 0)));
}

TEST (Transform, FitsMeasuredPoints)
{
    const VECTOR from[] = {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {10, 10, 0}};
    const VECTOR to[] = {{5, 1, 0}, {5, 21, 0}, {-15, 1, 0}, {-15, 21, 0}}; // turned by 90 degrees, doubled, moved
    double out[15];
    ASSERT_TRUE (TransformCls::AffineFit (from, 4, to, 4, out));
    const double expected[] = {0, -2, 5, 2, 0, 1};
    for (int i = 0; i < 6; ++i)
        EXPECT_NEAR (out[5 * (i % 3) + 3 + i / 3], expected[i], 1e-9) << i;

    const VECTOR line[] = {{0, 0, 0}, {1, 1, 0}, {2, 2, 0}};
    EXPECT_FALSE (TransformCls::AffineFit (line, 3, line, 3, out));
    EXPECT_FALSE (TransformCls::AffineFit (line, 3, line, 2, out));

    // On a machine's table: lines in any direction, and a small part far from zero.
    for (int degrees = 1; degrees < 180; ++degrees)
    {
        const double x = std::cos (degrees * 0.01745), y = std::sin (degrees * 0.01745);
        const VECTOR edge[] = {
            {900 + 17 * x, 700 + 17 * y, 0}, {900 + 330 * x, 700 + 330 * y, 0}, {900 + 777 * x, 700 + 777 * y, 0}};
        EXPECT_FALSE (TransformCls::AffineFit (edge, 3, edge, 3, out)) << degrees;
    }
    const VECTOR part[] = {{1500, 900, 0}, {1500.5, 900, 0}, {1500, 900.4, 0}};
    ASSERT_TRUE (TransformCls::AffineFit (part, 3, part, 3, out));
    EXPECT_NEAR (out[3], 1.0, 1e-9);
    EXPECT_NEAR (out[13], 0.0, 1e-6);
}

namespace
{

WarpPointsCls surface (std::initializer_list<VECTOR> points)
{
    WarpPointsCls warp;
    for (const VECTOR& point : points)
        warp.Add (POSITION (point));
    return warp;
}

double heightAt (const WarpPointsCls& warp, double x, double y)
{
    double offset = -1.0;
    return warp.GetZOffset ({x, y, 0}, offset) ? offset : -999.0;
}

} // namespace

TEST (WarpPoints, HeightsBetweenPoints)
{
    const WarpPointsCls warp = surface ({{0, 0, 0}, {10, 0, 1}, {0, 10, 2}, {10, 10, 3}});
    EXPECT_DOUBLE_EQ (heightAt (warp, 5, 5), 1.5);
    EXPECT_DOUBLE_EQ (heightAt (warp, 0, 0), 0.0);
    EXPECT_DOUBLE_EQ (heightAt (warp, 2.5, 0), 0.25);
    EXPECT_EQ (heightAt (surface ({{0, 0, 0}, {10, 0, 1}}), 5, 0), -999.0);
}

TEST (WarpPoints, StaysWithinTheMeasuredHeights)
{
    // All but on a line: a plain interpolation gives some -250 mm here.
    EXPECT_EQ (heightAt (surface ({{0, 0.01, 0.1}, {100, 0, 0}, {-0.01, 50, 0}}), -0.005, 0.005), 0.0);
    // On a diagonal: the height at the nearest place of the line.
    const WarpPointsCls diagonal = surface ({{0, 0, 0}, {10, 10, 1}, {20, 20, 2}});
    EXPECT_DOUBLE_EQ (heightAt (diagonal, 5, 6), 0.55);
}

TEST (WarpPoints, NoPartOfAMoveIsLost)
{
    std::vector<POSITION> pieces;
    double end = -1.0;
    const WarpPointsCls warp = surface ({{0, 0, 0}, {10, 0, 1}, {0, 10, 2}, {10, 10, 3}});
    warp.SplitMove (pieces, POSITION (0, 0, 0), POSITION (10, 0, 0), true, end, 2.0);
    ASSERT_EQ (pieces.size(), 5u);
    for (size_t i = 0; i < pieces.size(); ++i)
        EXPECT_TRUE (pieces[i].IsEqual (POSITION (2.0 * i + 2.0, 0, 0.2 * i + 0.2))) << i;
    EXPECT_EQ (end, 1.0);

    for (const bool split : {false, true})
    {
        pieces.clear();
        surface ({{0, 0, 0}, {10, 10, 1}, {20, 20, 2}})
            .SplitMove (pieces, POSITION(), POSITION (5, 5, 0), split, end, split ? 20.0 : 1.0);
        ASSERT_EQ (pieces.size(), 1u);
        EXPECT_DOUBLE_EQ (pieces[0].Z, 0.5);
        EXPECT_DOUBLE_EQ (end, 0.5);
    }
}
