#pragma once

#include "geometry/Areas.h"

#include <map>

namespace Kestrovan
{
/**
    The band in which two sets of areas can meet. Only what lies in there is to be united, whatever it belongs to: outlines are
   cut at both edges of the band and closed along them, and joined again behind that.

         _____:__  :              :__  :              ________
        |     :  | :              |  | :             |        |
        |  A  : _|_:____    ->    | _|_:      ->     |        |____
        |     :|_|_:_B__|         ||_|_|             |         ____|
        |_____:__| :              |__| :             |________|

    Where two outlines are cut at one place, or one at a corner, it can't be told what belongs together. Then these return false.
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
