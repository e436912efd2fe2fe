#pragma once

#include "interpreter/state/ModalState.h"

namespace Interpreter
{

/**
    What the program's transformation does on the way to the machine. It moves the place where the tool cuts. The tool's own
    offset is no part of the program: were it scaled or turned too, each tool would cut at another depth.
*/
POSITION applyTransform (const ModalStateCls& state, const POSITION& machine);
POSITION undoTransform (const ModalStateCls& state, const POSITION& machine);

/** What the tool's offset adds to a place on the machine. */
POSITION toolOnMachine (const ModalStateCls& state);

/** How much the measured surface raises a place on the machine; its Z doesn't matter. 0 without one. */
double warpAt (const ModalStateCls& state, const POSITION& machine);

} // namespace Interpreter
