#pragma once

#include "ui/tooltable/ToolFields.h"
#include "ui/widgets/Panels.h"

// Shows and edits the tool's fields of one table. What is typed goes into the record at once.
class ToolPage : public juce::Component, private MyBaseComp::Listener
{
public:
    using Edited = std::function<void (const ToolTableEntry& before)>;

    ToolPage (const ToolFields& fields, ToolTableEntry& tool, Edited edited);
    ~ToolPage() override;

    void Refresh(); // from the record
    void TakeTyped();
    void resized() override;

private:
    struct Row
    {
        const ToolField* field;
        std::unique_ptr<juce::Component> control;
        MyBaseComp* base; // the same, null for a picture
        std::function<void()> show;
    };

    Row MakeRow (const ToolField& field);
    Row MakeNumber (const ToolField& field);
    Row MakeName (const ToolField& field);
    Row MakeChoice (const ToolField& field);
    Row MakeToggles (const ToolField& field);
    Row MakeHeading (const ToolField& field);
    Row MakePicture (const ToolField& field);

    void DoubleValueChanged (MyBaseComp* control, double value) override;
    void IntValueChanged (MyBaseComp* control, int id) override;
    void MultiValueChanged (MyBaseComp* control, int item, bool state) override;
    void TextValueChanged (MyBaseComp* control, const juce::String& text) override;
    void Store (const MyBaseComp* control, double value);

    ToolTableEntry& tool;
    const Edited edited;
    std::vector<Row> rows;
};

juce::String toolTableText (const juce::String& key); // in the user's language
