/*
 * Fills one page with sample widgets whose looks are forced by code, so that hover, press, toggled
 * and disabled can be seen side by side without a mouse. The constructor runs one method per
 * section with a fixed corner; each writes a heading and creates its samples through Add, which
 * stores, places and shows them. Positions are plain numbers, so a section that grows must not run
 * into the one below it. Outside code reaches a sample through Find, which makes the names and the
 * order of creation matter.
 */
#include "ui/widgets/tests/Gallery.h"

#include "ui/panels/CameraPane.h"

#include "settings/Settings.h"
#include "ui/dialogs/MeasurePictures.h"

namespace
{
// In the order of the captions Normal, Over, Down, which are matched to it by index. Longer lists
// wrap round with % 3.
const juce::Button::ButtonState buttonStates[] = {juce::Button::buttonNormal, juce::Button::buttonOver, juce::Button::buttonDown};

std::unique_ptr<juce::Drawable> commandImage (int id)
{
    const auto icon = getCommandIcon (id);
    // Command 349 is the exception: its flag is false, and it gets -1 where the others get 1.1.
    const bool own = id == 349;
    return createToolbarButtonImage ({}, icon.data, icon.bytes, ! own, juce::Colour (Settings().uiToolbarColorBtn), {}, 10, 50,
                                     own ? -1.0f : 1.1f, 1, 0, false);
}

std::unique_ptr<juce::Drawable> paneImage (const juce::String& name)
{
    const auto icon = getPaneIcon (name);
    return createToolbarButtonImage ({}, icon.data, icon.bytes, true, juce::Colour (Settings().uiToolbarColorBtn), {}, 10, 50, -1,
                                     1, 0, false);
}

// Holds no data: the texts come from the row and column numbers, so one object can serve several
// tables.
class TableModel : public juce::TableListBoxModel
{
    int getNumRows() override { return 30; }
    void paintRowBackground (juce::Graphics& g, int row, int, int, bool selected) override
    {
        // Selection wins over the stripes: a selected row gets 0.25 whether it is even or odd,
        // otherwise just the even ones get 0.04.
        if (selected || row % 2 == 0)
            g.fillAll (juce::Colour (Settings().uiColorText).withAlpha (selected ? 0.25f : 0.04f));
    }
    void paintCell (juce::Graphics& g, int row, int column, int width, int height, bool) override
    {
        g.setColour (juce::Colour (Settings().uiColorText));
        g.setFont (makeFont (14));
        // Rows count from 0 and column ids from 1, so the first row shows 1.1 and 1.2.
        g.drawText (juce::String (row + 1) + "." + juce::String (column), 4, 0, width - 8, height,
                    juce::Justification::centredLeft);
    }
};

// TableListBox keeps a bare pointer to its model, so the model has to outlive the gallery's table.
TableModel tableModel;
}

Gallery::Gallery() : Comp_Base (FrameBox)
{
    title = "Widgets";
    // Two columns, at 16 and 620. The toggles, for example, start at 96 and end with the radio
    // group at 96 + 84 + 44 = 224, just above the fields at 238.
    AddButtons (16, 12);
    AddToggles (16, 96);
    AddFields (16, 238);
    AddToolbars (620, 12);
    AddIcons (620, 214);
    AddLamps (620, 400);
    AddControls (620, 500);
    setSize (1240, 940);
}

Gallery::~Gallery()
{
    // Removes the widgets in reverse order of creation, which the vector's own destructor doesn't
    // promise.
    while (! widgets.empty())
        widgets.pop_back();
}

// Returns the first match in order of creation, or nullptr; the gallery keeps ownership. The
// toggles use the same names in both rows, so the second row can't be reached this way. Buttons
// inside a toolbar belong to the toolbar and aren't searched.
juce::Component* Gallery::Find (const juce::String& name) const
{
    for (const auto& widget : widgets)
        if (widget->getName() == name)
            return widget.get();
    return nullptr;
}

void Gallery::AddHeading (const juce::String& text, int x, int y)
{
    // The empty string is the component's name and the text comes second, so Find doesn't take a
    // heading for the widget of that name.
    auto& label = Add<juce::Label> (x, y, 300, 24, juce::String(), text);
    label.setFont (makeTitleFont().withHeight (16));
}

void Gallery::AddButtons (int x, int y)
{
    AddHeading ("Buttons", x, y);
    y += 30;
    const char* const names[] = {"Normal", "Over", "Down"};
    // setState only sets the look, which lasts until the button works out its state again, for
    // example when the mouse passes over it.
    for (int i = 0; i < 3; ++i)
        Add<MyTextButton> (x + i * 80, y, 70, 26, names[i]).setState (buttonStates[i]);
    Add<MyTextButton> (x + 240, y, 70, 26, "Disabled").setEnabled (false);
    Add<MyTextButton> (x + 320, y, 70, 26, "On").setToggleState (true, juce::dontSendNotification);
    Add<MyTextButton> (x + 400, y, 110, 26, "A longer text");
    // The focus isn't given here: JUCE lets a component grab it only once it is showing on screen.
    Add<MyTextButton> (x + 520, y, 70, 26, "Focused");
}

void Gallery::AddToggles (int x, int y)
{
    AddHeading ("Toggles", x, y);
    for (int on = 0; on < 2; ++on)
    {
        const char* const names[] = {"Normal", "Over", "Down", "Disabled"};
        for (int i = 0; i < 4; ++i)
        {
            auto& toggle = Add<juce::ToggleButton> (x + i * 110, y + 28 + on * 24, 110, 22, names[i]);
            toggle.setColour (juce::ToggleButton::textColourId, juce::Colour (Settings().uiColorText));
            toggle.setToggleState (on != 0, juce::dontSendNotification);
            // Disabled has index 3 and wraps round to the normal state.
            toggle.setState (buttonStates[i % 3]);
            toggle.setEnabled (i != 3);
        }
    }
    auto& group = Add<MyRadioButton> (x + 150, y + 84, 360, 44);
    group.SetCaption ("Group:");
    // The String is needed for the comparison: == on two char pointers would compare addresses and
    // not text.
    for (const char* item : {"Work", "Machine", "G-Code", "\\None", "All of them"})
        group.AddItem (item, juce::String (item) == "Machine", true, 110);
}

void Gallery::AddFields (int x, int y)
{
    AddHeading ("Fields", x, y);
    y += 30;
    const int controlX = x + 150, wide = 340;
    // Takes y by reference, so each placed field moves the start of the next: a height of 25 moves
    // it by 36.
    const auto nextRow = [&] (const MyBaseComp& field) { y += field.height + 11; };
    // Reads field.height for both the bounds and the next row, so a field with a height of its own
    // must have it set before this call. That is also why the fields below can be added with empty
    // bounds.
    const auto place = [&] (auto& field, const char* caption, const char* units, int width)
    {
        field.SetCaption (caption);
        field.setBounds (controlX, y, width, field.height);
        if (*units != 0)
        {
            field.SetUnitsText (units);
            // The label belongs to the field; the gallery becomes its parent but not its owner.
            addAndMakeVisible (field.GetUnitsLabel());
            field.GetUnitsLabel().setBounds (controlX + width - 4, y, 100, field.height);
        }
        nextRow (field);
    };

    auto& label = Add<MyLabel> (0, 0, 0, 0);
    label.SetText ("Controller A1, serial 12345");
    place (label, "Label:", "", wide);
    auto& editor = Add<MyTextEditor> (0, 0, 0, 0);
    // juce::String expects ASCII from a plain char pointer, so text with other letters has to come
    // as CharPointer_UTF8.
    editor.SetText (juce::CharPointer_UTF8 ("A line of text, \xc4\x8d\xc3\xa4\xc3\xb1"));
    place (editor, "Text:", "", wide);
    auto& disabled = Add<MyTextEditor> (0, 0, 0, 0);
    disabled.SetText ("Disabled");
    disabled.setEnabled (false);
    place (disabled, "Disabled text:", "", wide);
    auto& multi = Add<MyTextMulti> (0, 0, 0, 0);
    multi.height = 60;
    // The text below has three lines, one more than allowed here.
    multi.SetMaxLines (2);
    multi.setText ("One\nTwo\nThree is too many", true);
    place (multi, "Several lines:", "", wide);
    auto& combo = Add<MyComboBox> (0, 0, 0, 0);
    // Ids start at 1, as JUCE's combo boxes use 0 for no selection.
    combo.addItem ("Ethernet", 1);
    combo.addItem ("USB", 2);
    combo.SetSelectedId (1);
    place (combo, "Choice:", "", 150);
    auto& greyCombo = Add<MyComboBox> (0, 0, 0, 0);
    greyCombo.addItem ("Disabled", 1);
    greyCombo.SetSelectedId (1);
    greyCombo.setEnabled (false);
    place (greyCombo, "Disabled choice:", "", 150);
    auto& slider = Add<MySlider> (0, 0, 0, 0);
    slider.SetRange (0, 1000, 0.001, 1, 100, 10);
    slider.SetValue (12.345);
    place (slider, "Number:", "mm", 150);
    auto& greySlider = Add<MySlider> (0, 0, 0, 0);
    greySlider.setEnabled (false);
    place (greySlider, "Disabled number:", "mm/s", 150);
    auto& three = Add<MySlider3> (0, 0, 0, 0);
    three.SetValues (1, -2.5, 30);
    place (three, "Three:", "", 420);
    auto& address = Add<MyIPComponent> (0, 0, 0, 0);
    address.SetValue (0x0a01a8c0);
    place (address, "IP address:", "", wide);
    auto& mac = Add<MyMACComponent> (0, 0, 0, 0);
    mac.SetValue (0xffee0abc1234);
    place (mac, "MAC address:", "", wide);
    auto& colour = Add<MyColorPicker> (0, 0, 0, 0);
    colour.SetARGB (Settings().uiToolbarColorBtnActive);
    place (colour, "Colour:", "", 185);
    auto& line = Add<MySeparatorH> (0, 0, 0, 0);
    place (line, "", "", wide);
    auto& box = Add<MyTextBox> (0, 0, 0, 0);
    box.SetText ("Text to read that is so long that it needs a second line to be shown as a whole.");
    place (box, "Explanation:", "", wide);
    auto& button = Add<MyButton> (0, 0, 0, 0);
    button.height = 25;
    button.SetButtonText ("Find");
    place (button, "Controller:", "", wide);
}

void Gallery::AddToolbars (int x, int y)
{
    AddHeading ("Toolbars", x, y);
    // -1 stands for a spacer, the rest are command ids.
    const int top[] = {349, -1, 4, -1, 350, 351, 352, -1, 264, 265, 266, 267, -1, 268, 269, 270, 271, -1, 394, 395, 396};
    const int left[] = {644, 657, 659, 660, -1, 708, 704, 697, 706, 788, -1, 790};
    // Spacers don't advance i, so the pattern follows the buttons alone and starts afresh for each
    // bar. The upper bar has 16 buttons: 3, 9 and 15 are toggled, 6 and 13 disabled.
    const auto fill = [this] (MyToolbar& bar, const auto& ids)
    {
        int i = 0;
        for (const int id : ids)
        {
            if (id == -1)
            {
                bar.AppendItem (std::make_unique<MyToolbar::Spacer> (-1, 0.1f, true));
                continue;
            }
            auto button = std::make_unique<MyToolbarButton> (id, "Command " + juce::String (id), commandImage (id));
            button->setState (buttonStates[i % 3]);
            button->setToggleState (i % 6 == 3, juce::dontSendNotification);
            button->setEnabled (i % 7 != 6);
            // The bar takes over the button, so its states have to be set before the move.
            bar.AppendItem (std::move (button));
            ++i;
        }
    };
    fill (Add<MyToolbar> (x, y + 28, 600, 36, 36, 6), top);
    fill (Add<MyToolbar> (x, y + 72, 600, 50, 50, 6), left);
    auto& small = Add<MyToolbar> (x, y + 130, 400, 24, 24, 5);
    int id = 1;
    for (const char* name : {"Save", "Delete", "Verify", "Copy", "Clear", "Pin", "Refresh", "Close"})
    {
        // These ids are counted from firstNonCommand, so the first button gets firstNonCommand +
        // 1. As id starts at 1, that button also shows the Over state.
        auto button = std::make_unique<MyToolbarButton> (int (MyToolbarButton::firstNonCommand) + id, name, paneImage (name));
        button->setState (buttonStates[id++ % 3]);
        small.AppendItem (std::move (button));
    }
}

void Gallery::AddIcons (int x, int y)
{
    AddHeading ("Icons", x, y);
    const char* const names[] = {"Save",     "Delete", "Verify",  "Close",    "Pin",      "Copy",    "Clear", "Refresh",
                                 "Computer", "USB",    "USB HID", "Device",   "Camera",   "Zoom",    "Color", "Upload",
                                 "Download", "Undo",   "Redo",    "Feed",     "Traverse", "Spindle", "Jog",   "Plus",
                                 "Minus",    "Menu",   "Reset",   "Decrease", "Increase"};
    // Runs on through the three groups below, so that they share one grid with 15 in a row and a
    // step of 40. The 29 pane icons take 0 to 28, the letters 29 to 33 and the logo 34, which is
    // row 2, column 4. The division has to come before the multiplication, as it drops the
    // remainder.
    int i = 0;
    for (const char* name : names)
    {
        auto& button =
            Add<juce::DrawableButton> (x + i % 15 * 40, y + 28 + i / 15 * 40, 36, 36, name, juce::DrawableButton::ImageFitted);
        // DrawableButton makes its own copy, so the temporary image may go at the end of the line.
        button.setImages (paneImage (name).get());
        button.setState (buttonStates[i++ % 3]);
    }
    for (const char* letter : {"X", "Y", "Z", "A", "Reset"})
    {
        const auto shape = getShape (letter);
        auto& button =
            Add<juce::DrawableButton> (x + i % 15 * 40, y + 28 + i / 15 * 40, 36, 36, letter, juce::DrawableButton::ImageFitted);
        button.setImages (
            createDrawableFromPathDataSimple (shape.data, shape.bytes, juce::Colour (Settings().uiColorText), 4, 36).get());
        ++i;
    }
    const auto logo = getShape ("Logo");
    Add<MyImage> (x + i % 15 * 40, y + 28 + i / 15 * 40, 36, 36)
        .SetImage (createImageFromPathData (36, logo.data, logo.bytes, juce::Colour (Settings().uiColorText)));
}

void Gallery::AddLamps (int x, int y)
{
    AddHeading ("Lamps", x, y);
    const double levels[] = {-2, -1, 0, 0.1, 0.5, 0.9, 1};
    int i = 0;
    for (const double level : levels)
    {
        auto& led = Add<Comp_LED> (x + i * 44, y + 28, 40, 30);
        led.SetSize (30);
        // Only the caption advances i, after the position has used it.
        led.SetText (juce::String (i++));
        led.SetLevel (level);
    }
    auto& row = Add<Comp_LEDArr> (x, y + 58, 600, 30);
    // Lights every third lamp from 0 to 30, eleven in all.
    for (int bit = 0; bit < 32; ++bit)
        row.GetLED (bit)->SetState (bit % 3 == 0);
}

void Gallery::AddControls (int x, int y)
{
    AddHeading ("Toolkit", x, y);
    // A juce::Slider ranges from 0 to 10 unless told otherwise, so the values here fit without a
    // setRange.
    Add<juce::Slider> (x, y + 28, 280, 24).setValue (3);
    auto& bar = Add<juce::Slider> (x + 300, y + 28, 130, 24, juce::Slider::LinearBar, juce::Slider::NoTextBox);
    bar.setValue (6);
    auto& two = Add<juce::Slider> (x + 450, y + 28, 150, 24, juce::Slider::TwoValueHorizontal, juce::Slider::NoTextBox);
    two.setMinAndMaxValues (2, 7);

    // ProgressBar keeps a reference to its value, so these must outlive the bars. JUCE shows 0.45
    // as a share, but a value outside 0 to 1, such as 1.5, as endless activity.
    static double half = 0.45, busy = 1.5;
    Add<juce::ProgressBar> (x, y + 62, 290, 22, half);
    Add<juce::ProgressBar> (x + 300, y + 62, 300, 22, busy).setTextToDisplay ("Loading");

    auto& table = Add<juce::TableListBox> (x, y + 96, 290, 130, "Table", &tableModel);
    table.getHeader().addColumn ("Name", 1, 120);
    table.getHeader().addColumn ("Value", 2, 120);
    // This only marks the header: TableModel doesn't react to a new sort order, so the rows stay
    // as they are.
    table.getHeader().setSortColumnId (1, true);
    table.setHeaderHeight (20);
    table.setRowHeight (20);
    // Row 1 is odd and has no stripe, so the selection stands against a plain background.
    table.selectRow (1);
    table.setOutlineThickness (1);

    for (const auto orientation : {juce::TabbedButtonBar::TabsAtTop, juce::TabbedButtonBar::TabsAtBottom})
    {
        const bool top = orientation == juce::TabbedButtonBar::TabsAtTop;
        auto& tabs = Add<juce::TabbedComponent> (x + 300, y + (top ? 96 : 166), 300, 60, orientation);
        for (const char* name : {"Work", "Machine", "Motors"})
            tabs.addTab (name, juce::Colour (Settings().uiColorMain), nullptr, false);
        tabs.setTabBarDepth (30);
        tabs.setOutline (0);
        // The front tab is the second one above and the first one below, so that the outline is
        // seen both with a left foot and without one.
        tabs.setCurrentTabIndex (top ? 1 : 0);
        // The look and feel fills the front tab with this colour, so it has to equal the page
        // colour given to addTab for the two to merge.
        tabs.getTabbedButtonBar().setColour (juce::TabbedButtonBar::tabOutlineColourId, juce::Colour (Settings().uiColorMain));
        tabs.getTabbedButtonBar().setColour (juce::TabbedButtonBar::frontOutlineColourId,
                                             juce::Colour (Settings().uiColorOutline));
    }
    for (const bool framed : {true, false})
        Add<Comp_Cam> (x + (framed ? 530 : 565), y + 230, 30, 190, framed).UpdateSettings();
    // The pictures keep their own sizes, so each one starts 10 after the end of the one before.
    int pictureX = x;
    for (const char* name : {"data::MeasureHole", "data::MeasureProtrusion", "data::MeasureSurface"})
    {
        const auto image = getMeasurePicture (name);
        Add<MyImage> (pictureX, y + 240, image.getWidth(), image.getHeight()).SetImage (image);
        pictureX += image.getWidth() + 10;
    }
}
