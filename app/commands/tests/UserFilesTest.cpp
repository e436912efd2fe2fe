/*
 * Checks how files written by the operator act on the application: headers that name his commands,
 * expressions that run on events, and a Loop list that is evaluated again and again. The fixture
 * writes commands and expressions into the profile before the application starts. The Loop tests
 * load their list into the shared events object and steer it through variables of the evaluator.
 * They then wait for evaluations or for an effect on the machine, and clear the list when done.
 * The last tests deal with refreshes of the windows and with a worker thread.
 */
#include "app/commands/tests/RunningApplication.h"

#include "app/commands/FileTypes.h"
#include "app/commands/UserDefined.h"
#include "app/core/StateManager.h"

TEST (UserFiles, HeadersNameTheirEntries)
{
    const TempFolder folder;
    // Each case gives a file, its text and what the header must yield. Other comments may come
    // before the entries, but the first line of code ends the header: the name after G0 and the
    // desc after import are not taken. Without a name the file name serves, less its leading
    // number and extension, so 05_Probe_Edge.gcode becomes Probe_Edge. In Python files names is
    // accepted for name, but nam is not.
    const struct
    {
        const char *file, *text, *name, *description, *exec;
        int number;
        // clang-format off
    } cases[] = {{"a.gcode", "%\n; x\n(name,Surface Probe,7)\n(desc, Finds it )\nG0 X1\n", "Surface Probe", "Finds it", "", 7},
                 {"b.gcode", "(NAME Surface Probe)\n", "Surface Probe", "", "", 0},
                 {"05_Probe_Edge.gcode", "G0 X1\n(name,No)\n", "Probe_Edge", "", "", 0},
                 {"c.py", "#!/usr/bin/python\n# name = Align\n## desc = Align the part\n#nam=x\n# exec = -x\n", "Align", "Align the part", "-x", 0},
                 {"d.py", "#names=Other\nimport os\n#desc=no\n", "Other", "", "", 0}};
    // clang-format on
    for (const auto& c : cases)
    {
        UserDefinedItemStruct item;
        bool hasName = false;
        EXPECT_TRUE (readUserFileHeader (juce::File (folder.write (c.file, c.text)), hasName, item)) << c.file;
        EXPECT_EQ (item.name, c.name);
        EXPECT_EQ (item.description, c.description) << c.file;
        EXPECT_EQ (item.exec, c.exec);
        EXPECT_EQ (item.number, c.number);
    }

    // Written by a program that knew no UTF-8
    const std::string text = "(name,\xe0 la carte" + std::string (200, 'x') + ")\n";
    UserDefinedItemStruct item;
    bool hasName = false;
    // In UTF-8 the byte e0 must be followed by continuation bytes, but a space follows here. The
    // name must still be read to its end, beyond the 200 letters.
    EXPECT_TRUE (readUserFileHeader (juce::File (folder.write ("old.gcode", text)), hasName, item));
    EXPECT_TRUE (item.name.endsWith ("xxx"));
}

TEST (UserFiles, ExtensionsTellTheKind)
{
    // An extension in capitals is recognised. An empty one and .txt give 0, the same as .nc.
    for (const auto& [extension, type] :
         {std::pair (".MIDI", 20), {".nc", 0}, {".GM1", 10}, {".txt", 0}, {".settings", 1001}, {".py", 22}, {"", 0}})
        EXPECT_EQ (CommandsCls::GetFileType (extension), type) << extension;
}

class UserFilesTest : public RunningApplication
{
protected:
    void Prepare() override
    {
        Write ("UserCmd/b.gcode", "G91 G0 X1\n");
        Write ("UserCmd/A.gcode", "(name,First)\nG91 G0 Y1\n");
        Write ("Expr.txt", "#OnJog\n1\n");
        Write ("Expr1.txt", "one = 1; unknown_function_(1)\n#OnInit\n_jog_speed = 7\n");
        Write ("Expr3_probe.txt", "#OnJog\n0/0\n");
    }

    void Write (const juce::String& name, const juce::String& text)
    {
        const juce::File file (folder.file ("profiles/Test/" + name.toStdString()));
        // This also makes the folders above the file, such as UserCmd, without which the text
        // could not be written.
        file.create();
        file.replaceWithText (text);
    }

    static int Count (const juce::String& wanted)
    {
        int count = 0;
        for (int i = 0; i < Globals().GetLogLineCount(); ++i)
        {
            juce::String line;
            Globals().GetLogLine (i, line);
            // A line that holds the text twice still counts once.
            count += line.contains (wanted);
        }
        return count;
    }
};

TEST_F (UserFilesTest, CommandsOfTheOperatorRun)
{
    // A.gcode gets 837 and b.gcode 838, although b.gcode was written first. No file is left for
    // 839, so it is refused.
    EXPECT_EQ (commands().GetCommand (837)->displayName, "First");
    ASSERT_TRUE (Run (838));
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (WorkPosition().X, 1, 1e-6);
    EXPECT_FALSE (Run (839));
}

TEST_F (UserFilesTest, ExpressionsOfTheOperatorWatch)
{
    // The OnInit section has run by the end of SetUp, although the line above it in the same file
    // fails.
    EXPECT_EQ (Settings().jogSpeed, 7);
    ASSERT_TRUE (Until ([] { return Count ("Expression Error") > 0 && engine().IsReadyForCommand(); }));
    Wait (0.5); // many ticks
    // The failing line stands before any event header in Expr1.txt. However often it is evaluated,
    // it may fill the log with one message only.
    EXPECT_EQ (Count ("Expression Error"), 1);

    // Two files have an OnJog section: Expr.txt yields 1, Expr3_probe.txt yields 0/0. One result
    // that is not finite is enough to make the whole list so, and the jog is refused.
    EXPECT_FALSE (std::isfinite (Globals().stateManager->events.RunList (ExprEventsCls::OnJog)));
    EXPECT_FALSE (engine().StartJogMove());
    EXPECT_EQ (Count ("|!Abort"), 1);
}

// A #Loop line may start the program while a switch is held, or whenever the machine is free. After a halt or a stop it needs a
// new press.
TEST_F (UserFilesTest, AHeldSwitchOfTheLoopStartsNothingAfterAStop)
{
    // A program that waits at a halt does not count as running here, which is what tells a restart
    // from a halt that lasts.
    const auto isRunning = [] { return engine().GetRunMode() == RunStateCls::ProgramRunning && ! engine().CanResume(); };
    auto& events = Globals().stateManager->events;
    auto& evaluator = *Globals().evaluator;
    evaluator.SetVariable ("held", false, 0);
    events.Clear();
    // The first line asks for a start on every pass while held is 1, the second while held is 2
    // and the machine is idle. The last line counts the passes, so that the test can tell when the
    // list has been evaluated.
    ASSERT_TRUE (events.Load (
        juce::File (folder.write ("Loop.txt", "if (held == 1, start (), 0)\nif (held == 2 && _hw_idle, start (), 0)\n"
                                              "pause (low == 1)\nturns = turns + 1\n"))));
    const auto hasSeenStop = [&]
    {
        double turns = 0;
        return evaluator.GetVariable ("turns", turns) && turns >= 2;
    };
    for (const int held : {1, 2})
    {
        // The first move takes 5 / 600 min = 0.5 s, so the halt at M0 comes well within the 5 s
        // allowed below.
        ASSERT_TRUE (Load ("G91 F600\nG1 X5\nM0\nG1 X5\n"));
        evaluator.SetVariable ("turns", false, 0);
        // The list has to see the switch released, with held at 0, before the next line presses
        // it. Otherwise that would be no new press.
        ASSERT_TRUE (Until (hasSeenStop));
        evaluator.SetVariable ("held", false, held);
        ASSERT_TRUE (Until (isRunning)) << held << Count ("Expression Error");
        ASSERT_TRUE (Until ([] { return engine().CanResume(); }, 5));
        // The switch stays on all this time, so a list that could end the halt would have done it
        // by now.
        Wait (1.5);
        EXPECT_TRUE (engine().CanResume()) << "a halt";
        ASSERT_TRUE (Run (Command::stop));
        Wait (1.5);
        EXPECT_TRUE (engine().IsRunIdle()) << "a stop";
        evaluator.SetVariable ("held", false, 0);
        // Gives the list time to see the release. If held went to 0 and back between two passes,
        // the press would not be noticed as a new one.
        Wait (0.3);
        evaluator.SetVariable ("held", false, held);
        EXPECT_TRUE (Until (isRunning)) << "pressed again";
        evaluator.SetVariable ("held", false, 0);
        ASSERT_TRUE (Run (Command::stop));
        ASSERT_TRUE (UntilIdle());
    }
    events.Clear();
}

// A lever that pauses, like a feed hold at a door: one #Loop line goes by its position, the other by its changes.
TEST_F (UserFilesTest, ALeverOfTheLoopEndsOnlyItsOwnPause)
{
    const auto canResume = [] { return engine().CanResume(); };
    const auto isRunning = []
    { return engine().GetRunMode() == RunStateCls::ProgramRunning && engine().GetAbortState() == RunStateCls::AbortNone; };
    auto& events = Globals().stateManager->events;
    auto& evaluator = *Globals().evaluator;
    // Returns when the lines have been evaluated that often with the lever there.
    const auto set = [&] (double lever, int evaluations = 3)
    {
        evaluator.SetVariable ("lever", false, lever);
        // The lever is set before the counter. The other way round, passes that still saw the old
        // lever could be counted.
        evaluator.SetVariable ("turns", false, 0);
        const auto isSeen = [&]
        {
            double turns = 0;
            return evaluator.GetVariable ("turns", turns) && turns >= evaluations;
        };
        ASSERT_TRUE (Until (isSeen));
    };
    // The second form of the line acts only when lever differs from last. With both at 0 it calls
    // pause for the first time when the lever goes to 1.
    evaluator.SetVariable ("last", false, 0);
    const std::string byPlace = "if (lever, pause (1), pause (0))\n";
    for (const std::string& text : {byPlace, std::string ("if (lever != last, pause (lever), 0); last = lever\n")})
    {
        events.Clear();
        ASSERT_TRUE (events.Load (juce::File (folder.write ("Loop.txt", text + "turns = turns + 1\n"))));
        // The program halts at once, then moves for 300 / 600 min = 30 s, which leaves it under
        // way during the checks that follow.
        ASSERT_TRUE (Load ("G91 F600\nM0\nG1 X300\n"));
        set (0);
        ASSERT_TRUE (Run (Command::start)) << text;
        ASSERT_TRUE (Until (canResume));
        set (1);
        set (0);
        // Letting the lever go has called pause (0), but M0 made this halt and not the lever, so
        // the program must go on waiting.
        EXPECT_TRUE (canResume()) << "a halt: " << text;

        ASSERT_TRUE (Run (Command::start));
        ASSERT_TRUE (Until (isRunning));
        set (1);
        EXPECT_TRUE (Until (canResume)) << text;
        set (0);
        EXPECT_TRUE (Until (isRunning)) << "its own: " << text;
        if (text == byPlace)
        {
            // One pass instead of three: the release may come while the machine is still slowing
            // down, and must end the pause even so.
            set (1, 1);
            set (0);
            EXPECT_TRUE (Until (isRunning)) << "let go at once";
        }

        ASSERT_TRUE (Run (Command::pauseOrGoOn));
        ASSERT_TRUE (Until (canResume));
        set (1);
        set (0);
        // The pause was there before the lever moved, so moving it to and fro must not end it.
        EXPECT_TRUE (canResume()) << "the operator's: " << text;
        ASSERT_TRUE (Run (Command::stop));
        ASSERT_TRUE (UntilIdle());
    }
    events.Clear();
}

// The switch may be that of a door, or an emergency stop that latches.
TEST_F (UserFilesTest, WhatTheLoopStopsStaysSoWhileItsSwitchIsOn)
{
    auto& events = Globals().stateManager->events;
    const auto set = [] (double open) { Globals().evaluator->SetVariable ("open", false, open); };
    const auto isRunning = [] { return engine().GetRunMode() == RunStateCls::ProgramRunning && ! engine().CanResume(); };
    for (const std::string command : {"Stop", "Emergency_Stop", "Pause"})
    {
        SCOPED_TRACE (command);
        set (0);
        events.Clear();
        // The line gives the command on every pass while open is set and does nothing once it is
        // 0. Nothing in it takes the command back.
        ASSERT_TRUE (events.Load (juce::File (folder.write ("Loop.txt", "if (open, cmd ('Machine." + command + "'), 0)\n"))));
        ASSERT_TRUE (Load ("G91 F600\nG1 X300\n"));
        ASSERT_TRUE (Run (Command::start));
        ASSERT_TRUE (Until (isRunning));
        set (1);
        ASSERT_TRUE (Until ([&] { return ! isRunning(); }, 3));
        for (int i = 0; i < 2; ++i)
        {
            Wait (0.8);
            commands().machine_SetEStop (false);
            commands().machine_Start();
            Wait (0.3);
            // The start may come between two passes and set the machine moving for a moment. The
            // next pass has to stop it again.
            EXPECT_TRUE (Until ([&] { return ! isRunning(); }, 3)) << i;
        }
        set (0);
        // The list must see the switch off before the emergency stop is released, or its next pass
        // could set the stop again.
        Wait (0.1);
        commands().machine_SetEStop (false);
        Wait (0.5);
        // Of the three commands only Pause leaves a run that can go on. It stays paused with the
        // switch off, since the line then gives no command.
        EXPECT_EQ (engine().GetAbortState() == RunStateCls::Paused, command == "Pause");
        Run (Command::stop);
        ASSERT_TRUE (UntilIdle());
    }
    events.Clear();
}

TEST_F (UserFilesTest, AJogOfTheLoopLastsAsLongAsItIsAskedFor)
{
    auto& events = Globals().stateManager->events;
    events.Clear();
    Globals().evaluator->SetVariable ("held", false, 0);
    // The first form ends the jog by no longer calling jog, the second by passing 0 as the speed.
    // Either way the movement must be over within a second.
    for (const std::string text : {"if (held, jog (0, 1, 0, 0), 0)\n", "if (_hw_idle, jog (0, held, 0, 0), 0)\n"})
    {
        ASSERT_TRUE (events.Load (juce::File (folder.write ("Loop.txt", text))));
        const double start = WorkPosition().X;
        Wait (0.6);
        Globals().evaluator->SetVariable ("held", false, 1);
        EXPECT_TRUE (Until ([&] { return WorkPosition().X > start + 0.01; })) << text;
        Globals().evaluator->SetVariable ("held", false, 0);
        EXPECT_TRUE (Until ([] { return ! Globals().jogDevice->IsJogging(); }, 1)) << text;
        events.Clear();
    }
}

// A device that is silent reads 0, which is far from the stick's rest position.
TEST_F (UserFilesTest, AStickThatIsSilentMovesNothingByTheLoop)
{
    auto& events = Globals().stateManager->events;
    // Tells whether X moves with the stick at this value. The first wait lets a jog begin or run
    // out, and the two positions 0.3 s apart then show what lasts.
    const auto tell = [] (double value, const Kestrovan::ExpressionUtils::Silence& silence = {})
    {
        Globals().evaluator->SetVariable ("lx", false, value, silence);
        Wait (0.5);
        const double start = WorkPosition().X;
        Wait (0.3);
        return WorkPosition().X != start;
    };
    // Puts the stick at rest before the list is loaded, so that its first pass asks for no
    // movement.
    tell (128);
    events.Clear();
    // At rest 128 gives 0, and 255 gives 127 / 127 = 1, full speed. Up to 12 steps from rest count
    // as none, since 12 / 127 = 0.094 is below 0.1. A plain 0 would give -128 / 127, about full
    // speed backwards.
    ASSERT_TRUE (events.Load (
        juce::File (folder.write ("Loop.txt", "jx = (lx - 128) / 127\njx = if (abs (jx) < 0.1, 0, jx)\njog (0, jx, 0, 0)\n"))));
    for (const double place : {128, 255})
    {
        EXPECT_FALSE (tell (128));
        EXPECT_EQ (tell (place), place != 128);
        // The value 0 comes with its silence flag set, once after the stick was at rest and once
        // during a jog. Neither may leave the axis moving.
        EXPECT_FALSE (tell (0, std::make_shared<std::atomic<bool>> (true))) << place;
    }
    EXPECT_FALSE (tell (128));
    events.Clear();
}

TEST_F (UserFilesTest, WhatADamagedFileHasLostRunsForNoOtherEvent)
{
    const std::string zeros (5, '\0');
    const int told = Count ("Expr.txt is damaged");
    ExprEventsCls events;
    // After zero bytes the lines are dropped up to the next event header, because a header may be
    // among what was lost. So 7 does not run for OnStart, nor 8 for OnStop. The OnStop header
    // itself is found although zero bytes stand before it.
    EXPECT_TRUE (events.Load (
        juce::File (folder.write ("Expr.txt", "#OnStart\n1\n5" + zeros + "6\n7\n" + zeros + "#OnStop\n2\n" + zeros + "\n8\n"))));
    EXPECT_EQ (events.RunList (ExprEventsCls::OnStart), 1);
    EXPECT_EQ (events.RunList (ExprEventsCls::OnStop), 2);
    // Three damaged places in the file make one message, not three.
    EXPECT_EQ (Count ("Expr.txt is damaged"), told + 1);
}

// An expression of a panel that waits dispatches messages. No other refresh may begin then: it would wait there again.
TEST_F (UserFilesTest, NoRefreshBeginsInsideAnother)
{
    struct Panel : UIState
    {
        void UpdateState() override
        {
            // The probe below runs in the first refresh only, and later ones return at once.
            if (std::exchange (looked, true))
                return;
            auto& closeCommand = *commands().GetCommand (Command::closeProgram);
            closeCommand.enabled = true; // nothing is open: the next refresh sees it
            commands().RequestRefresh();
            double result;
            // The sleep dispatches messages, among them the refresh requested above. If that began
            // here it would clear the enabled flag, and refreshed would become true.
            Globals().evaluator->Evaluate ("sleep(0.4)", result);
            refreshed = ! closeCommand.enabled;
        }
        bool looked = false, refreshed = false;
    } panel;
    Globals().stateManager->AddUIState (&panel);
    EXPECT_TRUE (Until ([&] { return panel.looked; }));
    EXPECT_FALSE (panel.refreshed);
    // The request is held back but not lost: it is served once the outer refresh has ended.
    EXPECT_TRUE (Until ([] { return ! commands().GetCommand (Command::closeProgram)->enabled; }));
    // The manager was given a pointer to a local object, which has to be taken out before it goes
    // out of scope.
    Globals().stateManager->RemoveUIState (&panel);
}

TEST_F (UserFilesTest, AWorkerLocksTheWindowFromItsFirstReportToItsLast)
{
    std::atomic<bool> seen{false}, ended{false};
    std::thread worker (
        [&]
        {
            Kestrovan::RunWorker (&commands().threadHandler, nullptr,
                                  [&]() -> int
                                  {
                                      for (const double progress : {0.1, 0.2, 0.3})
                                          commands().threadHandler.ThreadProgress (std::this_thread::get_id(), progress);
                                      // Keeps the worker alive until the test has seen the lock,
                                      // which a short run might set and release unnoticed.
                                      while (! seen)
                                          Clock::Sleep (1);
                                      // Work that ends by an exception must release the window
                                      // just as a normal return does.
                                      throw 1;
                                  });
            ended = true;
        });
    EXPECT_TRUE (Until ([] { return Globals().IsLocked(); }));
    EXPECT_EQ (*Globals().GetProgressRef(), 100); // nobody knows how much there is
    seen = true;
    // Waiting this way keeps the message thread dispatching until the worker has ended, so the
    // join below has next to nothing left to wait for.
    EXPECT_TRUE (Until ([&] { return ended && ! Globals().IsLocked(); }));
    worker.join();
    EXPECT_EQ (*Globals().GetProgressRef(), 0);
}
