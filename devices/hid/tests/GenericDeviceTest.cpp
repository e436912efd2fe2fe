/*
 * Runs the device manager with its threads against fake HID devices, each test with a device file
 * of its own. The text is written and loaded and the threads are started; then reports go in
 * through the fakes, and the tests watch variables, jogs, code starts and the bytes that come
 * back. As the threads run beside the test, it waits for an effect with Becomes, Jogs or Rests,
 * and sleeps where time itself matters. Permission::Stop plays a stop, after which what is still
 * held must neither move nor start anything.
 */
#include "devices/hid/HidManager.h"
#include "devices/hid/tests/HidFixture.h"

namespace
{
constexpr int vendor = 0x1234;

struct GenericDeviceTest : testing::Test
{
    HidWorld hid;
    HidManager manager{hid};

    void Load (const std::string& text)
    {
        hid.profile.write ("Usb.txt", text);
        manager.LoadDeviceFile();
        manager.StartThreads();
    }
    // What a device tells as it is found counts as held before.
    void LoadAndSettle (const std::string& text)
    {
        Load (text);
        Clock::Sleep (700);
    }
    // Compares exactly, so it suits values that a double holds without rounding. It can't wait for
    // a variable to be unset, as NaN equals nothing.
    bool Becomes (const std::string& variable, double value)
    {
        return EngineWorld::WaitFor ([&] { return hid.Variable (variable) == value; });
    }
    bool IsJogging() { return hid.world.jog.IsJogging(); }
    // Under EXPECT_FALSE no jog may be seen during the whole patience, so a longer one proves more
    // and makes the test slower.
    bool Jogs (double patience = 0.3) // s; one that is due waits for the end of the last motion
    {
        return EngineWorld::WaitFor ([&] { return IsJogging(); }, patience);
    }
    bool Rests (double patience = 0.3)
    {
        return EngineWorld::WaitFor ([&] { return ! IsJogging(); }, patience);
    }
    // As a pad that tells its place all the time.
    void Stream (FakeHid& pad, const std::vector<uint8_t>& report, double seconds)
    {
        for (const double end = Clock::Seconds() + seconds; Clock::Seconds() < end; Clock::Sleep (8))
            pad.Report (report);
    }
};
}

TEST_F (GenericDeviceTest, ZerosInTheFileCostTheirLinesOnly)
{
    FakeHid first (vendor, 1), second (vendor, 2);
    // The zeros are joined as a std::string, because a plain literal would end at its first zero
    // on the way into one.
    Load ("hid:0x1234,1\nread:key,0,1,U1\nexpr:whole = key\nexpr:cut = key" + std::string (4, '\0') +
          "\nexpr:lost = key\nhid:0x1234,2\nread:other,0,1,U1\nexpr:yours = other\n");
    EXPECT_EQ (hid.log, juce::StringArray ("|!Usb.txt is damaged: lines are lost!"));
    first.Report ({0, 7});
    second.Report ({0, 8});
    EXPECT_TRUE (Becomes ("yours", 8));
    EXPECT_TRUE (Becomes ("whole", 7));
    // NaN tells that nothing has set it: the line behind the damaged one is lost too, while the
    // next device keeps its own.
    EXPECT_TRUE (std::isnan (hid.Variable ("lost")));
}

TEST_F (GenericDeviceTest, ReportsBecomeVariables)
{
    FakeHid pad (vendor, 1);
    // A read line has a name, a report number, an offset and a format, and the number 0 takes any
    // report. Good lines stand between broken ones to show that these don't spoil their
    // neighbours. The device behind exit is absent too, but nothing about it may reach the log.
    Load ("read:early,0,1,U1 ; no device yet\n"
          "hid:0x1234,1 ; the key pad\n"
          "  name:\"pad\"\n"
          "nonsense\nreadsize:100\n"
          "read:key,3,1,u1;code\n"
          "read:other,4,1,U1\n"
          "read:below,0,2,S2\n"
          "read:large,0,4,U4\n"
          "read:beyond,0,64,U2\n"
          "read:odd,0,1,U3\n"
          "expr:\"sum = sum0 + key; sum0 = sum\"\n"
          "expr:)\n"
          "expr:twice = 2 * key\n"
          "hid:0x1234,1\nread:again,0,1,U1\n" // the same device
          "hid:0x1234,0x99;a lamp\nread:lamp,0,1,U1\n"
          "exit\nhid:0x1234,0x98\n");
    hid.evaluator.SetVariable ("sum0", false, 0);
    hid.evaluator.SetVariable ("other", false, -1);
    EXPECT_EQ (hid.log, juce::StringArray ("|!|b|iHID Connection Failed: VID:0x1234, PID:0x0099, a lamp"));

    // Report 3 gives key its byte 1. Low byte first, fe ff at offset 2 is -2 as S2, and 00 00 00
    // 80 at offset 4 is 2147483648 as U4. The line for report 4 isn't touched, so other keeps its
    // -1.
    pad.Report ({3, 7, 0xfe, 0xff, 0, 0, 0, 0x80});
    EXPECT_TRUE (Becomes ("twice", 14));
    EXPECT_EQ (hid.Variable ("key"), 7);
    // One report means one run: a second one would have made it 14.
    EXPECT_EQ (hid.Variable ("sum"), 7);
    EXPECT_EQ (hid.Variable ("below"), -2);
    EXPECT_EQ (hid.Variable ("large"), 2147483648.0);
    EXPECT_EQ (hid.Variable ("other"), -1);
    for (const auto* never : {"early", "beyond", "odd", "again", "lamp"}) // a button works as if nobody pressed it
        EXPECT_EQ (hid.Variable (never), 0) << never;
    // A full 64 bytes, though the file asks for 100 and the fake has sent 8.
    EXPECT_EQ (manager.GetLastReport (pad.node)->size(), 64u);
    EXPECT_FALSE (manager.GetLastReport ("/dev/hidraw99"));

    // A key that was held while it was unplugged is let go, though another device goes on reporting.
    FakeHid second (vendor, 2);
    Load ("hid:0x1234,1\nread:key,0,1,U1\nhid:0x1234,2\nread:count,0,1,U1");
    pad.Report ({3, 7});
    EXPECT_TRUE (Becomes ("key", 7));
    pad.Unplug();
    // Gives up after some 5 s, before the counter can wrap, and leaves 250 as a number that count
    // can't have had yet.
    for (uint8_t i = 1; hid.Variable ("key") != 0 && i < 250; ++i)
    {
        second.Report ({0, i});
        std::this_thread::sleep_for (std::chrono::milliseconds (20));
    }
    EXPECT_EQ (hid.Variable ("key"), 0);
    second.Report ({0, 250});
    EXPECT_TRUE (Becomes ("count", 250));
}

TEST_F (GenericDeviceTest, CommandsBecomeReports)
{
    FakeHid display (vendor, 3);
    manager.QueueCommand (" display", " show, 1, x, 2"); // as from "(usb, display, show, 1, x, 2)"
    hid.evaluator.SetVariable ("alarm", false, 0);
    Load ("hid:0x1234,3\nname:display\n"
          "cmd:show\nwritesize:8\nwritereportid:5\nwritecmdid:9\n"
          "write:#2,1,U1\nwrite:#3,2,U1\nwrite:level,3,U2\nwrite:nothing,5,S1\nexpr:level = 515.9\ncmdend ; of: show\n"
          "cmd:alarm\nwritesize:2\nwritereportid:6\nexectime:1\nexec:alarm\nexpr:alarm = 0\n"
          "cmd:broken\nwritesize:2\nwritereportid:7\nexectime:1\nexec:)\n"
          "cmd:never\nwritesize:-1\n");
    // Byte 0 is the report number and offsets count from behind it, so offset 1 is byte 2. The x
    // is no number and takes no place: #2 is 2, and #3 finds none left and is 0. 515.9 is cut to
    // 515 = 0x0203 and goes out as 3, 2.
    EXPECT_EQ (display.Receive (8), (std::vector<uint8_t>{5, 9, 2, 0, 3, 2, 0, 0}));

    hid.evaluator.SetVariable ("alarm", false, 1);
    EXPECT_EQ (display.Receive (2), (std::vector<uint8_t>{6, 9})); // what a command doesn't set stays

    // The newest thousand wait for a device that comes later.
    manager.StopThreads();
    manager.QueueCommand ("late", "put,7");
    manager.ClearCommands ("late");
    for (int i = 0; i < 1001; ++i)
        manager.QueueCommand ("late", "put," + std::to_string (i));
    Load ("hid:0x1234,3\nname:late\ncmd:put\nwritesize:4\nwrite:#1,0,U2\ncmdend\n"
          "writetime:1\nwritesize:3\nwrite:count,0,U1\nexpr:count = 44");
    // put,7 has been cleared, and put,0 had to go for the 1001st command, so put,1 comes first.
    EXPECT_EQ (display.Receive (4), (std::vector<uint8_t>{0, 1, 0, 0}));
    EXPECT_EQ (display.Receive (4 * 999).size(), 4u * 999);
    // The 3 is left over from put,1000, which is 0x03e8: the report by time writes just the byte
    // before it.
    EXPECT_EQ (display.Receive (3), (std::vector<uint8_t>{0, 44, 3}));
}

TEST_F (GenericDeviceTest, ACommandStartsOnlyWhatItsSenderMay)
{
    FakeHid pad (vendor, 7);
    hid.evaluator.SetVariable ("done", false, 0);
    Load ("hid:0x1234,7\nname:pad\ncmd:go\nwritesize:0\nexpr:startcode ('G0 X1'); done = done + 1\n");
    // The stop before the command is queued must not count against it, the one after it must. done
    // goes up in both rounds, so it is the startcode alone that is refused, not the whole command.
    for (const bool stopped : {false, true})
    {
        manager.StopThreads(); // as when a statement holds them up
        Permission::Stop();
        std::this_thread::sleep_for (std::chrono::milliseconds (300));
        manager.QueueCommand ("pad", "go");
        if (stopped)
            Permission::Stop();
        manager.StartThreads();
        EXPECT_TRUE (Becomes ("done", stopped ? 2 : 1));
        EXPECT_EQ (hid.functions.starts, 1);
    }
}

TEST_F (GenericDeviceTest, ThePendantsKeysWorkWhileAStatementWaits)
{
    FakeHid pad (vendor, 6), pendant (0x10ce, 0xeb91, FakeHid::WithDisplay);
    // often is a probe: its exec counts up and ends in 0, so it sends nothing. Five turns leave
    // time enough for the exec of never to have set opened, if it were ever looked at.
    Load ("hid: 0x10ce,0xeb91\ncmd:never\nexectime:1\nexec:opened = 1\n"
          "hid:0x1234,6\nread:key,0,1,U1\nexpr:waits = 1; sleep (30)\ncmd:often\nexectime:1\nexec:turns = turns + 1; 0\n");
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return hid.Variable ("turns") >= 5; }));
    EXPECT_TRUE (std::isnan (hid.Variable ("opened"))) << "the pendant is open already";
    // The statement sleeps far longer than the 2 s in which the pendant's key has to arrive, so a
    // thread shared by both would fail here.
    pad.Report ({1});
    ASSERT_TRUE (Becomes ("waits", 1));
    pendant.Report ({4, 0, 1});
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.pressed.empty(); }, 2.0));
    manager.CloseAll(); // the emulation loses its head when a device goes in the middle of a talk
}

TEST_F (GenericDeviceTest, AJogLastsWhileTheStickIsHeld)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4);
    LoadAndSettle ("hid:0x1234,4\nreadsize:64\nread:x,0,0,U1\nexpr:jog (0, (x - 128) / 127, 0, 0)\n");
    stick.Report ({255});
    EXPECT_TRUE (Jogs());
    Clock::Sleep (1500);
    EXPECT_TRUE (IsJogging()) << "silent, and still held";
    stick.Report ({128});
    EXPECT_TRUE (Rests());
    // With the value back at 0 the statement would ask for (0 - 128) / 127, about -1, which is
    // full speed the other way. The stick's silence must not lead to that.
    Clock::Sleep (1500);
    EXPECT_TRUE (Rests()) << "the value reads 0 by now";
    stick.Report ({255});
    EXPECT_TRUE (Jogs());
    stick.Unplug();
    EXPECT_TRUE (Rests (0.6));
}

TEST_F (GenericDeviceTest, WhatIsHeldThroughAStopHasToBeLetGo)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 4), other (vendor, 5);
    const std::string second = "hid:0x1234,5\nread:z,0,0,S1\nexpr:jog (0, 0, 0, z / 100)\n";
    // trembles is another value of something still held: 51 beside 50, a second direction of the
    // hat, or 3, in which another bit joins the 1 of the key. The last row runs its jog by time
    // instead of by report.
    const struct
    {
        const char *name, *statements;
        uint8_t rest, held, trembles;
    } rows[] = {
        {"stick", "expr:jog (0, x / 100, 0, 0)\n", 0, 50, 51},
        {"hat", "expr:jog (0, (x == 2) - (x == 6), (x == 0) - (x == 4), 0)\n", 8, 2, 0},
        {"key", "expr:if (and (x, 1), jog (0, 1, 0, 0), 0)\n", 0, 1, 3},
        {"by time", "writetime:20\nwritesize:0\nexpr:jog (0, x / 100, 0, 0)\n", 0, 50, 51},
    };
    for (const auto& row : rows)
    {
        SCOPED_TRACE (row.name);
        const auto file = std::string ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\n") + row.statements + second;
        LoadAndSettle (file);
        // What may follow the stop: nothing, a report of another device, or the same file loaded
        // again. None of them may turn the held value into a new press.
        const std::function<void()> cases[] = {[] {}, [&] { other.Report ({0}); }, [&] { Load (file); }};
        for (const auto& happens : cases)
        {
            // Back to rest first, or the stop of the case before would still forbid the jog.
            pad.Report ({row.rest});
            Clock::Sleep (700);
            pad.Report ({row.held});
            EXPECT_TRUE (Jogs());
            Permission::Stop();
            EXPECT_TRUE (Rests());
            happens();
            for (const uint8_t place : {row.trembles, row.held, row.trembles})
            {
                pad.Report ({place});
                EXPECT_FALSE (Jogs (0.2)) << &happens - cases;
            }
        }
        pad.Report ({row.rest});
        Clock::Sleep (500);
    }
}

// It reports nothing itself meanwhile.
TEST_F (GenericDeviceTest, AJogEndsWithWhateverItHangsOn)
{
    hid.world.ConnectSimulator();
    FakeHid lever (vendor, 4), pedal (vendor, 5);
    hid.evaluator.SetVariable ("input", false, 1);
    // The pedal's 60 becomes 1 and its 20 becomes 0. The jog asks for 50 * 1 * 1 / 100 = 0.5 until
    // one of the factors falls to 0.
    LoadAndSettle (
        "hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:count = count + 1\nexpr:jog (0, x * pressed * input / 100, 0, 0)\n"
        "hid:0x1234,5\nreadsize:64\nread:pressed,0,0,U1\nexpr:pressed = if (pressed > 50, 1, 0)\n");
    // Unplugging has to come last, since the loop needs the pedal's report at the start of each
    // round.
    const std::function<void()> ends[] = {[&] { pedal.Report ({20}); }, [&] { hid.evaluator.SetVariable ("input", false, 0); },
                                          [&] { pedal.Unplug(); }};
    for (const auto& end : ends)
    {
        // The second end has left it at 0.
        hid.evaluator.SetVariable ("input", false, 1);
        pedal.Report ({60});
        ASSERT_TRUE (Becomes ("pressed", 1));
        Clock::Sleep (1200); // all are silent, and their values read 0
        lever.Report ({50});
        EXPECT_TRUE (Jogs()) << &end - ends;
        const double count = hid.Variable ("count");
        Clock::Sleep (100);
        end();
        EXPECT_TRUE (Rests()) << &end - ends;
        EXPECT_EQ (hid.Variable ("count"), count) << "all other statements run once for each report";
        lever.Report ({0});
        Clock::Sleep (50);
    }
}

TEST_F (GenericDeviceTest, OnePressOrCountOneStepRealTime)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 4);
    // def (old, w) makes the first difference 0, as there is no old yet; later 7 to 8 gives 1. The
    // key adds 1 for as long as it is down, yet only the press itself may step.
    LoadAndSettle ("hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\nread:w,0,1,U1\n"
                   "expr:d = w - def (old, w); old = w; jog (1, (key == 1) + d, 0, 0)\n");
    const auto steps = [&] (const std::vector<uint8_t>& report)
    {
        const double before = hid.world.X();
        pad.Report (report);
        Clock::Sleep (500);
        // Tells whether the axis has moved at all, not how far.
        return std::abs (hid.world.X() - before) > 1e-6;
    };
    EXPECT_FALSE (steps ({0, 7}));
    EXPECT_TRUE (steps ({1, 7}));
    EXPECT_FALSE (steps ({1, 7}));
    EXPECT_FALSE (steps ({0, 7}));
    EXPECT_TRUE (steps ({0, 8}));
    EXPECT_TRUE (steps ({0, 9}));
}

// Its own statement waits, or that of a pedal.
TEST_F (GenericDeviceTest, AThreadThatIsHeldUpEndsTheJogUntilTheStickIsLetGo)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4), other (vendor, 5);
    // Sleeps while key is 1 and sets done behind that, so done = 1 tells that the thread runs
    // again.
    const std::string waits = "expr:if (key == 1, sleep (1), 0); done = key\n";
    for (const bool isOwn : {true, false})
    {
        SCOPED_TRACE (isOwn);
        LoadAndSettle ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\n" + std::string (isOwn ? "read:key,0,1,U1\n" + waits : "") +
                       "expr:jog (0, x / 100, 0, 0)\nhid:0x1234,5\nreadsize:64\n" + (isOwn ? "" : "read:key,0,1,U1\n" + waits));
        auto& busy = isOwn ? stick : other;
        stick.Report ({50, 0});
        EXPECT_TRUE (Jogs());
        busy.Report ({50, 1});
        // Less than the sleep of 1 s, so the jog has to end while the thread is still stuck.
        EXPECT_TRUE (Rests (0.7));
        ASSERT_TRUE (Becomes ("done", 1));
        busy.Report ({50, 0});
        // From 50 to 51 without passing 0: still the old hold, though the thread is free again.
        stick.Report ({51, 0});
        EXPECT_FALSE (Jogs());
        stick.Report ({0, 0});
        Clock::Sleep (500);
        stick.Report ({50, 0});
        EXPECT_TRUE (Jogs());
        stick.Report ({0, 0});
        EXPECT_TRUE (Rests());
    }
}

TEST_F (GenericDeviceTest, ASilentDeviceThatAlwaysReportedIsOutOfReach)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4);
    LoadAndSettle ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x / 100, 0, 0)\n");
    // Long enough for the device to count as one that reports all the time. Its silence then ends
    // the jog, whereas the stick in AJogLastsWhileTheStickIsHeld, which tells changes only, jogs
    // on.
    Stream (stick, {0}, 5.5);
    Stream (stick, {50}, 0.5);
    EXPECT_TRUE (IsJogging());
    EXPECT_TRUE (Rests (0.7));
    Clock::Sleep (300);
    Stream (stick, {50}, 0.5);
    EXPECT_FALSE (IsJogging()) << "held all the time";
    // Only the way back to 0 makes the next 50 a new wish.
    Stream (stick, {0}, 0.5);
    Stream (stick, {50}, 0.5);
    EXPECT_TRUE (IsJogging());
}

TEST_F (GenericDeviceTest, AStickThatHasToldNothingYetMovesNothing)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 4);
    LoadAndSettle ("hid:0x1234,4\nread:x,1,1,U1\nread:key,2,1,U1\nexpr:place = (x - 128) / 127\nexpr:jog (0, place, 0, 0)\n");
    // Brings report 2 only, while x comes with report 1. Its untold 0 would give about -1, and the
    // jog depends on it through place, not directly.
    pad.Report ({2, 1});
    ASSERT_TRUE (Becomes ("key", 1));
    EXPECT_FALSE (Jogs());
    pad.Report ({1, 255});
    EXPECT_TRUE (Jogs());
}

TEST_F (GenericDeviceTest, AHeldKeyStartsOnce)
{
    FakeHid pad (vendor, 4);
    // Device 5 isn't plugged in. What it would tell reads as 0 and must not keep the statement
    // from working for the key.
    LoadAndSettle ("hid:0x1234,5\nread:missing,0,0,U1\nhid:0x1234,4\nreadsize:64\nread:key,0,0,U1\nread:x,0,1,S1\n"
                   "expr:if (missing == 1 || key == 1, startcode ('M3'), 0)\n");
    // Makes each report differ from the one before, so the statement has new input all the time
    // while the key itself stays the same.
    uint8_t tremble = 0;
    const auto count = [&] (uint8_t key)
    {
        for (int i = 0; i < 20; ++i)
        {
            pad.Report ({key, ++tremble});
            Clock::Sleep (8);
        }
        return hid.functions.starts.exchange (0);
    };
    // The second round shows that letting go makes the key work again after the stop.
    for (int press = 0; press < 2; ++press)
    {
        EXPECT_EQ (count (0), 0);
        EXPECT_EQ (count (1), 1);
        Permission::Stop();
        EXPECT_EQ (count (1), 0);
    }
}

TEST_F (GenericDeviceTest, WhatWasPressedWhileItsThreadWasHeldUpStartsNothing)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 4);
    // Key 1 holds the thread up briefly, key 2 for long. told is set last, behind the jog and the
    // startcode, so once it has changed, both have been decided.
    LoadAndSettle ("hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\nread:x,0,1,S1\n"
                   "expr:waits = key; if (key == 1, sleep (0.2), 0); if (key == 2, sleep (1), 0)\n"
                   "expr:jog (0, x / 100, 0, 0); if (key == 3, startcode ('M3'), 0); if (key == 4, stop (), 0); told = x\n");
    for (const int busy : {1, 2})
        for (const bool isStopped : {false, true})
        {
            pad.Report ({uint8_t (busy), 0});
            ASSERT_TRUE (Becomes ("waits", busy));
            pad.Report ({3, 50});
            if (isStopped)
                Permission::Stop();
            ASSERT_TRUE (Becomes ("told", 50));
            // Only a short wait without a stop leaves the press valid. In the other three cases
            // the statement still runs, as told shows, but moves and starts nothing.
            const bool counts = busy == 1 && ! isStopped;
            EXPECT_EQ (Jogs(), counts) << busy << isStopped;
            EXPECT_EQ (hid.functions.starts.exchange (0), counts) << busy << isStopped;
            pad.Report ({0, 0});
            ASSERT_TRUE (Becomes ("told", 0));
            Clock::Sleep (400);
        }

    // Taken before the keys are pressed, so it ceases to hold once stop () has run, though key 4
    // had to wait behind the long sleep.
    const Permission permission;
    pad.Report ({2, 0});
    ASSERT_TRUE (Becomes ("waits", 2));
    pad.Report ({4, 0});
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! permission.Holds(); })) << "a stop is never too late";
}

TEST_F (GenericDeviceTest, AStopKeyWorksOnWhenItsStatementHasFailed)
{
    FakeHid pad (vendor, 4);
    LoadAndSettle ("hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\n"
                   "expr:if (key == 2, bad (1), 0); if (key == 1, stop (), 0)\nexpr:told = key\n");
    // Key 2 makes the first statement fail; told has a statement of its own and follows all the
    // same. Waiting for it makes sure that the failure lies behind before the stop key is tried.
    for (const uint8_t key : {0, 2, 3})
    {
        pad.Report ({key});
        ASSERT_TRUE (Becomes ("told", key));
    }
    const Permission permission;
    pad.Report ({1});
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! permission.Holds(); }));
}

// Its first report lies ready before anybody has looked.
TEST_F (GenericDeviceTest, AKeyThatIsHeldAsItsDeviceIsFoundStartsNothing)
{
    FakeHid pad (vendor, 4);
    // Load would start the threads at once, but the report has to be there before they run.
    hid.profile.write ("Usb.txt", "hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\n"
                                  "expr:if (key == 1, startcode ('M3'), 0); told = key\n");
    manager.LoadDeviceFile();
    pad.Report ({1});
    manager.StartThreads();
    ASSERT_TRUE (Becomes ("told", 1));
    // told = 1 shows that the statement has run with the key down, so the start was refused and
    // not just late.
    EXPECT_EQ (hid.functions.starts, 0);
}

TEST_F (GenericDeviceTest, ADeviceWorksAgainWhenItsCableIsBack)
{
    // Optional, so that emplace can put a new device with the same numbers in the place of the
    // unplugged one.
    std::optional<FakeHid> pad (std::in_place, vendor, 4);
    LoadAndSettle ("hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\n"
                   "expr:if (key == 1, startcode ('M3'), 0); if (key == 2, stop (), 0); told = key\n");
    pad->Report ({1});
    ASSERT_TRUE (Becomes ("told", 1));
    pad->Unplug();
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return hid.statusTexts == 1; }));
    pad.emplace (vendor, 4); // at another path
    // The key is down before the manager has found the device again, and the report after that
    // repeats it. Neither may start the code a second time, but key 2 has to stop at once.
    pad->Report ({1});
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return hid.statusTexts == 2; }));
    pad->Report ({1});
    const Permission permission;
    pad->Report ({2});
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! permission.Holds(); }));
    EXPECT_EQ (hid.functions.starts, 1) << "the key is still held";
}
