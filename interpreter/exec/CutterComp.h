#pragma once

#include "interpreter/exec/OffsetPiece.h"
#include "machine/MotionCmd.h"

#include <deque>
#include <memory>
#include <utility>
#include <vector>

namespace Interpreter
{

/**
    Cutter radius compensation on finished motion records. While it is on, moves are held back and their X and Y
    rewritten so that the tool centre runs beside the programmed path:

          A-----.                 -------J            A, B  where the offset paths of two segments end and begin
                 \  arc round P          |            J     where they meet; the tool can't cut what lies beyond
        ------P   B               ------ | -P
              |   |                      |  |

    At an inside corner a segment may be too short to reach J, or a pocket too narrow for the tool. Such segments are left
    out, and a later one is joined to an earlier one; so moves are held back until the contour has gone on for a while. Records
    leave in program order. All coordinates are machine millimetres.

    Where a contour begins or ends beside an inside corner, it is shortened to where the tool fits. A move is reported as
    missed when the tool is too large for it: for a hole, for a segment that it never comes near, and where it would cut into
    the part. Material that stays in a small corner is no fault.
*/
class CutterCompCls
{
public:
    using Record = std::unique_ptr<MotionCmd::Data>;
    using Point = PlanePoint;

    /**
        side +1: tool left of the path, -1: right. A negative diameter turns the side. False when there is no usable side and
        diameter. Within a contour another diameter holds from the next segment on; to another side the tool crosses over.
    */
    bool StartCompensation (Point start, int side, double diameter);
    /** Takes every record that the interpreter queues. */
    void Accept (Record record);
    /**
        The machine has moved an axis while moves wait here: they begin at `place`, and the axis stays there until one of them
        names it. Returns where the axis is after the last one.
    */
    double BeginAt (int axis, double place);
    /** The next move is in machine coordinates: the contour ends before it, and another one begins after it. */
    void ExpectMachineMove() { machineMoveComes = active; }
    /** While on, the moves that come in are pieces of a single one. */
    void JoinMoves (bool join);
    /** Closes the last segments and releases everything held back; the number of ready records. */
    int FinishCompensation();
    /** Off, and every record deleted. */
    void ResetCompensation();

    MotionCmd::Data* FrontOutput() const { return output.empty() ? nullptr : output.front().get(); }
    /** Takes the first ready record out; null when there is none. */
    Record PopOutput();
    int OutputCount() const { return (int) output.size(); }

    bool IsActive() const { return active; }
    /** End of the last move issued: where the tool centre really is. */
    Point GetLastOut() const { return lastOut; }
    /** Records that wait for the next moves. */
    size_t GetHeldCount() const;
    /** The lines of the moves, found since the last call, that the tool is too large for. */
    std::vector<int> TakeMissedLines() { return std::exchange (missedLines, {}); }

private:
    struct Held
    {
        Record record;
        OffsetPiece path;
        double travelled = 0.0; // the contour's length up to its end
        double toolRadius = 0.0;
        std::vector<Record> before; // earlier pieces of the way in
        std::vector<Record> after;  // records after it that don't move in the plane
        bool isLeadIn = false;
    };

    void SeparateContours (const MotionCmd::Data& next);
    void AddSegment (Record record);
    OffsetPiece MakePath (const MotionCmd::Data& record) const;
    Record MakeCornerArc (const OffsetPiece& path) const;
    void Add (Record record, const OffsetPiece& path);
    void JoinLast();
    void Remove (size_t first, size_t end);

    void AddWall (const MotionCmd::Data& record, Point start, double heading);
    bool Fits (Point centre, double radius, double tolerance, bool atEnd) const;
    void Shorten (bool atEnd);
    void Miss (const Held& segment);
    void MissIfFar (const Held& segment, Point turn);
    bool CutsIn (const Held& segment) const;

    void EndContour();

    void EmitFirst();
    void EmitPieces (Held& leadIn);
    void EmitAside (Record record);
    void EmitMove (Record record, OffsetPiece path);

    std::deque<Held> held;
    std::deque<OffsetPiece> walls; // the segments as programmed
    std::deque<Record> output;
    bool active = false;
    bool leadInDone = false; // the first move knows its end
    int side = 0;
    double toolRadius = 0.0;
    Point lastIn;             // programmed end of the last segment
    double lastHeading = 0.0; // at that end, full turns counted
    double travelled = 0.0;
    bool machineMoveComes = false;
    bool movesAreJoined = false, leadInGoesOn = false;
    Point lastOut;
    std::vector<int> missedLines;
};

} // namespace Interpreter
