#include "motion/engine/tests/EngineFixture.h"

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
    world.Load ("G21 G90 G0 X5\nG1 X10 Y5 F6000\nG2 X15 Y10 I5 J0\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 15.0, 0.011);
    EXPECT_NEAR (world.machine.GetMotorPositionAxis (1), 10.0, 0.011);
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 1; }));
    EXPECT_EQ (world.done, 1);
    EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
    EXPECT_NEAR (world.ProgramX(), 15.0, 0.011);
}

TEST_F (ProgramRunTest, CommandsAndJogsRunAtAPauseAndReturnToIt)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 G0 X5\nM0\nG1 X10 F6000\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    EXPECT_NEAR (world.X(), 5.0, 0.011);
    EXPECT_FALSE (world.engine.IsIdle());

    ASSERT_TRUE (world.Run ("G90 G0 Y3"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 1 && world.engine.IsReadyForCommand(); }));
    EXPECT_NEAR (world.machine.GetMotorPositionAxis (1), 3.0, 0.011);

    const double up[9] = {0, 0, 1};
    ASSERT_TRUE (world.engine.StartJogToTarget (up, 50.0, 2.0));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.Z() - 2.0) < 0.011 && world.engine.IsReadyForCommand(); }));

    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 10.0, 0.011);
    EXPECT_NEAR (world.machine.GetMotorPositionAxis (1), 3.0, 0.011);
    EXPECT_NEAR (world.Z(), 2.0, 0.011);
    EXPECT_EQ (world.done, 2);
}

TEST_F (ProgramRunTest, APauseInFrontOfAHaltLosesNoMove)
{
    // The planner has seen the halt long before it is reached.
    world.settings.motionMaxAcceleration = world.settings.motionMaxDeceleration = 500.0;
    world.ConnectSimulator();
    std::string program = "G21 G90 G0 X0\nG91 G64 F3000\n";
    for (int i = 1; i <= 50; ++i)
        program += i == 40 ? "G1 X0.2\nM0\n" : "G1 X0.2\n";
    world.Load (program + "M2\n");
    for (const bool jogged : {false, true})
    {
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 3.0 && world.X() < 4.0; }));
        ASSERT_TRUE (world.engine.RequestPause());
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.machine.IsBufferEmpty(); }));
        ASSERT_TRUE (world.engine.RequestResume());
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsReadyForCommand(); }));
        EXPECT_NEAR (world.X(), 8.0, 0.011);
        if (jogged)
        {
            const double up[9] = {0, 0, 1};
            ASSERT_TRUE (world.engine.StartJogToTarget (up, 50.0, 0.5));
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
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.Z() > 0.3; }));
    ASSERT_TRUE (world.engine.RequestPause());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume(); }));
    ASSERT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.Z(), 2.0, 0.011);
}

TEST_F (ProgramRunTest, StopLeavesTheMachineWhereTheProgramSaysItIs)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 G1 X500 F6000\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 2.0; }));
    EXPECT_TRUE (world.engine.RequestPause());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.machine.IsBufferEmpty(); }));
    const double paused = world.X();
    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > paused + 2.0; }));

    EXPECT_TRUE (world.engine.RequestStop());
    ASSERT_TRUE (world.WaitForEnd());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 1; }));
    EXPECT_LT (world.X(), 400.0);
    EXPECT_DOUBLE_EQ (world.ProgramX(), world.X());
    EXPECT_EQ (world.stops, 1);
    EXPECT_EQ (world.endLine, 1);
    EXPECT_EQ (world.engine.GetAbortState(), 0);

    // A command has no line, whatever ran before it.
    std::this_thread::sleep_for (std::chrono::milliseconds (30));
    ASSERT_TRUE (world.Run ("G0 Z1\nM2"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.ends == 2; }));
    EXPECT_EQ (world.endLine, 0);
}

TEST_F (ProgramRunTest, AMessageFromElsewhereDoesNotStopTheAxesDead)
{
    world.ConnectSimulator();
    std::string program = "G21 G90 G64 F1200\n";
    for (int i = 1; i <= 200; ++i)
        program += "G1 X" + std::to_string (0.1 * i) + "\n";
    world.Load (program + "M0\nG1 X0\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 2.0; }));
    world.dialogs.keepOpen = true;
    world.engine.ShowDialogAlert (EngineDialogs::WarningIcon, "Error", "Motion engine is not ready!");
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.X() - 20.0) < 0.011; }, 3.0));
    world.dialogs.keepOpen = false;
    world.dialogs.Close (true);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    world.engine.RequestStop();
    ASSERT_TRUE (world.WaitForEnd());

    // Behind the message nobody hears that the key is released.
    world.settings.jogSpeed = 20.0;
    world.settings.jogTimeout = 30000;
    const double left[9] = {-1.0};
    ASSERT_TRUE (world.jog.SetJog (left, false, JogDeviceCls::SourceKeys));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() < 18.0; }));
    world.dialogs.keepOpen = true;
    world.engine.ShowDialogAlert (EngineDialogs::WarningIcon, "Error", "Motion engine is not ready!");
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
    world.Load ("G21 G90 G54\nG1 X20 F1200\nG55 G91\nG1 X5 F6000\nM0\nM2\n");
    const auto coordSys = [&] { return world.machine.GetModalValues()->coordSys; };
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 5.0; }));
    EXPECT_EQ (world.program.state.coordSys, 2) << "read ahead";
    EXPECT_EQ (coordSys(), 1);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsReadyForCommand(); }));
    EXPECT_EQ (coordSys(), 2);
    ASSERT_TRUE (world.Run ("G56"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 1 && world.engine.IsReadyForCommand(); }));
    EXPECT_EQ (coordSys(), 3);
}

TEST_F (ProgramRunTest, AFaultyLineEndsTheRunBehindTheMovesInFrontOfIt)
{
    world.ConnectSimulator();
    ASSERT_TRUE (world.Run ("G21 G90 G1 X3 F6000\nG1 X4\nG1 X[1/0]\nG1 X9"));
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 4.0, 0.011);
    EXPECT_EQ (world.dialogs.GetTexts().size(), 1);
    EXPECT_EQ (world.done, 1);
}

TEST_F (ProgramRunTest, ProbeStopsAtTheSurfaceAndTheProgramGoesOn)
{
    auto machine = std::make_unique<SimMachine> (world.machine);
    machine->SetSurface (-3.0);
    world.Connect (std::move (machine));
    ASSERT_TRUE (world.Run ("G21 G90\nG38.2 Z-10 F1200\nG91 G0 Z1\nM2"));
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_TRUE (world.machine.IsProbeValid());
    const double touched = world.machine.GetProbePositionAxis (2);
    EXPECT_NEAR (touched, -3.0, 0.05);
    EXPECT_NEAR (world.Z(), touched + 1.0, 0.011);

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
    world.settings.jogTimeout = 300;
    const double right[9] = {1.0};
    ASSERT_TRUE (world.jog.SetJog (right, false, JogDeviceCls::SourceKeys));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 1.0; }));
    ASSERT_TRUE (world.WaitForEnd (2.0)); // nobody touches it
    const double end = world.X();
    EXPECT_LT (end, 12.0);

    world.jog.SetExternalJog (false, right);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > end + 1.0; }));
    const double none[9] = {};
    world.jog.SetExternalJog (false, none);
    ASSERT_TRUE (world.WaitForEnd (2.0));
    EXPECT_FALSE (world.jog.IsJogging());
}

TEST_F (ProgramRunTest, HaltsOnlyWhereTheOperatorWantsIt)
{
    world.ConnectSimulator();
    world.Load ("G21 G90 F6000\nG1 X1\nM1\nG1 X2\nM2\n");
    struct Row
    {
        int optionalStops, singleStep, halts;
    };
    for (const auto& [optionalStops, singleStep, halts] : {Row{0, 0, 0}, {1, 0, 1}, {0, 1, 3}})
    {
        world.settings.pauseOptionalEnabled = optionalStops;
        world.settings.singleStepEnabled = singleStep;
        ASSERT_TRUE (world.Start());
        int halted = 0;
        EXPECT_TRUE (EngineWorld::WaitFor (
            [&]
            {
                if (world.engine.CanResume() && world.engine.IsReadyForCommand() && world.engine.RequestResume())
                {
                    ++halted;
                    EngineWorld::WaitFor ([&] { return world.engine.GetAbortState() != RunStateCls::ResumeRequested; });
                }
                return world.engine.IsIdle();
            }));
        EXPECT_EQ (halted, halts) << optionalStops << singleStep;
        EXPECT_NEAR (world.X(), 2.0, 0.011);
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
    ASSERT_TRUE (world.engine.StartJogToTarget (left, 50.0, 5.0));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); }));
    const double x = world.X();
    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_EQ (world.X(), x);
    EXPECT_EQ (world.dialogs.GetTexts().size(), 1);
}
