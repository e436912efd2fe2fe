#pragma once

#include "core/Position.h"
#include "core/Vector.h"

#include <vector>

namespace Interpreter
{

/** Measured heights of a surface that is not flat, and the Z corrections between them. */
class WarpPointsCls
{
public:
    void Clear() { points.clear(); }
    void Add (const POSITION& point) { points.push_back (point); }
    bool IsValid() const { return points.size() >= 3; }
    int GetCount() const { return (int) points.size(); }
    POSITION GetPoint (int index) const; // every axis unset outside the list
    void CopyFrom (const WarpPointsCls& other) { points = other.points; }

    /** The height of the surface below a place, within the heights of the points around it. */
    bool GetZOffset (const VECTOR& at, double& offset) const;

    /**
        Appends the pieces of a straight move, each raised by the height at its end; a step of 0 leaves it in one piece.
        endOffset: the correction at the end of the move.
    */
    void SplitMove (std::vector<POSITION>& pieces, const POSITION& start, const POSITION& end, bool split, double& endOffset,
                    double step) const;

private:
    std::vector<POSITION> points;
};

} // namespace Interpreter
