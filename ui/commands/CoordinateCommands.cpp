/*
 * Runs the commands that take coordinates from a dialog. RunScriptCommand has to agree first, then
 * the dialog is filled with the present values and opened, and its OK hands the command to
 * RunScriptCommandEx. The lock set by SetLock lasts from before the dialog is built until it
 * closes.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "ui/dialogs/CoordDialog.h"
#include "ui/widgets/DialogHost.h"

namespace
{
using namespace Command;

// What the dialog begins with, in display units; the rotation matters for coordinate systems only.
std::pair<POSITION, double> valuesNow (CommandID id)
{
    auto& machine = *Globals().machineState;
    machine.UpdatePositions(); // a run may have ended since the last tick
    const auto& state = Globals().program->state;
    // system points into the table, so the lock is held until the values are copied out.
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    const auto* system = state.coordSysTable.Find (state.coordSys);
    // Without a current system the rotation is 0, and the system offset below begins at zero.
    const double rotation = system != nullptr ? system->rotation : 0.0;
    const auto toDisplay = [] (const POSITION& mm) { return mm.MmToInch (showsInches()); };
    switch (id)
    {
        case machinePositionTo: return {machine.GetMotorUnitsPosition(), 0.0};
        case workOffsetTo: return {toDisplay (state.workOffset), 0.0};
        case systemOffsetTo: return {system != nullptr ? toDisplay (system->offsets) : POSITION::Zero(), rotation};
        case toolOffsetTo: return {toDisplay (state.toolOffset), 0.0};
        default: return {machine.GetWorkUnitsPosition(), rotation};
    }
}
}

bool CommandsCls::machine_CoordDialog (CommandID id)
{
    bool started = false;
    if (! RunScriptCommand (id, false, false, started) || ! makeWay())
        return false;
    Globals().SetLock (true);

    const auto* parent = GetCommand (GetCommand (id)->parentId);
    // The title is the name of the parent command without its trailing dots and blanks: "Set ..."
    // becomes "Set".
    const auto title = parent != nullptr ? parent->displayName.trimCharactersAtEnd (" .") : juce::String();
    auto* dialog =
        new Comp_Coord (title, id == systemTo || id == systemOffsetTo, id == machinePositionTo || id == systemOffsetTo);
    const auto [position, rotation] = valuesNow (id);
    dialog->SetPosition (position);
    dialog->GetSlider (Comp_Coord::rotation).SetValue (rotation);
    openDialog (dialog,
                [this, id] (int result)
                {
                    // Unlocked on Cancel too, and before the command runs.
                    Globals().SetLock (false);
                    bool ran = false;
                    // The dialog may close because the program ends, so uiUp is asked again.
                    if (result == DialogOK && Globals().uiUp)
                        RunScriptCommandEx (id, false, true, id != moveTo, ran);
                });
    return true;
}
