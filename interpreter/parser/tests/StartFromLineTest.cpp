/*
 * Runs short G-code programs from a line in their middle and compares what the machine is told
 * with an expected text. The skipped lines still count: their modes, offsets and parameters have
 * to hold at the start line, and the tool has to get to where they would have left it, or the
 * start is refused with an error. A runner keeps its state between calls, so their order matters:
 * Break leaves a stopped run behind, Type adds what the operator enters, and the next Run has to
 * reckon with both. Told positions include offsets and tool length.
 */
#include "interpreter/parser/tests/ScriptRunner.h"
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
    // The spindle still runs from the first run, hence the S0 in front. The tool already stands at
    // Z20, so it crosses there without a lift and goes down to Z-2 over X1 Y1.
    EXPECT_EQ (runner.Run ("G0 X1 Y1\nZ-2\nX6", 0, 2), "S0;X1 Y1 Z20;S1;X1 Y1 Z-2;X6 Y1 Z-2;");
    // Nothing moved: nothing to go back to.
    EXPECT_EQ (runner.Run ("#1 = 5\nG1 X#1", 0, 1), "X5 Y1 Z-2;");
}

TEST (StartFromLine, BelievesTheMachineAboutItsSpindle)
{
    ScriptRunner runner;
    StubMachine machine;
    // With a provider set, the machine is asked about the spindle. The first run leaves M3 in the
    // interpreter, but the stub reports no turning spindle until spindleDir is 1, so S1 has to be
    // sent again.
    runner.state.SetMachineStateProvider (&machine);
    const char* program = "M3 S500\n#1 = 1\nG1 F100 X5";
    runner.Run (program);
    EXPECT_EQ (runner.Run (program, 0, 2), "S1;X5 Y0;"); // it was stopped meanwhile
    machine.spindleDir = 1;
    EXPECT_EQ (runner.Run (program, 0, 2), "X5 Y0;");

    // A stop has left it on, and it may be a laser.
    EXPECT_EQ (runner.Run ("M3 S500\nG0 X1 Y1\nG1 F100 X5", 0, 2), "S0;X1 Y1;S1;X1 Y1;X5 Y1;");
}

TEST (StartFromLine, KeepsModesOffsetsAndParameters)
{
    const char* skipped[] = {
        "#1001 = -2\n#<_depth> = 3\n",
        "G20\n",
        "G91\n",
        "G16\n",
        "G7\n",
        "G92 X10 Y5\n",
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
        const std::string text =
            std::string ("G0 Z9\nX2 Y1\n") + lines + "G0 X4 Y3 Z1\nG1 F50 X[1 - #1001] Y3 Z#<_workoff_z>\nX2";
        const int start = (int) std::count (text.begin(), text.end(), '\n') - 1;
        ScriptRunner whole, part;
        whole.Run (text);
        part.Run (text, 0, start);
        for (int axis = 0; axis < 3; axis++)
        {
            // Machine and work position differ by the offsets in force, so a lost offset that one
            // of them hides shows in the other.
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
    EXPECT_EQ (runner.Run (text), "X5 Y6;X1 Y6;X11 Y1;X12 Y2;X12 Y2;X5 Y6;");
    runner.Run ("G28.1 X0 Y0\nG6.1\nG0 X0 Y0");
    // The way to X1 Y6 is told twice because crossing and going down are two moves, even where the
    // height stays the same.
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

TEST (StartFromLine, RefusesWhatItCannotBringBack)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("T3 M6\nG0 X1\nX2", 0, 2), "error: Tool 3 is not in the spindle");
    EXPECT_EQ (runner.Run ("G41.1 D2\nG1 F9 X1\nX2\nX3", 0, 3), "error: Tool compensation can not be used with start from line");
    EXPECT_EQ (runner.Run ("G0 X1\nG38.2 F9 Z-20\nG92 Z0\nG1 Z-1", 0, 3), "error: The probe move of line 2 can not be skipped");
    for (const char* subprogram : {"o<a> call\nM2\no<a> sub\nG0 X1\nX2\no<a> endsub", "M98 P50\nM2\nO50\nG0 X1\nX2\nM99",
                                   "M98 P50\nM99\nO50\nG0 X1\nX2\nM99"})
        EXPECT_EQ (runner.Run (subprogram, 0, 4), "error: Can not start inside subprocedure");
    EXPECT_EQ (runner.Told(), "");
}

TEST (StartFromLine, PassesOverABranchThatIsNotTaken)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("G0 X1\no1 if [0]\nX2\nX3\no1 endif\nX5", 0, 3), "X1 Y0;X1 Y0;X5 Y0;");
}

// What the broken run has switched on is not what its lines begin with.
TEST (StartFromLine, ALaserStaysOffUntilItsLine)
{
    const char* program = "G0 X1\nX2\nM3 S500\nG1 F100 X5\nX6";
    ScriptRunner runner;
    runner.options.runEvents = true;
    runner.Break (program, 4);
    EXPECT_EQ (runner.Run ("G0 X3"), "S0;X3 Y0;") << "another program";
    runner.Break (program, 4);
    runner.Break (program, 1); // it has only switched off what the first one left on
    runner.folder.write ("OnStart.gcode", "G0 Y1");
    EXPECT_EQ (runner.Run (program).substr (0, 13), "X1 Y1;X1 Y1;X");
    runner.Type ("M5");
    runner.Break (program, 5);
    EXPECT_EQ (runner.Run (program).substr (0, 10), "S0;X6 Y1;X");
    runner.Type ("M5");
    runner.Break (program, 5);
    const auto rest = runner.Run (program, 0, 1);
    ASSERT_NE (rest.find ("X2 "), std::string::npos) << rest;
    EXPECT_GT (rest.find ("S1;"), rest.find ("X2 ")) << rest;

    // Neither does it matter how a program was started, nor what else was stopped.
    runner.Type ("M5");
    for (const bool events : {false, true})
    {
        // The broken run and the one behind it differ in runEvents, both ways round, and S0 has to
        // come first in either case.
        runner.options.runEvents = events;
        runner.Break (program, 4);
        runner.options.runEvents = ! events;
        EXPECT_EQ (runner.Run ("G53 G0 X3").substr (0, 3), "S0;") << events;
    }
    runner.Type ("M3 S500\nG1 F100 X5", true);
    EXPECT_EQ (runner.Run ("G53 G0 X3").substr (0, 3), "S0;") << "his own lines";
}

// A program may leave the spindle to him.
TEST (StartFromLine, WhatTheOperatorHasSwitchedStays)
{
    // Gives the signed speed of the first spindle command of a run: 500 for M3 S500, -500 for M4
    // S500, 0 for a stop. An empty text means that no command was sent, which is not the same as
    // 0.
    const auto spindleOf = [] (ScriptRunner& runner, const char* program)
    {
        runner.Run (program);
        const auto records = runner.machine.OfType (MotionCmd::Spindle);
        return records.empty() ? "" : std::to_string (records[0].spindle.direction * (int) records[0].spindle.speed);
    };
    const struct
    {
        // The program is broken at its second move, and expected is the first spindle command of
        // the program that follows. What the operator had set comes back if the broken program
        // changed it: M3 S900 and then M4 S500 gives 900, or 700 if he typed S700 since. If he has
        // switched the spindle himself since the stop, no command is due.
        const char *before, *program, *since, *expected;
    } cases[] = {
        {"M5", "M3 S500\nG0 X1\nX2", "G0 X5", "0"},
        {"M5", "M3 S500\nG0 X1\nX2", "M5\nM3", ""},
        {"M3 S900", "G0 X1\nX2", "G0 X5", ""},
        {"M3 S900", "M4 S500\nG0 X1\nX2", "G0 X5", "900"},
        {"M3 S900", "M4 S500\nG0 X1\nX2", "S700", "700"},
        {"M3 S900", "G0 X1\nM5\nX2", "G0 X5", "900"},
        {"M3 S900", "G0 X1\nM5\nX2", "M5", ""},
    };
    for (const auto& c : cases)
    {
        ScriptRunner runner;
        runner.options.runEvents = true;
        runner.Type (c.before);
        runner.Break (c.program, 2);
        runner.machine.records.clear();
        runner.Type (c.since);
        if (strchr (c.since, 'M') == nullptr)
            EXPECT_EQ (runner.Told().find ('S'), std::string::npos) << "the beam stays for his own lines";
        EXPECT_EQ (spindleOf (runner, "G1 F9 X3"), c.expected) << c.before << " / " << c.program << " / " << c.since;
    }

    ScriptRunner runner; // what a stop starts by itself is not the operator
    runner.Type ("M3 S900");
    runner.Break ("G0 X1\nX2", 2);
    // This M5 comes from a stop script, so the next program brings back the 900 that was typed
    // before.
    runner.Type ("M5", false, Interpreter::RunKind::StopScript);
    EXPECT_EQ (spindleOf (runner, "G0 X1\nX2"), "900");
}

// Wherever the tool was stopped, and whatever skipped lines ask of its place.
TEST (StartFromLine, CutsWhatTheBrokenRunWouldHaveCut)
{
    const char* programs[] = {
        "G90 F1200\nG92 X0 Y0\nG1 X20\nY10\nX0\nY0",
        "G91 F1200\nG1 X20\nY10\nX-20\nY-10",
        "G90 F1200\nG10 L20 P1 X0 Y0\nG1 X20\nY10\nX0\nY0",
        "G0 X10 Y5\nG92 X0\nG1 F9 X3\nG10 L20 P1 Y1\nX4 Y4\nG52 X1\nX5\nG91 X1\nG55\nX2",
        "G0 X10\nG68 X0 Y0 R90\nX3\nY4\nG51 P2\nX3\nG20\nX1",
    };
    for (const char* program : programs)
    {
        ScriptRunner whole;
        whole.Type ("G0 X100 Y50");
        const auto all = whole.Run (program);
        const int lines = (int) std::count (program, program + strlen (program), '\n') + 1;
        for (int stop = 1; stop < 4; stop++)
            for (int start = 1; start < lines; start++)
            {
                ScriptRunner part;
                part.Type ("G0 X100 Y50");
                part.Break (program, stop);
                // Moves the tool away from where the program began. G92 X0 Y0 of the first program
                // was set at X100 Y50, so its G1 X20 goes to X120. Set anew at X30 Y-7, it would
                // go to X50.
                part.Type ("G0 G53 X30 Y-7");
                part.Break (program, stop, start); // which goes on with the first one's work
                const auto rest = part.Run (program, 0, start);
                // Drops the two moves of the way there. What is left has to be the tail of the
                // whole run's text.
                const auto own = rest.substr (rest.find (';', rest.find (';') + 1) + 1);
                EXPECT_TRUE (own.size() <= all.size() && all.compare (all.size() - own.size(), own.size(), own) == 0)
                    << program << "\nfrom line " << start << " behind " << stop << ": " << rest << "\nall: " << all;
            }
    }
}

TEST (StartFromLine, TakesWhatTheOperatorHasChangedSince)
{
    const std::string program = "G54 G0 X1\nG1 F9 X2\nX3";
    ScriptRunner runner;
    runner.Break (program, 2);
    runner.Type ("G10 L2 P1 X10");
    EXPECT_EQ (runner.Run (program, 0, 2), "X12 Y0;X12 Y0;X13 Y0;");

    // Behind a run that has reached its end the lines begin where the tool stands.
    const std::string relative = "G91 G0 X1\nX1\nX1";
    runner.Type ("G90 G53 G0 X0");
    runner.Run (relative);
    runner.Type ("G90 G53 G0 X20");
    // The run before began at X0, but it has reached its end, so the skipped steps count from
    // where the tool is now: 20 + 1 + 1 = 22, and the start line adds one more.
    EXPECT_EQ (runner.Run (relative, 0, 2), "X22 Y0;X22 Y0;X23 Y0;");
}

TEST (StartFromLine, SwitchesHoldFromTheStartLineOn)
{
    ScriptRunner runner;
    runner.Run ("M50 P0\nM53 P0\nM11 P0\nG0 X1\nX2", 0, 4);
    int moves = 0, switched = 0;
    for (const auto& record : runner.machine.records)
    {
        moves += record.IsMove();
        if (record.type == MotionCmd::Option || record.type == MotionCmd::LimitsSoftEnable ||
            record.type == MotionCmd::LimitsHardEnable)
        {
            ++switched;
            // Crossing and going down to X1 have been sent, the start line's own move has not.
            // Sent along with the skipped lines, the switches would already apply to the way
            // there.
            EXPECT_EQ (moves, 2); // the way there
        }
    }
    EXPECT_EQ (switched, 3);
}

TEST (StartFromLine, GoesDownAsTheSkippedLinesFed)
{
    for (const char* program : {"G95 M3 S5000\nG1 F0.01 X5\nX6", "G93\nG1 F10 X5\nF10 X6"})
    {
        ScriptRunner runner;
        runner.Run (program, 0, 2);
        ASSERT_EQ (runner.machine.OfType (MotionCmd::MoveLine).size(), 2u);
        // The recorded speed is per second. With G95, 0.01 per turn at 5000 turns gives 50 a
        // minute. With G93, F10 covers the 5 of X5 ten times a minute, again 50.
        EXPECT_NEAR (runner.machine.OfType (MotionCmd::MoveLine)[0].move.speed * 60.0, 50.0, 1e-6) << program;
    }

    ScriptRunner runner;
    for (const double ofTool : {0.0, 40.0}) // the tool table may know better
    {
        ToolTableEntry tool;
        tool.number = runner.state.currentTool;
        tool.feedZ = ofTool;
        runner.state.toolTable.Store (tool);
        for (const char* in :
             {"G1 F100 Z-1", "G1 F100 X9 Z-1", "G18 G2 F100 X6 Z-1 I0 K-6"}) // straight, a ramp, a curve from the level
        {
            // F900 belongs to a skipped cut that stays at its depth. The way down has to take F100
            // from the line that went down, not the last feed in force. A feedZ of 40 in the tool
            // table comes before both, and 0 there counts as not given.
            runner.Run ("G0 X0 Z5\n" + std::string (in) + "\nG1 F900 X5\nX6", 0, 3);
            const auto down = runner.machine.OfType (MotionCmd::MoveLine)[0];
            EXPECT_NEAR (down.move.speed * 60.0, ofTool > 0.0 ? ofTool : 100.0, 1e-6) << in;
        }
    }
}

// The program halts, and the operator sets zeros there, or when it was stopped.
static void halt (ScriptRunner& runner, const std::string& program, const char* typed, const char* typedBehind = "",
                  bool toTheEnd = false)
{
    // Steps the program until a pause is recorded, enters the typed lines there, and ends the run
    // before typedBehind is entered. A status other than 0 ends the stepping too.
    auto& interpreter = runner.interpreter;
    for (int status = runner.Start (program, 0, 0); status == 0 && runner.machine.OfType (MotionCmd::Pause).empty();)
        status = interpreter.NextInterp();
    interpreter.KeepModes();
    runner.Type (typed);
    interpreter.RestoreModes();
    // NextInterp is called before toTheEnd is looked at, so the run takes one step past the halt
    // in either case. Without toTheEnd it is ended there, like a run that was stopped.
    while (interpreter.NextInterp() == 0 && toTheEnd)
    {
    }
    interpreter.UnwindFrames();
    interpreter.Finish();
    runner.Type (typedBehind);
}

// A zero for the tool that he has put in, usually.
TEST (StartFromLine, WhatTheOperatorChangesAtAHaltHoldsBehindIt)
{
    const char* program = "G0 X1 Z5\nG1 F9 Z-1\nG0 Z5\nM0\nG0 X2\nZ5\nG1 F9 Z-1\nX3";
    ScriptRunner runner;
    halt (runner, program, "G10 L2 P1 Z20\nG55", "G53 G0 Z40");

    // Z-1 in G55 is also Z-1 of the machine. In G54, whose zero was typed as Z20 at the halt, it
    // would have been Z19.
    EXPECT_EQ (runner.Run (program, 0, 7), "X2 Y0 Z40;X2 Y0 Z-1;X3 Y0 Z-1;") << "in G55";
    runner.Type ("G10 L2 P2 Z10\nG53 G0 Z40"); // for the next tool
    // The zero of G55 is now Z10, so Z-1 is cut at Z9. G21 in front alters the text and moves the
    // lines by one, and G55 holds nevertheless.
    EXPECT_EQ (runner.Run (std::string ("G21\n") + program, 0, 8), "X2 Y0 Z40;X2 Y0 Z9;X3 Y0 Z9;");
    runner.Type ("G53 G0 Z40");
    EXPECT_EQ (runner.Run (program, 0, 2), "X1 Y0 Z40;X1 Y0 Z9;X1 Y0 Z15;pause;X2 Y0 Z15;X2 Y0 Z15;X2 Y0 Z9;X3 Y0 Z9;");
}

// The display shows another place than the one where it would cut.
TEST (StartFromLine, SkippedLinesUndoNothingThatWasSetByHand)
{
    const std::pair<const char*, const char*> cases[] = {{"G54", "G55"},
                                                         {"G43 H1", "M61 Q2\nG43"},
                                                         {"G92 Z0", "G92 Z7"},
                                                         {"G10 L2 P1 Z3", "G10 L20 P1 Z0"},
                                                         {"G10 L1 P1 Z33", "G10 L1 P1 Z66"},
                                                         {"G69", "G68 X0 Y0 R10"}};
    for (const auto& [header, typed] : cases)
        for (const char* when : {"at the halt", "behind the stop", "behind the end"})
        {
            const std::string program = std::string (header) + "\nG0 X1 Z5\nM0\nG0 X2\nX3";
            ScriptRunner runner;
            runner.Run ("G10 L1 P1 Z30\nG10 L1 P2 Z75\nG10 L2 P2 X50");
            runner.Type ("M61 Q1");
            if (*when == 'a')
                halt (runner, program, typed);
            else if (strstr (when, "stop") != nullptr)
                halt (runner, program, "", typed);
            else
            {
                runner.Run (program);
                runner.Type (typed);
            }
            for (const char* since : {"", "pressed again", "another program", "begun and stopped"})
            {
                // The first letter tells the cases apart. The other program runs under a file name
                // of its own, and the name is put back before the next start. Neither that run nor
                // one that is broken at once may lift the refusal.
                runner.file = *since == 'a' ? L"warm up.txt" : L"";
                if (*since == 'a')
                    runner.Run ("G0 X7\nM2");
                runner.file = L"";
                if (*since == 'b')
                    runner.Break ("M3\nG4 P3\n" + program, 0);
                EXPECT_EQ (runner.Run (program, 0, 4).substr (0, 25), "error: What was set by ha")
                    << header << " " << when << " " << since;
            }
            runner.Type ("G53 G0 Z90");
            EXPECT_NE (runner.Run (program, 0, 2).find ("Z90;pause"), std::string::npos) << header << " " << when;
            runner.Run (program);
            EXPECT_NE (runner.Run (program, 0, 4).substr (0, 5), "error") << header << " " << when;
        }
}

TEST (StartFromLine, AZeroOfTheOperatorIsNotLostWhereTheProgramEndsWithout)
{
    const std::string program = "G0 X1 Z50\nM0\nG0 X2\nZ5\nX3\nG92.1\nM2";
    ScriptRunner runner;
    halt (runner, program, "G92 Z20", "", true);
    EXPECT_EQ (runner.Run (program, 0, 3).substr (0, 25), "error: What was set by ha");
}

// He can't set anything there.
TEST (StartFromLine, AnOptionalStopThatIsOffIsNoHalt)
{
    const std::string program = "G54\nG0 X1 Z5\nM1\nG0 X2\nX3";
    for (const int halts : {0, 1})
    {
        ScriptRunner runner;
        runner.services.settings.pauseOptionalEnabled = halts;
        runner.Run (program);
        runner.Type ("G55\nG53 G0 Z90");
        EXPECT_EQ (runner.Run (program, 0, 2).substr (0, 5) == "error", halts == 0);
    }
}

// It would go down as far as the tool before, and with a longer one into the part.
TEST (StartFromLine, AToolThatWasJustChangedStaysAbove)
{
    const char* program = "T1 M6\nG43 H1\nG0 X1 Z5\nG1 F9 Z-3\nG0 Z5\nT2 M6\nM3\nG43 H2\nG0 X6\nZ5\nG1 Z-3\nX7";
    const struct
    {
        int start;
        const char* way;
    } cases[] = {{5, "X0 Y0 Z80;X1 Y0 Z80;S1;X6 Y0 Z80;X6 Y0 Z80;X6 Y0 Z72;X7 Y0 Z72;"}, // the change to the one that is in
                 {6, "X0 Y0 Z80;X1 Y0 Z80;S1;X6 Y0 Z80;X6 Y0 Z80;X6 Y0 Z72;X7 Y0 Z72;"},
                 {9, "X0 Y0 Z80;X6 Y0 Z80;S1;X6 Y0 Z80;X6 Y0 Z72;X7 Y0 Z72;"},
                 {11, "X0 Y0 Z80;X6 Y0 Z80;S1;X6 Y0 Z72;X7 Y0 Z72;"}};
    for (const auto& c : cases)
    {
        ScriptRunner runner;
        runner.services.settings.motionLimitPos[2] = runner.services.settings.motorLimitPos[2] = 100;
        runner.Run ("G10 L1 P1 Z30\nG10 L1 P2 Z75");
        runner.state.currentTool = 2;
        EXPECT_EQ (runner.Run (program, 0, c.start), c.way) << c.start;
        runner.Type ("G10 L1 P2 Z70\nG43 H2\nG53 G0 X0 Z80"); // measured anew
        EXPECT_NE (runner.Run (program, 0, c.start).substr (0, 5), "error") << c.start;
    }
}

// The run that has come to its end, or was stopped, has left the length of a later line.
TEST (StartFromLine, AChangeBringsNoLengthThatALaterLineHasSet)
{
    for (const char* later : {"G43 H11", "G43.1 Z3"})
    {
        const auto program =
            "T1 M6\nG43 H1\nG0 Z9\nG1 F9 X1 Z1\nG0 Z9\nT1 M6\nG0 X2\nG1 Z1\nX3\nG0 Z9\n" + std::string (later) + "\nX4 Z1\nM2";
        ScriptRunner runner;
        runner.services.settings.motionLimitPos[2] = runner.services.settings.motorLimitPos[2] = 100;
        runner.Run ("G10 L1 P1 Z12\nG10 L1 P11 Z7");
        runner.Run (program);
        // H1 is 12 long, so Z1 is at Z13. The length left by the end of the run would give Z8 with
        // H11, or Z4 with G43.1 Z3.
        EXPECT_NE (runner.Run (program, 0, 8).find ("X3 Y0 Z13;"), std::string::npos) << later;
        runner.Type ("G43.1 Z20"); // touched off by hand
        EXPECT_NE (runner.Run (program, 0, 8).find ("X3 Y0 Z21;"), std::string::npos) << later;
    }

    const std::string tools = "T1 M6\nG43 H1\nG0 X1 Z9\nT2 M6\nG0 X2\nG43 H2\nG0 X3\nZ5\nM2";
    ScriptRunner runner;
    runner.services.settings.motionLimitPos[2] = runner.services.settings.motorLimitPos[2] = 100;
    runner.Run ("G10 L1 P1 Z30\nG10 L1 P2 Z20");
    runner.Run (tools);
    runner.Type ("G10 L1 P2 Z25"); // measured anew
    EXPECT_NE (runner.Run (tools, 0, 4).find ("X3 Y0 Z30;"), std::string::npos);
}

TEST (StartFromLine, ALineThatCountsFromNoKnownHeightIsRefused)
{
    for (const std::string up : {"G0", "G1"}) // some programs feed where others go in rapid
    {
        const auto program = "G0 X1 Z5\nG1 F9 Z-3\n" + up + " Z5\nM0\nG0 X2\nG91 G1 Z-8\nX1\nG90 G0 Z5";
        ScriptRunner runner;
        runner.Type ("G0 Z40");
        for (const int start : {4, 5, 6})
            EXPECT_EQ (runner.Run (program, 0, start).substr (0, 40), "error: This line counts from a height th") << up << start;
        // From the halt itself the start is possible: the tool goes down to Z5 before the pause,
        // so 5 - 8 = -3 comes out as meant.
        EXPECT_EQ (runner.Run (program, 0, 3), "X1 Y0 Z40;X1 Y0 Z5;pause;X2 Y0 Z5;X2 Y0 Z-3;X3 Y0 Z-3;X3 Y0 Z5;") << up;
    }
}

// However often it was stopped behind a start line.
TEST (StartFromLine, ALongerToolNeverBeginsWhereTheOneBeforeDid)
{
    const char* program = "M3\nG0 X1\nG1 F9 Z-3\nX6\nG0 Z5";
    ScriptRunner runner;
    runner.Type ("G0 Z5");
    runner.Break (program, 3);
    for (const char* since : {"G53 G0 Z80\nG10 L2 P1 Z22", "G53 G0 Z80"})
    {
        runner.Type (since);
        runner.Break (program, 3, 1);
        // The way ends over X0 at Z80 and doesn't go down to the Z5 where the first run began.
        // With the zero at Z22, Z-3 is cut at Z19. The second round begins from a run that was
        // itself broken behind a start line.
        EXPECT_EQ (runner.Told(), "S0;X0 Y0 Z80;S1;X1 Y0 Z80;X1 Y0 Z19;");
    }
}

// The part stands in every other way. What the tool has cut, and where it stands now, would be a guess.
TEST (StartFromLine, ALatheToolGoesAsTheSkippedLinesWent)
{
    const std::string grooves =
        "G0 X50 Z9\nX30 Z3\nZ-10\nG1 F9 X10\nG0 X30\nZ-20\nG1 X10\nZ-21\nG0 X30\nX50 Z9\nX0\nG1 Z-9\nZ-12";
    const std::string turning = "G0 X30 Z9\nX22 Z2\nG1 F9 X18\nZ-20\nG0 X20\nZ2\nG1 X15\nZ-20\nG0 X17\nZ2\nX12\nG1 Z-9";
    const std::string bore = "G0 X30 Z9\nX11 Z2\nG1 F9 Z-20\nG0 X10\nZ2\nX12\nG1 Z-20\nX11\nG0 X10";
    const std::string round = "G18 G0 X30 Z9\nX15 Z2\nG1 F9 Z-5\nG2 X20 Z-10 I5 K0\nG1 Z-20\nG0 X30\nZ9\nX15";
    const std::string thread = "G0 X30 Z9\nX15 Z3\nX12\nG33 Z-15 K1\nG0 X15\nZ3\nX11.9";
    const std::string indexed = "G0 X30 Z9\nZ-5\nG1 F9 X20\nG0 X30\nC90\nG1 X20\nC95\nX19";
    const std::string closed = "error: The tool can not go to that line by itself. Start from a line in front of it.";
    const std::string parting = "G0 X30 Z-20\nG1 F9 X20\nG0 X21\nG1 X15\nG0 X16\nG1 X10\nG0 X90 Z90\nX30 Z-30\nG1 X20";
    const std::string slot = "G0 X30 Z-20\nG1 F9 X20\nC90\nC180";
    const std::string drilling = "T1 M6\nG0 X30 Z9\nG1 F9 Z-20\nG0 X50\nZ60\nT2 M6\nG0 X0 Z5\nG1 Z-9";
    const std::string byHand =
        "G0 X30 Z9\nX20\nG1 F9 Z-20\nM1\nG1 Z-25\nG0 X30\nZ30\nM0\nG0 X20 Z5\nG1 Z-9"; // no line names a tool
    const std::string lengths =
        "G10 L1 P3 X0 Z5\nG0 X30 Z9\nG1 F9 Z-20\nG0 X50\nZ60\nM0\nG43 H3\nG0 X0 Z5\nG1 Z-9"; // nor the change
    const std::string turnedOver =
        "G10 L2 P2 Z-30\nG0 X80 Z80\nX30 Z9\nG1 F9 Z-20\nG0 X50\nZ60\nM0\nG55\nG0 X0 Z5\nG1 Z-9"; // nor the other end's
    // G92 X130 at X90 shifts X by -40, so X70 and X50 are told as X30 and X10.
    const std::string offsets = "G53 G0 X90 Z90\nG92 X130\nG0 X70 Z9\nX50\nG1 F9 Z-20\nZ-21";
    const std::string collar = "G0 X60 Z60\nX45 Z-40\nX27\nG1 F9 X18\nG0 X30\nM0\nZ-50\nG1 X18"; // of 40, in front of its neck
    const std::string on = "error: The tool has to begin off the part. Jog it to X50 Z9 or farther first.";
    const struct
    {
        std::string program;
        // For grooves the tool has to be at X50 or more and at Z9 or more. X60 Z-20 and X5 Z12
        // each meet just one of the two and are refused.
        double x, z; // where the tool has been jogged
        int start;
        std::string expected; // first
    } cases[] = {
        {grooves, 10, -20, 3, on},
        {grooves, 60, -20, 3, on},
        {grooves, 5, 12, 3, on},
        {grooves, 60, 9, 7, "X50 Z9;X30 Z3;X30 Z-20;X10 Z-20;X10 Z-21;"},
        {grooves, 60, 9, 12, "X50 Z9;X0 Z9;X0 Z-9;X0 Z-12;"},
        {grooves, 0, -9, 12, "X0 Z-9;X0 Z-9;X0 Z-12;"}, // it is there
        {turning, 40, 9, 11, "X30 Z9;X22 Z2;X20 Z2;X17 Z2;X12 Z2;X12 Z-9;"},
        {turning, 40, 9, 8, "X30 Z9;X22 Z2;X20 Z2;X15 Z2;X15 Z-20;X17 Z-20;"},
        {bore, 40, 9, 6, "X30 Z9;X11 Z2;X12 Z2;X12 Z-20;"},
        {round, 40, 9, 4, closed},
        {round, 40, 9, 7, "X30 Z9;X15 Z9;"},
        {thread, 40, 9, 4, closed},
        {thread, 40, 9, 7, "X30 Z9;X15 Z3;X11.9 Z3;"},
        {indexed, 40, 9, 5, "X30 Z9;X30 Z-5;X20 Z-5;"},
        {indexed, 40, 9, 7, closed},
        {parting, -60, 40, 4, "error: The tool has to begin off the part. Jog it to X30 Z-20"},
        {parting, 60, 40, 4, "X30 Z-20;X21 Z-20;X15 Z-20;X16 Z-20;X10 Z-20;"},
        {parting, 60, 40, 8, "X90 Z90;X30 Z-30;X20 Z-30;"},
        {drilling, 90, 90, 6, "X0 Z5;X0 Z-9;"}, // not the way of the tool before
        {drilling, 90, 90, 7, "X0 Z5;X0 Z-9;"},
        {byHand, 90, 90, 4, "X30 Z9;X20 Z9;X20 Z-20;X20 Z-25;"},
        {byHand, 90, 90, 8, "X30 Z30;X20 Z5;X20 Z-9;"},
        {byHand, 90, 90, 9, "X30 Z30;X20 Z5;X20 Z-9;"},
        {lengths, 90, 90, 7, "X0 Z10;X0 Z-4;"},
        {turnedOver, 90, 90, 8, "X0 Z-25;X0 Z-39;"},
        {turnedOver, 90, 90, 6, "X50 Z60;pause;X0 Z-25;X0 Z-39;"}, // from the halt on
        {turnedOver, 90, 90, 7, "X50 Z60;X0 Z-25;X0 Z-39;"},
        {lengths, 90, 90, 8, "X0 Z10;X0 Z-4;"},
        {collar, 60, 60, 6, "X60 Z60;X45 Z-40;X30 Z-40;X30 Z-50;"},
        {offsets, 90, 90, 5, "X90 Z90;X30 Z9;X10 Z9;X10 Z-20;X10 Z-21;"},
        {slot, 60, 40, 3, closed},
        {slot, 20, -20, 3, closed}, // the part has to turn
    };
    for (const auto& c : cases)
    {
        ScriptRunner runner;
        runner.services.settings.programPlane = 2;
        runner.Type ("G0 X90 Z90");
        runner.Break (c.program, 4); // where it began doesn't matter
        runner.state.machinePosition.X = c.x;
        runner.state.machinePosition.Z = c.z;
        if (c.program == drilling)
            runner.state.currentTool = 2;
        auto told = runner.Run (c.program, 0, c.start);
        for (size_t at; (at = told.find (" Y0")) != std::string::npos;)
            told.erase (at, 3);
        EXPECT_EQ (told.substr (0, c.expected.size()), c.expected) << c.program << "\nfrom line " << c.start << ": " << told;
    }

    // Where the machine has its zero doesn't matter.
    for (const bool isOff : {false, true})
    {
        ScriptRunner runner;
        runner.services.settings.programPlane = 2;
        runner.Run ("G10 L2 P1 X-150 Z-200");
        runner.Type ("G0 X" + std::to_string (isOff ? 60 : 5) + " Z20");
        // The told place is the machine's: X50 - 150 = -100 and Z9 - 200 = -191. The typed X60 and
        // X5 count from the shifted zero, so X60 is far enough out and X5 is not.
        EXPECT_EQ (runner.Run (grooves, 0, 3).substr (0, 15), isOff ? "X-100 Y0 Z-191;" : on.substr (0, 15));
    }
}

// A spindle that stands would pull it out. Whoever frees it may jog, or type the lines that turn it out.
TEST (StartFromLine, NeverPullsATapOutOfItsHole)
{
    const std::string inThread = "error: The tool is still in its thread. Loosen it, and jog away from there first.";
    const std::pair<const char*, int> threads[] = {{"G33.1 Z-12 K1", 3}, {"G33 Z-12 K1", 3}, {"G98 G84 Z-12 R2 K1", 5}};
    for (const auto& [line, moves] : threads)
        for (const int plane : {0, 2})
        {
            // In plane 2 the tool of a G33 thread can leave it sideways, so that start is not
            // refused. G33.1 and G84 are refused in both planes.
            const bool leavesAcross = plane == 2 && std::string (line) == "G33 Z-12 K1";
            ScriptRunner runner;
            runner.services.settings.programPlane = plane;
            const std::string program = "M3 S500\nG0 X5 Z10\nZ2\n" + std::string (line) + "\nG0 Z10\nX9";
            runner.Break (program, moves);
            for (const double z : {-12.5, -3.0})
            {
                runner.state.machinePosition.Z = z;
                EXPECT_EQ (runner.Run (program, 0, 3) == inThread, ! leavesAcross) << line << plane;
            }
            runner.Type ("G53 G0 Z-2");
            EXPECT_EQ (runner.Run (program, 0, 3) == inThread, ! leavesAcross) << line << plane;
            // Z3 is above the Z2 where the thread began. In plane 2 the tool has to be beyond Z10
            // as well, the first place of the program.
            runner.state.machinePosition.Z = plane == 2 ? 12.0 : 3.0; // a lathe's tool begins in front of the part
            EXPECT_NE (runner.Run (program, 0, 3).substr (0, 5), "error") << line << plane;
            runner.Break (program, moves);
            runner.state.machinePosition.Z = -12.5;
            EXPECT_EQ (runner.Run (program) == inThread, ! leavesAcross) << line << plane;
            runner.Type ("G53 G0 Z20");
            EXPECT_NE (runner.Run (program).substr (0, 5), "error") << line << plane;
        }
}

TEST (StartFromLine, CommandsLeaveAHoleOnlyAlongIt)
{
    const struct
    {
        // The tool is in a thread at X5 Z-3, and the thread began at Z2. Moves aside, slanting or
        // round are refused, even by 0.5. Going up to Z-2 is allowed but frees nothing, so X9
        // behind it is refused. Once Z is above 2, X9 passes.
        const char *text, *told; // before it is refused
        bool isRefused;
    } commands[] = {
        {"G0 X9", "", true},
        {"G0 X5.5", "", true},
        {"G0 X9 Z20", "", true},
        {"G28", "", true},
        {"G2 I1 F100", "", true},
        {"G0 Z-2\nX9", "X5 Y0 Z-2;", true},
        {"G0 X5 Z20\nX9", "X5 Y0 Z20;X9 Y0 Z20;", false},
        {"M4 S100\nG33 Z3 K1\nG0 X9", "S-1;X5 Y0 Z3;X9 Y0 Z3;", false},
        {"G38.1 Z1 F100\nG0 Z20\nX9", "X5 Y0 Z99997;X5 Y0 Z20;X9 Y0 Z20;", false},
    };
    for (const auto kind : {Interpreter::RunKind::Command, Interpreter::RunKind::StopScript})
        for (const auto& command : commands)
        {
            SCOPED_TRACE (command.text);
            ScriptRunner runner;
            runner.Break ("M3 S500\nG0 X5 Z10\nZ2\nG33.1 Z-12 K1\nG0 Z10\nX9", 3);
            runner.state.machinePosition.Z = -3.0;
            runner.state.workPosition.Z = -3.0;
            runner.machine.records.clear();
            runner.Type (command.text, false, kind);
            EXPECT_EQ (runner.Told(), command.told);
            EXPECT_EQ (runner.errors.GetMessage(),
                       command.isRefused ? "The tool is still in its thread. Loosen it, and jog away from there first." : "");
        }

    // The same text cuts a thread and leaves it aside: that is the work of a boring head.
    ScriptRunner runner;
    runner.Type ("M3 S500\nG0 X5 Z2\nG33 Z-12 K1\nG0 X4\nZ2");
    EXPECT_EQ (runner.errors.GetMessage(), "");
}

TEST (StartFromLine, EndsAtTheLastLine)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("G0 X1\nX2\nX3\nX4", 0, 0, 1), "X1 Y0;X2 Y0;");
    EXPECT_EQ (runner.Run ("G0 X1\nX2\nX3\nX4", 0, 2, 2), "X2 Y0;X2 Y0;X3 Y0;");

    // Nothing behind it counts, though subprograms that stand there are called.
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
    EXPECT_EQ (line, 2);
}
