/*
 * Declares the dialog that aligns a program with a part by pairs of points. The dialog is itself
 * the model of its table: a row number is an index into `pairs`, and edits in a cell come back
 * through SetCell. The fitted transformation lives in `preview` until the dialog is closed with OK
 * or Cancel.
 */
#pragma once

#include "ui/dialogs/TransformDialog.h"

// In the units of the display.
struct PointPairStruct
{
    double SrcX = 0, SrcY = 0; // in the program
    double DstX = 0, DstY = 0; // on the machine
};

// Moves the program onto a part by points of the program and where they were found on the machine.
class Comp_Points : public Comp_Transforming, private juce::TableListBoxModel
{
public:
    Comp_Points();
    // `pairs` is declared after `table` and so is destroyed before it; without the model the table
    // can't ask for rows that are gone.
    ~Comp_Points() override { table.setModel (nullptr); }

    void OnOK() override { preview.Keep(); }
    void OnCancel() override { preview.TakeBack (MayChange()); }
    void OnButton (juce::Button* button) override;
    void ResizedContent (juce::Rectangle<int> area) override;
    void mouseDown (const juce::MouseEvent& event) override;

    void Copy() const;
    void Paste();
    void SetCell (int row, int column, const juce::String& text); // columns from 1 on

    struct Side
    {
        // The column of this side's X, counted from 1; its Y is in the next one. The sides
        // therefore begin at 1 and 3.
        explicit Side (int column) : firstColumn (column) {}

        const int firstColumn;
        juce::Label heading;
        MyComboBox place;
        juce::TextButton fillButton;
    };
    Side source{1}, destination{3};
    juce::TextButton addButton, updateButton, deleteButton, redrawButton, loadButton, saveButton;
    juce::TableListBox table;
    // The cells only show rounded copies of these, so code that changes them has to call Refresh
    // afterwards.
    std::vector<PointPairStruct> pairs;

private:
    class EditableTextCustomComponent;

    int getNumRows() override { return int (pairs.size()); }
    void paintRowBackground (juce::Graphics& g, int row, int width, int height, bool selected) override;
    void paintCell (juce::Graphics&, int, int, int, int, bool) override {} // the editors show the numbers
    juce::Component* refreshComponentForCell (int row, int column, bool selected, juce::Component* existing) override;
    void IntValueChanged (MyBaseComp* field, int id) override;

    PointPairStruct* GetSelected();
    POSITION ToSide (const Side& side, const POSITION& onMachine) const;
    void Fill (PointPairStruct& pair, const Side& side) const;
    void TakePointList (const Side& side);
    void Add();
    void Delete();
    void Refresh (int selectedRow);
    void SetPairs (const std::vector<POSITION>& points);
    juce::String GetText() const;
    void Save() const;
    bool ShowFit();
    bool CanFinish() override;

    TransformPreview preview;
};
