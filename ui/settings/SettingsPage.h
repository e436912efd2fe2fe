#pragma once

#include "core/Units.h"
#include "settings/SettingsTable.h"
#include "ui/widgets/Fields.h"
#include "ui/widgets/Sliders.h"

class Form_Settings;

// A number or text of the record: `{&SettingsStruct::units}`, or one element of an array field.
struct SettingField
{
    SettingField() = default;
    template <typename Type>
    SettingField (Type SettingsStruct::*member, int element = 0)
        : SettingField (reinterpret_cast<const char*> (&(Settings().*member)) - reinterpret_cast<const char*> (&Settings()),
                        element)
    {
    }

    const SettingRow* row = nullptr;
    int element = 0;

private:
    SettingField (ptrdiff_t offset, int element);
};

// The unit in which a number is shown, and the factor from the stored value: in millimetres, in inches, and for an axis that
// turns.
struct ShownUnit
{
    const char* text = "";
    double factor = 1;
    const char* inchText = text;
    double inchFactor = factor;
    const char* turningText = nullptr; // null: an element of the field is no axis
};

namespace Units
{
constexpr double inch = 1 / mmPerInch;
constexpr ShownUnit length{"mm", 1, "in", inch, "°"};
constexpr ShownUnit feed{"mm/min", 1, "in/min", inch, "°/min"};
constexpr ShownUnit perMinute{"mm/min", 60, "in/min", 60 * inch, "°/min"}; // stored per second
constexpr ShownUnit perSecond{"mm/s", 1, "in/s", inch, "°/s"};
constexpr ShownUnit acceleration{"mm/s²", 1, "in/s²", inch, "°/s²"};
constexpr ShownUnit steps{"st/mm", 1, "st/in", 1 / inch, "st/°"};
constexpr ShownUnit radians{"°", 180 / pi}; // shown as degrees
}

// What can be typed, as it is shown; the interval is that in millimetres. The limits and the default that are not given are
// those of the settings: the default converted to what is shown, the limits as they stand there.
struct NumberRange
{
    static constexpr double ofSettings = std::numeric_limits<double>::quiet_NaN();

    double interval, step, dragRange;
    double low = ofSettings, high = ofSettings, defaultValue = ofSettings;
};

// One control of a page, the field that it edits and its place. The functions return the row to set more of it.
struct SettingsPageRow
{
    SettingsPageRow& Caption (const juce::String& text); // in place of the key's with a colon
    SettingsPageRow& Width (int pixels);
    SettingsPageRow& Size (int buttonWidth);             // of a button
    SettingsPageRow& ItemText (juce::juce_wchar letter); // of a toggle, where no translation is wanted
    SettingsPageRow& Indent (int newX);
    SettingsPageRow& Beside (int newX); // in the line above, so far from where the lines begin
    SettingsPageRow& OnChange (std::function<void()> action);
    SettingsPageRow& Enabled (bool enabled);
    SettingsPageRow& Values (std::vector<int> newValues); // of the items, in place of 0, 1, ...
    // Of a toggle that is on for one value alone (a negative one: for all of them). A click that turns it off stores the other.
    SettingsPageRow& OnlyFor (int value, int otherwise);
    SettingsPageRow& Menu (const juce::String& text, std::function<void()> action); // an item in a number's menu

    std::unique_ptr<juce::Component> control;
    MyBaseComp* widget = nullptr; // the same
    SettingField field;
    double factor = 1;             // from the stored to the shown value
    std::vector<int> values;       // of the items, in their order; of a toggle off and on
    bool onlyForLast = false;      // a toggle is off for any value but that of "on"
    std::function<void()> show;    // takes the value from the record
    std::function<void()> changed; // the record has a new value, or the button was pressed
    std::vector<std::function<void()>> menu;
    int x = 0;
    bool beside = false; // of the row before
};

/**
    A page of the settings window. Its constructor adds rows, which show the edited copy of the settings and write each change
    into it at once. A page has code of its own only for its own rules.

    Captions and items are keys of the translation below that of the page. One with "@" in front is a whole key.
*/
class Form_SettingsBase : public juce::Component, public MyBaseComp::Listener
{
public:
    Form_SettingsBase (Form_Settings& window, const juce::String& path);

    void TakeTyped();                                                       // a number typed and not confirmed counts
    virtual void SetArea (int width, int) { setSize (width, getHeight()); } // what the window has for it
    void resized() override;

protected:
    using S = SettingsStruct;
    using Row = SettingsPageRow;
    using Choices = std::vector<std::pair<juce::String, int>>; // text and stored value

    void Title (const juce::String& key);
    void TextsBelow (const char* newKeys) { keys = newKeys; } // in the translation, in place of the page's path
    void Separator();
    Row& Heading (const char* key, const char* suffix = "");
    MyLabel& Label (const juce::String& text);
    MyLabel& Label (const juce::String& text, const juce::Font& font);
    Row& Number (const char* caption, SettingField field, const NumberRange& range, const ShownUnit& unit = {});
    // Only a typed 0 leads to 0, and only where the range begins with it.
    Row& Positive (const char* caption, SettingField field, const NumberRange& range, const ShownUnit& unit);
    Row& Choice (const char* caption, SettingField field, const Choices& choices);
    Row& Options (const char* caption, SettingField field, const std::vector<const char*>& items, int itemWidth = 110);
    Row& Toggle (const char* caption, SettingField field, const char* item = "", int itemWidth = 110);
    Row& Text (const char* caption, SettingField field);
    Row& Lines (const char* caption, SettingField field, int height);
    Row& Address (const char* caption, SettingField field);
    Row& Colour (const char* caption, SettingField field, bool withAlpha = false);
    Row& Button (const char* text, std::function<void()> pressed);
    // The action of a row that changes others.
    std::function<void()> Changing (std::function<void (SettingsStruct&)> change);
    void ColoursFromScheme (void (*match) (SettingsStruct&)); // a heading, and a button that takes them over
    // One of three side by side; the caption stands before the first. Returns the row.
    Row& Triple (Row& row, int column, const char* caption, juce::juce_wchar letter);
    // X, Y and Z side by side
    void Point (const char* caption, SettingField first, const NumberRange& range, const ShownUnit& unit = {});

    template <typename Widget>
    Row& Add (const char* caption, std::unique_ptr<Widget> widget)
    {
        auto* component = widget.get();
        return Add (caption, *component, std::move (widget));
    }

    juce::String Translated (const char* key) const;
    // Two toggles, towards minus (which is returned) and towards plus at x + 40.
    Row& Direction (SettingField field, int x);
    // With a way to take the upper limit of Z over. x: beside a toggle that has the caption.
    void SafeHeight (SettingField field, int x = 0);
    static Choices Axes();             // none (-1) and the nine axes
    static Choices Numbers (int last); // none (0) and the numbers from 1 on
    void ShowAll();                    // the copy has changed
    bool InInches() const { return settings.units == 1; }
    void PlaceTitle();
    void Relayout() { resized(); } // after rows were shown or hidden

    Form_Settings& window;
    SettingsStruct& settings; // the edited copy

private:
    Row& Add (const char* caption, MyBaseComp& widget, std::unique_ptr<juce::Component> control);
    template <typename Editor>
    Row& AddText (const char* caption, SettingField field);
    Row& RowOf (const MyBaseComp* widget) const;
    void Take (Row& row, double value);

    void Clicked (MyBaseComp* widget) override;
    void IntValueChanged (MyBaseComp* widget, int value) override;
    void DoubleValueChanged (MyBaseComp* widget, double value) override;
    void TextValueChanged (MyBaseComp* widget, const juce::String& text) override;
    void MultiValueChanged (MyBaseComp* widget, int item, bool state) override;

    juce::String keys;
    juce::Label title;
    std::vector<std::unique_ptr<Row>> rows;
};
