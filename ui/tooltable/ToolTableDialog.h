#pragma once

#include "ui/tooltable/ToolEditor.h"
#include "ui/tooltable/ToolList.h"

// Edits a copy of the tool table. Only OK gives the changes to the interpreter and saves them.
class Comp_ToolTable : public Comp_WithButtons, private juce::ListBoxModel
{
public:
    Comp_ToolTable();
    ~Comp_ToolTable() override { list.setModel (nullptr); }

    void OnOK() override;
    void OnButton (juce::Button* button) override;
    void WindowShown() override;
    void ResizedContent (juce::Rectangle<int> area) override;
    void paint (juce::Graphics& g) override;
    void mouseDown (const juce::MouseEvent& event) override;

    void SelectTool (int number); // none: an empty record of that number, to be added
    void CopyTool() const;
    void PasteTool();

    ToolList tools;
    ToolTableEntry edited; // what the pages show
    juce::ListBox list;
    Comp_ToolTableTab editor;
    MyTextButton addButton, updateButton, deleteButton, importButton, exportButton;

private:
    int getNumRows() override { return int (tools.GetTools().size()); }
    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected) override;
    void selectedRowsChanged (int row) override;
    juce::MouseCursor getMouseCursorForRow (int) override { return juce::MouseCursor::DraggingHandCursor; }

    const ToolTableEntry* ToolOf (int row) const; // null: no such row
    void Show (const ToolTableEntry& tool);
    void ShowButtons();
    void Add();
    void Update(); // the list takes what was changed in the fields
    void Delete();
    void Import();
    void Export();

    ToolTableEntry shown; // as the fields got it; without a number when the list doesn't have it
    bool updating = false;
};
