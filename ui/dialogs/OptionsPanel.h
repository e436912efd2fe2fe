#pragma once

#include "ui/widgets/Panels.h"
#include "ui/widgets/Sliders.h"

// Base of the options dialogs: a heading, and fields that show values of the record and write them back at once. After each
// change Tidy makes the record consistent, then every box shows what it holds now.
class OptionsPanel : public Comp_WithButtons, private MyBaseComp::Listener
{
public:
    void OnOK() override {}
    void ResizedContent (juce::Rectangle<int> area) override;

protected:
    using Condition = std::function<bool()>;
    using Place = juce::Rectangle<int>; // below the heading
    struct Range
    {
        double minimum, maximum, interval, step, drag, preset;
    };

    OptionsPanel (const juce::String& name, const juce::String& heading, int width, int height);

    // A caption stands left of its field, the text right of the box.
    void AddBox (Place place, const juce::String& caption, const juce::String& text, bool& value, Condition isEnabled = {});
    void AddBox (Place place, const juce::String& caption, const juce::String& text, Condition isOn,
                 std::function<void (bool)> set, Condition isEnabled = {});
    // A value beyond the range stays as it is until the field is changed.
    void AddNumber (Place place, const juce::String& caption, double& value, const Range& range, Condition isEnabled = {});
    void AddNumber (Place place, const juce::String& caption, double value, std::function<void (double)> set, const Range& range,
                    Condition isEnabled = {});
    // Shown in the user's units, with a range for each.
    void AddLength (Place place, const juce::String& caption, double& mm, const Range& metric, const Range& inches,
                    Condition isEnabled = {});
    void AddChoice (Place place, const juce::String& caption, std::initializer_list<std::pair<int, const char*>> items,
                    int chosen, std::function<void (int)> set, Condition isEnabled = {});
    void AddColour (Place place, int& argb, Condition isEnabled = {}); // can be taken from a picture of the dialog
    void AddHeading (Place place, const juce::String& text);
    void AddRule (Place place); // upright when it is higher than wide

    virtual void Tidy() {}
    void Update(); // once at the end of construction, then by itself

private:
    void MultiValueChanged (MyBaseComp* field, int item, bool state) override;
    void DoubleValueChanged (MyBaseComp* field, double value) override;
    void IntValueChanged (MyBaseComp* field, int value) override;
    void Changed (MyBaseComp* field, double value);
    void EnableWhen (juce::Component& field, Condition isEnabled);

    template <typename Field>
    Field& Add (Place place, const juce::String& caption);

    struct Row
    {
        std::unique_ptr<juce::Component> component;
        Place place;
    };
    std::vector<Row> rows;
    std::map<MyBaseComp*, std::function<void (double)>> setters;
    std::vector<std::function<void()>> updates;
    juce::Label headingLabel;
};
