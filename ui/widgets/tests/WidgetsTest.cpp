/*
 * Drives the widgets and dialogs of a running application with key presses, typed text and window
 * moves, and compares the outcome with fixed expectations. The fixture shows a panel in a dialog
 * window, sends keys to whatever has the focus and keeps the number the dialog closes with. Fields
 * pass their changes to a recording listener, so a test sees how often and in what order they
 * report. Other tests use a widget without a dialog and check its layout, arithmetic or parsing.
 * Effects that arrive through the message loop are given a short wait before they are checked.
 */
#include "app/commands/tests/RunningApplication.h"
#include "geometry/PolyList.h"
#include "testsupport/Paths.h"
#include "ui/widgets/Colours.h"
#include "ui/widgets/MessageBox.h"
#include "ui/widgets/tests/Gallery.h"

namespace
{
// The old file has to go first: juce::FileOutputStream continues at the end of an existing file,
// so a second run would put its picture behind the first one and viewers would still show the old
// picture.
void saveImage (const juce::Image& image, const juce::String& name)
{
    const auto file = juce::File (inBuild ("gallery")).getChildFile (name + ".png");
    file.getParentDirectory().createDirectory();
    file.deleteFile();
    juce::FileOutputStream stream (file);
    juce::PNGImageFormat().writeImageToStream (image, stream);
}

// Keeps the notifications in the order of their arrival, in one list for each kind of value.
// Comparing a whole list also catches a field that reports too often, which a look at the last
// value would miss.
struct Reports : public MyBaseComp::Listener
{
    void DoubleValueChanged (MyBaseComp*, double value) override { numbers.push_back (value); }
    void IntValueChanged (MyBaseComp*, int value) override { ints.push_back (value); }
    void TextValueChanged (MyBaseComp*, const juce::String& text) override { texts.add (text); }
    void MultiValueChanged (MyBaseComp*, int item, bool state) override { items.emplace_back (item, state); }

    std::vector<double> numbers;
    std::vector<int> ints;
    juce::StringArray texts;
    std::vector<std::pair<int, bool>> items;
};

// A dialog with one field of each kind that takes keys.
class FieldsDialog : public Comp_WithButtons
{
public:
    explicit FieldsDialog (bool applyMode = false) : Comp_WithButtons (false, applyMode)
    {
        title = "Fields";
        number.SetRange (0, 100, 0.01, 1, 10, 5);
        text.SetCaption ("Text:");
        combo.addItem ("One", 1);
        combo.addItem ("Two", 2);
        combo.SetSelectedId (1);
        group.AddItem ("A", true, true, 100);
        group.AddItem ("B", false, true, 100);
        int y = 10;
        // The same object comes in twice, as the component to place and as the base that takes the
        // listener. The step of 30 puts the fields below each other in the order of the calls, and
        // the Tab key visits them in that order, which the keyboard test relies on.
        const auto add = [&] (juce::Component& field, MyBaseComp& base)
        {
            base.SetListener (&reports);
            addAndMakeVisible (field);
            field.setBounds (100, y, 200, 22);
            y += 30;
        };
        add (number, number);
        add (text, text);
        add (combo, combo);
        add (group, group);
        add (address, address);
        setSize (400, 300);
    }

    ~FieldsDialog() override { group.Clear(); }

    void OnOK() override { ++okCount; }
    void OnCancel() override { ++cancelCount; }
    void ResizedContent (juce::Rectangle<int>) override {}

    // Stands before the fields so that it is destroyed after them, as they were given its address.
    Reports reports;
    MySlider number;
    MyTextEditor text;
    MyComboBox combo;
    MyRadioButton group;
    MyIPComponent address;
    int okCount = 0, cancelCount = 0;
};

class Widgets : public RunningApplication
{
protected:
    // Shows a panel that stays the property of the test, which is why ownsPanel is off: the panels
    // are local variables and would otherwise be deleted twice. The panel must live until the
    // dialog is closed or the test is over.
    MyDocumentWindow* Open (Comp_Base& panel)
    {
        DialogOptions options;
        options.ownsPanel = false;
        // Stands for "not closed yet". Being set again at each opening, it also keeps the result
        // of an earlier dialog from passing for that of the new one.
        result = -1;
        auto* window = openDialog (
            &panel, [this] (int value) { result = value; }, options);
        Wait (0.05);
        return window;
    }

    // Goes through the window of the focused component, so a key takes the way of a real one,
    // shortcuts and focus changes included. Without a focused component the key is dropped
    // silently, and the test notices only by a missing effect.
    static void Press (int key, juce::ModifierKeys modifiers = {}, juce::juce_wchar character = 0)
    {
        if (auto* focused = juce::Component::getCurrentlyFocusedComponent())
            focused->getPeer()->handleKeyPress (juce::KeyPress (key, modifiers, character));
        Wait (0.02);
    }

    // Sends one key press for each character, so a field that reports while typing does so once
    // per character.
    static void Type (const juce::String& text)
    {
        for (const auto character : text)
            Press (int (character), {}, character);
    }

    int result = -1;
};
}

// For the eye: gallery/*.png in the build folder.
TEST_F (Widgets, GalleryShowsThem)
{
    Gallery gallery;
    Open (gallery);
    machine().SetPauseEnabled (false); // its button warns
    Wait (0.1);
    for (const float scale : {1.0f, 1.5f})
    {
        // Only one component can have the keyboard focus, so a single snapshot can't show several
        // focused widgets. Each of the three is focused in turn, drawn alone and laid over its
        // place in the picture of the whole gallery.
        auto image = gallery.createComponentSnapshot (gallery.getLocalBounds(), true, scale);
        juce::Graphics g (image);
        for (const char* name : {"Focused", "Text", "Choice"})
        {
            auto* widget = gallery.Find (name);
            widget->grabKeyboardFocus();
            EXPECT_TRUE (widget->hasKeyboardFocus (true)) << name;
            // Positions are in unscaled units but the picture has scaled pixels: at scale 1.5 a
            // widget at x = 10 belongs at pixel 15.
            const auto place = widget->getPosition().toFloat() * scale;
            g.drawImageAt (widget->createComponentSnapshot (widget->getLocalBounds(), true, scale), juce::roundToInt (place.x),
                           juce::roundToInt (place.y));
        }
        saveImage (image, "widgets-" + juce::String (int (scale * 100)));
    }
}

TEST_F (Widgets, TextIsEngravedInEveryFont)
{
    // Measures the outline instead of asking for the name of the font, so it shows which letters
    // were really drawn.
    const auto widthOf = [] (const char* font)
    {
        juce::Path letters;
        juce::Rectangle<float> box;
        EXPECT_TRUE (Kestrovan::PolyList::Text2Path (letters, box, "Hamburg", font, 20, false, false));
        return letters.getBounds().getWidth();
    };
    const float own = widthOf ("");
    EXPECT_NEAR (widthOf ("DejaVu Sans"), own, 0.01) << "the same font, and not its bold letters";
    // The tolerance is one percent of the reference width: if that were 100, anything from 79 to
    // 81 would pass.
    EXPECT_NEAR (widthOf ("Not installed"), 0.8f * own, 0.01f * own) << "smaller, as its size is the whole height";
}

TEST_F (Widgets, EveryFieldWorksWithTheKeyboardAlone)
{
    FieldsDialog dialog;
    const auto& reports = dialog.reports;
    Open (dialog);

    Press (juce::KeyPress::tabKey);
    // The comma is taken as a decimal separator, and the list compared below holds a single 12.5:
    // nothing is reported for the unfinished numbers on the way.
    Type ("12,5");
    Press (juce::KeyPress::tabKey); // leaving keeps what was typed
    EXPECT_EQ (reports.numbers, std::vector<double> ({12.5}));
    Type ("ab");
    EXPECT_EQ (reports.texts, juce::StringArray ({"a", "ab"}));
    Press (juce::KeyPress::tabKey);
    Press (juce::KeyPress::downKey);
    EXPECT_EQ (reports.ints, std::vector<int> ({2}));
    Press (juce::KeyPress::tabKey);
    // The two items of the group are separate stops for the Tab key. The first Tab reaches A, the
    // second B, and the space bar then selects B, which switches A off.
    Press (juce::KeyPress::tabKey);
    Press (juce::KeyPress::spaceKey);
    EXPECT_TRUE (dialog.group.GetState (1));
    EXPECT_FALSE (dialog.group.GetState (0));
    for (const char* byte : {"192", "168", "1", "999"})
    {
        Press (juce::KeyPress::tabKey);
        Type (byte);
    }
    // The first byte typed is the lowest of the value: 192 is c0, 168 is a8 and 1 is 01. The last
    // one, 999, is more than a byte holds and is limited to 255, which is ff.
    EXPECT_EQ (dialog.address.GetValue(), 0xff01a8c0u);

    // Makes sure that none of the keys before has set off OK, so the count of 1 below belongs to
    // the Return key alone.
    EXPECT_EQ (dialog.okCount, 0);
    Press (juce::KeyPress::returnKey);
    Wait (0.05);
    EXPECT_EQ (dialog.okCount, 1);
    EXPECT_EQ (result, DialogOK);
}

TEST_F (Widgets, DialogsCloseOrStayAndComeBackWhereTheyWere)
{
    {
        FieldsDialog dialog;
        auto* window = Open (dialog);
        window->setTopLeftPosition (123, 77);
        // The centre is compared rather than the corner, so the check is about where the dialog
        // stands and not about its exact size.
        const auto centre = window->getBounds().getCentre();
        Press (juce::KeyPress::escapeKey);
        Wait (0.05);
        EXPECT_EQ (dialog.cancelCount, 1);
        EXPECT_EQ (result, DialogCancel);

        // The same panel is shown a second time, and the pointer is taken anew from this opening
        // because the first window has been closed.
        window = Open (dialog);
        EXPECT_EQ (window->getBounds().getCentre(), centre);
        // The close button runs OnCancel just as Escape does, but the dialog ends with a number of
        // its own, so a caller can tell the two apart.
        window->closeButtonPressed();
        Wait (0.05);
        EXPECT_EQ (dialog.cancelCount, 2);
        EXPECT_EQ (result, DialogClosed);
    }

    Settings().uiDialogOptionApply = 1;
    FieldsDialog dialog (true);
    Open (dialog);
    EXPECT_EQ (dialog.okButton.getButtonText(), "Apply");
    EXPECT_EQ (dialog.cancelButton.getButtonText(), "Close");
    Press (juce::KeyPress::returnKey);
    Press (juce::KeyPress::returnKey);
    EXPECT_EQ (dialog.okCount, 2);
    // Still the value that Open stored: Return carried out OnOK twice without closing the dialog.
    // Only Escape ends it.
    EXPECT_EQ (result, -1);
    Press (juce::KeyPress::escapeKey);
    Wait (0.05);
    EXPECT_EQ (result, DialogCancel);
}

// In the corner it would cover the buttons that stop the machine.
TEST_F (Widgets, AMessageBoxLeavesTheCorner)
{
    MyAlertWindow box ("Look", {}, juce::MessageBoxIconType::InfoIcon, nullptr);
    box.setVisible (true);
    // Taken after the box is visible, as this is the place it has to return to. The move back
    // comes later through the message loop, hence the waiting condition instead of a direct
    // comparison.
    const auto place = box.getPosition();
    box.setTopLeftPosition (0, 0);
    EXPECT_TRUE (Until ([&] { return box.getPosition() == place; }));
}

TEST_F (Widgets, SlidersSnapAndReadNumbers)
{
    const double none = std::numeric_limits<double>::quiet_NaN();
    // Steps count from the minimum, not from 0: with minimum 0.1 and interval 1, the value 2 lies
    // 1.9 steps up, is rounded to 2 steps and gives 2.1. Its text is "2" since the decimals follow
    // the interval, with seven at most in the row for 1e-8. A value halfway between steps goes up,
    // one outside the range stops at its end, and a maximum below the minimum leaves just the
    // minimum.
    const struct
    {
        double minimum, maximum, interval, value, expected;
        const char* text;
    } values[] = {
        {0, 10, 0.5, 0.25, 0.5, "0.5"}, {0, 10, 0.5, 0.2, 0, "0.0"},           {0.1, 10, 1, 2, 2.1, "2"},
        {0, 10, 0.25, 99, 10, "10.00"}, {5, 10, 0.001, 0, 5, "5.000"},         {0, 1, 1e-8, 0.5, 0.5, "0.5000000"},
        {5, 2, 1, 3, 5, "5"},           {0, 1e6, 1, 123456, 123456, "123456"},
    };
    for (const auto& row : values)
    {
        MySlider slider;
        slider.SetRange (row.minimum, row.maximum, row.interval, 0, 0, none);
        slider.SetValue (row.value);
        EXPECT_NEAR (slider.GetValue(), row.expected, 1e-9) << row.minimum << " " << row.interval << " " << row.value;
        EXPECT_EQ (slider.GetTextFromValue (slider.GetValue()), row.text);
    }

    MySlider slider;
    EXPECT_EQ (slider.GetTextFromValue (none), "---");
    // Plain numbers must read alike in both modes; only "2*3" depends on the setting. The texts in
    // the inner loop must be refused even with expressions on, so a typing error never turns into
    // a different number.
    for (const bool expressions : {false, true})
    {
        slider.SetAllowExpressions (expressions);
        EXPECT_EQ (slider.GetValueFromText ("1,5"), 1.5);
        EXPECT_EQ (slider.GetValueFromText ("1.5"), 1.5);
        EXPECT_EQ (slider.GetValueFromText (",25"), 0.25);
        EXPECT_EQ (slider.GetValueFromText ("+ 7"), 7);
        EXPECT_EQ (std::isfinite (slider.GetValueFromText ("2*3")), expressions);
        for (const char* text : {"", "-", ".", "12abc", "1 000", "1,000.5", "7..5", "5 mm", "12;5", "12;"})
            EXPECT_TRUE (std::isnan (slider.GetValueFromText (text))) << text;
    }
    slider.SetUnitsText ("mm");
    // The same text was refused above, when the slider had no unit. Only its own unit may follow
    // the number.
    EXPECT_EQ (slider.GetValueFromText ("5 mm"), 5);
    EXPECT_TRUE (std::isnan (slider.GetValueFromText ("5 in")));
}

TEST_F (Widgets, ToolbarButtonsReadTheirValues)
{
    const double none = std::numeric_limits<double>::quiet_NaN();
    // Kind 0 stands for no arguments at all, 1 for one number, 2 for an integer and a number, 3
    // for an integer and two numbers, 4 for a text. Unused numbers are NaN and an unused integer
    // is -1. Halves are rounded away from zero: 2.5 gives 3 and -2.5 gives -3. In brackets the
    // integer comes first, but a lone value as in "[5]" counts as the number.
    const struct
    {
        const char* text;
        int kind, integer;
        double value, value2;
        const char* string;
    } rows[] = {
        {"int:2.5", 1, -1, 3, none, ""},     {"int:-2.5", 1, -1, -3, none, ""},
        {"dbl:2.5", 1, -1, 2.5, none, ""},   {"expr:1+1", 1, -1, 2, none, ""},
        {"str:", 4, -1, none, none, ""},     {"str:a;b", 4, -1, none, none, "a;b"},
        {"letters", 0, 0, 0, 0, ""},         {"", 0, 0, 0, 0, ""},
        {"[7;expr:1+1]", 2, 7, 2, none, ""}, {"[7;1;2]", 3, 7, 1, 2, ""},
        {"[x;1]", 0, 0, 0, 0, ""},           {"[5]", 1, -1, 5, none, ""},
        {"[1;2;3;4]", 0, 0, 0, 0, ""},
    };
    for (const auto& row : rows)
    {
        MyToolbarButton button (350, "Start", nullptr);
        button.SetValueText (row.text);
        const auto* args = button.GetCommandArgs();
        // Ends the test on a mismatch, as the lines below would read through a null pointer.
        ASSERT_EQ (args != nullptr, row.kind != 0) << row.text;
        if (args == nullptr)
            continue;
        EXPECT_EQ (args->kind, row.kind) << row.text;
        EXPECT_EQ (args->integer, row.integer) << row.text;
        EXPECT_EQ (args->text, row.string) << row.text;
        // NaN is unequal to itself, so a plain comparison would fail just where both sides are NaN
        // as expected.
        EXPECT_TRUE (args->value == row.value || (std::isnan (args->value) && std::isnan (row.value))) << row.text;
        EXPECT_TRUE (args->value2 == row.value2 || (std::isnan (args->value2) && std::isnan (row.value2))) << row.text;
    }

    MyToolbarButton button (int (MyToolbarButton::firstNonCommand), "Script", nullptr);
    // The expression gives -1: any value other than 0 has to show the button as pressed, not only
    // 1.
    button.SetUpdownExpr ("0 - 1");
    button.SetEnableExpr ("nonsense (");
    button.UpdateState();
    EXPECT_TRUE (button.getToggleState());
    // Counted after the first update, so a message about the unreadable expression is already
    // included. The second update meets the same expression and must add no line. An expression
    // that can't be read leaves the button enabled.
    const int lines = Log().GetLogLineCount();
    button.UpdateState();
    EXPECT_EQ (Log().GetLogLineCount(), lines) << "reported once";
    EXPECT_TRUE (button.isEnabled());
}

// Each of these ended the program or held it up, at every start when it was the picture of a toolbar button.
TEST_F (Widgets, DamagedPicturesAreLeftOut)
{
    const TempFolder folder;
    const std::string svg =
        "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='9' height='9'>";
    // In turn: a PNG that ends after its signature, an entity made of itself, a path command
    // without its number, an element that uses itself, an embedded picture, a very wide stroke
    // along 100000 curves with huge coordinates, 10000 uses of a group of 10000 elements, which
    // would be 100 million when expanded, and a clip path inside the group that it clips. A button
    // image has to come back for each.
    for (const auto& content :
         {std::string ("\x89PNG\r\n\x1a\n"), std::string ("<!DOCTYPE svg [<!ENTITY a '&a;'>]>") + svg + "<text>&a;</text></svg>",
          svg + "<path d='M1 1h'/></svg>", svg + "<use id='a' xlink:href='#a'/></svg>",
          svg + "<image xlink:href='data:image/png;base64,iVBORw0KGgo='/></svg>",
          svg + "<path stroke='red' stroke-width='9' d='M0 0" +
              juce::String::repeatedString ("s1e9 1e9 -1e9 1e8", 100000).toStdString() + "'/></svg>",
          svg + "<g id='a'>" + juce::String::repeatedString ("<g/>", 10000).toStdString() + "</g>" +
              juce::String::repeatedString ("<use xlink:href='#a'/>", 10000).toStdString() + "</svg>",
          svg + "<g clip-path='url(#a)'><clipPath id='a'><g><rect width='1' height='1'/></g></clipPath><rect width='2' "
                "height='2'/></g></svg>"})
        EXPECT_NE (createToolbarButtonImage (juce::File (folder.write ("a.svg", content)), nullptr, 0, true, {}, {}, 10, 50, 1, 1,
                                             0, false),
                   nullptr);
}

TEST_F (Widgets, LampsStandInGroupsFromTheRight)
{
    Comp_LEDArr row;
    row.SetLEDSize (20);
    row.SetCount (8);
    row.setSize (400, 30);
    // Distances of the left edges from the right end of the row. Lamps stand 16 apart, but 21
    // after every fourth: 68 + 21 = 89. In a row 400 wide the first is at 380 and, being 20 wide,
    // touches the end. The 5 centres it in the height: (30 - 20) / 2.
    const int fromRight[] = {20, 36, 52, 68, 89, 105, 121, 137};
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ (row.GetLED (i)->getPosition(), juce::Point<int> (400 - fromRight[i], 5));
    // Lamps past the count exist but stay hidden, while an index beyond the last lamp gives null.
    EXPECT_FALSE (row.GetLED (8)->isVisible());
    EXPECT_EQ (row.GetLED (32), nullptr);
}

TEST_F (Widgets, ColoursAreEditedPastedAndReported)
{
    MyColorSelector selector (false, false);
    selector.setSize (250, 300);
    // The parts are found by their index, so a change in the order in which the selector adds its
    // children breaks these lines and the cast to a slider below.
    EXPECT_EQ (selector.getChildComponent (0)->getBounds().getHeight(), 222);
    EXPECT_EQ (selector.getChildComponent (2)->getBounds(), juce::Rectangle<int> (55, 226, 188, 21));
    EXPECT_EQ (selector.getChildComponent (4)->getY(), 272);

    for (const bool alpha : {false, true})
    {
        MyColorSelector target (false, alpha);
        juce::SystemClipboard::copyTextToClipboard ("80ff0000");
        target.keyPressed (juce::KeyPress ('v', juce::ModifierKeys::ctrlModifier, 0), nullptr);
        // A selector without alpha takes the colour but makes it opaque, so the 80 in front
        // becomes ff.
        EXPECT_EQ (target.GetCurrentColour().getARGB(), alpha ? 0x80ff0000 : 0xffff0000);
    }

    // Also after a number was typed.
    selector.addToDesktop (0);
    selector.setVisible (true);
    // The keys below go through the window to its focused component, so the window must have the
    // focus first. It is asked for again at each try, as the system may grant it late.
    ASSERT_TRUE (Until (
        [&]
        {
            selector.getPeer()->grabFocus();
            return selector.getPeer()->isFocused();
        }));
    auto& red = dynamic_cast<juce::Slider&> (*selector.getChildComponent (2));
    red.showTextBox();
    const auto press = [&] (const juce::KeyPress& key)
    {
        selector.getPeer()->handleKeyPress (key);
        UntilHandled();
    };
    // Return closes the text box, and the copy must then reach the selector although the focus was
    // in the box a moment before.
    for (const auto& key : {juce::KeyPress ('7', {}, '7'), juce::KeyPress (juce::KeyPress::returnKey),
                            juce::KeyPress ('c', juce::ModifierKeys::ctrlModifier, 0)})
        press (key);
    EXPECT_EQ (red.getValue(), 7);
    EXPECT_EQ (juce::SystemClipboard::getTextFromClipboard(), selector.GetCurrentColour().toDisplayString (false).toLowerCase());
    red.showTextBox();
    press (juce::KeyPress (juce::KeyPress::deleteKey));
    press (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_EQ (red.getValue(), 7) << "nothing was typed";
    selector.removeFromDesktop();

    // A picker may go while its selector is open.
    Reports reports;
    auto picker = std::make_unique<MyColorPicker>();
    picker->SetListener (&reports);
    picker->SetARGB (0xff102030);
    picker->ShowSelector ({100, 100, 20, 20}, 0);
    Wait (0.05);
    EXPECT_FALSE (reports.ints.empty());
    // The listener gets the colour as a signed int, in which ff102030 is negative; the cast
    // restores the bits.
    EXPECT_EQ (uint32_t (reports.ints.back()), 0xff102030);
    picker = nullptr;
    // Gives the selector, which was open when its picker went, time to handle what is still
    // waiting in the message loop.
    Wait (0.3);

    // The way there and back must not change a single bit. White and black belong in the list
    // because they have no hue, a case in which the conversion could divide by zero.
    for (const auto colour :
         {juce::Colours::orange, juce::Colours::navy, juce::Colours::white, juce::Colours::black, juce::Colour (0xff123456)})
    {
        double h, s, l;
        colourToHsluv (colour, &h, &s, &l);
        EXPECT_EQ (colourFromHsluv (h, s, l).getARGB(), colour.getARGB());
    }
    double h, s, l;
    rgbToHsluv (1, 0, 0, &h, &s, &l); // of the published reference
    EXPECT_NEAR (h, 12.177050630061776, 1e-6);
    EXPECT_NEAR (s, 100.00000000000226, 1e-6);
    EXPECT_NEAR (l, 53.23711559542933, 1e-6);
    EXPECT_EQ (colourToName (juce::Colours::lime), "Yellow");
    juce::String name, group;
    // Only an exact match returns true. The two colours differ by one step of blue, and the second
    // still goes by the name of its neighbour.
    EXPECT_TRUE (colourToNearestName (juce::Colour (0x00ffc0cb), name, group));
    EXPECT_FALSE (colourToNearestName (juce::Colour (0x00ffc0cc), name, group));
    EXPECT_EQ (name, "Pink");
}
