/*
 * Checks the pages that show the machine's state: the text made from single values and modal
 * states, and the tabs built from numbered files in the profile folder. The page tests write such
 * files, call LoadPanels and then look through the components for the rows that came of them.
 * LoadPanels builds the pages anew, so references to rows or pages from before it must not be used
 * afterwards. Values and lamps are refreshed with a delay, which is why some tests wait before
 * reading them.
 */
#include "ui/panels/StatePages.h"

#include "app/commands/tests/RunningApplication.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/panels/IORows.h"
#include "ui/panels/ValueRows.h"

namespace
{
// All components of a kind below another one, in the order in which they were added.
template <typename Kind>
std::vector<Kind*> all (juce::Component& parent)
{
    // Each match comes before the matches inside it, and the search goes on below a match. The
    // parent itself is never part of the result.
    std::vector<Kind*> found;
    for (auto* child : parent.getChildren())
    {
        if (auto* match = dynamic_cast<Kind*> (child))
            found.push_back (match);
        for (auto* match : all<Kind> (*child))
            found.push_back (match);
    }
    return found;
}
}

TEST (ValueRowsTest, NumbersReadByTheirKind)
{
    const juce::ScopedJuceInitialiser_GUI gui;
    // A kind of 0 or more is the number of decimals. Halves go to the even neighbour, so 2.5 gives
    // 2 but 3.5 gives 4, and -0.2 loses its minus sign. Hex values use 32 bits, so -1 and
    // 4294967295 read alike. 3725 s are 1 h, 2 min and 5 s, and 4294901760 is 0xFFFF0000, an
    // opaque red. A value that is not a number shows dashes.
    const struct
    {
        double value;
        int kind;
        const char* text;
    } cases[] = {{2.5, 0, "2"},
                 {3.5, 0, "4"},
                 {-0.2, 0, "0"},
                 {1.25, 3, "1.250"},
                 {0.5, ValueBool, "True"},
                 {-1, ValueBool, "False"},
                 {255, ValueHex, "0x000000FF"},
                 {-1, ValueHex, "0xFFFFFFFF"},
                 {4294967295.0, ValueHex, "0xFFFFFFFF"},
                 {3725, ValueDuration, "1:02:05"},
                 {4294901760.0, ValueColour, "Red"},
                 {std::nan (""), ValueHex, "---"}};
    for (const auto& c : cases)
        EXPECT_EQ (valueToText (c.value, c.kind), c.text) << c.value << " as " << c.kind;
}

TEST (ValueRowsTest, ModesReadAsCodes)
{
    Interpreter::ModalStateCls state;
    // Motion modes are stored as ten times their code, so 382 reads as G38.2. Coordinate system 7
    // has no code of its own and becomes G59 P7.
    state.motionMode = 382;
    state.coordSys = 7;
    state.plane = Interpreter::PlaneZX;
    state.mistOn = state.floodOn = true;
    // Stored in mm and shown in the active unit: 254 / 25.4 gives F10.0 in inches.
    state.feedPerMinute = 254;
    state.units = Interpreter::UnitsInches;
    state.spindleSpeed = 120000;
    state.currentTool = 3;
    EXPECT_EQ (Comp_ValueGCodes::BuildText (state), "G38.2 G08 G15 G18 G20 G40 G59 P7 G64 G90 G91.1 G90.2 G94 G97 G98 ");
    // Each of these four changes adds a code to the text, between G40 and G59 P7: G10 L3, G51, G52
    // and G68.
    state.transform.Translate (1, 0, 0);
    state.scaleXYZ.X = 2;
    state.axisOffset.Y = 7;
    state.rotationAngleUVW = 45;
    EXPECT_TRUE (Comp_ValueGCodes::BuildText (state).contains (" G40 G10 L3 G51 G52 G68 G59 P7 "));
    EXPECT_EQ (Comp_ValueMCodes::BuildText (state), "M05 M07 M08 M10 M11 M50 M51 M53 M55 M56 M57 ");
    EXPECT_EQ (Comp_ValueOtherCodes::BuildText (state), "F10.0 S120000 T3");
}

class StatePagesTest : public RunningApplication
{
protected:
    static Comp_StateTab& tabs() { return Globals().mainWindow->GetMainForm().GetLayout().GetLeft().states; }

    void Write (const char* name, const char* text) { Globals().GetProfileFolder().getChildFile (name).replaceWithText (text); }

    // The only page, from a file of this text
    juce::Component& Page (const char* text)
    {
        // Both built-in pages are switched off, so the page from the file is tab 0. The reference
        // returned is good only until the pages are loaded again.
        Write ("State1.txt", text);
        Settings().uiStateGCode = Settings().uiStateIO = 0;
        tabs().LoadPanels();
        return *tabs().getTabContentComponent (0);
    }
};

TEST_F (StatePagesTest, NumberedFilesBecomeTabs)
{
    Settings().uiStateGCode = 0;
    // Number 2 gets a single tab, from State2.txt and not from State2_Extra.txt, and State33 gets
    // none. A tab is called by the name in its file, else by the part after the underscore, else
    // by the file's name.
    for (const char* name : {"State1.txt", "State2_Extra.txt", "State5_Spindle.txt", "State30.txt", "State31.txt", "State33.txt"})
        Write (name, "");
    Write ("State2.txt", "name: \"Two words\"");
    tabs().LoadPanels();
    EXPECT_EQ (tabs().getTabNames().joinIntoString (","), "IO,State1,Two words,Spindle,State30,State31");

    // Next, Prev, First and Last, none beyond the ends
    for (const auto& [command, tab] : {std::pair{966, 5}, {963, 5}, {964, 4}, {965, 0}, {964, 0}, {963, 1}})
    {
        EXPECT_TRUE (Run (command));
        EXPECT_EQ (tabs().GetCurrentTab(), tab) << command;
    }

    // The same number of pages keeps the selected one, another number doesn't.
    tabs().SelectTab (4);
    tabs().LoadPanels();
    EXPECT_EQ (tabs().GetCurrentTab(), 4);
    // Without the IO page five tabs remain instead of six, so the selection falls back to the
    // first, and the stored setting follows.
    Settings().uiStateIO = 0;
    tabs().LoadPanels();
    EXPECT_EQ (tabs().GetCurrentTab(), 0);
    EXPECT_EQ (Settings().displayStateTab, 0);
}

TEST_F (StatePagesTest, AFileDefinesRows)
{
    // Three values come of this text, the label first and the expression second. Lines that are
    // incomplete or unknown must not stop those after them from being read.
    auto& page = Page ("; comment\n"
                       "Param: _machine_x\n"
                       "param\n"
                       "io nothing\n"
                       "label: \"Two words\" size=500 colorname=#ffcc00\n"
                       "expr: \"1 + 2\" typ=1 name=\"The sum\" color=FF0000 color=0x00FF0000\n"
                       "named _no_such\n"
                       "--- any text\n"
                       "io: custom name=Mine led=\"es,,O1,O,_spindle_on,LM\" size=30\n");
    const auto values = all<Comp_BaseValue> (page);
    ASSERT_EQ (values.size(), 3u);
    EXPECT_EQ (values[0]->GetCaptionColour(), juce::Colour (0xffffcc00));
    // The size of 500 asked for is held down.
    EXPECT_EQ (values[0]->GetPreferredHeight(), 102);
    // The colour is opaque although neither spelling in the file gives an alpha of FF.
    EXPECT_EQ (values[1]->GetValueColour(), juce::Colour (0xffff0000));

    const auto lamps = all<Comp_ValueIOCustom> (page);
    ASSERT_EQ (lamps.size(), 1u);
    // Five lamps of 26 each, half a lamp's width for the empty entry between the two commas, and 4
    // for the border.
    EXPECT_EQ (lamps[0]->GetTotalWidth(), 5 * 26 + 13 + 4);
    EXPECT_GE (lamps[0]->getY(), values[2]->getBottom() + 15);

    // Switches on output 1 and the spindle. Read from the right, the lamps LM, _spindle_on, O, O1
    // and es should then show 0, 1, 0, 1, 0.
    ASSERT_TRUE (Load ("M62 P1 Q1\nM3 S1000\n"));
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (UntilIdle());
    Wait (0.3);
    EXPECT_EQ (values[1]->GetValue(), 3);
    EXPECT_TRUE (std::isnan (values[2]->GetValue()));
    juce::String on; // from the right
    for (auto* led : all<Comp_LED> (*lamps[0]))
        if (led->isVisible() && led->getWidth() > 0)
            on << led->GetLevel();
    EXPECT_EQ (on, "01010");
}

TEST_F (StatePagesTest, ThePageMayGoWhileItsExpressionWaits)
{
    bool gone = false;
    // Fires after 200 ms, while the sleep of 0.5 s on the first page is still going on, and
    // replaces that page. The flag is local, so the test has to wait for the timer before it ends.
    juce::Timer::callAfterDelay (200,
                                 [&]
                                 {
                                     Page ("expr: 2");
                                     gone = true;
                                 });
    Page ("expr: sleep(0.5)\nexpr: 2\n");
    ASSERT_TRUE (Until ([&] { return gone; }, 5));
    // Lets the sleep run out, so that its late result meets a page that is gone. The one row left
    // is that of the second page.
    Wait (0.5);
    EXPECT_EQ (all<Comp_BaseValue> (*tabs().getTabContentComponent (0)).size(), 1u);
}

TEST_F (StatePagesTest, TheIOPageShowsTheControllersOwnGroups)
{
    Settings().uiStateGCode = 0;
    tabs().LoadPanels();
    auto rows = all<Comp_ValueIOGroup> (*tabs().getTabContentComponent (0));
    ASSERT_EQ (int (rows.size()), machine().CtrlGetIOGroupCount());

    // The last one unfolds.
    auto* row = rows.back();
    // Both heights are taken while the row is folded, because the page must grow by just as much
    // as the row does.
    const int folded = row->getHeight(), page = row->getParentHeight();
    const auto position = row->getLocalBounds().getCentre().toFloat();
    const auto& mouse = juce::Desktop::getInstance().getMainMouseSource();
    const juce::MouseEvent event (mouse, position, {}, 0, 0, 0, 0, 0, row, row, {}, position, {}, 2, false);
    row->mouseDoubleClick (event);
    EXPECT_EQ (row->getHeight(), folded + 3 * row->GetRowSize());
    EXPECT_EQ (row->getParentHeight(), page + 3 * row->GetRowSize());

    // Without a controller there are no groups to ask for, and the page falls back to a fixed set
    // of 11 rows.
    machine().CloseController (true);
    Globals().ControllerChanged();
    EXPECT_TRUE (all<Comp_ValueIOGroup> (*tabs().getTabContentComponent (0)).empty());
    EXPECT_EQ (all<Comp_ValueIO> (*tabs().getTabContentComponent (0)).size(), 11u);

    EXPECT_TRUE (Run (973)); // reconnects
    EXPECT_TRUE (Until (
        []
        { return int (all<Comp_ValueIOGroup> (*tabs().getTabContentComponent (0)).size()) == machine().CtrlGetIOGroupCount(); },
        5));
    // Without this the comparison above would also hold for 0 groups on both sides.
    EXPECT_GT (machine().CtrlGetIOGroupCount(), 0);
}
