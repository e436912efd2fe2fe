/*
 * Works the main window's left column as an operator would: typing positions and jog speeds,
 * dragging and stepping an override, and holding jog buttons. The typing tests set the units and
 * expression settings, open a row's call-out, send key presses through Enter and compare the
 * resulting position or setting in millimetres. Each case starts from a known value, so a refused
 * entry shows as that value unchanged. The jog test moves the real pointer, because it is about
 * presses, leaving and coming back.
 */
#include "app/commands/tests/RunningApplication.h"
#include "motion/engine/JogDevice.h"
#include "ui/mainwindow/MainWindow.h"

namespace
{
class LeftColumnTest : public RunningApplication
{
protected:
    static Layout_MainLeft& Left() { return Globals().mainWindow->GetMainForm().GetLayout().GetLeft(); }
    static Comp_PositionPanel& Row (int axis) { return *Left().positions.GetCurrentPanels()->GetPanel (axis); }

    // Types over the number in the call-out that has just opened, or into the emptied field, and confirms it.
    static void Enter (const juce::String& text, bool emptied = true)
    {
        const auto editor = [] { return dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent()); };
        ASSERT_TRUE (
            Until ([&] { return editor() != nullptr && editor()->findParentComponentOfClass<Comp_Panel_Editor>() != nullptr; }));
        const auto press = [&] (int key, juce::juce_wchar character)
        {
            // Keys go through the window's peer, so focus and the field's own filters act on them
            // as on real typing.
            editor()->getPeer()->handleKeyPress (key, character);
            Wait (0.005);
        };
        // The field opens with its number selected. Delete empties it first; without that the
        // first character typed has to replace the selection.
        ASSERT_TRUE (Until ([&] { return ! editor()->getHighlightedRegion().isEmpty(); }));
        if (emptied)
            press (juce::KeyPress::deleteKey, 0);
        for (const auto character : text)
            press (int (character), character);
        ASSERT_TRUE (UntilPressesCount());
        press (juce::KeyPress::returnKey, '\r');
        ASSERT_TRUE (Until ([] { return juce::Component::getCurrentlyModalComponent() == nullptr; }));
    }

    template <typename Type>
    static Type* Child (juce::Component& parent, int number)
    {
        // Counts just the children of the wanted type, from 0: the number goes down only after the
        // cast has succeeded.
        for (auto* child : parent.getChildren())
            if (auto* wanted = dynamic_cast<Type*> (child); wanted != nullptr && number-- == 0)
                return wanted;
        return nullptr;
    }
};
}

TEST_F (LeftColumnTest, APositionIsTyped)
{
    struct Case
    {
        bool expressions, inches;
        const char* text;
        double millimetres; // from 10
    };
    // A leading "=" adds to the 10 at hand: "=-1.5" gives 8.5, and "=1" in inches gives 10 + 25.4
    // = 35.4. A comma works as decimal point, so "1,5*2" is 3. The long number ends in .1234,
    // where rounding would give .1235. Empty or malformed text leaves 10.
    for (const auto& c : {Case{true, false, "=-1.5", 8.5}, Case{true, false, "=5", 15}, Case{true, false, "1,5*2", 3},
                          Case{true, false, "=*2", 10}, Case{true, false, "", 10}, Case{true, false, "-", 10},
                          Case{true, true, "=1", 35.4}, Case{false, true, "1", 25.4}, Case{false, false, "1.13", 1.13},
                          Case{false, false, "-123456.123456", -123456.1234}, Case{false, false, "1-2.3.4", 10}})
    {
        Settings().enableExprEval = c.expressions;
        Settings().units = c.inches;
        ASSERT_TRUE (Run (Command::workToValue, CommandArgsStruct::WithIndex (0, 10)));
        ASSERT_TRUE (UntilIdle());
        // The row shows display units and follows the axis with a delay; a relative entry must not
        // start from the previous case's number.
        ASSERT_TRUE (Until ([&] { return std::abs (displayUnitsToMm (Row (0).GetValue()) - 10) < 1e-9; }));
        Row (0).EditValue (693);
        Enter (c.text);
        ASSERT_TRUE (UntilIdle());
        EXPECT_NEAR (WorkPosition().X, c.millimetres, 1e-9) << c.text;
    }
}

TEST_F (LeftColumnTest, WhatIsTypedOverAPositionCountsAsAWhole)
{
    struct Case
    {
        bool expressions;
        const char* text;
        double expected; // from 10
    };
    // An entry is taken whole or not at all: "a5" must not count as 5, nor "10;5" or "1 2" by
    // their first part. "2e1" and "720/2" are read only while expressions are enabled, but ",5" is
    // 0.5 without them too.
    for (const auto& c : {Case{true, "a5", 10}, Case{true, " -1", -1}, Case{true, ".", 10}, Case{true, ".5", 0.5},
                          Case{true, "2e1", 20}, Case{true, "2e", 10}, Case{true, "720/2", 360}, Case{true, "10;5", 10},
                          Case{true, "1 2", 10}, Case{true, "sqrt(4)", 10}, Case{false, "a5", 10}, Case{false, "2e1", 10},
                          Case{false, "720/2", 10}, Case{false, ",5", 0.5}})
    {
        Settings().enableExprEval = c.expressions;
        ASSERT_TRUE (Run (Command::workToValue, CommandArgsStruct::WithIndex (0, 10)));
        ASSERT_TRUE (UntilIdle());
        ASSERT_TRUE (Until ([] { return std::abs (Row (0).GetValue() - 10) < 1e-9; }));
        Row (0).EditValue (693);
        Enter (c.text, false);
        ASSERT_TRUE (UntilIdle());
        EXPECT_NEAR (WorkPosition().X, c.expected, 1e-9) << c.text;
    }
}

TEST_F (LeftColumnTest, TheIconTellsOfLimitsAndRowsHaveTheirOrder)
{
    auto& s = Settings();
    struct Case
    {
        double softNegative, softPositive, motorNegative, motorPositive; // the axis stands at 0
        uint32_t colour;
    };
    // A pair of equal limits counts as none: with motor limits 1 and 1 the axis at 0 keeps the
    // plain colour, though 0 lies below both. With soft limits 0 and 0 the motor's 0 to 9 decide,
    // and the axis stands at the lower end.
    for (const auto& c : {Case{0, 9, 0, 0, s.uiPositionColorBtnLimNeg}, Case{-9, 0, 0, 0, s.uiPositionColorBtnLimPos},
                          Case{-9, 9, 1, 1, s.uiPositionColorBtn}, Case{0, 0, 0, 9, s.uiPositionColorBtnLimNeg},
                          Case{0, 0, 0, 0, s.uiPositionColorBtn}})
    {
        s.motionLimitNeg[0] = c.softNegative;
        s.motionLimitPos[0] = c.softPositive;
        s.motorLimitNeg[0] = c.motorNegative;
        s.motorLimitPos[0] = c.motorPositive;
        Row (0).UpdateState();
        EXPECT_EQ (Row (0).GetCaptionColour(), juce::Colour (c.colour));
    }

    s.uiPositionNoOfRows = 3;
    s.uiPositionAxisOrder[1] = -1;
    Left().UpdateSettings();
    EXPECT_FALSE (Row (1).isVisible());
    // The hidden row keeps its place: row 2 stays two row heights and two gaps below row 0.
    EXPECT_EQ (Row (2).getY() - Row (0).getY(), 2 * (Row (0).getHeight() + s.uiGap2));
}

TEST_F (LeftColumnTest, AnOverrideChangesOnceForADragAndInRoundSteps)
{
    Comp_BasePanelSlider row;
    row.SetRange (0.01, 2.5, 0.1);
    row.setSize (400, 33);
    std::vector<double> changes;
    row.onChange = [&] (double factor) { changes.push_back (factor); };

    auto& slider = *Child<juce::Slider> (row, 0);
    const auto event = [&] (float x)
    {
        const auto now = juce::Time::getCurrentTime();
        return juce::MouseEvent (juce::Desktop::getInstance().getMainMouseSource(), {x, 5},
                                 juce::ModifierKeys::leftButtonModifier, 0, 0, 0, 0, 0, &slider, &slider, now, {20, 5}, now, 1,
                                 true);
    };
    slider.mouseDown (event (20));
    for (const float x : {30.0f, 50.0f, 80.0f})
        slider.mouseDrag (event (x));
    // While the drag lasts only the label follows; the one change is sent when the button is let
    // go.
    EXPECT_TRUE (changes.empty());
    EXPECT_NE (Child<juce::Label> (row, 0)->getText(), "100.0%");
    slider.mouseUp (event (80));
    EXPECT_EQ (changes.size(), 1u);

    row.SetValue (1);
    changes.clear();
    const auto click = [&] (int button)
    {
        const auto before = changes.size();
        // triggerClick only posts the click, so each one is waited for before the next.
        Child<juce::Button> (row, button)->triggerClick();
        Until ([&] { return changes.size() > before; });
    };
    // From 1 nine clicks lead to 0.1 and the tenth stops at the minimum, 0.01. The click up then
    // gives 0.1 and not 0.11, as steps land on multiples of 0.1.
    for (int i = 0; i < 10; ++i)
        click (0);
    click (1);
    ASSERT_EQ (changes.size(), 11u);
    EXPECT_NEAR (changes[0], 0.9, 1e-9);
    EXPECT_NEAR (changes[9], 0.01, 1e-9);
    EXPECT_NEAR (changes[10], 0.1, 1e-9);
}

TEST_F (LeftColumnTest, AJogSpeedIsTyped)
{
    struct Case
    {
        bool inches;
        const char* text;
        double speed; // mm/s
    };
    // Typed per minute, kept in mm/s: 600 / 60 = 10, and 10 inches are 254 / 60 = 4.2333 with four
    // decimals. 0.5 would be 0.0083 and ends at 0.01. Zero, negative numbers and sums leave 12.
    for (const auto& c : {Case{false, "600", 10}, Case{false, "0.5", 0.01}, Case{false, "", 12}, Case{false, "-", 12},
                          Case{true, "10", 4.2333}, Case{false, "-3", 12}, Case{false, "0", 12}, Case{false, "720/2", 12}})
    {
        Settings().units = c.inches;
        Settings().jogSpeed = 12;
        Left().jog.EditJogSpeed();
        Enter (c.text);
        EXPECT_NEAR (Settings().jogSpeed, c.speed, 1e-9) << c.text;
    }
}

TEST_F (LeftColumnTest, AJogButtonNeedsAPressAndEndsWithoutARelease)
{
    auto& s = Settings();
    auto& jog = *Globals().jogDevice;
    s.uiJogCrossXY = s.uiJogCrossUV = 1;
    s.uiPositionNoOfRows = 3;
    auto buttons = std::make_unique<Comp_JogButtons>();
    buttons->Build();
    EXPECT_EQ (buttons->GetPreferredWidth(), 175);

    buttons->setBounds (100, 100, 175, 110);
    buttons->addToDesktop (0);
    buttons->setVisible (true);
    buttons->toFront (false);
    Wait (0.3); // for the display
    const auto mouse = [] (const juce::String& what) { return std::system (("xdotool " + what).toRawUTF8()) == 0; };
    const auto moveTo = [&] (const char* name)
    {
        juce::Point<int> place;
        for (auto* column : buttons->getChildren())
            for (auto* part : column->getChildren())
                if (dynamic_cast<juce::Button*> (part) != nullptr && part->getName() == name)
                    place = part->getScreenBounds().getCentre();
        return mouse ("mousemove " + juce::String (place.x) + " " + juce::String (place.y));
    };
    const auto isJogging = [&] { return jog.IsJogging(); };
    // The jog has to end and the axis has to come to a stop before the next press.
    const auto rests = [&] { return Until ([&] { return ! jog.IsJogging(); }, 5) && UntilIdle(); };
    ASSERT_TRUE (moveTo ("X+Y+") && mouse ("mousedown 1") && Until (isJogging, 5));
    ASSERT_TRUE (mouse ("mouseup 1") && rests());

    ASSERT_TRUE (moveTo ("Z+") && mouse ("mousedown 1") && Until (isJogging, 5));
    // The pointer leaves the button while still held down, and that alone must end the jog.
    ASSERT_TRUE (mouse ("mousemove 1500 900") && rests());
    ASSERT_TRUE (moveTo ("Z+"));
    EXPECT_FALSE (Until (isJogging, 0.5)) << "a held pointer has come back";
    ASSERT_TRUE (mouse ("mouseup 1 mousedown 1") && Until (isJogging, 5));
    // Destroying the buttons during a jog must stop the axis as well, since no release can reach
    // them any more.
    buttons = nullptr;
    EXPECT_TRUE (rests());
    // Lets go of the real mouse button, which would otherwise stay down after the test.
    ASSERT_TRUE (mouse ("mouseup 1"));
}
