#pragma once

#include "core/Vector.h"
#include "machine/MotionCmd.h"

#include <limits>

/** What the moves of the tool tell about its way back: how high it has been, and the thread that it is in. */
class WayIn
{
public:
    void Add (int32_t type, const MotionCmd::MoveData& move, int toolNumber);
    /** The operator may have put in another one, whatever its number. */
    void ForgetTool() { highestZ = -std::numeric_limits<double>::infinity(); }
    void BeginInTheOpen() { threadMode = 0; }
    /** It rests there. Once it is out of its thread, it may come back to the place above another part. */
    void RestAt (const VECTOR& place);

    /**
        Of a place where it was stopped, or to which it has been jogged since: it comes out only by turning. On a lathe that is a
        tap: what else cuts threads there leaves them across.
    */
    bool IsInThread (const VECTOR& place, int toolNumber, bool isLathe) const;
    /** A straight way, in or out. */
    bool IsAlongThread (const VECTOR& start, const VECTOR& end) const;
    double GetHighestZ() const { return highestZ; }

private:
    bool IsOnThread (const VECTOR& place) const;
    double GetDepth (const VECTOR& way) const;
    double GetAside (const VECTOR& way) const;

    int tool = -1;
    double highestZ = -std::numeric_limits<double>::infinity();
    int32_t threadMode = 0; // SpeedSynchronised or SpeedTapping; 0: the tool is in none
    VECTOR mouth, depth;
};
