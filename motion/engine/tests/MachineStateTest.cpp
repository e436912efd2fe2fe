/*
 * Writes the machine's status by hand, or connects a simulated controller, and checks what the
 * machine state reports. A run state for tests takes the engine's place, so run modes and stop
 * requests are set directly, and the manual clock supplies the time that the distance to go
 * depends on.
 */
#include "devices/drivers/tests/DriverFixture.h"
#include "motion/engine/tests/EngineFixture.h"
#include "motion/engine/tests/ScriptedController.h"

#include "devices/discovery/ControllerList.h"
#include "devices/drivers/DriverFactory.h"

namespace
{
struct MachineStateTest : testing::Test
{
    ManualClock clock;
    EngineWorld world;
    RunStateForTests run;
    MachineStateCls& machine = world.machine;
    MachineStatusStruct& status = machine.GetStatus();

    void SetUp() override { machine.SetEngine (&run); }
    // The run state is destroyed before the world, so the machine gets its own engine back first.
    void TearDown() override { machine.SetEngine (&world.engine); }
};
} // namespace

TEST_F (MachineStateTest, StartsWithoutAController)
{
    EXPECT_FALSE (machine.IsInitialized());
    EXPECT_EQ (machine.GetOutputCount(), 8);
    EXPECT_EQ (machine.GetJogCount(), 11);
    EXPECT_EQ (machine.GetSourceIndex(), -1);
    EXPECT_EQ (machine.GetOutputFreq (32), 0u);
    EXPECT_EQ (machine.GetAux (8), 0);
    EXPECT_FALSE (machine.CtrlMarker (0, 0));
    EXPECT_FALSE (machine.CtrlEStop (true));
    EXPECT_FALSE (machine.CtrlGetDevice());
}

TEST_F (MachineStateTest, AStopStaysVisibleUntilTheMachineRests)
{
    status.bufferEmpty = true;
    EXPECT_TRUE (machine.IsIdle());
    EXPECT_TRUE (machine.IsStop());
    run.SetRunMode (RunStateCls::ProgramRunning);
    EXPECT_TRUE (machine.IsProg());
    EXPECT_FALSE (machine.IsStop());
    run.RequestStop();
    EXPECT_TRUE (machine.IsStop());
    // Taking the request back doesn't hide the stop. It stays visible through the idle state until
    // the next run begins, here a jog.
    run.ClearStop();
    EXPECT_TRUE (machine.IsStop());
    run.SetRunMode (RunStateCls::RunIdle);
    EXPECT_TRUE (machine.IsStop());
    run.SetRunMode (RunStateCls::JogRunning);
    EXPECT_FALSE (machine.IsStop());
    EXPECT_TRUE (machine.IsJog());
}

TEST_F (MachineStateTest, DevicesWithoutADriverAreNotConnected)
{
    const auto connect = [this] (ConnectionType type, DeviceModel model)
    { machine.CreateController ([=] (ControllerServices& s) { return BuildController (s, type, model, 0, 0, 0); }); };
    connect (ConnectionType::Simulation, DeviceModel::Simulation);
    EXPECT_TRUE (machine.IsInitialized());
    EXPECT_EQ (world.settings.serial, 65535);
    // No driver serves this model. The simulated controller has to go all the same, so that
    // nothing stays connected.
    connect (ConnectionType::Usb, DeviceModel (53));
    EXPECT_FALSE (machine.IsInitialized());
    EXPECT_EQ (world.settings.serial, 65535);
    EXPECT_EQ (machine.CtrlGetIOGroupCount(), 0);
}

TEST_F (MachineStateTest, ShowsPositionsInTheOperatorsUnits)
{
    // With units at 1 the 25.4 mm show as 1 inch. The rotary axis stays in degrees and the work
    // position in mm.
    status.motorPosition[0] = 25.4;
    status.motorPosition[3] = 90.0;
    world.settings.units = 1;
    machine.UpdatePositions();
    EXPECT_DOUBLE_EQ (machine.GetMotorUnitsPosition().X, 1.0);
    EXPECT_DOUBLE_EQ (machine.GetMotorUnitsPosition().A, 90.0);
    EXPECT_DOUBLE_EQ (machine.GetWorkPosition().X, 25.4);
}

TEST_F (MachineStateTest, DistanceToGoAppearsOnceTheMotionLasts)
{
    const POSITION target (10.0, 0.0, 0.0);
    machine.SetTargetPosition (&target);
    // Null leaves the target as it is: its 10.0 is still expected below.
    machine.SetTargetPosition (nullptr);
    status.bufferEmpty = true;
    machine.UpdatePositions();
    run.SetRunMode (RunStateCls::ProgramRunning);
    // After 90 ms of running the distance is still held back, after 110 it shows.
    clock.Advance (90.0);
    machine.UpdatePositions();
    EXPECT_EQ (machine.GetDistanceLengths().X, 0.0);
    clock.Advance (20.0);
    machine.UpdatePositions();
    EXPECT_EQ (machine.GetDistanceLengths().X, 10.0);

    // One update during the stop is enough to hide the distance for the rest of this run.
    run.RequestStop();
    machine.UpdatePositions();
    run.ClearStop();
    clock.Advance (200.0);
    machine.UpdatePositions();
    EXPECT_EQ (machine.GetDistanceLengths().X, 0.0); // until the machine has been idle
}

TEST_F (MachineStateTest, AModalStateFollowsTheMachine)
{
    Interpreter::ModalStateCls state (&world);
    EXPECT_FALSE (machine.UpdateModalState (nullptr));
    status.motorPosition[1] = 4.0;
    status.outputs = 5;
    EXPECT_TRUE (machine.UpdateModalState (&state));
    // Nothing has changed since the call before, and the result says so.
    EXPECT_FALSE (machine.UpdateModalState (&state));
    EXPECT_EQ (state.workPosition.Y, 4.0);
    EXPECT_EQ (state.outputs, 5u);
}
