#pragma once

#include "geometry/Areas.h"

#include <map>

namespace Kestrovan
{
/**
    The band in which two sets of areas can meet. Only their parts inside the band have to be united: Cut cuts the outlines at
    both edges of the band and closes them along these edges; after the union, Join joins them again.

         _____:__  :              :__  :              ________
        |     :  | :              |  | :             |        |
        |  A  : _|_:____    ->    | _|_:      ->     |        |____
        |     :|_|_:_B__|         ||_|_|             |         ____|
        |_____:__| :              |__| :             |________|

    Both return false where two outlines are cut at the same point, or one at its corner: then it can't be told which pieces
    belong together.
*/
class Seam
{
public:
    explicit Seam (const ClipperLib::IntRect& overlap);

    bool Cut (const Areas& areas, Areas& inside);
    bool Join (Areas& united);

private:
    // Pieces of outlines from one cut to the next, both included, by the place where they begin
    using Place = std::pair<ClipperLib::cInt, ClipperLib::cInt>;
    using Pieces = std::map<Place, ClipperLib::Path>;

    static Place PlaceOf (const ClipperLib::IntPoint& p) { return {p.X, p.Y}; }
    ClipperLib::cInt Across (const ClipperLib::IntPoint& p) const { return upright ? p.X : p.Y; }
    ClipperLib::cInt Along (const ClipperLib::IntPoint& p) const { return upright ? p.Y : p.X; }
    bool IsInside (const ClipperLib::IntPoint& p) const { return Across (p) > low && Across (p) < high; }
    bool IsCut (const ClipperLib::IntPoint& p) const { return Across (p) == low || Across (p) == high; }

    bool AddCuts (const ClipperLib::Path& outline, ClipperLib::Path& cut) const;
    std::vector<ClipperLib::Path> Split (const ClipperLib::Path& cut) const;
    bool CloseAlongEdges (Pieces& inside) const;

    const bool upright;
    const ClipperLib::cInt low, high;
    Areas apart; // whole outlines beside the band
    Pieces outside;
};
}
