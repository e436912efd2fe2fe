/*
 * Checks the listing of a loaded G-code program: how lines are coloured, and how the selected row,
 * the simulation slider, the selected position and the machine keep in step. The colouring test
 * calls colourGCode directly, while the others load a program into the running application and
 * then act through the listing or by command number. Selections and moves may take effect later
 * through the message loop, so the tests wait with Until, UntilIdle or UntilHandled before they
 * read a result. Rows count from 0, so row 1 is the second line of the program.
 */
#include "ui/panels/ProgramListing.h"

#include "app/commands/tests/RunningApplication.h"
#include "interpreter/run/Program.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/panels/GCodeColours.h"
#include "view3d/Vertices.h"

namespace
{
// "G01|N X|A ..." with a letter for each colour.
juce::String coloured (const wchar_t* line, double room = 100)
{
    const auto& s = Settings();
    // The colour is the key, so of two kinds with an equal colour only the first would keep its
    // letter. The caller therefore gives each kind a colour of its own first. A run in a colour
    // that isn't listed makes at() throw, which fails the test.
    const std::map<uint32_t, char> names = {
        {s.uiGCodeColorGWord, 'g'},  {s.uiGCodeColorMWord, 'm'}, {s.uiGCodeColorAxisWord, 'a'},   {s.uiGCodeColorIJKRWord, 'i'},
        {s.uiGCodeColorNumber, 'n'}, {s.uiGCodeColorFWord, 'f'}, {s.uiGCodeColorExpression, 'e'}, {s.uiGCodeColorComment, 'c'},
        {s.uiGCodeColorOWord, 'o'},  {s.uiGCodeColorOther, '_'}};
    juce::String text;
    for (const auto& run : colourGCode (line, room))
        text << "{" << juce::String::charToString (juce::juce_wchar (names.at (run.colour))) << run.text.c_str() << "}";
    return text;
}
}

class ListingTest : public RunningApplication
{
protected:
    static Comp_GCode& listing() { return *Globals().listing; }

    // Reads a parameter by evaluating its name as an expression. A failed evaluation is reported
    // with the evaluator's message, and the test goes on with whatever value holds, 0 at first.
    static double Parameter (const char* name)
    {
        double value = 0;
        std::string error;
        EXPECT_TRUE (Globals().evaluator->Execute (name, value, error)) << error;
        return value;
    }
};

TEST_F (ListingTest, ColoursTheWordsOfALine)
{
    uint32_t colour = 0xff000001; // the defaults share some
    auto& s = Settings();
    for (uint32_t* own :
         {&s.uiGCodeColorGWord, &s.uiGCodeColorMWord, &s.uiGCodeColorAxisWord, &s.uiGCodeColorIJKRWord, &s.uiGCodeColorNumber,
          &s.uiGCodeColorFWord, &s.uiGCodeColorExpression, &s.uiGCodeColorComment, &s.uiGCodeColorOWord, &s.uiGCodeColorOther})
        *own = colour++;

    // With optional blocks on, a single leading slash is a run of its own and the rest is coloured
    // as code. With 0, as at the end of this test, the same line is one comment. A double slash is
    // a comment even while the setting is on.
    s.gcodeOptionalBlock = 1;
    EXPECT_EQ (coloured (L"G01 X10.5 Y-2 F300 (move)"), "{gG01}{_ }{aX}{n10.5}{_ }{aY}{n-2}{_ }{fF300}{c (move)}");
    // A number belongs to its letter only when it follows directly. After a blank it falls into
    // the other text.
    EXPECT_EQ (coloured (L"X 10"), "{aX}{_ 10}");
    EXPECT_EQ (coloured (L"#<_x> = [1+2]"), "{n#<_x}{_> = }{e[1+2]}");
    EXPECT_EQ (coloured (L"#<_tool> = 3"), "{n#<_tool}{_> = 3}") << "an O in a name begins no subprogram";
    EXPECT_EQ (coloured (L"O100 sub"), "{oO100 sub}");
    EXPECT_EQ (coloured (L"/G0 X0"), "{_/}{gG0}{_ }{aX}{n0}");
    EXPECT_EQ (coloured (L"//G0 X0"), "{c//G0 X0}");
    // A tab is drawn as two blanks.
    EXPECT_EQ (coloured (L"G1\tX1"), "{gG1}{_  }{aX}{n1}");
    // The room counts characters and includes the three dots: "G1 X1" takes 5, and 5 + 3 = 8.
    // "Z-4.833" has 7 characters and fits a room of 7 uncut, while a room of 6 leaves 3 for the
    // text, hence "Z-4".
    EXPECT_EQ (coloured (L"G1 X10 Y20 Z30", 8), "{gG1}{_ }{aX}{n1}{_...}");
    EXPECT_EQ (coloured (L"Z-4.833", 7), "{aZ}{n-4.833}");
    EXPECT_EQ (coloured (L"Z-4.833", 6), "{aZ}{n-4}{_...}");
    s.gcodeOptionalBlock = 0;
    EXPECT_EQ (coloured (L"/G0 X0"), "{c/G0 X0}");
}

TEST_F (ListingTest, SelectionSliderAndPositionGoTogether)
{
    // The two feeds are 10 mm and 30 mm long at the same F600, so the end of row 1 lies at 10 / 40
    // = 0.25 of the simulation. M5 and the comment add rows but no path.
    ASSERT_TRUE (Load ("G0 X0 Y0 Z0\nG1 X10 F600\nG1 Y30\nM5\n(end)\n"));
    EXPECT_EQ (listing().GetRowCount(), 5);
    listing().SelectRow (1);
    EXPECT_NEAR (listing().GetSelectedPosition().X, 10, 1e-4);
    EXPECT_NEAR (listing().GetSimulation().GetValue(), 0.25, 1e-4);
    EXPECT_EQ (Parameter ("_selected_gcode_line"), 1);
    EXPECT_NEAR (Parameter ("_selected_gcode_x"), 10, 1e-4);

    // The step is relative: 0.25 + 0.5 = 0.75, which is 30 of the 40 mm. 10 mm of that belong to
    // X, which leaves Y at 20.
    listing().MoveSimulation (0.5); // the middle of the third line
    ASSERT_TRUE (Until ([] { return listing().GetSelectedRow() == 2; }));
    EXPECT_NEAR (listing().GetSelectedPosition().Y, 20, 1e-3);
    EXPECT_NEAR (listing().GetSimulation().GetValue(), 0.75, 1e-4);
    ASSERT_TRUE (Run (Command::moveToLine) && UntilIdle());
    EXPECT_NEAR (WorkPosition().Y, 20, 0.01);

    Settings().ui3DToolOff = 1;
    // 0.75 - 0.1 = 0.65 is 26 mm of the path, so Y stands at 16, still inside the third line. With
    // the tool offset setting on, such a point within a line is no target for a move.
    listing().MoveSimulation (-0.1);
    ASSERT_TRUE (Until ([] { return listing().GetSelectedPosition().Y < 19; }));
    EXPECT_EQ (Parameter ("_selected_gcode"), 0) << "the tool length may change in the line";
    EXPECT_FALSE (Run (Command::moveToLine));

    listing().SelectRowNoSimUpdate (1); // as a run does: its position isn't known
    EXPECT_FALSE (listing().GetSelectedPosition().IsValid());
    EXPECT_EQ (Parameter ("_selected_gcode"), 0);
    EXPECT_FALSE (Run (Command::moveToLine));
    // The row is selected already, but selecting it in the normal way must still bring its
    // position back. The tool offset setting is on here too, and the end of a whole line remains a
    // valid target.
    listing().SelectRow (1);
    EXPECT_NEAR (listing().GetSelectedPosition().X, 10, 1e-4);
    ASSERT_TRUE (Run (Command::moveToLine));
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (WorkPosition().X, 10, 0.01);
}

TEST_F (ListingTest, AnyThreadSelectsALine)
{
    ASSERT_TRUE (Load ("G0 X0 Y0 Z0\nG1 X10 F600\nG1 Y30\n"));
    // The join makes sure that the call has returned, but the row itself changes later, when the
    // message loop runs in Until.
    std::thread ([] { Comp_GCode::SelectRowASync (1); }).join();
    EXPECT_TRUE (Until ([] { return listing().GetSelectedRow() == 1; }));
    EXPECT_NEAR (listing().GetSelectedPosition().X, 10, 1e-4);
    // From the test's own thread the row has changed when the call returns, so there is nothing to
    // wait for.
    Comp_GCode::SelectRowASync (2);
    EXPECT_EQ (listing().GetSelectedRow(), 2);
}

TEST_F (ListingTest, TheMachineGoesWhereARunWouldStandAfterTheLine)
{
    Settings().ui3DToolOff = 1;
    // Tool 1 is 20 long, so once G43 H1 is active the program's Z1 means 1 + 20 = 21 for the
    // machine.
    Globals().program->state.toolTable.Add (1)->offset.Z = 20;
    // Puts the machine at Z3 beforehand. Row 0 names only X and Y, so the move to it must leave Z
    // at 3.
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G53 G0 Z3")) && UntilIdle());
    ASSERT_TRUE (Load ("G0 X5 Y4\nG43 H1\nG0 Z1\n"));

    listing().SelectRow (0);
    ASSERT_TRUE (Run (Command::moveToLine) && UntilIdle()); // Z has no place yet
    EXPECT_TRUE (machine().GetMotorPosition().GetXYZ().IsEqualTol ({5, 4, 3}, 0.01));
    listing().SelectRow (2);
    ASSERT_TRUE (Run (Command::moveToLine) && UntilIdle());
    EXPECT_NEAR (machine().GetMotorPosition().Z, 21, 0.01);

    // The machine stands at X5, and making this the work zero shifts the first coordinate system
    // by 5. The listing refuses moves until the program has been drawn again. After that the
    // program's X5 is 5 + 5 = 10 for the machine.
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G10 L20 P1 X0")) && UntilIdle());
    EXPECT_FALSE (Run (Command::moveToLine)); // the drawn path lies elsewhere now
    EXPECT_EQ (Parameter ("_selected_gcode"), 0);
    Run (304); // Redraw
    ASSERT_TRUE (Until ([] { return Globals().IsProgramLoaded(); }) && UntilHandled());
    listing().SelectRow (0);
    ASSERT_TRUE (Run (Command::moveToLine) && UntilIdle());
    EXPECT_NEAR (machine().GetMotorPosition().X, 10, 0.01);
}

TEST_F (ListingTest, TheSelectedPositionIsTheMachinesAlsoWhenARotaryAxisTurnsThePicture)
{
    // A is 90 at the end of the line and the axis of rotation is off the origin, so a point taken
    // from the turned picture would have another Y and Z than the programmed 20 and 5.
    Settings().ui3DAxisRotation[0] = 1;
    Settings().ui3DAxisOrigin[1] = 7;
    ASSERT_TRUE (Load ("G0 X0 Y0 Z0 A0\nG1 X10 Y20 Z5 A90 F600\n"));
    listing().SelectRow (1);
    const auto& position = listing().GetSelectedPosition();
    EXPECT_NEAR (position.Y, 20, 1e-4);
    EXPECT_NEAR (position.Z, 5, 1e-4);
    EXPECT_NEAR (position.A, 90, 1e-4);
}

TEST_F (ListingTest, SearchesSkipComments)
{
    // T2 also stands in two comments, in rows 0 and 2, where a search for tool changes must not
    // stop. The real ones are in rows 3 and 8, and the third search wraps from 8 back to 3.
    ASSERT_TRUE (Load ("(T2)\n; first\nG0 X1 ; T2\nM6 T2\nM3 S100\nG1 X5 F600\n(second)\nM5\nM6 T3\nG1 x7\nM30\n"));
    const auto found = [] (CommandID id)
    {
        EXPECT_TRUE (commands().ExecutePressed (id));
        return listing().GetSelectedRow();
    };
    constexpr CommandID findNext = 314, findComment = 315, findToolchange = 316, findSpindle = 317;
    EXPECT_EQ (found (findToolchange), 3);
    EXPECT_EQ (found (findToolchange), 8);
    EXPECT_EQ (found (findToolchange), 3);
    EXPECT_EQ (found (findSpindle), 4);
    EXPECT_EQ (found (findSpindle), 7);
    listing().SelectRow (1);
    EXPECT_EQ (found (findComment), 6) << "the next block, not the one where it began";
    // The program has a small x here, so the search ignores case.
    listing().SetFindText ("X7");
    EXPECT_EQ (found (findNext), 9);
    // The word occurs only in a comment. The search finds nothing and the selection stays where it
    // was.
    listing().SetFindText ("second");
    EXPECT_EQ (found (findNext), 9);
    // Starting before the first row and asking for tool 3 passes over the M6 T2 in row 3.
    EXPECT_EQ (listing().FindToolChangeAfter (-1, false, 3), 8);

    // Its key opens the search, so that what is typed next drives no axis.
    Globals().mainWindow->getPeer()->handleKeyPress (juce::KeyPress ('F', juce::ModifierKeys::ctrlModifier, 6));
    const auto* search = juce::Component::getCurrentlyModalComponent();
    ASSERT_NE (search, nullptr);
    // The search box still holds "second" from above. If typing were added to it, nothing would
    // match and row 5 with its X5 would not be reached. The MDI line is checked too, since none of
    // these keys may end up there.
    const juce::KeyPress keys[] = {juce::KeyPress ('x', {}, 'x'), juce::KeyPress ('5', {}, '5'),
                                   juce::KeyPress (juce::KeyPress::returnKey)};
    for (const auto& key : keys)
        search->getPeer()->handleKeyPress (key);
    EXPECT_TRUE (Until ([] { return listing().GetSelectedRow() == 5; })) << "the text of before was selected, and is replaced";
    EXPECT_EQ (listing().GetMDI().getText(), "");

    // Row 5 lies between the tool changes in rows 3 and 8, so its tool block runs from 3 to 7, the
    // row before the next change. The spindle block runs from the M3 in row 4 to the M5 in row 7
    // and includes both.
    listing().SelectRow (5);
    EXPECT_TRUE (Run (330)); // tool block
    EXPECT_EQ (listing().GetFirstBookmark(), 3);
    EXPECT_EQ (listing().GetLastBookmark(), 7);
    EXPECT_TRUE (Run (331)); // spindle block
    EXPECT_EQ (listing().GetFirstBookmark(), 4);
    EXPECT_EQ (listing().GetLastBookmark(), 7);
}

TEST_F (ListingTest, BookmarksStayWithTheirProgram)
{
    const juce::String program = "G0 X0\nG1 X1 F600\nG1 X2\nG1 X3\nG1 X4\nG1 X5\n";
    ASSERT_TRUE (Load (program));
    listing().SelectRow (2);
    Run (327);
    listing().SelectRow (4);
    Run (327);
    // From row 4 this goes back to the bookmark in row 2, and 324 goes forward again. A second 324
    // stays on row 4, because there is no wrap at the last bookmark.
    Run (325);
    EXPECT_EQ (listing().GetSelectedRow(), 2);
    Run (324);
    EXPECT_EQ (listing().GetSelectedRow(), 4);
    Run (324);
    EXPECT_EQ (listing().GetSelectedRow(), 4);
    // Selects the bookmarked rows 2 and 4 but not row 3 between them.
    Run (326);
    EXPECT_EQ (listing().GetSelectedRowCount(), 2);
    EXPECT_EQ (listing().GetSelectedRowAt (1), 4);

    // Drawn again, as after homing: the operator may be about to go on from there.
    listing().SelectRow (3);
    Run (304);
    ASSERT_TRUE (Until ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady(); }) && UntilHandled());
    EXPECT_EQ (listing().GetSelectedRow(), 3);

    // The same text loaded again keeps its bookmarks. One more line makes it another program, and
    // they are dropped.
    ASSERT_TRUE (Load (program));
    EXPECT_EQ (listing().GetLastBookmark(), 4);
    ASSERT_TRUE (Load (program + "G1 X6\n"));
    EXPECT_FALSE (listing().HasBookmarks());
}

TEST_F (ListingTest, RunsPartsOfAProgramAndFollowsThem)
{
    ASSERT_TRUE (Load ("G0 X0 Y0\nG1 X1 F1200\nG1 Y1\nG1 X2\nG1 Y2\nG1 X30\n"));
    constexpr CommandID fromLine = 358, betweenBookmarks = 359, toBookmark = 360, fromBookmark = 361, stop = 351;
    for (const CommandID id : {betweenBookmarks, toBookmark, fromBookmark})
        EXPECT_FALSE (Run (id)) << id << " without a bookmark would run all";
    EXPECT_TRUE (engine().IsRunIdle());

    // The run includes the bookmarked row 3, which goes to X2, and ends before row 4 would take Y
    // from 1 to 2.
    listing().AddBookmarks (3, 4);
    ASSERT_TRUE (Run (toBookmark));
    ASSERT_TRUE (UntilIdle() && Until ([] { return engine().IsReadyForCommand(); }) && UntilHandled());
    EXPECT_NEAR (WorkPosition().X, 2, 0.01);
    EXPECT_NEAR (WorkPosition().Y, 1, 0.01);

    listing().SelectRow (4);
    ASSERT_TRUE (Run (fromLine));
    // Waits until the selection has followed the run into the last line. At F1200 its 28 mm take
    // about 1.4 s, which leaves time to stop within it. Y at 2 then shows that row 4 was run.
    ASSERT_TRUE (Until ([] { return listing().GetSelectedRow() == 5; }));
    ASSERT_TRUE (Run (stop));
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (WorkPosition().Y, 2, 0.1) << "blended with the line before";
}
