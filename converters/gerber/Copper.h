#pragma once

#include "converters/gerber/GerberFile.h"
#include "geometry/Areas.h"
#include "geometry/PolyList.h"

namespace Gerber
{
using Kestrovan::Area;
using Kestrovan::Areas;
using Kestrovan::Progress;

struct CopperParts
{
    bool regions = true, tracks = true, pads = true, holes = true; // holes of the pads
};

// Both report the part that is done; a progress of false stops them, and they return false.

// All that a board draws and clears, in its order: each piece with its holes.
bool mergeCopper (const Board& board, const CopperParts& parts, Areas& copper, const Progress& progress);
// The copper grown by a distance, as outlines that a tool can follow. Holes shrink.
bool growCopper (const Areas& copper, double distance, double tolerance, ClipperLib::Paths& outlines, const Progress& progress);

ClipperLib::Path toPath (const Outline& outline, Point offset = {});
}
