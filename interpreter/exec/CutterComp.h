#pragma once

#include "interpreter/exec/OffsetPiece.h"
#include "machine/MotionCmd.h"

#include <deque>
#include <memory>
#include <vector>

namespace Interpreter
{

/**
    Cutter radius compensation on finished motion records. While it is on, moves are held back and their X and Y
    rewritten so that the tool centre runs beside the programmed path:

          A-----.                 -------J            A, B  where the offset paths of two segments end and begin
                 \  arc round P          |            J     where they meet; the tool can't cut what lies behind
        ------P   B               ------ | -P
              |   |                      |  |

    At an inside corner a segment may be too short to reach J. It goes, and a later one is joined to an earlier one; so the
    last few moves stay here until their neighbours are known. Records leave in program order. All coordinates are machine
    millimetres.
*/
class CutterCompCls
{
public:
    using Record = std::unique_ptr<MotionCmd::Data>;
    using Point = PlanePoint;

    /**
        side +1: tool left of the path, -1: right. A negative diameter turns the side. False when nothing changed:
        already on, or no usable side and diameter. Records that are ready stay ready.
    */
    bool StartCompensation (Point start, int side, double diameter);
    /** Takes every record that the interpreter queues. */
    void Accept (Record record);
    /** Closes the last segments and releases everything held back; the number of ready records. */
    int FinishCompensation();
    /** Off, and every record deleted. */
    void ResetCompensation();

    MotionCmd::Data* FrontOutput() const { return output.empty() ? nullptr : output.front().get(); }
    /** Takes the first ready record out; null when there is none. */
    Record PopOutput();
    int OutputCount() const { return (int) output.size(); }

    bool IsActive() const { return active; }
    int GetSide() const { return side; }
    double GetToolRadius() const { return toolRadius; }
    /** End of the last move issued: where the tool centre really is. */
    Point GetLastOut() const { return lastOut; }
    /** Records that wait for the next moves. */
    size_t GetHeldCount() const;

private:
    struct Held
    {
        Record record;
        OffsetPiece path;
        bool joined = true;         // its path begins where the one before ends
        std::vector<Record> behind; // what follows it and doesn't move in the plane
    };

    void AddSegment (Record record);
    OffsetPiece MakePath (MotionCmd::Data& record, double& startTangent, double& endTangent) const;
    bool IsTooTight (const MotionCmd::Data& arc, double startTangent) const;
    Record MakeCornerArc (const OffsetPiece& path) const;
    void Add (Record record, const OffsetPiece& path, bool joined);
    void JoinLast();
    void Remove (size_t first, size_t end);

    void ReleaseSettled();
    void EmitFirst();
    void EmitMove (Record record, const OffsetPiece& path);

    std::deque<Held> held;
    std::deque<Record> output;
    bool active = false;
    bool leadInDone = false; // the first move knows its end
    int side = 0;
    double toolRadius = 0.0;
    Point lastIn; // programmed end of the last segment
    double lastTangent = 0.0;
    Point lastOut;
};

} // namespace Interpreter
