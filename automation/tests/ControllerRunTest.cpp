#include "automation/api/Api.h"
#include "automation/pipe/PipeClient.h"
#include "automation/pipe/TextPipe.h"
#include "devices/discovery/ControllerList.h"
#include "testsupport/FakeNetwork.h"
#include "testsupport/StartedProgram.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{
constexpr int stepsPerUnit = 100;

/** The program on a controller in software, over the network. It pauses where a busy computer lets the controller run empty. */
struct ControllerRunRealTime : testing::Test
{
    ControllerRunRealTime() { setenv ("TMPDIR", program.folder.path().c_str(), 1); }
    ~ControllerRunRealTime() override
    {
        if (endsByItself)
            return;
        EXPECT_TRUE (Until ("iscmdenabled 261"));
        PipeTransact ("exit\n", false);
        EXPECT_EQ (program.End (0), 0) << program.Output();
        unsetenv ("TMPDIR");
    }

    juce::String Settings() const
    {
        const auto key = [] (const juce::String& name, int value)
        { return "<" + name + ">" + juce::String (value) + "</" + name + ">"; };
        return key ("connectionPrimaryDevice", CombinedDeviceCode (ConnectionType::Net, DeviceModel::Cirra)) +
               key ("connectionPrimarySerial", 1234) + key ("connectionPrimaryIP", (int) FakeNetwork::address) +
               key ("connectionPrimaryPort", network.GetPort()) + key ("eStopEnabled", 1) + key ("probePin0", 1);
    }

    static std::string Ask (const std::string& request) { return PipeTransact (request + "\n", true); }
    static bool Until (const std::string& request, const std::string& reply = "1", int seconds = 60)
    {
        return waitUntil ([&] { return Ask (request) == reply; }, seconds);
    }
    static void Do (const std::string& code)
    {
        ASSERT_TRUE (Until ("iscodeexenabled"));
        ASSERT_EQ (Ask ("startcode " + code), "1") << code;
        ASSERT_TRUE (Until ("iscodeexenabled")) << code;
    }
    /** The device and the program agree on where the machine is. */
    void ExpectAt (double x, double y, double z)
    {
        const double wanted[] = {x, y, z};
        const auto position = device.GetPosition();
        for (size_t i = 0; i < 3; ++i)
        {
            EXPECT_EQ (position[i], std::lround (wanted[i] * stepsPerUnit)) << i;
            EXPECT_NEAR (InfoMotorPosition (int (i)), wanted[i], 0.5 / stepsPerUnit) << i;
        }
    }

    void WriteInStandstill (const std::string& text)
    {
        ASSERT_TRUE (client.IsOpen() || client.Connect());
        kill (program.process, SIGSTOP);
        int status = 0;
        ASSERT_EQ (waitpid (program.process, &status, WUNTRACED), program.process);
        EXPECT_TRUE (client.Write (text));
        Clock::Sleep (2500);
        kill (program.process, SIGCONT);
    }

    FakeDevice device;
    FakeNetwork network{device};
    StartedProgram program{Settings()};
    TextPipe client;
    bool endsByItself = false;
};
} // namespace

// A surface of short lines, as a 3D program has them, then an arc.
static std::string denseProgram()
{
    std::string code = "G21 G90 G64\nG0 X0 Y0 Z0\nF3000\n";
    for (int i = 1; i <= 1000; ++i)
    {
        char line[80];
        std::snprintf (line, sizeof (line), "G1 X%.3f Y%.3f Z%.3f\n", 0.02 * i, 5.0 * std::sin (0.003 * i), std::sin (0.01 * i));
        code += line;
    }
    return code + "G1 X10 Y5 Z1\nG2 X20 Y5 I5 J0\nM30\n";
}

TEST_F (ControllerRunRealTime, EveryAxisEndsOnTheProgrammedStep)
{
    ASSERT_TRUE (Until ("iscontrollerready"));
    EXPECT_EQ (Ask ("serial"), "1234");
    const auto file = program.folder.write ("dense.nc", denseProgram());
    ASSERT_EQ (Ask ("openfile \"" + file + "\""), "1");
    for (const int lost : {0, 100})
    {
        network.faults.lostAnswers = network.faults.lostRequests = network.faults.lateAnswers = lost;
        ASSERT_TRUE (Until ("isstartenabled"));
        ASSERT_EQ (Ask ("start"), "1");
        ASSERT_TRUE (waitUntil ([this] { return device.GetQueued() > 0; }));
        ASSERT_TRUE (Until ("isidle"));
        ExpectAt (20, 5, 1);
    }
    network.faults.lostAnswers = network.faults.lostRequests = network.faults.lateAnswers = 0;

    // Steps by keys: X+, as long as it is held.
    const auto before = device.GetPosition();
    ASSERT_TRUE (waitUntil (
        [&]
        {
            return std::system (
                       "xdotool mousemove 800 300 click 1 keydown ctrl keydown Right sleep 0.5 keyup Right keyup ctrl") == 0 &&
                   device.GetPosition()[0] > before[0];
        }));
    ASSERT_TRUE (Until ("isidle"));
    EXPECT_NEAR (InfoMotorPosition (0), device.GetPosition()[0] / double (stepsPerUnit), 1e-9);

    device.SetSurface (-250);
    Do ("G38.2 Z-5 F300");
    EXPECT_NEAR (InfoMotorPosition (2), -2.5, 0.05);
    Do ("G0 Z0");

    device.AddLimitSwitch (0, -1, -300, 1);
    for (const char* setting : {"_home_order_x=1", "_home_dir_x=-1", "_home_swpos_x=-10", "_home_moveto_x=2", "_limitpin_xn=1",
                                "_home_speed=600", "_home_speed_low=60", "_home_swdist=1"})
        Ask (std::string ("param ") + setting);
    ASSERT_EQ (Ask ("cmdexec 790"), "1");
    ASSERT_TRUE (Until ("iscodeexenabled"));
    ExpectAt (2, 5, 0);
}

// Without a display nobody can stop the machine.
TEST_F (ControllerRunRealTime, StandsStillWhenTheDisplayHasGone)
{
    endsByItself = true;
    ASSERT_TRUE (Until ("iscontrollerready"));
    ASSERT_TRUE (Until ("iscodeexenabled"));
    ASSERT_EQ (Ask ("startcode G92 X5\nM3 S2000\nG1 X300 F600"), "1");
    ASSERT_TRUE (waitUntil ([this] { return device.GetPosition()[0] > 500 && device.GetStatus().SpindleDir != 0; }));
    program.display.End();
    EXPECT_NE (program.End (0), 0);
    EXPECT_EQ (device.GetStatus().SpindleDir, 0);
    const auto place = device.GetPosition();
    Clock::Sleep (300);
    EXPECT_EQ (device.GetPosition(), place);
    unsetenv ("TMPDIR");
}

TEST_F (ControllerRunRealTime, ACrashStopsTheMachine)
{
    endsByItself = true;
    ASSERT_TRUE (Until ("iscontrollerready"));
    device.SetSilent (true);
    device.WaitUntilAsked(); // now another thread holds the controller
    EXPECT_TRUE (WIFSIGNALED (program.End (SIGSEGV)));
    EXPECT_GT (device.GetEStopTime(), 0.0);
    unsetenv ("TMPDIR");
}

TEST_F (ControllerRunRealTime, GoesOnWhenTheDeviceIsBack)
{
    ASSERT_TRUE (Until ("iscontrollerready"));
    ASSERT_TRUE (Until ("iscodeexenabled"));
    ASSERT_EQ (Ask ("startcode G1 X300 F600"), "1");
    ASSERT_TRUE (waitUntil ([this] { return device.GetPosition()[0] > 500; }));
    device.SetSilent (true);
    ASSERT_TRUE (Until ("isinitialized", "0"));
    device.SetSilent (false);
    // The operator closes the messages, and everything works again.
    const auto close = [] (const std::string& until)
    { return waitUntil ([&] { return std::system ("xdotool key Return sleep 1") == 0 && Ask (until) == "1"; }); };
    ASSERT_TRUE (close ("iscmdenabled 973"));
    ASSERT_TRUE (close ("cmdexec 973")); // the last message may come only now
    ASSERT_TRUE (Until ("iscontrollerready"));
    ASSERT_TRUE (close ("iscodeexenabled"));
    const auto place = device.GetPosition()[0];
    EXPECT_GT (place, 500);
    EXPECT_NEAR (InfoMotorPosition (0), place / double (stepsPerUnit), 1e-9);
    Do ("G0 X4 Y0 Z0");
    ExpectAt (4, 0, 0);
}

TEST_F (ControllerRunRealTime, GoesOnAfterAnEmergencyStop)
{
    ASSERT_TRUE (Until ("iscontrollerready"));
    ASSERT_TRUE (Until ("iscodeexenabled"));
    for (const bool byButton : {false, true})
    {
        const auto start = device.GetPosition()[0];
        ASSERT_EQ (Ask ("startcode G91 G1 X300 F2000"), "1");
        ASSERT_TRUE (waitUntil ([&] { return device.GetPosition()[0] > start + 500; }));
        if (byButton)
            device.PressEStop (true);
        else
            ASSERT_EQ (Ask ("estop_enable"), "1");
        ASSERT_TRUE (Until ("isestop"));
        ASSERT_TRUE (waitUntil ([&] { return device.GetQueued() == 0; })); // forgotten, not kept for later
        const auto place = device.GetPosition()[0];
        if (byButton)
            device.PressEStop (false);
        else
            ASSERT_EQ (Ask ("estop_disable"), "1");
        ASSERT_TRUE (Until ("isestop", "0"));
        ASSERT_TRUE (Until ("iscodeexenabled"));
        EXPECT_EQ (device.GetPosition()[0], place);
        Do ("G90 G0 X4 Y0 Z0");
        ExpectAt (4, 0, 0);
    }
}

TEST_F (ControllerRunRealTime, AnEmergencyStopOutlivesAStandstillOfTheProgram)
{
    ASSERT_TRUE (Until ("iscontrollerready"));
    ASSERT_TRUE (Until ("iscodeexenabled"));
    WriteInStandstill ("startcode G0 X9\nevaluate cmd('Machine.Emergency_Stop')\n");
    EXPECT_TRUE (Until ("isestop"));
    EXPECT_EQ (Ask ("estop_disable"), "1");
    ASSERT_TRUE (Until ("iscodeexenabled"));
    ExpectAt (0, 0, 0);
}

TEST_F (ControllerRunRealTime, AKeyReleasedInAStandstillMayJogAgain)
{
    ASSERT_TRUE (Until ("iscontrollerready"));
    ASSERT_TRUE (Until ("iscodeexenabled"));
    const auto jogs = [this]
    {
        const auto start = device.GetPosition()[0];
        return client.Write ("evaluate jog(0,1,0,0)\n") && waitUntil ([&] { return device.GetPosition()[0] > start; }, 3);
    };
    ASSERT_TRUE (client.Connect());
    ASSERT_TRUE (jogs());
    WriteInStandstill ("evaluate jog(0,0,0,0)\n");
    ASSERT_TRUE (Until ("isidle"));
    EXPECT_TRUE (jogs());
    EXPECT_TRUE (client.Write ("evaluate jog(0,0,0,0)\n"));
    EXPECT_TRUE (Until ("isidle"));
}
