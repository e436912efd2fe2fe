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
        moves += ! refuses;
        return ! refuses;
    }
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
        world.settings.jogPotCenter = 167;
        world.settings.UpdateDerived();
        jog.Process(); // sees the inputs released
    }
    void TearDown() override { jog.SetEngine (&world.engine); }

    std::array<double, 9> GetVelocities()
    {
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

    status.jogInputs = 4;
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (GetVelocities()[1], 1.0);
    EXPECT_DOUBLE_EQ (jog.GetSpeed(), 10.0);

    status.jogInputs = 1 | 1 << 9;
    status.jogPot = 167;
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (GetVelocities()[0], -1.0);
    EXPECT_EQ (GetVelocities()[1], -1.0);
    EXPECT_NEAR (jog.GetSpeed(), 5.0, 0.01);

    status.jogInputs = 1 | 1 << 10;
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (starter.steps, 1);
    EXPECT_EQ (starter.direction[1], 1.0);
    EXPECT_EQ (starter.step, 0.5);
}

// Nothing may be wired to it, and its reading inverted.
TEST_F (JogDeviceTest, AnInputThatIsPressedFromTheStartMovesNothing)
{
    jog.AddBinding (1002, 0x1000 + 1);
    status.connectTime = 5; // another connection
    status.jogInputs = 1;
    EXPECT_FALSE (jog.Process());
    status.jogInputs = 0;
    EXPECT_FALSE (jog.Process());
    status.jogInputs = 1;
    EXPECT_TRUE (jog.Process());
}

TEST_F (JogDeviceTest, AHeldStepRepeatsWhenTheLastOneIsDone)
{
    jog.AddBinding (1028, 0x1000 + 1);
    status.jogInputs = 1;
    EXPECT_TRUE (jog.Process());
    clock.Advance (1000.0);
    status.bufferEmpty = false;
    EXPECT_FALSE (jog.Process());
    status.bufferEmpty = true;
    EXPECT_TRUE (jog.Process());
    clock.Advance (200.0);
    EXPECT_FALSE (jog.Process());
    clock.Advance (200.0);
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (starter.steps, 3);
}

TEST_F (JogDeviceTest, AStepKeyThatReportsAllTheTimeIsPressedOnce)
{
    const double right[axisCount] = {1.0}, none[axisCount] = {};
    const auto report = [&] (const double* axes, int milliseconds)
    {
        const JogSender sender ("pad", JogSender::TellsChanges);
        for (int i = 0; i < milliseconds; i += 8)
        {
            jog.SetExpressionJog (true, axes, 5.0, 0.1);
            for (int each = 0; each < 4; ++each, clock.Advance (2))
                jog.Process();
        }
        return std::exchange (starter.steps, 0);
    };
    report (none, 50);
    EXPECT_EQ (report (right, 200), 1);
    EXPECT_EQ (report (none, 50), 0);
    EXPECT_EQ (report (right, 800), 3);
}

TEST_F (JogDeviceTest, AStepWhoseSelectorIsLetGoFirstBecomesNoRun)
{
    jog.AddBinding (1002, 0x1000 + 1);
    jog.AddBinding (1028, 0x2000 + 1);
    const auto hold = [&] (uint32_t inputs)
    {
        clock.Advance (400);
        status.jogInputs = inputs;
        return jog.Process();
    };
    EXPECT_TRUE (hold (1 | 1 << 10));
    EXPECT_FALSE (hold (1));
    EXPECT_FALSE (hold (1));
    EXPECT_FALSE (hold (0));
    EXPECT_TRUE (hold (1));
}

TEST_F (JogDeviceTest, ASilentSourceStopsTheAxes)
{
    const double right[9] = {1.0};
    jog.AddBinding (1002, 0x1000 + 1);
    status.jogInputs = 1;
    EXPECT_TRUE (jog.Process());
    jog.CheckTimeout();
    EXPECT_TRUE (jog.IsJogging());
    status.jogInputs = 0;
    jog.CheckTimeout();
    EXPECT_FALSE (jog.IsJogging());

    // A released source that only Process sees.
    status.jogInputs = 1;
    jog.Process();
    status.jogInputs = 0;
    jog.Process();
    EXPECT_FALSE (jog.IsJogging());

    // Held keys and buttons have to show all the time that they are still held, and a step ends by itself.
    world.settings.jogTimeout = 1000;
    const auto lasts = [&] (double ms)
    {
        clock.Advance (ms);
        jog.CheckTimeout();
        return jog.IsJogging();
    };
    for (const int source : {JogDeviceCls::SourceKeys, JogDeviceCls::SourceButtons})
    {
        EXPECT_TRUE (jog.SetJog (right, false, source));
        for (int i = 0; i < 10; ++i)
        {
            EXPECT_TRUE (lasts (300.0));
            jog.Touch();
        }
        EXPECT_TRUE (lasts (300.0));
        EXPECT_FALSE (lasts (200.0));

        EXPECT_TRUE (jog.SetJog (right, false, source));
        for (int i = 0; i < 3; ++i)
        {
            EXPECT_TRUE (lasts (300.0));
            jog.Touch (false);
        }
        EXPECT_FALSE (lasts (200.0));

        EXPECT_TRUE (jog.SetJog (right, true, source));
        EXPECT_TRUE (lasts (900.0));
        jog.Reset (true);
    }

    EXPECT_TRUE (jog.SetJog (right, false, JogDeviceCls::SourceKeys));
    world.engine.SetPendingEvent (RunStateCls::EventOther); // a release counts also then
    jog.Reset (true);
    EXPECT_FALSE (jog.IsJogging());
}

TEST_F (JogDeviceTest, HandwheelSelectorsThatSelectNothingMoveNothing)
{
    auto& settings = world.settings;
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
    for (const auto& [mode, axis, moves] : {Selector{1, 0, true}, {6, 0, false}, {0, 0, false}, {1, -1, false}, {1, 9, false}})
    {
        turn (mode, axis, 1.0);
        EXPECT_EQ (jog.Process(), moves) << mode << " " << axis;
    }
    turn (1, 0, 1.0);
    jog.Process();
    EXPECT_DOUBLE_EQ (GetVelocities()[0], -0.025);
    clock.Advance (260); // nobody says that it still turns
    jog.CheckTimeout();
    EXPECT_FALSE (jog.IsJogging());

    // The controller's own handwheel: control inputs 1 and 2 choose the range, 10 the second set of ranges.
    turn (1, 0, 0.0);
    settings.ioMPGEnabled = 1;
    status.ctrlMpgVelocity = 50.0;
    status.ctrl = 1u << 3 | 1u << 1;
    EXPECT_TRUE (jog.Process());
    EXPECT_DOUBLE_EQ (GetVelocities()[0], -0.5);

    // Stopped behind a gap of the link, when nobody knows yet that it is still turned.
    jog.Reset (true);
    Permission::Stop();
    const struct
    {
        double speed;
        bool inDoubt, moves;
    } turns[] = {{0.0, true, false}, {50.0, true, false}, {50.0, false, false}, {0.0, false, false}, {50.0, false, true}};
    for (const auto& turned : turns)
    {
        status.ctrlMpgVelocity = turned.speed;
        status.ctrlMpgInDoubt = turned.inDoubt;
        EXPECT_EQ (jog.Process(), turned.moves);
    }
    jog.Reset (true);
    status.ctrl = 1u << 3 | 1u << 1 | 1u << 2 | 1u << 10;
    EXPECT_FALSE (jog.Process());
}

TEST_F (JogDeviceTest, RequestsThatAreNoNumbersCountAsZero)
{
    const double nan = std::numeric_limits<double>::quiet_NaN();
    const double broken[9] = {nan, 0.4, -2.0, nan};
    jog.SetExpressionJog (true, broken, 5.0, 0.1);
    EXPECT_TRUE (jog.Process());
    EXPECT_EQ (starter.direction[0], 0.0);
    EXPECT_EQ (starter.direction[1], 0.0);
    EXPECT_EQ (starter.direction[2], -2.0);

    const double nothing[9] = {nan};
    jog.SetExternalJog (false, nothing);
    jog.Process();
    EXPECT_FALSE (jog.IsJogging());
}

TEST_F (JogDeviceTest, WhatOtherProgramsHaveAskedForBeginsAtOnceOrNotAtAll)
{
    const double right[9] = {1.0};
    jog.SetExternalJog (false, right);
    clock.Advance (900); // the engine has waited for the controller
    EXPECT_FALSE (jog.Process());
    EXPECT_FALSE (jog.Process());
    jog.SetExternalJog (false, right);
    EXPECT_FALSE (jog.Process()) << "who repeats it has to let go first";
}

TEST_F (JogDeviceTest, APauseEndsWhatOtherProgramsHaveAskedFor)
{
    const double right[9] = {1.0};
    for (const bool external : {false, true})
    {
        external ? jog.SetExternalJog (false, right) : jog.SetExpressionJog (false, right, 5.0, 0.0);
        ASSERT_TRUE (jog.Process());
        jog.CheckTimeout();
        EXPECT_TRUE (jog.IsJogging());
        Permission::Pause();
        jog.CheckTimeout();
        EXPECT_FALSE (jog.IsJogging());
        jog.Reset (true);
        clock.Advance (2000);
    }
}

// Each source asks while something else has the machine, and goes on asking behind it.
TEST_F (JogDeviceTest, NobodysJogWaits)
{
    const double right[9] = {1.0}, none[9] = {};
    auto& settings = world.settings;
    jog.AddBinding (1002, 0x1000 + 1);
    settings.ioMPGEnabled = 1;
    settings.ioMPGModeStep[0] = 0;
    settings.ioMPGModeSpeed[0] = 3.0;
    status.ctrl = 1u << 3 | 1u << 1;
    Permission key; // of a held one
    const auto ask = [&] (int source, bool on)
    {
        const Permission::Scope scope (key);
        switch (source)
        {
            case JogDeviceCls::SourceInputs: status.jogInputs = on; break;
            case JogDeviceCls::SourceHandwheel: status.ctrlMpgVelocity = on ? 50.0 : 0.0; break;
            case JogDeviceCls::SourcePendant:
            {
                MachineStateCls::PendantState state;
                state.mode = 1;
                state.axisNum = 0;
                state.velocity = on ? 50.0 : 0.0;
                world.machine.SetPendantState (state);
                break;
            }
            case JogDeviceCls::SourceExpression: jog.SetExpressionJog (false, on ? right : none, 5.0, 0.0); break;
            case JogDeviceCls::SourceExternal: jog.SetExternalJog (false, on ? right : none); break;
            default: on ? void (jog.SetJog (right, false, source)) : jog.Reset (true);
        }
    };
    const auto another = [&] (int source)
    { return source == JogDeviceCls::SourceExpression ? JogDeviceCls::SourceExternal : JogDeviceCls::SourceExpression; };

    for (int source = JogDeviceCls::SourceInputs; source <= JogDeviceCls::SourceKeys; ++source)
        for (const juce::String taken : {"program", "window", "refusal", "jog", "stop"})
        {
            if (source == JogDeviceCls::SourceKeys && taken == "window")
                continue; // a window takes the keys
            SCOPED_TRACE (juce::String (source) + " " + taken);
            clock.Advance (2000);
            key = Permission();
            starter.moves = 0;
            if (taken == "program" || taken == "stop")
                jog.Interrupt();
            if (taken == "jog")
            {
                ask (another (source), true);
                ASSERT_TRUE (jog.Process());
            }
            world.uiReady = taken != "window";
            starter.refuses = taken == "refusal";
            const auto turn = [&] { taken == "jog" && jog.IsJogging() ? jog.CheckTimeout() : void (jog.Process()); };
            ask (source, true);
            turn();
            if (taken == "stop")
                Permission::Stop();
            world.uiReady = true;
            starter.refuses = false;
            if (taken == "jog")
            {
                ask (another (source), false);
                jog.CheckTimeout();
            }
            starter.moves = 0;
            for (int i = 0; i < 20; ++i)
            {
                clock.Advance (100);
                ask (source, true);
                jog.Process();
            }
            EXPECT_EQ (starter.moves, 0);

            ask (source, false);
            jog.Process();
            clock.Advance (50);
            key = Permission();
            ask (source, true);
            jog.Process();
            EXPECT_GT (starter.moves, 0) << "let go and asked again";
            ask (source, false);
            jog.CheckTimeout();
            jog.Process();
        }
}

// An input that was held through a stop hides what others ask for: they look at a machine that doesn't move.
TEST_F (JogDeviceTest, NobodyWaitsForWhoMayNotBegin)
{
    const double right[9] = {1.0}, none[9] = {};
    jog.AddBinding (1002, 0x1000 + 1);
    status.jogInputs = 1;
    Permission::Stop();
    const auto ask = [&] (const double* direction)
    {
        clock.Advance (50);
        jog.SetExpressionJog (false, direction, 5.0, 0.0);
        return jog.Process();
    };
    EXPECT_FALSE (ask (right));
    status.jogInputs = 0;
    EXPECT_FALSE (ask (right));
    EXPECT_FALSE (ask (none));
    EXPECT_TRUE (ask (right));
}

TEST_F (JogDeviceTest, WhoIsRefusedHasNotLetGo)
{
    const double right[9] = {1.0};
    {
        auto givenUp = Permission::None();
        const Permission::Scope scope (givenUp);
        jog.SetExpressionJog (false, right, 5.0, 0.0);
    }
    EXPECT_FALSE (jog.Process());
    jog.SetExpressionJog (false, right, 5.0, 0.0);
    EXPECT_FALSE (jog.Process());

    // The same behind a standstill of the program.
    clock.Advance (2000);
    jog.SetExternalJog (false, right);
    EXPECT_TRUE (jog.Process());
    jog.EndRequests();
    jog.CheckTimeout();
    EXPECT_FALSE (jog.IsJogging());
    for (int i = 0; i < 30; ++i)
    {
        clock.Advance (50);
        jog.SetExternalJog (false, right);
        EXPECT_FALSE (jog.Process());
    }
}

TEST_F (JogDeviceTest, ARequestIsLetGoByASecondWithoutOne)
{
    const double right[9] = {1.0};
    const auto ask = [&]
    {
        jog.SetExpressionJog (false, right, 5.0, 0.0);
        return jog.Process();
    };
    EXPECT_TRUE (ask());
    for (int i = 0; i < 50; ++i) // a stick that tells changes only
    {
        clock.Advance (100);
        jog.CheckTimeout();
    }
    EXPECT_TRUE (jog.IsJogging());
    Permission::Stop();
    jog.Reset (true);
    jog.Beat();
    clock.Advance (300);
    EXPECT_FALSE (ask());
    clock.Advance (1500);
    EXPECT_FALSE (ask()) << "the whole process stood still";
    for (int i = 0; i < 15; ++i, jog.Beat())
        clock.Advance (100);
    EXPECT_TRUE (ask());
}

TEST_F (JogDeviceTest, NobodyLetsGoForSomebodyElse)
{
    constexpr double right[axisCount] = {1.0}, none[axisCount] = {};
    const auto ask = [&] (const char* client, const double* direction, bool isNew = false)
    {
        clock.Advance (50);
        const JogSender sender (client, JogSender::Asks, isNew);
        jog.SetExpressionJog (false, direction, 5.0, 0.0);
        if (jog.IsActive())
            jog.CheckTimeout();
        return jog.Process();
    };
    EXPECT_TRUE (ask ("a", right));
    Permission::Stop();
    jog.Interrupt();
    EXPECT_FALSE (ask ("a", right));
    ask ("b", none);
    EXPECT_FALSE (ask ("a", right));
    EXPECT_TRUE (ask ("b", right));
    ask ("c", none);
    EXPECT_FALSE (jog.IsJogging()) << "anybody ends it";
    ask ("a", none);
    EXPECT_TRUE (ask ("a", right));
    Permission::Stop();
    jog.Interrupt();
    constexpr double unknown[axisCount] = {std::numeric_limits<double>::quiet_NaN()};
    for (int i = 0; i < 30; ++i)
        ask ("a", unknown);
    EXPECT_FALSE (ask ("a", right));
    ask ("a", none);

    // A tool that starts a process for each request
    EXPECT_TRUE (ask ("1", right, true));
    Permission::Stop();
    jog.Interrupt();
    EXPECT_FALSE (ask ("2", right, true));
    ask ("b", none);
    EXPECT_FALSE (ask ("3", right, true));
    ask ("4", none, true);
    EXPECT_TRUE (ask ("5", right, true));
    Permission::Stop();
    jog.Interrupt();
    EXPECT_FALSE (ask ("6", right, true));
    clock.Advance (2000);
    EXPECT_TRUE (ask ("7", right, true)) << "he has let go by silence";
}

// Two levers, and the same statement for both axes with each of them. They report changes only.
TEST_F (JogDeviceTest, SticksMayTellEachOthersPlaces)
{
    double x = 0.0, z = 0.0;
    const auto hear = [&] (std::initializer_list<const char*> devices)
    {
        clock.Advance (50);
        for (const char* device : devices)
            jog.KeepExpressionJog (device);
        if (jog.IsActive())
            jog.CheckTimeout();
        if (! jog.IsJogging())
            jog.Process();
        const auto now = GetVelocities();
        return std::pair (now[0], now[2]);
    };
    const auto move = [&] (const char* device, double& lever, double place)
    {
        lever = place;
        const double places[axisCount] = {x, 0.0, z};
        const JogSender sender (device, JogSender::TellsChanges);
        jog.SetExpressionJog (false, places, 5.0, 0.0);
        return hear ({"a", "b"});
    };
    using Places = std::pair<double, double>;
    for (const bool firstGoesFirst : {false, true})
    {
        EXPECT_EQ (move ("a", x, 0.5), Places (0.5, 0.0));
        EXPECT_EQ (move ("b", z, 0.4), Places (0.5, 0.4));
        if (firstGoesFirst)
            EXPECT_EQ (move ("a", x, 0.0), Places (0.0, 0.4));
        else
            EXPECT_EQ (move ("b", z, 0.0), Places (0.5, 0.0));
        EXPECT_EQ (firstGoesFirst ? move ("b", z, 0.0) : move ("a", x, 0.0), Places());
    }

    // One that is gone, or can't be heard, may have been let go.
    for (const bool isGone : {false, true})
    {
        move ("a", x, 0.5);
        move ("b", z, 0.4);
        EXPECT_EQ (move ("b", z, 0.0), Places (0.5, 0.0));
        if (isGone)
            jog.EndExpressionJog ("a");
        for (int i = 0; i < 10; ++i)
            hear ({"b"});
        EXPECT_EQ (hear ({"b"}), Places());
        EXPECT_EQ (move ("b", x, 0.4), isGone ? Places (0.4, 0.0) : Places()) << "may be another one for the same axis";
        EXPECT_EQ (move ("b", x, 0.0), Places());
        EXPECT_EQ (move ("a", x, 0.6), Places()) << "held all the time";
        move ("a", x, 0.0);
    }

    // Held through a stop
    move ("a", x, 0.5);
    Permission::Stop();
    jog.Interrupt();
    hear ({"a", "b"});
    EXPECT_EQ (move ("b", z, 0.4), Places());
    move ("a", x, 0.0);
    move ("b", z, 0.0);
    move ("a", x, 0.0);
    EXPECT_EQ (move ("a", x, 0.5), Places (0.5, 0.0));
}

// Its report has waited while the program stood still.
TEST_F (JogDeviceTest, AStickThatIsHeardLateHasToBeLetGo)
{
    constexpr double right[axisCount] = {1.0}, none[axisCount] = {};
    const auto ask = [&] (const double* places, double waited)
    {
        clock.Advance (50);
        const double pushed = Clock::Seconds() - waited;
        auto permission = Permission::ForPress (pushed, pushed);
        const Permission::Scope scope (permission);
        const JogSender sender ("stick", JogSender::TellsChanges);
        jog.SetExpressionJog (false, places, 5.0, 0.0);
        return jog.Process();
    };
    clock.Advance (5000);
    EXPECT_FALSE (ask (right, 2.0));
    EXPECT_FALSE (ask (right, 0.0));
    EXPECT_FALSE (ask (none, 0.0));
    EXPECT_TRUE (ask (right, 0.0));
}

TEST_F (JogDeviceTest, AnAxisWhoseStickIsNotKnownHoldsUpNoOther)
{
    constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
    const auto jogs = [&] (double x, double z)
    {
        clock.Advance (50);
        const double places[axisCount] = {x, 0.0, z};
        const JogSender sender ("#Loop", JogSender::TellsPlace);
        jog.SetExpressionJog (false, places, 5.0, 0.0);
        if (jog.IsActive())
            jog.CheckTimeout();
        return jog.Process() || jog.IsJogging();
    };
    EXPECT_TRUE (jogs (0.0, 0.4));
    Permission::Stop();
    jog.Interrupt();
    EXPECT_FALSE (jogs (0.0, unknown));
    EXPECT_TRUE (jogs (0.5, unknown));
    EXPECT_FALSE (jogs (0.0, unknown));
    EXPECT_FALSE (jogs (0.0, 0.4)) << "held through the stop";
    EXPECT_FALSE (jogs (0.5, 0.4));
    EXPECT_FALSE (jogs (0.0, 0.0));
    EXPECT_TRUE (jogs (0.0, 0.4));
}

// Who asks from another process may let go while his first request still waits.
TEST_F (JogDeviceTest, AReleaseHoldsForWhatWasAskedBeforeIt)
{
    constexpr double right[9] = {1.0}, none[9] = {};
    const auto asked = std::make_shared<Permission> (Permission::For (10.0));
    clock.Advance (10.0);
    jog.SetExpressionJog (false, none, 5.0, 0.0);
    {
        const Permission::Scope scope (*asked);
        jog.SetExpressionJog (false, right, 5.0, 0.0);
    }
    EXPECT_FALSE (jog.Process());
    auto now = Permission::OfPart (asked); // a script asks now, however old it is
    const Permission::Scope scope (now);
    jog.SetExpressionJog (false, right, 5.0, 0.0);
    EXPECT_TRUE (jog.Process());
}

TEST_F (JogDeviceTest, ARequestWaitsForTheEndOfTheLastMotion)
{
    constexpr double right[axisCount] = {1.0};
    starter.ready = false;
    jog.SetExternalJog (false, right);
    EXPECT_FALSE (jog.Process());
    clock.Advance (100.0);
    starter.ready = true;
    EXPECT_TRUE (jog.Process());

    for (const int repetitions : {1, 10}) // he has given it up, or holds his stick still
    {
        jog.Reset (true);
        jog.SetExternalJog (false, std::array<double, axisCount>{}.data());
        jog.Process();
        starter.ready = false;
        for (int i = 0; i < repetitions; ++i, clock.Advance (1000.0 / repetitions))
            jog.SetExternalJog (false, right);
        starter.ready = true;
        EXPECT_FALSE (jog.Process()) << repetitions;
    }
}

TEST_F (JogDeviceTest, AStepIsNoSpeedForAJogThatStillBrakes)
{
    constexpr double right[axisCount] = {1.0}, none[axisCount] = {};
    jog.SetExpressionJog (false, right, 5.0, 0.0);
    ASSERT_TRUE (jog.Process());
    starter.ready = false;
    jog.SetExpressionJog (false, none, 5.0, 0.0);
    jog.CheckTimeout();
    jog.SetExpressionJog (true, right, 5.0, 1.0);
    jog.CheckTimeout();
    EXPECT_EQ (GetVelocities()[0], 0.0);
    EXPECT_FALSE (jog.SetJog (right, true, JogDeviceCls::SourceButtons));
    EXPECT_EQ (GetVelocities()[0], 0.0);
}
