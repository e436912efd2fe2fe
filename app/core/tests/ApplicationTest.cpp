/*
 * Runs the application as a host, a shell or a second start would meet it, partly in this process
 * and partly as a separate program. The in-process tests register callbacks, call RunProfile,
 * which comes back after something has called ExitForce, and then take the callbacks away. The
 * tests with a StartedProgram wait until it is up, talk to it through the pipe or further
 * launches, and end it with a signal. TMPDIR decides where instances look for each other, and it
 * belongs to the whole process, so a test that sets it unsets it at its end.
 */
#include "app/core/Globals.h"
#include "app/core/Instance.h"
#include "automation/api/Api.h"
#include "automation/pipe/PipeClient.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "testsupport/StartedProgram.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <sys/file.h>

namespace
{
// The callbacks capture nothing, so what they record has to live outside the tests. It outlasts a
// test, too, and must be cleared before a new count.
std::vector<int> states;
std::string printed;
}

// Through the host's entry points, in this process.
TEST (Application, AHostHearsOfStartAndEndAndOfOutput)
{
    const TestDisplay display;
    const TempFolder folder;
    // Lock files lie below TMPDIR, so a folder of its own keeps this start apart from a program
    // that already runs on the computer.
    setenv ("TMPDIR", folder.path().c_str(), 1);
    states.clear();
    SetOutputCB (
        [] (char* text)
        {
            // The text belongs to the callback: it is copied first and then given back with
            // FreeString.
            printed += text;
            FreeString (text);
        });
    SetInitialiseCB (
        [] (int state)
        {
            // Recorded before the early return, so that the end, state 0, is counted as well as
            // the start, state 1.
            states.push_back (state);
            if (state == 0)
                return;
            EXPECT_TRUE (Globals().uiUp);
            EXPECT_TRUE (Messages().IsUIReady());
            // The lock is not counted: a second request is refused while the first holds, and a
            // single release makes up for both. While it is held, the interface doesn't report
            // itself ready.
            EXPECT_TRUE (Messages().SetLock (true));
            EXPECT_FALSE (Messages().SetLock (true));
            EXPECT_FALSE (Messages().IsUIReady());
            EXPECT_TRUE (Messages().SetLock (false));
            Log().Print ("up", true);
            // RunProfile blocks in the message loop, so without this call the test would never get
            // past it.
            ExitForce();
        });
    const int result = RunProfile (true, folder.file ("profiles/Host").c_str());
    SetInitialiseCB (nullptr);
    SetOutputCB (nullptr);

    EXPECT_EQ (result, 0);
    EXPECT_EQ (states, std::vector<int> ({1, 0}));
    EXPECT_EQ (printed, "up\n");
    EXPECT_TRUE (juce::File (folder.file ("profiles/Host/UserCmd")).isDirectory());
    EXPECT_FALSE (Globals().appRunning);
    EXPECT_FALSE (Messages().IsUIReady());

    // A second start with another profile takes nothing over from the first.
    juce::File (folder.file ("profiles/Host/Settings.settings")).replaceWithText ("<Settings><units>1</units></Settings>");
    SetInitialiseCB (
        [] (int state)
        {
            // Each run adds two entries: the units at its start and -1 at its end.
            states.push_back (state == 1 ? Settings().units : -1);
            if (state == 1)
                ExitForce();
        });
    states.clear();
    RunProfile (true, folder.file ("profiles/Host").c_str());
    RunProfile (true, folder.file ("profiles/Other").c_str());
    SetInitialiseCB (nullptr);
    // Host gives 1, -1, with the units from the file written above. Other has no settings file and
    // gives 0, -1. Had the first profile's settings stayed in memory, the third entry would be 1.
    EXPECT_EQ (states, std::vector<int> ({1, -1, 0, -1}));
    unsetenv ("TMPDIR");
}

// Three threads take part: this one runs the message loop in RunProfile, the worker blocks in
// ShowMessage, and a third waits for the box and closes it. The callback must return at once, or
// the loop could not show the box.
TEST (Application, AWorkerWaitsForItsMessageBox)
{
    const TestDisplay display;
    const TempFolder folder;
    // Static, because the callbacks capture nothing and yet have to reach them.
    static std::thread worker;
    static std::atomic<int> boxes{0};
    SetInitialiseCB (
        [] (int state)
        {
            if (state == 0)
                return;
            worker = std::thread (
                []
                {
                    std::thread press (
                        []
                        {
                            // The modal component manager belongs to the message thread, so the
                            // question goes there through MessageThread::Ask and is repeated until
                            // the box is up.
                            EXPECT_TRUE (waitUntil (
                                [] {
                                    return MessageThread::Ask (
                                               [] {
                                                   return juce::ModalComponentManager::getInstance()->getNumModalComponents();
                                               }) == 1;
                                }));
                            boxes = Messages().GetOpenMessageBoxCount();
                            EXPECT_FALSE (Messages().IsUIReady());
                            MessageThread::Run (
                                [] { juce::ModalComponentManager::getInstance()->getModalComponent (0)->exitModalState (1); });
                        });
                    // Returns only after exitModalState has closed the box, which is why the
                    // closing thread has to be running before this call.
                    Messages().ShowMessage (juce::MessageBoxIconType::InfoIcon, "Title", "Text");
                    press.join();
                    EXPECT_EQ (Messages().GetOpenMessageBoxCount(), 0);
                    ExitForce();
                });
        });
    RunProfile (true, folder.file ("profiles/Host").c_str());
    // RunProfile may return while the worker is still in its last lines. A std::thread that is
    // destroyed without a join ends the whole process.
    worker.join();
    SetInitialiseCB (nullptr);
    EXPECT_EQ (boxes, 1);
}

TEST (Application, SettingsAreBackAfterARestart)
{
    StartedProgram program;
    ASSERT_TRUE (waitUntil ([&] { return program.IsUp(); }));
    Clock::Sleep (300);
    EXPECT_EQ (program.End (SIGTERM), 0);
    const auto first = program.SettingsText();
    // The count goes up by one with each start: 1 here, 2 after the second run below.
    EXPECT_TRUE (first.contains ("<cnt>1</cnt>")) << program.Output();

    // Edits the file between two runs: one setting gets a value, and an element is added that must
    // outlive the next load and save.
    juce::File (program.folder.file ("profiles/Test/Settings.settings"))
        .replaceWithText (first.replace ("<description></description>", "<description>Lathe 2</description><mine>x</mine>"));
    program.Start ({});
    setenv ("TMPDIR", program.folder.path().c_str(), 1);
    ASSERT_TRUE (waitUntil ([] { return PipeTransact ("isuiready\n", true) == "1"; })) << program.Output();
    EXPECT_EQ (program.End (SIGHUP), 0);
    const auto second = program.SettingsText();
    for (const auto* text : {"<cnt>2</cnt>", "<description>Lathe 2</description>", "<mine>x</mine>"})
        EXPECT_TRUE (second.contains (text)) << text;
    // Cuts out what stands between the key and the next "<". From "<displayX>12</displayX>" that
    // is ">12", and it must be the same after both runs: a restart doesn't move the window.
    for (const auto* key : {"displayX", "displayY", "displayW", "displayH"})
        EXPECT_EQ (first.fromFirstOccurrenceOf (key, false, false).upToFirstOccurrenceOf ("<", false, false),
                   second.fromFirstOccurrenceOf (key, false, false).upToFirstOccurrenceOf ("<", false, false))
            << key;
    unsetenv ("TMPDIR");
}

// SIGTERM and SIGHUP end the program in order and save. After a crash the memory can't be relied
// on, so the settings file has to stay as it was.
TEST (Application, ACrashEndsSoonAndSavesNothing)
{
    StartedProgram program;
    ASSERT_TRUE (waitUntil ([&] { return program.IsUp(); }));
    Clock::Sleep (300);
    const auto before = program.SettingsText();
    const auto start = Clock::Seconds();
    // End gives the status from wait: the process must die by a signal, not exit with a code. The
    // time limit below catches a crash handler that hangs.
    EXPECT_TRUE (WIFSIGNALED (program.End (SIGSEGV)));
    EXPECT_LT (Clock::Seconds() - start, 10);
    EXPECT_TRUE (program.Output().contains ("Crash:\n"));
    EXPECT_EQ (program.SettingsText(), before);
}

TEST (Application, OpensTheProgramsThatStartsName)
{
    const TempFolder programs;
    const auto first = programs.write ("first.nc", "G1 X1 F100\nM30\n");
    const auto second = programs.write ("second.nc", "G1 X2 F100\nM30\n");
    StartedProgram program (std::vector<std::string>{first});
    setenv ("TMPDIR", program.folder.path().c_str(), 1);
    // The name alone is not enough: opening must also be enabled again before the next start hands
    // over another file.
    const auto isOpen = [] (const std::string& file) { return PipeTransact ("filename\n", true) == file && IsOpenEnabled(); };
    EXPECT_TRUE (waitUntil ([&] { return isOpen (first); })) << program.Output();

    const auto startAgain = [&] (const std::string& argument)
    {
        // Starts at -1, so a launch that couldn't be waited for doesn't pass as a success.
        int status = -1;
        waitpid (program.Launch ({argument}, {}), &status, 0);
        EXPECT_EQ (status, 0);
    };
    startAgain (second);
    EXPECT_TRUE (waitUntil ([&] { return isOpen (second); })) << program.Output();

    startAgain ("linecount");
    startAgain ("testcode G0 X1\nG0 X2");
    startAgain ("stop");
    // linecount gives 2, for the two lines of second.nc, and the other two commands give 0. The
    // answers have to come in the order of the starts.
    EXPECT_TRUE (waitUntil ([&] { return program.Output().endsWith ("2\n0\n0\n"); })) << program.Output();

    // Whoever starts the program wants to see it. A command may come from a script.
    const std::vector<std::vector<std::string>> starts{{"linecount"}, {}, {"-p", program.folder.file ("profiles/Test")}, {first}};
    for (const auto& arguments : starts)
    {
        // Hidden again in each round, or the window shown by one start would count for the next.
        EXPECT_TRUE (Hide());
        waitpid (program.Launch (arguments, {}), nullptr, 0);
        // Compares addresses, which works because the loop variable is a reference into starts.
        // Only the first entry is a command.
        const bool isCommand = &arguments == &starts[0];
        // That nothing appears can only be shown by waiting, so the wait for the command is short.
        // The others return as soon as the window is visible and may take long on a busy computer.
        EXPECT_EQ (waitUntil ([] { return IsVisible() != 0; }, isCommand ? 1 : 60), ! isCommand) << arguments.size();
    }

    // One machine is open at a time.
    for (const auto& [profile, isOther] :
         {std::pair (program.folder.file ("profiles/Test"), false), std::pair (std::string ("Lathe"), true)})
    {
        // The open profile is accepted and another one is refused with a message. Output keeps
        // growing, so the refused profile must come second, or its message would be found in the
        // other round as well.
        int status = -1;
        waitpid (program.Launch ({"-p", profile}, {}), &status, 0);
        EXPECT_EQ (status != 0, isOther) << profile;
        EXPECT_EQ (program.Output().contains ("Test: This machine is open."), isOther) << profile;
    }
    EXPECT_EQ (program.End (SIGTERM), 0);
    unsetenv ("TMPDIR");
}

TEST (Instance, ALaterStartHandsItsArgumentsOver)
{
    const TempFolder folder;
    // A name beyond ASCII, since the folder becomes part of the paths that the instances use.
    const auto place = folder.file ("Fräse");
    std::filesystem::create_directory (place);
    setenv ("TMPDIR", place.c_str(), 1);
    // A lock file of another user doesn't count.
    const auto lock0 = place + "/xelto-" + std::to_string (getuid()) + ".lock";
    close (open (lock0.c_str(), O_CREAT | O_RDWR, 0666));
    // Only root can give the file to another user. Otherwise it is removed, the open below fails,
    // and the lock attempt on -1 does nothing; the rest of the test runs all the same.
    if (getuid() != 0 || chown (lock0.c_str(), 1, 1) != 0)
        unlink (lock0.c_str());
    const int taken = open (lock0.c_str(), O_RDWR);
    flock (taken, LOCK_EX | LOCK_NB);
    InstanceCls first;
    ASSERT_TRUE (first.TakeLock());
    {
        InstanceCls second;
        EXPECT_FALSE (second.TakeLock());
        juce::String refusal;
        // Nobody listens yet: the arguments have to wait until Listen is called below.
        EXPECT_TRUE (second.HandOver ({"with space", "", "\"quoted\""}, refusal));
    }
    // The arguments may arrive on another thread while this one polls.
    std::mutex lock;
    juce::StringArray received;
    first.Listen (
        [&] (const juce::StringArray& arguments)
        {
            const std::lock_guard<std::mutex> scope (lock);
            received = arguments;
        });
    EXPECT_TRUE (waitUntil (
        [&]
        {
            const std::lock_guard<std::mutex> scope (lock);
            return received.size() == 3;
        }));
    // The empty argument shows as nothing between two bars, and blanks and quotes come through
    // unchanged.
    EXPECT_EQ (received.joinIntoString ("|"), "with space||\"quoted\"");
    close (taken);
    unsetenv ("TMPDIR");
}
