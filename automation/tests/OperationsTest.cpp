#include "automation/api/Operations.h"
#include "app/commands/tests/RunningApplication.h"
#include "core/MessageThread.h"

using State = RunStateCls;

class OperationsTest : public RunningApplication
{
protected:
    // As a host does it: on a thread of its own, while the application works.
    template <typename Function>
    static auto Ask (Function function)
    {
        std::invoke_result_t<Function> result{};
        std::atomic<bool> done{false};
        std::thread host (
            [&]
            {
                result = function();
                done = true;
            });
        EXPECT_TRUE (Until ([&] { return done.load(); }));
        host.join();
        return result;
    }

    static std::string Take (char* text)
    {
        const std::string copy = text != nullptr ? text : "(null)";
        API_FreeString (text);
        return copy;
    }

    static bool Open (const char* code)
    {
        return Ask ([code] { return API_OpenCode (code); }) && Until ([] { return API_IsProgramLoaded() && API_IsUIReady(); });
    }
};

TEST (OperationsWithoutApplication, GiveTheirFailureValue)
{
    EXPECT_EQ (API_GetVer(), 20211115);
    EXPECT_EQ (API_GetVersionString(), nullptr);
    EXPECT_EQ (API_GetCmdName (3), nullptr);
    EXPECT_EQ (API_GetLine (0), nullptr);
    EXPECT_FALSE (API_IsUIReady() || API_IsOpenEnabled() || API_IsEStopEnabled() || API_Show() || API_EStop (true) ||
                  API_Start());
    EXPECT_FALSE (API_Cmd ("File.Close") || API_CmdExecArgs (3, {"File.Close"}) || API_SetParam ("_foo", 1) ||
                  API_PointsAdd3 (1, 2, 3));
    EXPECT_EQ (API_GetCmdCount() + API_GetLineCount() + API_PointsCount() + API_InfoSWVersion(), 0);
    EXPECT_EQ (API_GetLineNum(), -1);
    EXPECT_EQ (API_TestCode ("G0 X1"), -1);
    EXPECT_EQ (API_Evaluate ("1+1"), 0.0);
    EXPECT_TRUE (std::isnan (API_GetParam ("_foo")) && std::isnan (API_InfoSpeed()) && std::isnan (API_InfoOutputFreq (0)));
    double x = 7, y = 8, z = 9;
    EXPECT_FALSE (API_InfoWorkPosition3 (&x, &y, &z));
    EXPECT_EQ (x + y + z, 24);
}

TEST_F (OperationsTest, TextsParametersAndWindow)
{
    std::wstring (L"Fr\u00e4se").copy (Settings().description, 6);
    const char* description = API_GetDescriptionString();
    EXPECT_STREQ (description, "Fr\xc3\xa4se");
    Settings().description[0] = L'X';
    EXPECT_STREQ (API_GetDescriptionString(), "Xr\xc3\xa4se");
    EXPECT_STREQ (description, "Fr\xc3\xa4se") << "others may still read it";
    EXPECT_STREQ (API_GetProfileNameString(), "Test");
    EXPECT_EQ (API_GetProfilePathString(), folder.file ("profiles/"));

    Settings().units = 1;
    EXPECT_TRUE (std::isnan (API_GetParam ("_foo")));
    EXPECT_TRUE (API_SetParam ("_foo", 5));
    EXPECT_EQ (API_GetParamW (L"_FOO"), 5);
    Settings().units = 0;
    Globals().program->state.toolTable.Add (2);
    EXPECT_TRUE (API_SetParam ("_tool_off_z_num|2", 41));
    EXPECT_EQ (API_GetParam ("_Tool_off_z_num|2"), 41);
    EXPECT_EQ (Globals().program->state.toolTable.Find (2)->offset.Z, 41);
    EXPECT_FALSE (API_SetParam ("_tool_off_z_num|999", 41)) << "there is none";
    EXPECT_EQ (API_Evaluate ("1;2"), 2);
    EXPECT_TRUE (std::isnan (API_Evaluate ("1+")));

    Globals().ClearLog();
    EXPECT_TRUE (API_Print ("one\ntwo \xff") && API_Print (""));
    juce::String lines;
    for (int i = 0; i < Globals().GetLogLineCount(); ++i)
        Globals().GetLogLine (i, lines += "/");
    EXPECT_EQ (lines, "/one/two #/");

    EXPECT_TRUE (API_IsVisible());
    EXPECT_TRUE (Ask (API_Hide));
    EXPECT_FALSE (API_IsVisible());
    EXPECT_TRUE (API_Show());
    EXPECT_TRUE (API_IsVisible());
}

TEST_F (OperationsTest, CommandsTakeTheirArgumentsOutOfAText)
{
    EXPECT_EQ (API_GetCmdCount(), 1057);
    EXPECT_EQ (Take (API_GetCmdName (3)), "File.Close");
    EXPECT_EQ (API_GetCmdId ("File.Close"), 3);
    EXPECT_EQ (Take (API_GetCmdDisplayNameWithPath (119)), "File/Generate");
    EXPECT_EQ (Take (API_GetCmdName (1058)), "(null)");
    EXPECT_FALSE (API_IsCmdEnabled (Command::closeProgram));

    const std::string speed = Take (API_GetCmdName (996)), output = Take (API_GetCmdName (399));
    EXPECT_TRUE (Ask ([&] { return API_Cmd ((speed + "|12.5").c_str()); }));
    EXPECT_EQ (Settings().jogSpeed, 12.5);
    EXPECT_TRUE (Ask ([&] { return API_Cmd ((output + "|2|1.5").c_str()); }));
    EXPECT_TRUE (Until ([] { return API_InfoOutput() == 4; }, 5));
    for (const char* wrong : {"|x|1.5", "|2|x", "|2|0|0", "|2"})
        EXPECT_FALSE (API_Cmd ((output + wrong).c_str())) << wrong;
    EXPECT_EQ (API_InfoOutput(), 4);

    folder.write ("profiles/Test/Scheibe \xc3\xbc.nc", "G0 X1\nG0 X2\n");
    EXPECT_FALSE (API_Cmd ("File.Open_File|no such.nc"));
    EXPECT_TRUE (Ask ([] { return API_Cmd ("File.Open_File|Scheibe \xc3\xbc.nc"); }));
    ASSERT_TRUE (Until ([] { return API_IsProgramLoaded() && API_IsUIReady(); }));
    EXPECT_EQ (Take (API_GetFn()), folder.file ("profiles/Test/Scheibe \xc3\xbc.nc"));
    EXPECT_EQ (API_TestFn ("Scheibe \xc3\xbc.nc"), 0);
    EXPECT_TRUE (API_IsCmdEnabled (Command::closeProgram)) << "evaluated now";
}

TEST_F (OperationsTest, ProgramsAreChecked)
{
    EXPECT_EQ (API_TestCode (""), 0);
    EXPECT_EQ (API_TestCode ("G0 X1\n\nG0 Y2"), 0);
    EXPECT_EQ (Ask ([] { return API_TestCodeW (L"G0 X1\n\nG0 Y2\nG1 X[1\nG0 X"); }), 3) << "empty lines don't count";
    EXPECT_EQ (API_TestFn ("missing.nc"), -1);
    folder.write ("profiles/Test/empty.nc", "");
    EXPECT_EQ (API_TestFn ("empty.nc"), -1);
}

TEST_F (OperationsTest, ALongCheckLeavesTheWindowAlone)
{
    std::string code;
    for (int i = 0; i < 300000; ++i)
        code += "G1 X" + std::to_string (i % 300) + " F100\n";
    code += "G1 X[1";

    int slices = 0;
    std::atomic<int> line{0};
    std::thread host ([&] { line = API_TestCode (code.c_str()); });
    Until ([&] { return ++slices > 0 && line != 0; });
    host.join();
    EXPECT_EQ (line, 300001);
    EXPECT_GT (slices, 2) << "one slice for the whole check";

    bool answered = false;
    juce::MessageManager::callAsync ([&] { answered = true; });
    EXPECT_EQ (API_TestCode (code.c_str()), 300001);
    EXPECT_TRUE (answered) << "also when its own thread asks";
}

TEST_F (OperationsTest, AHostRunsAProgram)
{
    EXPECT_FALSE (API_IsStartEnabled());
    EXPECT_FALSE (API_Start());
    ASSERT_TRUE (Open ("G21 G90\nG1 X5 F6000\nG1 X400 F300\n"));
    EXPECT_EQ (API_GetLineCount(), 3);
    EXPECT_EQ (Take (API_GetLine (1)), "G1 X5 F6000");
    EXPECT_EQ (Take (API_GetLine (3)), "");
    EXPECT_EQ (API_GetLineNum(), -1);
    EXPECT_TRUE (API_IsStartEnabled() && API_IsOpenEnabled() && API_IsCloseEnabled() && API_IsCodeExEnabled());
    EXPECT_FALSE (API_IsStopEnabled() || API_IsPauseEnabled() || API_Pause (true) || API_Stop());

    ASSERT_TRUE (Ask (API_Start));
    ASSERT_TRUE (Until ([] { return API_GetLineNum() == 2 && API_InfoWorkPosition (0) > 6; }));
    EXPECT_TRUE (API_IsProg() && API_IsStopEnabled() && API_IsPauseEnabled());
    EXPECT_FALSE (API_IsStartEnabled() || API_IsOpenEnabled() || API_IsCloseEnabled() || API_IsCodeEnabled() ||
                  API_IsCodeExEnabled());
    EXPECT_FALSE (Ask ([] { return API_StartCode ("G0 Y5"); }) || Ask (API_Start));
    EXPECT_TRUE (Until ([] { return std::abs (API_InfoSpeed() - 300) < 30; }, 5));

    // An open box keeps no program from stopping the machine.
    ASSERT_TRUE (Ask ([] { return API_MsgAsync ("Look"); }));
    EXPECT_TRUE (API_IsStopEnabled() && API_IsEStopEnabled());
    EXPECT_FALSE (API_IsPauseEnabled() || API_IsOutputEnabled());
    ASSERT_TRUE (Until ([] { return juce::ModalComponentManager::getInstance()->cancelAllModalComponents(); }));
    ASSERT_TRUE (Until (API_IsUIReady));

    EXPECT_TRUE (API_PauseToggle());
    EXPECT_TRUE (Until ([] { return engine().GetAbortState() == State::Paused; }));
    EXPECT_TRUE (API_IsPause() && API_IsPauseEnabled() && API_IsStopEnabled());
    EXPECT_TRUE (Until ([] { return API_Pause (false); })) << "once the axes rest";
    EXPECT_TRUE (Until ([] { return engine().GetAbortState() == State::AbortNone; }));
    EXPECT_TRUE (API_Stop());
    EXPECT_FALSE (API_IsStopEnabled());
    EXPECT_TRUE (UntilIdle());

    EXPECT_TRUE (API_EStopToggle());
    EXPECT_TRUE (API_IsEStop());
    EXPECT_FALSE (API_IsOutputEnabled() || API_IsCodeEnabled());
    EXPECT_TRUE (API_EStop (false));
    EXPECT_TRUE (Until ([] { return ! API_IsEStop() && API_IsIdle(); }));
}

// An unattended cell starts as soon as it may, and nobody is there to close a message.
TEST_F (OperationsTest, AStartIsNeverRefusedOnceItIsEnabled)
{
    ASSERT_TRUE (Open ("G91 G0 X0.2\n"));
    for (int i = 0; i < 8; ++i)
        EXPECT_TRUE (Ask (
            []
            {
                for (const double end = Clock::Milliseconds() + 5000; ! API_IsStartEnabled() && Clock::Milliseconds() < end;)
                    std::this_thread::yield();
                return API_Start();
            }));
}

TEST_F (OperationsTest, ARequestThatIsGivenUpNeverRuns)
{
    ASSERT_TRUE (Open ("G1 X400 F300\n"));
    std::atomic<bool> stop{false};
    bool started = true;
    std::thread host (
        [&]
        {
            const MessageThread::GiveUpWhen givenUp ([&] { return stop.load(); });
            started = API_Start();
        });
    std::this_thread::sleep_for (std::chrono::milliseconds (50)); // the message thread is busy
    stop = true;
    host.join();
    EXPECT_FALSE (started);
    Wait (0.3);
    EXPECT_TRUE (API_IsIdle());
}

TEST_F (OperationsTest, AStopEndsAMessageAndWhatItsTextWouldStart)
{
    struct Operator : juce::Timer
    {
        Operator() { startTimer (300); }
        void timerCallback() override
        {
            stopTimer();
            boxes = Globals().GetOpenMessageBoxCount();
            inAnEmergency ? API_EStop (true) : API_Stop();
        }
        int boxes = 0;
        bool inAnEmergency = false;
    } theOperator;
    const double before = API_InfoMotorPosition (0);
    EXPECT_EQ (API_Evaluate ("msg('Close the door');startcode('G91 G0 X5')"), 0.0);
    EXPECT_EQ (theOperator.boxes, 1);
    Wait (0.3);
    EXPECT_TRUE (API_IsIdle());
    EXPECT_EQ (API_InfoMotorPosition (0), before);

    theOperator.inAnEmergency = true;
    theOperator.startTimer (300);
    API_Evaluate ("msg('Close the door');cmd('Machine.Emergency_Stop')");
    EXPECT_TRUE (API_IsEStop()) << "released";
    EXPECT_TRUE (API_EStop (false));
    juce::ModalComponentManager::getInstance()->cancelAllModalComponents();
}

TEST_F (OperationsTest, AnEmergencyStopDoesNotWaitForALoad)
{
    std::string code = "M3 S100\n";
    for (int i = 0; i < 200000; ++i)
        code += "G1 X" + std::to_string (i % 300) + " F100\n";
    BoxCloser closer;
    ASSERT_TRUE (API_OpenCode (code.c_str()));
    EXPECT_FALSE (API_IsOpenEnabled() || API_IsProgramLoaded());
    EXPECT_TRUE (API_EStopToggle());
    EXPECT_TRUE (API_IsEStop());
    EXPECT_TRUE (Until ([&] { return closer.sawBox; })) << "the load has ended";
    EXPECT_EQ (API_GetLineCount(), 0);
    EXPECT_TRUE (API_EStopToggle());
    EXPECT_FALSE (API_IsEStop());
}

TEST_F (OperationsTest, PointsAndPositions)
{
    const int before = API_PointsCount();
    EXPECT_TRUE (API_PointsAdd3 (1, 2, 3) && API_PointsAdd9 (1, 2, 3, 4, 5, 6, 7, 8, 9));
    EXPECT_EQ (API_PointsCount(), before + 2);
    EXPECT_TRUE (API_PointsClear());
    EXPECT_EQ (API_PointsCount(), 0);

    ASSERT_TRUE (Ask ([] { return API_StartCode ("G21 G90 G0 X25.4 A9"); }));
    ASSERT_TRUE (UntilIdle());
    Settings().units = 1;
    ASSERT_TRUE (Until ([] { return std::abs (API_InfoWorkUnitsPosition (0) - 1) < 0.001; }, 5));
    EXPECT_NEAR (API_InfoMotorPosition (0), 25.4, 0.01);
    EXPECT_NEAR (API_InfoMotorUnitsPosition (0), 1, 0.001);
    EXPECT_EQ (API_InfoWorkUnitsPosition (3), API_InfoWorkPosition (3)) << "angles are never converted";
    double x, y, z;
    EXPECT_TRUE (API_InfoWorkPosition3 (&x, &y, &z));
    EXPECT_EQ (x, API_InfoWorkPosition (0));
    EXPECT_TRUE (std::isnan (API_InfoWorkPosition (-1)) && std::isnan (API_InfoWorkPosition (9)));
    EXPECT_EQ (API_InfoOutputFreq (32), 0);
    EXPECT_EQ (API_InfoAux (8), 0);
}
