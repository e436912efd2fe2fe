/*
 * Fills a row for each axis, and optionally one for rotation, either by hand or from a chosen
 * source. Choosing a source goes through IntValueChanged to positionOf, which returns a position
 * in display units, and SetPosition copies it into the rows. An invalid position stands for
 * "nothing to copy" along that whole path. OnOK converts the linear values to millimetres and
 * stores values and check marks in the globals.
 */
#include "ui/dialogs/CoordDialog.h"

#include "app/commands/Places.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"

namespace
{
enum Source
{
    // Starts at 1 because a combo box uses 0 for no selection, which is also what editing a value
    // sets.
    Zero = 1,
    MachinePosition,
    WorkPosition,
    WorkOffset,
    ProgramExtents,
    ProgramCentre,
    SelectedLine
};

POSITION toDisplay (const POSITION& mm)
{
    return mm.MmToInch (showsInches());
}

// In machine coordinates
POSITION programCorner (bool upper)
{
    Interpreter::ProgramSummary summary;
    double size;
    int lines;
    // Without results the corner is invalid, and SetPosition then leaves the rows as they are.
    if (! Globals().program->GetResults (summary, size, lines))
        return POSITION::Invalid();
    return toolAtCorner (upper ? summary.maxFeed : summary.minFeed);
}

// For the display. Places of the program are given in the coordinates that the dialog asks for.
POSITION positionOf (int source, bool onMachine)
{
    auto& machine = *Globals().machineState;
    // Places of the program arrive in machine coordinates and in millimetres. The change to work
    // coordinates has to come before the change of units.
    const auto ofProgram = [onMachine] (const POSITION& place)
    { return toDisplay (onMachine ? place : Globals().program->state.ToWork (place)); };
    switch (source)
    {
        case Zero: return POSITION::Zero();
        case MachinePosition: return machine.GetMotorUnitsPosition();
        case WorkPosition: return machine.GetWorkUnitsPosition();
        case WorkOffset:
        {
            auto& state = Globals().program->state;
            // The returned copy is made while the lock is held, so the offset can't change halfway
            // through.
            const std::lock_guard<Interpreter::StateLock> guard (state.lock);
            return toDisplay (state.workOffset);
        }
        case ProgramExtents: return ofProgram (programCorner (false));
        // The middle of the two corners: 10 and 30 on an axis give 20. It is taken in machine
        // coordinates and converted afterwards.
        case ProgramCentre: return ofProgram ((programCorner (false) + programCorner (true)) / 2.0);
        case SelectedLine: return ofProgram (selectedLinePosition());
        default: return POSITION::Invalid();
    }
}
}

// The array has ten rows in either case; rowCount decides how many are set up and laid out. The
// rotation row comes last, so leaving it out doesn't shift the others.
Comp_Coord::Comp_Coord (const juce::String& name, bool withRotation, bool onMachine)
    : Comp_WithButtons (false, false), rowCount (withRotation ? 10 : 9), onMachine (onMachine)
{
    setName (name);
    title = name;
    for (int i = 0; i < rowCount; ++i)
    {
        auto& [value, given] = rows[size_t (i)];
        // The letters follow the row index: row 4 is B, and row 9, the rotation, is R.
        value.SetCaption (juce::String::charToString (juce::juce_wchar ("XYZABCUVWR"[i])) + ":");
        value.SetRange (-100000, 100000, 0.0001, 1, 100, std::numeric_limits<double>::quiet_NaN());
        value.SetValue (0);
        value.SetListener (this);
        given.setName (value.getName());
        given.AddItem ({}, false, false, 25)->setWantsKeyboardFocus (true);
        addAndMakeVisible (value);
        addAndMakeVisible (given);
    }

    source.SetCaption (Translate ("DlgCoord/Copy From") + ":");
    const auto offer = [this] (Source id, const char* text)
    { source.addItem (Translate (juce::String ("DlgCoord/") + text), id); };
    offer (Zero, "Zero");
    offer (MachinePosition, "Machine Position");
    offer (WorkPosition, "Work Position");
    offer (WorkOffset, "Work Offset");
    // What is offered is settled once, when the dialog is built. The sources of the program need a
    // loaded one, and the line also needs a valid position.
    if (Globals().IsProgramLoaded())
    {
        offer (ProgramExtents, "G-Code Extents");
        offer (ProgramCentre, "G-Code Center");
        if (selectedLinePosition().IsValid())
            offer (SelectedLine, "G-Code Line");
    }
    source.SetListener (this);
    addAndMakeVisible (source);
    setSize (280, withRotation ? 463 : 430);
}

void Comp_Coord::SetPosition (const POSITION& position)
{
    // Covers the nine axes; the rotation row keeps its value.
    if (position.IsValid())
        for (int axis = 0; axis < rotation; ++axis)
            GetSlider (axis).SetValue (position[unsigned (axis)]);
}

void Comp_Coord::IntValueChanged (MyBaseComp* field, int id)
{
    // Extents and centre are copied only while the path is current. For the other sources that
    // doesn't matter. An id of 0 gives an invalid position, so clearing the selection changes no
    // row.
    const bool needsExtents = id == ProgramExtents || id == ProgramCentre;
    if (field == &source && (! needsExtents || isPathCurrent()))
        SetPosition (positionOf (id, onMachine));
}

void Comp_Coord::OnOK()
{
    auto& globals = Globals();
    for (int axis = 0; axis < rotation; ++axis)
    {
        const double value = GetSlider (axis).GetExactValue();
        // Rotary axes are stored as entered, since a change of length units doesn't apply to them.
        // With inches shown, 2 on a linear axis becomes 50.8.
        globals.coord[unsigned (axis)] = isRotaryAxis (axis) ? value : displayUnitsToMm (value);
        // A value is stored even when its box isn't ticked, so a reader has to look at this flag
        // as well.
        globals.coordEnabled[unsigned (axis)] = GetCheckBox (axis).GetState (0);
    }
    globals.coordRotation = GetSlider (rotation).GetExactValue();
    globals.coordRotationEnabled = GetCheckBox (rotation).GetState (0);
}

void Comp_Coord::ResizedContent (juce::Rectangle<int> area)
{
    constexpr int left = 80, width = 150, height = 22, gap = 11;
    int y = area.getY() + 8;
    for (int i = 0; i < rowCount; ++i)
    {
        if (i == rotation)
            y += 5;
        auto& [value, given] = rows[size_t (i)];
        value.setBounds (left, y, width, height);
        given.setBounds (left + width + 3, y, 25, 25);
        y += height + gap;
    }
    // The loop leaves y one gap below the last row. Taking that back and adding 6 puts the box at
    // 300 for nine rows when the area starts at 0: 8 + 9 * 33 - 11 + 6.
    source.setBounds (left, y - gap + 6, width, height);
}
