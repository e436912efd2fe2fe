#pragma once

#include "core/Position.h"

// Places that several commands and windows offer, in machine coordinates and millimetres.

// Where the camera looks while the machine stands as it does.
POSITION cameraPosition();

// A corner of the loaded program's extents comes without the tool when its path is drawn so: this is where the machine stands
// when the tool is there.
POSITION toolAtCorner (const POSITION& corner);

// Tells the operator when not: offsets have changed since, and the extents are those of the old place.
bool isPathCurrent();

// The tool at the end of the selected line: an axis that the program has not named by then stays where it is. Invalid without
// a known place.
POSITION selectedLinePosition();
