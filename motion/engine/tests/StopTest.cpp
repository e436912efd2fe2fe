#include "motion/engine/tests/EngineFixture.h"
#include "motion/planner/MotionInterp.h"
#include "testsupport/TempFolder.h"

// A stop, a pause or an emergency stop that comes at any time holds: nothing moves that was asked for before it.

namespace
{
enum Press
{
    Stop,
    Pause,
    EStop
};

struct StopTest : testing::Test
{
    EngineWorld world;

    void SetUp() override
    {
        world.ConnectSimulator();
        world.Load ("G21 G90 G55 G1 X5 F6000\nM2\n");
    }

    void Do (Press press)
    {
        if (press == Stop)
            EXPECT_TRUE (world.engine.RequestStop());
        else if (press == Pause)
            EXPECT_TRUE (world.engine.RequestPause());
        else
            world.machine.CtrlEStop (true);
    }

    enum Kind
    {
        Program,
        Command,
        Jog
    };
    bool StartRun (Kind kind)
    {
        const double right[9] = {1.0};
        return kind == Program   ? world.Start()
               : kind == Command ? world.Run ("G21 G90 G1 X5 F6000\nM2")
                                 : world.engine.StartJogToTarget (right, 100.0, 5.0);
    }

    /** Nothing has moved: a run that had begun goes on after a pause, every other one is over and forgotten. */
    void ExpectStopped (Press press, bool atPause = false)
    {
        const auto isPaused = [&] { return world.engine.CanResume() && ! world.engine.IsReadyForCommand(); };
        const auto isOver = [&] { return atPause ? world.engine.IsReadyForCommand() : world.engine.IsRunIdle(); };
        if (press == Pause)
        {
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return isPaused() || isOver(); }));
            EXPECT_EQ (world.X(), 0.0);
            if (isPaused())
            {
                EXPECT_TRUE (world.engine.RequestResume());
                ASSERT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.X() - 5.0) < 0.011; }));
            }
            if (atPause)
            {
                ASSERT_TRUE (EngineWorld::WaitFor (isOver));
                ASSERT_TRUE (world.engine.RequestStop());
            }
        }
        else
        {
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsRunIdle(); }));
            EXPECT_EQ (world.X(), 0.0);
            EXPECT_NEAR (world.ProgramX(), 0.0, 1e-9);
        }
        world.machine.CtrlEStop (false);
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsIdle() && world.engine.GetAbortState() == 0; }));
        world.onBegin = {};
        ASSERT_TRUE (world.Run ("G21 G90 G0 X0\nM2"));
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_EQ (world.X(), 0.0);
        EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
    }
};
} // namespace

TEST_F (StopTest, HoldsWhileARunBegins)
{
    for (const Press press : {Stop, Pause, EStop})
        for (const Kind kind : {Program, Command})
        {
            SCOPED_TRACE (std::to_string (press) + " " + std::to_string (kind));
            world.onBegin = [&]
            {
                Do (press);
                return 0.0;
            };
            ASSERT_TRUE (StartRun (kind));
            ExpectStopped (press);
        }
}

TEST_F (StopTest, HoldsRightAfterTheStart)
{
    for (const Press press : {Stop, Pause, EStop})
        for (const Kind kind : {Program, Command, Jog})
            for (int i = 0; i < 5; ++i)
            {
                SCOPED_TRACE (std::to_string (press) + " " + std::to_string (kind));
                ASSERT_TRUE (StartRun (kind));
                Do (press);
                ExpectStopped (press);
                if (HasFatalFailure())
                    return;
            }
}

// The program of an M code is looked for on the disk, and the machine goes on meanwhile.
TEST_F (StopTest, HoldsWhileALineWaitsForTheDisk)
{
    const TempFolder folder;
    world.program.subsPaths.AddLines (L"./");
    world.program.subsPaths.baseFolder = std::wstring (folder.path().begin(), folder.path().end());
    for (int i = 0; i < 100; ++i)
    {
        world.Load ("G21 G90\nM3 S1000\nM4 S1000\nM5\nG4 P0.1\nG1 X5 F600\nM2\n");
        ASSERT_TRUE (world.Start());
        std::this_thread::sleep_for (std::chrono::microseconds (100 * i));
        world.engine.RequestStop();
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_EQ (world.X(), 0.0);
    }
}

TEST_F (StopTest, HoldsForWhatWasAskedForBeforeIt)
{
    // A jog whose expressions still wait for the operator.
    world.onBegin = [&]
    {
        Permission::Stop();
        return 0.0;
    };
    EXPECT_FALSE (StartRun (Jog));
    world.onBegin = {};

    // A command that is still being written, and one that an older request starts.
    auto* interp = world.engine.BeginCommand ({});
    interp->GetProgram()->LoadLines (Kestrovan::WStringList (L"G0 X5"), L"");
    Permission older;
    Permission::Stop();
    EXPECT_FALSE (world.engine.StartRun (interp, false, nullptr));
    EXPECT_TRUE (world.engine.EndCommand (interp));
    {
        const Permission::Scope scope (older);
        EXPECT_FALSE (StartRun (Program));
        EXPECT_FALSE (StartRun (Command));
        EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 1; })) << "who gives a command hears of its end";
    }
    EXPECT_EQ (world.dialogs.GetTexts().size(), 0) << "no fault to tell of";
    ASSERT_TRUE (StartRun (Program));
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 5.0, 0.011);
}

TEST_F (StopTest, HoldsForACommandAtAPause)
{
    for (const Press press : {Stop, Pause, EStop})
        for (const bool begins : {true, false})
            for (const Kind kind : {Command, Jog})
            {
                SCOPED_TRACE (std::to_string (press) + " " + std::to_string (kind) + " " + std::to_string (begins));
                if (begins && kind == Jog)
                    continue;
                world.onBegin = {};
                world.Load ("G21 G90\nM0\nG1 X9 F6000\nM2\n");
                ASSERT_TRUE (world.Start());
                ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsReadyForCommand(); }));
                if (begins)
                    world.onBegin = [&]
                    {
                        Do (press);
                        return 0.0;
                    };
                ASSERT_TRUE (StartRun (kind));
                if (! begins)
                    Do (press);
                ExpectStopped (press, true);
                if (HasFatalFailure())
                    return;
            }
}

TEST_F (StopTest, ARefusedCommandLeavesTheProgramAtItsPause)
{
    world.Load ("G21 G90 G55\nM0\nG1 X3 F6000\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsReadyForCommand(); }));
    for (const bool empty : {false, true})
    {
        const int done = world.done;
        world.onBegin = [] { return std::numeric_limits<double>::quiet_NaN(); };
        ASSERT_TRUE (world.Run (empty ? "" : "G0 X9"));
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done > done && world.engine.IsReadyForCommand(); }));
        EXPECT_FALSE (world.engine.IsRunIdle());
    }
    world.onBegin = {};
    const int told = world.dialogs.GetTexts().size();
    ASSERT_TRUE (world.Run ("G0 X9 P")); // a slip
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 3 && world.engine.IsReadyForCommand(); }));
    EXPECT_EQ (world.dialogs.GetTexts().size(), told + 1);
    ASSERT_TRUE (world.Run ("G90 G56"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 4 && world.engine.IsReadyForCommand(); }));
    EXPECT_EQ (world.program.state.coordSys, 3);
    ASSERT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 3.0, 0.011);
}

TEST_F (StopTest, EachClientStartsItsOwnCommand)
{
    auto* first = world.engine.BeginCommand ({});
    auto* second = world.engine.BeginCommand ({});
    first->GetProgram()->LoadLines (Kestrovan::WStringList (L"G21 G90 G0 X1"), L"");
    second->GetProgram()->LoadLines (Kestrovan::WStringList (L"G21 G90 G0 X2"), L"");
    ASSERT_TRUE (world.engine.StartRun (first, false, nullptr));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsRunIdle(); }));
    EXPECT_NEAR (world.X(), 1.0, 0.011);
    EXPECT_TRUE (world.engine.EndCommand (second));
}

/** Where ramps are long, things happen on them. */
struct LongRampTest : StopTest
{
    SimMachine* machine = nullptr;

    void SetUp() override
    {
        world.settings.motionMaxDeceleration = 50.0;
        auto controller = std::make_unique<SimMachine> (world.machine);
        machine = controller.get();
        machine->SetSurface (-3.0);
        world.Connect (std::move (controller));
    }
    bool WaitForPause()
    {
        return EngineWorld::WaitFor ([&] { return world.engine.CanResume(); });
    }
};

TEST_F (LongRampTest, AContactOnTheRampEndsTheMoveAndNotTheStop)
{
    for (const Press press : {Stop, Pause})
    {
        SCOPED_TRACE (press);
        ASSERT_TRUE (world.Run ("G21 G90 G0 X0 Z0"));
        ASSERT_TRUE (world.WaitForEnd());
        world.Load ("G21 G90\nG38.2 Z-10 F1200\nG91 G0 Z1\nG90 G0 X5\nM2\n");
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.Z() < -2.0; }));
        Do (press);
        if (press == Pause)
        {
            ASSERT_TRUE (WaitForPause());
            EXPECT_NEAR (world.Z(), -3.0, 0.1);
            EXPECT_EQ (world.X(), 0.0);
            EXPECT_TRUE (world.engine.RequestResume());
        }
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_NEAR (world.Z(), press == Pause ? -2.0 : -3.0, 0.1);
        EXPECT_NEAR (world.X(), press == Pause ? 5.0 : 0.0, 0.011);
        EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
    }
}

TEST_F (LongRampTest, AHaltAsksForAResumeOfItsOwn)
{
    world.Load ("G21 G90 M3 S1000\nG1 X10 F1200\nM0\nG1 X12\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 7.0; }));
    Do (Pause);
    EXPECT_FALSE (world.engine.RequestResume()) << "the axes still brake";
    ASSERT_TRUE (WaitForPause());
    EXPECT_NEAR (world.X(), 10.0, 0.011) << "the ramp ends at the halt";

    // A touch lets nothing go on, and the spindle turns again before anything moves.
    world.machine.CtrlProbeTrigger();
    world.machine.CtrlSpindle (-1, -1, 0, true, 0.0f);
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    EXPECT_TRUE (world.engine.CanResume());
    EXPECT_EQ (world.machine.GetSpindleDir(), 0);
    ASSERT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 10.02; }));
    EXPECT_EQ (world.machine.GetSpindleDir(), 1);
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 12.0, 0.011);
    EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
}

TEST_F (LongRampTest, AProgramGoesOnWithItsSpindleUpToSpeed)
{
    world.settings.eventStartFromSpindle = 0; // means a start in the middle only
    world.settings.spindleDelayStart = 0.3;
    std::atomic<double> offTime{0.0};
    std::atomic<int> early{0};
    machine->AddObstacle (
        [&, last = POSITION (0, 0, 0)] (const POSITION& tip) mutable
        {
            const double now = Clock::Seconds();
            const bool turns = world.machine.GetSpindleDir() == 1 && now - offTime > world.settings.spindleDelayStart;
            early += offTime > 0.0 && ! turns && ! tip.IsEqualTol (last, 1e-6);
            last = tip;
            return false;
        });
    for (const std::string halt : {"", "M0\n", "(msg,Clamped?)\n"})
    {
        SCOPED_TRACE (halt);
        ASSERT_TRUE (world.Run ("G21 G90 G0 X0"));
        ASSERT_TRUE (world.WaitForEnd());
        world.Load ("G21 G90 M3 S3000\nG1 X2 F600\n" + halt + "G1 X4\nM2\n");
        const bool isQuestion = halt[0] == '(';
        world.dialogs.keepOpen = isQuestion;
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 1.0; }));
        if (halt.empty())
            Do (Pause);
        ASSERT_TRUE (isQuestion ? EngineWorld::WaitFor ([&] { return world.X() == 2.0 && world.engine.IsBusy(); })
                                : WaitForPause());
        if (halt == "M0\n")
        {
            ASSERT_TRUE (world.Run ("M3 S2000")); // for an edge finder
            ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.machine.GetSpindleSpeed() == 2000.0 && WaitForPause(); }));
        }
        auto off = std::make_unique<MotionCmd::Data> (MotionCmd::Spindle);
        off->spindle.immediate = 1;
        ASSERT_TRUE (world.engine.AddCommand (std::move (off)));
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.machine.GetSpindleDir() == 0; }));
        offTime = Clock::Seconds();
        if (isQuestion)
        {
            world.dialogs.keepOpen = false;
            world.dialogs.Close (true);
        }
        else
            ASSERT_TRUE (world.engine.RequestResume());
        ASSERT_TRUE (world.WaitForEnd());
        EXPECT_EQ (early, 0);
        EXPECT_EQ (world.X(), 4.0);
        EXPECT_EQ (world.machine.GetSpindleSpeed(), 3000.0);
        offTime = 0.0;
    }
}

TEST_F (LongRampTest, APauseTakesBackAResumeThatStillWaitsForTheRamp)
{
    world.Load ("G21 G90\nG1 X200 F1200\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 2.0; }));
    Do (Pause);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.RequestResume(); }));
    world.engine.RequestPause();
    ASSERT_TRUE (WaitForPause());
    const double rest = world.X();
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    EXPECT_EQ (world.engine.GetAbortState(), RunStateCls::Paused);
    EXPECT_EQ (world.X(), rest);
    EXPECT_TRUE (world.engine.RequestResume());
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > rest; }));
}

// A test fire in a halt, then the program burns on by itself and is stopped.
TEST_F (LongRampTest, ALaserThatWasTriedInAHaltIsOffAtTheNextStart)
{
    world.Load ("G21 G90 G0 X1\nM0\nM3 S500\nG1 X90 F1200\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (WaitForPause());
    for (const char* line : {"M3 S100", "M5"})
    {
        const int before = world.done;
        ASSERT_TRUE (world.Run (line));
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done > before && world.engine.CanResume(); }));
    }
    ASSERT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 5.0; }));
    Do (Stop);
    ASSERT_TRUE (world.WaitForEnd());
    ASSERT_EQ (world.machine.GetSpindleDir(), 1);
    const double rest = world.X();
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() < rest - 0.1; }));
    EXPECT_EQ (world.machine.GetSpindleDir(), 0);
}

TEST_F (StopTest, EndsADwell)
{
    ASSERT_TRUE (world.Run ("G21 G90 G1 X2 F6000\nG4 P600\nG1 X9\nM2"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return std::abs (world.X() - 2.0) < 0.011; }));
    Do (Stop);
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 2.0, 0.011);
}

TEST_F (StopTest, LeavesNothingToRunWhenItComesAtTheEnd)
{
    for (const Press press : {Stop, Pause, EStop})
        for (const bool isIdle : {false, true}) // else its last moves are in the controller
            for (int i = 0; i < 5; ++i)
            {
                SCOPED_TRACE (std::to_string (press) + " " + std::to_string (isIdle));
                ASSERT_TRUE (world.Start());
                const double end = Clock::Seconds() + 20.0;
                const auto isEnding = [&] { return ! isIdle && world.engine.GetPlannerState() == MotionInterp::StateFinished; };
                while (! isEnding() && ! world.engine.IsRunIdle() && Clock::Seconds() < end)
                    std::this_thread::yield();
                Do (press);
                ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsRunIdle(); }));
                world.machine.CtrlEStop (false);
                ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsIdle() && world.engine.GetAbortState() == 0; }));
                EXPECT_NEAR (world.ProgramX(), world.X(), 1e-9);
                ASSERT_TRUE (world.Run ("G21 G90 G0 X0\nM2"));
                ASSERT_TRUE (world.WaitForEnd());
                EXPECT_EQ (world.X(), 0.0);
            }
}

/** A laser is stopped, and the owner's script for that begins. */
struct StopScriptRealTimeTest : StopTest
{
    const TempFolder profile;

    void StopLaser (const std::string& script)
    {
        juce::File (profile.path()).getChildFile ("Scripts").createDirectory();
        profile.write ("Scripts/OnStop.gcode", script);
        world.profile = juce::File (profile.path());
        world.Load ("G21 G91 M3 S500\nG1 X500 F6000\nM2\n");
        const double begin = world.X();
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > begin + 1.0; }));
        const int before = world.done;
        Do (Stop);
        while (world.done == before || world.engine.HasEndEvent()) // the script begins within a millisecond
            std::this_thread::yield();
    }
};

TEST_F (StopScriptRealTimeTest, AnotherStopLetsItSwitchOffTheLaserButNotMove)
{
    for (int i = 0; i < 20; ++i)
    {
        SCOPED_TRACE (i);
        StopLaser ("M5\nG4 P0.1\nG90 G0 Z5\nM2\n");
        std::this_thread::sleep_for (std::chrono::microseconds (200 * i));
        Do (Stop);
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.stops == i + 1 && world.engine.IsIdle(); }));
        EXPECT_EQ (world.machine.GetSpindleDir(), 0);
        EXPECT_EQ (world.Z(), 0.0);
    }
    EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
}

TEST_F (StopScriptRealTimeTest, EndsByAnEmergencyStopAndByAStopOnceItMovesOrAfterASecond)
{
    const std::string waits = "M5\nG4 P60\nM2\n";
    const auto isOff = [&] { return world.machine.GetSpindleDir() == 0; };
    StopLaser ("M5\nG90 G0 Z500\nM2\n");
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.Z() > 0.1; }));
    Do (Stop);
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_LT (world.Z(), 100.0);

    StopLaser (waits);
    ASSERT_TRUE (EngineWorld::WaitFor (isOff));
    std::this_thread::sleep_for (std::chrono::milliseconds (1100));
    Do (Stop);
    EXPECT_TRUE (world.WaitForEnd());

    StopLaser (waits);
    ASSERT_TRUE (EngineWorld::WaitFor (isOff));
    Do (EStop);
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.IsRunIdle(); }));
}

/** What its driver does for a pendant's wheel. */
class TurningWheel
{
public:
    explicit TurningWheel (MachineStateCls& m) : machine (m) {}
    ~TurningWheel()
    {
        ending = true;
        driver.join();
    }
    void SetVelocity (double countsPerSecond) { velocity = countsPerSecond; }

private:
    void Drive()
    {
        MachineStateCls::PendantState state;
        state.mode = 1;
        state.axisNum = 0;
        for (; ! ending; std::this_thread::sleep_for (std::chrono::milliseconds (10)))
        {
            state.velocity = velocity;
            machine.SetPendantState (state);
        }
    }

    MachineStateCls& machine;
    std::atomic<double> velocity{0.0};
    std::atomic<bool> ending{false};
    std::thread driver{[this] { Drive(); }};
};

TEST_F (StopTest, AJogNeedsAFreshPress)
{
    auto& settings = world.settings;
    settings.ioMPGAxisDir[0] = 1;
    settings.ioMPGModeSpeed[0] = 20.0;
    settings.ioMPGModeStep[0] = 0;
    TurningWheel wheel (world.machine);
    wheel.SetVelocity (100.0);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > 0.5; }));
    Do (Stop);
    ASSERT_TRUE (world.WaitForEnd());
    const double rest = world.X();
    std::this_thread::sleep_for (std::chrono::milliseconds (700));
    EXPECT_EQ (world.X(), rest);

    wheel.SetVelocity (0.0);
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    wheel.SetVelocity (100.0);
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.X() > rest + 0.5; }));
    wheel.SetVelocity (0.0);
    EXPECT_TRUE (world.WaitForEnd());

    // The same for one that begins during an emergency stop
    Do (EStop);
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.GetAbortState() == RunStateCls::EStopped; }));
    const double stopped = world.X();
    wheel.SetVelocity (100.0);
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    world.machine.CtrlEStop (false);
    std::this_thread::sleep_for (std::chrono::milliseconds (700));
    EXPECT_EQ (world.engine.GetAbortState(), RunStateCls::AbortNone);
    EXPECT_EQ (world.X(), stopped);
}

// However long the last one has lasted
TEST_F (StopTest, ASingleJogBeginsASecondAfterAStop)
{
    constexpr double right[axisCount] = {1.0};
    for (int i = 0; i < 2; ++i)
    {
        world.jog.SetExternalJog (false, right);
        ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.jog.IsJogging(); }));
        Clock::Sleep (1000);
        Do (Stop);
        Clock::Sleep (1500);
        EXPECT_TRUE (world.engine.IsIdle());
    }
}

// Nothing is planned meanwhile.
TEST_F (StopTest, LinesThatAreSkippedCanBeStopped)
{
    world.program.loadOptions.loopLimit = 2;
    world.Load ("o1 while [1]\nG4 P0.1\no1 endwhile\nG1 X5 F6000\nM2\n");
    for (const auto press : {Stop, EStop})
    {
        ASSERT_TRUE (world.Start (3));
        std::this_thread::sleep_for (std::chrono::milliseconds (50));
        EXPECT_FALSE (world.engine.IsIdle());
        Do (press);
        ExpectStopped (press);
    }
}
