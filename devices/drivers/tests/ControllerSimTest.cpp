/*
 * Drives the simulated controller through its command calls against a hand-moved clock and checks
 * what it reports through the shared services object. Commands go into a buffer, a step of the
 * clock followed by RunPass carries them out, and the tests then read the status, the run state
 * and the simulated position from services. No real time passes, so a dwell of half a second can
 * be tested to within a few cycles. Pins, limits and scales are mostly put into the settings
 * before opening, because that is when the derived settings are worked out.
 */
#include "devices/drivers/ControllerSim.h"

#include "devices/drivers/tests/DriverFixture.h"
#include "testsupport/SimMachine.h"

#include <gtest/gtest.h>

namespace
{
struct ControllerSimTest : testing::Test
{
    ManualClock clock;
    DriverServices services;
    // Declared last so that it is destroyed first, while the services it was built on still exist.
    std::unique_ptr<ControllerSim> sim;

    void Open()
    {
        services.settings.UpdateDerived();
        sim = std::make_unique<ControllerSim> (services);
        ASSERT_TRUE (sim->Open());
        sim->RunPass();
        // Puts later passes half a cycle away from a cycle boundary, so RunCycles (n) covers n
        // whole cycles without depending on rounding at the edge.
        clock.Advance (0.5);
    }
    void RunCycles (int n)
    {
        clock.Advance (n);
        sim->RunPass();
        sim->Poll (0);
    }
    bool MoveX (int steps, const int16_t* backlash = nullptr)
    {
        // Targets are absolute steps, not distances: moves to 10, 20 and 30 end at 30. The other
        // eight entries become zero.
        const int32_t target[9] = {steps};
        return sim->CmdMove (7, 3, target, backlash, 0x12, 5.0f, 25.0f);
    }
};
} // namespace

TEST_F (ControllerSimTest, ReportsItselfAndAnEmptyBuffer)
{
    Open();
    const auto& status = services.status;
    EXPECT_TRUE (status.initialized);
    EXPECT_TRUE (status.versionValid);
    EXPECT_EQ (status.controllerKind, 1);
    EXPECT_EQ (status.bufferAvailable, 7);
    EXPECT_TRUE (status.bufferEmpty);

    sim->Close();
    EXPECT_FALSE (status.initialized);
    EXPECT_EQ (status.connectTime, 0);
}

TEST_F (ControllerSimTest, BufferTakesNineCommandsAndExecutesOneEachCycle)
{
    Open();
    for (int i = 1; i <= 9; ++i)
        EXPECT_TRUE (MoveX (i * 10));
    // The tenth move is refused, not queued, so the motor later rests at 90 and never heads for
    // 1000.
    EXPECT_FALSE (MoveX (1000));
    // The free count stops at 0 although nine commands exceed the nominal 7; only the utilization
    // shows the excess, as 9/7.
    EXPECT_EQ (services.status.bufferAvailable, 0);
    EXPECT_DOUBLE_EQ (services.status.bufferUtilization, 9.0 / 7.0);

    RunCycles (3);
    EXPECT_EQ (services.status.motorSteps[0], 30);
    EXPECT_DOUBLE_EQ (services.status.motorPosition[0], 0.3);
    EXPECT_EQ (services.status.speed, 5.0);
    EXPECT_EQ (services.status.sourceIndex, 7);
    EXPECT_EQ (services.status.currentLine, 3);

    RunCycles (20);
    EXPECT_EQ (services.status.motorSteps[0], 90);
    EXPECT_TRUE (services.status.bufferEmpty);
    EXPECT_EQ (services.status.speed, 0.0);
}

TEST_F (ControllerSimTest, ThePlayIsTakenUpBeforeTheMotorFollows)
{
    services.settings.simBacklashEnabled = 1;
    services.settings.motorBacklash[0] = 0.1;
    services.settings.motorStepsPerUnit[0] = 100.0;
    Open();
    services.settings.motorBacklashType = 0;
    // The play is 0.1 * 100 = 10 steps, and the target equals the motor position minus the play
    // taken up. From 5 to -5 all 10 steps go into play and the motor stays at 5; -8 moves it 3
    // more, to 2. Going back to 0 takes 8 steps out of the play, leaving 2, and the motor does not
    // move.
    const std::pair<int, int> moves[] = {{5, 5}, {-5, 5}, {-8, 2}, {0, 2}};
    for (const auto& [target, motor] : moves)
    {
        MoveX (target);
        RunCycles (2);
        EXPECT_EQ (services.status.motorSteps[0], motor) << "after a move to " << target;
    }
    EXPECT_DOUBLE_EQ (services.settings.simPosition[0], 2.0);
    EXPECT_DOUBLE_EQ (services.settings.simBacklash[0], 2.0);
}

TEST_F (ControllerSimTest, PositionOutlivesTheController)
{
    Open();
    MoveX (1234);
    RunCycles (2);
    // Destroys the old controller first; the assignment in Open alone would construct the new one
    // while the old one was still alive.
    sim = nullptr;
    Open();
    EXPECT_EQ (services.status.motorSteps[0], 1234);
}

TEST_F (ControllerSimTest, EStopDropsTheBufferAndMovesUntilReleased)
{
    Open();
    MoveX (10);
    MoveX (20);
    sim->CmdEStop (true);
    EXPECT_EQ (services.run.GetAbortState(), RunStateCls::EStopRequested);
    // During the stop a move is still accepted, so the return value does not tell that it will be
    // dropped; the output command takes effect regardless.
    EXPECT_TRUE (MoveX (30));
    EXPECT_TRUE (sim->CmdOutput (-1, -1, 0, 5, true));
    RunCycles (10);
    EXPECT_EQ (services.status.motorSteps[0], 0);
    EXPECT_EQ (services.status.outputs, 5u);

    sim->CmdEStop (false);
    MoveX (40);
    RunCycles (2);
    EXPECT_EQ (services.status.motorSteps[0], 40);
}

TEST_F (ControllerSimTest, ADelayHoldsUpNoOtherCommand)
{
    Open();
    sim->CmdDelay (1, 1, 60.0);
    MoveX (10);
    RunCycles (100);
    EXPECT_FALSE (services.status.bufferEmpty);
    EXPECT_EQ (services.status.motorSteps[0], 0);

    // The trigger answers at once; it ends the dwell and what was waiting after it.
    services.run.SetRunMode (RunStateCls::ProgramRunning);
    sim->CmdProbeTrigger();
    RunCycles (2);
    EXPECT_TRUE (services.status.bufferEmpty);
    EXPECT_TRUE (services.status.probeValid);
    EXPECT_EQ (services.run.GetPendingEvent(), RunStateCls::EventProbe);

    // Moves planned before the planner knew are dropped until the run goes on.
    MoveX (20);
    RunCycles (2);
    EXPECT_EQ (services.status.motorSteps[0], 0);
    const int32_t start[9] = {};
    // Ends the dropping of moves, which is why the same move to 20 now arrives.
    sim->CmdBegin (1, 1, 0, start);
    MoveX (20);
    RunCycles (2);
    EXPECT_EQ (services.status.motorSteps[0], 20);
}

TEST_F (ControllerSimTest, DelayEndsAfterItsTime)
{
    Open();
    sim->CmdDelay (1, 1, 0.5);
    MoveX (10);
    RunCycles (1);
    // That makes 491 cycles, just short of the 500 that 0.5 takes; the next 20 pass the end, and
    // two more let the waiting move run.
    RunCycles (490);
    EXPECT_EQ (services.status.motorSteps[0], 0);
    RunCycles (20);
    RunCycles (2);
    EXPECT_EQ (services.status.motorSteps[0], 10);
}

TEST_F (ControllerSimTest, SpindleRestartsAsItRan)
{
    auto& settings = services.settings;
    settings.spindlePinCW = 1;
    settings.spindlePinCCW = 2;
    settings.spindlePinSpeed = 6;
    settings.spindleFreqMode = 1;
    settings.spindlePWMFreq = 1000;
    settings.spindleSpeedMin = 0.0;
    settings.spindleSpeedMax = 10000.0;
    Open();

    sim->CmdSpindle (-1, -1, -1, true, 5000.0f);
    RunCycles (1);
    EXPECT_EQ (services.status.spindleSpeed, -5000.0);
    EXPECT_EQ (services.status.outputs, 2u);
    // The frequency is held at ten times the setting, and the duty in parts of 100000: 5000 of
    // 10000 gives 50000. Pin 6 is index 5, as pins count from one.
    EXPECT_EQ (services.status.pwm[5].freq, 10000u);
    EXPECT_EQ (services.status.pwm[5].duty, 50000u);

    settings.speedSpindleOverride = 1.5;
    sim->CmdSpindleCmd (-1, -1, 3, true, 8000.0f);
    RunCycles (1);
    // 8000 * 1.5 would be 12000, so the maximum of 10000 limits it; the sign shows the direction.
    EXPECT_EQ (services.status.spindleSpeed, -10000.0);
    settings.speedSpindleOverride = 1.0;
    // Gets no cycle of its own before the stop, yet this is the speed that command 5 brings back
    // when given zero.
    sim->CmdSpindleCmd (-1, -1, 3, true, 5000.0f);

    sim->CmdSpindleCmd (-1, -1, 1, true, 0.0f);
    RunCycles (1);
    EXPECT_EQ (services.status.outputs, 0u);
    EXPECT_EQ (services.status.pwm[5].duty, 0u);

    sim->CmdSpindleCmd (-1, -1, 5, true, 0.0f);
    RunCycles (1);
    EXPECT_EQ (services.status.spindleSpeed, 5000.0);
    EXPECT_EQ (services.status.outputs, 1u);
    EXPECT_EQ (services.status.pwm[5].duty, 50000u);
}

TEST_F (ControllerSimTest, EStopSettingsSwitchOff)
{
    services.settings.mistPin = 3;
    services.settings.eventEStopMist = 1;
    services.settings.eventEStopFlood = 0;
    Open();
    sim->CmdMist (-1, -1, true, true);
    sim->CmdFlood (-1, -1, true, true);
    services.run.RequestEStop();
    // The stop comes from the run state here, not from CmdEStop, so the controller has to notice
    // it during its pass.
    services.run.SetEStopped();
    RunCycles (1);
    EXPECT_FALSE (services.status.mistOn);
    EXPECT_TRUE (services.status.floodOn);
    EXPECT_EQ (services.status.outputs, 0u);
}

TEST_F (ControllerSimTest, EveryIOGroupHasAValueForEachCell)
{
    Open();
    sim->CmdOutputPWM (-1, -1, 2, true, 100.0, 25.0);
    sim->Poll (0);
    for (int group = 0; group < sim->GetIOGroupCount(); ++group)
    {
        IONameTable table;
        ASSERT_TRUE (sim->GetIONames (group, &table));
        int cells = 0;
        for (int i = 0; i < IONameTable::maxCells && table.cells[i].kind != IOCellEnd; ++i)
            if (table.cells[i].kind == IOCellOnOff || table.cells[i].kind == IOCellValue)
                ++cells;
        int32_t values[IONameTable::maxValues], scales[IONameTable::maxValues];
        // Names are looked up by index but values by the table's groupId. Only on/off and value
        // cells count, since other kinds have no value to fill.
        EXPECT_EQ (sim->GetIOValues (table.groupId, values, scales), cells) << table.title;
        if (table.title == "Output")
        {
            EXPECT_EQ (values[1], 25000);
            EXPECT_EQ (scales[1], 100000);
        }
    }
    IONameTable table;
    EXPECT_FALSE (sim->GetIONames (12, &table));
    // An unknown group must return 0 without touching the arrays, which are null here.
    EXPECT_EQ (sim->GetIOValues (99, nullptr, nullptr), 0);
}

TEST_F (ControllerSimTest, ProbeStopsAtTheSurfaceAlsoAfterANewZero)
{
    services.settings.UpdateDerived();
    auto machine = std::make_unique<SimMachine> (services);
    machine->SetSurface (-2.0);
    // The surface has to be set before this, as the fixture's pointer knows only the base type.
    // The lines after it repeat the steps of Open, which would create a plain controller.
    sim = std::move (machine);
    ASSERT_TRUE (sim->Open());
    sim->RunPass();
    clock.Advance (0.5);
    services.run.SetRunMode (RunStateCls::ProgramRunning);

    const int32_t declared[9] = {0, 0, 500};
    // Only the axis in the mask is redefined: the current place becomes 500 steps, or 5.0. The
    // surface 2.0 below it therefore reads 3.0, which is 300 steps, and the move on to 200 must
    // not happen.
    sim->CmdSetPosition (1, 1, 1 << 2, declared);
    for (const int z : {400, 300, 200})
    {
        const int32_t target[9] = {0, 0, z};
        sim->CmdMove (1, 1, target, nullptr, 0x42, 1.0f, 1.0f);
    }
    RunCycles (10);
    EXPECT_EQ (services.run.GetPendingEvent(), RunStateCls::EventProbe);
    EXPECT_DOUBLE_EQ (services.status.probePosition[2], 3.0);
    EXPECT_EQ (services.status.motorSteps[2], 300);
}
