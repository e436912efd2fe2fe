#pragma once

#include "motion/engine/MotionCmd.h"

#include <array>
#include <deque>
#include <memory>
#include <vector>

namespace Interpreter
{

/**
    Cutter radius compensation on finished motion records. While it is on, moves are held back and their X and Y
    rewritten so that the tool centre runs beside the programmed path; a corner is placed when the segment behind it
    is known. Records leave in program order. All coordinates are machine millimetres, angles radians.
*/
class CutterCompCls
{
public:
    using Record = std::unique_ptr<MotionCmd::Data>;

    struct Point
    {
        double x = 0.0;
        double y = 0.0;
    };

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
    int OutputCount() const { return (int)output.size(); }

    bool IsActive() const { return active; }
    int GetSide() const { return side; }
    double GetToolRadius() const { return toolRadius; }
    /** End of the last move issued: where the tool centre really is. */
    Point GetLastOut() const { return lastOut; }

private:
    /** One move of the corner window; its segment runs from the previous entry's point to its own. */
    struct Entry
    {
        Point point;
        Point direction;
        Point offset;
        double startTangent = 0.0;
        double endTangent = 0.0;
        Point center;
        double startAngle = 0.0;
        double endAngle = 0.0;
        double sweep = 0.0;
        double arcRadius = 0.0;
        double usableLength = 0.0;
        double usableStartAngle = 0.0;
        double usableEndAngle = 0.0;
        double usableSweep = 0.0;
        bool valid = true;
        int recordIndex = 0;
        int recordType = 0;
    };

    std::vector<Record> pending;
    std::deque<Record> output;
    bool active = false;
    bool leadInDone = false;
    int side = 0;
    double toolRadius = 0.0;
    int entryCount = 0;
    int stallCount = 0;
    Point lastIn;
    Point lastOut;
    std::array<Entry, 4> entries;
};

} // namespace Interpreter
