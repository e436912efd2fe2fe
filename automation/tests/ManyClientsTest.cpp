#include "app/commands/tests/RunningApplication.h"
#include "automation/api/Operations.h"
#include "automation/pipe/PipeClient.h"
#include "core/Permission.h"

#include <random>

namespace
{
using Request = std::function<void()>;

Request code (const char* text)
{
    return [text] { API_StartCode (text); };
}
Request expression (const char* text)
{
    return [text] { API_Evaluate (text); };
}
Request viaPipe (const char* text)
{
    return [text] { PipeTransact (std::string (text) + "\n", true); };
}

// What hosts and scripts ask for.
const std::vector<Request> hostRequests{
    [] { API_Start(); },
    [] { API_Start(); },
    [] { API_Stop(); },
    [] { API_PauseToggle(); },
    [] { API_Pause (false); },
    [] { API_EStop (true); },
    [] { API_EStop (false); },
    [] { API_EStop (false); },
    [] { API_EStop (false); },
    [] { API_EStop (false); },
    [] { API_OpenCode ("G21 G90 G54\nG1 X20 F6000\nG2 X30 Y10 I5 J5\n(expr,sleep(0.02))\nG4 P0.05\nM0\nG1 X5 Y5\nM2\n"); },
    [] { API_Close(); },
    code ("G91 G1 X3 F3000"),
    code ("G55 G90 G0 Y7\nG4 P0.1\nG0 Y2"),
    code ("o1 while [1]\n#1=1\no1 endwhile"),
    code ("G38.3 Z-2 F600"),
    code ("M59 P1\nG0 X3"),
    code (""),
    expression ("sleep(0.05);startcode('G91 G1 X2 F3000')"),
    expression ("pause(1);sleep(0.02);pause(0)"),
    expression ("jog(0,1)"),
    expression ("jog(0,0,-1)"),
    expression ("jog(1,0,1)"),
    expression ("jog(0,0,0)"),
};

const std::vector<Request> pipeRequests{
    viaPipe ("start"),       viaPipe ("stop"),
    viaPipe ("pause"),       viaPipe ("estop_disable"),
    viaPipe ("isidle"),      viaPipe ("startcode G91 G0 Y-1"),
    viaPipe ("cmdexec 350"), viaPipe ("evaluate sleep(0.03);start()"),
};

const std::vector<Request> operatorRequests{
    [] { API_CmdExec (350); },
    [] { API_CmdExec (351); },
    [] { API_CmdExec (352); },
    [] { API_CmdExecStr (356, "G91 G1 Y1 F3000"); },
};

// Asks for one thing after the other, as long as it may.
class Client
{
public:
    Client (const std::vector<Request>& r, const std::atomic<bool>& m, std::mt19937::result_type seed)
        : requests (r), mayAsk (m), random (seed), thread ([this] { Run(); })
    {
    }
    ~Client()
    {
        leaving = true;
        thread.join();
    }

    std::atomic<bool> waits{false}; // for an answer

private:
    void Run()
    {
        for (; ! leaving; Clock::Sleep (random() % 50))
        {
            waits = true;
            Permission asked; // before the look whether it may: a stop after that look makes it void
            const Permission::Scope scope (asked);
            if (mayAsk)
                requests[random() % requests.size()]();
            waits = false;
        }
    }

    const std::vector<Request>& requests;
    const std::atomic<bool>& mayAsk;
    std::mt19937 random;
    std::atomic<bool> leaving{false};
    std::thread thread;
};
}

// Messages of all kinds are closed as soon as they come.
struct Impatient : private juce::Timer
{
    Impatient() { startTimer (30); }
    void timerCallback() override { juce::ModalComponentManager::getInstance()->cancelAllModalComponents(); }
};

class ManyClientsTest : public RunningApplication
{
protected:
    // Everyone asks for everything, then comes a last stop. Requests that are under way then must not move the machine any more.
    void Round()
    {
        mayAsk = pipeMayAsk = true;
        const double end = Clock::Seconds() + 0.1 + 0.001 * (random() % 1500);
        while (Clock::Seconds() < end)
        {
            operatorRequests[random() % operatorRequests.size()]();
            Wait (0.001 * (random() % 300));
        }
        pipeMayAsk = false;
        ASSERT_TRUE (Until ([this] { return ! pipe.waits; })) << "no answer over the pipe";
        Clock::Sleep (60); // the message thread is busy: requests wait for it as the stop comes
        mayAsk = false;
        if (random() % 3 == 0)
            API_EStop (true);
        else
            API_Stop();
        for (const double limit = Clock::Seconds() + 10; ! engine().IsRunIdle() && Clock::Seconds() < limit;)
            Clock::Sleep (1);
        ASSERT_TRUE (engine().IsRunIdle()) << "runs on";
        const auto rest = machine().GetMotorPosition();
        ASSERT_TRUE (Until ([this] { return ! first.waits && ! second.waits; })) << "no answer";
        Wait (0.3);
        EXPECT_TRUE (engine().IsRunIdle());
        EXPECT_TRUE (machine().GetMotorPosition() == rest) << "moves behind the last stop";
    }

    // The next run is like the first of the day.
    void ExpectFreshStart()
    {
        API_EStop (false);
        ASSERT_TRUE (Until (API_IsCodeExEnabled)) << engine().GetAbortState();
        const auto& state = Globals().program->state;
        for (int axis = 0; axis < 9; ++axis)
            EXPECT_NEAR (state.machinePosition.values[axis], machine().GetMotorPositionAxis (axis), 1e-6) << axis;
        ASSERT_TRUE (API_StartCode ("G21 G90 G53 G0 X1 Y2 Z0"));
        ASSERT_TRUE (UntilIdle());
        EXPECT_NEAR (machine().GetMotorPositionAxis (0), 1, 0.01);
        EXPECT_NEAR (machine().GetMotorPositionAxis (1), 2, 0.01);
    }

    std::mt19937 random{std::random_device{}()};
    std::atomic<bool> mayAsk{false}, pipeMayAsk{false};
    Client first{hostRequests, mayAsk, random()}, second{hostRequests, mayAsk, random()},
        pipe{pipeRequests, pipeMayAsk, random()};
};

// Half a minute, or as many as XELTO_MINUTES says.
TEST_F (ManyClientsTest, AlwaysGetAnAnswerAndNoMotionAfterTheLastStop)
{
    const char* wanted = std::getenv ("XELTO_MINUTES");
    const double minutes = wanted != nullptr ? std::atof (wanted) : 0.5;
    const Impatient operatorAtTheScreen;
    int rounds = 0;
    for (const double end = Clock::Seconds() + 60 * minutes; Clock::Seconds() < end && ! HasFailure(); ++rounds)
    {
        ASSERT_NO_FATAL_FAILURE (Round());
        ASSERT_NO_FATAL_FAILURE (ExpectFreshStart());
    }
    std::cout << rounds << " rounds\n";
}
