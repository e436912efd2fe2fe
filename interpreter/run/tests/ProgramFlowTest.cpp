/*
 * Runs small G-code programs through ScriptRunner and compares what comes back as one string: the
 * moves, or a text that begins with "error:" if the run failed. A straight move appears as its end
 * point, with Z where it isn't zero, and S1, S0 and pause stand between the moves where the
 * spindle is switched or a single step stops. A runner keeps its position, options and files from
 * one Run to the next, so the order of the runs within a test matters.
 */
#include "interpreter/run/tests/ScriptRunner.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

// The loop in o100 calls o<hole> with #10 = 0, 1 and 2, and each call calls itself #3 more times:
// #10 = 2 gives X10 with Y0, Y1 and Y2. The value 3 returned by o100 becomes X3, and the return
// skips X99. The repeat leaves out Y2 through its continue, and the do loop goes on with X4 and X5
// until its break at 6. The label o1 serves in o<hole>, in o100 and in the main program, so blocks
// must be matched within their own subroutine.
TEST (ProgramFlow, ParametricPartEqualsItsUnrolledForm)
{
    ScriptRunner runner;
    const std::string parametric =
        "%\n"
        "o<hole> sub\n G1 X#1 Y#2 F100\n o1 if [#3 gt 0]\n  o<hole> call [#1] [#2 + 1] [#3 - 1]\n o1 endif\n"
        "o<hole> endsub\n"
        "o100 sub\n #10 = 0\n o1 while [#10 lt #1]\n  o<hole> call [#10 * 5] [0] [#10]\n  #10 = [#10 + 1]\n"
        " o1 endwhile\n o100 return [#10]\n G1 X99\no100 endsub\n"
        "O[50 * 2] call [3]\n"
        "#1 = #<_return>\nG1 X#1 Y0\n"
        "#2 = 0\no1 repeat [3]\n #2 = [#2 + 1]\n o2 if [#2 eq 2]\n  o1 continue\n o2 else\n  G1 Y#2\n o2 endif\no1 endrepeat\n"
        "o3 do\n #2 = [#2 + 1]\n o4 if [#2 ge 6]\n  o3 break\n o4 endif\n G1 X#2\no3 while [1]\n"
        "%\nG1 X77\n";
    const std::string unrolled = "G1 F100 X0 Y0\nG1 X5 Y0\nX5 Y1\nX10 Y0\nX10 Y1\nX10 Y2\nX3 Y0\nY1\nY3\nX4\nX5\n";
    const std::string moves = runner.Run (unrolled);
    EXPECT_EQ (moves, "X0 Y0;X5 Y0;X5 Y1;X10 Y0;X10 Y1;X10 Y2;X3 Y0;X3 Y1;X3 Y3;X4 Y3;X5 Y3;");
    EXPECT_EQ (runner.Run (parametric), moves);
}

TEST (ProgramFlow, RepeatLeavesItsLinesOutForACountOfZeroOrLess)
{
    ScriptRunner runner;
    const char* program = "G0 X1\no1 repeat [3]\n o2 repeat [#1]\n  X#1\n  o3 repeat [2]\n   Y#1\n   o3 break\n  o3 endrepeat\n"
                          "  o2 continue\n  X9\n o2 endrepeat\n #1 = [2 - 1.5 * #1]\no1 endrepeat\nX5";
    // #1 begins at 0 and becomes 2 - 1.5 * 0 = 2, then 2 - 1.5 * 2 = -1. So o2 moves in the second
    // turn of o1 alone, where the break leaves one Y2 in each of its two turns and the continue
    // skips X9.
    EXPECT_EQ (runner.Run (program), "X1 Y0;X2 Y0;X2 Y2;X2 Y2;X2 Y2;X5 Y2;"); // counts of 0, 2 and -1
    runner.options.tolerateNonFinite = true; // as a check, which reads the lines even if it doesn't know the count yet
    // Y2 is left from the run above, since the position stays with the runner.
    EXPECT_EQ (runner.Run ("o1 repeat [#<_measure_x>]\nG0 X3\no1 endrepeat"), "X3 Y2;");
}

TEST (ProgramFlow, Jumps)
{
    ScriptRunner runner;
    // The first jump repeats N10 until #1 is 3. GOTO 2.5 lands on N3, so a target is rounded to a
    // whole number, and X9 is passed over.
    EXPECT_EQ (
        runner.Run (
            "G1 F100 X0\n#1 = 0\nN10 #1 = [#1 + 1]\nX#1\nIF [#1 LT 3] GOTO 10\nGOTO 2.5\nX9\nN3 X4\nIF [0] X5\nif [1] then X6"),
        "X0 Y0;X1 Y0;X2 Y0;X3 Y0;X4 Y0;X6 Y0;");
    EXPECT_EQ (runner.Run ("N10 #1 = [#1 + 1]\nN20 G0 X#1\nN30 IF [#1 LT 3] GOTO 10\nN40 GOTO 60\nN50 X9\nN60 IF [1] THEN X6"),
               "X1 Y0;X2 Y0;X3 Y0;X6 Y0;");
    runner.options.runOptionalBlocks = true;
    // The slash comes after the N-word here, and both lines must still be found as targets and run
    // as optional blocks.
    EXPECT_EQ (runner.Run ("N10 /X7\nGOTO 20\nX9\nN20 /X8"), "X7 Y0;X8 Y0;");
    EXPECT_EQ (runner.Run ("GOTO 7\nG0 X1"), "error: Can not jump outside subprocedure");
    EXPECT_EQ (runner.Run ("o1 if [0]\nG0 X1"), "error: Unclosed subprocedure '#o1'");

    // Out of blocks, back and forth.
    EXPECT_EQ (runner.Run ("N10 #1 = [#1 + 1]\nG0 X#1\no1 if [#1 LT 3]\nGOTO 10\no1 endif\nX9"), "X1 Y0;X2 Y0;X3 Y0;X9 Y0;");
    // GOTO 20 leaves the endless o1, and GOTO 5 goes back above it, so the same block is opened
    // three times, with #2 at 1, 2 and 3. A block left by a jump must not stay open, or the next
    // o1 and the end of the program would find it unclosed.
    EXPECT_EQ (runner.Run ("N5 #2 = [#2 + 1]\no1 while [1]\nG0 X#2\nIF [1] GOTO 20\no1 endwhile\nN20\nIF [#2 LT 3] GOTO 5\nX9"),
               "X1 Y0;X2 Y0;X3 Y0;X9 Y0;");
}

TEST (ProgramFlow, EndlessLoopsEndAtTheLimit)
{
    ScriptRunner runner;
    runner.options.loopLimit = 100;
    const char* endless[] = {"o1 while [1]\n#1 = [#1 + 1]\no1 endwhile\n", "N1 #1 = [#1 + 1]\nGOTO 1\n",
                             "o1 do\n#1 = [#1 + 1]\no1 while [1]\n"};
    for (const char* loop : endless)
    {
        // The first turn and 100 repeats leave #1 at 101, for a while, a GOTO and a do loop alike.
        // Reaching the limit is no error: the program goes on below the loop.
        EXPECT_EQ (runner.Run (loop + std::string ("G0 X#1")), "X101 Y0;") << loop;
        EXPECT_EQ (runner.interpreter.GetParser().loopLimitHits, 1);
        EXPECT_EQ (runner.Run ("G0 X0"), "X0 Y0;");
    }
}

TEST (ProgramFlow, LongLoopsRunToTheirEndBeforeTheLimitCounts)
{
    ScriptRunner runner;
    runner.options.loopLimit = 100;
    // The 360 turns exceed the loop limit of 100, but that limit doesn't stop a loop before
    // loopTime has passed, so both loops reach their own end.
    runner.options.loopTime = 60000;
    for (const char* loop : {"o1 while [#1 LT 360]\n#1 = [#1 + 1]\no1 endwhile\n", "N1 #1 = [#1 + 1]\nIF [#1 LT 360] GOTO 1\n"})
        EXPECT_EQ (runner.Run (loop + std::string ("G0 X#1")), "X360 Y0;") << loop;
    for (const bool isFast : {false, true}) // the computer
    {
        // An endless loop has to end in both cases: with the short loopTime the loop limit takes
        // effect soon, and with the long one the 1000 lines run out first. Either way the line
        // below the loop is still run.
        runner.options.loopTime = isFast ? 60000 : 20;
        runner.options.lineLimit = isFast ? 1000 : 0;
        EXPECT_EQ (runner.Run ("o1 while [1]\no1 endwhile\nG0 X5"), "X5 Y0;") << isFast;
    }
}

TEST (ProgramFlow, ErrorsOfLines)
{
    // One runner takes all the cases, so a failed run must leave nothing behind that changes the
    // error of the next one.
    ScriptRunner runner;
    const std::pair<const char*, const char*> cases[] = {
        {"X1 X2", "Multiple 'X' words in one line"},
        {"G0 G1", "Commands 'G0' and 'G1' can not be used in same line"},
        {"M30 G0", "Commands 'M30' and 'G0' can not be used in same line"},
        {"M7 M9", "Commands 'M7' and 'M9' can not be used in same line"},
        {"G6.2 G17", "Commands 'G6.2' and 'G17' can not be used in same line"},
        {"G1.25", "Unknown G-code 'G1.2'"},
        {"G100", "Unknown G-code 'G100'"},
        {"M1000", "Unknown M-code 'M1000'"},
        {"N10 N20", "Multiple 'N' words in one line"},
        {"G1 N10", "'N' should be first word in line"},
        {"N10 O100 call", "'O' should be first word in line"},
        {"O100 foo", "Unknown O-word 'foo'"},
        {"O100 call", "Subprocedure 'O100' does not exists"},
        {"O100 endif", "Unexpected O-word 'endif' without 'if' ('O100')"},
        {"O100 if 5", "Expected expression"},
        {"M98 P5 L0", "Invalid number L"},
        {"G1 G92 X0", "Commands that use same words are not allowed"},
        {"G4", "Command 'G4' without required 'P' word"},
        {"G31", "Command 'G31' without required 'AXIS' word"},
        {"P5", "Word 'P' without command that uses it"},
        {"M70 X5", "Commands 'M' and 'X' can not be used in same line"},
        {"G16 X1 @5 ^30", "Polar coordinates and X word not allowed"},
        {"G0 ~", "Invalid character"},
        {"G0 &", "Unknown character '&'"},
        {"G0 X1 !x", "! should be first character in script line"},
        {"GOTO 0", "Invalid number "},
        {"M72", "Modal state can not be restored"},
        {"M98 P2\nM2\nO2\nM99 P5", "Command 'M99' can not use other words"},
        {"N20 #2=#1/2", "Write a calculation in square brackets: [#1/2]"},
        {"#2=#1/#3", "Write a calculation in square brackets: [#1/2]"},
        {"#101 = #100 / 2", "Write a calculation in square brackets: [#1/2]"},
        {"#3=#1/COS[30]", "Write a calculation in square brackets: [#1/2]"},
        {"o1 repeat [8]/[2]", "Write a calculation in square brackets: [#1/2]"},
        {"G50 S1500", "G50 only ends scaling. Write the highest speed as D after G96, and a zero with G92 (X is a radius)"},
        {"G7\nG28 U0 W0", "U and W are no steps in X and Z here. Write where X and Z end, and G28 alone"},
    };
    for (const auto& [line, message] : cases)
    {
        EXPECT_EQ (runner.Run (line), std::string ("error: ") + message) << line;
    }
    // Two zero bytes inside a line are reported as a bad character. If they passed for the end of
    // the line, the move would go to X1 and the 2 behind them would be lost without a word.
    EXPECT_EQ (runner.Run ("G0 X1" + std::string (2, '\0') + "2"), "error: Invalid character");
    // These lines are near the refused ones but valid. G1.00004 still counts as G1, bytes above
    // ASCII may stand in comments, and the slashes of a comment behind a value aren't taken for a
    // division.
    for (const char* line : {"g0x1y2", "N5G1X1F100", "G80 G1 X1 F9", "G1.00004 X1 F9", "G43 H2 Z10", "G1 F9 X1 ; text ~ \xC3\xA4",
                             "(\xC3\xA4)", "G41 D1 G96 S200", "/G1 X1 F5", "#!/usr/bin/x", "M3 X1", "G0 X1 /2nd", "#1=5 // half",
                             "G50 G0 X1 S9", "G8 G0\nU1", "M98 P2\nM2\nO2\nN90 M99 (end of sub)"})
        EXPECT_NE (runner.Run (line).substr (0, 6), "error:") << line << ": " << runner.errors.GetMessage();
}

TEST (ProgramFlow, TooLongLinesAreErrors)
{
    ScriptRunner runner;
    // The brackets count too: 510 dots make 512 characters, which is just allowed, while 600 dots
    // make 602.
    EXPECT_EQ (runner.Run ("G0 X1\n(" + std::string (510, '.') + ")\nG0 X2"), "X1 Y0;X2 Y0;");
    EXPECT_EQ (runner.Run ("G0 X1\n(" + std::string (600, '.') + ")\nG0 X2"), "error: Line is longer than 512 characters");
    int line = 0;
    // The error keeps the line cut to the limit. GetLine also sets its argument to the index of
    // the line, which counts from 0, so 1 is the second line.
    EXPECT_EQ (runner.errors.GetLine (line).size(), 512u);
    EXPECT_EQ (line, 1);
}

TEST (ProgramFlow, WhatStaysOpenIsToldWithItsLine)
{
    for (const char* open : {"o1 if [1]", "o<a> while [1]", "GOTO 5"})
    {
        ScriptRunner runner;
        // The error shows up when the text ends without the closing word or the target, yet it has
        // to name the line that opened the block or asked for the jump.
        EXPECT_EQ (runner.Run (std::string ("G0 X1\n") + open + "\nG0 X2\n\n").substr (0, 6), "error:");
        int line = 0;
        EXPECT_EQ (runner.errors.GetLine (line), open);
        EXPECT_EQ (line, 1);
    }
}

// ---- Programs in files ----

TEST (ProgramFlow, CallsFiles)
{
    ScriptRunner runner;
    // A file is found by its number even if more words follow in its name, but o12345.gcode must
    // not be taken for P1234.
    runner.folder.write ("o1234 part one.gcode", "%\nG0 X#1\nM99\n%\n");
    runner.folder.write ("o12345.gcode", "G0 X9\n");
    runner.folder.write ("part.gcode", "%\nG0 X2\n%\nG0 X9\n");
    runner.folder.write ("o77.sub", "%\no77 sub\nG0 X3\no77 endsub\n%\n");
    // The file ends with G90 so that its G91 doesn't reach the caller: three calls give X1, X2 and
    // X3, and X9 is then an absolute position again.
    runner.folder.write ("o2000.gcode", "%\nG91 G0 X1\nG90\nM99\n");
    runner.folder.write ("empty.gcode", "");
    runner.folder.write ("bad.gcode", std::string (600, 'X'));
    EXPECT_EQ (runner.Run ("G65 P1234 A5\no<part> exec\no77 call\nG0 X4"), "X5 Y0;X2 Y0;X3 Y0;X4 Y0;");
    EXPECT_EQ (runner.Run ("G0 X0\nM98 P2000 L3\nG0 X9"), "X0 Y0;X1 Y0;X2 Y0;X3 Y0;X9 Y0;");
    // An empty file is a valid program without moves, and the second call shows that the first one
    // has left nothing open.
    EXPECT_EQ (runner.Run ("G0 X1\no<empty> exec\no<empty> exec\nG0 X2"), "X1 Y0;X2 Y0;");
    runner.folder.write ("commented.gcode", "(by hand)\n; for steel\n\n%\nG0 X2\n%\nG0 X9\n");
    EXPECT_EQ (runner.Run ("o<commented> exec"), "X2 Y0;");
    EXPECT_EQ (runner.Run ("o<bad> exec"), "error: Line 1 is longer than 512 characters ('bad')");

    runner.folder.write ("part.gcode", "G0 X7\n"); // edited between two runs
    // The new content must count, so what was read of the file in an earlier run can't be reused
    // unchecked.
    EXPECT_EQ (runner.Run ("o<part> exec"), "X7 Y0;");
}

TEST (ProgramFlow, ErrorsNameTheFileOfTheirLine)
{
    ScriptRunner runner;
    runner.folder.write ("part.gcode", "G0 X1\nG0 G1\n");
    runner.Run ("G0 X0\no<part> exec\n");
    // The text counts lines from 1, unlike GetLine, and names a file if the line belongs to one.
    // An error in the main program, as in the run below, comes without a file.
    EXPECT_EQ (runner.errors.GetText (true), "Commands 'G0' and 'G1' can not be used in same line\n\nLine 2:\nG0 G1\n\nFile: " +
                                                 runner.folder.path() + "//part.gcode");
    runner.Run ("o<part> exec X5");
    EXPECT_EQ (runner.errors.GetText (true), "Unknown character 'X'\n\nLine 1:\no<part> exec X5");
    // The functions are noted while the error passes up through them, so the innermost one comes
    // first.
    EXPECT_EQ (runner.errors.GetTrace(), (std::vector<std::string>{"ReadArguments", "ReadO", "ParseLine"}));
}

TEST (ProgramFlow, EWordsMoveTheAxisOfTheTool)
{
    ScriptRunner runner;
    runner.Run ("G1 F100 X1 E5\nT3\nG1 E6\nG92 E2");
    // E moves A with the tool at the start and C after T3. G92 E2 then changes the work position
    // alone: the machine position of C stays at 6.
    EXPECT_EQ (runner.state.machinePosition.A, 5);
    EXPECT_EQ (runner.state.machinePosition.C, 6);
    EXPECT_EQ (runner.state.workPosition.C, 2);
    EXPECT_EQ (runner.Run ("G1 A1 E5"), "error: Commands 'E' and 'A' can not be used in same line");
}

TEST (ProgramFlow, DeepCallsEnd)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("o1 sub\nG0 X1\no1 endsub\no1 call"), "X1 Y0;");
    // The subroutine calls itself without a condition, so the limit of levels has to stop it
    // before the memory for calls runs out.
    EXPECT_EQ (runner.Run ("o1 sub\no1 call\no1 endsub\no1 call"), "error: O-word 'call' has too many levels ('o1')");
}

TEST (ProgramFlow, MCodeProgramsRunBeforeTheMotionOfTheirLine)
{
    ScriptRunner runner;
    // M3 takes effect before the motion of its line and M5 after it, so the spindle turns while
    // the tool cuts. With M6 in the line, M5 too comes before the motion, as the S0 ahead of X4
    // shows.
    EXPECT_EQ (runner.Run ("M3 S1000 G1 Z-1 F10\nX5"), "S1;X0 Y0 Z-1;X5 Y0 Z-1;");
    EXPECT_EQ (runner.Run ("G0 Z0\nM6 M3 G0 X1\nX5"), "X5 Y0;S1;X1 Y0;X5 Y0;");
    EXPECT_EQ (runner.Run ("M5 X2\nX3"), "X2 Y0;S0;X3 Y0;");
    EXPECT_EQ (runner.Run ("M6 M5 X4\nX5"), "S0;X4 Y0;X5 Y0;");
    // The next line goes on in the motion mode of the line with M5.
    EXPECT_EQ (runner.Run ("F9 G81 X1 Z-1 R2\nX2 M5\nG80 G0 Z3 M5\nX0"),
               "X5 Y0 Z2;X1 Y0 Z2;X1 Y0 Z2;X1 Y0 Z-1;X1 Y0 Z2;X2 Y0 Z2;X2 Y0 Z2;X2 Y0 Z-1;X2 Y0 Z2;S0;X2 Y0 Z3;S0;X0 Y0 Z3;");
    // Brings Z back to zero, so that the moves below appear without it.
    runner.Run ("G0 Z0");

    runner.folder.write ("m123.gcode", "G0 X#16 Y#<pvalue>\nM123 P9\n");
    // M3 finds this file despite the zero in its name. The M3 inside is the plain command again,
    // so a file can add moves to a command without calling itself: X8 from the file, then S1, and
    // then Y1 of the calling line.
    runner.folder.write ("M03.gcode", "G0 X8\nM3\n");
    EXPECT_EQ (runner.Run ("M123 P7"), "error: Command 'M123' is not implemented"); // inside itself it is no program
    runner.folder.write ("m123.gcode", "G0 X#16 Y#<pvalue>\n");
    EXPECT_EQ (runner.Run ("M123 P7\nM3 Y1"), "X7 Y7;X8 Y7;S1;X8 Y1;");

    // Opening a FIFO for reading normally blocks until somebody writes to it, so M124 has to be
    // refused instead of waiting for ever.
    ASSERT_EQ (mkfifo (runner.folder.file ("m124.gcode").c_str(), 0600), 0);
    EXPECT_EQ (runner.Run ("M124"), "error: Unable to open file ('m124')");
}

TEST (ProgramFlow, StateWordsOutlastTheirSubroutine)
{
    ScriptRunner runner;
    runner.folder.write ("inner.gcode", "M73\nG91\nG0 X1\n");
    // M73 brings back the caller's G90 on return, so the last X5 is a position and not a step to
    // X11.
    EXPECT_EQ (runner.Run ("G90 G0 X5\no<inner> exec\nX5"), "X5 Y0;X6 Y0;X5 Y0;");
    EXPECT_EQ (runner.Run ("G90\nM70\nG91\nG0 X1\nM72\nG0 X1"), "X6 Y0;X1 Y0;");
    // From X1 the step of G91 would end at X3. X2 shows that M72 has brought back the absolute
    // mode that M70 stored.
    EXPECT_EQ (runner.Run ("G91\nM72\nG0 X2"), "X2 Y0;"); // kept from the run before
}

TEST (ProgramFlow, CommentsMayStandAboveTheOpeningPercent)
{
    ScriptRunner runner;
    // A comment or a skipped line must not count as the beginning of the program, or the first '%'
    // would close it. The search for definitions in ScanItem follows the same rule: otherwise it
    // would stop at that '%' and o1 would be unknown to the call.
    for (const char* comment : {"(made by hand)\n", "; made by hand\n", "/ G0 X5\n", "\n  (one) (two)\n"})
        EXPECT_EQ (runner.Run (comment + std::string ("%\no1 call\nM2\no1 sub\nG0 X1\no1 endsub\n%\nG0 X9")), "X1 Y0;")
            << comment;
    EXPECT_EQ (runner.Run ("(a)\nG0 X2\n%\nG0 X9"), "X2 Y0;"); // here it closes
}

TEST (ProgramFlow, SeveralPasses)
{
    ScriptRunner runner;
    EXPECT_EQ (runner.Run ("%\nG0 X1\nM2\n%", 3), "X1 Y0;X1 Y0;X1 Y0;");
    EXPECT_EQ (runner.Run ("%\nG0 X1\nM30\nX9", 2), "X1 Y0;X1 Y0;");
    EXPECT_EQ (runner.Run ("G0 X1\nX2", 2), "X1 Y0;X2 Y0;X1 Y0;X2 Y0;");
    // Each cuts its whole contour, and begins as the first one did.
    const std::string contour = "G0 X0 Y20\nG41.1 D10\nG1 F9 Y0\nX40\nM30";
    const auto once = runner.Run (contour);
    // Equality with two single runs means that the first pass puts out its last corner and that no
    // tool compensation reaches the second one.
    EXPECT_EQ (runner.Run (contour, 2), once + once);
    runner.Run ("G0 X0 Y0");
    // The first pass ends in the drilling cycle G81. X1 gives a single move in the second pass
    // too, so the motion mode has gone back to G0.
    EXPECT_EQ (runner.Run ("X1\nG81 X3 Z-1 R0 F9", 2), "X1 Y0;X3 Y0;X3 Y0;X3 Y0 Z-1;X3 Y0;X1 Y0;X3 Y0;X3 Y0;X3 Y0 Z-1;X3 Y0;");
    runner.Run ("G1 F60 X1\nG95 F0.1 X2", 2);
    // Index 2 is the first move of the second pass. It is per minute again, although G95 has ended
    // the first pass in feed per revolution.
    EXPECT_EQ (runner.machine.OfType (MotionCmd::MoveLine)[2].move.speedMode, MotionCmd::SpeedPerMinute);
    runner.options.loopLimit = 2;
    // M99 in the main program starts it over, and each restart counts as a loop: one pass and two
    // repeats make three moves.
    EXPECT_EQ (runner.Run ("G0 X1\nM99"), "X1 Y0;X1 Y0;X1 Y0;");
}

TEST (ProgramFlow, BeginsInTheDistanceModeOfTheOptions)
{
    ScriptRunner runner;
    const std::string program = "G0 X10\nG91 X2\nM30";
    // G91 from the end of one pass or run must not reach the next, or G0 X10 would become a step
    // of 10.
    for (const int passes : {1, 2, 1})
        EXPECT_EQ (runner.Run (program, passes), passes == 1 ? "X10 Y0;X12 Y0;" : "X10 Y0;X12 Y0;X10 Y0;X12 Y0;");
    runner.Type ("X1");
    EXPECT_EQ (runner.state.machinePosition.X, 13) << "typed lines keep G91";
    runner.services.settings.programDistanceMode = 1;
    runner.Type ("G90");
    // The typed G90 loses against the option, which is now incremental: 13 + 1 = 14.
    EXPECT_EQ (runner.Run ("G0 X1"), "X14 Y0;");
    runner.Run ("G0 A90\nG91.2 A90", 2);
    // The second pass begins with A absolute again: 90 and then 90 more. Had G91.2 been kept, A
    // would end at 360.
    EXPECT_EQ (runner.state.machinePosition.A, 180);
    const std::string arc = "G90 G0 X1\nG2 F9 X3 I1\nG90.1"; // in G90.1 the arc would need J
    EXPECT_EQ (runner.Run (arc), "X1 Y0;");
    // The result lists no arcs. That the arc was accepted in the second pass shows in the lack of
    // an error.
    EXPECT_EQ (runner.Run (arc, 2), "X1 Y0;X1 Y0;");
}

TEST (ProgramFlow, EventsSurroundARun)
{
    ScriptRunner runner;
    runner.options.runEvents = true;
    runner.folder.write ("OnStart.gcode", "%\nG0 X[100 + #<line>]\n%\n");
    runner.folder.write ("OnEnd.gcode", "%\nG0 Y[#<line>]\n%\n");
    // The line counts from 0 and is that of the main program, even inside the event files: 0 at
    // the start gives X100, and 6, the closing '%', gives Y6. The '%' in an event file ends that
    // file and not the run.
    EXPECT_EQ (runner.Run ("%\no1 sub\nG0 Y1\no1 endsub\no1 call\nG0 X1\n%"), "X100 Y0;X100 Y1;X1 Y1;X1 Y6;");
    EXPECT_EQ (runner.services.events, std::vector{Interpreter::RunEvent::OnStart}); // the machine has not come to its end yet

    // A result that isn't a number from the start event stops the run before its first move.
    runner.services.eventResult = std::nan ("");
    EXPECT_EQ (runner.Start ("G0 X1"), 2);
    EXPECT_EQ (runner.services.log, "|!Abort\n");
}

TEST (ProgramFlow, ASubroutineThatIsLeftKeepsItsValues)
{
    ScriptRunner runner;
    runner.Run ("G65 P7 A9\nM30\nO7\nG0 X#1\nM30\nM99");
    // M30 ended the run inside O7, where #1 was 9. The main program has its own #1, so it reads 0
    // here and not the argument of the call that never returned.
    EXPECT_EQ (runner.Run ("G0 X5\nX#1"), "X5 Y0;X0 Y0;");
    runner.state.namedValues.SetKeyValue ("1", true, true, -1, false, 4.0); // a value for the next run
    EXPECT_EQ (runner.Run ("G0 X#1"), "X4 Y0;");
}

TEST (ProgramFlow, BuiltInProgramsAndDefinitionsMayHaveOneName)
{
    ScriptRunner runner;
    runner.services.subprograms = {{150, "G65 P109\nM99"}, {109, "G0 X1\nM99"}};
    runner.services.mCodeScripts[6] = "G0 X6\nM6";
    // The same G65 P109 finds two programs: called from the built-in 150 it is the built-in one
    // with X1, called from the main program it is the program's own O109 with X-55.
    EXPECT_EQ (runner.Run ("G65 P150\nG65 P109\nM2\nO109\nG0 X-55\nM99"), "X1 Y0;X-55 Y0;");
    // G65 finds the built-in program, but M98 looks for definitions of the program alone.
    EXPECT_EQ (runner.Run ("G65 P109\nM98 P109"), "error: Subprocedure 'O109' does not exists");
    // The call takes the program's own o<m6>, while the M6 inside it goes to the built-in script:
    // X7, then X6.
    EXPECT_EQ (runner.Run ("o<m6> call\nM2\no<m6> sub\nG0 X7\nM6\no<m6> endsub"), "X7 Y0;X6 Y0;");
}

TEST (ProgramFlow, SingleStepStopsAfterEveryLine)
{
    ScriptRunner runner;
    runner.services.settings.singleStepEnabled = 1;
    // The empty line and the assignment bring no pause of their own. The call is one step, so X3
    // and X4 come before a single pause.
    EXPECT_EQ (runner.Run ("G0 X1\n\n#1 = 1\nX2\no1 sub\nX3\nX4\no1 endsub\no1 call\nX5"),
               "X1 Y0;pause;X2 Y0;pause;X3 Y0;X4 Y0;pause;X5 Y0;pause;");
    EXPECT_EQ (runner.Run ("M3 G0 X1\nM5 X2\nX3"), "S1;X1 Y0;pause;X2 Y0;S0;pause;X3 Y0;pause;");
}
