/*
 * Runs numbered commands in a started application and checks their effect on the position tabs,
 * the operator's own position and the feed override panel. Where a test moves the machine, it
 * waits for idle before it reads a position. The fixture reaches the panels straight through the
 * main window's left layout.
 */
#include "ui/mainwindow/MainWindow.h"

#include "app/commands/tests/RunningApplication.h"

class PanelCommandsTest : public RunningApplication
{
protected:
    static Layout_MainLeft& Left() { return Globals().mainWindow->GetMainForm().GetLayout().GetLeft(); }
    static double OperatorPosition (unsigned axis)
    {
        // Updated first, so that the reading includes the command just run.
        machine().UpdatePositions();
        return machine().GetOperatorPosition()[axis];
    }
};

TEST_F (PanelCommandsTest, TabsAndAxesOfThePositions)
{
    auto& tabs = Left().positions;
    EXPECT_TRUE (Run (943));
    EXPECT_TRUE (Run (938)); // the last one already
    EXPECT_EQ (tabs.GetCurrentTab(), 3);
    EXPECT_FALSE (Run (950)); // nothing to set there

    EXPECT_TRUE (Run (940));
    const bool second = tabs.GetCurrentPanels()->GetShowSecondValue();
    EXPECT_TRUE (Run (Command::showDoubleValue));
    EXPECT_NE (tabs.GetCurrentPanels()->GetShowSecondValue(), second);

    Settings().uiPositionWorkBtnMode = 1;
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G0 X1 Y2")));
    ASSERT_TRUE (UntilIdle());
    EXPECT_TRUE (Run (948)); // Y: here is zero
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (WorkPosition().X, 1, 1e-6);
    EXPECT_NEAR (WorkPosition().Y, 0, 1e-6);
}

TEST_F (PanelCommandsTest, TheOperatorsOwnPosition)
{
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G0 X3")));
    ASSERT_TRUE (UntilIdle());
    const double none = std::nan ("");
    // The steps build on each other, with the machine at X3: 968 makes the reading 0, 969 sets it
    // to 10 and 971 divides it by 2 to give 5. Axis 9 and a NaN leave that 5 alone, and 970
    // returns to the machine's 3.
    const struct
    {
        CommandID id;
        CommandArgsStruct args;
        double expected;
    } steps[] = {{968, CommandArgsStruct::WithValue (0), 0},       {969, CommandArgsStruct::WithIndex (0, 10), 10},
                 {971, CommandArgsStruct::WithIndex (0, 2), 5},    {971, CommandArgsStruct::WithIndex (9, 7), 5},
                 {969, CommandArgsStruct::WithIndex (0, none), 5}, {970, CommandArgsStruct::WithValue (0.4), 3}};
    for (const auto& step : steps)
    {
        Run (step.id, step.args);
        EXPECT_NEAR (OperatorPosition (0), step.expected, 1e-6) << step.id;
    }
}

TEST_F (PanelCommandsTest, OverridesUnfold)
{
    auto& feed = Left().speeds.feed;
    EXPECT_TRUE (Run (381, CommandArgsStruct::WithValue (0)));
    EXPECT_FALSE (feed.IsExpanded());
    commands().machine_OverrideSpeedEnsureVisible();
    EXPECT_FALSE (feed.IsExpanded()); // nothing is overridden
    Settings().speedFeedOverride = 0.5;
    // Called from a thread of its own. join waits only for the call, and the panel may unfold
    // later, hence Until.
    std::thread ([] { commands().machine_OverrideSpeedEnsureVisible(); }).join();
    EXPECT_TRUE (Until ([&] { return feed.IsExpanded(); }));
    // Without a value the command toggles; with 0 it folded the panel.
    EXPECT_TRUE (Run (381));
    EXPECT_FALSE (feed.IsExpanded());
}
