/*
 * Builds a dialog from fields bound to option values. Adding a field stores it in `rows`, a
 * function that writes its value in `setters`, and, where something depends on the options, one
 * that refreshes it in `updates`. Whatever the kind of field, a change arrives as a double in
 * Changed(), which writes the option and then refreshes the whole panel. A derived constructor
 * adds its fields, then calls Update() and lays the panel out.
 */
#include "ui/dialogs/OptionsPanel.h"

#include "app/core/Globals.h"
#include "ui/widgets/ColorPicker.h"
#include "ui/widgets/LookAndFeel.h"

OptionsPanel::OptionsPanel (const juce::String& name, const juce::String& heading, int width, int height)
    : Comp_WithButtons (false, false)
{
    setName (name);
    title = heading;
    headingLabel.setText (heading, juce::dontSendNotification);
    headingLabel.setFont (makeTitleFont());
    headingLabel.setJustificationType (juce::Justification::centredLeft);
    addAndMakeVisible (headingLabel);
    setSize (width, height);
}

void OptionsPanel::ResizedContent (juce::Rectangle<int> area)
{
    headingLabel.setBounds (area.removeFromTop (22));
    area.removeFromTop (8);
    // Places are relative to the area below the heading: with content starting at (10, 10), a
    // place at (100, 8) lands at (110, 48).
    for (auto& row : rows)
        row.component->setBounds (row.place + area.getPosition());
}

template <typename Field>
Field& OptionsPanel::Add (Place place, const juce::String& caption)
{
    auto owned = std::make_unique<Field>();
    auto& field = *owned;
    field.SetCaption (caption);
    field.SetListener (this);
    addAndMakeVisible (field);
    // The field lives on the heap, so its reference stays valid when `rows` grows. The functions
    // in `setters` and `updates` rely on that.
    rows.push_back ({std::move (owned), place});
    // The count is taken after the row is added, so the order starts at 1; JUCE treats 0 as no
    // explicit order.
    field.setExplicitFocusOrder (int (rows.size())); // Tab goes down a column, as the fields are added
    return field;
}

// `value` is held by reference and must live as long as the panel, as a member of the derived
// dialog does. The same holds for the other methods that take a reference to an option.
void OptionsPanel::AddBox (Place place, const juce::String& caption, const juce::String& text, bool& value, Condition isEnabled)
{
    AddBox (
        place, caption, text, [&value] { return value; }, [&value] (bool state) { value = state; }, std::move (isEnabled));
}

void OptionsPanel::AddBox (Place place, const juce::String& caption, const juce::String& text, Condition isOn,
                           std::function<void (bool)> set, Condition isEnabled)
{
    auto& field = Add<MyRadioButton> (place, caption);
    field.AddItem (text, false, false, place.getWidth());
    setters[&field] = [set = std::move (set)] (double state) { set (state != 0); };
    // A box reads its state again at every update, so it follows changes made by other fields or
    // by Tidy(). `isOn` must not be empty, while an empty `isEnabled` means enabled.
    updates.push_back (
        [&field, isOn = std::move (isOn), isEnabled = std::move (isEnabled)]
        {
            field.SetState (0, isOn());
            field.setEnabled (! isEnabled || isEnabled());
        });
}

void OptionsPanel::AddNumber (Place place, const juce::String& caption, double& value, const Range& range, Condition isEnabled)
{
    AddNumber (
        place, caption, value, [&value] (double entered) { value = entered; }, range, std::move (isEnabled));
}

void OptionsPanel::AddNumber (Place place, const juce::String& caption, double value, std::function<void (double)> set,
                              const Range& range, Condition isEnabled)
{
    auto& field = Add<MySlider> (place, caption);
    field.SetRange (range.minimum, range.maximum, range.interval, range.step, range.drag, range.preset);
    // A number is shown once, when it is added. Later updates only enable or disable the field.
    field.SetValue (value);
    setters[&field] = std::move (set);
    EnableWhen (field, std::move (isEnabled));
}

void OptionsPanel::AddLength (Place place, const juce::String& caption, double& mm, const Range& metric, const Range& inches,
                              Condition isEnabled)
{
    auto range = metric;
    if (showsInches())
    {
        range = inches;
        // The finer of the two intervals wins, so inches are not coarser than the metric interval
        // allows.
        range.interval = juce::jmin (inches.interval, intervalInInches (metric.interval));
    }
    AddNumber (
        place, caption, mmToDisplayUnits (mm), [&mm] (double entered) { mm = displayUnitsToMm (entered); }, range,
        std::move (isEnabled));
}

void OptionsPanel::AddChoice (Place place, const juce::String& caption, std::initializer_list<std::pair<int, const char*>> items,
                              int chosen, std::function<void (int)> set, Condition isEnabled)
{
    auto& field = Add<MyComboBox> (place, caption);
    for (const auto& [id, text] : items)
        field.addItem (text, id);
    field.SetSelectedId (chosen);
    setters[&field] = [set = std::move (set)] (double id) { set (int (id)); };
    EnableWhen (field, std::move (isEnabled));
}

void OptionsPanel::AddColour (Place place, int& argb, Condition isEnabled)
{
    auto& field = Add<MyColorPicker> (place, {});
    field.SetMode (2);
    field.SetOptionFlag (true);
    field.SetARGB (uint32_t (argb));
    // Opaque colours are negative as int, for example 0xFF000000 is -16777216. A double holds
    // every 32-bit integer exactly, so no bits are lost on the way through Changed().
    setters[&field] = [&argb] (double value) { argb = int (value); };
    EnableWhen (field, std::move (isEnabled));
}

void OptionsPanel::AddHeading (Place place, const juce::String& text)
{
    auto& label = Add<MyLabel> (place, {});
    label.setFont (makeFont (16));
    label.SetText (text);
}

void OptionsPanel::AddRule (Place place)
{
    // The longer side decides the direction; a square place gets a horizontal line.
    if (place.getHeight() > place.getWidth())
        Add<MySeparatorV> (place, {});
    else
        Add<MySeparatorH> (place, {});
}

void OptionsPanel::EnableWhen (juce::Component& field, Condition isEnabled)
{
    if (isEnabled)
        updates.push_back ([&field, isEnabled = std::move (isEnabled)] { field.setEnabled (isEnabled()); });
}

void OptionsPanel::Update()
{
    // Tidy() may correct the options, so it runs before the fields read them.
    Tidy();
    for (const auto& update : updates)
        update();
}

// Each box is a field with a single item, so the item index carries nothing.
void OptionsPanel::MultiValueChanged (MyBaseComp* field, int, bool state)
{
    Changed (field, state ? 1 : 0);
}

void OptionsPanel::DoubleValueChanged (MyBaseComp* field, double value)
{
    Changed (field, value);
}

void OptionsPanel::IntValueChanged (MyBaseComp* field, int value)
{
    Changed (field, value);
}

void OptionsPanel::Changed (MyBaseComp* field, double value)
{
    // The setter runs before Update(), so the conditions see the new value. A field without a
    // setter, such as a heading, is passed over.
    if (const auto found = setters.find (field); found != setters.end())
        found->second (value);
    Update();
}
