#include "ui/tooltable/ToolPage.h"

#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "ui/tooltable/ToolPictures.h"
#include "ui/widgets/Sliders.h"

namespace
{
constexpr int choiceId = 1000; // of the code 0: the toolkit keeps 0 for nothing chosen

// "Parameter 3" is one word and a number in every language.
juce::String caption (const char* key)
{
    const juce::String text (key);
    const auto word = text.trimCharactersAtEnd (" 0123456789");
    return toolTableText (word) + text.substring (word.length()) + ":";
}

double intervalOf (const ToolField& field)
{
    const double interval = field.range.interval;
    return field.IsLength() && showsInches() ? intervalInInches (interval) : interval;
}

juce::String unitsOf (const ToolField& field)
{
    const auto units = juce::String::fromUTF8 (field.units);
    return field.IsLength() ? displayUnitsText() + units.substring (2) : units;
}
}

juce::String toolTableText (const juce::String& key)
{
    return Translate ("DlgToolTable/" + key);
}

ToolPage::ToolPage (const ToolFields& fields, ToolTableEntry& tool, Edited edited) : tool (tool), edited (std::move (edited))
{
    for (const auto& field : fields)
    {
        rows.push_back (MakeRow (field));
        addChildComponent (*rows.back().control);
    }
}

ToolPage::~ToolPage() = default;

// ---- Controls ----

ToolPage::Row ToolPage::MakeRow (const ToolField& field)
{
    switch (field.control)
    {
        case ToolControl::Heading:
        case ToolControl::TypeName: return MakeHeading (field);
        case ToolControl::Name: return MakeName (field);
        case ToolControl::Number:
        case ToolControl::Display: return MakeNumber (field);
        case ToolControl::Choice: return MakeChoice (field);
        case ToolControl::Toggles: return MakeToggles (field);
        case ToolControl::Picture:
        case ToolControl::Drawing: return MakePicture (field);
        case ToolControl::Line: break;
    }
    auto line = std::make_unique<MySeparatorH>();
    auto* base = line.get();
    return {&field, std::move (line), base, [] {}};
}

ToolPage::Row ToolPage::MakeHeading (const ToolField& field)
{
    auto label = std::make_unique<MyLabel>();
    auto* shown = label.get();
    label->SetCaption ({});
    label->SetText (toolTableText (field.caption));
    if (field.control == ToolControl::Heading)
        return {&field, std::move (label), shown, [] {}};
    return {&field, std::move (label), shown,
            [this, shown]
            {
                if (tool.type > ToolUnknown && tool.type < toolTypeCount)
                    shown->SetText (ToolTypeNames[tool.type]);
            }};
}

ToolPage::Row ToolPage::MakeNumber (const ToolField& field)
{
    auto slider = std::make_unique<MySlider>();
    auto* shown = slider.get();
    const auto& range = field.range;
    slider->SetCaption (caption (field.caption));
    slider->SetUnitsText (unitsOf (field));
    slider->SetRange (range.minimum, range.maximum, intervalOf (field), range.step, range.drag, 0);
    slider->SetValue (0);
    if (field.control == ToolControl::Number)
        slider->SetListener (this);
    else
        slider->setEnabled (false);
    return {&field, std::move (slider), shown,
            [this, shown, &field]
            {
                const double value = field.value.get (tool);
                shown->SetValue (field.IsLength() ? mmToDisplayUnits (value) : value);
            }};
}

ToolPage::Row ToolPage::MakeName (const ToolField& field)
{
    auto editor = std::make_unique<MyTextEditor>();
    auto* shown = editor.get();
    editor->SetCaption (caption (field.caption));
    editor->setInputRestrictions (63);
    editor->SetListener (this);
    return {&field, std::move (editor), shown, [this, shown] { shown->SetText (juceStringFromStdString (tool.name)); }};
}

ToolPage::Row ToolPage::MakeChoice (const ToolField& field)
{
    auto box = std::make_unique<MyComboBox>();
    auto* shown = box.get();
    box->SetCaption (caption (field.caption));
    box->SetListener (this);
    return {&field, std::move (box), shown,
            [this, shown, &field, listed = std::vector<const char*>()]() mutable
            {
                const auto choices = field.choices (tool.type);
                std::vector<const char*> texts;
                for (const auto& choice : choices)
                    texts.push_back (choice.text);
                if (texts != listed) // an open list stays as it is
                {
                    listed = texts;
                    shown->clear (juce::dontSendNotification);
                    for (const auto& choice : choices)
                        if (choice.text != nullptr)
                            shown->addItem (choice.text, choiceId + choice.code);
                        else
                            shown->addSeparator();
                }
                shown->SetSelectedId (choiceId + int (field.value.get (tool)));
            }};
}

ToolPage::Row ToolPage::MakeToggles (const ToolField& field)
{
    auto group = std::make_unique<MyRadioButton>();
    auto* shown = group.get();
    group->SetCaption (caption (field.caption));
    const auto choices = field.choices (ToolUnknown);
    for (const auto& choice : choices)
        group->AddItem (*choice.text != 0 ? toolTableText (choice.text) : juce::String(), false, choices.size() > 1, field.width);
    group->SetListener (this);
    return {&field, std::move (group), shown,
            [this, shown, &field]
            {
                const int value = int (field.value.get (tool));
                for (int item = 0; item < shown->GetCount(); ++item)
                    shown->SetState (item, shown->GetCount() > 1 ? item == value : value != 0);
            }};
}

ToolPage::Row ToolPage::MakePicture (const ToolField& field)
{
    auto picture = std::make_unique<MyImage>();
    auto* shown = picture.get();
    return {&field, std::move (picture), nullptr,
            [this, shown, &field, type = -1]() mutable
            {
                if (type == tool.type)
                    return;
                type = tool.type;
                shown->SetImage (field.control == ToolControl::Picture ? getToolPicture (type) : getToolDrawing (type));
                shown->repaint();
            }};
}

void ToolPage::Refresh()
{
    for (auto& row : rows)
    {
        row.show();
        row.control->setVisible (row.field->IsShownFor (tool.type));
    }
    resized();
}

void ToolPage::TakeTyped()
{
    for (auto& row : rows)
        if (auto* slider = dynamic_cast<MySlider*> (row.base))
            slider->HideEditor (false);
}

void ToolPage::resized()
{
    constexpr int top = 7, scrollBar = 18, lineGap = 3, unitsWidth = 100;
    const int left = juce::jmin (getWidth(), Settings().uiGap);
    const int right = juce::jmax (left, getWidth() - scrollBar);
    int y = top;
    for (auto& row : rows)
    {
        if (! row.control->isVisible())
            continue;
        const auto& field = *row.field;
        const int x = left + field.x;
        if (field.control == ToolControl::Line)
            y += lineGap;
        const bool toggles = field.control == ToolControl::Toggles;
        const int width = field.width == 0 || toggles ? right - x : field.width;
        const int height = row.base != nullptr ? row.base->height : static_cast<MyImage&> (*row.control).image.getHeight();
        row.control->setBounds (x, y, width, height);
        if (field.control == ToolControl::Number || field.control == ToolControl::Display)
            row.base->GetUnitsLabel().setBounds (x + width - 4, y, unitsWidth, height);
        if (field.gap >= 0)
            y += height + field.gap;
    }
}

// ---- What the user changes ----

void ToolPage::Store (const MyBaseComp* control, double value)
{
    const auto row = std::find_if (rows.begin(), rows.end(), [control] (const Row& each) { return each.base == control; });
    const auto before = tool;
    row->field->value.set (tool, row->field->IsLength() ? displayUnitsToMm (value) : value);
    edited (before);
}

void ToolPage::DoubleValueChanged (MyBaseComp* control, double value)
{
    Store (control, value);
}

void ToolPage::IntValueChanged (MyBaseComp* control, int id)
{
    Store (control, juce::jmax (0, id - choiceId));
}

void ToolPage::MultiValueChanged (MyBaseComp* control, int item, bool state)
{
    if (static_cast<MyRadioButton*> (control)->GetCount() == 1)
        Store (control, state ? 1 : 0);
    else if (state)
        Store (control, item);
}

void ToolPage::TextValueChanged (MyBaseComp*, const juce::String& text)
{
    tool.name = text.toStdString();
}
