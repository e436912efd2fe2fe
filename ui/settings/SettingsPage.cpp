/*
 * Ties the controls of a settings page to fields of the settings record and lays them out. A
 * function such as Number or Choice builds the control, has Add make its row, and gives the row a
 * show function that reads the record. A change by the user comes back through the listener
 * methods: RowOf finds the row, the shown value is turned into the stored one, and Take writes it,
 * shows the result and runs the row's action. Actions that alter other fields end in ShowAll.
 * resized places the rows in the order in which they were added.
 */
#include "ui/settings/SettingsPage.h"

#include "app/core/Language.h"
#include "core/Axis.h"
#include "ui/settings/SettingsWindow.h"
#include "ui/widgets/ColorPicker.h"
#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/Panels.h"

namespace
{
// Only where a field has one element per axis is the element's index an axis; other arrays never
// count as turning.
bool isTurningAxis (const SettingField& field)
{
    return field.row->elements == axisCount && isRotaryAxis (field.element);
}
}

// Finds the field's row in the table by its byte offset in the record. A member that a page is to
// edit therefore needs a row in SettingsTable first; without one the jassert stops a debug build.
SettingField::SettingField (ptrdiff_t offset, int element) : element (element)
{
    const auto& table = SettingsTable();
    const auto found =
        std::find_if (table.begin(), table.end(), [=] (const SettingRow& each) { return ptrdiff_t (each.offset) == offset; });
    jassert (found != table.end());
    row = &*found;
}

// ---- Rows ----

SettingsPageRow& SettingsPageRow::Caption (const juce::String& text)
{
    widget->SetCaption (text);
    return *this;
}

SettingsPageRow& SettingsPageRow::Width (int pixels)
{
    widget->width = pixels;
    return *this;
}

// Sets the inner button as well as the width used by resized, which places only the outer control.
SettingsPageRow& SettingsPageRow::Size (int buttonWidth)
{
    dynamic_cast<MyButton&> (*control).GetButton().setSize (buttonWidth, widget->height);
    return Width (buttonWidth);
}

SettingsPageRow& SettingsPageRow::ItemText (juce::juce_wchar letter)
{
    dynamic_cast<juce::Button&> (*control->getChildComponent (0)).setButtonText (juce::String::charToString (letter));
    return *this;
}

SettingsPageRow& SettingsPageRow::Indent (int newX)
{
    x = newX;
    return *this;
}

// newX counts from where the lines begin, as in Indent, not from the end of the control before.
SettingsPageRow& SettingsPageRow::Beside (int newX)
{
    beside = true;
    return Indent (newX);
}

SettingsPageRow& SettingsPageRow::OnChange (std::function<void()> action)
{
    changed = std::move (action);
    return *this;
}

SettingsPageRow& SettingsPageRow::Enabled (bool enabled)
{
    control->setEnabled (enabled);
    return *this;
}

// Shows the row again, because the values decide which item matches the stored number.
SettingsPageRow& SettingsPageRow::Values (std::vector<int> newValues)
{
    values = std::move (newValues);
    show();
    return *this;
}

SettingsPageRow& SettingsPageRow::OnlyFor (int value, int otherwise)
{
    // Set before Values, which calls show, and show already depends on it.
    onlyForLast = true;
    return Values ({otherwise, value});
}

// The actions are kept in the order of the popup items: IntValueChanged finds them by the item's
// number less one.
SettingsPageRow& SettingsPageRow::Menu (const juce::String& text, std::function<void()> action)
{
    dynamic_cast<MySlider&> (*control).AddPopupItem (text);
    menu.push_back (std::move (action));
    return *this;
}

// ---- Page ----

Form_SettingsBase::Form_SettingsBase (Form_Settings& window, const juce::String& path)
    : window (window), settings (window.GetSettings()), keys (path + "/")
{
    Title (path);
    title.setFont (makeTitleFont());
    title.setJustificationType (juce::Justification::centredLeft);
    addAndMakeVisible (title);
    setWantsKeyboardFocus (true);
    Separator();
}

// A key whose translation has no colon is shown whole.
void Form_SettingsBase::Title (const juce::String& key)
{
    title.setText (Translate (key).fromLastOccurrenceOf (":", false, false), juce::dontSendNotification);
}

// With the path "Set/Motion", the key "Colors" is looked up as "Set/Motion/Colors", while
// "@Colors" is looked up as "Colors".
juce::String Form_SettingsBase::Translated (const char* key) const
{
    return Translate (*key == '@' ? juce::String (key + 1) : keys + key);
}

// widget and control are the same object, once as a field and once as the component that the row
// owns.
SettingsPageRow& Form_SettingsBase::Add (const char* caption, MyBaseComp& widget, std::unique_ptr<juce::Component> control)
{
    if (*caption != 0)
        widget.SetCaption (Translated (caption) + ":");
    widget.SetListener (this);
    addAndMakeVisible (*control);
    // Rows are allocated one by one, so that references to them, as held by the show functions and
    // by callers, survive the growth of the vector.
    rows.push_back (std::make_unique<Row>());
    auto& row = *rows.back();
    row.widget = &widget;
    row.control = std::move (control);
    // Labels, buttons and separators have nothing to read, but ShowAll calls show on them too.
    row.show = [] {};
    return row;
}

void Form_SettingsBase::Separator()
{
    Add ("", std::make_unique<MySeparatorH>());
}

MyLabel& Form_SettingsBase::Label (const juce::String& text)
{
    return Label (text, makeFontBold (14));
}

MyLabel& Form_SettingsBase::Label (const juce::String& text, const juce::Font& font)
{
    auto owned = std::make_unique<MyLabel>();
    auto& label = *owned;
    label.SetText (text);
    label.setFont (font);
    Add ("", std::move (owned));
    return label;
}

SettingsPageRow& Form_SettingsBase::Heading (const char* key, const char* suffix)
{
    Label (Translated (key) + suffix, makeFontBold (17));
    return *rows.back();
}

// Stored values are multiplied by the row's factor for showing and divided by it in
// DoubleValueChanged. With Units::perMinute, a stored 10 mm/s is shown as 600 mm/min, and a typed
// 600 is stored as 10.
SettingsPageRow& Form_SettingsBase::Number (const char* caption, SettingField field, const NumberRange& range,
                                            const ShownUnit& unit)
{
    auto owned = std::make_unique<MySlider>();
    auto& slider = *owned;
    auto& row = Add (caption, std::move (owned));
    // Degrees are the same in both systems, so a turning axis keeps the metric factor even when
    // inches are set.
    const bool turning = unit.turningText != nullptr && isTurningAxis (field);
    const bool inches = InInches() && ! turning;
    row.field = field;
    row.factor = inches ? unit.inchFactor : unit.factor;
    slider.SetUnitsText (juce::String::fromUTF8 (turning ? unit.turningText : inches ? unit.inchText : unit.text));
    // NaN marks what the page did not give.
    const auto given = [] (double value, double ofSettings) { return std::isfinite (value) ? value : ofSettings; };
    // Only a unit whose numbers get smaller in inches needs a finer interval. Steps per inch are
    // 25.4 times those per millimetre and keep theirs.
    const double interval = inches && unit.inchFactor < unit.factor ? intervalInInches (range.interval) : range.interval;
    double low = given (range.low, field.row->low);
    // A low of 1 mm becomes 0.03937 in, or the interval if that is larger. The outer minimum
    // leaves a low of 0 or below as it is.
    if (interval < range.interval) // the least number of millimetres is less in inches
        low = juce::jmin (low, juce::jmax (low * row.factor, interval));
    slider.SetRange (low, given (range.high, field.row->high), interval, range.step, range.dragRange,
                     given (range.defaultValue, field.row->Default (field.element) * row.factor));
    row.show = [this, &row, &slider] { slider.SetValue (row.field.row->Get (settings, row.field.element) * row.factor); };
    row.show();
    return row.Width (150);
}

SettingsPageRow& Form_SettingsBase::Positive (const char* caption, SettingField field, const NumberRange& range,
                                              const ShownUnit& unit)
{
    auto& row = Number (caption, field, range, unit);
    dynamic_cast<MySlider&> (*row.control).SetPositive();
    return row;
}

// Item ids are positions counted from 1, as 0 means no selection in a JUCE combo box. With the
// list from Axes, a stored 2 is at index 3 and selects id 4; picking id 4 stores values[3], which
// is 2 again. A stored value that is not in the list selects nothing.
SettingsPageRow& Form_SettingsBase::Choice (const char* caption, SettingField field, const Choices& choices)
{
    auto owned = std::make_unique<MyComboBox>();
    auto& box = *owned;
    auto& row = Add (caption, std::move (owned));
    row.field = field;
    for (const auto& [text, value] : choices)
    {
        row.values.push_back (value);
        box.addItem (text, int (row.values.size()));
    }
    row.show = [this, &row, &box]
    {
        const int stored = int (row.field.row->Get (settings, row.field.element));
        const auto found = std::find (row.values.begin(), row.values.end(), stored);
        box.SetSelectedId (found != row.values.end() ? int (found - row.values.begin()) + 1 : 0);
    };
    row.show();
    return row;
}

// The items stand for 0, 1, 2 and so on until Values replaces them. If the stored number matches
// none, all items are off.
SettingsPageRow& Form_SettingsBase::Options (const char* caption, SettingField field, const std::vector<const char*>& items,
                                             int itemWidth)
{
    auto owned = std::make_unique<MyRadioButton>();
    auto& group = *owned;
    auto& row = Add (caption, std::move (owned));
    row.field = field;
    for (const auto* item : items)
    {
        row.values.push_back (int (row.values.size()));
        group.AddItem (Translated (item), false, true, itemWidth);
    }
    row.show = [this, &row, &group]
    {
        const int stored = int (row.field.row->Get (settings, row.field.element));
        for (size_t i = 0; i < row.values.size(); ++i)
            group.SetState (int (i), row.values[i] == stored);
    };
    row.show();
    return row;
}

SettingsPageRow& Form_SettingsBase::Toggle (const char* caption, SettingField field, const char* item, int itemWidth)
{
    auto owned = std::make_unique<MyRadioButton>();
    auto& toggle = *owned;
    toggle.AddItem (*item != 0 ? Translated (item) : juce::String(), false, false, itemWidth);
    auto& row = Add (caption, std::move (owned));
    row.field = field;
    row.values = {0, 1};
    row.show = [this, &row, &toggle]
    {
        const double stored = row.field.row->Get (settings, row.field.element);
        const int on = row.values[1];
        // A plain toggle is on for whatever differs from its off value, so a stored 5 is on. After
        // OnlyFor (1, 0) a 5 is off, and after OnlyFor (-1, 0) a stored -3 is on, since a negative
        // value stands for all negative ones.
        toggle.SetState (0, ! row.onlyForLast ? stored != row.values[0] : on < 0 ? stored < 0 : stored == on);
    };
    row.show();
    return row;
}

// Shared by the editors of one line and of several. Text has its own way into the record, through
// GetText and SetText, and does not pass through Take.
template <typename Editor>
SettingsPageRow& Form_SettingsBase::AddText (const char* caption, SettingField field)
{
    auto owned = std::make_unique<Editor>();
    auto& editor = *owned;
    editor.setInputRestrictions (field.row->capacity - 1);
    auto& row = Add (caption, std::move (owned));
    row.field = field;
    row.show = [this, &row, &editor] { editor.SetText (row.field.row->GetText (settings)); };
    row.show();
    return row;
}

SettingsPageRow& Form_SettingsBase::Text (const char* caption, SettingField field)
{
    return AddText<MyTextEditor> (caption, field);
}

SettingsPageRow& Form_SettingsBase::Lines (const char* caption, SettingField field, int height)
{
    auto& row = AddText<MyTextMulti> (caption, field);
    row.widget->height = height;
    return row;
}

SettingsPageRow& Form_SettingsBase::Address (const char* caption, SettingField field)
{
    auto owned = std::make_unique<MyIPComponent>();
    auto& address = *owned;
    auto& row = Add (caption, std::move (owned));
    row.field = field;
    // Goes through int because an address with its highest bit set is stored as a negative number,
    // and converting a negative double straight to unsigned is undefined.
    row.show = [this, &row, &address] { address.SetValue (uint32_t (int (row.field.row->Get (settings, row.field.element)))); };
    row.show();
    return row;
}

SettingsPageRow& Form_SettingsBase::Colour (const char* caption, SettingField field, bool withAlpha)
{
    auto owned = std::make_unique<MyColorPicker>();
    auto& picker = *owned;
    picker.allowHsluv = true;
    picker.showAlpha = withAlpha;
    auto& row = Add (caption, std::move (owned));
    row.field = field;
    row.show = [this, &row, &picker] { picker.SetARGB (uint32_t (row.field.row->Get (settings, row.field.element))); };
    row.show();
    return row;
}

// The action becomes the row's changed function, which Clicked calls without a check, so it must
// not be empty.
SettingsPageRow& Form_SettingsBase::Button (const char* text, std::function<void()> pressed)
{
    auto owned = std::make_unique<MyButton>();
    owned->SetButtonText (Translated (text));
    return Add ("", std::move (owned)).Size (100).OnChange (std::move (pressed));
}

// Wraps a change of the edited copy so that all rows are shown afresh after it. The changed
// actions of the other rows are not run by this.
std::function<void()> Form_SettingsBase::Changing (std::function<void (SettingsStruct&)> change)
{
    return [this, change = std::move (change)]
    {
        change (settings);
        ShowAll();
    };
}

void Form_SettingsBase::ColoursFromScheme (void (*match) (SettingsStruct&))
{
    Heading ("Colors");
    Button ("Find Match", Changing (match));
}

// Columns begin at 24, 154 and 284. A field is 106 wide, which leaves 24 pixels before the next
// one for its letter.
SettingsPageRow& Form_SettingsBase::Triple (Row& row, int column, const char* caption, juce::juce_wchar letter)
{
    const auto name = juce::String::charToString (letter) + ":";
    row.Width (106).Caption (*caption != 0 ? Translated (caption) + ":   " + name : name);
    if (column < 2)
        row.widget->SetUnitsText ({}); // there is room for one after the last field
    const int x = 24 + 130 * column;
    return column == 0 ? row.Indent (x) : row.Beside (x);
}

// Takes three consecutive elements starting with the given one, so the field must have two more
// after it.
void Form_SettingsBase::Point (const char* caption, SettingField first, const NumberRange& range, const ShownUnit& unit)
{
    for (int i = 0; i < 3; ++i)
    {
        auto field = first;
        field.element += i;
        Triple (Number ("", field, range, unit), i, i == 0 ? caption : "", "XYZ"[i]);
    }
}

// Both toggles edit the same field, and Take refreshes only the one that was clicked, hence
// ShowAll. With 1 stored, a click on minus stores -1 and plus goes off; a second click on minus
// stores 0. The caller places the minus toggle.
SettingsPageRow& Form_SettingsBase::Direction (SettingField field, int x)
{
    const auto showBoth = [this] { ShowAll(); };
    auto& minus = Toggle ("", field, "@-", 40).OnlyFor (-1, 0).OnChange (showBoth);
    Toggle ("", field, "@+", 40).OnlyFor (1, 0).Beside (x + 40).OnChange (showBoth);
    return minus;
}

void Form_SettingsBase::SafeHeight (SettingField field, int x)
{
    // Index 2 is Z. The same action serves the number's menu and the button.
    const auto takeLimit = Changing ([=] (S& s) { field.row->Set (s, field.element, s.motorLimitPos[2]); });
    auto& height = Number (x == 0 ? "Safe Height" : "", field, {0.0001, 1, 1000}, Units::length)
                       .Menu (Translated ("Copy Motor Limits"), takeLimit);
    if (x > 0)
        height.Beside (x);
    Button ("Copy Motor Limits", takeLimit).Size (130).Beside (x + 200);
}

Form_SettingsBase::Choices Form_SettingsBase::Axes()
{
    Choices choices{{"---", -1}};
    for (int axis = 0; axis < 9; ++axis)
        choices.emplace_back (juce::String::charToString (axisLetterFromIndex (axis)), axis);
    return choices;
}

// With last at 0 only the "---" entry is left.
Form_SettingsBase::Choices Form_SettingsBase::Numbers (int last)
{
    Choices choices{{"---", 0}};
    for (int number = 1; number <= last; ++number)
        choices.emplace_back (juce::String (number), number);
    return choices;
}

// ---- Changes ----

SettingsPageRow& Form_SettingsBase::RowOf (const MyBaseComp* widget) const
{
    // The search has no answer for a widget without a row; Add is what makes this page the
    // listener, so widgets that report here have one.
    return **std::find_if (rows.begin(), rows.end(), [=] (const auto& row) { return row->widget == widget; });
}

// Shows what was stored: the record's own limits may be narrower than the control's.
void Form_SettingsBase::Take (Row& row, double value)
{
    const auto& field = row.field;
    // A row without a field has nothing to store and only runs its action.
    if (field.row == nullptr)
        return row.changed();
    // Compared with what the record holds after Set, not with the value passed in, so an entry
    // that the record limits back to the old number does not run the action.
    const double before = field.row->Get (settings, field.element);
    field.row->Set (settings, field.element, value);
    row.show();
    // A colour is also reported when its selector opens.
    if (row.changed && field.row->Get (settings, field.element) != before)
        row.changed();
}

void Form_SettingsBase::Clicked (MyBaseComp* widget)
{
    RowOf (widget).changed();
}

// The meaning of value depends on the control: for a slider the number of a menu item, for a row
// with values the position of an item, both from 1, and otherwise the value itself.
void Form_SettingsBase::IntValueChanged (MyBaseComp* widget, int value)
{
    auto& row = RowOf (widget);
    if (dynamic_cast<MySlider*> (widget) != nullptr)
        row.menu[size_t (value - 1)]();
    else if (! row.values.empty())
        Take (row, row.values[size_t (value - 1)]);
    else
        Take (row, dynamic_cast<MyColorPicker*> (widget) != nullptr ? double (uint32_t (value)) : value);
}

void Form_SettingsBase::DoubleValueChanged (MyBaseComp* widget, double value)
{
    auto& row = RowOf (widget);
    Take (row, value / row.factor);
}

// The text is not shown again after storing, and the action runs on every report, even if the text
// is the same.
void Form_SettingsBase::TextValueChanged (MyBaseComp* widget, const juce::String& text)
{
    auto& row = RowOf (widget);
    row.field.row->SetText (settings, text);
    if (row.changed)
        row.changed();
}

// A single item is a toggle and stores its off or on value. In a group only the item that goes on
// stores something; a report of one going off is ignored, as it names no new choice.
void Form_SettingsBase::MultiValueChanged (MyBaseComp* widget, int item, bool state)
{
    auto& row = RowOf (widget);
    if (row.field.row == nullptr)
        row.changed();
    else if (dynamic_cast<MyRadioButton*> (widget)->GetCount() == 1)
        Take (row, row.values[state ? 1 : 0]);
    else if (state)
        Take (row, row.values[size_t (item)]);
}

void Form_SettingsBase::ShowAll()
{
    for (auto& row : rows)
        row->show();
}

// To be called before the edited copy is used, since a number still open in its editor may not
// have reached it. Other kinds of rows are left alone.
void Form_SettingsBase::TakeTyped()
{
    for (auto& row : rows)
        if (auto* slider = dynamic_cast<MySlider*> (row->widget))
            slider->HideEditor (false);
}

// ---- Layout ----

constexpr int left = 150, right = 20;

void Form_SettingsBase::PlaceTitle()
{
    title.setBounds (left, 15, getWidth() - left - right, 22);
}

// Puts the rows into lines from top to bottom: y is the top of the current line, next the top of
// the one after it. The tallest control decides: with y at 48, one of 22 pixels sets next to 81, a
// label of that height to 76.
void Form_SettingsBase::resized()
{
    constexpr int gap = 11, gapBelowLabel = 6, unitsWidth = 100;
    PlaceTitle();

    int y = 48, next = y;
    bool lineBegun = false;
    for (const auto& row : rows)
    {
        // A row beside a hidden one begins the line itself if nothing visible stands there yet, so
        // hiding the first control leaves no gap.
        lineBegun = lineBegun && row->beside;
        if (! row->control->isVisible())
            continue;
        if (! lineBegun)
            y = next;
        lineBegun = true;

        const auto& widget = *row->widget;
        const int x = left + row->x;
        // A width of 0 means up to the right margin; such a row has no space for units after it.
        row->control->setBounds (x, y, widget.width != 0 ? widget.width : getWidth() - x - right, widget.height);
        // After the control: it takes its labels with it.
        if (widget.width != 0)
            row->widget->GetUnitsLabel().setBounds (row->control->getRight() - 4, y, unitsWidth, widget.height);
        const bool isLabel = dynamic_cast<const MyLabel*> (&widget) != nullptr;
        next = std::max (next, y + widget.height + (isLabel ? gapBelowLabel : gap));
    }
    // A new height makes JUCE call resized once more. That ends after the second pass because next
    // does not depend on the height, and code added here must keep it so.
    setSize (getWidth(), next);
}
