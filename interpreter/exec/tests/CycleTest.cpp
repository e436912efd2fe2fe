/*
 * Runs short G-code programs with drilling, pocket, facing and threading cycles and compares the
 * motion commands that the runner's machine recorded with worked-out values. The table-driven
 * tests give each case a new ProgramRunner, so no position or modal word leaks from one case into
 * the next. A result of -1 from Run or Preview stands for an accepted program, while the refused
 * ones here give 1 and leave their message in Error.
 */
#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

/** The ends of all moves along some axes. */
static std::vector<double> Ends (const ProgramRunner& runner, const std::vector<int>& axes)
{
    std::vector<double> ends;
    // The result is flat: each move adds one value per axis, in the order of the axes asked for,
    // so {0, 2} gives X, Z, X, Z. Rounding to four decimals lets the tests compare whole vectors
    // exactly, although inches and offsets leave small errors in the sums.
    for (const MotionCmd::Data& record : runner.machine.records)
        if (record.IsMove())
            for (int axis : axes)
                ends.push_back (std::round (record.move.endPosition[axis] * 1e4) / 1e4);
    return ends;
}

// A plain hole makes four moves: travel at the present height, down to R, down to Z, and back up.
// In the first case G0 Z5 ends at (0, 5), then G81 X10 Z-5 R2 gives (10, 5), (10, 2), (10, -5) and
// (10, 5). G99 makes the last one stop at R, so it ends at (10, 2).
TEST (Cycles, DrillTheHolesOfTheirLines)
{
    const struct
    {
        // In G91, R counts from the height where the row began and Z counts from R. From Z10, R-1
        // and Z-3 mean 9 and 6, and the second hole of L2 uses the same two levels instead of
        // sinking further.
        const char* program;
        // These are machine positions in millimetres, with offsets, inches and diameters already
        // resolved. X1 in G20 is expected as 25.4, X10 in G7 as 5, and Z10 over a G54 offset of
        // -50 as -40.
        std::vector<double> ends; // X, Z
    } cases[] = {
        // A following line drills the next hole with the words kept; another motion ends the cycle.
        {"G0 Z5\nG81 X10 Z-5 R2\nX20\nG0 X1", {0, 5, 10, 5, 10, 2, 10, -5, 10, 5, 20, 5, 20, 2, 20, -5, 20, 5, 1, 5}},
        {"G0 Z5\nG99 G81 X10 Z-5 R2\nX20", {0, 5, 10, 5, 10, 2, 10, -5, 10, 2, 20, 2, 20, 2, 20, -5, 20, 2}},
        // A row of incremental holes.
        {"G0 Z10\nG91 G81 X5 Z-3 R-1 L2", {0, 10, 5, 10, 5, 9, 5, 6, 5, 10, 10, 10, 10, 9, 10, 6, 10, 10}},
        // A tool that stands too low rises before it travels.
        {"G81 X10 Z-5 R2", {0, 2, 10, 2, 10, 2, 10, -5, 10, 2}},
        {"G20 G0 Z1\nG81 X1 Z-1 R0.5", {0, 25.4, 25.4, 25.4, 25.4, 12.7, 25.4, -25.4, 25.4, 25.4}},
        {"G0 Z10\nG91 G99 G81 X5 Z-3 R-8 L2", {0, 10, 5, 10, 5, 2, 5, -1, 5, 2, 10, 2, 10, 2, 10, -1, 10, 2}},
        // Behind holes that return to R the tool rises to where the first one began.
        {"G0 Z20\nG99 G81 X10 Z-5 R2\nG98 X20\nX30",
         {0, 20, 10, 20, 10, 2, 10, -5, 10, 2, 20, 2, 20, 2, 20, -5, 20, 20, 30, 20, 30, 2, 30, -5, 30, 20}},
        // A row keeps its levels in G91 and G99, also when another cycle goes on with the row.
        {"G0 Z10\nG91 G99 G81 X10 Z-7 R-8\nG98 X10", {0, 10, 10, 10, 10, 2, 10, -5, 10, 2, 20, 2, 20, 2, 20, -5, 20, 10}},
        {"G0 Z10\nG99 G81 Z-5 R2\nG91 X10 R-6\nX10 Z-4",
         {0, 10, 0, 10, 0, 2, 0, -5, 0, 2, 0, 4, 10, 4, 10, 4, 10, -3, 10, 4, 20, 4, 20, 4, 20, 0, 20, 4}},
        {"G0 Z10\nG99 G81 X10 Z-1 R2\nG98 G83 X20 Z-5 R2 Q7\nG0 X80",
         {0, 10, 10, 10, 10, 2, 10, -1, 10, 2, 20, 2, 20, 2, 20, -5, 20, 10, 80, 10}},
        // By another zero the tool returns to the higher of two places: the machine's, and the same height over the part.
        {"G10 L2 P1 Z-50\nG10 L2 P2 Z-60\nG54 G0 Z10\nG99 G81 X10 Z-5 R2\nG55 X20\nG98 X30",
         {0, -40, 10, -40, 10, -48, 10, -55, 10, -48, 20, -48, 20, -58, 20, -65, 20, -58, 30, -58, 30, -58, 30, -65, 30, -40}},
        {"G10 L2 P1 Z-50\nG10 L2 P2 Z-40\nG54 G0 Z10\nG81 X10 Z-5 R2\nG55 X20",
         {0, -40, 10, -40, 10, -48, 10, -55, 10, -40, 10, -38, 20, -38, 20, -38, 20, -45, 20, -30}},
        {"G10 L2 P1 Z-50\nG10 L2 P2 Z-49\nG54 G53 G0 Z100\nG81 X10 Z-5 R2\nG55 X20", // not past the limit
         {0, 100, 10, 100, 10, -48, 10, -55, 10, 100, 20, 100, 20, -47, 20, -54, 20, 100}},
        // Another motion ends the row.
        {"G0 Z10\nG91 G81 X5 Z-5 R-8\nG0 Z20\nG81 X5 Z-5 R-8",
         {0, 10, 5, 10, 5, 2, 5, -3, 5, 10, 5, 30, 10, 30, 10, 22, 10, 17, 10, 30}},
        // The way home ends no row.
        {"G0 Z5\nG81 X10 Z-5 R2\nG28 Z5\nX20",
         {0, 5, 10, 5, 10, 2, 10, -5, 10, 5, 10, 5, 10, 0, 10, 2, 20, 2, 20, 2, 20, -5, 20, 5}},
        // L counts for its own line. L0 only keeps the words.
        {"G0 Z5\nG91 G81 X5 Z-3 R-1 L2\nX5",
         {0, 5, 5, 5, 5, 4, 5, 1, 5, 5, 10, 5, 10, 4, 10, 1, 10, 5, 15, 5, 15, 4, 15, 1, 15, 5}},
        {"G81 X5 Z-5 R2 L0\nX10", {0, 2, 10, 2, 10, 2, 10, -5, 10, 2}},
        // The caller's polar and diameter modes.
        {"G19 G7 G0 X40\nG81 X-10 R10\nY5", {20, 0, 20, 0, 5, 0, -5, 0, 20, 0, 20, 0, 5, 0, -5, 0, 20, 0}},
        {"G0 Z5\nG16 G81 X10 Y0 Z-5 R2", {0, 5, 10, 5, 10, 2, 10, -5, 10, 5}},
        {"G0 Z5\nG7 G81 X10 Z-5 R2\nG0 X4", {0, 5, 5, 5, 5, 2, 5, -5, 5, 5, 2, 5}},
        {"G0 Z5\nG91 G81 @5 ^0 Z-3 R-1 L2", {0, 5, 5, 5, 5, 4, 5, 1, 5, 5, 10, 5, 10, 4, 10, 1, 10, 5}},
        {"G10 L2 P1 X100 Z50\nG54\nG53 G81 X10 Z-5 R60", {0, 60, 10, 60, 10, 60, 10, -5, 10, 60}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        runner.services.settings.motionLimitPosEn[2] = 1;
        // The G55 case that starts at machine Z100 needs this limit. That start lies 150 over the
        // G54 zero at -50, and the same height over the G55 zero at -49 would be 101, so the tool
        // is expected to stay at 100.
        runner.services.settings.motionLimitPos[2] = 100;
        // The prefix shares the first line of the program, so cases that want G99 set it on a
        // later line. A failed ASSERT leaves the whole test, and the cases after it do not run.
        ASSERT_EQ (runner.Run (std::string ("F100 G98 ") + c.program), -1) << c.program << runner.errors.GetText (true);
        EXPECT_EQ (Ends (runner, {0, 2}), c.ends) << c.program;
        // No sub may be left open once the program is through, even when its last line is a cycle.
        EXPECT_EQ (runner.interpreter.GetSubs().GetCount(), 0) << c.program;
    }
}

TEST (Cycles, ReachTheirDepthInSteps)
{
    // With Q3 the G83 case cuts to -3, -6, -9 and at last -10, where only 1 is left. After each
    // step it returns to R and comes back to 0.2 above the depth reached, hence -2.8 after -3. G73
    // rises by just those 0.2, but E6 makes it return to R once 6 have been drilled.
    const struct
    {
        const char* program;
        // In the third case H0.75 lengthens the first step to 0.75 + 0.1 = 0.85, and D0.05
        // replaces the gap of 0.2, so the tool comes back to -0.8 before it cuts to -0.95. Q0
        // drills in a single step.
        std::vector<double> z;
    } cases[] = {
        {"G83 R0 Z-10 Q3", {0, 0, -3, 0, -2.8, -6, 0, -5.8, -9, 0, -8.8, -10, 0}},
        {"G73 R0 Z-10 Q3 E6", {0, 0, -3, -2.8, -6, 0, -5.8, -9, -8.8, -10, 0}},
        {"G83 R0 Z-1 Q0.1 D0.05 H0.75", {0, 0, -0.85, 0, -0.8, -0.95, 0, -0.9, -1, 0}},
        {"G83 R0 Z-10 Q0", {0, 0, -10, 0}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (std::string ("F100 ") + c.program), -1) << c.program << runner.errors.GetText (true);
        EXPECT_EQ (Ends (runner, {2}), c.z) << c.program;
    }
}

TEST (Cycles, CommandTheSpindle)
{
    using namespace MotionCmd;
    const struct
    {
        const char* program;
        // 1 is the direction of M3, -1 that of M4, and 0 a stop. A cycle that starts the spindle
        // itself stops it again, while G81 leaves a running one alone. G87 reverses it and G88
        // halts it, and both then restore the direction they found.
        std::vector<int> directions;
    } cases[] = {
        {"G81 R0 Z-1 S1000", {1, 0}},       {"M3 S100\nG81 R0 Z-1", {1}}, {"M4 S100\nG87 R0 Z-1", {-1, 1, -1}},
        {"M3 S100\nG88 R0 Z-1", {1, 0, 1}}, {"G84 R0 Z-1 K1.25", {1, 0}}, {"G74 R0 Z-1 K1.25", {-1, 0}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (std::string ("F100 ") + c.program), -1) << c.program << runner.errors.GetText (true);
        std::vector<int> directions;
        // Only spindle records are kept, so the test fixes their order among themselves but not
        // their place between the moves.
        for (const auto& record : runner.machine.OfType (Spindle))
            directions.push_back (record.spindle.direction);
        EXPECT_EQ (directions, c.directions) << c.program;
    }
}

TEST (Cycles, AFeedOfTheirOwnEndsWithThem)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("F100\nG82 X1 Z-1 R1 F50 P0.5\nG1 X5"), -1) << runner.errors.GetText (true);
    const auto feeds = runner.machine.OfType (MotionCmd::MoveLine);
    // Travel and retraction are traverses and do not count here. The two feed moves are the cut of
    // G82 and the G1 behind it, which must be back at F100.
    ASSERT_EQ (feeds.size(), 2u);
    EXPECT_EQ (feeds[0].move.feedRate, 50.0);
    EXPECT_EQ (feeds[1].move.feedRate, 100.0);
    EXPECT_EQ (runner.machine.OfType (MotionCmd::Delay).at (0).delay.seconds, 0.5);
}

TEST (Cycles, PauseAfterTheirLastMove)
{
    ProgramRunner runner;
    runner.services.settings.singleStepEnabled = 1;
    ASSERT_EQ (runner.Run ("F100\nG81 X1 Z-1 R1\nX2"), -1) << runner.errors.GetText (true);
    int moves = 0;
    std::vector<int> movesBeforePause;
    for (const auto& record : runner.machine.records)
        if (record.IsMove())
            ++moves;
        else if (record.type == MotionCmd::Pause)
            movesBeforePause.push_back (moves);
    // The tool starts at Z0, below R1, so the first hole takes five moves with the rise in front,
    // and the second takes four. One pause is due after each hole, at 5 and 9 moves, and none
    // between the moves of a hole.
    EXPECT_EQ (movesBeforePause, (std::vector<int>{5, 9}));
}

TEST (Cycles, CutRoundPockets)
{
    const struct
    {
        const char* program;
        // The path runs half a tool width inside the wall: (20 - 6) / 2 = 7 for W20 D6, and (7 -
        // 6) / 2 = 0.5 for W7 D6. Without D it is the full 10. In the G91 case Z-2 counts from the
        // starting height 5, which gives a depth of 3.
        double radius; // of the tool's path at the wall
        double depth;
    } cases[] = {
        {"G12 Z-2 R0 W20 D6 P2", 7, -2},      {"G13 X5 Z-3 R0 W20 D6 P2 K1 Q0.5 A5 E40", 7, -3},
        {"G13 Z-3 R0 W7 D6 A10 K1", 0.5, -3}, {"G12 Z-2 R0 W20 D6 P2 Q7", 7, -2},
        {"G12 Z-2 R0 W20", 10, -2},           {"G12 G91 Z-2 W20 D6 P2", 7, 3},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (std::string ("F100 G98 G0 Z5\n") + c.program), -1) << c.program << runner.errors.GetText (true);
        // Read after the run, this relies on the cycle leaving the tool over the middle of the
        // pocket, X5 in the second case.
        const double centre = runner.state.machinePosition.X;
        std::map<double, double> circled; // how far round the wall at each depth
        for (const auto& record : runner.machine.records)
            if (record.IsArc())
            {
                // The third character tells G12 from G13, so each program in the table must begin
                // with its cycle code. G12 runs clockwise, which is a negative sweep.
                EXPECT_EQ (record.move.arcSweep < 0.0, c.program[2] == '2');
                EXPECT_LE (std::abs (record.move.endPosition[0] - centre), c.radius + 1e-6) << c.program;
                // Arcs nearer the middle only clear material. Those at the wall add up by the
                // depth they end at, because one turn may be split into several arcs.
                if (std::abs (record.move.arcRadius - c.radius) < 1e-5)
                    circled[record.move.endPosition[2]] += std::abs (record.move.arcSweep);
            }
        ASSERT_FALSE (circled.empty()) << c.program;
        // The map is sorted by depth, so its first key is the deepest level. The ASSERT above
        // keeps begin() from being read on an empty map.
        EXPECT_EQ (circled.begin()->first, c.depth);
        for (const auto& [z, angle] : circled)
            EXPECT_GE (angle, 2.0 * pi - 1e-6) << c.program << " at " << z;
        EXPECT_EQ (runner.state.machinePosition.Z, 5.0);
    }
}

TEST (Cycles, CoverAFace)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("F100 G0 Z5\nG72 X0 Y0 Z-2 R0 W40 H20 D10 P8 K1 Q0.2"), -1) << runner.errors.GetText (true);
    std::map<double, int> rows;
    for (const auto& record : runner.machine.OfType (MotionCmd::MoveLine))
        ++rows[std::round (record.move.endPosition[2] * 1e6) / 1e6];
    // Q0.2 is held back for a last layer, so roughing ends at -1.8. One layer of 1.8 would exceed
    // K1, hence two of 0.9. Each level takes three feed moves.
    EXPECT_EQ (rows, (std::map<double, int>{{-2, 3}, {-1.8, 3}, {-0.9, 3}}));
}

TEST (Cycles, CutThreadsDeeperAndDeeper)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("G76 Z-10 P1 I1 J0.2 K1 R2 H1"), -1) << runner.errors.GetText (true);
    std::vector<double> depths;
    for (const auto& record : runner.machine.OfType (MotionCmd::MoveLine))
    {
        EXPECT_EQ (record.move.speedMode, MotionCmd::SpeedSynchronised);
        EXPECT_EQ (record.move.endPosition[2], -10.0);
        depths.push_back (record.move.endPosition[0]);
    }
    ASSERT_EQ (depths.size(), 26u);
    // With R2 the depth grows with the square root of the pass: 0.2 at the first, 0.4 at the
    // fourth, and the full K1 at the 25th, since 0.2 * 5 = 1. H1 repeats that depth once more,
    // which makes 26 passes. I1 adds the constant 1.0.
    for (int pass = 1; pass <= 24; ++pass)
        EXPECT_NEAR (depths[(size_t) pass - 1], 1.0 + 0.2 * std::sqrt (pass), 1e-5);
    EXPECT_EQ (depths[24], 2.0);
    EXPECT_EQ (depths[25], 2.0);

    // The compound slide shifts each pass along Z by its depth.
    ASSERT_EQ (runner.Run ("G0 X0 Z0\nG76 Z-10 P1 I1 J1 K2 Q45"), -1) << runner.errors.GetText (true);
    const auto passes = runner.machine.OfType (MotionCmd::MoveLine);
    ASSERT_EQ (passes.size(), 2u);
    // The passes are 1 and 2 deep, and Q45 turns this into equal shifts along Z. Both stay 8 long,
    // from -1 to -9 and from -2 to -10, so the last one reaches the programmed end.
    for (size_t i = 0; i < 2; ++i)
    {
        EXPECT_NEAR (passes[i].move.startPosition[2], -1.0 - (double) i, 1e-5);
        EXPECT_NEAR (passes[i].move.endPosition[2], -9.0 - (double) i, 1e-5);
    }

    // Tapers at both ends, in diameters.
    ASSERT_EQ (runner.Run ("G7 G0 X20 Z0\nG76 Z-10 P1 I-2 J2 K2 L3 E2"), -1) << runner.errors.GetText (true);
    const auto moves = runner.machine.OfType (MotionCmd::MoveLine);
    ASSERT_EQ (moves.size(), 4u);
    // X20 in G7 is a radius of 10. I-2 brings the tool to 9 and K2 to 8, and J2 reaches that in
    // one pass. The tapers of E2 are 2 long and lie inside the thread, from 0 to -2 and from -8 to
    // -10.
    const double ends[4][2] = {{9, 0}, {8, -2}, {8, -8}, {9, -10}};
    for (size_t i = 0; i < 4; ++i)
    {
        EXPECT_NEAR (moves[i].move.endPosition[0], ends[i][0], 1e-5);
        EXPECT_NEAR (moves[i].move.endPosition[2], ends[i][1], 1e-5);
    }
}

TEST (Cycles, AreCheckedBeforeTheirHeightIsMeasured)
{
    ProgramRunner runner;
    // A preview has no measured height yet, so values computed from it need not be finite. This
    // option lets such programs pass the check.
    runner.options.tolerateNonFinite = true;
    const std::string measure = "F100 G0 Z5\nG38.2 Z-20\n#<top> = #<_measure_z>\n";
    // The cycle is met from a height that depends on the measurement, from known heights above and
    // below, and after an incremental move. The last entry puts the unknown value into a rotation.
    for (const char* lines : {"G0 Z[#<top> + 10]\nG81 X5 Z[#<top> - 3] R[#<top> + 2]\nX9", "G81 X5 Z[#<top> - 3] R[#<top> + 2]",
                              "G0 Z-30\nG81 X5 Z[#<top> - 3] R[#<top> + 2]",
                              "G91 G0 Z2\nG90\nG83 X5 Z[#<top> - 3] R[#<top> + 2] Q1", "G68 R[#<top>]\nG1 X9"})
        EXPECT_EQ (runner.Preview (measure + lines), -1) << lines << runner.Error();
    // The tolerance covers unknown values only: a missing R word is still refused.
    EXPECT_EQ (runner.Preview ("F100 G81 X5 Z-3"), 1);
}

TEST (Cycles, RefuseWhatTheyCannotDo)
{
    // Words do not outlive their row: G83 does not take the Q of a G73 before it, and after G0 a
    // new G81 needs its own R. The entries about 200000 lines each have one word that multiplies
    // the moves, such as Q0.00001, which would need 1100000 steps for a depth of 11.
    const struct
    {
        const char* program;
        const char* message;
    } cases[] = {
        {"G81 X1 Z-5", "Cycle is invalid without R word"},
        {"G81 X1 R5", "Cycle is invalid without Z word"},
        {"G18 G81 X0 Z-5 R5", "Cycle is invalid without Y word. In G18 cycles drill along Y. Write G17 in front."},
        {"G81 X1 Z5 R1", "Cycle is invalid when R is less than Z"},
        {"G83 Z-5 R1", "Cycle is invalid without Q word"},
        {"G73 Z-5 R1 Q1\nG83 Z-5 R1", "Cycle is invalid without Q word"},
        {"G81 Z-5 R1\nG0 Z5\nG81 X2", "Cycle is invalid without R word"},
        {"G86 Z-5 R1", "Cycle G86 with spindle off is invalid"},
        {"G93 G81 Z-5 R1", "Cycle is invalid with feed mode G93"},
        {"G41.1 D1\nG81 Z-5 R1", "Cycle is invalid with tool compensation"},
        {"G18 G12 Z-5 R1 W20", "Cycle is invalid in ZX plane"},
        {"G12 Z-5 R1 W6 D6", "Cycle with invalid value W"},
        {"G12 Z5 W20 D6", "Cycle is invalid when R is less than Z"},
        {"G72 Z-5 R1 W6 H6", "Cycle is invalid without D word"},
        {"G77", "Cycle is not implemented"},
        {"G76 Z-10 P1 I1 J0 K1", "Cycle with invalid value J"},
        {"G76 Z-10 P1 I1 J0.1 K1 E6", "Cycle is invalid when E is greater than 5"},
        {"G76 Z-10 P1 I1 J0.1 K1 R1000", "Cycle has more than 200000 lines"},
        {"G81 Z-10 R1 L1000000", "Cycle has more than 200000 lines"},
        {"G83 Z-10 R1 Q0.00001", "Cycle has more than 200000 lines"},
        {"G12 Z-10 R0 W20 D6 K0.000001", "Cycle has more than 200000 lines"},
        {"G12 Z-10 R0 W20 D6 A0.0000001", "Cycle has more than 200000 lines"},
        {"G72 Z-10 R0 W20 H20 D6 P0.000001", "Cycle has more than 200000 lines"},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        EXPECT_EQ (runner.Run (std::string ("F100\n") + c.program), 1) << c.program;
        EXPECT_EQ (runner.Error(), c.message) << c.program;
    }
}
