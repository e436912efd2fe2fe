/*
 * Jogs the axes from several kinds of source and checks when the jog device starts, keeps or
 * refuses a motion. A test tells what a source holds, Process decides and calls the recording
 * engine, Refresh carries a running jog on and End closes it. Time passes when a test advances the
 * manual clock, so limits of silence and rest can be approached in steps of 10 ms. A push has to
 * follow a state that was seen released, which is why the fixture runs Process once before a test
 * begins.
 */
#include "devices/drivers/tests/DriverFixture.h"
#include "motion/engine/tests/EngineFixture.h"

namespace
{
/** An engine that only notes what it should start. */
struct Starter : JogStarter
{
    bool IsReadyForCommand() override { return ready; }
    bool StartJogMove() override
    {
        // The negated flag adds 1 or 0, so a refused start leaves the count as it was and Moves
        // reports no motion.
        moves += ! refuses;
        return ! refuses;
    }
    // Pays no heed to refuses: a step is accepted in any case, and the latest request overwrites
    // the one before it.
    bool StartJogToTarget (const double* directions, double newSpeed, double newStep) override
    {
        ++steps;
        std::copy (directions, directions + 9, direction);
        speed = newSpeed;
        step = newStep;
        return true;
    }

    bool ready = true, refuses = false;
    int moves = 0, steps = 0;
    double direction[9] = {};
    double speed = 0.0, step = 0.0;
};

struct JogDeviceTest : testing::Test
{
    // Declared before the world, so that the world is built and later destroyed while manual time
    // still holds.
    ManualClock clock;
    EngineWorld world;
    JogDeviceCls& jog = world.jog;
    MachineStatusStruct& status = world.machine.GetStatus();
    Starter starter;

    void SetUp() override
    {
        jog.SetEngine (&starter);
        status.initialized = true;
        status.versionValid = true;
        status.bufferEmpty = true;
        world.settings.jogSpeedKbd = 10.0;
        world.settings.jogSpeed = 7.0;
        world.settings.jogStep = 0.5;
        // The test of the potentiometer leans on this centre: a reading of 167 halves the 10.0
        // above to 5.0, and 1023 brings it almost to zero.
        world.settings.jogPotCenter = 167;
        world.settings.UpdateDerived();
        jog.Process(); // sees the inputs released
    }
    // Members die in reverse order, the starter before the world, so the jog device must not be
    // left pointing at it.
    void TearDown() override { jog.SetEngine (&world.engine); }

    // Tells the state of one source a single time. A source with a limit of silence has to be told
    // again and again, which Moves does.
    void Hold (int source, bool isHeld, bool step = false)
    {
        // The elements left out become zero, so the request is for the first axis alone, or for
        // none.
        const double right[axisCount] = {isHeld ? 1.0 : 0.0};
        MachineStateCls::PendantState pendant;
        // Mode and axis stay chosen while the wheel rests: letting go is told by the velocity
        // alone.
        pendant.mode = 1;
        pendant.axisNum = 0;
        pendant.velocity = isHeld ? 50.0 : 0.0;
        switch (source)
        {
            // True becomes 1, the bit of input 1, so a test that uses this source has to bind
            // input 1 first.
            case JogDeviceCls::SourceInputs: status.jogInputs = isHeld; break;
            case JogDeviceCls::SourceHandwheel: status.ctrlMpgVelocity = isHeld ? 50.0 : 0.0; break;
            case JogDeviceCls::SourcePendant: world.machine.SetPendantState (pendant); break;
            case JogDeviceCls::SourceExpression: jog.SetExpressionJog (step, right, 5.0, 0.1); break;
            case JogDeviceCls::SourceExternal: jog.SetExternalJog (step, right); break;
            case ofText:
            {
                // The text is over at the end of this block, after its jog has been told.
                const JogText text (jog, "pad");
                jog.SetExpressionJog (step, right, 5.0, 0.1);
                break;
            }
            default: jog.SetJog (right, step, source);
        }
    }
    // Lies outside the sources 1 to 7, so that it can travel in the same int and have its own case
    // in Hold.
    static constexpr int ofText = 100;

    /** The engine looks at the jogs for so long, while the source goes on telling. True when the axes have moved. */
    bool Moves (int source, bool isHeld, double milliseconds = 50.0, bool step = false)
    {
        const int before = starter.moves + starter.steps;
        // The source is told every 10 ms: with the default of 50 that makes five passes, at 0, 10,
        // 20, 30 and 40.
        for (double end = Clock::Milliseconds() + milliseconds; Clock::Milliseconds() < end; clock.Advance (10.0))
        {
            Hold (source, isHeld, step);
            if (jog.IsActive())
                jog.Refresh();
            // The recording engine reports no end of a step, so the step is ended here at once,
            // and whether the next pass may begin another is up to the device. A running jog is
            // left alone, or it would have to start anew in each pass.
            if (! jog.IsJogging() || step)
            {
                jog.End();
                jog.Process();
            }
        }
        return starter.moves + starter.steps > before;
    }

    std::array<double, 9> GetVelocities()
    {
        // Zeroed first, so an axis that the device doesn't write reads as resting.
        std::array<double, 9> velocities{};
        bool blocked[9] = {};
        jog.GetVelocities (velocities.data(), blocked);
        return velocities;
    }
};
} // namespace

TEST_F (JogDeviceTest, InputsJogWhatTheirGroupSays)
{
    jog.AddBinding (1004, 0x1000 + 3); // Y+ on input 3 of the first group
    jog.AddBinding (1019, 0x4000 + 1); // X-Y- on input 1 of the third
    jog.AddBinding (1030, 0x2000 + 1); // a step in Y+ on input 1 of the second

    // Input n is bit n - 1: 4 is 1 << 2 and presses input 3. No selector is on, which leaves the
    // first group.
    status.jogInputs = 4;
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (GetVelocities()[1], 1.0);
    // The speed of the inputs comes from jogSpeedKbd, 10.0, and not from jogSpeed, 7.0.
    EXPECT_DOUBLE_EQ (jog.GetSpeed(), 10.0);

    // The key has to be seen open between two pushes, or the next one would count as held over.
    jog.End();
    status.jogInputs = 0;
    jog.Process();
    // Bit 9 brings in the third group, so input 1 now means X-Y-. Further down bit 10 does the
    // same for the second group, where input 1 is a step.
    status.jogInputs = 1 | 1 << 9;
    status.jogPot = 167;
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (GetVelocities()[0], -1.0);
    EXPECT_EQ (GetVelocities()[1], -1.0);
    EXPECT_NEAR (jog.GetSpeed(), 5.0, 0.01);
    status.jogPot = 1023;
    jog.Refresh();
    // The result is dropped: the speed is read after the velocities have been asked for once more.
    GetVelocities();
    EXPECT_LT (jog.GetSpeed(), 0.02);

    jog.End();
    status.jogInputs = 0;
    jog.Process();
    status.jogInputs = 1 | 1 << 10;
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (starter.steps, 1);
    EXPECT_EQ (starter.direction[1], 1.0);
    EXPECT_EQ (starter.step, 0.5);
}

// Nothing may be wired to it, and its reading inverted. A selector is a switch: it counts though it is on from the start.
TEST_F (JogDeviceTest, AKeyThatIsPressedFromTheStartMovesNothing)
{
    constexpr uint32_t key = 1, selector = 1u << 10;
    jog.AddBinding (1002, 0x2000 + 1);
    // The fixture has already shown the inputs released, but a new connect time makes that count
    // no longer: the key must be seen open again on this connection.
    status.connectTime = 5; // another connection
    status.jogInputs = key | selector;
    EXPECT_FALSE (jog.Process());
    // The key opens while the selector stays on, and that is enough for the next push to count.
    status.jogInputs = selector;
    EXPECT_FALSE (jog.Process());
    status.jogInputs = key | selector;
    EXPECT_TRUE (jog.Process());
}

// Runs scripts of timed events through a handle and asks after each event whether the axes may
// move. Silence and a spent push both take the permission away, and telling of the same push again
// doesn't bring it back: a release has to come first.
TEST (DeadMansHandle, MovesWhileItIsHeldAndNeedsANewPushAfterwards)
{
    enum Event
    {
        Held,
        Released,
        ElsewherePressed, // another window has the keyboard
        Spent
    };
    struct Step
    {
        double time;
        Event event;
        bool moves;
    };
    // With infinite silence a source may say nothing for a minute, as in the last row, and still
    // hold its jog.
    constexpr double always = std::numeric_limits<double>::infinity();
    // clang-format off
    const struct
    {
        const char* name;
        // Both are in the unit of the step times. Where the window hung, 0.5 lies between two
        // pushes told with a silence of 0.4, so the second no longer moves, nor does the one at
        // 0.6. In the first row the gap is 0.3 and the axes go on.
        double silence, rest;
        // The trembling stick needs a rest of 0.3 after Spent. Its push at 0.4 comes 0.18 after
        // the one at 0.22 and fails; the one at 0.75 comes 0.35 after that at 0.4 and moves,
        // though the release at 0.5 is just 0.25 back. Before Spent, the gap from 0.1 to 0.12
        // costs nothing.
        std::vector<Step> steps;
    } cases[] = {
        {"a key", 0.4, 0.0, {{0, Held, true}, {0.3, Held, true}, {0.4, Released, false}, {0.4, Held, true}}},
        {"held through a stop", 0.4, 0.0, {{0, Held, true}, {0.1, Spent, false}, {0.2, Held, false}, {0.3, Released, false},
                                           {0.4, Held, true}}},
        {"stopped before it is pressed", 0.4, 0.0, {{0, Spent, false}, {0.1, Held, true}}},
        {"the window hung", 0.4, 0.0, {{0, Held, true}, {0.5, Held, false}, {0.6, Held, false}, {0.7, Released, false},
                                       {0.7, Held, true}}},
        {"pressed for another program", 0.4, 0.0, {{0, ElsewherePressed, false}, {0.1, Held, false}, {0.2, Released, false},
                                                   {0.3, Held, true}}},
        {"a stick that trembles", 0.4, 0.3, {{0, Held, true}, {0.1, Released, false}, {0.12, Held, true}, {0.2, Released, false},
                                             {0.21, Spent, false}, {0.22, Held, false}, {0.3, Released, false}, {0.4, Held, false},
                                             {0.5, Released, false}, {0.75, Held, true}}},
        {"a program", always, 1.0, {{0, Held, true}, {60, Held, true}, {60, Spent, false}, {60, Released, false}, {60.5, Held, false},
                                    {60.5, Released, false}, {61.6, Held, true}}},
    };
    // clang-format on
    for (const auto& each : cases)
    {
        // A handle of its own for each row, so that no spent push reaches the next one.
        DeadMansHandle handle (each.silence, each.rest);
        for (const auto& [time, event, moves] : each.steps)
        {
            // Spending carries no time. A push elsewhere is told as held but not here: it moves
            // nothing, and it still has to be released before a push counts.
            if (event == Spent)
                handle.Spend();
            else
                handle.Tell (event != Released, event != ElsewherePressed, time);
            EXPECT_EQ (handle.MayMove (time), moves) << each.name << " " << time;
        }
    }
}

TEST_F (JogDeviceTest, AHeldStepRepeatsWhenTheLastOneIsDone)
{
    jog.AddBinding (1028, 0x1000 + 1);
    status.jogInputs = 1;
    EXPECT_TRUE (jog.Process());
    const auto passes = [&] (int milliseconds)
    {
        bool began = false;
        // Process stands to the left of ||, or short-circuiting would skip it once a step has
        // begun.
        for (int i = 0; i < milliseconds; i += 10, clock.Advance (10.0))
            began = jog.Process() || began;
        return began;
    };
    // The key stays down throughout. A busy engine holds the repetition back for a whole second;
    // once it is ready, a single pass is enough.
    starter.ready = false;
    EXPECT_FALSE (passes (1000));
    starter.ready = true;
    EXPECT_TRUE (passes (10));
    // The wait before the next repetition lies between 200 and 400 ms. The three steps are the
    // first, the one held back and this one.
    EXPECT_FALSE (passes (200));
    EXPECT_TRUE (passes (200));
    EXPECT_EQ (starter.steps, 3);
}

TEST_F (JogDeviceTest, APushMakesOneStep)
{
    for (const int repeated : {0, 1})
        for (const int source : {(int) JogDeviceCls::SourceKeys, (int) JogDeviceCls::SourceButtons, ofText})
        {
            SCOPED_TRACE (source);
            world.settings.jogContinuousStep = repeated;
            starter.steps = 0;
            for (int push = 0; push < 3; ++push)
            {
                // The push lasts 800 ms, room for several steps if the source may repeat them.
                EXPECT_TRUE (Moves (source, true, 800, true));
                EXPECT_FALSE (Moves (source, false, 20, true));
            }
            // Repetition is for keys alone: three pushes of three steps make 9, against one step
            // for each push otherwise.
            EXPECT_EQ (starter.steps, repeated != 0 && source == JogDeviceCls::SourceKeys ? 9 : 3);
        }
}

TEST_F (JogDeviceTest, AStepWhoseSelectorIsLetGoFirstBecomesNoRun)
{
    // The same input means a run without the selector and a step with it.
    jog.AddBinding (1002, 0x1000 + 1);
    jog.AddBinding (1028, 0x2000 + 1);
    const auto hold = [&] (uint32_t inputs)
    {
        jog.End();
        clock.Advance (100);
        status.jogInputs = inputs;
        return jog.Process();
    };
    EXPECT_TRUE (hold (1 | 1 << 10));
    // The selector is gone and the key still down, which by itself reads as a run. It belongs to
    // the old push, so nothing may start until the input has opened.
    EXPECT_FALSE (hold (1));
    EXPECT_FALSE (hold (1));
    EXPECT_FALSE (hold (0));
    EXPECT_TRUE (hold (1));
}

TEST_F (JogDeviceTest, ASilentSourceStopsTheAxes)
{
    // Lets time pass without a word from the source and tells whether the jog has outlived it.
    const auto lasts = [&] (double milliseconds)
    {
        for (double i = 0.0; i < milliseconds; i += 10.0)
        {
            clock.Advance (10.0);
            jog.Refresh();
        }
        return jog.IsJogging();
    };
    // The casts give the braced list one element type, which the loop needs to deduce it.
    for (const int source : {(int) JogDeviceCls::SourceKeys, (int) JogDeviceCls::SourceButtons, ofText})
    {
        SCOPED_TRACE (source);
        EXPECT_TRUE (Moves (source, true));
        EXPECT_TRUE (lasts (300.0));
        // A silence of 300 ms is borne, one of 500 is not.
        EXPECT_FALSE (lasts (200.0));
        EXPECT_FALSE (Moves (source, true)) << "it may have been released meanwhile";
        // Lets go of the source, so that no held push is left over when the next one is tried.
        Moves (source, false, 400);
    }
    EXPECT_TRUE (Moves (JogDeviceCls::SourceExternal, true));
    EXPECT_TRUE (lasts (5000.0)) << "another program takes its jog back";
    // Silence doesn't end this jog, so it is taken back by naming the thread that asked for it.
    jog.EndJogOf (std::this_thread::get_id());
    EXPECT_FALSE (lasts (10.0));
}

TEST_F (JogDeviceTest, HandwheelSelectorsThatSelectNothingMoveNothing)
{
    auto& settings = world.settings;
    // Turns the first axis round: positive velocities come out negative below.
    settings.ioMPGAxisDir[0] = -1;
    settings.ioMPGModeSpeed[0] = 3.0;
    settings.ioMPGModeStep[0] = 0;
    const auto turn = [&] (int mode, int axis, double velocity)
    {
        MachineStateCls::PendantState state;
        state.mode = (uint8_t) mode;
        state.axisNum = (int8_t) axis;
        state.velocity = velocity;
        world.machine.SetPendantState (state);
    };
    struct Selector
    {
        int mode, axis;
        bool moves;
    };
    // Modes 0 and 6 choose no range and axes -1 and 9 no axis, so the first row alone may move.
    // Its named type lets the compiler read the other rows as Selector too.
    for (const auto& [mode, axis, moves] : {Selector{1, 0, true}, {6, 0, false}, {0, 0, false}, {1, -1, false}, {1, 9, false}})
    {
        turn (mode, axis, 1.0);
        EXPECT_EQ (jog.Process(), moves) << mode << " " << axis;
    }
    turn (1, 0, 1.0);
    jog.Process();
    EXPECT_DOUBLE_EQ (GetVelocities()[0], -0.025);
    clock.Advance (260); // nobody says that it still turns
    jog.Refresh();
    EXPECT_FALSE (jog.IsJogging());

    // The controller's own handwheel: control inputs 1 and 2 choose the range, 10 the second set of ranges.
    turn (1, 0, 0.0);
    settings.ioMPGEnabled = 1;
    status.ctrlMpgVelocity = 50.0;
    status.ctrl = 1u << 3 | 1u << 1;
    EXPECT_TRUE (jog.Process());
    EXPECT_DOUBLE_EQ (GetVelocities()[0], -0.5);

    // Stopped after a gap of the link, when nobody knows yet that it is still turned.
    jog.End();
    Permission::Stop();
    const struct
    {
        double speed;
        // After the stop a resting reading in doubt doesn't count as letting go, so both readings
        // of 50.0 that follow are still the old turn. The certain 0.0 ends it, and the last row is
        // a new turn that moves.
        bool inDoubt, moves;
    } turns[] = {{0.0, true, false}, {50.0, true, false}, {50.0, false, false}, {0.0, false, false}, {50.0, false, true}};
    for (const auto& turned : turns)
    {
        status.ctrlMpgVelocity = turned.speed;
        status.ctrlMpgInDoubt = turned.inDoubt;
        EXPECT_EQ (jog.Process(), turned.moves);
    }
    jog.End();
    status.ctrl = 1u << 3 | 1u << 1 | 1u << 2 | 1u << 10;
    EXPECT_FALSE (jog.Process());
}

TEST_F (JogDeviceTest, RequestsThatAreNoNumbersCountAsZero)
{
    const double nan = std::numeric_limits<double>::quiet_NaN();
    // A step treats 0.4 as no direction and passes -2.0 on unchanged. The five values left out are
    // zero.
    const double broken[9] = {nan, 0.4, -2.0, nan};
    jog.SetExpressionJog (true, broken, 5.0, 0.1);
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (starter.direction[0], 0.0);
    EXPECT_EQ (starter.direction[1], 0.0);
    EXPECT_EQ (starter.direction[2], -2.0);

    jog.End();
    // With its one NaN counted as zero, no axis is left to move, so no jog may begin.
    const double nothing[9] = {nan};
    jog.SetExternalJog (false, nothing);
    jog.Process();
    EXPECT_FALSE (jog.IsJogging());
}

// Each source holds its jog while something else has the machine, and goes on holding it.
TEST_F (JogDeviceTest, WhateverHasTheMachineTheSourceHasToLetGo)
{
    auto& settings = world.settings;
    // Input 1 and the handwheel are set up so that the sources read from the status can jog at
    // all.
    jog.AddBinding (1002, 0x1000 + 1);
    settings.ioMPGEnabled = 1;
    settings.ioMPGModeStep[0] = 0;
    settings.ioMPGModeSpeed[0] = 3.0;
    status.ctrl = 1u << 3 | 1u << 1;
    for (const int source : {1, 2, 3, 4, 5, 6, 7, ofText})
        for (const juce::String taken : {"program", "window", "refusal", "another jog", "stop", "stop in a jog", "limit"})
        {
            SCOPED_TRACE (juce::String (source) + " " + taken);
            // The rival has to be a different source, so the keys are given the buttons.
            const int another = source == JogDeviceCls::SourceKeys ? JogDeviceCls::SourceButtons : JogDeviceCls::SourceKeys;
            if (taken == "program")
                jog.Interrupt();
            world.uiReady = taken != "window";
            starter.refuses = taken == "refusal";
            if (taken == "another jog")
                EXPECT_TRUE (Moves (another, true));
            // Here the source is already jogging when it loses the machine; in the other cases it
            // pushes in vain.
            if (taken == "stop in a jog" || taken == "limit")
                EXPECT_TRUE (Moves (source, true));
            // The jog is ended from outside while the source goes on holding.
            if (taken == "limit")
                jog.End();
            else if (taken == "program")
                Hold (source, true);
            else if (taken == "another jog")
            {
                // The source pushes into a running jog, which is then let go. The waiting push
                // must not take its place.
                Hold (source, true);
                Hold (another, true);
                jog.Refresh();
                Moves (another, false);
            }
            else
                Moves (source, true);
            if (taken.startsWith ("stop"))
                Permission::Stop();
            jog.EndInterruption();
            world.uiReady = true;
            starter.refuses = false;

            // Nothing is in the way any more, but the source still holds its old push: two seconds
            // of that must move nothing.
            EXPECT_FALSE (Moves (source, true, 2000));
            // How long the release lasts depends on the source: 350 ms for a text, 1050 for 4 and
            // 5, and 20 for the others, which need no rest.
            EXPECT_FALSE (Moves (source, false, source == ofText ? 350 : source == 4 || source == 5 ? 1050 : 20));
            EXPECT_TRUE (Moves (source, true));
            // The longest of these releases serves all sources, so the next case starts with
            // nothing held.
            Moves (source, false, 1050);
        }
}

// A program tells of a step once, and not that it lets go. So its next step works at once, but not after a stop.
TEST_F (JogDeviceTest, AStepOfAnotherProgramIsOverWhenItWasMade)
{
    constexpr double right[axisCount] = {1.0};
    // Asks for one step and closes it, without ever telling of a release.
    const auto step = [&]
    {
        clock.Advance (50);
        jog.SetExternalJog (true, right);
        const bool began = jog.Process();
        jog.End();
        return began;
    };
    EXPECT_TRUE (step());
    EXPECT_TRUE (step());
    jog.Interrupt(); // a typed line
    // An assignment, not a comparison: the engine takes no command while the line runs.
    EXPECT_FALSE (starter.ready = false);
    jog.SetExternalJog (true, right);
    starter.ready = true;
    jog.EndInterruption();
    EXPECT_FALSE (jog.Process()) << "asked for while the line ran";
    EXPECT_TRUE (step());
    Permission::Stop();
    EXPECT_FALSE (step());
    // Together with the 50 ms in step this makes 350 without a request, too short after a stop.
    // The 1100 below make it 1150, which is enough. Process runs in between so that the device
    // notices the quiet.
    clock.Advance (300);
    jog.Process();
    EXPECT_FALSE (step());
    clock.Advance (1100);
    jog.Process();
    EXPECT_TRUE (step());
}

TEST_F (JogDeviceTest, WhatWasAskedForWhileTheControllerWasSilentNeverBegins)
{
    constexpr double right[axisCount] = {1.0};
    jog.Process();
    // Process isn't run for 600 ms, and the request falls in the middle. Being 300 ms old, it must
    // not set the axes off when the engine looks again.
    clock.Advance (300); // the engine waits for the controller
    jog.SetExternalJog (false, right);
    clock.Advance (300);
    EXPECT_FALSE (jog.Process());
    {
        // Taken before the stop and put in force after it, like code that was begun earlier and
        // asks for its jog late.
        const Permission asked;
        Permission::Stop();
        const Permission::Scope scope (asked);
        // Long enough for the request refused above to be over, so that the old permission is what
        // holds this one back.
        clock.Advance (2000);
        jog.Process();
        jog.SetExternalJog (false, right);
        EXPECT_FALSE (jog.Process()) << "asked for before a stop";
    }
}

// A text may have a statement for each axis, and a device each for two axes of the same text.
TEST_F (JogDeviceTest, ATextAddsItsJogsUp)
{
    // Plays one evaluation of the text: two statements inside one JogText, for the first and the
    // third axis, then a look at the jog. The second statement adds to the first instead of
    // replacing it.
    const auto evaluate = [&] (double x, double z)
    {
        clock.Advance (20);
        {
            const JogText text (jog, "pad");
            const double axes[][axisCount] = {{x}, {0.0, 0.0, z}};
            for (const auto& each : axes)
                jog.SetExpressionJog (false, each, 5.0, 0.0);
        }
        // The cast drops the result of Process, as both branches of the operator have to be void.
        jog.IsActive() ? jog.Refresh() : void (jog.Process());
        return std::pair (GetVelocities()[0], GetVelocities()[2]);
    };
    using Places = std::pair<double, double>;
    EXPECT_EQ (evaluate (0.5, 0.0), Places (0.5, 0.0));
    EXPECT_EQ (evaluate (0.5, 0.4), Places (0.5, 0.4));
    // The first axis drops out while the third goes on: a change of axes within a text needs no
    // release in between.
    EXPECT_EQ (evaluate (0.0, 0.4), Places (0.0, 0.4));
    clock.Advance (20);
    {
        const JogText text (jog, "pad"); // its condition is no longer true
    }
    // The empty text has told of no jog, and that counts as letting go.
    jog.Refresh();
    EXPECT_FALSE (jog.IsJogging());
}
