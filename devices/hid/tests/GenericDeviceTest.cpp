#include "devices/hid/HidManager.h"
#include "devices/hid/tests/HidFixture.h"
#include "testsupport/FastClock.h"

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
    // Each stick has to be seen so first.
    void Rest (FakeHid& stick, const std::vector<uint8_t>& report = {0})
    {
        stick.Report (report);
        Clock::Sleep (100);
    }
    bool Becomes (const std::string& variable, double value)
    {
        return EngineWorld::WaitFor ([&] { return hid.Variable (variable) == value; });
    }
    bool Jogs (double patience = 0.2) // s; one that is due waits for the end of the last motion
    {
        return EngineWorld::WaitFor ([&] { return hid.world.jog.IsJogging(); }, patience);
    }
};

struct Hurry
{
    FastClock clock{20};
};
struct HurriedDeviceTest : Hurry, GenericDeviceTest
{
};
}

TEST_F (GenericDeviceTest, ZerosInTheFileCostTheirLinesOnly)
{
    FakeHid first (vendor, 1), second (vendor, 2);
    Load ("hid:0x1234,1\nread:key,0,1,U1\nexpr:whole = key\nexpr:cut = key" + std::string (4, '\0') +
          "\nexpr:lost = key\nhid:0x1234,2\nread:other,0,1,U1\nexpr:yours = other\n");
    EXPECT_EQ (hid.log, juce::StringArray ("|!Usb.txt is damaged: lines are lost!"));
    first.Report ({0, 7});
    second.Report ({0, 8});
    EXPECT_TRUE (Becomes ("yours", 8));
    EXPECT_TRUE (Becomes ("whole", 7));
    EXPECT_TRUE (std::isnan (hid.Variable ("lost")));
}

TEST_F (GenericDeviceTest, ReportsBecomeVariables)
{
    FakeHid pad (vendor, 1);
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

    pad.Report ({3, 7, 0xfe, 0xff, 0, 0, 0, 0x80});
    EXPECT_TRUE (Becomes ("twice", 14));
    EXPECT_EQ (hid.Variable ("key"), 7);
    EXPECT_EQ (hid.Variable ("sum"), 7);
    EXPECT_EQ (hid.Variable ("below"), -2);
    EXPECT_EQ (hid.Variable ("large"), 2147483648.0);
    EXPECT_EQ (hid.Variable ("other"), -1);
    for (const auto* never : {"early", "beyond", "odd", "again"})
        EXPECT_TRUE (std::isnan (hid.Variable (never))) << never;
    EXPECT_EQ (manager.GetLastReport (pad.node)->size(), 64u);
    EXPECT_FALSE (manager.GetLastReport ("/dev/hidraw99"));

    // A key that was held while it was unplugged is let go, though another device goes on reporting.
    FakeHid second (vendor, 2);
    Load ("hid:0x1234,1\nread:key,0,1,U1\nhid:0x1234,2\nread:count,0,1,U1");
    pad.Report ({3, 7});
    EXPECT_TRUE (Becomes ("key", 7));
    pad.Unplug();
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
    manager.QueueCommand ("display", "show,1,x,2");
    hid.evaluator.SetVariable ("alarm", false, 0);
    Load ("hid:0x1234,3\nname:display\n"
          "cmd:show\nwritesize:8\nwritereportid:5\nwritecmdid:9\n"
          "write:#2,1,U1\nwrite:#3,2,U1\nwrite:level,3,U2\nwrite:nothing,5,S1\nexpr:level = 515.9\ncmdend ; of: show\n"
          "cmd:alarm\nwritesize:2\nwritereportid:6\nexectime:1\nexec:alarm\nexpr:alarm = 0\n"
          "cmd:broken\nwritesize:2\nwritereportid:7\nexectime:1\nexec:)\n"
          "cmd:never\nwritesize:-1\n");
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
    EXPECT_EQ (display.Receive (4), (std::vector<uint8_t>{0, 1, 0, 0}));
    EXPECT_EQ (display.Receive (4 * 999).size(), 4u * 999);
    EXPECT_EQ (display.Receive (3), (std::vector<uint8_t>{0, 44, 3}));
}

TEST_F (GenericDeviceTest, ACommandStartsOnlyWhatItsSenderMay)
{
    FakeHid pad (vendor, 7);
    hid.evaluator.SetVariable ("done", false, 0);
    Load ("hid:0x1234,7\nname:pad\ncmd:go\nwritesize:0\nexpr:startcode ('G0 X1'); done = done + 1\n");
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

TEST_F (GenericDeviceTest, AStickThatIsUnpluggedMovesNothing)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4);
    Load ("hid:0x1234,4\nread:x,0,1,U1\nexpr:jog (0, (x - 128) / 127, 0, 0)\n"
          "cmd:again\nwritesize:1\nexectime:1\nexec:again\nexpr:jog (0, (x - 128) / 127, 0, 0)\n");
    Rest (stick, {0, 128});
    stick.Report ({0, 255});
    ASSERT_TRUE (Jogs());
    std::this_thread::sleep_for (std::chrono::milliseconds (200));
    EXPECT_TRUE (hid.world.jog.IsJogging()) << "silent, and still held";

    stick.Unplug();
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }));
    hid.evaluator.SetVariable ("again", false, 1);
    const int before = hid.functions.jogs;
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return hid.functions.jogs > before + 3; }));
    EXPECT_FALSE (Jogs());
}

TEST_F (GenericDeviceTest, AStickThatHasNotReportedYetMovesNothing)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4);
    Load ("hid:0x1234,4\nread:x,1,1,U1\nread:key,2,1,U1\nexpr:place = (x - 128) / 127\nexpr:jog (0, place, 0, 0)\n");
    stick.Report ({2, 1});
    ASSERT_TRUE (Becomes ("key", 1));
    EXPECT_FALSE (Jogs());
    stick.Report ({1, 255});
    EXPECT_FALSE (Jogs()) << "it may have stood there before";
    Rest (stick, {1, 128});
    stick.Report ({1, 255});
    EXPECT_TRUE (Jogs());
}

TEST_F (GenericDeviceTest, AStickThatIsHeldThroughAStopHasToBeLetGoByItself)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4), other (vendor, 5);
    const std::string jog = "expr:jog (0, x / 100, 0, 0)\n", file = "hid:0x1234,4\nread:x,0,0,S1\n" + jog +
                                                                    "writetime:20\nwritesize:0\n" + jog +
                                                                    "hid:0x1234,5\nread:z,0,0,S1\nexpr:jog (0, 0, 0, z / 100)\n";
    Load (file);
    Rest (stick);
    const auto jogsAt = [&] (int x)
    {
        stick.Report ({uint8_t (x)});
        return Jogs();
    };
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"trembles", [] {}},
        {"another one is at rest", [&] { other.Report ({0}); }},
        {"silent for a second", [&] { EXPECT_TRUE (Becomes ("x", 0)); }},
        {"the file is read again", [&] { Load (file); }},
    };
    for (const auto& [name, happens] : cases)
    {
        SCOPED_TRACE (name);
        EXPECT_TRUE (jogsAt (50));
        Permission::Stop();
        EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }));
        happens();
        EXPECT_FALSE (Jogs());
        EXPECT_FALSE (jogsAt (51));
        EXPECT_FALSE (jogsAt (0));
    }
}

// A lever and its pedal or selector, which report changes only.
TEST_F (GenericDeviceTest, TwoDevicesMayTellOfOneJog)
{
    hid.world.ConnectSimulator();
    FakeHid lever (vendor, 4), other (vendor, 5);
    const struct
    {
        const char *ofLever, *ofOther;
        std::vector<std::pair<int, int>> places; // of lever and other device
        const char* axes;                        // that move behind each change
    } rows[] = {
        {"jog (0, x * (2 - o) / 100, x * (o - 1) / 100, 0)",
         nullptr,
         {{0, 1}, {50, 1}, {50, 2}, {0, 2}, {50, 2}, {0, 2}},
         "-XY-Y-"},
        {"jog (0, x * o / 100, 0, 0)", nullptr, {{50, 0}, {50, 1}, {50, 0}, {0, 0}, {0, 1}, {50, 1}, {0, 1}}, "-X---X-"},
        {"if (o == 1, jog (0, x / 100, 0, 0), 0)",
         nullptr,
         {{0, 1}, {50, 1}, {50, 0}, {0, 0}, {0, 1}, {50, 1}, {0, 1}},
         "-X---X-"},
        {"jog (0, x * (1 - o) / 100, 0, 0)", "", {{0, 0}, {50, 0}, {50, 1}, {0, 1}, {0, 0}, {50, 0}}, "-X---X"},
        {"if (o == 0, jog (0, x / 100, 0, 0), 0)",
         "if (x == 0, jog (0, 0, o / 100, 0), 0)",
         {{0, 0}, {50, 0}, {50, 9}, {0, 9}},
         "-X-Y"},
        {"jog (0, x * o / 100, 0, 0)", "", {{0, 1}, {50, 1}, {50, 0}, {0, 0}, {0, 1}, {50, 1}, {0, 1}}, "-X---X-"},
        {"v = x * o / 100\nexpr:jog (0, v, 0, 0)",
         nullptr,
         {{0, 1}, {50, 1}, {50, 0}, {0, 0}, {50, 0}, {50, 1}, {0, 1}},
         "-X---X-"},
        {"jog (0, x / 100, 0, 0)",
         "if (o == 1, jog (0, 0, 1, 0), jog (0, 0, 0, 0))",
         {{0, 0}, {50, 0}, {50, 0}, {50, 1}, {50, 0}},
         "-XXYX"},
        {"jog (0, x * o / 100, 0, 0)", "if (o < 1, jog (0, 0, 0, 0), 0)", {{0, 1}, {50, 1}, {50, 0}, {0, 0}}, "-X--"},
        {"jog (0, x / 100, 0, 0)", "if (o < 1, jog (0, 0, 0, 0), 0)", {{0, 1}, {50, 1}, {50, 0}, {51, 0}}, "-X--"},
        {"jog (0, x * may / 100, 0, 0)", "may = if (o > 0, 1, 0)", {{0, 1}, {50, 1}, {50, 0}, {50, 1}}, "-X-X"},
        {"v = x * o / 100; v = if (abs (v) < 0.1, 0, v); jog (0, v, 0, 0); n = n + 1; out (3, o)",
         "",
         {{0, 1}, {50, 1}, {50, 2}, {50, 0}, {5, 0}, {5, 1}},
         "-XX---"},
        {"jog (0, x / 100, 0, 0)",
         "if (o * (1 - o0), jog (0, 0, 1, 0), 0); if (o0 * (1 - o), jog (0, 0, 0, 0), 0); o0 = o", // once for each press
         {{0, 0}, {0, 1}, {0, 0}},
         "-Y-"},
        {"if (x == 1, on = 1 - (def (on, 0) == 1), 0); jog (0, on * 0.3, 0, 0)", // and with memory
         "",
         {{0, 0}, {1, 0}, {0, 0}, {1, 0}, {0, 0}},
         "-XX--"},
        {"f = def (f, 0) * 0.5 + x * 0.5; jog (0, f / 100, 0, 0)", "", {{0, 0}, {50, 0}}, "-X"},
        {"if (x == 1, lock = 0, 0); jog (0, x * (1 - def (lock, 0)) / 100, 0, 0)",
         "if (o == 1, lock = 1, 0)",
         {{0, 0}, {1, 0}, {50, 0}, {50, 1}, {50, 0}},
         "-XX--"},
        {"if (o == 1, jog (1, 0, 0, 0), jog (0, x / 100, 0, 0))", "", {{0, 0}, {50, 0}, {50, 1}, {50, 0}}, "-X-X"},
        {"jog (0, x * p / 100, 0, 0)", "p = if (o < 2, o, bad (1))", {{0, 1}, {50, 1}, {50, 2}, {50, 0}}, "-X--"},
        {"g = def (g, 0) + (x == 9); jog (0, 0, if (g > 0, x / 100, 0), 0)", "", {{0, 0}, {9, 0}, {50, 0}}, "-YY"},
    };
    hid.evaluator.SetVariable ("o0", false, 0);
    for (const auto& row : rows)
    {
        SCOPED_TRACE (&row - rows);
        Load (std::string ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:") + row.ofLever +
              "\nhid:0x1234,5\nreadsize:64\nread:o,0,0,S1\nexpr:" + (row.ofOther != nullptr ? row.ofOther : row.ofLever) + "\n");
        const auto moving = [&]
        {
            double velocities[axisCount];
            bool blocked[axisCount] = {};
            hid.world.jog.GetVelocities (velocities, blocked);
            return velocities[0] != 0.0 ? 'X' : velocities[1] != 0.0 ? 'Y' : '-';
        };
        std::pair<int, int> before (-1, -1);
        for (size_t i = 0; i < row.places.size(); ++i)
        {
            const auto places = row.places[i];
            if (places.first != before.first)
                lever.Report ({uint8_t (places.first)});
            if (places.second != before.second || places == before)
                other.Report ({uint8_t (places.second)});
            before = places;
            EXPECT_TRUE (Becomes ("x", places.first) && Becomes ("o", places.second));
            EXPECT_TRUE (EngineWorld::WaitFor ([&] { return moving() == row.axes[i]; })) << i;
            Clock::Sleep (30);
            EXPECT_EQ (moving(), row.axes[i]) << i;
        }
        lever.Report ({0});
        ASSERT_TRUE (Becomes ("x", 0));
    }
}

TEST_F (GenericDeviceTest, WhoAsksForNothingHasLetGo)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 4);
    for (const char* place : {"", "writetime:20\nwritesize:0\n"}) // behind each report, or by time
    {
        Load (std::string ("hid:0x1234,4\nreadsize:64\nread:b,0,0,U1\n") + place + "expr:if (b == 1, jog (0, 0, 0, 1), 0)\n");
        const auto press = [&] (bool on)
        {
            pad.Report ({uint8_t (on)});
            EXPECT_TRUE (Becomes ("b", on));
        };
        const auto stop = [&]
        {
            Permission::Stop();
            EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }));
            Clock::Sleep (30);
        };
        Rest (pad);
        for (const bool isHeldThrough : {false, true, false})
        {
            press (true);
            EXPECT_TRUE (Jogs (1.0));
            if (! isHeldThrough)
            {
                press (false);
                EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }));
            }
            stop();
            press (true);
            EXPECT_EQ (Jogs (isHeldThrough ? 0.2 : 1.0), ! isHeldThrough);
            stop();
            press (false);
        }
    }
}

// However the pad tells of its keys
TEST_F (GenericDeviceTest, BehindAStopAnAxisMovesOnlyByAnotherPush)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 4);
    constexpr int stop = -1;
    const std::string hat = "expr:jog (0, (b == 2) - (b == 6), (b == 0) - (b == 4), 0)\n",
                      wideHat =
                          "expr:jog (0, (abs (b - 2) < 2) - (abs (b - 6) < 2), (b < 2) + (b == 7) - (abs (b - 4) < 2), 0)\n",
                      numbers = "expr:jog (0, (b == 1) - (b == 2), (b == 3) - (b == 4), 0)\n",
                      bits =
                          "expr:speed = if (and (b, 16), 1, 0.2); jog (0, speed * ((and (b, 4) > 0) - (and (b, 2) > 0)), 0, 0)\n",
                      besideButton = "expr:g = and (b, 15); jog (0, (g == 2) - (g == 6), (g == 0) - (g == 4), 0)\n",
                      besideBrake = "expr:g = if (and (b, 16), 8, b); jog (0, (g == 2) - (g == 6), (g == 0) - (g == 4), 0)\n",
                      byTime = "writetime:20\nwritesize:0\n";
    using Reports = std::vector<std::pair<int, bool>>; // and whether the axes move then
    const auto play = [&] (const Reports& reports)
    {
        for (size_t i = 0; i < reports.size(); ++i)
        {
            const auto [report, moves] = reports[i];
            if (report == stop)
                Permission::Stop();
            else
                pad.Report ({uint8_t (report)});
            EXPECT_TRUE (EngineWorld::WaitFor ([&, expected = moves] { return hid.world.jog.IsJogging() == expected; })) << i;
            Clock::Sleep (100);
            EXPECT_EQ (hid.world.jog.IsJogging(), moves) << i;
        }
    };
    const struct
    {
        std::string statements;
        int rest;
        Reports reports;
    } rows[] = {
        {hat, 8, {{2, true}, {stop, false}, {1, false}, {2, false}, {3, false}, {2, false}, {0, false}, {8, false}, {2, true}}},
        {hat, 8, {{0, true}, {stop, false}, {1, false}, {0, false}, {8, false}, {1, false}, {0, true}}},
        {hat, 15, {{6, true}, {stop, false}, {5, false}, {6, false}, {15, false}, {5, false}, {6, true}}},
        {wideHat,
         8,
         {{2, true}, {stop, false}, {1, false}, {0, false}, {1, false}, {2, false}, {8, false}, {1, true}, {2, true}}},
        {numbers, 0, {{3, true}, {stop, false}, {1, false}, {3, false}, {5, false}, {3, false}, {0, false}, {3, true}}},
        {numbers, 0, {{1, true}, {stop, false}, {9, false}, {1, false}, {2, false}, {0, false}, {2, true}}},
        {bits,
         0,
         {{16, false},
          {20, true},
          {stop, false},
          {28, false},
          {16, false},
          {20, true},
          {stop, false},
          {18, false},
          {16, false},
          {18, true}}},
        {besideButton, 8, {{18, true}, {stop, false}, {24, false}, {18, true}}},
        {byTime + hat, 8, {{2, true}, {stop, false}, {1, false}, {2, false}, {8, false}, {1, false}, {2, true}}},
        {byTime + bits, 0, {{16, false}, {20, true}, {stop, false}, {16, false}, {20, true}}},
    };
    for (const auto& row : rows)
    {
        SCOPED_TRACE (&row - rows);
        Load ("hid:0x1234,4\nreadsize:64\nread:b,0,0,U1\n" + row.statements);
        for (int i = 0; i < 10; ++i)
        {
            pad.Report ({uint8_t (row.rest)});
            Clock::Sleep (8);
        }
        play (row.reports);
        Rest (pad, {uint8_t (row.rest)});
    }

    // Nobody has seen it at rest before it is pushed
    Load ("hid:0x1234,4\nreadsize:64\nread:b,0,0,U1\n" + besideBrake);
    Clock::Sleep (600);
    play ({{1, false},
           {2, true},
           {18, false},
           {2, true},
           {8, false},
           {6, true},
           {stop, false},
           {22, false},
           {6, false},
           {7, false},
           {6, false},
           {8, false},
           {6, true},
           {8, false}});

    // A switch that was turned on a while ago enables the keys beside it
    Load ("hid:0x1234,4\nreadsize:64\nread:b,0,0,U1\nexpr:jog (0, and (b, 16) && and (b, 1), 0, 0)\n");
    pad.Report ({16});
    Clock::Sleep (3200);
    for (int i = 0; i < 2; ++i)
    {
        Rest (pad, {16});
        pad.Report ({17});
        EXPECT_TRUE (Jogs()) << i;
        Permission::Stop();
        EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }));
    }

    // Nobody can hold a wheel
    Load ("hid:0x1234,4\nreadsize:64\nread:b,0,0,U1\nexpr:if (b != def (old, b), jog (1, b - old, 0, 0), 0); old = b\n");
    Rest (pad, {7});
    for (const uint8_t count : {8, 9, 8})
    {
        Permission::Stop();
        Clock::Sleep (600);
        pad.Report ({count});
        EXPECT_TRUE (Jogs()) << int (count);
    }
}

TEST_F (GenericDeviceTest, AStopKeyWorksOnWhenItsStatementHasFailed)
{
    FakeHid pad (vendor, 4);
    Load ("hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\n"
          "expr:if (key == 2, bad (1), 0); runs = key; if (key == 1, stop (), 0)\nexpr:told = key\n");
    for (const uint8_t key : {0, 2, 3})
    {
        pad.Report ({key});
        ASSERT_TRUE (Becomes ("told", key));
    }
    EXPECT_EQ (hid.Variable ("runs"), 0);
    const Permission permission;
    pad.Report ({1});
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return permission.IsStopped(); }));
}

TEST_F (GenericDeviceTest, AStickThatStoodOutBeforeAnybodyLookedHasToBeLetGo)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4);
    std::atomic<int> place{50}, end{0};
    std::thread reports (
        [&]
        {
            for (; end == 0; std::this_thread::sleep_for (std::chrono::milliseconds (8)))
                stick.Report ({uint8_t (place.load())});
        });
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x / 100, 0, 0)\n");
    EXPECT_FALSE (Jogs());
    place = 0;
    EXPECT_TRUE (Becomes ("x", 0));
    place = 50;
    EXPECT_TRUE (Jogs());
    end = 1;
    reports.join();
}

// Whatever it is that a jog hangs on.
TEST_F (GenericDeviceTest, AJogLastsAsLongAsItWouldBeAskedFor)
{
    hid.world.ConnectSimulator();
    FakeHid lever (vendor, 4), pedal (vendor, 5);
    const auto follows = [&] (bool moves)
    { return EngineWorld::WaitFor ([&] { return hid.world.jog.IsJogging() == moves; }, 1.0); };

    hid.evaluator.SetVariable ("gate", false, 1);
    Load ("hid:0x1234,4\nname:lever\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x * gate / 100, 0, 0)\n"
          "cmd:key\nwritesize:0\nexectime:1\nexec:key\nexpr:jog (0, 0, 1, 0)\n"
          "cmd:once\nwritesize:0\nexpr:jog (0, 1, 0, 0)\n");
    Rest (lever);
    lever.Report ({50});
    EXPECT_TRUE (follows (true));
    EXPECT_TRUE (Becomes ("x", 0)) << "the others forget what is silent for long";
    for (const bool open : {false, true, false})
    {
        hid.evaluator.SetVariable ("gate", false, open);
        EXPECT_TRUE (follows (open));
    }
    for (const bool pressed : {true, false, true, false})
    {
        hid.evaluator.SetVariable ("key", false, pressed);
        EXPECT_TRUE (follows (pressed));
    }
    const auto rests = [&] { return EngineWorld::WaitFor ([&] { return hid.world.engine.IsReadyForCommand(); }); };
    ASSERT_TRUE (rests());
    manager.QueueCommand ("lever", "once");
    EXPECT_TRUE (follows (true));
    Permission::Stop();
    ASSERT_TRUE (follows (false) && rests());
    hid.evaluator.SetVariable ("gate", false, 1);
    Rest (lever);
    lever.Report ({50});
    EXPECT_TRUE (follows (true)) << "it holds up no stick";

    // One press, one step
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:if (x == 1, jog (1, 1, 0, 0), 0)\n");
    Rest (lever);
    const int before = hid.functions.jogs;
    lever.Report ({1});
    Clock::Sleep (300);
    EXPECT_EQ (hid.functions.jogs, before + 1);

    // A ring and a wheel: the count has been taken in, while a lever is held through a step
    for (const char* form : {"d = w - old; old = w; if (d, jog (1, d, 0, 0), jog (0, x / 100, 0, 0))",
                             "if (w != old, jog (1, w - old, 0, 0), 0); old = w; if (x, jog (0, x / 100, 0, 0), 0)"})
        for (const uint8_t held : {0, 50})
        {
            hid.evaluator.SetVariable ("old", false, 7);
            Load (std::string ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nread:w,0,1,U1\nexpr:") + form + "\n");
            Rest (lever, {0, 7});
            lever.Report ({held, 7});
            EXPECT_TRUE (follows (held != 0));
            lever.Report ({held, 8});
            Clock::Sleep (600);
            lever.Report ({50, 8});
            EXPECT_EQ (Jogs(), held == 0) << form;
        }

    // A stop key of its own: what is held has to be let go first
    for (const char* form : {"if (key == 1, stop(), jog (0, x / 100, 0, 0))", "if (key == 1, stop(), 0); jog (0, x / 100, 0, 0)"})
    {
        Load (std::string ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nread:key,0,1,U1\nexpr:") + form + "\n");
        Rest (lever, {0, 0});
        lever.Report ({50, 0});
        EXPECT_TRUE (follows (true));
        lever.Report ({50, 1});
        EXPECT_TRUE (follows (false));
        Clock::Sleep (50);
        lever.Report ({50, 0});
        EXPECT_FALSE (Jogs()) << form;
        Rest (lever, {0, 0});
        lever.Report ({50, 0});
        EXPECT_TRUE (follows (true));
    }

    // Also where the stop comes from elsewhere while the key, a door or a forgotten value ends the jog
    const std::string halt = "cmd:halt\nwritesize:0\nexectime:10\nexec:key\nexpr:stop ()\n";
    for (const std::string& form :
         {"expr:if (key == 0, jog (0, x / 100, 0, 0), 0)\n" + halt, "expr:jog (0, x * (1 - key) / 100, 0, 0)\n" + halt,
          std::string ("expr:jog (0, x * gate / 100, 0, 0)\n"),
          std::string ("cmd:go\nwritesize:0\nexectime:20\nexec:abs (x) > 5\nexpr:jog (0, x / 100, 0, 0)\n")})
    {
        SCOPED_TRACE (form);
        Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nread:key,0,1,U1\n" + form);
        Rest (lever, {0, 0});
        lever.Report ({50, 0});
        EXPECT_TRUE (follows (true));
        const bool hasKey = form.find ("key") != std::string::npos;
        if (hasKey)
            lever.Report ({50, 1});
        else
            Permission::Stop();
        EXPECT_TRUE (follows (false));
        hid.evaluator.SetVariable ("gate", false, 0);
        Clock::Sleep (hasKey ? 100 : 1200);
        hid.evaluator.SetVariable ("gate", false, 1);
        lever.Report ({uint8_t (hasKey ? 50 : 51), 0});
        EXPECT_FALSE (Jogs());
        Rest (lever, {0, 0});
        lever.Report ({50, 0});
        EXPECT_TRUE (follows (true));
        Rest (lever, {0, 0});
    }

    // Keys that share a value
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nread:keys,0,1,U1\n"
          "expr:if (keys == 1, jog (0, x / 100, 0, 0), 0)\n");
    Rest (lever, {0, 1});
    lever.Report ({50, 1});
    EXPECT_TRUE (follows (true));
    Permission::Stop();
    EXPECT_TRUE (follows (false));
    Rest (lever, {50, 3});
    lever.Report ({50, 1});
    EXPECT_FALSE (Jogs());

    // Arrows and a stop key in one value: 1 is the stop key, and 2 to 16 move
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nread:keys,0,1,U1\n"
          "expr:if (keys > 2 * floor (keys / 2), stop (), jog (0, (keys == 16) - (keys == 8), (keys == 4) - (keys == 2), 0))\n");
    for (const uint8_t arrow : {16, 8, 4, 2})
    {
        Rest (lever, {0, 0});
        lever.Report ({0, arrow});
        EXPECT_TRUE (follows (true));
        lever.Report ({0, uint8_t (arrow + 1)});
        EXPECT_TRUE (follows (false));
        Clock::Sleep (50);
        lever.Report ({0, arrow});
        EXPECT_FALSE (Jogs()) << int (arrow);
    }
    Rest (lever, {0, 0});

    // A lever may be pushed to 0, and rest elsewhere
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,U1\nread:y,0,1,U1\nexpr:jog (0, (x - 128) / 128, (y - 128) / 128, 0)\n");
    Rest (lever, {128, 128});
    Clock::Sleep (3500);
    for (const uint8_t place : {0, 0, 200})
    {
        lever.Report ({place, 128});
        EXPECT_TRUE (follows (true));
        Rest (lever, {128, 128});
        Permission::Stop();
        Clock::Sleep (100);
    }

    // A pedal whose section puts its value right
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x * pressed / 100, 0, 0)\n"
          "hid:0x1234,5\nreadsize:64\nread:pressed,0,0,U1\nexpr:pressed = if (pressed > 50, 1, 0)\n");
    for (const int place : {30, 60, 30})
    {
        pedal.Report ({uint8_t (place)});
        Rest (lever);
        lever.Report ({50});
        Clock::Sleep (50);
        EXPECT_TRUE (follows (place > 50));
    }

    // Nobody hears the pedal while its section waits. Then it is where it was.
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x * may / 100, 0, 0)\n"
          "hid:0x1234,5\nreadsize:64\nread:o,0,0,U1\nread:key,0,1,U1\nexpr:may = o; if (key == 1, sleep (1), 0)\n");
    pedal.Report ({1, 0});
    Rest (lever);
    lever.Report ({50});
    EXPECT_TRUE (follows (true));
    pedal.Report ({1, 1});
    EXPECT_TRUE (follows (false));
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return hid.world.jog.IsJogging(); }, 2.0));
}

// The other one's rest lets go of nothing.
TEST_F (GenericDeviceTest, TwoSticksWithTheSameSectionJogEachForItself)
{
    hid.world.ConnectSimulator();
    FakeHid first (vendor, 4), second (vendor, 5);
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x / 100, 0, "
          "0)\nhid:0x1234,5\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x / 100, 0, 0)\n");
    second.Report ({0});
    ASSERT_TRUE (Becomes ("x", 0));
    Rest (first);
    first.Report ({50});
    EXPECT_TRUE (Jogs());
    Permission::Stop();
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }));
    second.Report ({0});
    ASSERT_TRUE (Becomes ("x", 0));
    first.Report ({51});
    EXPECT_FALSE (Jogs());
}

TEST_F (GenericDeviceTest, ThePendantsKeysWorkWhileAStatementWaits)
{
    FakeHid pad (vendor, 6), pendant (0x10ce, 0xeb91, FakeHid::WithDisplay);
    Load ("hid: 0x10ce,0xeb91\ncmd:never\nexectime:1\nexec:opened = 1\n"
          "hid:0x1234,6\nread:key,0,1,U1\nexpr:waits = 1; sleep (30)\ncmd:often\nexectime:1\nexec:turns = turns + 1; 0\n");
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return hid.Variable ("turns") >= 5; }));
    EXPECT_TRUE (std::isnan (hid.Variable ("opened"))) << "the pendant is open already";
    pad.Report ({1});
    ASSERT_TRUE (Becomes ("waits", 1));
    pendant.Report ({4, 0, 1});
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.pressed.empty(); }, 2.0));
    manager.CloseAll(); // the emulation loses its head when a device goes in the middle of a talk
}

TEST_F (GenericDeviceTest, AStickThatReportsAllTheTimeIsHeardAtOnceWhateverOthersDo)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 6), stick (vendor, 4);
    Load ("hid:0x1234,6\nread:key,0,1,U1\nexpr:waits = 1; sleep (30)\n"
          "hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x / 100, 0, 0)\n");
    Rest (stick);
    for (const bool waits : {false, true})
    {
        if (waits)
            pad.Report ({1});
        ASSERT_TRUE (! waits || Becomes ("waits", 1));
        stick.Report ({50});
        ASSERT_TRUE (Jogs());
        for (uint8_t i = 0; i < 60; ++i)
            stick.Report ({uint8_t (50 + i % 2)});
        stick.Report ({0});
        EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }, 0.3)) << waits;
    }
}

TEST_F (GenericDeviceTest, WhoAlwaysReportsCantBeHeardWhenItIsSilent)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4);
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x / 100, 0, 0)\n");
    Rest (stick);
    const auto hold = [&]
    {
        for (int i = 0; i < 40; ++i)
        {
            stick.Report ({50});
            Clock::Sleep (8);
        }
    };
    hold();
    EXPECT_TRUE (Jogs());
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }, 2.0));
    hold();
    EXPECT_FALSE (Jogs());
    Rest (stick);
    hold();
    EXPECT_TRUE (Jogs());
}

TEST_F (GenericDeviceTest, WhatNobodyReadsMayMoveAllTheTime)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 4);
    Load ("hid:0x1234,4\nreadsize:64\nread:x,0,0,S1\nexpr:jog (0, x / 100, 0, 0)\n");
    Rest (pad);
    for (uint8_t other = 0; other < 150; ++other)
    {
        pad.Report ({0, other});
        Clock::Sleep (8);
    }
    pad.Report ({50});
    ASSERT_TRUE (Jogs());
    Clock::Sleep (900);
    EXPECT_TRUE (hid.world.jog.IsJogging()) << "it reports changes only";
    const auto endsBehindCounting = [&]
    {
        for (int i = 0; i < 700; ++i)
        {
            pad.Report ({uint8_t (50 + i / 100 % 2), uint8_t (i)});
            Clock::Sleep (8);
        }
        return EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }, 1.0);
    };
    EXPECT_TRUE (endsBehindCounting() || endsBehindCounting() || endsBehindCounting()); // a busy computer makes gaps
}

TEST_F (GenericDeviceTest, AHeldKeyStartsOnce)
{
    hid.world.ConnectSimulator();
    FakeHid pad (vendor, 4);
    Load ("hid:0x1234,5\nread:missing,0,0,U1\nhid:0x1234,4\nreadsize:64\nread:key,0,0,U1\nread:x,0,1,S1\n"
          "expr:if (key == 1, startcode ('M3'), if (missing == 1, start (), 0))\n");
    uint8_t tremble = 0;
    const auto count = [&] (int keys)
    {
        for (int i = 0; i < 20; ++i)
        {
            pad.Report ({uint8_t (keys), ++tremble});
            Clock::Sleep (8);
        }
        return hid.functions.starts.exchange (0);
    };
    EXPECT_EQ (count (false), 0);
    EXPECT_EQ (count (true), 1);
    EXPECT_EQ (count (true), 0);
    EXPECT_EQ (count (false), 0);
    EXPECT_EQ (count (true), 1);
    EXPECT_EQ (count (3), 0) << "another key beside it";
    EXPECT_EQ (count (1), 0);
    EXPECT_EQ (count (3), 0);
    EXPECT_EQ (count (2), 0);
    EXPECT_EQ (count (1), 1);
}

TEST_F (GenericDeviceTest, AStickThatIsNotHeardForLongMovesNothing)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4);
    Load ("hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\nread:x,0,1,S1\n"
          "expr:jog (0, x / 100, 0, 0)\nexpr:if (key == 1, sleep (30), 0)\n");
    Rest (stick, {0, 0});
    stick.Report ({0, 50});
    ASSERT_TRUE (Jogs());
    stick.Report ({1, 50});
    stick.Report ({0, 0});
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }, 5.0));
}

TEST_F (GenericDeviceTest, WhatMayHaveBeenPressedBeforeAStopIsOlderThanTheStop)
{
    hid.world.ConnectSimulator();
    FakeHid stick (vendor, 4);
    Load ("hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\nread:x,0,1,S1\n"
          "expr:waits = key; if (key == 1, sleep (0.2), 0)\nexpr:jog (0, x / 100, 0, 0)\n");
    Rest (stick, {0, 0});
    for (const bool stopped : {false, true})
    {
        stick.Report ({1, 0});
        ASSERT_TRUE (Becomes ("waits", 1));
        stick.Report ({0, 50});
        if (stopped)
            Permission::Stop();
        ASSERT_TRUE (Becomes ("x", 50));
        EXPECT_EQ (Jogs(), ! stopped);
        stick.Report ({0, 0});
        ASSERT_TRUE (Becomes ("x", 0));
        EXPECT_TRUE (EngineWorld::WaitFor ([&] { return ! hid.world.jog.IsJogging(); }));
    }
}

TEST_F (HurriedDeviceTest, AStartKeyWaitsNoLongerThanSomebodyWhoPressesIt)
{
    FakeHid pad (vendor, 4);
    Load ("hid:0x1234,4\nreadsize:64\nread:key,0,0,U1\nread:seconds,0,1,U1\n"
          "expr:if (key == 1, startcode ('M3'), 0)\nexpr:told = seconds; if (seconds, sleep (seconds), 0)\n");
    for (const uint8_t seconds : {3, 14})
    {
        pad.Report ({0, seconds});
        ASSERT_TRUE (Becomes ("told", seconds));
        pad.Report ({1, 0});
        pad.Report ({0, 0});
        ASSERT_TRUE (Becomes ("told", 0));
        EXPECT_EQ (hid.functions.starts.exchange (0), seconds < 10);
    }
}
