/*
 * Writes the text of a facing cycle: a rectangle centred on holePosition is milled in rows along
 * X, level by level. PlanLevels lists the heights from the top down, and GenFacingCode cuts the
 * same rows at each of them, going back to the start at safeHeight in between. The moves are those
 * of the tool's centre, so toolRadius shifts the limits in X and Y.
 */
#include "interpreter/exec/CycleText.h"

namespace Interpreter
{

/** The heights of the passes: equal steps down to the allowance, then the rest in one. */
static std::vector<double> PlanLevels (const CycleCls& cycle)
{
    if (! (cycle.stepDown > 0.0))
        return {cycle.depthLevel};

    double allowance = cycle.finishAllowance;
    // R 1, depth -10, allowance 0.5 and stepDown 3 give a span of 10.5, so 4 steps of 2.625 and
    // the levels -1.625, -4.25, -6.875, -9.5 and -10. The 1e-13 keeps rounding errors from adding
    // a pass.
    const double span = cycle.rLevel - (cycle.depthLevel + allowance), count = std::ceil (span / cycle.stepDown - 1e-13);
    const double step = count > 0.0 ? span / count : cycle.stepDown;
    if (allowance > step)
        allowance = 0.0;

    const double bottom = cycle.depthLevel + allowance;
    std::vector<double> levels;
    for (double level = cycle.rLevel - step; level > bottom + 1e-9 && levels.size() < CycleTextCls::maxLines; level -= step)
        levels.push_back (level);
    levels.push_back (bottom);
    if (allowance > 0.0)
        levels.push_back (cycle.depthLevel);
    return levels;
}

void GenFacingCode (CycleTextCls& out, const CycleCls& cycle)
{
    const double x = cycle.holePosition.X, y = cycle.holePosition.Y, toolRadius = cycle.cycleToolRadius, step = cycle.stepOver;
    const double startX = x - 0.5 * cycle.width - 1.5 * toolRadius, startY = y + 0.5 * cycle.height + toolRadius - step;
    const double right = x + 0.5 * cycle.width + 1.1 * toolRadius, left = x - 0.5 * cycle.width - 1.1 * toolRadius;
    const double lastRow = y - 0.5 * cycle.height + toolRadius;
    const double safeHeight = std::min (cycle.returnLevel, cycle.rLevel + std::max (0.0, cycle.stepDown));

    out.Begin ("G21 G90 G91.1 G94", cycle.callerModes);
    out.Line ("F", cycle.cycleFeed);
    if (cycle.startsBelowR)
        out.Move ("G00", {{"Z", cycle.rLevel}});

    out.Move ("G00", {{"X", startX}, {"Y", startY}});
    out.Move ("G00", {{"Z", safeHeight}});

    bool first = true;
    for (const double level : PlanLevels (cycle))
    {
        if (! first)
            out.Move ("G00", {{"X", startX}, {"Y", startY}});
        first = false;
        if (safeHeight > level)
            out.Move ("G00", {{"Z", level}});

        // To and fro; half circles beside the face join the rows.
        double row = startY;
        for (bool toRight = true; ! out.IsFull(); toRight = ! toRight)
        {
            out.Move ("G01", {{"X", toRight ? right : left}});
            // With height 40 about Y 0, radius 5 and stepOver 6 the rows go from 19 down to -17,
            // the first one below lastRow, -15.
            if (lastRow > row)
                break;
            row -= step;
            // J counts from the start of the arc because of G91.1; both directions bulge away from
            // the face.
            out.Move (toRight ? "G02" : "G03", {{"Y", row}, {"J", -0.5 * step}});
        }
        out.Move ("G00", {{"Z", safeHeight}});
    }
    out.Move ("G00", {{"Z", cycle.returnLevel}});
}

} // namespace Interpreter
