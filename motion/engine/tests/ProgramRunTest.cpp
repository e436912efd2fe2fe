/*
 * Loads G-code, starts it and watches from the test's thread how axes, modes, dialogs and saved
 * files come out. The engine works on its own meanwhile, so a test waits for a condition, within a
 * time limit, before it acts or checks. A program rests at a halt when the engine can resume and
 * is also ready for a command. The interpreter reads lines ahead of the machine, and many tests
 * stop, pause or fail a run in just that gap. The world counts ends, stops and finished texts, and
 * these counts tell one run from the next.
 */
#include "core/TextConvert.h"
#include "motion/engine/tests/EngineFixture.h"
#include "testsupport/TempFolder.h"

// Programs, commands and jogs in real time against the simulated controller.

namespace
{
struct ProgramRunTest : testing::Test
{
    EngineWorld world;
};
} // namespace

TEST_F (ProgramRunTest, RunsToTheProgrammedEnd)
{
    world.ConnectSimulator();
    // The arc starts at X10 Y5 with its centre at X15 Y5, so it is a quarter turn of radius 5 up
    // to X15 Y10.
    world.Load ("G21 G90 G0 X5\nG1 X10 Y5 F6000\nG2 X15 Y10 I5 J0\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 15.0, 0.011);
    EXPECT_NEAR (world.machine.GetMotorPositionAxis (1), 10.0, 0.011);
    // The reports are waited for, as they may arrive a little after the machine has come to rest.
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 1; }));
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 1; }));
    EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
    EXPECT_NEAR (world.ProgramX(), 15.0, 0.011);
}

TEST_F (ProgramRunTest, CommandsAndJogsRunAtAPauseAndReturnToIt)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 G0 X5\nM0\nG1 X10 F6000\nM2\n");
    ASSERT_TRUE (world.Start());
    // Both conditions are needed: the first says that the program is halted, the second that the
    // engine would take a command now.
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    EXPECT_NEAR (world.X(), 5.0, 0.011);
    EXPECT_FALSE (world.engine.IsIdle());

    ASSERT_TRUE (world.Run ("G90 G0 Y3"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 1 && world.engine.IsReadyForCommand(); }));
    EXPECT_NEAR (world.machine.GetMotorPositionAxis (1), 3.0, 0.011);

    const double up[9] = {0, 0, 1};
    ASSERT_TRUE (world.engine.StartJogToTarget (up, 50.0, 2.0));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.Z() - 2.0) < 0.011 && world.engine.IsReadyForCommand(); }));

    // The rest of the program names X alone, so Y and Z must stay where the command and the jog
    // have left them.
    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 10.0, 0.011);
    EXPECT_NEAR (world.machine.GetMotorPositionAxis (1), 3.0, 0.011);
    EXPECT_NEAR (world.Z(), 2.0, 0.011);
    // One report came from the typed command, the other comes from the program.
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 2; }));
}

// Who loses the power at a halt goes on with the zeros that the program has set, not with those of lines that it never came to.
TEST_F (ProgramRunTest, WhatAProgramHasSetIsSavedWhereverItHalts)
{
    const TempFolder folder;
    // Polls the file, since it is written by the engine at a moment that the test doesn't know.
    const auto holds = [&] (const char* file, const char* text)
    { return EngineWorld::WaitFor ([&] { return TempFolder::read (folder.file (file)).find (text) != std::string::npos; }); };
    // True once the interpreter has read the second G10, long before the machine gets there.
    const auto isRead = [&]
    {
        const std::lock_guard<Interpreter::StateLock> guard (world.program.state.lock);
        return world.program.state.coordSysTable.GetOffsets (2).X == 9.0;
    };
    world.ConnectSimulator();
    world.program.state.LoadTables (juce::String (folder.path()).toWideCharPointer());
    // The move to X200 takes about two seconds at 100 mm/s. That leaves time to read the lines
    // behind it and to pause while they are read but not reached.
    world.Load ("G21 G90\nG10 L2 P2 X5\nG92.1 Y3\nM0\nG1 X200 F6000\nG10 L2 P2 X9\nG92.1 Y4\nG1 X210\nM2\n");
    ASSERT_TRUE (world.Start());
    EXPECT_TRUE (holds ("CoordinateSystem.txt", "N2 X5.0"));
    EXPECT_TRUE (holds ("Parameters.txt", "_workoff_y 3.0"));

    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume(); }));
    ASSERT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (EngineWorld::WaitFor (isRead));
    // Deleted so that the pause has to write both files anew; the contents saved at M0 would
    // otherwise pass the checks below.
    for (const char* file : {"CoordinateSystem.txt", "Parameters.txt"})
        juce::File (folder.file (file)).deleteFile();
    ASSERT_TRUE (world.engine.RequestPause());
    // The interpreter already holds 9.0 and 4.0, but the machine hasn't reached those lines, so
    // the older values are the ones to save.
    EXPECT_TRUE (holds ("CoordinateSystem.txt", "N2 X5.0"));
    EXPECT_TRUE (holds ("Parameters.txt", "_workoff_y 3.0"));

    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume(); }));
    ASSERT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_TRUE (holds ("CoordinateSystem.txt", "N2 X9.0"));
    EXPECT_TRUE (holds ("Parameters.txt", "_workoff_y 4.0"));
}

TEST_F (ProgramRunTest, APauseBeforeAHaltLosesNoMove)
{
    // The planner has seen the halt long before it is reached.
    world.settings.motionMaxAcceleration = world.settings.motionMaxDeceleration = 500.0;
    // Fifty moves of 0.2 mm make 10 mm, with the M0 after the fortieth, at 8 mm.
    world.ConnectSimulator();
    std::string program = "G21 G90 G0 X0\nG91 G64 F600\n";
    for (int i = 1; i <= 50; ++i)
        program += i == 40 ? "G1 X0.2\nM0\n" : "G1 X0.2\n";
    world.Load (program + "M2\n");
    for (const bool jogged : {false, true})
    {
        ASSERT_TRUE (world.Start());
        // The pause is to fall well before the halt at 8 mm, while moves up to it are still
        // waiting.
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 3.0 && world.X() < 6.0; }));
        ASSERT_TRUE (world.engine.RequestPause());
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.machine.IsBufferEmpty(); }));
        ASSERT_TRUE (world.engine.RequestResume());
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsReadyForCommand(); }));
        // A move lost in the pause would leave the axis short of 8.0 by 0.2 or more.
        EXPECT_NEAR (world.X(), 8.0, 0.011);
        if (jogged)
        {
            const double up[9] = {0, 0, 1};
            ASSERT_TRUE (world.engine.StartJogToTarget (up, 50.0, 0.5));
            // First the start of the step is waited for, then its end. The second wait alone could
            // be met by the ready state from before the step.
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return ! world.engine.IsReadyForCommand(); }));
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsReadyForCommand(); }));
        }
        ASSERT_TRUE (world.engine.RequestResume());
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_NEAR (world.X(), 10.0, 0.011);
        EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
    }
}

TEST_F (ProgramRunTest, APausedStepGoesOn)
{
    world.ConnectSimulator();
    const double up[9] = {0, 0, 1};
    ASSERT_TRUE (world.engine.StartJogToTarget (up, 20.0, 2.0));
    // The pause has to fall within the step of 2 mm, not before or after it.
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.Z() > 0.3; }));
    ASSERT_TRUE (world.engine.RequestPause());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume(); }));
    ASSERT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.Z(), 2.0, 0.011);
}

TEST_F (ProgramRunTest, JogStepsBetweenTwoMotorStepsAddUp)
{
    // A motor step is 0.25 mm, so a single jog of 0.1 is less than one. Ten of them make 1.0,
    // which is four motor steps exactly; if the remainders were dropped, the axis would fall
    // short.
    std::fill_n (world.settings.motorStepsPerUnit, 9, 4.0);
    world.settings.motorMaxSpeed[0] = 30.0; // a whole motor step takes several cycles
    world.ConnectSimulator();
    const double right[9] = {1.0};
    for (int i = 0; i < 10; ++i)
    {
        ASSERT_TRUE (world.engine.StartJogToTarget (right, 50.0, 0.1));
        ASSERT_TRUE (world.WaitForEnd());
    }
    EXPECT_NEAR (world.X(), 1.0, 1e-9);
    EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
}

// The nearest motor step lies beyond the limit.
TEST_F (ProgramRunTest, AnAxisThatRestsAtItsLimitEndsNoArc)
{
    auto& s = world.settings;
    // 78.33 * 320 is 25065.6, and the nearest whole step, 25066, stands for 78.33125: the axis
    // rests slightly beyond its limit.
    s.motorStepsPerUnit[2] = 320.0;
    s.motorLimitPos[2] = s.motionLimitPos[2] = 78.33;
    s.motorLimitPosEn[2] = s.motionLimitPosEn[2] = 1;
    world.ConnectSimulator();
    ASSERT_TRUE (world.Run ("G21 G90 G53 G0 Z78.33"));
    ASSERT_TRUE (world.WaitForEnd());
    {
        const std::lock_guard<Interpreter::StateLock> guard (world.program.state.lock);
        world.program.state.machinePosition.SetZero(); // the application is started anew
    }
    // A half circle of radius 5 in X and Y. Z takes no part, so its resting place beyond the limit
    // must not end the arc.
    ASSERT_TRUE (world.Run ("G90 G2 X10 I5 F6000"));
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 10.0, 0.011);
    EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
}

TEST_F (ProgramRunTest, StopLeavesTheMachineWhereTheProgramSaysItIs)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 G1 X500 F6000\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 2.0; }));
    // A pause and a resume come first, so that the stop also has to get the position right after
    // an interrupted move.
    EXPECT_TRUE (world.engine.RequestPause());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.machine.IsBufferEmpty(); }));
    const double paused = world.X();
    EXPECT_TRUE (world.engine.RequestResume());
    // Two more millimetres prove that the move has really been taken up again before it is
    // stopped.
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > paused + 2.0; }));

    EXPECT_TRUE (world.engine.RequestStop());
    ASSERT_TRUE (world.WaitForEnd());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 1; }));
    EXPECT_LT (world.X(), 400.0);
    // Compared without a tolerance worth the name: after a stop the program's position has to be
    // taken from the machine.
    EXPECT_DOUBLE_EQ (world.ProgramX(), world.X());
    EXPECT_EQ (world.stops, 1);
    // Lines count from 1, so the 0 expected further down means no line at all.
    EXPECT_EQ (world.endLine, 1);
    EXPECT_EQ (world.engine.GetAbortState(), 0);

    // A program that hasn't begun its first line has none, and neither has a command, whatever ran before them.
    world.Load ("M59 P3\nM2\n");
    ASSERT_TRUE (world.Start());
    std::this_thread::sleep_for (std::chrono::milliseconds (30));
    EXPECT_TRUE (world.engine.RequestStop());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 2; }));
    EXPECT_EQ (world.endLine, 0);
    ASSERT_TRUE (world.Run ("G0 Z1\nM2"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 3; }));
    EXPECT_EQ (world.endLine, 0);
}

TEST_F (ProgramRunTest, AMessageFromElsewhereDoesNotStopTheAxesDead)
{
    world.ConnectSimulator();
    std::string program = "G21 G90 G64 F1200\n";
    // 200 moves of 0.1 mm lead to X20 and take about a second at 20 mm/s, so the message comes up
    // in the middle of a chain of blended moves.
    for (int i = 1; i <= 200; ++i)
        program += "G1 X" + std::to_string (0.1 * i) + "\n";
    world.Load (program + "M0\nG1 X0\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 2.0; }));
    world.dialogs.keepOpen = true;
    world.engine.ShowDialogAlert (EngineDialogs::WarningIcon, "Error", "Motion engine is not ready!");
    // The 18 mm left need about 0.9 s. Axes that waited for the dialog would not get there in 3 s,
    // as it is still open.
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.X() - 20.0) < 0.011; }, 3.0));
    world.dialogs.keepOpen = false;
    world.dialogs.Close (true);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    world.engine.RequestStop();
    ASSERT_TRUE (world.WaitForEnd());

    // Behind the message nobody hears that it is let go.
    world.settings.jogSpeed = 20.0;
    const double left[9] = {-1.0};
    // Told once and not renewed. Silence doesn't end a jog of this source, so it has to be the
    // message that does.
    world.jog.SetExternalJog (false, left);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() < 18.0; }));
    world.dialogs.keepOpen = true;
    world.engine.ShowDialogAlert (EngineDialogs::WarningIcon, "Error", "Motion engine is not ready!");
    // Time for the axis to slow down; what it reaches by then has to be its final place.
    std::this_thread::sleep_for (std::chrono::milliseconds (200));
    const double rest = world.X();
    world.dialogs.keepOpen = false;
    world.dialogs.Close (true);
    ASSERT_TRUE (world.WaitForEnd (2.0));
    EXPECT_NEAR (world.X(), rest, 0.011);
}

TEST_F (ProgramRunTest, TheModesOfTheMachineAreNotThoseOfLinesReadAhead)
{
    world.ConnectSimulator();
    // The first move takes about a second, and G55 is read while it runs.
    world.Load ("G21 G90 G54\nG1 X20 F1200\nG55 G91\nG1 X5 F6000\nM0\nM2\n");
    const auto coordSys = [&] { return world.machine.GetModalValues()->coordSys; };
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 5.0; }));
    {
        const std::lock_guard<Interpreter::StateLock> guard (world.program.state.lock);
        EXPECT_EQ (world.program.state.coordSys, 2) << "read ahead";
    }
    // G54 counts as 1, G55 as 2 and G56 as 3: the machine is still on the line before the change.
    EXPECT_EQ (coordSys(), 1);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsReadyForCommand(); }));
    EXPECT_EQ (coordSys(), 2);
    // A typed change applies to the machine at once, even though the program is halted.
    ASSERT_TRUE (world.Run ("G56"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 1 && world.engine.IsReadyForCommand(); }));
    EXPECT_EQ (coordSys(), 3);
}

namespace
{
// Puts the modes into one text, so that a single comparison covers them and a failure shows which
// of them differ.
std::string describe (const ModalValues& v)
{
    std::ostringstream text;
    text << "units " << v.units << " plane " << v.plane << " distance " << v.distanceMode << v.arcCentreMode
         << v.rotaryDistanceMode << " lathe " << v.latheMode << " polar " << v.polarMode << " return " << v.cycleReturnMode
         << " motion " << v.motionMode << " system " << v.coordSys << " " << v.coordSysOffset.ToString() << v.coordSysRotation
         << " work " << v.workOffset.ToString() << v.axisOffset.ToString() << " tool " << v.toolOffsetOn
         << v.toolOffset.ToString() << v.toolCompMode << " scale " << v.scaleXYZ.X << " turned " << v.rotationAngleXYZ << " home "
         << v.home1.ToString() << " blend " << v.blendMode << " feed " << v.feedMode << " " << v.feedPerMinute << " spindle "
         << v.spindleMode << " " << v.spindleSpeed << " switches " << v.feedOverrideEnabled << v.spindleOverrideEnabled
         << v.pauseEnabled << v.transformOn << v.warpOn << v.axisSwapOn << v.softLimitsEnabled << " matrix "
         << v.transform.GetShiftX();
    return text.str();
}
} // namespace

TEST_F (ProgramRunTest, ABrokenRunLeavesTheModesOfTheLineThatTheMachineIsOn)
{
    struct
    {
        // Lines that are read behind a move still under way. None of them may leave a trace when
        // the run breaks off during that move.
        const char* lines;
        bool comeBack; // after a subprogram with M73
        bool silent;   // the machine hears nothing of them
    } const later[] = {{"G55 G98 F300", true, true},
                       {"G91 G90.1 G91.2", true, true},
                       {"G20 G18 G7 G16", true, true},
                       {"G43.1 Z5", false, true},
                       {"G92 X3", false, true},
                       {"G52 Y2", false, true},
                       {"G51 P2", false, true},
                       {"G68 R30", false, true},
                       {"G28.1 X4", false, true},
                       {"G10 L2 P1 X5 R10", false, true},
                       {"G10 L1 P7 Z9", false, true},
                       {"G10 L3 X1 Y0 Z0 A0 B1 C0 I3 J0 K0", false, true},
                       {"G61 G96 S200 F600", true, false},
                       {"M50 P0\nM51 P0\nM53 P0", true, false},
                       {"M55 P0\nM56 P0\nM57 P0", true, false},
                       {"G41.1 D1", true, false}};
    enum
    {
        // The four ways in which a run breaks off: by a stop, by an emergency stop, by a line that
        // can't be read, and by a stop inside a subprogram.
        Stop,
        EStop,
        Fault,
        InSubprogram
    };
    world.ConnectSimulator();
    const auto& state = world.program.state;
    const auto describeState = [&]
    {
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        return describe (state);
    };
    for (const auto& row : later)
        for (const int way : {Stop, EStop, Fault, InSubprogram})
        {
            // A row goes through the subprogram where M73 brings its modes back, and through the
            // fault where the machine hears nothing of its lines.
            if ((way == InSubprogram && ! row.comeBack) || (way == Fault && ! row.silent))
                continue;
            SCOPED_TRACE (std::string (row.lines) + " " + std::to_string (way));
            // Gives all rounds the same modes and the same start at X0 Y0, on which the distance
            // below depends.
            ASSERT_TRUE (world.Run ("G21 G90 G54 G94 F1200 G53 G1 X0 Y0"));
            ASSERT_TRUE (world.WaitForEnd());
            const std::string before = describeState();
            const auto lines = std::string (row.lines) + "\n";
            // In the subprogram the lines come before the move, so they have really taken effect
            // and the caller's modes must return. Otherwise they stand behind the move, read
            // ahead; in the case of the fault the division by zero follows them.
            ASSERT_TRUE (world.Run (way == InSubprogram ? "M98 P5\nM2\nO5\nM73\n" + lines + "G53 G1 Y20\nM99"
                                    : way == Fault      ? "G53 G1 X1\n" + lines + "G1 X[1/0]"
                                                        : "G53 G1 X20\n" + lines + "G0 Y1"));
            // The sum serves both kinds of text, as one moves X and the other Y.
            const auto gone = [&] { return world.X() + world.machine.GetMotorPositionAxis (1); };
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return gone() > 0.3; }));
            if (way == EStop)
                world.machine.CtrlEStop (true);
            else if (way != Fault)
                world.engine.RequestStop();
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsRunIdle(); }));
            // Releases the emergency stop, or the next round could not run.
            world.machine.CtrlEStop (false);
            ASSERT_TRUE (world.WaitForEnd());
            EXPECT_EQ (describeState(), before);
            // The tables count as well: G10 has written tool 7 and the first coordinate system
            // ahead of the machine, and both entries have to be undone.
            EXPECT_EQ (state.toolTable.Find (7), nullptr);
            EXPECT_EQ (state.coordSysTable.GetOffsets (1).ValidOrZero().X, 0.0);
        }
}

TEST_F (ProgramRunTest, WhatIsTypedAtAHaltDoesNotChangeHowTheProgramIsRead)
{
    world.ConnectSimulator();
    const auto atHalt = [&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); };
    // These texts change motion, units, distance mode, plane, feed mode or the drilling cycle, all
    // of which the lines behind the halts rely on.
    for (const char* typed : {"G0 Y1", "G20 G91 G7 F1", "G16 G18 G91.2", "G93 G1 Y1 F600", "G81 Y1 Z-1 R1 F600\nG80"})
    {
        SCOPED_TRACE (typed);
        ASSERT_TRUE (world.Run ("G21 G90 G8 G15 G94 G0 X0 Y0 Z2"));
        ASSERT_TRUE (world.WaitForEnd());
        world.Load ("G1 X1 F1200\nM0\nX3\nG82 Y2 Z-1 R1 P0.2 F6000\nM0\nX4\nM2\n");
        ASSERT_TRUE (world.Start());
        // The program rests at X1 and X3 and ends at X4, where the loop leaves before it types
        // anything.
        for (const double x : {1.0, 3.0, 4.0})
        {
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsIdle() || atHalt(); }));
            EXPECT_NEAR (world.X(), x, 0.011);
            if (world.engine.IsIdle())
                break;
            // Remembered so that the wait can't be satisfied by the report of an earlier text.
            const int done = world.done;
            ASSERT_TRUE (world.Run (typed));
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done > done && atHalt(); }));
            ASSERT_TRUE (world.engine.RequestResume());
            // Waits until the axis has left the halt; the next round might otherwise take the old
            // halt for the new one.
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > x + 0.1; }));
            // The mode is looked at while the bare X3 runs. After the second halt it is the depth
            // that counts: Z goes down again only if the cycle is repeated at X4.
            if (x == 1.0)
                EXPECT_EQ (world.machine.GetModalValues()->motionMode, 10);
            else
                EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.Z() < -0.9; })) << "the second hole";
        }
    }
}

TEST_F (ProgramRunTest, AtAHaltAndAfterItsEndFIsPerMinuteAndOnlyTheEndAllowsPause)
{
    world.ConnectSimulator();
    const auto feedMode = [&] { return world.machine.GetModalValues()->feedMode; };
    const auto atHalt = [&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); };
    for (const std::string end : {"M2", "G38.2 Z-1 F600", "G4 P30"}) // an error and a stop, too
    {
        SCOPED_TRACE (end);
        // With G93 the F word is a number of moves per minute: F600 makes the first move last 0.1
        // s, and F60 gives the second a full second, long enough to look at its mode.
        world.Load ("G21 G90 G0 X0\nM53 P0\nG93 G1 X1 F600\nM0\nG1 X3 F60\n" + end);
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (EngineWorld::WaitFor (atHalt));
        EXPECT_EQ (feedMode(), 0);
        const int done = world.done;
        // Here F6000 has to mean mm per minute, although the halted program has G93 in force.
        ASSERT_TRUE (world.Run ("G1 Y1 F6000"));
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done > done && atHalt(); }));
        // The typed text has ended, the program has not, so its M53 still holds.
        EXPECT_FALSE (world.machine.IsPauseEnabled());
        ASSERT_TRUE (world.engine.RequestResume());
        // Between X2 and X3 the program's own line is running, and its G93 has to be back.
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 2.0; }));
        EXPECT_EQ (feedMode(), 1);
        // The dwell would last far longer than the test waits, so this run ends by a stop. The
        // probing move ends in an error of its own.
        if (end == "G4 P30")
            world.engine.RequestStop();
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_EQ (feedMode(), 0);
        EXPECT_TRUE (world.machine.IsPauseEnabled());
    }
}

TEST_F (ProgramRunTest, PauseIsAllowedAgainWhenAStopFollowsM53AtOnce)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 G0 X0\nG1 X1 F300\nM53 P0\nX2\nM2\n");
    for (const bool byOperator : {false, true})
    {
        ASSERT_TRUE (world.Start());
        // Switched off from outside the program, the setting has to outlive the stop. Switched off
        // by M53, it has to come back.
        if (byOperator)
            world.machine.SetPauseEnabled (false);
        else
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return ! world.machine.IsPauseEnabled(); }));
        world.engine.RequestStop();
        ASSERT_TRUE (world.WaitForEnd());
        // The expected value is the opposite of byOperator: enabled after the program's M53, still
        // off after the operator's own choice.
        EXPECT_NE (world.machine.IsPauseEnabled(), byOperator);
    }
}

// The next Start would begin it at its first line. What the text hasn't come to, or would have put back, holds for no line of it.
TEST_F (ProgramRunTest, ATextThatFailsAtAHaltLeavesTheProgramThere)
{
    // Connects parameters such as _motoroutputorder_4 with the settings, so that the typed text
    // could really change motorOutputOrder[3].
    world.program.state.RegisterSystemParameters();
    world.ConnectSimulator();
    const auto atHalt = [&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); };
    // The subprogram saves the modes with M73 and then changes them along with a motor setting. As
    // it fails inside, it never reaches the return that would restore them.
    const std::string call = "o<t> sub\nM73\nG91 G55\n#<_motoroutputorder_4> = 7\nG0 Y1\n", end = "\no<t> endsub\no<t> call\nG56";
    for (const auto& typed : {std::string ("M3 S500 (on)\nG1 Q"), std::string ("M49\nG0 X9\nG1 Q"), call + "G1 Q" + end,
                              call + "G38.2 Z-1 F600" + end})
    {
        SCOPED_TRACE (typed);
        // The second system is shifted by 50, so a G55 left over from the typed text would send X3
        // to 53, and a G91 would add the 3 to where the axis stands.
        world.Load ("G21 G90 G10 L2 P2 X50\nG54 G1 X1 F6000\nM0\nG1 X3\nM2\n");
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (EngineWorld::WaitFor (atHalt));
        const int done = world.done;
        ASSERT_TRUE (world.Run (typed));
        // Being idle is accepted here as well, so that a program that was wrongly ended shows up
        // in the check of the resume and not as a timeout.
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done > done && (atHalt() || world.engine.IsIdle()); }));
        EXPECT_NE (world.settings.motorOutputOrder[3], 7);
        ASSERT_TRUE (world.engine.RequestResume());
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_NEAR (world.X(), 3.0, 0.011);
    }
}

// G6 cuts all shapes that there are: those of an earlier program or pass would be cut again, at their old place.
TEST_F (ProgramRunTest, EachPassHasTheShapesThatItDraws)
{
    world.ConnectSimulator();
    const auto atHalt = [&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); };
    // G6.2 draws one shape from the lines of O100, and G6 behind the halt cuts it.
    world.Load ("G21 G90 F6000 G0 X0\nG6.2 H1 P100\nM0\nG6\nM2\nO100\nG1 X1\nX2\nM99\n");
    for (int run = 0; run < 2; ++run)
    {
        // The last argument asks for two passes, so the shape is drawn twice in one run.
        ASSERT_TRUE (world.engine.StartProgram ({}, 0, 0, 2));
        for (int pass = 0; pass < 2; ++pass)
        {
            ASSERT_TRUE (EngineWorld::WaitFor (atHalt));
            const int done = world.done;
            // Runs under the name of another file while the program is halted. Its start must not
            // clear the shapes that the program still has to cut.
            ASSERT_TRUE (world.engine.RunCode ([&] { ++world.done; }, "G0 Y1", true, nullptr, "other.nc"));
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done > done && atHalt(); }));
            // The count would grow to 2 in the second pass if the shape of the first were kept.
            EXPECT_EQ (world.program.state.shapes.GetCount(), 1);
            ASSERT_TRUE (world.engine.RequestResume());
            // Past 1.5 the cut is under way, so the next halt that is seen belongs to the next
            // pass.
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 1.5; }));
        }
        ASSERT_TRUE (world.WaitForEnd());
    }
}

TEST_F (ProgramRunTest, TheDistanceToGoLeadsToTheEndOfTheLine)
{
    // The backlash of 0.1 is far above the tolerance of 0.011 at the end, so it would show if it
    // were counted as way to go.
    world.settings.motorBacklashType = 2;
    std::fill_n (world.settings.motorBacklash, 9, 0.1);
    world.settings.UpdateDerived();
    world.ConnectSimulator();
    // The G2 ends where it begins: a full circle around X-7 with radius 5, whose far side lies at
    // X-12. Below X-11 the axis is about half-way round.
    world.Load ("G21 G90 G1 X-2 F6000\nG2 X-2 I-5 F600\nG1 X-5\nM0\nM2\n");
    // Position plus distance to go gives the place that the display leads to. The positions are
    // updated first, as the distance is worked out there.
    const auto targetX = [&]
    {
        world.machine.UpdatePositions();
        return world.X() + world.machine.GetDistanceToGo().X;
    };
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return targetX() != 0.0 && world.X() < -11.0; })); // half-way round
    EXPECT_NEAR (targetX(), -2.0, 1.5);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsReadyForCommand(); }));
    // Gives the figures time to settle after the last move.
    std::this_thread::sleep_for (std::chrono::milliseconds (150));
    EXPECT_NEAR (targetX(), -5.0, 0.011);
    world.engine.RequestStop();
    ASSERT_TRUE (world.WaitForEnd());
}

TEST_F (ProgramRunTest, AtConstantSurfaceSpeedTheToolDoesNotStop)
{
    std::fill_n (world.settings.motorMaxAcceleration, 9, 200.0);
    std::fill_n (world.settings.motorMaxDeceleration, 9, 200.0);
    world.settings.motionMaxAcceleration = world.settings.motionMaxDeceleration = 200.0;
    world.settings.UpdateDerived();
    world.ConnectSimulator();
    ASSERT_TRUE (world.Run ("G21 G90 G61 G0 X40\nG96 D3000 S200 M3\nG1 F1200 X10\nM2"));
    // The axis starts near X0, where the next condition, X below 38, is already true. Only after
    // X40 has been reached does it mean the cut.
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 39.9; }));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() < 38.0; }));
    const double start = Clock::Milliseconds();
    // The way from 38 to 20 is 18 mm at 20 mm/s. The limit leaves room for a slow computer, but
    // not for a halt at each change of the spindle speed.
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() < 20.0; }));
    EXPECT_LT (Clock::Milliseconds() - start, 2500.0); // 0.9 s of way
    ASSERT_TRUE (world.WaitForEnd());
}

TEST_F (ProgramRunTest, AFaultyLineEndsTheRunAfterTheMovesBeforeIt)
{
    world.ConnectSimulator();
    // The third line divides by zero. The two moves before it are still made, and the X9 behind it
    // is not.
    ASSERT_TRUE (world.Run ("G21 G90 G1 X3 F6000\nG1 X4\nG1 X[1/0]\nG1 X9"));
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 4.0, 0.011);
    EXPECT_EQ (world.dialogs.GetTexts().size(), 1);
    // The end of the text is told even though it failed.
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 1; }));
}

TEST_F (ProgramRunTest, ProbeStopsAtTheSurfaceAndTheProgramGoesOn)
{
    auto machine = std::make_unique<SimMachine> (world.machine);
    // The surface is set before the machine is handed over, as the move into Connect leaves this
    // pointer empty.
    machine->SetSurface (-3.0);
    world.Connect (std::move (machine));
    // The probe aims at Z-10 and meets the surface at -3. The relative move that follows has to
    // count from the touch, not from the place aimed at.
    ASSERT_TRUE (world.Run ("G21 G90\nG38.2 Z-10 F1200\nG91 G0 Z1\nM2"));
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_TRUE (world.machine.IsProbeValid());
    const double touched = world.machine.GetProbePositionAxis (2);
    EXPECT_NEAR (touched, -3.0, 0.05);
    EXPECT_NEAR (world.Z(), touched + 1.0, 0.011);

    // Probing upwards meets nothing, which is an error, so the move to X7 must not be made.
    ASSERT_TRUE (world.Run ("G90 G38.2 Z5 F6000\nG0 X7\nM2"));
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_EQ (world.dialogs.GetTexts()[0], "Probe was expected to trip.");
    EXPECT_EQ (world.X(), 0.0);
}

TEST_F (ProgramRunTest, AJogEndsWhenItsSourceFallsSilent)
{
    world.ConnectSimulator();
    world.settings.jogSpeed = 20.0;
    world.settings.jogRound = 0.0;
    const double right[9] = {1.0};
    // Tells the key again with each poll, which keeps the jog alive. When the wait ends, so does
    // the telling, and silence has to stop the axis.
    const auto moves = [&]
    {
        world.jog.SetJog (right, false, JogDeviceCls::SourceKeys);
        return world.X() > 1.0;
    };
    ASSERT_TRUE (EngineWorld::WaitFor (moves));
    ASSERT_TRUE (world.WaitForEnd (2.0)); // the window hangs
    const double end = world.X();
    // At 20 mm/s the axis would pass 12 after about half a second of silence.
    EXPECT_LT (end, 12.0);

    world.jog.SetExternalJog (false, right);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > end + 1.0; }));
    auto mist = std::make_unique<MotionCmd::Data> (MotionCmd::CoolantMist); // switched meanwhile
    mist->onOff = {1, 1};
    // Put in while the jog runs: the axis must go on, as the next wait shows.
    world.engine.AddCommand (std::move (mist));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > end + 3.0; }));
    // A request without any direction is how this source lets go.
    const double none[9] = {};
    world.jog.SetExternalJog (false, none);
    ASSERT_TRUE (world.WaitForEnd (2.0));
    EXPECT_FALSE (world.jog.IsJogging());
}

TEST_F (ProgramRunTest, APauseEndsAJogButNotTheProgramBelow)
{
    world.ConnectSimulator();
    world.settings.jogSpeed = 20.0;
    world.Load ("G21 G90 F6000\nM0\nG1 X1\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    const double up[9] = {0.0, 0.0, 1.0}, none[9] = {};
    world.jog.SetExternalJog (false, up);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.Z() > 1.0; }));
    world.engine.RequestPause();
    // The mode has to be back at the program's: while the jog is still on top, resuming would
    // concern the jog.
    const auto atTheHalt = [&] { return world.engine.CanResume() && world.engine.GetRunMode() == RunStateCls::ProgramRunning; };
    ASSERT_TRUE (EngineWorld::WaitFor (atTheHalt));
    // Let go after the pause, which has already ended the jog; the axis must not set off again
    // because the source was still holding.
    world.jog.SetExternalJog (false, none);
    const double end = world.Z();
    EXPECT_LT (end, 9.0);
    ASSERT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    // The resumed program makes its X move, and Z stays where the pause has ended the jog.
    EXPECT_NEAR (world.X(), 1.0, 0.01);
    EXPECT_NEAR (world.Z(), end, 0.01);
}

TEST_F (ProgramRunTest, AMachineShownAtRestJogsAtOnce)
{
    world.ConnectSimulator();
    world.Load ("G21 G90\nM0\nM2\n");
    const double up[9] = {0.0, 0.0, 1.0}, none[9] = {};
    const auto jogsAsSoonAs = [&] (const std::function<bool()>& rests)
    {
        // Looks without sleeping, to catch the first moment at which the machine counts as
        // resting. A slower poll could miss a moment in which a jog is still refused.
        while (! rests())
            std::this_thread::yield();
        world.jog.SetExternalJog (false, up);
        const bool begins = EngineWorld::WaitFor ([&] { return world.jog.IsJogging(); }, 1.0);
        world.jog.SetExternalJog (false, none);
        // The jog must be over and the engine ready again, or the next round would begin in the
        // middle of it.
        return begins && EngineWorld::WaitFor ([&] { return ! world.jog.IsJogging() && world.engine.IsReadyForCommand(); });
    };
    // Repeated because the outcome depends on how the threads happen to interleave.
    for (int i = 0; i < 20; ++i)
    {
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (jogsAsSoonAs ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); })) << i;
        ASSERT_TRUE (world.engine.RequestResume());
        ASSERT_TRUE (jogsAsSoonAs ([&] { return world.engine.IsIdle(); })) << i;
    }
}

TEST_F (ProgramRunTest, HaltsOnlyWhereTheOperatorWantsIt)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 F6000\nG1 X1\nM1\nG1 X2\nM2\n");
    struct Row
    {
        int optionalStops, singleStep, halts;
    };
    // M1 halts when optional stops are on, which makes one halt. Single steps make three in this
    // program, and with neither it runs through.
    for (const auto& [optionalStops, singleStep, halts] : {Row{0, 0, 0}, {1, 0, 1}, {0, 1, 3}})
    {
        world.settings.pauseOptionalEnabled = optionalStops;
        world.settings.singleStepEnabled = singleStep;
        ASSERT_TRUE (world.Start());
        int halted = 0;
        EXPECT_TRUE (EngineWorld::WaitFor (
            [&]
            {
                // The request stands last, so it is made at a real halt and counted when it is
                // accepted.
                if (world.engine.CanResume() && world.engine.IsReadyForCommand() && world.engine.RequestResume())
                {
                    ++halted;
                    // Waits until the request has been taken up; the same halt would otherwise be
                    // counted twice.
                    EngineWorld::WaitFor ([&] { return world.engine.GetAbortState() != RunStateCls::ResumeRequested; });
                }
                return world.engine.IsIdle();
            }));
        EXPECT_EQ (halted, halts) << optionalStops << singleStep;
        EXPECT_NEAR (world.X(), 2.0, 0.011);
        // Switched off first, or the way back to X0 would halt too and never come to its end.
        world.settings.singleStepEnabled = 0;
        ASSERT_TRUE (world.Run ("G0 X0\nM2"));
        ASSERT_TRUE (world.WaitForEnd());
    }
}

TEST_F (ProgramRunTest, StartsFromALine)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 F6000\nG1 X50\nG1 Y50\nG1 X1 Y1\nG91 G1 Y1\nM2\n");
    ASSERT_TRUE (world.engine.StartProgram ({}, 4, 0, 1));
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 1.0, 0.011);
    EXPECT_NEAR (world.machine.GetMotorPositionAxis (1), 2.0, 0.011);
}

TEST_F (ProgramRunTest, MovesMadeBeforeAJogAreNotRunFromElsewhere)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 G61 F6000\nG41.1 D4\nG1 X10 Y20\nY30\nM0\nX30\nG40\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    const double left[9] = {-1.0};
    // Takes the tool 5 mm away from the path that was planned, with its offset by G41.1, before
    // the halt.
    ASSERT_TRUE (world.engine.StartJogToTarget (left, 50.0, 5.0));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    const double x = world.X();
    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    // Compared exactly: rather than cut from the wrong place, the program ends with one message
    // and no motion.
    EXPECT_EQ (world.X(), x);
    EXPECT_EQ (world.dialogs.GetTexts().size(), 1);
}

TEST_F (ProgramRunTest, ItsEndIsToldWhenTheMachineRests)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 G1 X10 F3000\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.reachedEnds == 1; }));
    // The position was noted when the end was told, so it shows that the last move was complete by
    // then.
    EXPECT_NEAR (world.reachedX, 10.0, 0.011);
    EXPECT_TRUE (world.mayFollow);

    // Neither a command nor a program that is stopped has come to the program's end.
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 1; }));
    ASSERT_TRUE (world.Run ("G0 X0\nM2"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 2; }));
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 1.0; }));
    world.engine.RequestStop();
    // A command and a stopped program both count as ends, but neither as reaching the program's
    // end.
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 3 && world.engine.IsIdle(); }));
    EXPECT_EQ (world.reachedEnds, 1);

    // Somebody stops it just then.
    ASSERT_TRUE (world.engine.StartProgram ([&] { world.engine.RequestStop(); }, 0, 0, 1));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.reachedEnds == 2; }));
    EXPECT_FALSE (world.mayFollow);
}

TEST_F (ProgramRunTest, ABrokenRunGivesTheMotorsBack)
{
    world.program.state.RegisterSystemParameters();
    world.ConnectSimulator();
    for (const bool stopped : {true, false})
    {
        world.settings.motorOutputOrder[3] = 1;
        ASSERT_TRUE (world.Run ("#<_motoroutputorder_4> = 7\nG21 G91 G1 X10 F3000\nM2"));
        // The engine changes the setting while the test looks at it, hence the live read. The stop
        // below has to come after the change.
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return readLive (world.settings.motorOutputOrder[3]) == 7; }));
        if (stopped)
            world.engine.RequestStop();
        ASSERT_TRUE (world.WaitForEnd());
        // A stopped run puts the old 1 back. A run that ends by itself keeps the 7, as the program
        // asked for it.
        EXPECT_EQ (world.settings.motorOutputOrder[3], stopped ? 1 : 7);
    }
}

TEST_F (ProgramRunTest, AToolChangeThatIsCutShortLeavesTheToolUnknown)
{
    TempFolder folder;
    // Subprograms are searched for in the temporary folder, so the m5 and m6 files written there
    // are the ones that run.
    world.program.subsPaths.AddLines (L"./");
    world.program.subsPaths.baseFolder = std::wstring (folder.path().begin(), folder.path().end());
    folder.write ("m5.gcode", "M62 P1 Q1\nM5");
    world.ConnectSimulator();
    world.Load ("G53 G0 X1\nM2\n");
    const struct
    {
        const char* change;
        // A negative value stops the change by time and not by place, and 1000 means no stop at
        // all, so that the text ends by itself.
        double stop; // after this X
        // The change has begun but hasn't come to the M6 inside it, so nobody can say what the
        // spindle holds. Once that M6 is passed, the new tool is known, as in the row that ends
        // with tool 5.
        bool unknown;
        int tool;
        bool hasChanger = true;
    } cases[] = {
        {"G53 G0 X50\nM6", 1.0, true, 1},
        {"M62 P1 Q1\nG4 P9\nM6", -1.0, true, 1},
        {"G53 G0 X50\nM61 Q0\nG53 G0 X150\nM6", 60.0, true, 0}, // the old one is in its place
        {"G53 G0 X50\nM2", 1000.0, true, 1},
        {"G53 G0 X50\nM6\nG53 G0 X150", 60.0, false, 5},
        {"G4 P9\nM6", -1.0, false, 1},
        {"G53 G0 X50", 1000.0, false, 1},
        {"M62 P1 Q1\nG53 G0 X50\nM6", 1.0, true, 1, false},
        {"M5\nG53 G0 X50\nM6", 1.0, false, 1, false}, // the operator puts it in
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.change);
        world.settings.tcATCEnable = c.hasChanger;
        folder.write ("m6.gcode", c.change);
        // Each case begins with the known tool 1 at X0.
        ASSERT_TRUE (world.Run ("M61 Q1\nG53 G0 X0\nM2"));
        ASSERT_TRUE (world.WaitForEnd());
        // The dialogs add up over the cases, so just those that come after this point are counted.
        const int told = world.dialogs.GetTexts().size();
        ASSERT_TRUE (world.Run ("T5 M6\nM2"));
        if (c.stop < 0.0)
            std::this_thread::sleep_for (std::chrono::milliseconds (300));
        // Where the macro switches an output, the stop must come after that, because the switching
        // is what puts the tool in doubt.
        if (c.stop < 0.0 && c.unknown)
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.machine.GetOutputs() != 0; }));
        if (c.stop < 1000.0)
        {
            // For the negative values this is true at once.
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > c.stop; }));
            world.engine.RequestStop();
        }
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_EQ (world.program.state.currentTool, c.tool);
        EXPECT_EQ (world.dialogs.GetTexts().size() - told, c.unknown ? 1 : 0);
        // With an unknown tool a program is refused at the start.
        EXPECT_EQ (world.Start(), ! c.unknown);
        ASSERT_TRUE (world.WaitForEnd());

        const double x = world.X();
        // The 7 mm show whether the macro ran at all: with an unknown tool the change is refused
        // before its first move.
        folder.write ("m6.gcode", "G91 G0 X7\nG90\nM6");
        ASSERT_TRUE (world.Run ("M6\nM2"));
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_NEAR (world.X() - x, c.unknown ? 0.0 : 7.0, 0.01);
        ASSERT_TRUE (world.Run ("G53 G0 X3\nM2")); // homing and other ways stay possible
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_NEAR (world.X(), 3.0, 0.01);
    }
}

TEST_F (ProgramRunTest, AToolIsReadyOnlyWhenItsMeasuringHasEnded)
{
    TempFolder folder;
    world.program.subsPaths.AddLines (L"./");
    world.program.subsPaths.baseFolder = std::wstring (folder.path().begin(), folder.path().end());
    // The tables are kept in the temporary folder, where a second state can read them back as
    // after a restart.
    world.program.state.LoadTables (utf8ToWide (folder.path()));
    world.program.state.RegisterSystemParameters();
    world.settings.tcEnable = world.settings.tcSkipSame = 1;
    world.settings.tcToolMeasure = 2;
    world.ConnectSimulator();
    // Writes a change that skips a tool already in place, and otherwise goes to X50 after its M6
    // and stores a length of 36. The two arguments put text before the M6 or before the length is
    // stored.
    const auto writeChange = [&] (const std::string& before, const std::string& measuring)
    {
        folder.write ("m6.gcode", "O<st> if [#<_tc_skipsame> AND [#<_current_tool> EQ #<_selected_tool>]]\nO<st> else\n" +
                                      before + "M6\nG53 G0 X50\n" + measuring + "G10 L1 P#<_current_tool> Z36\nO<st> endif\n");
    };
    // Returns to X0 Z0 first, so that the place reached afterwards tells what the program itself
    // has done.
    const auto run = [&] (const char* text, int firstLine = 0)
    {
        ASSERT_TRUE (world.Run ("G53 G0 X0 Z0\nM2"));
        ASSERT_TRUE (world.WaitForEnd());
        world.Load (text);
        ASSERT_TRUE (world.Start (firstLine));
        ASSERT_TRUE (world.WaitForEnd());
    };
    // The change goes to X50 to measure, so an X beyond 49 proves that it wasn't skipped.
    const auto measures = [&] (const char* text)
    {
        run (text);
        return world.X() > 49.0;
    };

    writeChange ("", "");
    EXPECT_TRUE (measures ("T5 M6\nM2\n"));
    // The same tool with a valid length: the second change is skipped.
    EXPECT_FALSE (measures ("T5 M6\nM2\n"));
    const struct
    {
        const char *before, *measuring;
        // The tool that has to be known afterwards: 5 once the M6 is passed, and still 4 when the
        // macro halts before it.
        int tool;
        bool stop;
    } cases[] = {{"", "G53 G0 X400\n", 5, true}, {"", "M2\n", 5, false}, {"", "G10 L1 P-1\n", 5, false}, {"M0\n", "", 4, true}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE (std::string (c.before) + c.measuring);
        ASSERT_TRUE (world.Run ("M61 Q4\nG10 L1 P4 Z30\nG53 G0 X0 Z0\nM2"));
        ASSERT_TRUE (world.WaitForEnd());
        writeChange (c.before, c.measuring);
        ASSERT_TRUE (world.Run ("T5 M6\nM2"));
        // Waits until the change is in its long move, beyond X50, or halted at M0 before the M6.
        if (c.stop)
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 60.0 || world.engine.CanResume(); }));
        // Reads the tables into a fresh state, as after a loss of power: the tool has to be right
        // and must not count as ready.
        const auto survivesPowerCut = [&]
        {
            Interpreter::ModalStateCls next;
            next.LoadTables (utf8ToWide (folder.path()));
            return next.currentTool == c.tool && ! next.HasToolReady();
        };
        // Checked before the stop, so the doubt has to be on disk while the change is still
        // running.
        EXPECT_TRUE (EngineWorld::WaitFor (survivesPowerCut, 1.0));
        if (c.stop)
            world.engine.RequestStop();
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_EQ (world.program.state.currentTool, c.tool);

        writeChange ("", "");
        // Without a new change the unmeasured tool must not go down, neither from the first line
        // nor from a later one.
        run ("G1 F6000 X1\nZ-9\nM2\n");
        EXPECT_EQ (world.Z(), 0.0);
        run ("G91 G1 F6000 X1\nX2\nZ-9\nM2\n", 2);
        EXPECT_EQ (world.Z(), 0.0);
        // Asking for the same tool isn't skipped this time, since its length was never finished.
        // After that the program may go down.
        EXPECT_TRUE (measures (c.tool == 5 ? "T5 M6\nM2\n" : "T4 M6\nM2\n"));
        run ("G1 F6000 Z-9\nM2\n");
        EXPECT_NEAR (world.Z(), -9.0, 0.01);
    }

    folder.write ("m6.gcode", "(msg,The tool is in already)\n"); // says who changes tools
    run ("T5 M6\nG1 F6000 Z-5\nM2\n");
    EXPECT_NEAR (world.Z(), -5.0, 0.01);
    folder.write ("m6.gcode", "(print,The tool is in already)\n"); // it touches nothing, and vouches for no length
    // Forgets the measured tool. A macro that just prints can't make up for it, so Z has to stay
    // at 0.
    world.program.state.measuredTool = -1;
    run ("T5 M6\nG1 F6000 Z-5\nM2\n");
    EXPECT_EQ (world.Z(), 0.0);
    writeChange ("", "");

    ASSERT_TRUE (world.Run ("M61 Q7")); // put in by hand
    ASSERT_TRUE (world.WaitForEnd());
    // Tool 7 was named as the one in the spindle but not measured, so its change may not be
    // skipped.
    EXPECT_TRUE (measures ("T7 M6\nM2\n"));

    const struct
    {
        // The measuring setting for the first change. The second one may differ, as a sensor can
        // be set up in between.
        int measuring;
        const char* told;
        int measuringLater;
        // Whether the third request for the same tool has to measure again, after the text in told
        // may have replaced or dropped the length.
        bool again;
    } lengths[] = {{0, "", 0, false},
                   {0, "G10 L1 P6 Z0\n", 2, true}, // the sensor was set up meanwhile
                   {0, "G43.1 Z40\n", 2, true},
                   {2, "G43.1 Z40\n", 2, true}, // the change would bring back the length of before
                   {2, "G43.1 Z40\nG49\n", 2, true},
                   {2, "G49\nG10 L1 P6 Z40\n", 2, false},
                   {1, "G49\nG10 L1 P6 Z40\n", 1, false},
                   {1, "G43.1 Z40\n", 1, false}};
    for (const auto& c : lengths)
    {
        SCOPED_TRACE (std::to_string (c.measuring) + c.told);
        world.settings.tcToolMeasure = c.measuring;
        // Empties the spindle, so that T6 is a real change in each row.
        ASSERT_TRUE (world.Run ("M61 Q0\nM2"));
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_TRUE (measures ("T6 M6\nM2\n"));
        EXPECT_FALSE (measures ("T6 M6\nM2\n"));
        ASSERT_TRUE (world.Run ((c.told + std::string ("M2")).c_str()));
        ASSERT_TRUE (world.WaitForEnd());
        world.settings.tcToolMeasure = c.measuringLater;
        EXPECT_EQ (measures ("T6 M6\nM2\n"), c.again);
    }
    world.settings.tcToolMeasure = 2;

    writeChange ("", "M2\n");
    // The change typed at the halt ends with M2 before its length is stored. The halted program
    // has to end with it: X stays at 50 and never reaches 9.
    world.Load ("G53 G0 X1\nM0\nG53 G0 X9\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    ASSERT_TRUE (world.Run ("T8 M6\nM2"));
    ASSERT_TRUE (world.WaitForEnd()); // the halted program too
    EXPECT_NEAR (world.X(), 50.0, 0.01);
}

TEST_F (ProgramRunTest, AHaltedProgramDoesNotGoOnWithAnUnknownTool)
{
    TempFolder folder;
    world.program.subsPaths.AddLines (L"./");
    world.program.subsPaths.baseFolder = std::wstring (folder.path().begin(), folder.path().end());
    world.settings.tcATCEnable = 1;
    world.ConnectSimulator();
    const auto halted = [&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); };

    // The macro ends without an M6, which leaves the tool unknown.
    folder.write ("m6.gcode", "G53 G0 X5\nM2"); // the tool is in no table
    world.Load ("G53 G0 X1\nM0\nG53 G0 X9\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor (halted));
    ASSERT_TRUE (world.Run ("T5 M6\nM2"));
    ASSERT_TRUE (world.WaitForEnd());
    // The axis stays at 5, where the macro left it: the move to X9 of the halted program isn't
    // made.
    EXPECT_NEAR (world.X(), 5.0, 0.01);
    EXPECT_EQ (world.reachedEnds, 0);
    EXPECT_EQ (world.dialogs.GetTexts().size(), 1);

    // In a tool change the operator may move the machine.
    ASSERT_TRUE (world.Run ("M61 Q1"));
    ASSERT_TRUE (world.WaitForEnd());
    // The change halts before its M6, at a moment when the tool is in doubt but the run is still
    // going on properly.
    folder.write ("m6.gcode", "G53 G0 X5\nM0\nM6");
    world.Load ("G53 G0 X1\nM0\nT5 M6\nG53 G0 X9\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor (halted));
    ASSERT_TRUE (world.Run ("G53 G0 X2"));
    // The position is part of the condition, since the halt alone was already true before the
    // command was typed.
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.X() - 2.0) < 0.01 && halted(); }));
    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.X() - 5.0) < 0.01 && halted(); }));
    // Typed in the middle of the change; it has to run, and the change has to be able to go on
    // after it.
    ASSERT_TRUE (world.Run ("G53 G0 X7"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.X() - 7.0) < 0.01 && halted(); }));
    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 9.0, 0.01);
    EXPECT_EQ (world.program.state.currentTool, 5);
    // Still the one message from the first half: a change that is completed gives no cause for
    // another.
    EXPECT_EQ (world.dialogs.GetTexts().size(), 1);
}
