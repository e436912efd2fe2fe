/*
 * Presses pendant keys in a started application and checks what they set off. Bind writes a
 * profile and loads it, Press acts on a key, and the effect shows in evaluator variables, the
 * machine's state or the recorded plugin call. Ordinary keys are dropped while an earlier one
 * still works or a box is open, whereas stops act at once. Scripts and motion go on after Press
 * returns, so their effects are polled with Until.
 */
#include "ui/mainwindow/PendantKeys.h"

#include "app/commands/CommandIds.h"
#include "app/commands/tests/RunningApplication.h"
#include "app/core/Scripting.h"

namespace
{
// Keys 1, 2 and 0x300 work here without a line in the profile; 10 is bound to an expression by the
// test that presses it.
constexpr int emergencyStop = 1, start = 2, stop = 0x300, toZero = 10;

struct Plugins : PluginServices
{
    void Load() override {}
    void Unload() override {}
    bool Call (std::string path, std::string function, std::string expression) override
    {
        call = path + " " + function + " " + expression;
        // Set last, so a thread that sees it true also finds call complete.
        called = true;
        return true;
    }
    std::string call;
    std::atomic<bool> called{false};
};

struct PendantKeysTest : RunningApplication
{
    void Bind (const std::string& lines) { keys.Load (juce::File (folder.write ("Handwheel.txt", lines))); }
    static bool Becomes (const std::string& variable, double expected)
    {
        return Until (
            [&]
            {
                double value = 0;
                // An unset variable reads as NaN, which equals nothing, so the wait goes on.
                return Globals().evaluator->GetVariable (variable, value) && value == expected;
            });
    }

    PendantKeys keys;
};
}

TEST_F (PendantKeysTest, LinesOfTheProfileBindKeys)
{
    const auto plugins = std::make_shared<Plugins>();
    // Only EXPECT is used until the old services are put back: a failing ASSERT would leave the
    // test early and keep these in place.
    const auto before = std::exchange (Globals().plugins, plugins);
    // The later line for key 4 wins, so lamp becomes 2, and an unknown command is logged without
    // spoiling the lines after it.
    Bind ("expr \"lamp = 1\" num=4\n"
          "expr: \"lamp = 2\" \"Lamp\" num=4\n"
          "cmd \"No Such Thing\" num=5\n"
          "expr \"lamp = 3\"\n"
          "cmd \"Machine.Flood\" num=0x0400\n"
          "plugin \"/lib/p.so\" val=Go param=\"2 * 1.3\" num=8\n");
    EXPECT_TRUE (Globals().GetLogText().contains ("Cmd not found: 'No Such Thing'"));
    keys.Press (4);
    EXPECT_TRUE (Becomes ("lamp", 2));
    EXPECT_TRUE (Until ([&] { return ! keys.IsWorking(); }));
    keys.Press (8);
    EXPECT_TRUE (Until ([&] { return plugins->called.load(); }));
    EXPECT_EQ (plugins->call, "/lib/p.so Go 2 * 1.3");
    Globals().plugins = before;

    // A command of the file, and one of the key's own
    for (const int key : {0x400, 7})
    {
        const bool wasOn = machine().IsFloodOn();
        EXPECT_TRUE (Until ([&] { return ! keys.IsWorking(); }) && UntilPressesCount());
        keys.Press (key);
        EXPECT_TRUE (Until ([&] { return machine().IsFloodOn() != wasOn; })) << key;
    }
}

TEST_F (PendantKeysTest, StopsWorkWhateverElseWaits)
{
    Bind ("expr \"begun = 1; sleep (60000); over = 1\" num=4\nexpr \"light = 1\" num=10\n");
    keys.Press (4);
    ASSERT_TRUE (Becomes ("begun", 1));
    keys.Press (toZero); // one at a time
    keys.Press (emergencyStop);
    // Checked without Until: the stop has to be in force when Press returns.
    EXPECT_TRUE (machine().IsEStop());
    keys.Press (emergencyStop); // to be sure
    Wait (0.8);
    EXPECT_TRUE (machine().IsEStop());
    // The 0.8 s before this are enough for a fresh press to release the stop, so it is the late
    // flag that holds this one back.
    keys.Press (emergencyStop, true); // pressed while nobody listened
    Wait (0.1);
    EXPECT_TRUE (machine().IsEStop());
    Wait (0.8);
    keys.Press (emergencyStop);
    EXPECT_TRUE (Until ([] { return ! machine().IsEStop() && engine().IsReadyForCommand(); }));
    EXPECT_TRUE (Until ([&] { return ! keys.IsWorking(); }));
    double value = 0;
    // Key 10 was dropped rather than queued, so light was never set.
    EXPECT_TRUE (Globals().evaluator->GetVariable ("light", value) && std::isnan (value));

    ASSERT_TRUE (Load ("G1 X1000 F600\nM2"));
    keys.Press (start, true);
    Wait (0.3);
    EXPECT_EQ (machine().GetMotorPosition().X, 0.0);
    keys.Press (start);
    ASSERT_TRUE (Until ([] { return machine().GetMotorPosition().X > 0.1; }));
    Globals().PostWarning ("?");
    ASSERT_TRUE (Until ([] { return ! Globals().IsUIReady(); }));
    keys.Press (stop);
    EXPECT_TRUE (machine().IsStop());
    ASSERT_TRUE (UntilIdle());

    // While a box is open a key does neither what it is bound to nor what is printed on it.
    const double rest = machine().GetMotorPosition().X;
    keys.Press (toZero);
    Wait (0.3);
    EXPECT_EQ (machine().GetMotorPosition().X, rest);
    BoxCloser closer;
    EXPECT_TRUE (Until ([] { return Globals().IsUIReady(); }));
    keys.Press (toZero);
    EXPECT_TRUE (Becomes ("light", 1));
}

TEST_F (PendantKeysTest, WhatOnlyStopsNeverWaitsInWhateverWords)
{
    Bind ("expr \"begun = 1; sleep (60000)\" num=4\nexpr \"stop()\" num=5\n"
          "py \"import kestrovan; kestrovan.stop()\" num=6\n");
    keys.Press (4);
    ASSERT_TRUE (Becomes ("begun", 1));
    // Both keys are tried fresh and late: a late press still stops, unlike a late start.
    for (const int key : {5, 6})
        for (const bool late : {false, true})
        {
            // G91 makes the move relative, so each round has the full 1000 ahead wherever the last
            // one stopped.
            ASSERT_TRUE (Load ("G91 G1 X1000 F600\nM2")) << key;
            ASSERT_TRUE (Run (Command::start)) << key;
            ASSERT_TRUE (Until ([] { return machine().GetSpeed() > 1.0; })) << key;
            Globals().PostWarning ("?");
            ASSERT_TRUE (Until ([] { return ! Globals().IsUIReady(); }));
            keys.Press (key, late);
            EXPECT_TRUE (machine().IsStop()) << key;
            BoxCloser closer;
            EXPECT_TRUE (UntilIdle() && Until ([] { return Globals().IsUIReady(); }));
        }
}
