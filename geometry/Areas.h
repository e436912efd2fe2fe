#pragma once

#include "core/Job.h"

#include <polyclipping/clipper.hpp>

#include <vector>

namespace Kestrovan
{
// A piece of material, or one outline of it; those of holes run the other way round.
struct Area
{
    explicit Area (ClipperLib::Paths outlines);
    explicit Area (ClipperLib::Path outline);

    ClipperLib::Paths paths;
    ClipperLib::IntRect box; // top is the lowest Y
};
using Areas = std::vector<Area>;

bool contains (const ClipperLib::IntRect& a, const ClipperLib::IntRect& b);
bool meet (const ClipperLib::IntRect& a, const ClipperLib::IntRect& b);

// What an outline encloses when it is drawn in one go, whichever way round
Areas fill (const ClipperLib::Path& outline);
Areas combine (ClipperLib::ClipType operation, Areas a, Areas b);

// The outlines of all areas together, each as an area of its own. False when it was stopped.
bool unite (Areas& areas, const Progress& progress);
}
