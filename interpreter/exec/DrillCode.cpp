/*
 * Writes a drilling cycle as plain moves. GenDrillCode sets modes and feed, then calls WriteHole
 * for each repeat, which positions, cuts in one of three ways, dwells and retracts, with spindle
 * commands in between. Both loops stop once the text is full.
 */
#include "interpreter/exec/CycleText.h"

namespace Interpreter
{

static double SizeOf (double value)
{
    // Depths count by magnitude, and a missing one as zero.
    return std::isfinite (value) ? std::abs (value) : 0.0;
}

static void WriteSpindle (CycleTextCls& out, int action, double speed)
{
    if (action == SpindleStop)
        out.Line ("M5");
    else if (action != SpindleKeep && speed > 0.0)
        out.Line (action == SpindleClockwise ? "M3 S" : "M4 S", speed);
    else if (action != SpindleKeep)
        out.Line (action == SpindleClockwise ? "M3" : "M4");
}

/** Down in steps. Between them the tool leaves the hole, or only breaks the chip and leaves it now and then. */
static void WritePecks (CycleTextCls& out, const CycleCls& cycle)
{
    const double step = SizeOf (cycle.peckDepth), fullRetract = SizeOf (cycle.fullRetractDepth);
    double clearance = SizeOf (cycle.retractDistance);
    // A step of 0.3 gives 0.15, a step of 5 gives 0.2: the rapid return always stops short of the
    // uncut bottom.
    if (clearance == 0.0)
        clearance = std::min (0.5 * step, 0.2);

    double level = cycle.rLevel - SizeOf (cycle.firstPeckOffset), sinceRetract = 0.0;
    while (! out.IsFull())
    {
        level -= step;
        // With R at 2, depth -10 and step 5 the cuts end at -3, -8 and -10. The tolerance keeps
        // rounding from adding a last peck of almost nothing.
        const bool atDepth = level <= cycle.depthLevel + 1e-9;
        out.MoveAxis ("G01", cycle.axisIndex, atDepth ? cycle.depthLevel : level);
        if (atDepth)
            return;

        sinceRetract += step;
        // With steps of 4 and a full retract depth of 10, the tool leaves the hole after the third
        // peck, at 12.
        const bool leavesHole = cycle.drillMode == DrillPeckRetract || (fullRetract > 0.0 && sinceRetract >= fullRetract - 1e-9);
        if (leavesHole)
        {
            sinceRetract = 0.0;
            out.MoveAxis ("G00", cycle.axisIndex, cycle.rLevel);
        }
        // Serves both cases: a short lift to break the chip, or the rapid way back down from R.
        out.MoveAxis ("G00", cycle.axisIndex, level + clearance);
    }
}

static void WriteHole (CycleTextCls& out, const CycleCls& cycle, const POSITION& hole)
{
    static const char* const letters[] = {"X", "Y", "Z"};
    // The two axes across the drilling axis: for Z (2) they are X (0) and Y (1).
    const int first = (cycle.axisIndex + 1) % 3, second = (cycle.axisIndex + 2) % 3;

    out.Move ("G00", {{letters[first], hole.values[first]}, {letters[second], hole.values[second]}});
    out.MoveAxis ("G00", cycle.axisIndex, cycle.rLevel);
    WriteSpindle (out, cycle.spindleBefore, cycle.cycleSpindleSpeed);

    const bool pecks = cycle.drillMode == DrillPeckRetract || cycle.drillMode == DrillPeckChipBreak;
    if (cycle.drillMode == DrillTapping)
    {
        // Here peckDepth goes out as the K word and is no step.
        out.Move ("G33.1", {{"H", (double) cycle.axisIndex}, {"E", cycle.depthLevel}, {"K", cycle.peckDepth}, {"P", 1.0}});
        out.Line ("G09");
    }
    else if (pecks && SizeOf (cycle.peckDepth) >= 1e-6 && cycle.rLevel > cycle.depthLevel)
        WritePecks (out, cycle);
    else
        out.MoveAxis ("G01", cycle.axisIndex, cycle.depthLevel);

    out.Line ("G04 P", cycle.dwellTime);
    WriteSpindle (out, cycle.spindleAfterDwell, 0.0);
    out.MoveAxis (cycle.retractAtFeed != 0 ? "G01" : "G00", cycle.axisIndex, cycle.returnLevel);
    WriteSpindle (out, cycle.spindleAfterRetract, 0.0);
}

void GenDrillCode (CycleTextCls& out, const CycleCls& cycle)
{
    out.Begin ("G21 G90 G94", cycle.callerModes);
    out.Line ("F", cycle.cycleFeed);
    // Lifts first, or the move to the first hole would cross the plane below R.
    if (cycle.startsBelowR && cycle.repeatCount > 0)
        out.MoveAxis ("G00", cycle.axisIndex, cycle.rLevel);

    POSITION hole = cycle.holePosition;
    for (int i = 0; i < cycle.repeatCount && ! out.IsFull(); ++i)
    {
        WriteHole (out, cycle, hole);
        hole += cycle.holeStep;
    }
}

} // namespace Interpreter
