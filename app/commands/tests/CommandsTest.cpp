#include "app/commands/tests/RunningApplication.h"

#include "app/commands/CommandTable.h"
#include "app/commands/Shortcuts.h"
#include "ui/widgets/Sliders.h"

#include <filesystem>

class CommandsTest : public RunningApplication
{
};

TEST_F (CommandsTest, EveryCommandHasItsNameAndPlace)
{
    const std::pair<const char*, CommandID> names[] = {
        {"File.Open_File", 6},     {"Program.Swap_XYZ-UVW", 343}, {"View.Show.Show_G28,_G30", 281},
        {"Jog.Jog_Axis_X-", 1001}, {"Not_Implemented", 1057},     {"Machine.Coordinate_System.Select.1", 729},
        {"File.Generate", 119},    {"file.open_file", 0},         {"Machine.Move.Axis_To_Zero.UV", 658}};
    for (const auto& [name, id] : names)
        EXPECT_EQ (commands().GetCommandIdFromName (std::string (name)), id) << name;
    EXPECT_EQ (commands().GetCommand (-1), nullptr);
    EXPECT_EQ (commands().GetCommand (1058), nullptr);

    EXPECT_EQ (commands().GetCommandPathText (381, " / "),
               commands().GetCommand (363)->displayName + " / " + commands().GetCommand (370)->displayName + " / Show");
    EXPECT_EQ (commands().GetCommandPathText (Command::topView, "/"), "Top View");
    EXPECT_EQ (commands().GetCommand (Command::firstRecentFile)->displayName, "Recent 1");

    const auto keys = TempFolder::read (folder.file ("profiles/Test/Keys.txt"));
    EXPECT_EQ (keys.substr (0, 24), "View/Top View=268435646\n");
    EXPECT_NE (keys.find ("Jog/Jog Axis X-=8858370129/\"\"/1001\n"), std::string::npos);
    EXPECT_EQ (commands().GetCommandIdFromKey (27), Command::emergencyStop);
    EXPECT_EQ (commands().GetCommand (Command::firstJog)->shortcutText, "Ctrl+Left");
}

TEST_F (CommandsTest, ADamagedKeyFileKeepsTheKeyOfTheEmergencyStopAndIsKept)
{
    const std::string name = "profiles/Test/Keys.txt", stop = "Machine/Emergency Stop=27\n", zeros (4, '\0');
    const auto whole = "Machine/User Commands/UserCommand 1=65\n" + TempFolder::read (folder.file (name));
    const auto place = whole.find (stop), end = place + stop.size();
    const struct
    {
        const char* damage;
        std::string text;
        CommandID pause; // on the key of the next line
    } files[] = {{"zeros between the lines", std::string (whole).insert (place, zeros), 352},
                 {"zeros in the key", std::string (whole).replace (end - 2, 1, zeros), 352},
                 {"zeros in the key, which another command has",
                  "Machine/Test File=27\n" + std::string (whole).replace (end - 2, 1, zeros), 352},
                 {"cut within the key", whole.substr (0, end - 2), 0},
                 {"a lost quote", std::string (whole).replace (place, stop.size(), "X=221/#a\"/ac44\n"), 352}};
    for (const auto& file : files)
    {
        folder.write (name, file.text);
        commands().ReadKeyFile();
        commands().IndexShortcuts();
        EXPECT_EQ (commands().GetCommandIdFromKey (27), Command::emergencyStop) << file.damage;
        EXPECT_EQ (commands().GetCommandIdFromKey (8), file.pause) << file.damage;

        auto shortcuts = listShortcuts();
        shortcuts.front().mdiText = juce::String (file.damage).toUpperCase();
        EXPECT_TRUE (saveShortcuts (shortcuts));
        EXPECT_NE (TempFolder::read (folder.file (name)), file.text);
        bool isKept = false;
        for (const auto& entry : std::filesystem::directory_iterator (folder.file ("profiles/Test")))
            isKept = isKept || (entry.is_regular_file() && TempFolder::read (entry.path()) == file.text);
        EXPECT_TRUE (isKept) << file.damage;
    }

    folder.write (name, "Machine/Emergency Stop=268435657"); // F12, as somebody types it
    commands().ReadKeyFile();
    commands().IndexShortcuts();
    EXPECT_EQ (commands().GetCommandIdFromKey (268435657), Command::emergencyStop);
}

TEST_F (CommandsTest, AnOwnCommandKeepsItsKeyWhenAnotherFileComes)
{
    constexpr uint64_t f11 = 268435656, f12 = 268435657;
    folder.write ("profiles/Test/Keys.txt", // of an older version
                  "File/Generate/Generate 1=268435656\nMachine/User Commands/UserCommand 1=268435657\n");
    for (const std::string file : {"Frame.nc", "Eject.nc"})
    {
        folder.write ("profiles/Test/UserGen/" + file, "G0 X1\n");
        folder.write ("profiles/Test/UserCmd/" + file, "G0 X1\n");
        commands().ReadKeyFile();
        commands().IndexShortcuts();
        const int place = file == "Frame.nc" ? 0 : 1;
        EXPECT_EQ (commands().GetCommandIdFromKey (f11), Command::firstGenerator + place);
        EXPECT_EQ (commands().GetCommandIdFromKey (f12), Command::firstUserCommand + place);
    }
}

TEST_F (CommandsTest, CommandsWithoutHandlerAreNeverEnabled)
{
    commands().UpdateCommandStates (0, 0);
    for (const auto& row : commandRows())
        if (row.run == nullptr && row.path[0] != '@')
            for (CommandID id = row.first; id <= row.last; ++id)
                EXPECT_FALSE (commands().GetCommand (id)->enabled) << id;
    for (const CommandID id : {227, 295, 274, Command::currentTool, Command::firstJog}) // menus, a value, an axis to jog
        EXPECT_TRUE (commands().GetCommand (id)->enabled) << id;
}

// The mark of a command changes with its setting, whether the command, another settings file or a program has changed it.
TEST_F (CommandsTest, MarksFollowTheSettings)
{
    auto& s = Settings();
    const std::pair<CommandID, int*> switches[] = {
        {276, &s.displayGrid}, {291, &s.displayPanelLeft}, {318, &s.gcodeOptionalBlock}, {385, &s.singleStepEnabled}};
    for (const auto& [id, setting] : switches)
        for (const int value : {0, 1})
        {
            *setting = value;
            commands().RefreshCommand (id);
            EXPECT_EQ (commands().GetCommand (id)->checked, value != 0) << id;
        }
}

TEST_F (CommandsTest, AWorkerGetsItsResultAndADisabledCommandDoesNotRun)
{
    std::atomic<bool> ended{false};
    bool closed = true, set = false;
    std::thread worker (
        [&]
        {
            closed = commands().RunCommand (Command::closeProgram); // nothing is open
            const auto args = CommandArgsStruct::WithValue (5);
            set = commands().RunCommand (Command::setJogSpeed, &args);
            ended = true;
        });
    EXPECT_TRUE (Until ([&] { return ended.load(); }));
    worker.join();
    EXPECT_FALSE (closed);
    EXPECT_TRUE (set);
    EXPECT_EQ (Settings().jogSpeed, 5);

    auto* args = new CommandArgsStruct (CommandArgsStruct::WithValue (6));
    juce::WaitableEvent done;
    bool result = false;
    commands().ExecCommandFromNameASync (std::string ("No.Such"), args, &result, &done);
    EXPECT_TRUE (done.wait (0));
    EXPECT_FALSE (result);
}

TEST_F (CommandsTest, APartIsMade)
{
    // Zero the work where the machine stands, move by hand, run a program.
    ASSERT_TRUE (Until ([] { return Run (Command::moveToZero); })); // to zero; the controller may still be setting itself up
    ASSERT_TRUE (UntilIdle());
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G0 X3 Y4")));
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (WorkPosition().X, 3, 1e-6);
    ASSERT_TRUE (Run (695)); // X is zero here
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (WorkPosition().X, 0, 1e-6);
    EXPECT_NEAR (WorkPosition().Y, 4, 1e-6);
    ASSERT_TRUE (Run (Command::workToValue, CommandArgsStruct::WithIndex (1, 1.5)));
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (WorkPosition().Y, 1.5, 1e-6);

    ASSERT_TRUE (Load ("G21 G90\nM3 S1000\nG1 X10 Y10 F3000\nG0 X0\nM5\nM30\n"));
    EXPECT_TRUE (commands().GetCommand (Command::closeProgram) != nullptr);
    ASSERT_TRUE (Until ([] { return Run (Command::start); })); // the last move may still have the picture drawn anew
    EXPECT_FALSE (Run (Command::closeProgram) && ! Globals().IsProgramLoaded()); // stays open while it runs
    ASSERT_TRUE (UntilIdle (60));
    EXPECT_NEAR (WorkPosition().X, 0, 1e-6);
    EXPECT_NEAR (WorkPosition().Y, 10, 1e-6);
}

TEST_F (CommandsTest, PauseResumeStopAndEmergencyStop)
{
    ASSERT_TRUE (Load ("G21 G90\nG1 X500 F1000\nM30\n"));
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (Until ([] { return WorkPosition().X > 1; }));

    ASSERT_TRUE (Run (Command::pauseOrGoOn));
    ASSERT_TRUE (Until (
        [] { return engine().GetAbortState() == RunStateCls::Paused && engine().CanResume() && machine().IsBufferEmpty(); }));
    const double paused = WorkPosition().X;
    Wait (0.3);
    EXPECT_EQ (WorkPosition().X, paused);
    EXPECT_FALSE (Run (Command::startFromLine)); // nothing else starts meanwhile
    ASSERT_TRUE (Run (Command::start));          // goes on
    ASSERT_TRUE (Until ([paused] { return WorkPosition().X > paused + 1; }));

    // A box that waits for an answer keeps nobody from stopping.
    Globals().PostWarning ("Look");
    ASSERT_TRUE (Until ([] { return Globals().GetOpenMessageBoxCount() > 0; }));
    EXPECT_FALSE (Globals().IsUIReady());
    ASSERT_TRUE (Run (Command::stop));
    ASSERT_TRUE (UntilIdle());
    EXPECT_LT (WorkPosition().X, 400);

    ASSERT_TRUE (Run (Command::emergencyStop));
    EXPECT_TRUE (Until ([] { return engine().GetAbortState() == RunStateCls::EStopped; }));
    commands().RefreshCommand (Command::emergencyStop);
    EXPECT_TRUE (commands().GetCommand (Command::emergencyStop)->checked);
    EXPECT_TRUE (Run (Command::emergencyStop, CommandArgsStruct::WithValue (std::nan ("")))); // no release
    EXPECT_GE (engine().GetAbortState(), RunStateCls::EStopRequested);
    ASSERT_TRUE (Run (Command::emergencyStop));
    EXPECT_TRUE (Until ([] { return engine().GetAbortState() == RunStateCls::AbortNone; }));
}

TEST_F (CommandsTest, AProgramRunsInALoop)
{
    ASSERT_TRUE (Load ("G91\nG1 X2 F6000\nM30\n"));
    for (const bool ok : {false, true})
    {
        juce::MessageManager::callAsync (
            [ok]
            {
                auto* window =
                    dynamic_cast<juce::AlertWindow*> (juce::ModalComponentManager::getInstance()->getModalComponent (0));
                ASSERT_NE (window, nullptr);
                EXPECT_NE (dynamic_cast<MySlider*> (window->getCustomComponent (0)), nullptr);
                if (auto* loops = dynamic_cast<MySlider*> (window->getCustomComponent (0)))
                    loops->SetValue (3);
                window->exitModalState (ok ? 1 : 0);
            });
        EXPECT_EQ (Run (362), ok);
        ASSERT_TRUE (UntilIdle());
        EXPECT_NEAR (WorkPosition().X, ok ? 6 : 0, 1e-6);
    }
}

TEST_F (CommandsTest, SpindleCoolantAndOutputs)
{
    for (const bool byProgram : {false, true})
    {
        Settings().uiSpindleCmd = Settings().uiCoolantCmd = byProgram;
        ASSERT_TRUE (Run (Command::spindle));
        EXPECT_TRUE (Until ([] { return machine().GetSpindleDir() == 1; })) << byProgram;
        ASSERT_TRUE (UntilIdle());
        ASSERT_TRUE (Run (Command::spindleCCW)); // reverses
        EXPECT_TRUE (Until ([] { return machine().GetSpindleDir() == -1; })) << byProgram;
        ASSERT_TRUE (UntilIdle());
        ASSERT_TRUE (Run (Command::spindle));
        EXPECT_TRUE (Until ([] { return machine().GetSpindleDir() == 0; })) << byProgram;
        ASSERT_TRUE (UntilIdle());
        EXPECT_TRUE (commands().GetCommand (Command::spindleCCW)->checked); // the next start turns the same way
        commands().GetCommand (Command::spindleCW)->checked = true;
        commands().GetCommand (Command::spindleCCW)->checked = false;

        ASSERT_TRUE (Run (Command::flood));
        EXPECT_TRUE (Until ([] { return machine().IsFloodOn(); }));
        ASSERT_TRUE (UntilIdle());
        ASSERT_TRUE (Run (Command::flood));
        EXPECT_TRUE (Until ([] { return ! machine().IsFloodOn(); }));
        ASSERT_TRUE (UntilIdle());
    }

    ASSERT_TRUE (Run (Command::outputs, CommandArgsStruct::WithIndex (2, 1)));
    EXPECT_TRUE (Until ([] { return machine().GetOutputs() == 4; }));
    EXPECT_TRUE (Run (405));
    EXPECT_TRUE (Until ([] { return machine().GetOutputs() == 0; }));
    for (const int wrong : {-4, -1, 32, 500})
        EXPECT_FALSE (commands().machine_SetOutput (wrong, true));
    EXPECT_FALSE (Run (400, CommandArgsStruct::WithValue (std::nan (""))));
}

// The operator may press a spindle button when a tap squeals at the bottom of its hole.
TEST_F (CommandsTest, WhileATapIsInWorkTheSpindlesButtonsOnlySwitchItOff)
{
    constexpr CommandID start = 350, pause = 352;
    Settings().spindleSync = 2;
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G21 G91 M3 S3000\nG4 P0.5\nG33.1 Z-5 K0.05")));
    ASSERT_TRUE (Until ([] { return machine().GetMotorPositionAxis (2) < -0.5; }));
    EXPECT_FALSE (Run (Command::spindleCCW)); // the tap would go on into the hole
    ASSERT_TRUE (Run (pause));
    ASSERT_TRUE (Until ([] { return engine().CanResume(); }));
    EXPECT_FALSE (Run (Command::spindle));
    ASSERT_TRUE (Run (start)); // turns it as the pass needs it
    ASSERT_TRUE (Until ([] { return machine().GetSpindleDir() == 0; }));
    EXPECT_FALSE (Run (Command::spindle));
    EXPECT_TRUE (Until ([] { return machine().GetSpindleDir() == -1; }));
    ASSERT_TRUE (UntilIdle());
    EXPECT_TRUE (Run (Command::spindle)); // off
    EXPECT_TRUE (Until ([] { return machine().GetSpindleDir() == 0; }));
}

// Expressions run on the message thread, as from a button, and on the thread of a program, which waits for the message thread.
TEST_F (CommandsTest, ExpressionsRunCommandsAndTheMachine)
{
    const auto value = [] (const std::string& text)
    {
        double result = -1;
        EXPECT_TRUE (Globals().evaluator->Evaluate (text, result)) << text;
        return result;
    };
    const auto jogSpeed = MakeLegalFileName (*commands().GetCommand (Command::setJogSpeed)).toStdString();
    EXPECT_EQ (value ("cmd('" + jogSpeed + "', 7)"), 1);
    EXPECT_EQ (Settings().jogSpeed, 7);
    EXPECT_EQ (value ("cmd('No.Such')"), 0);
    commands().GetCommand (Command::setJogSpeed)->mdiText = "JSPEED";
    commands().IndexShortcuts();
    EXPECT_EQ (value ("mdi('JSPEED', 8)"), 1);
    EXPECT_EQ (Settings().jogSpeed, 8);
    EXPECT_GT (value ("cmdlist()"), 900);

    EXPECT_EQ (value ("startcode('G91\\nG1 X300 F1000')"), 1);
    ASSERT_TRUE (Until ([] { return WorkPosition().X > 1; }));
    EXPECT_EQ (value ("pause(1)"), 1);
    ASSERT_TRUE (Until ([] { return engine().GetAbortState() == RunStateCls::Paused && engine().CanResume(); }));
    EXPECT_EQ (value ("start()"), 1); // goes on
    ASSERT_TRUE (Until ([] { return engine().GetAbortState() == RunStateCls::AbortNone; }));
    EXPECT_EQ (value ("stop()"), 1);
    ASSERT_TRUE (UntilIdle());
    EXPECT_LT (WorkPosition().X, 290);

    // Reading a program switches nothing; running it does.
    ASSERT_TRUE (Load ("#1=expr[out(2, 1)]\nG4 P0.1\nM30\n"));
    Wait (0.2);
    EXPECT_EQ (machine().GetOutputs(), 0u);
    ASSERT_TRUE (Until ([] { return Run (Command::start); }));
    EXPECT_TRUE (Until ([] { return machine().GetOutputs() == 4; }));
    ASSERT_TRUE (UntilIdle());

    // A program computes with the place that it has reached, not with the machine's position, which follows later.
    ASSERT_TRUE (Load ("G21 G90 G0 X0 Y0\nG68 X0 Y0 R-90\nG1 Y30 F1500\n#1=expr[seen=tomachine(0,0)]\nG1 Y0\nG69\nM30\n"));
    value ("seen = 0");
    ASSERT_TRUE (Until ([] { return Run (Command::start); }));
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (value ("0 + seen"), 30, 1e-6);
}

TEST_F (CommandsTest, OverridesStayInTheirRange)
{
    auto& s = Settings();
    const double nan = std::nan ("");
    EXPECT_TRUE (Run (373));
    EXPECT_NEAR (s.speedFeedOverride, std::min (s.uiSpeedOverrideFeedMax, 1 + s.uiSpeedOverrideFeedStep), 1e-12);
    EXPECT_TRUE (Run (372, CommandArgsStruct::WithValue (100)));
    EXPECT_EQ (s.speedFeedOverride, s.uiSpeedOverrideFeedMax);
    EXPECT_FALSE (Run (372, CommandArgsStruct::WithValue (nan)));
    EXPECT_FALSE (Run (380, CommandArgsStruct::WithValue (nan)));
    EXPECT_EQ (s.speedFeedOverride, s.uiSpeedOverrideFeedMax);
    EXPECT_EQ (s.speedSpindleOverride, 1);

    EXPECT_TRUE (Run (Command::softLimits, CommandArgsStruct::WithValue (1)));
    EXPECT_EQ (s.softLimitsIgnore, 3);
    EXPECT_TRUE (Run (Command::softLimits));
    EXPECT_EQ (s.softLimitsIgnore, 0);
    EXPECT_TRUE (Run (Command::setJogSpeed, CommandArgsStruct::WithValue (0)));
    EXPECT_EQ (s.jogSpeed, 0.01);
}

TEST_F (CommandsTest, AClickOnTheSpindleFactorFiresNoLaserThatIsOff)
{
    constexpr CommandID reset = 378, increase = 379, decrease = 380;
    Settings().spindleSpeedMin = 0.0;
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G21 G91 M3 S0\nG1 X400 F600\nS5000\nX1\nM5")));
    const double start = WorkPosition().X;
    for (const CommandID id : {decrease, increase, reset})
    {
        ASSERT_TRUE (Until ([&] { return WorkPosition().X > start + 1.0; }));
        EXPECT_TRUE (Run (id));
        Wait (0.1);
        EXPECT_EQ (machine().GetSpindleSpeed(), 0.0);
    }
    ASSERT_TRUE (Run (Command::stop));
    ASSERT_TRUE (UntilIdle());
}

TEST_F (CommandsTest, ApplyingTheSameSettingsMovesNothingAndKeepsTheSpeed)
{
    auto& state = Globals().program->state;
    const double scaled[12] = {2, 0, 0, 0, 2, 0, 0, 0, 1, 5, 0, 0};
    std::copy (std::begin (scaled), std::end (scaled), Settings().programTrans);
    const auto previous = std::make_unique<SettingsStruct> (Settings());
    previous->programTrans[0] = 1;
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G43.1 Z7\nG0 X10\nF300 G96 S31.416 M3\nM5")));
    ASSERT_TRUE (UntilIdle());

    for (int i = 0; i < 3; ++i)
    {
        commands().SetMainSettings (i == 0 ? previous.get() : std::make_unique<SettingsStruct> (Settings()).get());
        EXPECT_EQ (state.transform.GetScaleX(), 2);
        EXPECT_EQ (state.transform.GetShiftX(), 5);
        EXPECT_EQ (state.toolOffset.Z, 7);
        EXPECT_NEAR (state.spindleSpeed, 500, 0.01);
        EXPECT_EQ (state.feedPerMinute, 300);
    }
    *previous = Settings();
    Settings().speedSpindle = 9000;
    commands().SetMainSettings (previous.get());
    EXPECT_EQ (state.spindleSpeed, 9000);
    EXPECT_EQ (state.feedPerMinute, 300);
    EXPECT_TRUE (Until ([] { return commands().IsControllerReady(); }));
}

TEST_F (CommandsTest, ABrokenProgramIsReportedAndGone)
{
    BoxCloser closer;
    ASSERT_TRUE (Run (Command::openCode, CommandArgsStruct::WithText ("G1 X1 F100\nG1 X[1/0]\n")));
    ASSERT_TRUE (Until ([&] { return closer.sawBox; }));
    EXPECT_FALSE (Globals().IsProgramLoaded());
    EXPECT_FALSE (Globals().HasProgramLines());

    int line = 0;
    std::string error;
    EXPECT_FALSE (Globals().TestCode ("G0 X1\n\n\nG0 X2\nG0 Xq\n", line, error));
    EXPECT_EQ (line, 3);
    EXPECT_FALSE (error.empty());
    EXPECT_FALSE (Globals().TestFile ("/no/such/file", line, error));
    EXPECT_EQ (line, 0);
    EXPECT_TRUE (Globals().TestCode ("G0 X1\nM3\nG1 X4 F100\n", line, error)) << error;
}

TEST_F (CommandsTest, TypedLinesAreCheckedInTheMachinesModesAndFilesInTheirOwn)
{
    const std::string arc = "G0 X10 Y0\nG2 X20 I5 J0 F100\n";
    const auto file = folder.write ("arc.nc", arc);
    int line = 0;
    std::string error;
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G43.1 X30\nG0 X0 Y0\nG91")) && UntilIdle());
    EXPECT_FALSE (Globals().TestCode (arc, line, error)) << "in G91 it ends elsewhere";
    EXPECT_TRUE (Globals().TestFile (juce::String (file), line, error)) << error;
    EXPECT_TRUE (Globals().TestCode ("G90 G2 X10 R5 F100", line, error)) << "the tool's offset counts: " << error;
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G90 G49")) && UntilIdle());
}

TEST_F (CommandsTest, AProgramCanBeDrawnAgainAfterAFailure)
{
    BoxCloser closer;
    ASSERT_TRUE (Load ("G2 X10 Y10 I10 F100\n"));
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G18")) && UntilIdle());
    ASSERT_TRUE (Run (304)); // Redraw
    ASSERT_TRUE (Until ([&] { return closer.sawBox; }) && UntilHandled());
    EXPECT_FALSE (Globals().IsProgramLoaded());
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G17")) && UntilIdle());
    ASSERT_TRUE (Run (304));
    EXPECT_TRUE (Until ([] { return Globals().IsProgramLoaded(); }));
}

TEST_F (CommandsTest, AReconnectionEndsTheRun)
{
    ASSERT_TRUE (Load ("G21 G90\nG1 X500 F1000\nG1 X0\nM30\n"));
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (Until ([] { return WorkPosition().X > 1; }));
    EXPECT_TRUE (Run (973));
    ASSERT_TRUE (UntilIdle());
    EXPECT_LT (WorkPosition().X, 400);
    EXPECT_TRUE (commands().IsControllerReady());
}

TEST_F (CommandsTest, TheCameraIsMeasuredAgainstTheTool)
{
    const auto moveTo = [] (const char* code)
    { return Run (Command::startCode, CommandArgsStruct::WithText (code)) && UntilIdle(); };
    ASSERT_TRUE (moveTo ("G0 X5 Y4"));
    EXPECT_TRUE (Run (830));
    ASSERT_TRUE (moveTo ("G0 X2 Y6 Z1"));
    EXPECT_TRUE (Run (831));
    const double expected[] = {3, -2, 1};
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR (Settings().cameraOffset1[i], expected[i], 1e-6);
}
