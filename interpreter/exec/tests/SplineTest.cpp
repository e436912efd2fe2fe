/*
 * Compares the moves queued for spline codes with curves computed here from control points.
 * CurvePoint gives the reference, and the first test measures the end of each queued piece against
 * it. The other tests check the time the pieces take together and the messages for incomplete or
 * misplaced words.
 */
#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

/** The point of a Bezier curve. */
static VECTOR CurvePoint (std::vector<VECTOR> points, double t)
{
    // Each pass blends neighbours and drops one point until a single one is left, working in the
    // by-value copy. With (0,0), (5,-3), (10,5) and t = 0.5 the passes give (2.5,-1.5), (7.5,1)
    // and then (5,-0.25). The list must not be empty.
    while (points.size() > 1)
    {
        for (size_t i = 0; i + 1 < points.size(); ++i)
            points[i] = VECTOR::Lerp (points[i], points[i + 1], t);
        points.pop_back();
    }
    return points[0];
}

TEST (Splines, FollowTheirControlPoints)
{
    const struct
    {
        const char* program;
        std::vector<VECTOR> points; // of the last curve, in machine coordinates
    } cases[] = {
        {"G5 X10 Y0 I2 J2 P-2 Q2", {{0, 0, 0}, {2, 2, 0}, {8, 2, 0}, {10, 0, 0}}},
        {"G5 X10 Y0 I2 J2 P-2 Q2\nG5 X20 Y0 P-2 Q2", {{10, 0, 0}, {12, -2, 0}, {18, 2, 0}, {20, 0, 0}}},
        {"G91 G5.1 X10 Y5 I5 J-3", {{0, 0, 0}, {5, -3, 0}, {10, 5, 0}}},
        {"G20 G5.1 X1 I0.5 J1", {{0, 0, 0}, {12.7, 25.4, 0}, {25.4, 0, 0}}},
        {"G18 G5.1 Z10 X4 K3 I3", {{0, 0, 0}, {3, 0, 3}, {4, 0, 10}}},
        {"G19 G5.1 Y10 Z4 J3 K3", {{0, 0, 0}, {0, 3, 3}, {0, 10, 4}}},
        {"G92 X-5\nG5.1 X5 Y0 I5 J5", {{0, 0, 0}, {5, 5, 0}, {10, 0, 0}}},
        {"G92 X-5\nG53 G5.1 X10 Y0 I5 J5", {{0, 0, 0}, {5, 5, 0}, {10, 0, 0}}},
        {"G51 I2 J1\nG5.1 X5 Y0 I5 J5", {{0, 0, 0}, {10, 5, 0}, {10, 0, 0}}}, // cut into lines
        {"G5.2 X2 Y2 P1 L4\nX8 Y2 P1\nX10 Y0 P1\nG5.3", {{0, 0, 0}, {2, 2, 0}, {8, 2, 0}, {10, 0, 0}}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (std::string ("F100 ") + c.program), -1) << c.program << "\n" << runner.errors.GetText (true);
        EXPECT_TRUE (runner.state.machinePosition.GetXYZ().Distance (c.points.back()) < 1e-6) << c.program;

        std::vector<VECTOR> curve;
        for (int i = 0; i <= 2000; ++i)
            curve.push_back (CurvePoint (c.points, i / 2000.0));
        int pieces = 0;
        VECTOR last = c.points.front();
        for (const auto& record : runner.machine.records)
        {
            // Record lines count from zero, so the number of line breaks is the index of the last
            // line. Earlier curves are left out this way, and a G5.2 block is found at its G5.3.
            if (! record.IsMove() || record.line != std::count (c.program, c.program + std::strlen (c.program), '\n'))
                continue;
            const VECTOR start (record.move.startPosition), end (record.move.endPosition);
            EXPECT_LT (start.Distance (last), 1e-9) << c.program;
            double nearest = 1e9;
            for (const VECTOR& point : curve)
                nearest = std::min (nearest, end.Distance (point));
            EXPECT_LT (nearest, 0.05) << c.program << end.ToString();
            last = end;
            ++pieces;
        }
        // Piece ends alone would also fit one long chord, so at least eight pieces are asked for.
        EXPECT_GT (pieces, 7) << c.program;
    }
}

TEST (Splines, TakeTheTimeOfOneMove)
{
    ProgramRunner runner;
    // F2 under G93 means half a minute for the whole curve, hence 30 seconds over all pieces. If
    // each piece took F2 for itself, the sum would grow with their number.
    ASSERT_EQ (runner.Run ("G0 A45\nG93 G5 F2 X10 Y0 I2 J2 P-2 Q20"), -1) << runner.errors.GetText (true);
    double seconds = 0.0;
    for (const auto& record : runner.machine.records)
        if (record.IsMove() && record.type != MotionCmd::MoveTraverse)
        {
            seconds += record.move.groupLength[0] / record.move.speed;
            EXPECT_EQ (record.move.endPosition[3], 45.0);
        }
    EXPECT_NEAR (seconds, 30.0, 0.1);
}

TEST (Splines, RefuseWhatIsNoCurve)
{
    // The start counts as a control point: L3 with one G5.2 point has two and is refused, with two
    // points it has three and passes, so there the second G5.3 fails.
    const struct
    {
        const char* program;
        const char* message;
    } cases[] = {
        {"G5 X10 Y0 I2 P-2 Q2", "Spline move without J value is not valid"},
        {"G5 X10 Y0 I2 J2 P-2", "Spline move without Q value is not valid"},
        {"G5 X10 Z1 I1 J1 P1 Q1", "Z is invalid in XY plane"},
        {"G18 G5 Z10 X1 I1 K1 P1", "Spline move without R value is not valid"},
        {"G5.2 X1 Y1 P1\nX2 Y2", "Spline move with negative or zero weight is not valid"},
        {"G5.2 X1 Y1 P1\nG18 G5.2 X2 Z2 P1", "Spline move is not valid (ZX)"},
        {"G5.2 X1 P1", "Spline move without Y value is not valid"},
        {"G5.2 X1 Y1 P1 L3\nG5.3", "Spline move number of control points must be at least equal to the order"},
        {"G5.2 X1 Y1 P1 L3\nX2 Y1 P1\nG5.3\nG5.3", "Cannot use G5.3 without G5.2 first"},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        EXPECT_EQ (runner.Run (std::string ("F100 ") + c.program), 1) << c.program;
        EXPECT_EQ (runner.Error(), c.message) << c.program;
    }
}
