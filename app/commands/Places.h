#pragma once

#include "core/Position.h"

// Places that several commands and windows offer, in machine coordinates and millimetres.

// The point that the camera sees now.
POSITION cameraPosition();

// Where the machine stands when the tool is at this corner of the loaded program's extents. Depending on the settings, the
// extents leave out the tool's offset.
POSITION toolAtCorner (const POSITION& corner);

// Whether the drawn path still fits the offsets. If not, the operator is told to redraw the program.
bool isPathCurrent();

// Where the machine stands at the end of the selected line. An axis that the program has not named by then stays where it is now.
// Invalid when no place is known.
POSITION selectedLinePosition();
