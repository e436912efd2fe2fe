/*
 * Drives the line for manual input in the running application: how typed text is rewritten, what
 * is executed, what is refused, and what the history keeps. A line of G-code is checked first and
 * starts moving later, so the tests wait for the position, the log or the history rather than read
 * them at once. Because an accepted line enters the history, an empty history serves as proof that
 * nothing was run.
 */
#include "app/commands/tests/RunningApplication.h"
#include "ui/panels/ProgramListing.h"

namespace
{
class MDITest : public RunningApplication
{
protected:
    static Comp_MDI& line() { return Globals().listing->GetMDI(); }

    // Gives the message loop a moment after setText, so that the text returned is the one the line
    // has made of the input.
    static juce::String Typed (const juce::String& text)
    {
        line().setText (text);
        Wait (0.05);
        return line().getText();
    }

    static juce::StringArray History()
    {
        juce::StringArray texts;
        for (const auto& item : line().GetHistory())
            texts.add (item.text);
        return texts;
    }
};
}

TEST_F (MDITest, WritesGCodeInCapitalsWithPoints)
{
    EXPECT_EQ (Typed ("g1 x1,5"), "G1 X1.5");
    // In an expression the comma separates arguments, so a line that begins with "=" is left as
    // typed. Comments keep their commas and small letters too, while the code in the line below is
    // still rewritten.
    EXPECT_EQ (Typed ("=max(1,5)"), "=max(1,5)");
    EXPECT_EQ (Typed ("(drill, then mill)\ng0 z5"), "(drill, then mill)\nG0 Z5");
    // The comma operator empties the line before it is measured, which gives the height of a
    // single row to compare with.
    const int oneLine = (Typed ({}), line().GetPreferredHeight());
    EXPECT_GT ((Typed ("G0 Z5\nG0 X0"), line().GetPreferredHeight()), oneLine);
    EXPECT_EQ (line().GetLineCount(), 2);
}

TEST_F (MDITest, RunsCodeExpressionsAndCommands)
{
    line().Execute ("G1 X2 F6000");
    ASSERT_TRUE (Until ([] { return std::abs (WorkPosition()[0] - 2) < 1e-6; }));
    ASSERT_TRUE (UntilIdle());
    // The arc's mode is not the next line's.
    line().Execute ("G2 I5 F6000");
    ASSERT_TRUE (Until ([] { return commands().IsControllerRunning(); }));
    ASSERT_TRUE (UntilIdle());
    line().Execute ("X7");
    ASSERT_TRUE (Until ([] { return std::abs (WorkPosition()[0] - 7) < 1e-6; }));
    ASSERT_TRUE (UntilIdle());
    // Distance modes hold for the lines that follow, and for their check.
    line().Execute ("G91 G90.1");
    // These codes move nothing, so their entry in the history is the sign that they have been
    // accepted.
    ASSERT_TRUE (Until ([] { return History().contains ("G91 G90.1"); }) && UntilIdle());
    // X10 is a distance, 7 + 10 = 17, while I12 is an absolute centre, midway between 7 and 17.
    // Read as a distance, I12 would put the centre at 19, and the radii to start and end would
    // differ.
    line().Execute ("G2 X10 I12 J0 F6000");
    ASSERT_TRUE (Until ([] { return std::abs (WorkPosition()[0] - 17) < 1e-6; }));
    ASSERT_TRUE (UntilIdle());

    line().Execute ("[3*4]");
    EXPECT_TRUE (Until ([] { return Globals().GetLogText().contains ("3*4 = 12"); }));
    line().Execute ("=7-5");
    EXPECT_TRUE (Globals().GetLogText().contains ("7-5 = 2"));

    ASSERT_TRUE (UntilIdle());
    EXPECT_TRUE (History().contains ("=7-5"));
    EXPECT_TRUE (History().contains ("G1 X2 F6000"));
    line().Execute ("/no such command");
    EXPECT_FALSE (History().contains ("/no such command"));
}

TEST_F (MDITest, ATypedOffsetMovesThePicture)
{
    ASSERT_TRUE (Load ("G21 G90 F600\nG1 X10\nM2"));
    // The current position is now called X40, so the program's X10 lies at 10 - 40 = -30. The
    // results are asked for again and again, as the program has to be worked through anew first.
    line().Execute ("G92 X40");
    EXPECT_TRUE (Until (
        []
        {
            Interpreter::ProgramSummary summary;
            double size;
            int lines;
            return Globals().program->GetResults (summary, size, lines) && std::abs (summary.minAll.X + 30) < 1e-6;
        }));
}

TEST_F (MDITest, NothingStartsAfterAStop)
{
    const auto before = WorkPosition();
    line().Execute ("G1 X9 F6000"); // is being checked
    ASSERT_TRUE (commands().machine_SetEStop (true));
    ASSERT_TRUE (commands().machine_SetEStop (false));
    // Long enough for a line that survived the stop to show itself by a move.
    Wait (1);
    EXPECT_EQ (WorkPosition(), before);
    EXPECT_TRUE (History().isEmpty());

    ASSERT_TRUE (Until ([] { return engine().IsReadyForCommand(); }));
    line().Execute ("G1 X9 F6000");
    EXPECT_TRUE (Until ([] { return std::abs (WorkPosition()[0] - 9) < 1e-6; }));
}

TEST_F (MDITest, RefusesCodeInAnEmergencyStop)
{
    ASSERT_TRUE (commands().machine_SetEStop (true));
    // A move, a coolant code and an offset: each must bring up a message box, even where no axis
    // would turn. The closer is made anew for each code, so a box seen earlier doesn't count.
    for (const char* code : {"G0 X30", "M8", "G10 L2 P1 X5"})
    {
        BoxCloser closer;
        line().Execute (code);
        EXPECT_TRUE (Until ([&] { return closer.sawBox; }, 5)) << code;
    }
    EXPECT_TRUE (History().isEmpty());
    ASSERT_TRUE (commands().machine_SetEStop (false));
}

TEST_F (MDITest, TheHistoryComesBack)
{
    // This setting is how far back a repeated text is looked for, not the length of the history.
    // The second "G0 X2" is found among the last two entries and isn't added, while the second "G0
    // X1" is three back and is. The newest entry comes first.
    Settings().uiGCodeMDIHistoryCnt = 2;
    for (const char* text : {"G0 X1", "G0 X2", "G0 X3", "G0 X2", "G0 X1"}) // the last but one is known
        line().AddToHistory (text, 0);
    line().AddToHistory ("//" + commands().GetCommand (Command::topView)->displayName, Command::topView);
    line().AddToHistory ("//Another name", 265);
    const auto texts = History();
    EXPECT_EQ (texts.joinIntoString (";"), "//Another name;//Top View;G0 X1;G0 X3;G0 X2;G0 X1");

    line().SaveHistory();
    line().ClearHistory();
    line().LoadHistory();
    EXPECT_EQ (History().joinIntoString (";"), "//Top View;G0 X1;G0 X3;G0 X2;G0 X1"); // the command has another name now

    // Index 1 is the newer "G0 X1". With it gone four entries remain, so both -1 and 4 are out of
    // range and must change nothing.
    for (const int index : {1, -1, 4})
        line().RemoveHistoryItem (index);
    EXPECT_EQ (History().joinIntoString (";"), "//Top View;G0 X3;G0 X2;G0 X1");

    // 4 + 60 entries would be 64, but the history holds no more than 50.
    for (int i = 0; i < 60; ++i)
        line().AddToHistory ("G0 Y" + juce::String (i), 0);
    EXPECT_EQ (History().size(), 50);
}

// Another tool may have taken its row of the menu.
TEST_F (MDITest, AnEntryRunsOnlyTheCommandOfItsName)
{
    const auto pressReturn = [] (juce::Component& focused)
    {
        // Focus may not come at the first request, so it is asked for on every poll. A key pressed
        // without it could reach another component.
        const auto mayPress = [&]
        {
            focused.grabKeyboardFocus();
            return focused.hasKeyboardFocus (true) && ! WindowBeat::IsLate();
        };
        ASSERT_TRUE (Until (mayPress));
        focused.getPeer()->handleKeyPress (juce::KeyPress (juce::KeyPress::returnKey));
        UntilHandled();
    };
    // Gives the grid command the name passed in, then presses return twice: once in the list to
    // take the entry over, once in the line to run it. The command switches the grid, so a changed
    // setting tells whether it ran.
    const auto runsAs = [&] (const char* name)
    {
        commands().SetCommandText (Command::showGrid, name);
        const int before = Settings().displayGrid;
        line().ShowHistory();
        const auto* box = juce::Component::getCurrentlyModalComponent();
        pressReturn (*box->getChildComponent (0)->getChildComponent (0)); // the list
        pressReturn (line());
        return Settings().displayGrid != before;
    };
    // The entry keeps both the name and the command number. In the second call the number still
    // fits but the name has changed, so nothing may run.
    line().AddToHistory ("//Tool: 5", Command::showGrid);
    EXPECT_TRUE (runsAs ("Tool: 5"));
    EXPECT_FALSE (runsAs ("Tool: 3"));
}

TEST_F (MDITest, OnlyEditingKeysStayWithCtrl)
{
    line().setText ("G0 X1");
    line().grabKeyboardFocus();
    ASSERT_TRUE (Until ([] { return line().hasKeyboardFocus (true); }, 5));
    const auto press = [] (char key)
    { line().getPeer()->handleKeyPress (juce::KeyPress (key, juce::ModifierKeys::ctrlModifier, 0)); };
    // Ctrl+A edits text, so the line handles it and keeps the focus. Ctrl+G is no editing key and
    // takes the focus away from the line.
    press ('a');
    EXPECT_EQ (line().getHighlightedText(), "G0 X1");
    EXPECT_TRUE (line().hasKeyboardFocus (true));
    press ('g');
    EXPECT_FALSE (line().hasKeyboardFocus (true));
}
