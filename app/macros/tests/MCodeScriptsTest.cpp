/*
 * Runs short G-code programs through the built-in M code scripts and compares what the machine was
 * told to do with the expected text. A test that runs a program builds its own ScriptRunner,
 * changes fields of its settings, calls Run or Preview, then looks at the recorded commands and at
 * the interpreter state. A result of -1 does not prove that a tool was changed: a script that
 * declines the change gives it too, so the tests also check currentTool or the comments.
 */
#include "app/macros/MCodeScripts.h"
#include "interpreter/run/tests/RunProgram.h"
#include "interpreter/state/tests/StateTestServices.h"

#include <gtest/gtest.h>

/** A program runner whose M codes run the built-in scripts. */
class ScriptRunner : public ProgramRunner
{
public:
    ScriptRunner()
    {
        for (int code = 2; code <= 6; ++code)
            services.mCodeScripts[code] = GetDefaultMCodeScript (code);
        // The base class is built before application, so its state can be given the services only
        // here, in the constructor's body.
        state.SetServices (&application);
        state.Reset (true, true, true);
        state.RegisterSystemParameters();
    }

    // The comment texts in the order the machine got them, which show the branch a script took.
    std::vector<std::string> Comments() const
    {
        std::vector<std::string> texts;
        for (const auto& record : machine.OfType (MotionCmd::Comment))
            texts.push_back (record.comment.text);
        return texts;
    }

    /** Moves, outputs and dwells in one line. */
    std::string Actions() const
    {
        std::string text;
        // Records of other kinds, such as comments and pauses, leave no line, so tests look for
        // those separately. Traverses stand without a prefix and other moves get "feed ".
        for (const auto& record : machine.records)
            if (record.IsMove())
                text += (record.type == MotionCmd::MoveTraverse ? "" : "feed ") +
                        VECTOR (record.move.endPosition).ToShortString() + "\n";
            else if (record.type == MotionCmd::Output)
                text += "pin " + std::to_string (record.output.pin) + (record.output.value != 0 ? " on\n" : " off\n");
            else if (record.type == MotionCmd::Delay)
                text += "wait " + std::to_string ((int) record.delay.seconds) + "\n";
            else if (record.type == MotionCmd::Spindle)
                text += "spindle " + std::to_string (record.spindle.direction) + "\n";
        return text;
    }

    StateTestServices application;
    // An alias, not a copy: a field set here changes the application's own settings. It stays
    // below application because members are initialised in order of declaration.
    SettingsStruct& settings = application.settings;
};

TEST (MCodeScripts, ExistForFiveCodes)
{
    // These include the neighbours of the range 2 to 6, so a script added or lost at either end
    // shows up.
    for (int code : {-1, 0, 1, 7})
        EXPECT_EQ (GetDefaultMCodeScript (code), "");
    EXPECT_EQ (GetDefaultMCodeScript (2), "M2");
    EXPECT_EQ (GetDefaultMCodeScriptText (6).toStdString(), GetDefaultMCodeScript (6));
    EXPECT_TRUE (GetProbeCheckText (true).startsWith (GetProbeCheckText (false)));
}

TEST (MCodeScripts, TheSpindleGetsItsTime)
{
    ScriptRunner runner;
    runner.settings.spindleDelayStart = 3;
    ASSERT_EQ (runner.Run ("F100 S500 M3\nG1 X1\nM5\nM2"), -1) << runner.errors.GetText (true);
    // The wait must come between the spindle start and the first cut. Stopping adds no wait here.
    EXPECT_EQ (runner.Actions(), "spindle 1\nwait 3\nfeed X1 Y0 Z0\nspindle 0\n");
    EXPECT_EQ (runner.Comments(), (std::vector<std::string>{"Start spindle CW", "Stop spindle"}));
}

TEST (MCodeScripts, ChangeTheToolByHand)
{
    ScriptRunner runner;
    ASSERT_EQ (runner.Run ("T5 M6"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.state.currentTool, 5);

    runner.settings.tcEnable = runner.settings.tcSpindleCheck = runner.settings.tcSafeHeightEn = runner.settings.tcPositionEn = 1;
    runner.settings.tcAutoReturn = 1;
    runner.settings.tcAction = 3;
    runner.settings.tcSafeHeight = 40;
    runner.settings.tcPosition[0] = 100;
    runner.settings.tcPosition[2] = 30;
    ASSERT_EQ (runner.Run ("G0 X7 Z2\nM4 S100\nT6 M6\nG91 G0 X1"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.state.currentTool, 6);
    // The spindle stops before the tool rises from Z2 to Z40, crosses to X100 and goes down to
    // Z30. The way back crosses at Z30 and then goes down to Z2, and the spindle turns backwards
    // again as before. The last G91 step of 1 then ends at X8, so the return was exact.
    EXPECT_EQ (runner.Actions(), "X7 Y0 Z2\nspindle -1\nspindle 0\nX7 Y0 Z40\nX100 Y0 Z40\nX100 Y0 Z30\nX7 Y0 Z30\nX7 Y0 Z2\n"
                                 "spindle -1\nX8 Y0 Z2\n");
    // Actions leaves pauses out, so the stop for the operator is counted here.
    EXPECT_EQ (runner.machine.OfType (MotionCmd::Pause).size(), 1u);
}

// The modes in force must not bend the script's own moves. Under G91, for example, X4 Y30 leads
// from X7 Y3 to X11 Y33, and the change must end there again.
TEST (MCodeScripts, ReturnWhateverTheCallersModes)
{
    for (const char* modes : {"G90", "G7", "G16", "G91", "G20", "G10 L3 X2 Y0 Z0 A0 B1 C0 I10 J0 K0"})
        for (int toolOffset : {0, 1, 2})
        {
            // A new runner for each pass keeps the modes of one from reaching the next.
            ScriptRunner runner;
            runner.settings.tcEnable = runner.settings.tcSafeHeightEn = runner.settings.tcAutoReturn = 1;
            runner.settings.tcToolOffEn = toolOffset;
            runner.settings.tcSafeHeight = 40;
            const std::string program = std::string ("G0 X7 Y3 Z2\n") + modes + "\nG0 X4 Y30\nT6 M6\nG0 X1";
            ASSERT_EQ (runner.Run (program), -1) << modes << runner.errors.GetText (true);
            const auto moves = runner.machine.OfType (MotionCmd::MoveTraverse);
            // Two moves come from the program before the change, three from the script (up,
            // across, down) and one after it. The check must stop the test before moves[4], the
            // script's last move, is read.
            ASSERT_EQ (moves.size(), 6u) << modes << runner.Actions();
            EXPECT_TRUE (POSITION (moves[4].move.endPosition).IsEqualTol (POSITION (moves[1].move.endPosition), 1e-6))
                << modes << ", tool offset " << toolOffset << "\n"
                << runner.Actions();
        }
}

// X15 has no G word and so relies on the G1 from before the change. If the script left its own G0
// in force, the last line would lack "feed". The repeated Z40 line is the move across, which has
// no distance to cover.
TEST (MCodeScripts, TheNextLineGoesOnCutting)
{
    ScriptRunner runner;
    runner.settings.tcEnable = runner.settings.tcSafeHeightEn = runner.settings.tcAutoReturn = 1;
    runner.settings.tcSafeHeight = 40;
    ASSERT_EQ (runner.Run ("G1 X5 F120\nT2 M6\nX15"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.Actions(), "feed X5 Y0 Z0\nX5 Y0 Z40\nX5 Y0 Z40\nX5 Y0 Z0\nfeed X15 Y0 Z0\n");
}

TEST (MCodeScripts, AProgramThatIsOnlyReadTakesTheToolsLengthToo)
{
    ScriptRunner runner;
    runner.settings.tcEnable = 1;
    runner.settings.tcToolOffEn = 2;
    runner.state.toolTable.Add (2)->offset.Z = 12;
    ASSERT_EQ (runner.Preview ("T2 M6\nG0 Z5"), -1) << runner.errors.GetText (true);
    // The programmed Z5 plus the tool length of 12.
    EXPECT_EQ (runner.path.points.back().end.Z, 17.0);
}

// The comment on the M6 line becomes the name, and a later change without one must clear it rather
// than keep the old drill.
TEST (MCodeScripts, KeepTheNameOfTheNewTool)
{
    ScriptRunner runner;
    runner.settings.tcEnable = 1;
    ASSERT_EQ (runner.Run ("T7 M6 (Drill 5 mm)"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.state.toolChangeName, "Drill 5 mm");
    ASSERT_EQ (runner.Run ("T8 M6"), -1);
    EXPECT_EQ (runner.state.toolChangeName, "");
}

TEST (MCodeScripts, ChangeTheToolWithTheChanger)
{
    ScriptRunner runner;
    SettingsStruct& s = runner.settings;
    s.tcEnable = s.tcATCEnable = 1;
    s.tcSafeHeightEn = 0;
    // The approach starts at the tool's place less both In distances: X100 - 10 = 90 and Z0 + 50 =
    // 50. In2 is travelled first, down to Z0, then In1, across to X100. Loading does the same
    // around X200.
    s.tcATCUnloadIn1[0] = s.tcATCLoadIn1[0] = 10;
    s.tcATCUnloadIn2[2] = s.tcATCLoadIn2[2] = -50;
    s.tcATCUnloadOut1[2] = s.tcATCLoadOut1[2] = 20;
    s.tcATCUnloadPin1 = s.tcATCLoadPin1 = 4;
    s.tcATCUnloadPin1Set1 = s.tcATCLoadPin1Set2 = 2; // on
    s.tcATCUnloadPin1Set2 = s.tcATCLoadPin1Set1 = 1; // off
    s.tcATCUnloadPin1Delay1 = 2;
    ASSERT_EQ (runner.Run ("M61 Q1\nT2 M6"), -1);
    EXPECT_EQ (runner.state.currentTool, 1); // neither tool is in the table

    runner.state.toolTable.Add (1)->toolChangePos = POSITION (100, 0, 0);
    runner.state.toolTable.Add (2)->toolChangePos = POSITION (200, 0, 0);
    ASSERT_EQ (runner.Run ("T2 M6"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.state.currentTool, 2);
    // Tool 1 is put away before tool 2 is fetched, with the pin switched in opposite order. A leg
    // without length still gives a line, hence the repeated Z20.
    EXPECT_EQ (runner.Actions(), "X90 Y0 Z50\nfeed X90 Y0 Z0\nfeed X100 Y0 Z0\npin 4 on\nwait 2\npin 4 off\nfeed X100 Y0 Z20\n"
                                 "feed X100 Y0 Z20\nX190 Y0 Z50\nfeed X190 Y0 Z0\nfeed X200 Y0 Z0\npin 4 off\npin 4 on\n"
                                 "feed X200 Y0 Z20\nfeed X200 Y0 Z20\n");
}

TEST (MCodeScripts, MeasureTheNewTool)
{
    ScriptRunner runner;
    SettingsStruct& s = runner.settings;
    s.tcEnable = 1;
    s.tcToolMeasure = 2;
    ASSERT_EQ (runner.Run ("T2 M6"), -1);
    EXPECT_EQ (runner.Comments(), (std::vector<std::string>{"Sensor is not configured"}));
    // Without a sensor pin the change is given up and the old tool number stays.
    EXPECT_EQ (runner.state.currentTool, 0);

    s.probePin[0] = 1;
    s.tcToolOffEn = 2;
    s.tooloffSensorPos[0] = 50;
    s.tooloffSensorPos[2] = 5;
    // The probe touches at Z17 and the sensor stands at Z5, so the length found is 17 - 5 = 12.
    runner.application.machine.probePosition = POSITION (0, 0, 17);
    ASSERT_EQ (runner.Run ("M3 S100\nG0 X7\nT2 M6"), -1) << runner.errors.GetText (true);
    const auto actions = runner.Actions(); // no turning cutter goes down onto the sensor
    // Searching backwards from position 0 can match only at the start, so this asks whether the
    // text begins with these lines.
    EXPECT_EQ (actions.rfind ("spindle 1\nX7 Y0 Z0\nspindle 0\n", 0), 0u) << actions;
    EXPECT_TRUE (juce::String (actions).endsWith ("X50 Y0 Z0\nX7 Y0 Z0\nspindle 1\n")) << actions; // nor does the next line
    ASSERT_NE (runner.state.toolTable.Find (2), nullptr);
    EXPECT_EQ (runner.state.toolTable.Find (2)->offset.Z, 12.0);
    EXPECT_TRUE (runner.state.toolOffsetOn);
    EXPECT_EQ (runner.state.toolOffset.Z, 12.0);

    // Tool 3 skips the measurement, so its length of 30 must come from the table. The probe still
    // answers Z17, so a measurement would give 12 again.
    s.tcToolMeasure = s.tcToolOffEn = 1;
    auto* probe = runner.state.toolTable.Add (3);
    probe->skipMeasure = true;
    probe->offset.Z = 30.0;
    ASSERT_EQ (runner.Run ("T3 M6"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.state.toolOffset.Z, 30.0); // not that of the tool before
}
