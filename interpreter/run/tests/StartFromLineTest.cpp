/*
 * Checks what a run does when it begins at a later line: which modes, offsets and switches it
 * takes over from the skipped lines, how it brings the tool to the place, and when it refuses.
 * Expected strings show the way there as a rise if one is needed, a crossing and a descent,
 * followed by the program's own moves. A position told twice is thus often a crossing and a
 * descent with no height between them. As a runner keeps its state, earlier runs, breaks and typed
 * lines set the scene for the run that is checked.
 */
#include "interpreter/run/tests/ScriptRunner.h"
#include "testsupport/StubMachine.h"

#include <gtest/gtest.h>

// Lines are counted from 0.

TEST (StartFromLine, BringsTheMachineToWhereTheProgramExpectsIt)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("M7\nM3 S500\nG0 Z5\nG1 F100 X3 Y4\nG1 Z-2\nX6", 0, 5),
               "mist1;X0 Y0 Z5;X3 Y4 Z5;S1;X3 Y4 Z-2;X6 Y4 Z-2;"); // what it starts may be a laser
    EXPECT_EQ (runner.state.feedPerMinute, 100);

    // Standing higher than the skipped lines went, the tool doesn't come down before it is there.
    EXPECT_EQ (runner.Run ("G53 G0 Z20"), "X6 Y4 Z20;");
    // It stands at Z20, above the skipped heights, so there is no rise: it crosses at Z20 and goes
    // down to Z-2 over X1 Y1.
    EXPECT_EQ (runner.Run ("G0 X1 Y1\nZ-2\nX6", 0, 2), "X1 Y1 Z20;X1 Y1 Z-2;X6 Y1 Z-2;");
    // Nothing moved: nothing to go back to.
    EXPECT_EQ (runner.Run ("#1 = 5\nG1 X#1", 0, 1), "X5 Y1 Z-2;");
}

TEST (StartFromLine, BelievesTheMachineAboutItsSpindle)
{
    ScriptRunner runner;
    StubMachine machine;
    // From here on the spindle's state is asked of the stub, not just remembered from the last M3.
    runner.state.SetMachineStateProvider (&machine);
    const char* program = "M3 S500\n#1 = 1\nG1 F100 X5";
    runner.Run (program);
    // The first run has left M3 in the state, yet S1 is told again because the stub reports a
    // spindle that stands. The skipped lines move nothing, so the line's own move is the only one.
    EXPECT_EQ (runner.Run (program, 0, 2), "S1;X5 Y0;"); // it was stopped meanwhile
}

// Runs each text once as a whole and once from its last but one line; both have to end at the same
// place with the same distance mode.
TEST (StartFromLine, KeepsModesOffsetsAndParameters)
{
    // Each piece changes something that later positions depend on, so losing it shows in where the
    // run ends.
    const char* skipped[] = {
        "#1001 = -2\n#<_depth> = 3\n",
        "G20\n",
        "G91\n",
        "G16\n",
        "G7\n",
        "G92.1 X10 Y5\n",
        "G52 X3\n",
        "G51 X2 Y2 P2\n",
        "G68 X1 Y1 R90\n",
        "G10 L2 P1 X7\nG54\n",
        "G10 L1 P2 Z4\nG43 H2\n",
        "G55\n",
        "G10 L2 P3 Y8\nG56\n",
        "G10 L3 X1 Y0 Z0 A0 B1 C0 I10 J0 K0\nM55 P0\n",
    };
    for (const char* lines : skipped)
    {
        // The G1 line reads a parameter and the Z offset, so that these count as well as the
        // modes.
        const std::string text =
            std::string ("G0 Z9\nX2 Y1\n") + lines + "G0 X4 Y3 Z1\nG1 F50 X[1 - #1001] Y3 Z#<_workoff_z>\nX2";
        const int start = (int) std::count (text.begin(), text.end(), '\n') - 1;
        // New runners for each piece, as offsets and parameters would otherwise carry over to the
        // next.
        ScriptRunner whole, part;
        whole.Run (text);
        part.Run (text, 0, start);
        for (int axis = 0; axis < 3; axis++)
        {
            EXPECT_NEAR (part.state.machinePosition.values[axis], whole.state.machinePosition.values[axis], 1e-5)
                << lines << axis;
            EXPECT_NEAR (part.state.workPosition.values[axis], whole.state.workPosition.values[axis], 1e-5) << lines << axis;
        }
        EXPECT_EQ (part.errors.GetText (true), "") << lines;
        EXPECT_EQ (part.state.distanceMode, whole.state.distanceMode);
    }
}

TEST (StartFromLine, KeepsStoredPositionsAndShapes)
{
    const std::string text = "G0 X5 Y6\nG28.1\nG6.1\nG6.2 H1 P50\nG0 X1\nG6 X10\nG28\nM2\nO50\nG0 X1 Y1\nG1 X2 Y2\nM99";
    ScriptRunner runner;
    // G6 X10 calls the shape O50 shifted by 10, so its X1 Y1 and X2 Y2 become X11 Y1 and X12 Y2.
    // G28 ends at X5 Y6, which G28.1 has stored.
    EXPECT_EQ (runner.Run (text), "X5 Y6;X1 Y6;X11 Y1;X12 Y2;X12 Y2;X5 Y6;");
    // Replaces what the first run has stored and moves the tool away; otherwise the next run could
    // pass with the leftovers.
    runner.Run ("G28.1 X0 Y0\nG6.1\nG0 X0 Y0");
    EXPECT_EQ (runner.Run (text, 0, 5), "X1 Y6;X1 Y6;X11 Y1;X12 Y2;X12 Y2;X5 Y6;");
}

TEST (StartFromLine, TellsTheStartProgramWhereItStands)
{
    ScriptRunner runner;
    runner.options.runEvents = true;
    runner.folder.write ("OnStart.gcode",
                         "#1001 = #<line>\n#1002 = #<spindlestate>\n#1003 = #<posstate_x>\n#1004 = exists[#<miststate>]\n");
    runner.Run ("M4\nG20 G0 X2\nX3\nX4", 0, 3);
    const double expected[] = {4, -1, 3, 0};
    for (int i = 0; i < 4; i++)
        EXPECT_NEAR (runner.state.namedValues.GetValue (std::to_string (1001 + i), true, true, -1), expected[i], 1e-9) << i;
}

TEST (StartFromLine, TheModesOfTheStartProgramEndWithIt)
{
    // The last line is a relative move in inches under G55, so a G90, G21 or G54 left over from
    // the start program would change where it goes.
    const char* program = "G10 L2 P2 X50\nG55 G20 G91\nG0 X1\nG1 F9 X1\nX1";
    ScriptRunner without, with;
    with.options.runEvents = true;
    with.folder.write ("OnStart.gcode", "G17 G21 G54 G90\n");
    // The run without events is the measure: the start program may set modes, but the lines after
    // it must not notice.
    EXPECT_EQ (with.Run (program, 0, 4), without.Run (program, 0, 4));

    ScriptRunner plain; // there they hold
    plain.options.runEvents = true;
    plain.folder.write ("OnStart.gcode", "G91\n");
    // The second X1 reaches X2 only because the G91 of the start program still holds; under G90 it
    // would stay at X1.
    EXPECT_EQ (plain.Run ("G0 X1\nX1"), "X1 Y0;X2 Y0;");
}

TEST (StartFromLine, GoesOnCuttingWithoutAWayThere)
{
    ScriptRunner runner;
    // Switches the way there off, so the run begins from where the tool stands.
    runner.services.settings.eventStartFromPosition = 0;
    runner.options.runEvents = true;
    for (const char* startProgram : {"", "G0 Z5\n"})
    {
        runner.folder.write ("OnStart.gcode", startProgram);
        runner.Run ("G0 X1");
        runner.Run ("G1 F100 X5\nY60\nX10", 0, 2);
        // The one feed move is the start line's own; a descent to the place would have been a
        // second.
        EXPECT_EQ (runner.machine.OfType (MotionCmd::MoveLine).size(), 1u) << startProgram;
    }
}

TEST (StartFromLine, RefusesWhatItCannotBringBack)
{
    // No run has been broken off here, so there is nothing to tell where a skipped probe or zero
    // had its place.
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("T3 M6\nG0 X1\nX2", 0, 2), "error: Tool 3 is not in the spindle");
    EXPECT_EQ (runner.Run ("G41.1 D2\nG1 F9 X1\nX2\nX3", 0, 3),
               "error: Tool compensation can not be used with start from line. Choose line 1, where it begins");
    EXPECT_EQ (runner.Run ("G0 X1\nG38.2 F9 Z-20\nG92 Z0\nG1 Z-1", 0, 3), "error: The probe move of line 2 can not be skipped");
    for (const char* zero : {"G92 X0", "G10 L20 P1 Y0"})
        EXPECT_EQ (runner.Run (std::string ("G0 X1\n") + zero + "\nX2", 0, 2),
                   "error: The zero that line 2 sets from the tool's place can not be skipped");
    // In all three texts index 4 is the X2 inside the subprogram, whether its body follows M2 or
    // M99.
    for (const char* subprogram : {"o<a> call\nM2\no<a> sub\nG0 X1\nX2\no<a> endsub", "M98 P50\nM2\nO50\nG0 X1\nX2\nM99",
                                   "M98 P50\nM99\nO50\nG0 X1\nX2\nM99"})
        EXPECT_EQ (runner.Run (subprogram, 0, 4), "error: Can not start inside subprocedure");
    // Start empties the records, so this speaks for the last refusal: the machine was told nothing
    // before it.
    EXPECT_EQ (runner.Told(), "");
}

TEST (StartFromLine, PassesOverABranchThatIsNotTaken)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("G0 X1\no1 if [0]\nX2\nX3\no1 endif\nX5", 0, 3), "X1 Y0;X1 Y0;X5 Y0;");
}

// What a line of the broken run has switched on goes off, as it may be a laser. What the operator has switched on himself stays.
TEST (StartFromLine, TheSpindleIsOnOnlyWhenTheProgramOrTheOperatorAsksForIt)
{
    const struct
    {
        // before is typed first, broken is stopped after two moves, since is typed after that, and
        // next is run from line start.
        const char *before, *broken, *since, *next;
        int start;
        // Covers the last run alone, as Start empties the records. S0 in front means that a
        // spindle left on by the broken run, or one that the skipped lines switch off, is stopped
        // before the tool moves.
        const char* told;
    } cases[] = {
        {"M5", "M3 S500\nG0 X1\nX2", "G0 X5", "G1 F9 X3", 0, "S0;X3 Y0;"},
        {"M5", "M3 S500\nG0 X1\nX2", "M5\nM3", "G1 F9 X3", 0, "X3 Y0;"},
        {"M5", "M3 S500\nG0 X1\nX2", "M5", "G1 F9 X3", 0, "X3 Y0;"},
        {"M3 S900", "G0 X1\nX2", "G0 X5", "G1 F9 X3", 0, "X3 Y0;"},
        {"M3 S900", "G0 X1\nX2", "G0 X5", "G0 X1\nX2", 1, "X1 Y0;X1 Y0;X2 Y0;"},
        {"M3 S900", "M4 S500\nG0 X1\nX2", "G0 X5", "G1 F9 X3", 0, "S0;X3 Y0;"},
        {"M5", "G0 X1\nM3\nX2\nX3", "G0 X5", "G0 X1\nM3\nX2\nX3", 3, "S0;X2 Y0;S1;X2 Y0;X3 Y0;"},
        {"M5", "G0 X1\nM3\nX2\nX3", "G0 X5", "G0 X1\nM3\nX2\nX3", 1, "S0;X1 Y0;X1 Y0;S1;X2 Y0;X3 Y0;"},
        {"M3", "G0 X1\nM5\nX2\nX3", "M3", "G0 X1\nM5\nX2\nX3", 3, "S0;X2 Y0;X2 Y0;X3 Y0;"},
    };
    for (const auto& c : cases)
    {
        ScriptRunner runner;
        runner.Type (c.before);
        runner.Break (c.broken, 2);
        runner.Type (c.since);
        EXPECT_EQ (runner.Run (c.next, 0, c.start), c.told)
            << c.before << " / " << c.broken << " / " << c.since << " / " << c.next;
    }

    ScriptRunner runner; // the end of a program is no break
    runner.Run ("M3 S500\nG0 X1");
    // No S0 here: the first program ran to its end, so its M3 stays on for the next one.
    EXPECT_EQ (runner.Run ("G1 F9 X3"), "X3 Y0;");
}

// Wherever the tool was stopped, and whatever skipped lines ask of its place.
TEST (StartFromLine, CutsWhatTheBrokenRunWouldHaveCut)
{
    // These take their zeros from the tool's place, move relatively, or shift, turn and scale, so
    // a wrong starting place would move the rest of the cut.
    const char* programs[] = {
        "G90 F1200\nG92 X0 Y0\nG1 X20\nY10\nX0\nY0",          "G91 F1200\nG1 X20\nY10\nX-20\nY-10",
        "G90 F1200\nG10 L20 P1 X0 Y0\nG1 X20\nY10\nX0\nY0",   "G55\nG10 L20 P2 X0 Y0\nG1 F9 X3\nX4 Y4\nG52 X1\nX5\nG91 X1",
        "G0 X10\nG68 X0 Y0 R90\nX3\nY4\nG51 P2\nX3\nG20\nX1",
    };
    for (const char* program : programs)
    {
        ScriptRunner whole;
        whole.Type ("G0 X100 Y50");
        // From X100 Y50 the first program gives X120 Y50, X120 Y60, X100 Y60 and X100 Y50, as G92
        // puts its zero where the tool stands.
        const auto all = whole.Run (program);
        const int lines = (int) std::count (program, program + strlen (program), '\n') + 1;
        // Tries stops after one to three moves with each start line but the first.
        for (int stop = 1; stop < 4; stop++)
            for (int start = 1; start < lines; start++)
            {
                ScriptRunner part;
                part.Type ("G0 X100 Y50");
                part.Break (program, stop);
                // Moves the tool off the path, so that the place can't be taken from where it
                // happens to stand.
                part.Type ("G0 G53 X30 Y-7");
                part.Break (program, stop, start); // which goes on with the first one's work
                const auto rest = part.Run (program, 0, start);
                const auto own = rest.substr (rest.find (';', rest.find (';') + 1) + 1);
                EXPECT_TRUE (own.size() <= all.size() && all.compare (all.size() - own.size(), own.size(), own) == 0)
                    << program << "\nfrom line " << start << " after " << stop << ": " << rest << "\nall: " << all;
            }
    }
}

TEST (StartFromLine, GoesByTheZeroThatTheDisplayShows)
{
    const struct
    {
        // program is broken off after two moves, since is what the operator types then, and
        // program is run again from line start.
        const char *program, *since;
        int start;
        // With G92 X0 typed at X2, the zero lies at 2: the skipped X2 becomes 2 + 2 = 4 and the
        // start line's X3 becomes 5.
        const char* told;
    } cases[] = {
        {"G54 G0 X1\nG1 F9 X2\nX3", "G10 L2 P1 X10", 2, "X12 Y0;X12 Y0;X13 Y0;"},
        {"G0 X1\nG1 F9 X2\nX3", "G10 L2 P2 X10\nG55", 2, "X12 Y0;X12 Y0;X13 Y0;"},
        {"G54 G0 X1\nG1 F9 X2\nX3", "G10 L2 P2 X10\nG55", 2, "X2 Y0;X2 Y0;X3 Y0;"}, // the program names its own
        {"G92 X0\nG0 X1\nG1 F9 X2\nX3", "G92 X0", 3, "X4 Y0;X4 Y0;X5 Y0;"},         // set where it was stopped
        {"G0 X1\nG1 F9 X2\nX3", "G68 X0 Y0 R90", 2, "X2 Y0;X2 Y0;X3 Y0;"},
        {"G0 X1\nX2\nX3", "G92 Z-7", 2, "X2 Y0 Z7;X2 Y0 Z7;X2 Y0 Z7;X3 Y0 Z7;"}, // as high above the part as before
        {"#1 = 1\nG92 Z7\nG0 X1\nX2", "", 1, "X0 Y0;X0 Y0;X1 Y0;X2 Y0;"},        // the program's own zeros don't count
        {"#1 = 1\nG10 L20 P1 Z7\nG0 X1\nX2", "", 1, "X0 Y0;X0 Y0;X1 Y0;X2 Y0;"},
    };
    for (const auto& c : cases)
    {
        ScriptRunner runner;
        runner.Break (c.program, 2);
        runner.Type (c.since);
        EXPECT_EQ (runner.Run (c.program, 0, c.start), c.told) << c.program << " / " << c.since;
    }

    // After a run that has reached its end the lines begin where the tool stands.
    ScriptRunner runner;
    const std::string relative = "G91 G0 X1\nX1\nX1";
    runner.Run (relative);
    runner.Type ("G90 G53 G0 X20");
    // The two skipped lines are added to where the tool stands now: 20 + 1 + 1 = 22, and the start
    // line goes on to 23.
    EXPECT_EQ (runner.Run (relative, 0, 2), "X22 Y0;X22 Y0;X23 Y0;");
}

TEST (StartFromLine, SwitchesHoldFromTheStartLineOn)
{
    ScriptRunner runner;
    // The switches are in skipped lines, but must not act before the tool is there, or they would
    // already hold for the way.
    runner.Run ("M50 P0\nM53 P0\nM11 P0\nG0 X1\nX2", 0, 4);
    int moves = 0, switched = 0;
    for (const auto& record : runner.machine.records)
    {
        moves += record.IsMove();
        if (record.type == MotionCmd::Option || record.type == MotionCmd::LimitsSoftEnable ||
            record.type == MotionCmd::LimitsHardEnable)
        {
            ++switched;
            // Both moves, the crossing and the descent, come before the first switch.
            EXPECT_EQ (moves, 2); // the way there
        }
    }
    // Without this the test would pass if no switch were told at all.
    EXPECT_EQ (switched, 3);
}

TEST (StartFromLine, GoesDownAsTheSkippedLinesFed)
{
    // Both feeds come to 50 a minute: 0.01 per turn at 5000 turns, and 5 units in a tenth of a
    // minute.
    for (const char* program : {"G95 M3 S5000\nG1 F0.01 X5\nX6", "G93\nG1 F10 X5\nF10 X6"})
    {
        ScriptRunner runner;
        // With the standing spindle's measured speed, G95 would give no feed at all; the descent
        // has to use the programmed 5000.
        StubMachine machine; // a sensor measures its spindle, which stands
        runner.state.machineState = &machine;
        runner.services.settings.spindleSync = 2;
        runner.Run (program, 0, 2);
        // Two feed moves, the descent and the start line. It also guards the index below.
        ASSERT_EQ (runner.machine.OfType (MotionCmd::MoveLine).size(), 2u);
        // The recorded speed is per second, hence the factor 60.
        EXPECT_NEAR (runner.machine.OfType (MotionCmd::MoveLine)[0].move.speed * 60.0, 50.0, 1e-6) << program;
    }

    // Straight, a ramp, a curve from the level.
    for (const char* in : {"G1 F100 Z-1", "G1 F100 X9 Z-1", "G18 G2 F100 X6 Z-1 I0 K-6"})
    {
        ScriptRunner runner;
        runner.Run ("G0 X0 Z5\n" + std::string (in) + "\nG1 F900 X5\nX6", 0, 3);
        // The first feed move is the descent. It takes the 100 of the line that went down, not the
        // 900 that was set later on the level.
        EXPECT_NEAR (runner.machine.OfType (MotionCmd::MoveLine)[0].move.speed * 60.0, 100.0, 1e-6) << in;
    }
}

TEST (StartFromLine, RisesAsHighAsTheTipsWere)
{
    // Tool 1 reaches Z5 and then tool 2 takes over, so a height has to be carried from one length
    // to the other.
    const char* program = "T1 M6\nG43 H1\nG0 X1 Z5\nG1 F9 Z-3\nG0 Z5\nT2 M6\nG43 H2\nG0 X6\nZ5\nG1 Z-3\nX7";
    const struct
    {
        // Upper end of Z. With 75 the rise stops there instead of at 80.
        double limit;
        int start;
        const char* way;
    } cases[] = {
        {100, 5, "X0 Y0 Z80;X1 Y0 Z80;X6 Y0 Z80;X6 Y0 Z80;X6 Y0 Z72;X7 Y0 Z72;"}, // the change to the tool that is in
        {100, 6, "X0 Y0 Z80;X1 Y0 Z80;X6 Y0 Z80;X6 Y0 Z80;X6 Y0 Z72;X7 Y0 Z72;"},
        {100, 8, "X0 Y0 Z80;X6 Y0 Z80;X6 Y0 Z80;X6 Y0 Z72;X7 Y0 Z72;"}, // no line has named a height for it
        {100, 10, "X0 Y0 Z80;X6 Y0 Z80;X6 Y0 Z72;X7 Y0 Z72;"},
        {75, 10, "X0 Y0 Z75;X6 Y0 Z75;X6 Y0 Z72;X7 Y0 Z72;"},
    };
    for (const auto& c : cases)
    {
        ScriptRunner runner;
        runner.services.settings.motionLimitPos[2] = runner.services.settings.motorLimitPos[2] = c.limit;
        runner.services.settings.motionLimitPosEn[2] = runner.services.settings.motorLimitPosEn[2] = 1;
        // Lengths 30 and 75. A tip at Z5 means 35 with tool 1 but 80 with tool 2, and Z-3 means
        // 72. The rise goes by the tool that is in.
        runner.Run ("G10 L1 P1 Z30\nG10 L1 P2 Z75");
        // Tool 2 is in from the start, so the skipped T2 M6 is not refused.
        runner.state.currentTool = 2;
        EXPECT_EQ (runner.Run (program, 0, c.start), c.way) << c.start;
    }
}

// A tool change lifts the tool, though no line of the program says so.
TEST (StartFromLine, RisesToTheSafeHeightOfASkippedToolChange)
{
    ScriptRunner runner;
    auto& settings = runner.services.settings;
    settings.tcEnable = settings.tcSafeHeightEn = 1;
    settings.tcSafeHeight = 25;
    runner.state.currentTool = 1;
    runner.Type ("G0 Z1");
    // The skipped lines name no Z, so the rise to 25 comes from the tool change. There is no
    // descent either; the start line's own Z5 brings the tool down.
    EXPECT_EQ (runner.Run ("T1 M6\nG0 X6 Y6\nZ5\nG1 F9 Z-1", 0, 2), "X0 Y0 Z25;X6 Y6 Z25;X6 Y6 Z5;X6 Y6 Z-1;");
}

// The operator may have put in another tool.
TEST (StartFromLine, StaysUpAfterAHaltUntilALineNamesAHeight)
{
    const struct
    {
        const char* program;
        int start;
        // After a skipped halt the crossing stays at Z40 and no descent follows. Once a skipped
        // line has named Z-3, the tool goes down to it. A relative Z-8 names no height.
        const char* told;
    } cases[] = {
        {"G0 X1 Z5\nM0\nG0 X2\nZ-3\nX3", 1, "X1 Y0 Z40;X1 Y0 Z5;pause;X2 Y0 Z5;X2 Y0 Z-3;X3 Y0 Z-3;"},
        {"G0 X1 Z5\nM0\nG0 X2\nZ-3\nX3", 3, "X2 Y0 Z40;X2 Y0 Z-3;X3 Y0 Z-3;"},
        {"G0 X1 Z5\nM0\nG0 X2\nZ-3\nX3", 4, "X2 Y0 Z40;X2 Y0 Z-3;X3 Y0 Z-3;"},
        {"G0 X1 Z5\nM0\nG91 X1\nZ-8\nX1", 4, "X2 Y0 Z40;X3 Y0 Z40;"},   // it is the operator's
        {"G0 X1 Z5\nM1\nG0 X2\nX3", 3, "X2 Y0 Z40;X2 Y0 Z5;X3 Y0 Z5;"}, // which is off
    };
    for (const auto& c : cases)
    {
        ScriptRunner runner;
        // Switches M1 off, so that it does not count as a halt in the last case.
        runner.services.settings.pauseOptionalEnabled = 0;
        runner.Type ("G0 Z40");
        EXPECT_EQ (runner.Run (c.program, 0, c.start), c.told) << c.program << " from line " << c.start;
    }
}

// The part stands in every other way.
TEST (StartFromLine, ALatheToolMustStandThere)
{
    const char* program = "M3\nG0 X30 Z9\nZ-10\nG1 F9 X20\nG0 X30\nZ9";
    ScriptRunner runner;
    // Makes it a lathe, where the tool isn't lifted and moved across but has to be near the place
    // already.
    runner.services.settings.programPlane = 2;
    runner.Run ("G10 L2 P1 X-150 Z-200");
    runner.Type ("G0 X60 Z60");
    EXPECT_EQ (runner.Run (program, 0, 3),
               "error: Jog the tool to X30 Z-10 first, where that line begins, or start from a line that begins off the part.");
    runner.Type ("G7"); // the program's X30 and what he types are diameters
    EXPECT_EQ (runner.Run (program, 0, 3).substr (0, 41), "error: Jog the tool to X15 (radius) Z-10 ");
    runner.Type ("G8");
    // Off by 0.04 in X and Z, which is near enough to be accepted.
    runner.Type ("G0 X30.04 Z-9.96");
    // A single move makes up the 0.04, then the cut goes to 20 - 150 = -130.
    EXPECT_EQ (runner.Run (program, 0, 3), "S1;X-120 Y0 Z-210;X-130 Y0 Z-210;X-120 Y0 Z-210;X-120 Y0 Z-191;");
}

TEST (StartFromLine, EndsAtTheLastLine)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("G0 X1\nX2\nX3\nX4", 0, 0, 1), "X1 Y0;X2 Y0;");
    // The last line is included: with 2 and 2 just X3 runs, after the way to X2.
    EXPECT_EQ (runner.Run ("G0 X1\nX2\nX3\nX4", 0, 2, 2), "X2 Y0;X2 Y0;X3 Y0;");

    // Nothing after it counts, though subprograms that stand there are called.
    EXPECT_EQ (runner.Run ("#1001 = 1\nM98 P50\n#1001 = 2\nM98 P50\nM2\nO50\nG0 X#1001\nM99", 0, 0, 1), "X1 Y0;");
    EXPECT_EQ (runner.state.namedValues.GetValue ("1001", true, true, -1), 1.0);
    EXPECT_EQ (runner.Run ("o1 repeat [9]\nG91 G0 X1\nX1\no1 endrepeat\nM99", 0, 0, 1), "X2 Y0;");
}

TEST (StartFromLine, ARefusalNamesTheStartLine)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("T3 M6\nG0 X1\nX2\nX3", 0, 2), "error: Tool 3 is not in the spindle");
    int line = -1;
    EXPECT_EQ (runner.errors.GetLine (line), "X2");
    // The error points to the line that the operator chose, not to the T3 that caused it.
    EXPECT_EQ (line, 2);
}
