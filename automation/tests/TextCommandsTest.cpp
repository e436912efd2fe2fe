/*
 * Sends text commands to a running application and checks the replies and what the machine then
 * does. Apart from the first test, which calls runTextCommand itself, requests go through two
 * named pipes, written by plain TextPipe clients, PipeTransact, a shell or forked processes. The
 * test body occupies the message thread, so work that needs this thread moves on while the test is
 * in Until or Wait. Clock::Sleep and a bare join hold it up on purpose, which shows what is obeyed
 * or answered without it. An emergency stop stays set until a request or API_EStop takes it back.
 */
#include "automation/pipe/TextCommands.h"
#include "app/commands/CommandIds.h"
#include "app/commands/tests/RunningApplication.h"
#include "automation/api/Operations.h"
#include "automation/pipe/PipeClient.h"
#include "automation/pipe/TextPipe.h"
#include "motion/engine/JogDevice.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

// Replies carry no separator, so expected strings run together: "10.000000" is the reply "1"
// followed by "0.000000".
class TextCommandsTest : public RunningApplication
{
protected:
    // The mode asked for here is 0666 less the umask; TheFilesBelongToThisUserAlone later expects
    // 0600.
    void Prepare() override
    {
        // As a crash leaves them.
        for (const char* name : {"Kestrovan_in", "Kestrovan_out"})
            mkfifo (folder.file (name).c_str(), 0666);
    }

    // What another program does while the application works.
    static std::string Meanwhile (const std::function<std::string()>& ask)
    {
        std::string reply;
        // Set after reply is written, so the waiting side never takes a half-written string for
        // the answer.
        std::atomic<bool> done{false};
        std::thread client (
            [&]
            {
                reply = ask();
                done = true;
            });
        // A join in place of this wait would block the message thread, and a request that needs it
        // could not be answered.
        EXPECT_TRUE (Until ([&] { return done.load(); }));
        client.join();
        return reply;
    }

    static std::string Ask (const std::string& request)
    {
        // The request must bring its own line end, as PipeTransact gets it unchanged.
        return Meanwhile ([&] { return PipeTransact (request, true); });
    }

    // The message thread is busy until 50 ms after the last text.
    void ExpectReplies (const std::vector<std::string>& texts, const std::string& expected)
    {
        // One client writes all the texts before any reply is read, so later texts arrive while
        // earlier ones still wait for the message thread.
        TextPipe client;
        EXPECT_TRUE (client.Connect());
        for (const auto& text : texts)
        {
            EXPECT_TRUE (client.Write (text));
            Clock::Sleep (50);
        }
        // Must be read before Until lets messages run: it shows how far a stop got without them.
        stateWhileBusy = engine().GetAbortState();
        std::string replies;
        Until (
            [&]
            {
                replies += client.Read (1);
                return replies.size() >= expected.size();
            });
        // Surplus replies would arrive in this time and spoil the comparison. With an empty
        // expected text the loop above ends after its first read, so this wait is the real check
        // that nothing comes.
        Wait (0.2);
        EXPECT_EQ (replies + client.Read (1), expected) << texts.back();
    }

    // The thread that reads the requests stands still, as on a busy computer.
    static void HoldUpReader (double seconds = 0.6)
    {
        // A signal handler is a plain function and cannot capture, so the time reaches it through
        // a static. 0.6 becomes 600000 microseconds.
        static std::atomic<double> time;
        time = seconds;
        std::signal (SIGUSR1, [] (int) { usleep (useconds_t (1e6 * time)); });
        // Linux lists each thread of the process here. The signal goes to the one thread by its
        // id, since one sent to the process could be taken by any thread.
        for (const auto& thread : std::filesystem::directory_iterator ("/proc/self/task"))
        {
            std::string name;
            std::getline (std::ifstream (thread.path() / "comm"), name);
            if (name == "NamedPipes")
                syscall (SYS_tgkill, getpid(), std::stoi (thread.path().filename()), SIGUSR1);
        }
        // Gives the signal time to arrive, so that the reader already sleeps when the caller sends
        // its request.
        Clock::Sleep (50);
    }

    static bool isJogging() { return Globals().jogDevice->IsJogging(); }

    // Another program.
    static int Fork (const std::function<void()>& work)
    {
        // The child has a copy of the memory but only the calling thread, so no message thread
        // runs there. It leaves by _exit, which skips the exit handlers and static destructors of
        // the copied application.
        const int process = fork();
        if (process == 0)
        {
            work();
            _exit (0);
        }
        return process;
    }

    // The engine's abort state as the latest ExpectReplies saw it, before messages ran again.
    int stateWhileBusy = 0;
};

TEST_F (TextCommandsTest, EachWordAnswersInItsForm)
{
    // The order matters: "param _foo" reads back the 2.5 that the case before it has set. For
    // 1e300, a number of 301 digits, the reply ends after 31 characters.
    const struct
    {
        const char *request, *reply;
        // clang-format off
    } cases[] = {
        {"isidle", "1"}, {"ISIDLE", "<unknown>"}, {"isidle ", "<unknown>"}, {"isidle\r", "<unknown>"}, {"version", "Kestrovan Xelto 21.11.15"},
        {"param _foo=2.5", "2.500000"}, {"param _foo", "2.500000"}, {"param _foo=abc", "0.000000"}, {"param a=b=c", "NAN"}, {"param ", "NAN"},
        {"param _foo=1e300", "1000000000000000052504760255204"}, {"setprogress 5e1", "0"}, {"setprogress 50", "1"}, {"evaluate \"1+2\"", "3.000000"},
        {"getcmdcount", "1057"}, {"getcmdcounts", "1057"}, {"getcmdname 3", "File.Close"}, {"getcmdname x", "<empty>"}, {"getcmdid File.Close", "3"},
        {"cmdexecstr 7", "0"}, {"cmdexecstr 7|a|b", "0"}, {"cmdexecval 996|12.5", "1"}, {"cmdexecintval 399|2|1", "1"}, {"testcode G0 X1\nG0 Y2", "0"},
        {"testcode G0 X1\nG1 X[1", "1"}, {"filename", "<empty>"}, {"linenum", "-1"}, {"joghex", "00000000"}, {"input2", "0"}, {"outputduty8", "0.000000"},
        {"outputfreq4", "<unknown>"}, {"aux5", "<unknown>"}, {"posmotorw", "0.000000"},
        {"", ""}, {"-x", ""}, {"/part.nc", ""}, {"Profile 1", ""},
    };
    // clang-format on
    for (const auto& entry : cases)
        EXPECT_EQ (formatReply (runTextCommand (entry.request), true), entry.reply) << entry.request;
    // The reply "1" to "cmdexecval 996|12.5" does not show that the value arrived; the setting
    // does.
    EXPECT_EQ (Settings().jogSpeed, 12.5);

    // The position is not finite at first, and the texts compared below need real numbers.
    ASSERT_TRUE (Until ([] { return std::isfinite (API_InfoWorkPosition (0)); }));
    juce::String position;
    // Builds one line for each of the nine axes, such as "X: 0.000000". The reply has no line end
    // after the last one, hence the one added in the comparison.
    for (const char axis : std::string ("xyzabcuvw"))
        position << juce::String::charToString (axis).toUpperCase() << ": "
                 << formatReply (runTextCommand (juce::String ("poswork") + axis), true) << "\n";
    EXPECT_EQ (formatReply (runTextCommand ("poswork"), true) + "\n", position);
    EXPECT_TRUE (Until ([] { return formatReply (runTextCommand ("outputhex"), true) == "00000004"; }));
}

TEST_F (TextCommandsTest, TheFilesBelongToThisUserAlone)
{
    struct stat info
    {
    };
    ASSERT_EQ (stat (folder.file ("Kestrovan_in").c_str(), &info), 0);
    // The mask drops the bits for the file type, which st_mode holds as well.
    EXPECT_EQ (info.st_mode & 0777, 0600u);
    EXPECT_FALSE (TextPipe().Serve()) << "served already";
    EXPECT_EQ (Ask ("profname\n"), "Test");
}

// It writes a text line by line.
TEST_F (TextCommandsTest, APlainShellGetsItsRepliesRealTime)
{
    const auto reply = Meanwhile (
        []
        {
            char text[100]{};
            // The shell keeps the reply pipe open as descriptor 3 across both requests. The three
            // lines of testcode must give one reply: "1" for the faulty "G1 X[1", where the first
            // line alone would give "0". Then come the first nine letters of the version, together
            // "1Kestrovan".
            FILE* shell = popen ("bash -c 'cd $TMPDIR; exec 3<Kestrovan_out; printf \"testcode G0 X1\\nG0 X2\\nG1 X[1\\n\" "
                                 ">Kestrovan_in; head -c1 <&3;"
                                 "echo version >Kestrovan_in; head -c9 <&3'",
                                 "r");
            const bool read = fgets (text, sizeof (text), shell) != nullptr;
            pclose (shell);
            return std::string (read ? text : "");
        });
    EXPECT_EQ (reply, "1Kestrovan");
}

TEST_F (TextCommandsTest, ALongRequestRunsAsAWholeOrNotAtAll)
{
    // Fills the text with line ends up to exactly the given length, so the length is at its limit
    // while the code stays the same.
    const auto request = [] (const char* code, size_t length) { return code + std::string (length - strlen (code), '\n'); };
    // Exactly longestText characters are still taken, and the program is loaded.
    ExpectReplies ({request ("opencode G0 X1", TextPipe::longestText)}, "1");
    ASSERT_TRUE (Until ([] { return API_IsProgramLoaded() && API_IsUIReady(); }));

    ASSERT_TRUE (Until ([] { return std::isfinite (API_InfoWorkPosition (0)); }));
    const double before = API_InfoWorkPosition (0);
    const auto start = request ("startcode G0 X9", TextPipe::longestText);
    // One character more, and the request is neither answered nor begun, whether written plainly
    // or sent by PipeTransact. The position would show a start that ended quickly.
    ExpectReplies ({start + "\n"}, "");
    EXPECT_EQ (PipeTransact (start + "\n", true), "");
    EXPECT_TRUE (API_IsIdle());
    EXPECT_EQ (API_InfoWorkPosition (0), before);
    ExpectReplies ({start + "\nestop_enable\n"}, "1"); // in what is dropped as well
    EXPECT_TRUE (API_EStop (false));
}

TEST_F (TextCommandsTest, AStopComesFirstRealTime)
{
    ASSERT_EQ (Ask ("opencode G1 X400 F300\n"), "1");
    ASSERT_TRUE (Until ([] { return API_IsStartEnabled(); }));
    // The stop cancels the start before it, whether both come in one text or in two, so start
    // answers "0" as well.
    ExpectReplies ({"start\nstop\n"}, "00"); // the stop had nothing to do
    ExpectReplies ({"start\n", "stop\n"}, "00");
    EXPECT_TRUE (API_IsIdle());
    // The stop overtakes: its "0" comes first, then "0.000000" from the evaluation, whose sleep it
    // cut short before startcode.
    ExpectReplies ({"evaluate sleep(5000);startcode('G1 X9 F10')\n", "stop\n"}, "00.000000");
    EXPECT_TRUE (API_IsIdle());
    // A stop cancels what was asked before it, not what follows: the second start answers "1" and
    // the machine moves.
    ExpectReplies ({"start\nstop\nstart\n"}, "001");
    ASSERT_TRUE (Until ([] { return API_InfoSpeed() > 100; }));

    // Here the stop has a running program to end, so it answers "1", as does estop_enable. The "0"
    // of testcode, which was sent first, comes last.
    ExpectReplies ({"testcode G0 X1\n", "stop\nestop_enable\n"}, "110"); // the test waited for the message thread
    EXPECT_GE (stateWhileBusy, RunStateCls::EStopRequested);
    EXPECT_TRUE (UntilIdle());
    EXPECT_EQ (Ask ("estop_disable\n"), "1");
    ASSERT_TRUE (Until ([] { return API_IsStartEnabled(); }));
    // The word estop switches over: the first one sets the emergency stop, the stop after it
    // leaves it set, and the next estop releases it.
    ExpectReplies ({"estop\nstop\n"}, "10");
    EXPECT_TRUE (API_IsEStop());
    EXPECT_EQ (Ask ("estop\n"), "1");
}

// Another client's text may lack its last line end, as files do.
TEST_F (TextCommandsTest, AStopCountsAfterAnUnfinishedTextRealTime)
{
    TextPipe client;
    ASSERT_TRUE (client.Connect());
    // Four ways in which a stop can meet unfinished text: after a program without its last line
    // end, from another client (the empty piece), cut in two, and without any line end. The halves
    // "estop" and "_enable" must be joined, not run as two words.
    const std::vector<std::string> stops[] = {
        {"opencode G0 X1\nG0 X2", "estop_enable\r\n"}, {"opencode G0 X1\nG0 X2", ""}, {"estop", "_enable\n"}, {"estop_enable"}};
    for (const auto& pieces : stops)
    {
        for (const auto& piece : pieces)
        {
            if (piece.empty())
                EXPECT_EQ (PipeTransact ("estop_enable\n", true), "1");
            EXPECT_TRUE (client.Write (piece));
            Clock::Sleep (piece[0] == 'o' ? 100 : 10);
        }
        EXPECT_TRUE (Until ([] { return API_IsEStop(); })) << pieces.back();
        EXPECT_EQ (Ask ("estop_disable\n"), "1");
        // Text that was acted on early must not be read as a second stop once the first has been
        // released.
        Wait (0.1);
        EXPECT_FALSE (API_IsEStop()) << "it came once more";
    }
    // The unfinished opencode requests were dropped by the stops that came after them.
    EXPECT_FALSE (API_IsProgramLoaded());
}

// In pieces, and one that is too long takes nothing else with it.
TEST_F (TextCommandsTest, ATextOfSeveralLinesBelongsTogetherRealTime)
{
    ASSERT_TRUE (Until ([] { return API_IsCodeExEnabled(); }));
    TextPipe client;
    ASSERT_TRUE (client.Connect());
    // The pieces join to one relative program: X1, Y2 and X1 again, which ends at X 2 and Y 2.
    // Taken line by line, only the first piece would belong to startcode.
    for (const char* piece : {"startcode G91\n", "G0 X1\n", "G0 Y", "2\n", "G0 X1\n"})
    {
        EXPECT_TRUE (client.Write (piece));
        Clock::Sleep (5);
    }
    EXPECT_TRUE (Until ([] { return std::abs (API_InfoMotorPosition (0) - 2) < 1e-6 && API_IsIdle(); }));
    EXPECT_NEAR (API_InfoMotorPosition (1), 2, 1e-6);

    ASSERT_TRUE (Until ([] { return API_IsCodeExEnabled(); }));
    EXPECT_TRUE (client.Write ("evaluate jog(0,1,0,0)\n"));
    EXPECT_TRUE (Until (isJogging));
    // The overlong print line is dropped alone; the line after it in the same write must still end
    // the jog.
    EXPECT_TRUE (client.Write ("print " + std::string (2500, 'x') + "\nevaluate jog(0,0,0,0)\n"));
    EXPECT_TRUE (Until ([&] { return ! isJogging(); }, 1));
}

TEST_F (TextCommandsTest, AStopPassesWaitingClients)
{
    std::string waited = "none", stopped;
    std::thread waiting ([&] { waited = PipeTransact ("testcode G0 X1\n", true); }); // for the message thread, which is busy here
    Clock::Sleep (200);
    std::thread stop ([&] { stopped = PipeTransact ("estop_enable\n", true); });
    // A bare join keeps the message thread blocked, so the stop has to be answered without it
    // while testcode still waits.
    stop.join();
    EXPECT_EQ (stopped, "1");
    EXPECT_TRUE (API_IsEStop());
    // The first client does need the message thread, so it is joined from another one. Its "0"
    // differs from the stop's "1", which would show mixed up replies.
    EXPECT_EQ (Meanwhile (
                   [&]
                   {
                       waiting.join();
                       return waited;
                   }),
               "0")
        << "his own reply";
    EXPECT_EQ (Ask ("profname\n"), "Test");
    EXPECT_EQ (Ask ("estop_disable\n"), "1");
}

// A request that only stops passes those that wait, in whatever words it is said.
TEST_F (TextCommandsTest, EveryWayToStopPassesWaitingClients)
{
    // Gives the stop command a text for mdi('HALT') to find; the capitals differ on purpose. The
    // index is built anew after the change.
    commands().GetCommand (Command::stop)->mdiText = "Halt";
    commands().IndexShortcuts();
    // jogEnds is no state of the engine: it marks the cases in which a jog runs and has to end.
    constexpr int paused = RunStateCls::PauseRequested, stopped = RunStateCls::StopRequested,
                  estopped = RunStateCls::EStopRequested, jogEnds = -1;
    const struct
    {
        const char* request;
        int state;
    } cases[] = {{"cmdexec 349", estopped},
                 {"cmdexecval 349|1", estopped},
                 {"cmdexecintval 349|1|1", estopped},
                 {"cmdexecstr 349|on", estopped},
                 {"cmdexec 351", stopped},
                 {"cmdexec 352", paused},
                 {"cmdexec 352", jogEnds},
                 {"evaluate cmd('Machine.Emergency_Stop')", estopped},
                 {"evaluate mdi('HALT')", stopped},
                 {"evaluate pause(1)", paused},
                 {"evaluate jog(0,0,0,0)", jogEnds}};
    for (const auto& entry : cases)
    {
        ASSERT_TRUE (Until ([] { return API_IsCodeExEnabled(); })) << entry.request;
        const auto move = [&]
        {
            Ask (entry.state == jogEnds ? "evaluate jog(0,1,0,0)\n" : "startcode G91 G1 X100 F300\n");
            return Until ([&] { return API_InfoSpeed() > 100 && isJogging() == (entry.state == jogEnds); }, 1);
        };
        // Repeats the whole start if it was refused or the machine did not get above 100 within a
        // second.
        ASSERT_TRUE (Until (move)) << entry.request;

        std::thread first ([] { PipeTransact ("testcode G0 X1\n", true); }); // for the message thread, which is busy here
        Clock::Sleep (50);
        std::thread second ([&] { PipeTransact (std::string (entry.request) + "\n", true); });
        // A stronger stop than the one expected counts too, hence the comparison by order.
        const auto isObeyed = [&] { return entry.state == jogEnds ? ! isJogging() : engine().GetAbortState() >= entry.state; };
        // Polls with Sleep for about 5 s at most. Until would let messages run, and the stop could
        // then simply wait its turn.
        for (int i = 0; i < 5000 && ! isObeyed(); ++i)
            Clock::Sleep (1);
        EXPECT_TRUE (isObeyed()) << entry.request;

        second.join();
        Meanwhile (
            [&]
            {
                first.join();
                return std::string();
            });
        // Ends what a pause leaves open, then releases the emergency stop, so the next case can
        // start.
        Ask ("stop\n");
        EXPECT_TRUE (UntilIdle()) << entry.request;
        Ask ("estop_disable\n");
    }
}

TEST_F (TextCommandsTest, EachClientGetsItsOwnReply)
{
    // Differing replies show any mix-up. The second request names stop() in a branch that is not
    // taken, so it must still give 202.
    const struct
    {
        const char *request, *reply;
    } clients[] = {{"evaluate 101", "101.000000"},
                   {"evaluate if(0,stop());sleep(0.002);202", "202.000000"},
                   {"evaluate stop()", "0.000000"},
                   {"cmdexec 351", "0"},
                   {"profname", "Test"}};
    // Five clients and the shell. It is set in full before a thread starts, so it cannot reach 0
    // early.
    std::atomic<int> left{int (std::size (clients)) + 1};
    std::vector<std::thread> threads;
    TextPipe shell; // knows only the two files
    ASSERT_TRUE (shell.Connect());
    const auto askPlainly = [&]
    {
        EXPECT_TRUE (shell.Write ("version\n"));
        EXPECT_EQ (shell.Read (5000), "Kestrovan Xelto 21.11.15");
    };
    askPlainly();
    threads.emplace_back (
        [&]
        {
            for (int i = 0; i < 50; ++i, Clock::Sleep (5))
                askPlainly();
            --left;
        });
    // The reference is to the array element, not to a loop copy, so it still holds while the
    // threads run.
    for (const auto& client : clients)
        threads.emplace_back (
            [&]
            {
                for (int i = 0; i < 50; ++i, Clock::Sleep (5))
                    EXPECT_EQ (PipeTransact (client.request + std::string ("\n"), true), client.reply) << client.request;
                --left;
            });
    EXPECT_TRUE (Until ([&] { return left == 0; }));
    for (auto& thread : threads)
        thread.join();
}

// Another client may be suspended in the middle of its request, or may not have read its reply.
TEST_F (TextCommandsTest, AnUnfinishedRequestHoldsUpNoOtherClient)
{
    // Stays connected to the end of the test and never reads its reply.
    TextPipe client;
    ASSERT_TRUE (client.Connect() && client.Write ("isidle\n"));
    for (const auto& [request, reply] : {std::pair{"estop_enable\n", "1"}, {"profname\n", "Test"}, {"estop_disable\n", "1"}})
    {
        const double start = Clock::Milliseconds();
        EXPECT_EQ (Ask (request), reply);
        EXPECT_LT (Clock::Milliseconds() - start, 5000) << request; // a client gives up after 10 s
    }
}

TEST_F (TextCommandsTest, EachClientGetsItsOwnReplyToARequestReadLate)
{
    // All hundred requests pile up while the reader sleeps, and are then read at one go.
    HoldUpReader();
    std::vector<std::thread> clients;
    std::atomic<int> left{0};
    // A thread may count down before the loop counts it, so left can fall below 0 for a moment.
    // The sum is right after the loop, and it is not looked at earlier.
    for (int i = 1; i <= 100; ++i, ++left)
        clients.emplace_back (
            [&left, i]
            {
                const auto number = std::to_string (i);
                // Twenty stops lie among eighty evaluations: they find nothing to stop and must
                // not cut off the others. Client 7 expects "7.000000", client 10 expects "0".
                if (i % 5 == 0)
                    EXPECT_EQ (PipeTransact ("stop\n", true), "0");
                else
                    EXPECT_EQ (PipeTransact ("evaluate " + number + "\n", true), number + ".000000");
                --left;
            });
    EXPECT_TRUE (Until ([&] { return left == 0; }));
    for (auto& client : clients)
        client.join();
}

// The release may come by any of these requests.
TEST_F (TextCommandsTest, AReleaseThatIsReadLateUndoesNoLaterEmergencyStopRealTime)
{
    for (const char* request : {"estop_disable", "estop", "cmdexec 349", "cmdexecval 349|0",
                                "evaluate cmd('Machine.Emergency_Stop',0)", "evaluate nop();cmd('Machine.Emergency_Stop',0)"})
    {
        EXPECT_TRUE (API_EStop (true));
        HoldUpReader();
        std::thread client ([&] { PipeTransact (std::string (request) + "\n", true); });
        // The second emergency stop comes about 150 ms into the reader's 600 ms, so the release
        // has been written but not yet read.
        Clock::Sleep (100);
        EXPECT_TRUE (API_EStop (true));
        Meanwhile (
            [&]
            {
                client.join();
                return std::string();
            });
        EXPECT_TRUE (API_IsEStop()) << request;
        EXPECT_EQ (Ask ("estop_disable\n"), "1");
    }
}

// The release was asked for before the emergency stop.
TEST_F (TextCommandsTest, ALaterEmergencyStopHoldsRealTime)
{
    EXPECT_EQ (Ask ("estop_enable\n"), "1");
    // The evaluation still sleeps when the new stop arrives. The stop answers "1" first, then the
    // release fails with "0.000000".
    ExpectReplies ({"evaluate sleep(0.2);cmd('Machine.Emergency_Stop',0)\n", "cmdexecval 349|1\n"}, "10.000000");
    EXPECT_TRUE (API_IsEStop());
    // Here the release comes before the stop in the text, so both succeed, with "1.000000" each,
    // and the stop stands at the end.
    ExpectReplies ({"evaluate cmd('Machine.Emergency_Stop',0)\nevaluate nop();cmd('Machine.Emergency_Stop',1)\n"},
                   "1.0000001.000000");
    EXPECT_TRUE (API_IsEStop());
    EXPECT_EQ (Ask ("estop_disable\n"), "1");
}

TEST_F (TextCommandsTest, WhatHasWaitedForTenSecondsNeverBeginsRealTime)
{
    ASSERT_TRUE (Until ([] { return API_IsCodeExEnabled(); }));
    TextPipe client;
    ASSERT_TRUE (client.Connect());
    // Keeps the message thread's work occupied for longer than the 10 s that the next request may
    // wait.
    ASSERT_TRUE (client.Write ("evaluate sleep(10.5)\n"));
    Clock::Sleep (100);
    ASSERT_TRUE (client.Write ("startcode G53 G0 X9\n"));
    // Messages run past the end of the sleep, so the start would get its turn here if it still
    // counted.
    Wait (11.0);
    EXPECT_TRUE (API_IsIdle());
    EXPECT_NEAR (API_InfoMotorPosition (0), 0.0, 1e-6);
}

TEST_F (TextCommandsTest, AStopEndsWhatWaitsForItsTurnRealTime)
{
    ASSERT_TRUE (Until ([] { return API_IsCodeExEnabled(); }));
    std::string start;
    std::thread first ([] { PipeTransact ("testcode G0 X1\n", true); }); // for the message thread, which is busy here
    Clock::Sleep (200);
    std::thread second ([&] { start = PipeTransact ("startcode G53 G0 X9\n", true); });
    Clock::Sleep (200);
    // Called directly, not through the pipe, while the start waits behind testcode.
    API_Stop();
    const auto answered = Meanwhile (
        [&]
        {
            first.join();
            second.join();
            return start;
        });
    EXPECT_EQ (answered, "0");
    Wait (0.2);
    EXPECT_TRUE (API_IsIdle());
    // The stop ended what was waiting then; a new start is accepted.
    EXPECT_EQ (Ask ("startcode G53 G0 X1\n"), "1");
    EXPECT_TRUE (UntilIdle());
}

TEST_F (TextCommandsTest, NoClientWaitsForAnother)
{
    TextPipe shell;
    ASSERT_TRUE (shell.Connect());
    // Ten requests in a row. Behind a sleep of 6 s that began 200 ms ago, the first alone would
    // take more than the 4 s allowed.
    const auto isAnsweredAtOnce = [] (const auto& ask)
    {
        const double start = Clock::Milliseconds();
        for (int i = 0; i < 10; ++i)
            EXPECT_EQ (ask(), "Test");
        EXPECT_LT (Clock::Milliseconds() - start, 4000); // the other one takes 6 s
    };
    const auto askPlainly = [&]
    {
        EXPECT_TRUE (shell.Write ("profname\n"));
        return shell.Read (5000);
    };
    isAnsweredAtOnce (askPlainly);

    const int other = Fork ([] { PipeTransact ("evaluate sleep(6)\n", true); });
    Clock::Sleep (200);
    isAnsweredAtOnce (askPlainly);
    isAnsweredAtOnce ([] { return PipeTransact ("profname\n", true); });
    kill (other, SIGKILL);
    waitpid (other, nullptr, 0);

    // Now the plain pipe itself is busy, so only PipeTransact is timed.
    EXPECT_TRUE (shell.Write ("evaluate sleep(6)\n"));
    Clock::Sleep (200);
    isAnsweredAtOnce ([] { return PipeTransact ("profname\n", true); });
}

// The request that ends the jog would never come, or would have to wait.
TEST_F (TextCommandsTest, AJogEndsWithItsClientAndWhenPlainWritersAreBusy)
{
    const std::string jog = "evaluate jog(0,1,0,0)\n";
    TextPipe shell;
    ASSERT_TRUE (shell.Connect());
    ASSERT_TRUE (Until ([] { return API_IsCodeExEnabled(); }));
    ASSERT_TRUE (shell.Write (jog));
    ASSERT_TRUE (Until (isJogging));
    Wait (1.0);
    EXPECT_TRUE (isJogging()) << "until it is taken back";
    // The sleep takes 3 s but the jog must end within 2, so it cannot have waited for the sleep to
    // finish.
    ASSERT_TRUE (shell.Write ("evaluate sleep(3)\n"));
    EXPECT_TRUE (Until ([] { return ! isJogging(); }, 2));
    EXPECT_TRUE (UntilIdle());

    // The child stays alive after its reply, so the jog goes on until the kill.
    const int other = Fork (
        [&]
        {
            PipeTransact (jog, true);
            Clock::Sleep (60000);
        });
    EXPECT_TRUE (Until (isJogging));
    Wait (1.0);
    EXPECT_TRUE (isJogging());
    // Until waitpid the dead process keeps its id, so the id still being there does not mean that
    // the client lives.
    kill (other, SIGKILL); // nobody has waited for its end yet
    EXPECT_TRUE (Until ([] { return ! isJogging(); }, 5));
    waitpid (other, nullptr, 0);
}

TEST_F (TextCommandsTest, WhatAClientHasAskedForEndsWithItRealTime)
{
    ASSERT_TRUE (Until ([] { return API_IsCodeExEnabled(); }));
    // The client is destroyed on return, without reading its reply.
    const auto askAndEnd = [] (const std::string& request)
    {
        TextPipe client;
        return client.Connect() && client.Write (client.WaitApart (request));
    };
    ASSERT_TRUE (askAndEnd ("startcode G53 G0 X9\n"));
    // Keeps messages from running until the client is gone; Wait then gives the start its chance.
    Clock::Sleep (300);
    Wait (0.3);
    EXPECT_TRUE (API_IsIdle());
    EXPECT_NEAR (API_InfoMotorPosition (0), 0.0, 1e-6);

    ASSERT_TRUE (askAndEnd ("testcode G0 X1\n"));
    Clock::Sleep (300);
    EXPECT_EQ (Ask ("profname\n"), "Test") << "the other one's reply";

    // The next one asks before anybody can have noticed.
    ASSERT_TRUE (Until ([] { return API_IsCodeExEnabled(); }));
    const int other = Fork (
        []
        {
            TextPipe client;
            if (client.Connect() && client.Write (client.WaitApart ("startcode G53 G0 X9\n")))
                Clock::Sleep (200);
        });
    // Blocks the message thread too, so the start is still waiting when its client has ended.
    waitpid (other, nullptr, 0);
    std::string answered;
    std::thread next ([&] { answered = PipeTransact ("profname\n", true); });
    next.join(); // the message thread is busy here
    EXPECT_EQ (answered, "Test");
    // Messages run again here, and a start that had outlived its client would move the axis.
    Wait (0.3);
    EXPECT_TRUE (API_IsIdle());
    EXPECT_NEAR (API_InfoMotorPosition (0), 0.0, 1e-6);
}
