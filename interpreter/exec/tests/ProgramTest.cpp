/*
 * Checks the G-code interpreter from outside: short programs go through a ProgramRunner, and the
 * tests compare the records its machine received, the interpreter state left behind, the preview
 * path or the gathered statistics with values worked out by hand. Settings, warp points and
 * options are put in place before the run that needs them. In these tests Run gives -1 for a
 * program that went through and 1 for a refused one. Most tests loop over a table with a new
 * runner for each row, so modes and offsets of one program can't leak into the next.
 */
#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

TEST (Program, MovesEndWhereItsWordsSay)
{
    // Omitted axes are expected at 0. Worked rows: G51 X10 P2 takes X11 to 10 + 2 * (11 - 10) = 12
    // and Y1, whose centre is 0, to 2. G10 L2 P3 X100 R90 first turns X10 Y0 to X0 Y10, then adds
    // X100, which gives X100 Y10. In G18 the polar angle counts from Z towards X, so @2 ^90 ends
    // at X2.
    const struct
    {
        const char* program;
        // In millimetres whatever the program's units: G20 X1 is 25.4, and X10 as a diameter under
        // G7 is 5.
        POSITION machine;
    } cases[] = {
        {"G0 X10 Y5\nG91 G1 F100 X1 Z-2", {11, 5, -2}},
        {"G20 G0 X1 Y-2\nG21 G0 Z3", {25.4, -50.8, 3}},
        {"G7 G0 X10", {5, 0, 0}},
        {"G91 G20 G1 F10 X1 A90\nG90.2 A45", {25.4, 0, 0, 45, 0, 0, 0, 0, 0}},
        // polar words
        {"G0 @10 ^90", {0, 10, 0}},
        {"G0 X3 Y4\nG1 F100 ^45", {5 / std::sqrt (2.0), 5 / std::sqrt (2.0), 0}},
        {"G0 X1 Y1\nG91 G0 @5 ^0", {6, 1, 0}},
        {"G16 G0 X10 Y30", {10 * std::cos (pi / 6), 5, 0}},
        {"G19 G0 Y10\nG91 G0 ^90", {0, 0, 10}},
        {"G18 G0 @2 ^90", {2, 0, 0}},
        // an axis takes a new offset when it is programmed next
        {"G10 L1 P2 Z50\nG0 Z5\nG43 H2\nG0 X1", {1, 0, 5}},
        {"G10 L1 P2 Z50\nG0 Z5\nG43 H2\nG0 Z1", {0, 0, 51}},
        {"G10 L1 P2 Z50\nG44 H2\nG0 Z1", {0, 0, -49}},
        {"G43.1 Z-1.5\nG0 Z1", {0, 0, -0.5}},
        {"G0 X10\nG92 X0\nG0 X5\nG92.1\nG0 Y1", {15, 1, 0}},
        {"G10 L2 P3 X100 R90\nG56\nG0 X10 Y0", {100, 10, 0}},
        {"G52 X5\nG0 X1\nG52.1\nG0 X2", {2, 0, 0}},
        // scaling and rotation
        {"G51 X10 P2\nG0 X11 Y1", {12, 2, 0}},
        {"G51 I-1\nG0 X3 Y3", {-3, 3, 0}},
        {"G68 X10 Y0 R90\nG0 X20 Y0", {10, 10, 0}},
        {"G10 L3 X1 Y0 Z0 A0 B1 C0 I10 J0 K-2\nG0 X1 Y1 Z1\nG0 X5", {15, 1, -1}},
        // a tool is as long as it is, however its program is scaled and turned
        {"G10 L3 X1 Y0 Z0 A0 B1 C0 U0 V0 W0.5 I0 J0 K0\nG43.1 Z50\nG0 Z10\nG0 X1", {1, 0, 55}},
        {"G10 L2 P1 R90\nG54\nG10 L3 X0 Y1 Z0 A-1 B0 C0 I0 J0 K0\nG43.1 X5\nG0 X10 Y0", {-5, 0, 0}},
        // only the programmed axes move, whatever brought the machine there
        {"G10 L3 X1 Y0 Z0 A0 B1 C0 I10 J0 K0\nG0 X5\nG53 G0 X30\nG0 Y1", {30, 1, 0}},
        {"G0 X5\nG10 L3 X0 Y1 Z0 A-1 B0 C0 I0 J0 K0\nG0 Z1\nM55 P0\nG0 Y2", {5, 2, 1}},
        // machine coordinates
        {"G10 L2 P1 X7\nG54\nG53 G0 X1\nG91 G53 G0 X1", {2, 0, 0}},
        {"G1 F100 H2 E5", {0, 0, 5}},
        {"G1 F100 H2E-1.5", {0, 0, -1.5}},
        {"G92 H2 E5\nG0 Z6", {0, 0, 1}},
        {"G28.1 Z30\nG0 X5 Y5\nG28 Z10", {5, 5, 30}},
        {"G10 L9 X100\nG91 G0 X1", {101, 0, 0}},
        // after G28 and G53 the program's own motion and coordinates go on
        {"G0 X10 Z-5\nG91 G28 Z0\nG90 X30 Y20", {30, 20, 0}},
        {"G92 X-10\nG53 G0 X0\nG0 X-9", {1, 0, 0}},
    };

    for (const auto& c : cases)
    {
        ProgramRunner runner;
        EXPECT_EQ (runner.Run (c.program), -1) << c.program << "\n" << runner.errors.GetText (true);
        EXPECT_TRUE (runner.state.machinePosition.IsEqualTol (c.machine, 1e-6)) << c.program << "\n"
                                                                                << runner.state.machinePosition.ToString();
        // The stored work position has to agree with the machine position taken back through all
        // offsets, even for axes that didn't move. After G43 H2 with Z50 and a move in X alone,
        // the machine stays at Z5 and the work reading becomes Z-45.
        EXPECT_TRUE (runner.state.ToWork (runner.state.machinePosition).IsEqualTol (runner.state.workPosition, 1e-6))
            << c.program;

        // The same without a machine.
        ProgramRunner preview;
        // Here the end is taken from the last point of the drawn path, so an empty path must stop
        // the test before back() is called.
        EXPECT_EQ (preview.Preview (c.program), -1) << c.program << "\n" << preview.errors.GetText (true);
        ASSERT_FALSE (preview.path.points.empty());
        EXPECT_TRUE (preview.path.points.back().end.IsEqualTol (c.machine, 1e-6)) << c.program;
    }
}

TEST (Program, RefusesWhatHasNoMeaning)
{
    // Several rows sit just past a bound: P33 of 32 outputs, H3 of 2 buses, D481 of 480 bytes. In
    // the G10 L3 row the X and A vectors, (2,0,0) and (4,0,0), are parallel and span no plane. In
    // the G2 row the start is 100 from the centre and the end 102.9.
    const struct
    {
        const char* program;
        // Only the beginning of the error text; whatever the interpreter appends to it is not
        // compared.
        const char* message;
    } cases[] = {
        {"G1 F0 X1", "Feed rate must be positive"},
        {"S-1", "Spindle speed must be positive"},
        {"T1000", "Tool number is not valid"},
        {"G91 G0 ^30", "Polar distance is required if at origin"},
        {"G0 @5", "Polar angle is required if at origin"},
        {"G1 F100 H1 X3", "Words 'H' and 'AXIS' can not be used at same time"},
        {"G1 F100 H1", "Word 'H' without required 'E' word"},
        {"G93 G1 X1", "Inverse time move without F word is not valid"},
        {"G51 P0", "Invalid number P"},
        {"G41.1 D4294967295", "Invalid number D"},
        {"G51 I0 J1", "Invalid number I"},
        {"G10 L5 P1", "Settings number is not valid"},
        {"G10 L3 X2 Y0 Z0 A4 B0 C0 I0 J0 K0", "Transformation is not valid"},
        {"G54.1 P994", "Coordinate system number is not valid"},
        {"G33 Z-10 K0", "Feed rate must be positive"},
        {"M62 P33 Q1", "Value P must be between 1 and 32"},
        {"M64 H3 Q1", "Value H must be between 1 and 2"},
        {"M64 H1 Q100 E-4", "Maximum data size is 480"},
        {"M65 H1 Q100 E4 R2000 D481", "Maximum data size is 480"},
        {"G41.1 D2\nG38.2 Z-1", "Tool compensation can not be used with G38.2"},
        {"G41.1 D2\nG28 Z1", "Tool compensation can not be used with G28"},
        {"G41.1 D2\nG18", "Tool compensation can not be used with Plane ZX"},
        {"G0 X100\nG2 X-102.9 I-100 F100", "Arc radius to end point"},
        {"G2 I0 J0 F100", "Arc with zero radius is invalid"},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        EXPECT_EQ (runner.Run (c.program), 1) << c.program;
        // substr from 0 also copes with an error shorter than the expected message: it returns
        // what there is, and the comparison fails with both texts shown.
        EXPECT_EQ (runner.Error().substr (0, std::string (c.message).size()), c.message) << c.program;
    }
}

// The same words forwards and backwards must give the same records: spindle, then coolant, then
// the move.
TEST (Program, RunsALineInOneOrderWhateverItsWords)
{
    ProgramRunner runner;
    for (const char* program : {"G21 G91 F100 S2000 M3 M8 T5 M61 Q5 G1 X10", "G1 X10 M8 M61 Q5 T5 M3 S2000 F100 G91 G21"})
    {
        // Both programs share one runner. Without the reset the second would start with the G91,
        // feed, speed and tool of the first, and a word that was read too late could go unnoticed.
        runner.state.Reset (true, true, true);
        ASSERT_EQ (runner.Run (program), -1) << runner.errors.GetText (true);
        EXPECT_EQ (runner.RecordTypes(), (std::vector<int>{MotionCmd::Begin, MotionCmd::Spindle, MotionCmd::CoolantFlood,
                                                           MotionCmd::MoveLine, MotionCmd::End}));
        // The indexes follow the list above: record 1 is the spindle, record 3 the move. Speed and
        // feed must have been in force already when these were made, although the second program
        // names them after the words that use them.
        EXPECT_EQ (runner.machine.records[1].spindle.speed, 2000.0);
        EXPECT_EQ (runner.machine.records[3].move.feedRate, 100.0);
    }
}

// A machine that can't take a record yet must get the same one again, with nothing skipped and
// nothing worked out twice.
TEST (Program, OffersARefusedCommandAgain)
{
    ProgramRunner runner;
    // The number of offers turned down before the machine accepts again. All three fall on Begin,
    // the first record of the run.
    runner.machine.busyFor = 3;
    ASSERT_EQ (runner.Run ("G93 G1 X100 F2\nG20 X0 F2"), -1);
    ASSERT_EQ (runner.machine.refused.size(), 3u);
    for (const auto& record : runner.machine.refused)
        EXPECT_EQ (record.type, MotionCmd::Begin);

    // Its speed mode is replaced once, not at each offer; and an inverse time knows no inches.
    const auto moves = runner.machine.OfType (MotionCmd::MoveLine);
    // F2 under G93 means half a minute per move. Both moves are 100 mm long, there and back, so
    // each runs at 100 * 2 / 60 = 3.33 mm/s. If G20 converted the F word, the second would be 25.4
    // times as fast.
    ASSERT_EQ (moves.size(), 2u);
    for (const auto& move : moves)
        EXPECT_NEAR (move.move.speed, 100.0 * 2.0 / 60.0, 1e-9);
}

// Scaling, mirroring and turning that keep a circle round must leave a single arc record, with
// centre, radius and angles given in machine coordinates.
TEST (Program, TurnsArcsRoundTheirMachineCentre)
{
    const struct
    {
        const char* program;
        // Angles are in radians, and the sweep is positive for G3 and negative for G2. P counts
        // whole turns: P3 gives -6 pi, while P0 still gives one turn. G51 P-1 mirrors both axes of
        // the plane, which keeps the sense of turning and moves the start to X-10, at angle pi.
        // G51 P2 doubles the radius to 20.
        double radius, centreX, centreY, sweep, startAngle;
    } cases[] = {
        {"G0 X10\nG3 F100 X0 Y10 I-10", 10, 0, 0, pi / 2, 0},
        {"G0 X10\nG2 F100 X0 Y10 I-10", 10, 0, 0, -1.5 * pi, 0},
        {"G0 X10\nG3 F100 I-10", 10, 0, 0, 2 * pi, 0},
        {"G0 X10\nG2 F100 I-10 P3 Z5", 10, 0, 0, -6 * pi, 0},
        {"G0 X10\nG2 F100 I-10 P0", 10, 0, 0, -2 * pi, 0},
        {"G51 P2\nG0 X10\nG3 F100 X0 Y10 I-10", 20, 0, 0, pi / 2, 0},
        {"G51 P-1\nG0 X10\nG3 F100 X0 Y10 I-10", 10, 0, 0, pi / 2, pi},
        {"G68 R90\nG0 X10\nG3 F100 X0 Y10 I-10", 10, 0, 0, pi / 2, pi / 2},
        {"G10 L2 P1 X5 R90\nG54\nG0 X10 Y0\nG3 F100 X0 Y10 R10", 10, 5, 0, pi / 2, pi / 2},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (c.program), -1) << c.program << runner.errors.GetText (true);
        const auto arcs = runner.machine.OfType (MotionCmd::MoveArc);
        ASSERT_EQ (arcs.size(), 1u) << c.program;
        const MotionCmd::MoveData& move = arcs[0].move;
        EXPECT_NEAR (move.arcRadius, c.radius, 1e-9) << c.program;
        EXPECT_NEAR (move.arcCenter[0], c.centreX, 1e-9) << c.program;
        EXPECT_NEAR (move.arcCenter[1], c.centreY, 1e-9) << c.program;
        EXPECT_NEAR (move.arcSweep, c.sweep, 1e-9) << c.program;
        // The remainder takes out whole turns, so a start angle of -1.5 pi passes where pi / 2 is
        // expected. The sweep above is compared as it is, because there a whole turn matters.
        EXPECT_NEAR (std::remainder (move.arcStartAngle - c.startAngle, 2 * pi), 0.0, 1e-9) << c.program;

        // What the planner computes from centre, radius and angles meets both ends.
        EXPECT_NEAR (move.arcCenter[0] + move.arcRadius * std::cos (move.arcStartAngle), move.startPosition[0], 1e-9);
        // X is checked at the start and Y at the end. In the first row that is 0 + 10 * cos 0 = 10
        // and 0 + 10 * sin (pi / 2) = 10.
        EXPECT_NEAR (move.arcCenter[1] + move.arcRadius * std::sin (move.arcEndAngle), move.endPosition[1], 1e-9);
    }
}

// An end that misses the start by mere rounding means a full circle, but one that is a thousandth
// of a millimetre away means a tiny arc. Taking one for the other changes the sweep by a whole
// turn.
TEST (Program, KnowsACircleFromAShortArc)
{
    // The small relative steps add up to zero on paper but leave a rounding error in X. In the
    // last rows the centre is 1500 mm above the start, so 0.001 mm along the circle is a sweep of
    // about 6.7e-7; with P2 the G2 row makes one whole turn more.
    const struct
    {
        const char* program;
        double sweep;
    } cases[] = {
        {"G0 X331.1\nG91 G0 X0.1\nX0.1\nX0.1\nX-0.3\nG90 G3 F100 X331.1 Y0 I0 J0.25", 2 * pi}, // 5.7e-14 mm beside it
        {"G0 X331.1\nG91 G0 X0.1\nX0.1\nX0.1\nX-0.3\nG90 G2 F100 X331.1 Y0 I0 J0.25", -2 * pi},
        {"G3 F100 X0.001 Y0 I0 J1500", 0.001 / 1500},
        {"G2 F100 X-0.001 Y0 I0 J1500 P2", -2 * pi - 0.001 / 1500},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (c.program), -1) << c.program << runner.errors.GetText (true);
        // The tolerance must stay far below the smallest sweep of 6.7e-7, or a sweep of 0 would
        // pass. at() throws if the program produced no arc record, which also fails the test.
        EXPECT_NEAR (runner.machine.OfType (MotionCmd::MoveArc).at (0).move.arcSweep, c.sweep, 1e-10) << c.program;
    }
}

// Scaling X by 2 and Y by 1 makes an ellipse of the circle, so the arc has to come out as straight
// pieces.
TEST (Program, CutsArcsThatTheMachineCannotTurn)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("G51 I2 J1\nG0 X10\nG93 G3 F2 X0 Y10 I-10"), -1) << runner.errors.GetText (true);
    const auto pieces = runner.machine.OfType (MotionCmd::MoveLine);
    ASSERT_GT (pieces.size(), 8u);
    double seconds = 0.0;
    for (const auto& piece : pieces)
    {
        // Halving X undoes the scaling, so the end of each piece must again lie 10 mm from the
        // centre. The end points thus lie on the true curve, with no error from the cutting.
        const double x = piece.move.endPosition[0] / 2.0, y = piece.move.endPosition[1];
        EXPECT_NEAR (std::hypot (x, y), 10.0, 1e-6);
        // Length over speed is the time of one piece. The sum shows that the inverse time was
        // shared out over the whole arc and not given to each piece anew.
        seconds += piece.move.groupLength[0] / piece.move.speed;
    }
    EXPECT_NEAR (seconds, 30.0, 1e-6); // F2: half a minute for the whole arc
}

TEST (Program, FollowsAMeasuredSurface)
{
    ProgramRunner runner;
    // These four points lie on the plane Z = X / 10 + Y / 5, from which the heights below follow.
    for (const POSITION& point : {POSITION (0, 0, 0), POSITION (10, 0, 1), POSITION (0, 10, 2), POSITION (10, 10, 3)})
        runner.state.warpPoints.Add (point);
    // With a resolution of 2 mm the move to X10 is cut into five pieces.
    runner.services.settings.warpResolution = 2.0;
    ASSERT_EQ (runner.Run ("G1 F100 X10\nG0 X0\nG1 X5 Y5 Z1"), -1) << runner.errors.GetText (true);

    const auto moves = runner.machine.OfType (MotionCmd::MoveLine);
    ASSERT_GE (moves.size(), 5u);
    // The first piece ends at X2, where the surface is at 0.2, and the fifth at X10, where it is
    // at 1. The last move ends at 0.5 + 1 for the surface plus the programmed Z1, which is 2.5. G0
    // X0 isn't in this list, as rapids have a record type of their own.
    EXPECT_DOUBLE_EQ (moves[0].move.endPosition[0], 2.0);
    EXPECT_DOUBLE_EQ (moves[0].move.endPosition[2], 0.2);
    EXPECT_DOUBLE_EQ (moves[4].move.endPosition[2], 1.0);
    EXPECT_DOUBLE_EQ (moves.back().move.endPosition[2], 2.5);

    // Resolution 0: moves stay whole, their ends and plunges follow the surface all the same.
    runner.services.settings.warpResolution = 0.0;
    // At X10 Y10 the surface is 3 high, so Z1 ends at 4 and the plunge to Z0 at 3.
    ASSERT_EQ (runner.Run ("G1 F100 X10 Y10 Z1\nZ0"), -1) << runner.errors.GetText (true);
    const auto whole = runner.machine.OfType (MotionCmd::MoveLine);
    ASSERT_EQ (whole.size(), 2u);
    EXPECT_DOUBLE_EQ (whole[0].move.endPosition[2], 4.0);
    EXPECT_DOUBLE_EQ (whole[1].move.endPosition[2], 3.0);
}

// Whatever brought the tool to its place, the work Z must be the machine Z less the surface height
// at that very place. A height remembered from an earlier place would show up as an error in the
// next move.
TEST (Program, TakesTheSurfaceOffWhereTheToolStands)
{
    // First row: at X20 the surface is 2 high, so machine Z20 reads 18. X30 lifts the tool to 21,
    // G53 keeps 21 on the way to X10, and Y5 leaves it there. With the limit at 30, X50 from Z30
    // stays level instead of rising to 35; the work Z is then 25, so X40 ends at 29. Where Z is
    // programmed, as in Z28 X50, the height is added in full: 33.
    const struct
    {
        const char* program;
        POSITION machine;
    } cases[] = {
        // the surface rises 1 mm in 10 along X
        {"G53 G0 X20 Z20\nG0 X30\nG53 G0 X10\nG0 Y5", {10, 5, 21}},
        {"G28.1 X20 Y0 Z20\nG28\nG0 X30\nG0 X20", {20, 0, 20}},
        {"G0 X20 Z5\nM56 P0\nG0 X30\nM56 P1\nG0 X40", {40, 0, 8}},
        {"G0 X20 Z5\nG53 G2 X40 I10 F100\nG0 Y1", {40, 1, 7}},
        // it lifts no level move past the limit
        {"G53 G0 Z30\nG0 X50", {50, 0, 30}},
        {"G53 G0 Z30\nG1 F100 X50\nG0 X40", {40, 0, 29}},
        {"G0 Z28 X50", {50, 0, 33}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        for (const POSITION& point :
             {POSITION (-100, -100, -10), POSITION (100, -100, 10), POSITION (-100, 100, -10), POSITION (100, 100, 10)})
            runner.state.warpPoints.Add (point);
        // Index 2 is Z. The limit is switched on at 30 mm for the last three rows; the others stay
        // below it.
        runner.services.settings.motionLimitPosEn[2] = 1;
        runner.services.settings.motionLimitPos[2] = 30.0;
        ASSERT_EQ (runner.Run (c.program), -1) << c.program << runner.errors.GetText (true);
        const auto& s = runner.state;
        EXPECT_TRUE (s.machinePosition.IsEqual (c.machine)) << c.program << "\n" << s.machinePosition.ToString();
        EXPECT_TRUE (s.workPosition.IsEqual (s.ToWork (s.machinePosition))) << c.program;
    }
}

// An arc cut into pieces must not stop at each joint, only where the programmed arc ends.
TEST (Program, AnExactStopIsAtTheEndOfTheProgrammedMove)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("G61 F100 G51 I-1\nG1 X5\nG2 X15 I5\nG1 X20"), -1) << runner.errors.GetText (true);
    // Runs of moves between the switches of the path mode: + blends, - stops.
    std::string path;
    for (const auto& record : runner.machine.records)
        if (record.type == MotionCmd::MotionMode)
            path += record.motionMode.blend != 0 ? '+' : '-';
        else if (record.IsMove() && (path.empty() || path.back() != 'm'))
            path += 'm';
    // G1 X5 stops exactly. The mirrored arc blends through its pieces, and the stop is switched
    // back on ahead of its last piece, which therefore shares the final run of moves with G1 X20.
    // Repeated moves count as one m, so the number of pieces doesn't matter.
    EXPECT_EQ (path, "-m+m-m");
}

// M64 sends the highest byte first, M65 the lowest first.
TEST (Program, SendsBytesInTheOrderOfEachBus)
{
    const struct
    {
        const char* program;
        int type, channel, address;
        // 305419896 is 0x12345678, padded in front with zeros to the six bytes of L6. 4660 is
        // 0x1234: without L only the low byte 0x34 goes out, with L-1 as many bytes as the value
        // needs. 70000 is 0x11170 and leaves the serial port as 70 11 01. With E the bytes come
        // from parameters, one from each, so 258 in #1001 is sent as 2.
        std::vector<uint8_t> data;
    } cases[] = {
        {"M64 H1 Q305419896 L6", MotionCmd::ExtOut, 1, 0, {0x00, 0x00, 0x12, 0x34, 0x56, 0x78}},
        {"M64 H1 Q4660", MotionCmd::ExtOut, 1, 0, {0x34}},
        {"M64 H1 Q4660 L-1", MotionCmd::ExtOut, 1, 0, {0x12, 0x34}},
        {"M64 H2 P7 Q1", MotionCmd::ExtOut, 2, 7, {0x01}},
        {"M65 Q70000", MotionCmd::Serial, 1, 0, {0x70, 0x11, 0x01}},
        {"M66 H80 Q255", MotionCmd::I2C, 0, 80, {0xff}},
        {"#1000 = 7\n#1001 = 258\nM65 Q1000 E2 R2000 D2", MotionCmd::Serial, 1, 0, {7, 2}},
        {"#5 = 9\nM64 H1 Q5 E1 L3", MotionCmd::ExtOut, 1, 0, {0, 0, 9}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (c.program), -1) << c.program << runner.errors.GetText (true);
        const auto found = runner.machine.OfType (c.type);
        ASSERT_EQ (found.size(), 1u) << c.program;
        const MotionCmd::BusData& bus = found[0].bus;
        EXPECT_EQ (std::vector<uint8_t> (bus.data, bus.data + bus.length), c.data) << c.program;
        EXPECT_EQ (bus.channel, c.channel);
        EXPECT_EQ (bus.address, c.address);
    }
}

TEST (Program, TurnsAnRCPulse)
{
    ProgramRunner runner;
    runner.services.settings.spindleRCLo = 1000;
    runner.services.settings.spindleRCHi = 2000;
    ASSERT_EQ (runner.Run ("M63 P1 R50"), -1);
    const auto outputs = runner.machine.OfType (MotionCmd::OutputPWM);
    ASSERT_EQ (outputs.size(), 1u);
    EXPECT_DOUBLE_EQ (outputs[0].outputPWM.frequency, 50.0);
    // 7.5 percent of the 20 ms period at 50 Hz is a pulse of 1.5 ms, midway between the two
    // settings of 1000 and 2000 microseconds.
    EXPECT_DOUBLE_EQ (outputs[0].outputPWM.duty, 7.5);
}

// The spindle must follow the radius while cutting, so moves that change X are cut into short
// pieces, each with its own speed. Threads are the exception and stay whole.
TEST (Program, ConstantSurfaceSpeedFollowsTheDiameter)
{
    ProgramRunner runner;
    runner.services.settings.spindleSpeedMin = 0.0;
    ASSERT_EQ (
        runner.Run ("G18 G95 G0 X40 Z0\nG96 D3000 S200 M3\nG1 F0.2 X0\nZ-5\nX20\nG3 X40 Z-25 R20\nG33 X20 Z-30 K1\nG33 X40 K1"),
        -1)
        << runner.errors.GetText (true);
    // The radius changes along the G3 as well, so it too has to come out as lines.
    EXPECT_TRUE (runner.machine.OfType (MotionCmd::MoveArc).empty());
    double rpm = 0.0;
    size_t threads = 0;
    for (const MotionCmd::Data& record : runner.machine.records)
    {
        // Spindle and SpindleCmd both carry a speed. Following them in the order of the records
        // gives the speed in force when each move begins.
        if (record.type == MotionCmd::Spindle)
            rpm = record.spindle.speed;
        else if (record.type == MotionCmd::SpindleCmd)
            rpm = record.spindleCmd.speed;
        if (record.type != MotionCmd::MoveLine)
            continue;
        const MotionCmd::MoveData& move = record.move;
        const bool thread = move.speedMode == MotionCmd::SpeedSynchronised;
        threads += thread;
        // The larger radius of a piece decides, which keeps the surface speed at or below the
        // programmed 200 m/min. At radius 40 that is 200000 / (2 pi * 40) = 796 rpm; inside about
        // 10.6 mm the D3000 limit takes over. At X0 the division gives infinity and min still
        // returns 3000. Both threads are expected at the speed for X40, although the second starts
        // at X20.
        const double radius = thread ? 40.0 : std::max (move.startPosition[0], move.endPosition[0]);
        EXPECT_NEAR (rpm, std::min (3000.0, 200000.0 / (2.0 * pi * radius)), 1e-9) << radius;
        // No cutting piece may change the radius by more than half a millimetre.
        EXPECT_TRUE (thread || std::abs (move.moveVector[0]) <= 0.5) << radius;
        // F0.2 is per turn, so the feed has to change together with the spindle: 600 mm/min at
        // 3000 rpm.
        EXPECT_TRUE (thread || std::abs (move.speed * 60.0 - 0.2 * rpm) < 1e-9) << radius;
    }
    EXPECT_EQ (threads, 2u);
}

// A rapid doesn't cut, so it needs no steps in spindle speed on its way.
TEST (Program, RapidsAtConstantSurfaceSpeedAreOneMove)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("G18 G0 X10\nG96 D3000 S200 M3\nG0 X60\nG0 X20\nG0 X0"), -1) << runner.errors.GetText (true);
    std::vector<double> speeds; // at which each rapid begins
    double rpm = 0.0;
    for (const MotionCmd::Data& record : runner.machine.records)
        if (record.type == MotionCmd::SpindleCmd)
            rpm = record.spindleCmd.speed;
        else if (record.type == MotionCmd::MoveTraverse)
            speeds.push_back (std::round (rpm));
    // Each rapid begins with the speed meant for its end: 200000 / (2 pi * 60) = 531 for X60, 1592
    // for X20 and the limit of 3000 for X0. The first runs before the spindle is started.
    EXPECT_EQ (speeds, (std::vector<double>{0.0, 531.0, 1592.0, 3000.0}));
}

// An S word inside a drilling cycle holds for the cycle only, and G97 without S keeps the speed
// reached so far.
TEST (Program, TheSpindleGoesOnAsItTurnedBefore)
{
    const struct
    {
        const char* program;
        // 0 is stopped, 1 is M3 and 2 is M4, which the spindle record shows as direction -1.
        int state;
        double speed;
    } cases[] = {
        {"S900 M3\nG81 X1 Y1 Z-1 R2 F100 S1500", 1, 900.0},
        {"S900 M4\nG84 X1 Y1 Z-1 R2 K1\nX5", 2, 900.0},
        {"S900\nG81 X1 Y1 Z-1 R2 F100 S1500", 0, 900.0},
        {"G0 X10\nG96 D5000 S100 M3\nG97", 1, 100000.0 / (20.0 * pi)},
        {"S900 M3\nG97", 1, 900.0},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        // A leftover speed that no row expects, so a program that failed to set its own would be
        // noticed.
        runner.state.spindleSpeed = 24000.0;
        ASSERT_EQ (runner.Run (c.program), -1) << c.program << runner.errors.GetText (true);
        double speed = 0.0;
        int direction = 0;
        for (const MotionCmd::Data& record : runner.machine.records)
            if (record.type == MotionCmd::Spindle)
            {
                direction = record.spindle.direction;
                speed = record.spindle.speed;
            }
            else if (record.type == MotionCmd::SpindleCmd)
                speed = record.spindleCmd.speed;
        EXPECT_EQ (direction, c.state == 2 ? -1 : c.state) << c.program;
        EXPECT_EQ (runner.state.spindleState, c.state) << c.program;
        EXPECT_NEAR (runner.state.spindleSpeed, c.speed, 1e-9) << c.program;
        // With the spindle stopped the records need not carry the speed, so only the state is
        // checked then.
        EXPECT_TRUE (c.state == 0 || std::abs (speed - c.speed) < 1e-9) << c.program;
    }
}

TEST (Program, FeedsAsWritten)
{
    const struct
    {
        const char* program;
        // Degrees are not converted by G20, so a move of A alone keeps F60, while X in the same
        // line makes it 60 * 25.4 = 1524. Per turn, 1500 rpm * 2 gives 3000. S30000 gives only
        // 24000 * 0.1 = 2400.
        double feed; // of the last move, units a minute
    } cases[] = {
        {"G20 G1 F60 A180", 60.0},
        {"G20 F60\nG21 G1 A180", 60.0},
        {"G20 G1 F60 A180 X1", 1524.0},
        {"G20 G95 S1500\nG1 F2 A180", 3000.0},
        {"G20 G38.1 F60 A1", 1524.0},       // as homing scripts expect it
        {"G95 S30000\nG1 F0.1 X5", 2400.0}, // the spindle doesn't turn faster
        {"G93 G1 F1 X10 A360", 10.0},       // X is the path
        {"G1 F100 X7", 100.0},              // a program begins with G94
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        runner.options.collectStatistics = true;
        runner.services.settings.motionCoordSys[1] = 0;
        // Leaves G95 and F2 behind on purpose. The last row would come out wrong if the feed mode
        // outlived its program.
        ASSERT_EQ (runner.Run ("G95 F2"), -1);
        ASSERT_EQ (runner.Run (c.program), -1) << c.program << runner.errors.GetText (true);
        EXPECT_NEAR (runner.machine.OfType (MotionCmd::MoveLine).back().move.speed * 60.0, c.feed, 1e-9) << c.program;
    }
}

// The pause follows the last move too, ahead of End.
TEST (Program, SingleStepStopsAfterEachMove)
{
    ProgramRunner runner;
    runner.services.settings.singleStepEnabled = 1;
    ASSERT_EQ (runner.Run ("G1 F100 X1\nX2"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.RecordTypes(), (std::vector<int>{MotionCmd::Begin, MotionCmd::MoveLine, MotionCmd::Pause,
                                                       MotionCmd::MoveLine, MotionCmd::Pause, MotionCmd::End}));
}

// Tool 5 is in force through G44, so its length counts negative, and the edit from 50 to 60 takes
// effect at once as -60. Editing tool 1, the one M61 names as current, must not replace that
// offset.
TEST (Program, AnEditedToolKeepsTheSignOfItsOffset)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("G10 L1 P5 Z50\nM61 Q1\nG44 H5\nG10 L1 P1 Z7\nG10 L1 P5 Z60"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.state.toolOffset.Z, -60.0);
}

TEST (Program, ProbesFromTheMachinePosition)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("G0 X20\nG92 X0\nG91 G38.1 X-1"), -1) << runner.errors.GetText (true);
    const auto& records = runner.machine.records;
    ASSERT_EQ (records.size(), 6u);
    EXPECT_EQ (records[2].type, MotionCmd::Probe);
    // The relative X-1 gives only the direction: the target lies 100000 mm from where the machine
    // stands, 20 - 100000 = -99980. Starting from the work position, which G92 made 0, would give
    // -100000.
    EXPECT_EQ (records[3].move.endPosition[0], -99980.0);
    EXPECT_EQ (records[3].expectEvent, 1);
    EXPECT_EQ (records[4].type, MotionCmd::Synchronize);
    EXPECT_EQ (runner.state.machinePosition.X, 20.0);

    // A preview draws a mark of 15 mm towards the target and back.
    ProgramRunner preview;
    ASSERT_EQ (preview.Preview ("G38.2 F100 Z-100"), -1);
    ASSERT_EQ (preview.path.points.size(), 2u);
    EXPECT_EQ (preview.path.points[0].end.Z, -15.0);
    EXPECT_EQ (preview.path.points[1].end.Z, 0.0);
}

TEST (Program, EstimatesItsTimeAndSize)
{
    ProgramRunner runner;
    SettingsStruct& settings = runner.services.settings;
    settings.motionMaxAcceleration = settings.motionMaxDeceleration = 25.0;
    std::fill_n (settings.motorMaxAcceleration, 9, 25.0);
    std::fill_n (settings.motorMaxDeceleration, 9, 25.0);
    runner.options.collectStatistics = true;

    // From a stop over 100 mm at 10 mm/s to a stop.
    ASSERT_EQ (runner.Preview ("G61 G0 X0 Y0\nG1 F600 X100"), -1) << runner.errors.GetText (true);
    const Interpreter::LineParseCls& parser = runner.interpreter.GetParser();
    EXPECT_DOUBLE_EQ (parser.statPathLength, 100.0);
    // Speeding up to 10 mm/s at 25 mm/s² takes 0.4 s and 2 mm, and so does braking. The 96 mm
    // between take 9.6 s, 10.4 s in all.
    EXPECT_NEAR (parser.statTimeStops, 10.4, 1e-9);

    ASSERT_EQ (runner.Preview ("G0 X50 Y10\nX20\nG3 F600 X10 Y20 I-10\nG2 X10 Y20 J-5"), -1) << runner.errors.GetText (true);
    // Only the ends of the rapids count: the place where the first one starts is outside 20 to 50.
    EXPECT_EQ (parser.statRapidMax.X, 50.0);
    EXPECT_EQ (parser.statRapidMin.X, 20.0);
    // The G2 is a full circle of radius 5 round X10 Y15, so its sides reach X5 and X15, though no
    // word names them. The start of the G3 at X20 was reached by a rapid and is left out.
    EXPECT_NEAR (parser.statFeedMax.X, 15.0, 1e-9);
    EXPECT_NEAR (parser.statFeedMin.X, 5.0, 1e-9);
    EXPECT_NEAR (parser.statCutMax.Y, 20.0, 1e-9);
    EXPECT_NEAR (parser.statCutMin.Y, 10.0, 1e-9);

    for (const char* curve : {"G5.2 X10 Y10 P1 L3\nX20 Y0 P1\nG5.3", "G6.2 H1 P100\nG6"})
    {
        const auto program = std::string ("F600 G0 X0 Y0\n") + curve + "\nG0 X50\nM2\nO100\nG1 X0\nX20\nM99";
        ASSERT_EQ (runner.Preview (program), -1) << runner.errors.GetText (true);
        // The rapid to X50 after the curve must not count as cutting. For G6.2 the X20 can only
        // come from the points under O100, as the main program names no such X.
        EXPECT_NEAR (parser.statCutMax.X, 20.0, 1e-9) << curve;
    }

    // In a turned program a line that names X moves Y, too. The parking place of G28 doesn't count.
    runner.state.home1.Y = 500.0;
    ASSERT_EQ (runner.Preview ("F600 G0 X0 Y0\nG68 R-30\nG1 X100\nG28"), -1) << runner.errors.GetText (true);
    // X100 turned by -30 degrees ends at Y = -100 * sin 30 = -50. The maximum of 0 shows that the
    // 500 of the home position was left out.
    EXPECT_NEAR (parser.statExtentMin.Y, -50.0, 1e-9);
    EXPECT_NEAR (parser.statExtentMax.Y, 0.0, 1e-9);
}

// A program that is stopped while the machine is refusing a switch must still get that switch
// through: Finish sends it at once, and the move after it is dropped.
TEST (Program, SwitchesOutliveABrokenRun)
{
    ProgramRunner runner;
    runner.Start ("M10 P0\nG1 F100 X1");
    runner.interpreter.NextInterp(); // Begin
    runner.machine.busyFor = 2;
    runner.interpreter.NextInterp(); // the switch is refused
    runner.interpreter.Finish();
    ASSERT_EQ (runner.machine.atOnce.size(), 1u);
    EXPECT_EQ (runner.machine.atOnce[0].type, MotionCmd::MotorsEnable);
    EXPECT_EQ (runner.machine.atOnce[0].onOff.on, 0);
}

// A script stands in for its M code at the point of the line where the code itself would act: M3
// and M8 before the move, M5 after it, M5 also before a tool change.
TEST (Program, MCodeProgramsRunInThePlaceOfTheirCode)
{
    using namespace MotionCmd;
    const struct
    {
        const char* program;
        std::vector<int> types;
    } cases[] = {
        {"G1 F100 Z-1 M3 S1000", {Begin, SpindleCmd, Delay, Spindle, Synchronize, MoveLine, End}},
        {"M3 M8\nG1 F100 X1", {Begin, Delay, Spindle, Synchronize, Delay, CoolantFlood, Synchronize, MoveLine, End}},
        {"G93 G1 F2 X1 M8", {Begin, Delay, CoolantFlood, Synchronize, MoveLine, End}},
        {"G1 F100 X1 M5", {Begin, MoveLine, Delay, Spindle, Synchronize, End}},
        {"M5 G80 (msg,Turn the part over)", {Begin, Delay, Spindle, Synchronize, Comment, End}},
        // The speed is one for the new tool.
        {"T3 M6 S2400 M3", {Begin, OutputPWM, Synchronize, SpindleCmd, Delay, Spindle, Synchronize, End}},
        {"T3 M6 S2400", {Begin, SpindleCmd, OutputPWM, Synchronize, End}},
        {"T3 M6 M5", {Begin, Delay, Spindle, Synchronize, OutputPWM, Synchronize, End}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        // Scripts 3, 5 and 8 contain their own code, which must then act as the plain command and
        // not call the script again. The G4 in front shows up as a Delay and so marks where the
        // script ran.
        runner.services.mCodeScripts = {{3, "G4 P1\nM3"}, {5, "G4 P1\nM5"}, {6, "M63 P1 R50"}, {8, "G4 P1\nM8"}};
        ASSERT_EQ (runner.Run (c.program), -1) << c.program << runner.errors.GetText (true);
        EXPECT_EQ (runner.RecordTypes(), c.types) << c.program;
        for (const MotionCmd::Data& record : runner.machine.OfType (Delay))
            EXPECT_EQ (record.line, 0) << c.program;
    }
}

// M73 in a subroutine has its caller's modes restored on return.
TEST (Program, SubroutinesGiveTheirModesBack)
{
    ProgramRunner runner;
    ASSERT_EQ (
        runner.Run ("G21 G90 G17 G1 F100 X1\no100 call\nX2\nM2\no100 sub\nM73\nG20 G91 G18 F1 M50 P0\nM55 P0\nX1\no100 endsub"),
        -1)
        << runner.errors.GetText (true);
    const auto moves = runner.machine.OfType (MotionCmd::MoveLine);
    ASSERT_EQ (moves.size(), 3u);
    // Inside, X1 is one inch relative to X1: 1 + 25.4 = 26.4. Back outside, X2 is absolute and in
    // millimetres again, at F100 and not F1.
    EXPECT_DOUBLE_EQ (moves[1].move.endPosition[0], 26.4);
    EXPECT_DOUBLE_EQ (moves[2].move.endPosition[0], 2.0);
    EXPECT_DOUBLE_EQ (moves[2].move.feedRate, 100.0);
    EXPECT_EQ (runner.state.plane, 0);
    EXPECT_TRUE (runner.state.feedOverrideEnabled && runner.state.transformOn);
    // Two switches go off in the subroutine and come back on at its end, which makes four records.
    EXPECT_EQ (runner.machine.OfType (MotionCmd::Option).size(), 4u);
}

// The lines before the starting point are not cut, but what they set must hold: G90, the feed and
// the coolant, which is switched on just once. The moves are checked from the back, so an approach
// ahead of them is allowed.
TEST (Program, StartsInTheMiddle)
{
    ProgramRunner runner;
    runner.Start ("G90 G1 F100 X1\nX2 M8\nX3\nX4", 2);
    runner.RunToEnd();
    const auto moves = runner.machine.OfType (MotionCmd::MoveLine);
    ASSERT_FALSE (moves.empty()) << runner.errors.GetText (true);
    EXPECT_EQ (moves.back().move.endPosition[0], 4.0);
    EXPECT_EQ (moves[moves.size() - 2].move.endPosition[0], 3.0);
    EXPECT_EQ (runner.machine.OfType (MotionCmd::CoolantFlood).size(), 1u);
}

// The loop never ends and produces nothing, so each call has to return 0 after a while instead of
// spinning for ever. That leaves the caller a chance to call Finish.
TEST (Program, ALoopWithoutCommandsLetsItsCallerBreathe)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Start ("o1 while [1]\n#1 = 5\no1 endwhile"), 0);
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ (runner.interpreter.NextInterp(), 0);
    runner.interpreter.Finish();
}
