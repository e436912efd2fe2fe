#include "app/commands/tests/RunningApplication.h"

namespace
{
std::vector<std::string> received;

// Notes what switches the machine off.
class RecordingController : public ControllerCls
{
public:
    bool Open() override { return true; }
    void Close() override { received.push_back ("close"); }
    bool Poll (int) override { return false; }
    bool IsOpen() override { return true; }
    bool CmdSpindleCmd (int, int, int code, bool immediate, float) override { return Note ("spindle", code != 1, immediate); }
    bool CmdMist (int, int, bool on, bool immediate) override { return Note ("mist", on, immediate); }
    bool CmdFlood (int, int, bool on, bool immediate) override { return Note ("flood", on, immediate); }

private:
    static bool Note (const std::string& what, bool on, bool immediate)
    {
        received.push_back (what + (on ? " on" : " off") + (immediate ? "" : " later"));
        return true;
    }
};

class ShutdownTest : public RunningApplication
{
protected:
    void TearDown() override {} // part of the tests
};
}

TEST_F (ShutdownTest, ARunningProgramStops)
{
    ASSERT_TRUE (Load ("G21 G90\nM3 S1000\nG1 X150 F600\nM30\n"));
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (Until ([] { return WorkPosition().X > 1; }));

    const auto start = Clock::Seconds();
    Globals().Shutdown();
    EXPECT_LT (Clock::Seconds() - start, 5);
    // The simulator leaves its position in steps there: far from the end of the move.
    EXPECT_GT (Settings().simPosition[0], Settings().motorStepsPerUnit[0]);
    EXPECT_LT (Settings().simPosition[0], 100 * Settings().motorStepsPerUnit[0]);
}

TEST_F (ShutdownTest, SpindleAndCoolantAreSwitchedOffInAnyCase)
{
    ASSERT_TRUE (machine().InstallController (std::make_unique<RecordingController>()));
    received.clear();
    Globals().Shutdown();
    EXPECT_EQ (received, std::vector<std::string> ({"spindle off", "mist off", "flood off", "close"}));
}

// A host starts the application again in the same process.
TEST_F (ShutdownTest, TheNextStartAsksNothing)
{
    ASSERT_TRUE (Run (Command::startCode,
                      CommandArgsStruct::WithText ("(dlgname,Depth)\n(dlg,Z,x=10,dec=2,def=1,param=z)\n(dlgshow)\nG0 X1")));
    ASSERT_TRUE (Until ([] { return engine().IsBusy(); }));
    Globals().Shutdown();
    Globals().Init();
    EXPECT_TRUE (Until ([] { return commands().IsControllerReady() && Globals().IsUIReady(); }));
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("(msg,Look)")));
    ASSERT_TRUE (Until ([] { return engine().IsBusy(); }));
    Globals().Shutdown();
    Globals().Init();
    EXPECT_TRUE (Until ([] { return commands().IsControllerReady() && Globals().IsUIReady(); }));
    Globals().Shutdown();
}
