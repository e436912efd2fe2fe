#pragma once

#include "ui/widgets/Panels.h"
#include "ui/widgets/Sliders.h"

// Asks for a value on each axis and which of them to set. OK leaves both with the application, where the script of the command
// that asked reads them.
class Comp_Coord : public Comp_WithButtons, private MyBaseComp::Listener
{
public:
    static constexpr int rotation = 9; // its row, behind those of the axes

    // onMachine: it asks for machine coordinates instead of the program's.
    Comp_Coord (const juce::String& title, bool withRotation, bool onMachine);

    MySlider& GetSlider (int row) { return rows[size_t (row)].value; } // in display units
    MyRadioButton& GetCheckBox (int row) { return rows[size_t (row)].given; }
    void SetPosition (const POSITION& position); // in display units; nothing when an axis has no value

    void OnOK() override;
    void ResizedContent (juce::Rectangle<int> area) override;

    MyComboBox source; // "Copy From"

private:
    struct Row
    {
        MySlider value;
        MyRadioButton given;
    };

    void IntValueChanged (MyBaseComp* field, int id) override;
    void DoubleValueChanged (MyBaseComp*, double) override { source.SetSelectedId (0); } // the same source copies again

    std::array<Row, rotation + 1> rows;
    const int rowCount;
    const bool onMachine;
};
