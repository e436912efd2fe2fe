#include "ui/tooltable/ToolTableDialog.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "ui/widgets/Colours.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/Drawing.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
constexpr int leastWidth = 660, leastHeight = 585;

ToolList readTools()
{
    const auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    return ToolList (state.toolTable);
}
}

Comp_ToolTable::Comp_ToolTable()
    : Comp_WithButtons (false, false), tools (readTools()), editor (edited, [this] { SelectTool (edited.number); })
{
    setName ("Tool Table");
    title = toolTableText ("Tool Table");
    SetFrameStyle (FrameNone);

    list.setModel (this);
    list.setRowHeight (18);
    list.setColour (juce::ListBox::backgroundColourId, juce::Colours::transparentBlack);
    list.addMouseListener (this, true); // for the menu
    addAndMakeVisible (list);
    addAndMakeVisible (editor);
    // clang-format off
    const std::pair<MyTextButton*, const char*> buttons[] = {
        {&addButton, "Add"}, {&updateButton, "Update"}, {&deleteButton, "Delete"}, {&importButton, "Import ..."}, {&exportButton, "Export ..."}};
    // clang-format on
    for (const auto& [button, key] : buttons)
    {
        button->setButtonText (toolTableText (key));
        button->setWantsKeyboardFocus (false);
        button->addListener (this);
        addAndMakeVisible (button);
    }
    ShowButtons();
    setSize (leastWidth, leastHeight);
}

void Comp_ToolTable::OnOK()
{
    Update();
    auto typed = edited;
    typed.number = shown.number;
    if (addButton.isEnabled() && typed.FormatLine() != shown.FormatLine())
        Add(); // a new tool, though nobody has pressed the button
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    const int inHand[] = {state.currentTool, state.toolOffsetTool};
    // A tool that wasn't listed may have been measured: the zeros of its new entry don't change its length.
    const POSITION before[] = {state.toolTable.GetOffset (inHand[0]).ValidOrZero(),
                               state.toolTable.GetOffset (inHand[1]).ValidOrZero()};
    tools.ApplyTo (state.toolTable);
    if (! Globals().commands->IsControllerRunning())
    {
        for (int i = 0; i < 2; ++i)
        {
            POSITION typed = state.toolTable.GetOffset (inHand[i]);
            for (int axis = 0; axis < axisCount; ++axis)
                if (typed.values[axis] == before[i].values[axis])
                    typed.values[axis] = Interpreter::ModalStateCls::notSet;
            if (typed.HasAnyValid())
                state.FollowToolTable (inHand[i], typed);
        }
        state.WriteParameterFile();
    }
    state.toolTable.SetChanged (true); // redraws the tool
    state.SaveToolTable();
}

// ---- The list ----

const ToolTableEntry* Comp_ToolTable::ToolOf (int row) const
{
    const auto& all = tools.GetTools();
    return row >= 0 && row < int (all.size()) ? &all[size_t (row)] : nullptr;
}

void Comp_ToolTable::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    const auto textColour = list.findColour (juce::ListBox::textColourId);
    g.setColour (textColour);
    if (selected)
    {
        g.fillRect (2, 2, width - 4, height - 4);
        g.setColour (contrastColourForSettings (textColour, 70));
    }
    g.setFont (makeFont (14.0f));
    const auto* tool = ToolOf (row);
    g.drawFittedText (tool != nullptr ? juce::String (tool->number) + " : " + juceStringFromStdString (tool->name)
                                      : juce::String ("???"),
                      6, 0, width - 8, height, juce::Justification::centredLeft, 1);
}

void Comp_ToolTable::selectedRowsChanged (int row)
{
    Update();
    if (const auto* tool = ToolOf (row))
        Show (*tool);
    else
    {
        ToolTableEntry empty;
        empty.number = edited.number;
        Show (empty);
        shown.number = -1;
    }
    ShowButtons();
}

void Comp_ToolTable::Show (const ToolTableEntry& tool)
{
    edited = tool;
    editor.RefreshPages();
    shown = edited;
}

void Comp_ToolTable::SelectTool (int number)
{
    if (updating)
        return; // a number that was typed, not confirmed
    const int row = number > 0 ? tools.RowOf (number) : -1;
    list.setSelectedRows ({}, juce::dontSendNotification);
    edited.number = number;
    if (row >= 0)
        list.selectRow (row);
    else
        selectedRowsChanged (-1);
}

void Comp_ToolTable::ShowButtons()
{
    const bool selected = ToolOf (list.getSelectedRow()) != nullptr;
    updateButton.setEnabled (selected);
    deleteButton.setEnabled (selected);
    addButton.setEnabled (! selected && edited.number >= 0 && edited.number <= ToolList::lastNumber);
}

// ---- The buttons ----

void Comp_ToolTable::OnButton (juce::Button* button)
{
    const std::pair<juce::Button*, std::function<void()>> actions[] = {{&addButton, [this] { Add(); }},
                                                                       {&updateButton, [this] { Update(); }},
                                                                       {&deleteButton, [this] { Delete(); }},
                                                                       {&importButton, [this] { Import(); }},
                                                                       {&exportButton, [this] { Export(); }}};
    for (const auto& [of, act] : actions)
        if (of == button)
            act();
}

void Comp_ToolTable::Add()
{
    if (edited.number < 0 || edited.number > ToolList::lastNumber || tools.RowOf (edited.number) >= 0)
        return addButton.setEnabled (false);
    tools.Store (edited);
    list.updateContent();
    list.selectRow (tools.RowOf (edited.number));
}

void Comp_ToolTable::Update()
{
    {
        const juce::ScopedValueSetter<bool> guard (updating, true);
        editor.TakeTyped();
    }
    auto tool = edited;
    tool.number = shown.number;
    const int row = tools.RowOf (tool.number);
    if (row < 0 || tool.number > ToolList::lastNumber || tool.FormatLine() == shown.FormatLine())
        return;
    tools.Store (tool);
    shown = tool;
    list.repaintRow (row);
}

void Comp_ToolTable::Delete()
{
    const int row = list.getSelectedRow();
    if (ToolOf (row) != nullptr)
        tools.Remove (row);
    list.setSelectedRows ({}, juce::dontSendNotification);
    list.updateContent();
    list.repaint();
    selectedRowsChanged (-1);
}

// ---- Layout ----

void Comp_ToolTable::WindowShown()
{
    if (auto* window = GetDocumentWindow())
    {
        window->setResizable (true, true);
        window->setResizeLimits (leastWidth, leastHeight, 10000, 10000);
    }
}

void Comp_ToolTable::ResizedContent (juce::Rectangle<int> area)
{
    constexpr int buttonWidth = 70, buttonHeight = 26, buttonStep = 80;
    importButton.setBounds (area.getX() + 5, okButton.getY(), buttonWidth, buttonHeight);
    exportButton.setBounds (area.getX() + 5 + buttonStep, okButton.getY(), buttonWidth, buttonHeight);

    // The list takes what a wider window gives.
    const auto& s = Settings();
    const int editorWidth = leastWidth - int (2 * (float (s.uiGap) + s.uiOutlineThick)) - 176;
    auto right = area.removeFromRight (editorWidth);
    list.setBounds (area.withTrimmedRight (6).withTrimmedBottom (8));
    auto strip = right.removeFromBottom (42).translated (0, 8);
    editor.setBounds (right);
    for (auto* button : {&addButton, &updateButton, &deleteButton})
    {
        button->setBounds (strip.getX(), strip.getY(), buttonWidth, buttonHeight);
        strip.removeFromLeft (buttonStep);
    }
}

void Comp_ToolTable::paint (juce::Graphics& g)
{
    Comp_WithButtons::paint (g);
    const auto& s = Settings();
    drawRoundedBox (g, list.getBounds(), juce::Colour (s.uiColorOutline), juce::Colour (s.uiColorMain),
                    juce::jmin (6.0f, s.uiOutlineRadius), s.uiOutlineThick);
}
