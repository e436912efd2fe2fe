/*
 * Writes the G code of a round pocket, level by level and from the inside out. The constructor
 * settles radii, level depth and ramp; Write() then descends, widens in half circles and closes
 * each level with a full circle before the tool goes back to the entry radius. The methods share
 * height, offset and side, which must match the moves already written, since arc centres are given
 * relative to the tool.
 */
#include "interpreter/exec/CycleText.h"

namespace Interpreter
{

static constexpr double steepestRamp = 20.0 * pi / 180.0;

/**
    Cuts a circular pocket. All arcs begin and end on the line Y = centre:

               .--------.          half circles, each half a step wider,
              /  .----.  \         alternate between the two sides;
             |  |  .-. |  |        a full circle closes the level
        -----+--+--o-+-+--+--->X
             |  |    '-'  |
              \  '-------'
*/
class PocketWriter
{
public:
    PocketWriter (CycleTextCls& text, const CycleCls& pocket)
        : out (text), cycle (pocket), arc (pocket.arcsClockwise ? "G02" : "G03"), centreX (pocket.holePosition.X),
          centreY (pocket.holePosition.Y)
    {
        const double toolRadius = cycle.cycleToolRadius;
        step = cycle.stepOver == 0.0 && toolRadius > 0.0 ? toolRadius : cycle.stepOver;
        finalRadius = 0.5 * cycle.width - toolRadius;
        allowance = std::max (0.0, cycle.finishAllowance);
        // A finishing cut wider than a step, or one that leaves nothing to rough, is dropped, and
        // roughing goes to the final radius.
        if (step < allowance || allowance >= finalRadius)
            allowance = 0.0;
        roughRadius = finalRadius - allowance;

        layered = cycle.stepDown > 0.0;
        levelDepth = layered ? cycle.stepDown : cycle.rLevel - cycle.depthLevel;
        height = std::min (cycle.returnLevel, cycle.rLevel + (layered ? cycle.stepDown : 0.0));
        PlanHelix();
    }

    void Write()
    {
        out.Begin ("G21 G90 G91.1 G94", cycle.callerModes);
        if (cycle.startsBelowR)
            out.Move ("G00", {{"Z", cycle.rLevel}});
        out.Move ("G00", {{"X", centreX + entryRadius}, {"Y", centreY}});
        out.Move ("G00", {{"Z", height}});
        offset = entryRadius;

        for (double level = cycle.rLevel; ! out.IsFull();)
        {
            // From R level 0 to depth -5 in steps of 2 the levels are -2, -4 and -5; the 1e-9
            // keeps rounding from adding a paper-thin level.
            const bool last = ! layered || level - levelDepth <= cycle.depthLevel + 1e-9;
            level = last ? cycle.depthLevel : level - levelDepth;
            Descend (level);
            Widen (entryRadius > 0.0 || step > 0.0 ? entryRadius : finalRadius, roughRadius, step);
            FullCircle();
            if (allowance > 0.0)
            {
                Widen (roughRadius + 0.5 * allowance, finalRadius, allowance);
                FullCircle();
            }
            if (last)
                break;
            HalfCircleTo (side * entryRadius);
        }
        HalfCircleTo (0.0);
        out.Move ("G00", {{"Z", cycle.returnLevel}});
    }

private:
    /** A ramp turns down inside the first cut; without one the tool plunges in the centre. */
    void PlanHelix()
    {
        if (! (cycle.rampAngle > 0.0) || ! (cycle.cycleToolRadius > 0.0))
            return;
        // With a radius below that of the tool the helix leaves no core standing in the middle.
        const double radius = std::min (0.9 * cycle.cycleToolRadius, roughRadius);
        const double steepest = std::sin (std::min (cycle.rampAngle * pi / 180.0, steepestRamp)) * 2.0 * pi * radius;
        // Whole turns, rounded up so that none is steeper than allowed: a level of 5 at no more
        // than 2 per turn takes 3 turns. If no usable number comes out, entryRadius stays 0, which
        // makes Descend() plunge.
        const double turns = std::ceil (levelDepth / steepest - 1e-13);
        if (! (turns > 0.0) || ! std::isfinite (turns))
            return;
        depthPerTurn = levelDepth / turns;
        entryRadius = radius;
    }

    void Descend (double level)
    {
        out.Line ("F", cycle.plungeFeed > 0.0 ? cycle.plungeFeed : cycle.cycleFeed);
        if (entryRadius > 0.0)
        {
            while (height > level && ! out.IsFull())
            {
                height = std::max (level, height - depthPerTurn);
                // Without X and Y the arc ends straight below its start, so each one is a full
                // turn.
                out.Move (arc, {{"I", -offset}, {"Z", height}});
            }
            side = -side; // the next half circle leads across
        }
        else
            out.Move ("G01", {{"Z", level}});
        height = level;
        if (cycle.plungeFeed > 0.0)
            out.Line ("F", cycle.cycleFeed);
    }

    void HalfCircleTo (double newOffset)
    {
        out.Move (arc, {{"X", centreX + newOffset}, {"Y", centreY}, {"I", 0.5 * (newOffset - offset)}, {"J", 0.0}});
        offset = newOffset;
    }

    /** Half circles, each wider by half a step than the one before. */
    void Widen (double first, double radius, double stepWidth)
    {
        // The sides alternate, so half a step per half circle makes a full step on each side. A
        // step of 4 from radius 3 up to 8 gives 3, 5, 7 and 8. A first radius of 0 writes nothing,
        // and without a step the loop ends after its first round.
        for (double next = first; ! out.IsFull(); next += 0.5 * stepWidth)
        {
            if (next > 0.0)
            {
                HalfCircleTo (side * std::min (next, radius));
                side = -side;
            }
            if (next >= radius - 1e-9 || ! (stepWidth > 0.0))
                return;
        }
    }

    void FullCircle()
    {
        HalfCircleTo (-offset);
        HalfCircleTo (-offset);
    }

    CycleTextCls& out;
    const CycleCls& cycle;
    const char* const arc;
    const double centreX, centreY;
    double step, allowance, finalRadius, roughRadius;
    bool layered;
    double levelDepth;
    double height;       // where the tool is
    double offset = 0.0; // of the tool from the centre, along X
    double side = 1.0;   // where the next half circle ends
    double entryRadius = 0.0, depthPerTurn = 0.0;
};

void GenPocketCode (CycleTextCls& out, const CycleCls& cycle)
{
    PocketWriter (out, cycle).Write();
}

} // namespace Interpreter
