/*
 * Checks what the machine's input pins do when commands are bound to them, above all that a stop
 * gets through and isn't taken back by accident. A test binds pins, calls Connect to install a
 * silent controller with given inputs, then changes the inputs with Set and lets the state manager
 * look at them with Tick. Commands may run later than the tick, so results are awaited with Until.
 * The silent controller counts the stops and releases it is sent.
 */
#include "app/commands/tests/RunningApplication.h"

#include "app/commands/FileTypes.h"
#include "app/core/StateManager.h"

namespace
{
// Atomic, because the controller may be called from another thread than the one that checks the
// counts.
std::atomic<int> emergencyStops{0}, releases{0};

// Its inputs stay as the test sets them.
class SilentController : public ControllerCls
{
public:
    bool Open() override { return true; }
    void Close() override {}
    bool Poll (int) override { return false; }
    bool IsOpen() override { return true; }
    bool CmdEStop (bool on) override
    {
        ++(on ? emergencyStops : releases);
        return true;
    }
};

class InputsTest : public RunningApplication
{
protected:
    void Connect (uint32_t inputs)
    {
        commands().machine_SetEStop (false); // the last test's
        ASSERT_TRUE (Until ([] { return engine().GetAbortState() == RunStateCls::AbortNone; }));
        // Cleared after the last stop is released, so that this release isn't counted in the new
        // test.
        emergencyStops = releases = 0;
        ASSERT_TRUE (machine().InstallController (std::make_unique<SilentController>()));
        auto& status = machine().GetStatus();
        // The tick between the two changes of this flag shows the state manager a controller that
        // isn't ready. The inputs set next are then the first ones it sees, which count as held
        // from the start.
        status.initialized = false;
        Globals().stateManager->timerCallback();
        Set (inputs);
        status.initialized = true;
        ASSERT_TRUE (UntilPressesCount());
    }

    static void Set (uint32_t inputs) { machine().GetStatus().inputs = inputs; }
    static void Tick() { Globals().stateManager->timerCallback(); }
    // Pins 1 and 2 answer to the values 1 and 2 in Set, so Set (3) presses both.
    static void Bind (uint32_t pin, CommandID id) { Globals().stateManager->SetInputCommand (0, pin, id); }
};
}

TEST_F (InputsTest, WhatIsPressedAlreadyStopsAndStartsNothing)
{
    Bind (1, Command::emergencyStop);
    Bind (2, Command::showPosition);
    const int shown = Settings().displayPosition;
    Globals().stateManager->Stop(); // ends the WindowBeat, too: no press is late on a busy computer
    Connect (2);
    Tick();
    // Gives a command started by mistake the time to show itself before the check.
    EXPECT_TRUE (UntilHandled());
    EXPECT_EQ (Settings().displayPosition, shown);
    Connect (1);
    Tick();
    EXPECT_TRUE (Until ([] { return emergencyStops > 0; }));

    // Pin 1 stays pressed while pin 2 is added. Only the new press may act, so the position
    // display changes and the stop isn't sent again.
    Set (1);
    Tick();
    Set (3);
    Tick();
    EXPECT_TRUE (Until ([shown] { return Settings().displayPosition != shown; }));
    EXPECT_EQ (emergencyStops + releases, 1);
}

TEST_F (InputsTest, AStopWorksBesideOtherPinsAndOpenDialogs)
{
    Bind (1, Command::emergencyStop);
    Bind (2, Command::openProgram);
    // The replacement refers to local variables, so the former function must be back before the
    // test ends.
    const auto ask = fileDialog;
    bool asked = false;
    fileDialog = [&] (const FileQuestion&)
    {
        asked = true;
        // The dialog is still open here: pin 2 is held, pin 1 is new, and 8 is an input without a
        // command. The stop has to work before this function returns.
        Set (2 + 1 + 8);
        EXPECT_TRUE (Until ([] { return emergencyStops > 0; }, 5));
        return juce::File();
    };
    Connect (0);
    Tick();
    Set (2);
    Tick();
    EXPECT_TRUE (Until ([&] { return asked && emergencyStops > 0; }));
    fileDialog = ask;
}

// The operator hits the button for an instant while the windows are busy.
TEST_F (InputsTest, AnEmergencyStopCountsOnceThoughNoWindowSeesIt)
{
    Bind (1, Command::emergencyStop);
    Connect (0);
    Tick();
    Set (1);
    // Two polls see the same press, and it is released before any tick. The stop must be kept from
    // the poll and still be sent only once.
    machine().CtrlPoll();
    machine().CtrlPoll();
    Set (0);
    EXPECT_TRUE (Until ([] { return emergencyStops > 0; }, 5));
    Tick();
    EXPECT_EQ (emergencyStops, 1);
    EXPECT_EQ (releases, 0);
}

// Such as a door that is opened a second time, beside another input.
TEST_F (InputsTest, NoInputTakesAStopBack)
{
    constexpr double untilAButtonReleases = 0.8; // s
    ASSERT_TRUE (Load ("G1 X200 F100\n"));
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (Until ([] { return WorkPosition().X > 0; }));
    const std::pair<CommandID, std::function<bool()>> stops[] = {{Command::pauseOrGoOn, [] { return engine().CanResume(); }},
                                                                 {Command::emergencyStop, [] { return machine().IsEStop(); }}};
    for (const auto& [id, holds] : stops)
    {
        Bind (1, id);
        // Takes the pin off and presses it again beside another input, 1 + 8. A command that
        // merely toggled would undo the stop here. A structured binding can't be captured by its
        // plain name in C++17, hence holds = holds.
        const auto push = [holds = holds]
        {
            for (const uint32_t inputs : {0, 1 + 8})
            {
                Set (inputs); // the controller soon reports its own
                Tick();
            }
            return holds();
        };
        ASSERT_TRUE (Until (push)) << id;
        Wait (untilAButtonReleases);
        // Inverted: the wait has to fail, which means that the stop held after each further push.
        EXPECT_FALSE (Until ([&] { return ! push(); }, 0.2)) << id;
    }
}
