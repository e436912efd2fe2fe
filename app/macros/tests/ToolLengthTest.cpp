/*
 * Checks that a move in work coordinates uses the length of the tool now in the spindle, or is not
 * made at all while that length is unknown. Do feeds in one step at a time, a command number, a
 * parameter or typed lines, and waits until the engine is at rest with no box open. The motor's Z
 * then tells which length was applied. The simulated sensor takes the current tool's number as its
 * length, so a mix-up of tools shows as a wrong height.
 */
#include "app/commands/CommandIds.h"
#include "app/macros/tests/MachineScripts.h"
#include "core/NumberText.h"

// Tool 5 is 5 mm long, tool 7 is 7 mm long, and a sensor measures them.
class ToolLengths : public MachineScripts
{
protected:
    void SetUp() override
    {
        // The base class has to come first, as Connect needs the running application.
        MachineScripts::SetUp();
        Connect (
            [] (SimMachine& sim)
            {
                sim.AddObstacle (
                    [] (const POSITION& tip)
                    {
                        // Looked up at each position, so the sensor follows a change of tool at
                        // once. Tool 7 gives contact at 7 - 20 = -13, and measured from
                        // _tooloff_sensorz = -20 that is a length of 7.
                        const int length = Globals().program->state.currentTool;
                        return std::hypot (tip.X - 5, tip.Y - 5) < 1 && tip.Z < length - 20;
                    });
            });
        PrepareProbe();
        Set ("_tc_enable = 1; _tc_safeheight_en = 0; _tc_action = 0; _tooloff_safeheight = 0;"
             "_tooloff_rapidheight = -5; _tooloff_sensorx = 5; _tooloff_sensory = 5; _tooloff_sensorz = -20;"
             "_tooloff_speed = 3000; _tooloff_speed_low = 0; _tooloff_swdist = 0.5");
    }

    // Reads what the engine says, if anything.
    static bool IsReady()
    {
        const bool asked = juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0;
        if (asked)
            engine().SendDialogButtonsASync (true, false, nullptr);
        // A look that has just answered a box counts as not ready, so one more look has to find no
        // box before a step is done.
        return ! asked && engine().IsRunIdle() && engine().IsReadyForCommand();
    }

    static bool Start (CommandID id, const CommandArgsStruct& args)
    {
        // Run is tried again until it is accepted, but each time only after IsReady has cleared
        // the boxes.
        return Until ([&] { return IsReady() && Run (id, args); });
    }

    // A command's number, a parameter, a change that is stopped before the sensor, or typed lines.
    static void Do (const std::string& step)
    {
        // Steps are told apart by how they begin: atoi gives 0 for anything that does not start
        // with a number, an underscore marks a parameter, and the five characters of the stop mark
        // are cut off before the rest is typed.
        const bool isStopped = step.rfind ("stop ", 0) == 0;
        if (const int id = std::atoi (step.c_str()); id > 0)
            ASSERT_TRUE (Start (id, {})) << step;
        else if (step[0] == '_')
            Set (step);
        else
            ASSERT_TRUE (Start (Command::startCode, CommandArgsStruct::WithText (step.substr (isStopped ? 5 : 0)))) << step;
        if (isStopped)
        {
            // Below -5.5 the tool is already under the rapid height of -5 and on its way to the
            // sensor, yet well above the contact at -15 or -13. The stop thus leaves a changed
            // tool without a measurement.
            ASSERT_TRUE (Until ([] { return machine().GetMotorPosition().Z < -5.5; })) << Log();
            engine().RequestStop();
        }
        ASSERT_TRUE (Until (IsReady)) << step;
    }
};

TEST_F (ToolLengths, IsNeverThatOfAnotherTool)
{
    // Each result is a height of the motor after a move to work Z-10. For tool 7, Refused leaves
    // it at 0, OwnLength gives 7 - 10 = -3, TheOneBefore gives 5 - 10 = -5 and NoLength gives -10.
    enum Result
    {
        Refused,
        OwnLength,
        TheOneBefore,
        NoLength
    };
    const struct
    {
        // With 1 the measured length goes into the offset in force, with 2 into the tool table,
        // where G43 can fetch it.
        int measuredInto;
        std::vector<std::string> steps; // after a change to tool 5
        Result result;
    } cases[] = {
        {1, {}, OwnLength},
        {1, {"M61 Q7"}, Refused},
        {1, {"M61 Q5"}, OwnLength},
        {1, {"M61 Q7", "G43"}, Refused}, // the table has none
        {1, {"M61 Q7", "G10 L1 P5 Z7"}, Refused},
        {1, {"M61 Q7", "G10 L1 P7 Z7"}, OwnLength},
        {1, {"M61 Q7", "_tooloff_z = 7"}, OwnLength},
        {1, {"M61 Q7", "641"}, OwnLength},
        {1, {"M61 Q7", "788"}, OwnLength},
        {1, {"M61 Q7", "G92 Z0", "788"}, OwnLength}, // no zero where nobody knows the tip
        {1, {"M61 Q7", "T7 M6"}, OwnLength},
        {1, {"M61 Q7", "G49"}, NoLength},
        {1, {"M61 Q0"}, TheOneBefore}, // an empty spindle
        {2, {"M61 Q7"}, Refused},
        {2, {"G10 L1 P7 Z7", "M61 Q7", "G43"}, OwnLength},
        {2, {"G10 L1 P7 Z7", "M61 Q7", "G43 H7"}, OwnLength},
        {2, {"G43 H5", "M61 Q7", "641"}, OwnLength},
        {2, {"stop T7 M6"}, Refused},
        {2, {"stop T7 M6", "G43"}, Refused},
        {2, {"G43 H9", "_tc_skipsame = 0", "stop T5 M6", "641"}, OwnLength},
        {2, {"stop T7 M6", "641"}, OwnLength},
        {2, {"stop T7 M6", "788"}, OwnLength},
        {2, {"stop T7 M6", "T7 M6"}, OwnLength},
        {2, {"stop T7 M6", "_tool_off_z_num|5 = 7"}, Refused},
        {2, {"stop T7 M6", "_tool_off_z_num|7 = 7", "G43"}, OwnLength},
        {2, {"G49", "stop T7 M6", "641"}, NoLength},
        {2, {"G49", "stop T7 M6", "641", "G43"}, OwnLength},
        {2, {"G10 L1 P5 Z1", "G43", "788", "G43"}, OwnLength}, // a new cutter in place of a shorter one
        {2, {"G49", "788"}, OwnLength},
    };
    const std::string down = "G53 G0 Z0\nG0 Z-10\n";
    ASSERT_TRUE (Load (down));
    for (const auto& c : cases)
    {
        std::string name = std::to_string (c.measuredInto);
        for (const auto& step : c.steps)
            name += " | " + step;
        SCOPED_TRACE (name);
        const auto measuredInto = std::to_string (c.measuredInto);
        Set ("_tc_skipsame = 1; _tc_toolmeasure = " + measuredInto + "; _tc_tooloff_en = " + measuredInto);
        // Each case starts from the same state: no lengths in the table and an empty spindle.
        // Without M61 Q0 the change to tool 5 could be skipped as the same tool, and nothing would
        // be measured.
        Do ("G10 L1 P5 Z0\nG10 L1 P7 Z0\nM61 Q0\nT5 M6");
        for (const auto& step : c.steps)
            Do (step);
        for (const std::string& move : {down, std::string ("350")}) // typed, and by the program
        {
            Do (move);
            const double length = c.result == NoLength ? 0 : c.result == TheOneBefore ? 5 : Globals().program->state.currentTool;
            // A failed assertion inside Do leaves only that function, so the test has to ask for
            // it before it goes on.
            ASSERT_FALSE (HasFatalFailure());
            EXPECT_NEAR (machine().GetMotorPosition().Z, c.result == Refused ? 0 : length - 10, 0.1) << move;
        }
    }
}

TEST_F (ToolLengths, MeasuringAllToolsKnowsWhichIsInTheSpindle)
{
    Do ("M61 Q7");
    // The machine waits with a question when the engine is busy and the axis is up; while it
    // measures, Z is lower.
    const auto isAsked = [] { return engine().IsBusy() && machine().GetMotorPosition().Z > -0.01; };
    ASSERT_TRUE (Start (642, {}) && Until (isAsked) && AnswerOk()); // to the number, 1
    ASSERT_TRUE (Until ([] { return machine().GetMotorPosition().Z < -5.5; }) && Until (isAsked)) << Log();
    engine().RequestStop();
    ASSERT_TRUE (Until ([] { return engine().IsRunIdle() && ! engine().IsBusy(); }));
    // The spindle held tool 7 before, but the script has asked for tool 1 since and measured it,
    // so the stop must leave 1 and its length of 1.
    EXPECT_EQ (Globals().program->state.currentTool, 1);
    EXPECT_NEAR (Get ("_tool_off_z_num|1"), 1, 0.1);
    EXPECT_FALSE (Log().contains ("NAN")) << Log();
}

// The sensor's place was set with this tool.
TEST_F (ToolLengths, MayBeZero)
{
    Set ("_tc_toolmeasure = 2; _tc_tooloff_en = 2");
    Do ("G49\nT5 M6");
    // Uses the measured length, about 5, so the sensor moves to about -15. The same tool measured
    // again then comes out at exactly zero.
    const auto sensor = Globals().program->state.GetTableLength() - 20;
    Set ("_tooloff_sensorz = " + formatFixed (sensor, 6, true));
    Do ("G49\nM61 Q0\nT5 M6");
    EXPECT_EQ (Globals().program->state.GetTableLength(), 0);
    Do ("G53 G0 Z0\nG0 Z-3");
    // A measured length of 0 is a known length: the move has to go to -3 and not be refused.
    EXPECT_NEAR (machine().GetMotorPosition().Z, -3, 0.01);
}

TEST_F (ToolLengths, HoldsAfterSkippedLines)
{
    Set ("_tc_toolmeasure = 1; _tc_tooloff_en = 1");
    Do ("T5 M6");
    ASSERT_TRUE (Load ("T7 M6\nG0 Z-10\nG1 X9 F100\nM2\n"));
    ASSERT_TRUE (Start (Command::start, {}));
    // Waits for the last move, so that the change and its measurement are over when the program is
    // stopped.
    ASSERT_TRUE (Until ([] { return std::abs (WorkPosition().Z + 10) < 0.01 && WorkPosition().X > 5.1; })) << Log();
    engine().RequestStop();
    ASSERT_TRUE (Until (IsReady));
    Do ("G53 G0 Z0");
    ASSERT_TRUE (engine().StartProgram ({}, 2, 0, 1));
    ASSERT_TRUE (Until (IsReady));
    // The start skips the tool change, yet the length of tool 7 still counts: 7 - 10 = -3.
    EXPECT_NEAR (machine().GetMotorPosition().Z, -3, 0.1);

    Do ("G53 G0 Z0\nT5 M6\nG53 G0 Z0\nM61 Q7"); // put back by hand
    // This start may be refused at once, so its result is not asserted; what matters is that Z
    // stays at 0.
    engine().StartProgram ({}, 2, 0, 1);
    ASSERT_TRUE (Until (IsReady));
    EXPECT_NEAR (machine().GetMotorPosition().Z, 0, 0.1) << "nobody has measured it";
}

TEST_F (ToolLengths, IsKnownAlsoWhenTheToolCannotGoBack)
{
    Set ("_tc_toolmeasure = 2; _tc_tooloff_en = 2");
    Do ("M61 Q5");
    Settings().motionLimitNeg[0] = 0;
    const std::string inTable = "_tool_off_z_num|7", inForce = "_tooloff_z";
    for (const auto& [code, length] : {std::pair ("T7 M6", inTable), {"G65 P122 R2", inTable}, {"G65 P122 R1", inForce}})
    {
        // The limit is ignored only to get to X-1. Once it holds again, the way back from the
        // sensor ends at X0, after the tool has been measured, and the length must not be lost
        // with the failed return.
        Settings().softLimitsIgnore = 3;
        Do ("G10 L1 P7 Z0\nG53 G0 X-1");
        Settings().softLimitsIgnore = 0;
        Do (code);
        EXPECT_NEAR (machine().GetMotorPosition().X, 0, 0.1) << "the limit ends " << code;
        EXPECT_NEAR (Get (length), 7, 0.1) << code << "\n" << Log();
    }
}

TEST_F (ToolLengths, CountInTheHaltOfAChange)
{
    Set ("_tc_toolmeasure = 2; _tc_tooloff_en = 2; _tc_action = 3");
    // The change halts between taking the tool and measuring it, so during the M0 tool 7 is in the
    // spindle with its length still unknown.
    Globals().GetProfileFolder().getChildFile ("Scripts/M6.gcode").replaceWithText ("M6\nM0\nG65 P122 R2\nG43\nM99");
    Do ("M61 Q5\nG10 L1 P5 Z5\nG43");
    ASSERT_TRUE (Load ("T7 M6\nG0 Z-10\nM2\n"));
    ASSERT_TRUE (Start (Command::start, {}));
    const auto isHalted = [] { return engine().CanResume() && engine().IsReadyForCommand(); };
    ASSERT_TRUE (Until (isHalted)) << Log();
    // The second line counts in machine coordinates and needs no length, so it must reach Z-1
    // whatever became of the first.
    for (const char* line : {"G0 Z-10", "G53 G0 Z-1"})
    {
        ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText (line)));
        ASSERT_TRUE (Until (
            [&]
            {
                engine().SendDialogButtonsASync (true, false, nullptr);
                return isHalted();
            }));
    }
    EXPECT_NEAR (machine().GetMotorPosition().Z, -1, 0.01);
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (Until (IsReady));
    // After the halt the script measures tool 7 and puts its length in force, so the program's
    // Z-10 ends at 7 - 10 = -3.
    EXPECT_NEAR (machine().GetMotorPosition().Z, -3, 0.1);
}
