#pragma once

#include "interpreter/state/CoordSysTable.h"
#include "ui/dialogs/TransformDialog.h"
#include "ui/widgets/Sliders.h"

// Edits a copy of the coordinate systems. Only OK gives the interpreter what was changed here, and saves all: programs and
// commands may set offsets while the window is open.
class Comp_CoordSys : public Comp_Transforming, private juce::ListBoxModel
{
public:
    Comp_CoordSys();
    ~Comp_CoordSys() override { list.setModel (nullptr); }

    void OnOK() override;
    void OnButton (juce::Button* button) override;
    void WindowShown() override;
    void ResizedContent (juce::Rectangle<int> area) override;

    MySlider number, rotation;
    MyTextEditor name;
    std::array<MySlider3, 3> offsets; // in display units
    juce::ListBox list;
    juce::TextButton addButton, updateButton, deleteButton, importButton, exportButton;

private:
    bool MayChange() const override { return IsAtRest(); }
    int getNumRows() override { return int (items.size()); }
    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected) override;
    void selectedRowsChanged (int row) override;
    juce::MouseCursor getMouseCursorForRow (int) override { return juce::MouseCursor::PointingHandCursor; }
    void DoubleValueChanged (MyBaseComp* field, double value) override;

    struct ListItem
    {
        CoordSysTableEntry now;
        CoordSysTableEntry before; // in the interpreter's table, without a number when it was made here
    };

    // Entries with a number of 0 or less are no coordinate systems: they are neither shown nor changed.
    void LoadFromTable (const CoordSysTable& table, bool imported);
    void ApplyToTable (CoordSysTable& table) const;
    MySlider& OffsetField (int axis);
    int RowOf (double wantedNumber) const; // -1: none
    void ShowItem (int row);
    void ReadFields (CoordSysTableEntry& item);
    bool HoldsNumbers(); // a field isn't 0
    void Add();
    void Update(); // the list takes what the fields hold
    void Delete();
    void Import();
    void Export();

    std::vector<ListItem> items; // by number
    int shown = -1;              // the number of the one in the fields; -1: none of the list
    std::vector<int> replaced;   // what was deleted or made anew here
    MyLabel systemHeading, offsetHeading;
    MySeparatorH line;
};
