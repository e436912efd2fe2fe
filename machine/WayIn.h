#pragma once

#include "core/Vector.h"
#include "machine/MotionCmd.h"

#include <limits>

/**
    How the tool has come to where it is, as its moves tell: it leaves the material only by the way it went in. A mill rises. On a
    lathe, where the part lies along Z, it depends on the side that the tool cuts:

        ____________   ^   _____
                    |  |  |        outside: it is free across, away from the axis
                    |__V__|
        =========
                 o---------->      a hole, a bore, a first cut: it is free along, as long as it has cut no other way
        =========
        .  .  .  .  .  .  .  .  .  the axis
*/
class WayIn
{
public:
    static constexpr double standing = 0.05; // mm: so near a place, the tool has not been jogged away from there

    void Add (int32_t type, const MotionCmd::MoveData& move, int toolNumber);
    /** The operator may have put in another one, whatever its number. */
    void ForgetTool();
    /** Lines begin there. The side that the tool cuts holds on. */
    void BeginInTheOpen();

    // Of a place on the last move, or to which the tool has been jogged since.
    bool IsFreeAcross (const VECTOR& place) const;
    bool IsFreeAlong (const VECTOR& place) const;
    /** It comes out only by turning. On a lathe that is a tap: what else cuts threads there leaves them across. */
    bool IsInThread (const VECTOR& place, int toolNumber, bool isLathe) const;

    /** By its last cut, or its last move in the open. */
    bool HasBeenAt (double x) const { return x > low.X - standing && x < high.X + standing; }
    double GetHighestX() const { return highestX; }
    double GetHighestZ() const { return highestZ; }

private:
    enum Side
    {
        Unknown,
        Outside,
        Inside
    };
    enum Way
    {
        Open,
        Along,
        Across,
        Closed // it has cut both ways
    };

    void AddThread (const MotionCmd::MoveData& move, const VECTOR& start, const VECTOR& end);
    void Leave (const VECTOR& start, const VECTOR& distance);
    void Cut (bool begins, bool isStraight, const VECTOR& distance);
    bool IsOnThread (const VECTOR& place) const;

    int tool = -1;
    Side side = Unknown;
    Way way = Open;
    bool isCutting = false;
    VECTOR low, high; // of the cut, or of the last move in the open
    double highestX = -std::numeric_limits<double>::infinity();
    double highestZ = -std::numeric_limits<double>::infinity();
    double infeed = 0.0; // by the last move, when it went across in the open

    int32_t threadMode = 0; // SpeedSynchronised or SpeedTapping; 0: the tool is in none
    VECTOR mouth, depth;
};
