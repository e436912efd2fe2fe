#include "devices/hid/Pendant.h"
#include "devices/hid/tests/HidFixture.h"

namespace
{
constexpr int vendor = 0x10ce, patience = 2000;
constexpr uint8_t off = 0, x = 0x11, y = 0x12, a = 0x14, b = 0x15, c = 0x16, step2 = 0x0e;

struct PendantTest : testing::Test
{
    ManualClock clock;
    HidWorld hid;
    FakeHid device{vendor, 0xeb91, FakeHid::WithDisplay};
    std::unique_ptr<HidMpg_HB04B> pendant = HidMpg_HB04B::Create (hid);
    SettingsStruct& settings = hid.world.settings;

    void SetUp() override
    {
        ASSERT_NE (pendant, nullptr);
        settings.uiPositionNoOfDecimals = 3;
        settings.speedFeedOverride = settings.speedTraverseOverride = settings.speedSpindleOverride = 1.0;
    }

    /** One turn of the manager's thread, with a report or without. */
    MachineStateCls::PendantState Take (uint8_t axis, int counts = 0, uint8_t key = 0, uint8_t second = 0)
    {
        clock.Advance (10);
        device.Report ({4, 0, key, second, step2, axis, uint8_t (counts)});
        EXPECT_EQ (pendant->Process (patience, {}), 64);
        return hid.world.machine.GetPendantState();
    }
    MachineStateCls::PendantState Wait (int turns)
    {
        for (int i = 0; i < turns; ++i)
        {
            clock.Advance (10);
            pendant->Process (0, {});
        }
        return hid.world.machine.GetPendantState();
    }

    /** Title and lines, as they stand on the display. */
    juce::StringArray ReadDisplay()
    {
        device.GetFeatures();
        EXPECT_TRUE (pendant->UpdateDisplay());
        const auto sent = device.GetFeatures();
        EXPECT_EQ (sent.size(), 72u);
        juce::String text;
        for (size_t i = 0; i < sent.size(); ++i)
            if (i % 8 != 0)
                text << juce::String::charToString (sent[i]);
        juce::StringArray lines{text.substring (3, 14).trimEnd()};
        for (int i = 0; i < 3; ++i)
            lines.add (text.substring (14 + 16 * i, 30 + 16 * i).trimEnd());
        return lines;
    }
};
}

TEST_F (PendantTest, TheWheelJogsTheAxisThatIsSelected)
{
    Take (y);
    auto state = Take (y, 3);
    EXPECT_EQ (state.mode, 2);
    EXPECT_EQ (state.axisNum, 1);
    EXPECT_EQ (state.delta, 3);
    EXPECT_EQ (state.value, 3);
    EXPECT_NEAR (state.velocity, 15.0, 1e-6); // within the last 0.2 s
    EXPECT_LT (Take (y, -10).velocity, 0.0);
    EXPECT_EQ (Wait (20).velocity, 0.0);

    // What was turned before, or on the way, doesn't move the next axis.
    Take (y, 50);
    state = Take (x, 50);
    EXPECT_EQ (state.axisNum, 0);
    EXPECT_EQ (state.velocity, 0.0);
    EXPECT_FALSE (state.released) << "it turns on";
    EXPECT_EQ (Wait (1).velocity, 0.0);
    EXPECT_TRUE (Wait (21).released);
    Take (x, 50);
    EXPECT_EQ (Take (off).velocity, 0.0);

    // Other axes by function key and 13, as far as they are shown.
    settings.positionShowsABC = 0;
    settings.positionShowsUVW = 1;
    EXPECT_EQ (Take (y, 0, 12, 13).axisNum, 7);
    EXPECT_EQ (Take (y, 0, 12, 13).axisNum, 7); // still held
    Take (y);
    EXPECT_EQ (Take (y, 0, 12, 13).axisNum, 1);

    // It is gone in the middle of a turn.
    Take (y, 50);
    device.Unplug();
    EXPECT_EQ (Wait (20).velocity, 0.0);
    EXPECT_LT (pendant->Process (0, {}), 0);

    EXPECT_FALSE (pendant->OpenAgain());
    EXPECT_LT (pendant->Process (0, {}), 0);
    FakeHid again (vendor, 0xeb91, FakeHid::WithDisplay);
    EXPECT_TRUE (pendant->OpenAgain());
    again.Report ({4, 0, 5, 0, step2, y, 0});
    EXPECT_EQ (pendant->Process (patience, {}), 64);
    EXPECT_EQ (hid.pressed.back(), 5);
}

TEST_F (PendantTest, WhatCameWhileItsThreadWasHeldUpMovesNothing)
{
    // Slow turns: the axis stops as soon after the wheel.
    Take (x);
    EXPECT_GT (Take (x, 5).velocity, 0.0);
    for (int i = 0; i < 5; ++i)
    {
        clock.Advance (50);
        pendant->Process (0, {});
    }
    EXPECT_EQ (hid.world.machine.GetPendantState().velocity, 0.0);

    // Reports that piled up a little are taken together.
    const auto pileUp = [&] (int reports, uint8_t key)
    {
        for (int i = 0; i < reports; ++i)
            device.Report ({4, 0, uint8_t (i % 2 * key), 0, step2, x, 5});
    };
    pileUp (3, 0);
    EXPECT_NEAR (Wait (1).velocity, 75.0, 5.0);

    // Held up for long: nothing jogs, neither at once nor later, and keys are known to be old.
    clock.Advance (5000);
    pileUp (40, 2);
    for (int i = 0; i < 30; ++i)
        EXPECT_EQ (Wait (1).velocity, 0.0) << i;
    EXPECT_EQ (hid.pressed, std::vector<int> (20, -2));
    EXPECT_GT (Take (x, 5).velocity, 0.0);
}

TEST_F (PendantTest, AKeyCountsOnceWhileItIsHeld)
{
    struct Press
    {
        uint8_t first, second;
        std::vector<int> expected;
    };
    const Press presses[] = {
        {2, 0, {2}},       {2, 0, {}},       {0, 0, {}},                                               // one key
        {12, 0, {}},       {12, 3, {0x300}}, {12, 3, {}},   {12, 0, {}},  {12, 3, {0x300}},            // with the function key
        {13, 0, {}},       {13, 0, {13}},    {0, 0, {}},                                               // the display's
        {12, 10, {0xa00}}, {10, 0, {}},      {10, 3, {3}},  {3, 0, {}},                                // the first one is let go
        {12, 1, {1}},      {12, 0, {}},      {11, 0, {11}}, {11, 1, {1}}, {11, 0, {}},      {0, 0, {}} // emergency stop
    };
    for (const auto& [first, second, expected] : presses)
    {
        hid.pressed.clear();
        Take (x, 0, first, second);
        EXPECT_EQ (hid.pressed, expected) << int (first) << " " << int (second);
    }

    // Held, and the wheel turned, while the devices are looked for anew
    Take (x, 5, 2);
    const auto held = pendant->GetKeys();
    pendant = HidMpg_HB04B::Create (hid);
    pendant->SetKeys (held);
    hid.pressed.clear();
    for (int i = 0; i < 30; ++i)
        EXPECT_FALSE (Take (x, 5, 2).released) << i;
    EXPECT_TRUE (hid.pressed.empty());
}

TEST_F (PendantTest, TheWheelChangesOverrides)
{
    const auto expect = [&] (double feed, double traverse)
    {
        EXPECT_NEAR (settings.speedFeedOverride, feed, 1e-9);
        EXPECT_NEAR (settings.speedTraverseOverride, traverse, 1e-9);
    };
    // The lower one goes alone to 100 %, then both.
    settings.speedTraverseOverride = 0.8;
    EXPECT_EQ (Take (a, 10).axisNum, -1);
    expect (1.0, 0.9);
    Take (a, 10);
    Take (a, 10);
    expect (1.2, 1.1);
    settings.speedTraverseOverride = 1.0;
    Take (a, -10);
    expect (1.1, 1.0);

    Take (a, 5, 13); // only the feed
    expect (1.15, 1.0);
    EXPECT_EQ (ReadDisplay(), juce::StringArray ("Speed", "Spd:     0.00", ">FOvr:   115.0%", " ROvr:   100.0%"));
    Take (a, 0, 0);
    Take (a, 5, 13); // only the traverse
    expect (1.15, 1.05);
    Take (a, 0, 12, 13);
    expect (1.15, 1.0);

    Take (b, -20);
    EXPECT_NEAR (settings.speedSpindleOverride, 0.8, 1e-9);
    Take (b, 0, 12, 13);
    EXPECT_EQ (settings.speedSpindleOverride, 1.0);
}

TEST_F (PendantTest, TheDisplayShowsWhatTheWheelDoes)
{
    const double infinite = std::numeric_limits<double>::infinity();
    Take (x);
    Take (x, 0, 13);
    const double places[] = {12.3456, -0.0004, 99.9996};
    for (int i = 0; i < 3; ++i)
        hid.world.machine.GetStatus().motorPosition[i] = places[i];
    hid.world.machine.UpdatePositions();
    EXPECT_EQ (ReadDisplay(), juce::StringArray ("Machine", "X:   12.346", "Y:   -0.000", "Z:  100.000"));
    hid.world.machine.GetStatus().motorPosition[0] = infinite;
    hid.world.machine.UpdatePositions();
    EXPECT_EQ (ReadDisplay()[1], "X:");

    Take (c);
    settings.ioMPGModeStep[1] = 1;
    settings.ioMPGModeSpeed[1] = 2.0;
    settings.ioMPGModeRound[1] = 0.5;
    EXPECT_EQ (ReadDisplay(), juce::StringArray ("Info", "Step:  True", "Speed:   120.000", "Round:     0.500"));
    Take (off);
    EXPECT_EQ (ReadDisplay(), juce::StringArray ("", "", "   Kestrovan", ""));

    device.RefuseFeaturesAfter (1);
    EXPECT_FALSE (pendant->UpdateDisplay());
    EXPECT_EQ (device.GetFeatures().size(), 8u);
}

TEST (Pendant, MayHaveAnInterfaceOfItsOwnForTheDisplay)
{
    HidWorld hid;
    FakeHid keys (vendor, 0xeb91), screen (vendor, 0xeb91, FakeHid::WithDisplay);
    const auto pendant = HidMpg_HB04B::Create (hid);
    ASSERT_NE (pendant, nullptr);
    EXPECT_TRUE (pendant->UpdateDisplay());
    EXPECT_EQ (screen.GetFeatures().size(), 72u);
    keys.Report ({4, 0, 5, 0, step2, x, 0});
    EXPECT_EQ (pendant->Process (patience, {}), 64);
    EXPECT_EQ (hid.pressed, std::vector<int>{5});
}

TEST (OlderPendant, ShowsTheMachinesPosition)
{
    HidWorld hid;
    FakeHid device (vendor, 0xeb70, FakeHid::WithDisplay);
    const auto pendant = HidMpg_HB04::Create (hid);
    ASSERT_NE (pendant, nullptr);
    auto& position = hid.world.machine.GetStatus().motorPosition;
    position[0] = 300.5;
    position[1] = -1.25;
    position[2] = 1e9;
    EXPECT_TRUE (pendant->UpdateDisplay());
    const auto sent = device.GetFeatures();
    ASSERT_EQ (sent.size(), 48u);
    const std::vector<uint8_t> begin{6, 0xfe, 0xfd, 5, 0x2c, 0x01, 0x88, 0x13, 6, 1, 0, 0xc4, 0x89, 0, 0, 0, 6};
    EXPECT_EQ (std::vector<uint8_t> (sent.begin(), sent.begin() + 17), begin);
    EXPECT_EQ (std::vector<uint8_t> (sent.end() - 8, sent.end()), (std::vector<uint8_t>{6, 7, 1, 0, 0, 0, 0, 0}));
}
