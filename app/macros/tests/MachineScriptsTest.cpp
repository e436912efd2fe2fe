#include "app/commands/tests/RunningApplication.h"

#include "app/macros/DefaultScripts.h"
#include "app/macros/ProbeLibrary.h"
#include "testsupport/SimMachine.h"

// The built-in programs of the Machine menu on a simulated machine with things to touch.
class MachineScripts : public RunningApplication
{
protected:
    void Connect (const std::function<void (SimMachine&)>& furnish)
    {
        auto sim = std::make_unique<SimMachine> (machine());
        furnish (*sim);
        ASSERT_TRUE (machine().InstallController (std::move (sim)));
        ASSERT_TRUE (Until ([] { return commands().IsControllerReady() && engine().IsReadyForCommand(); }));
    }

    static double Get (const std::string& name)
    {
        double value = 0.0;
        EXPECT_TRUE (Globals().evaluator->Evaluate ("0 + " + name, value)) << name;
        return value;
    }

    static void Set (const std::string& statements)
    {
        double value = 0.0;
        EXPECT_TRUE (Globals().evaluator->Evaluate (statements, value)) << statements;
    }

    static bool RunCode (const std::string& code)
    {
        return Run (356, CommandArgsStruct::WithText (code)) && UntilIdle (60);
    }

    static juce::String Log()
    {
        juce::String text;
        for (int i = 0; i < Globals().GetLogLineCount(); ++i)
        {
            Globals().GetLogLine (i, text);
            text << "\n";
        }
        return text;
    }

    static void PrepareProbe()
    {
        Set ("_probe_pin_1 = 1; _probe_use_tooltable = 0; _probe_speed = 1500; _probe_speed_low = 300; _probe_swdist = 0.5; _probe_length = 50;"
             "_probe_sizex = 1; _probe_sizey = 1; _probe_sizez = 0; _probe_offx = 0; _probe_offy = 0; _probe_trav = 2");
        Settings().softLimitsIgnore = 3;
    }
};

TEST_F (MachineScripts, EveryTextPassesTheInterpreter)
{
    int count = 0, line = 0;
    std::string error;
    for (CommandID id = 0; id < commandCount; ++id)
    {
        const auto text = GetDefaultCommandScript (*commands().GetCommand (id));
        if (text.isEmpty())
            continue;
        ++count;
        EXPECT_TRUE (Globals().TestCode (text.toStdString(), line, error)) << id << " line " << line << ": " << error;
    }
    EXPECT_EQ (count, 150);

    count = 0;
    juce::String name;
    for (int number = 0; number <= 1000; ++number)
        if (GetDefaultSubprogramName (number, name))
        {
            ++count;
            EXPECT_TRUE (Globals().TestCode ("G65 P" + std::to_string (number) + " H0 E1 D10 I10 J10 Q100\nM2\n", line, error)) << number << ": " << error;
        }
    EXPECT_EQ (count, 22);
}

TEST_F (MachineScripts, HomeInItsOrder)
{
    Connect ([] (SimMachine& sim)
    {
        sim.AddLimitSwitch (0, -1, -3, 1);
        sim.AddLimitSwitch (1, -1, -4, 2);
        sim.AddLimitSwitch (2, 1, 2, 3);
    });
    Settings().softLimitsIgnore = 3;
    Set ("_limitpin_xn = 1; _limitpin_yn = 2; _limitpin_zp = 3; _home_speed = 1500; _home_speed_low = 300; _home_swdist = 1");
    for (int axis = 0; axis < 9; ++axis)
        Settings().homeOrder[axis] = axis == 2 ? 1 : axis < 2 ? 2 : 0;
    Settings().homeDir[0] = Settings().homeDir[1] = -1;
    Settings().homeDir[2] = 1;
    const double places[] = {-10, -20, 5}, moveTo[] = {1, 2, 0};
    std::copy_n (places, 3, Settings().homeSwPos);
    std::copy_n (moveTo, 3, Settings().homeMoveTo);

    ASSERT_TRUE (Run (790));
    ASSERT_TRUE (UntilIdle (60));
    const auto position = machine().GetMotorPosition();
    EXPECT_NEAR (position.X, 1, 1e-3) << Log();
    EXPECT_NEAR (position.Y, 2, 1e-3);
    EXPECT_NEAR (position.Z, 0, 1e-3);

    // The switches lie where the settings say now.
    ASSERT_TRUE (RunCode ("M11P0\nG53 G38.1 X-1 F1500\nM11P1"));
    EXPECT_NEAR (machine().GetMotorPosition().X, -10, 0.1);
}

TEST_F (MachineScripts, MeasureAHole)
{
    Connect ([] (SimMachine& sim)
    {
        sim.AddObstacle ([] (const POSITION& tip) { return std::hypot (tip.X - 2, tip.Y + 1) > 6; }); // of diameter 12 around X2 Y-1
    });
    PrepareProbe();
    ASSERT_TRUE (Run (809));
    ASSERT_TRUE (Until ([] { return juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0; })); // its dialog
    engine().SendDialogButtonsASync (true, false, nullptr);
    ASSERT_TRUE (UntilIdle (60));
    EXPECT_NEAR (Get ("_measure_x"), 2, 0.05) << Log();
    EXPECT_NEAR (Get ("_measure_y"), -1, 0.05);
    EXPECT_NEAR (Get ("_measure_sizex"), 14, 0.1); // the tip's radius on both sides
    EXPECT_NEAR (machine().GetMotorPosition().X, 2, 0.05);
}

TEST_F (MachineScripts, MeasureHeightsWhateverTheCallersModes)
{
    Connect ([] (SimMachine& sim) { sim.SetSurface (-3.5); });
    PrepareProbe();
    Set ("_workoff_useprobe = 1");
    ASSERT_TRUE (RunCode ("G91 G91.2\nG65 P120 R1\n"));
    EXPECT_NEAR (Get ("_workoff_z"), -3.5, 0.02) << Log();
    EXPECT_NEAR (WorkPosition().Z, 3.5, 0.02);
}

TEST_F (MachineScripts, MeasureTheToolOnItsSensor)
{
    Connect ([] (SimMachine& sim) { sim.SetToolSensor (5, 5, 2, -6); });
    PrepareProbe();
    Set ("_tooloff_safeheight = 0; _tooloff_rapidheight = -1; _tooloff_sensorx = 5; _tooloff_sensory = 5; _tooloff_sensorz = -10;"
         "_tooloff_speed = 1500; _tooloff_speed_low = 300; _tooloff_swdist = 0.5");
    ASSERT_TRUE (RunCode ("G65 P122 R1\n"));
    EXPECT_NEAR (Get ("_tooloff_z"), 4, 0.02) << Log();
    EXPECT_NEAR (machine().GetMotorPosition().X, 0, 1e-3); // back where it was
}
