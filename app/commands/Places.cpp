/*
 * Works out places from the motor position, the settings and the loaded program.
 */
#include "app/commands/Places.h"

#include "app/core/Globals.h"
#include "core/Vector.h"
#include "interpreter/run/Program.h"
#include "interpreter/state/TransformStep.h"
#include "motion/engine/MachineState.h"

POSITION cameraPosition()
{
    POSITION position = Globals().machineState->GetMotorPosition();
    double offset[3] = {};
    // The camera's offset varies with height, so it is interpolated between two offsets at the
    // present Z; Z itself stays.
    interpolateAtZ (Settings().cameraOffset1, Settings().cameraOffset2, offset, position.Z);
    position.X += offset[0];
    position.Y += offset[1];
    return position;
}

POSITION toolAtCorner (const POSITION& corner)
{
    return Settings().ui3DToolOff != 0 ? corner + Interpreter::toolOnMachine (Globals().program->state) : corner;
}

bool isPathCurrent()
{
    const auto& program = *Globals().program;
    // Without a program there is no path to be outdated, so no warning appears.
    const bool current = ! program.IsLoaded() || program.IsPathCurrent();
    if (! current)
        Globals().PostWarning (Translate ("The offsets have changed since the program was drawn. Redraw it first."));
    return current;
}

POSITION selectedLinePosition()
{
    POSITION selected = Globals().program->state.GetServices()->GetWindowValues().selectedPosition;
    // Filled up only when some axis is known, or the present place would pass for the line's end.
    return selected.HasAnyValid() ? selected.FillInvalid (Globals().machineState->GetMotorPosition()) : selected;
}
