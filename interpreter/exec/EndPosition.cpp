#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/state/ProgramModes.h"
#include "interpreter/state/TransformStep.h"
#include "interpreter/state/WorkFrame.h"

namespace Interpreter
{

/** Where a move from a place before the matrix takes the programmed axes; the others stay to the last bit. */
static POSITION MoveProgrammed (const ModalStateCls& state, const POSITION& start, const POSITION& programmed)
{
    const WorkFrame frame (state);
    const POSITION tool = toolOnMachine (state), work = frame.ToWork (start - tool);
    const POSITION from = frame.ToPlace (work), to = frame.ToPlace (POSITION (work).SetValid (programmed));
    POSITION end = to + tool;
    for (int axis = 0; axis < axisCount; ++axis)
        if (to.values[axis] == from.values[axis])
            end.values[axis] = start.values[axis];
    return end;
}

static constexpr double degrees = 57.295779513082320877;

/** Replaces the plane's two axes of end by the point that the polar words name. */
int LineExecCls::ResolvePolar (const POSITION& base, double angle, double distance, POSITION& end)
{
    const bool hasAngle = std::isfinite (angle), hasDistance = std::isfinite (distance);
    const int first = modalState->plane, second = (first + 1) % 3;
    const double x = base.values[first], y = base.values[second];
    double originX = 0.0, originY = 0.0;

    if (modalState->distanceMode == 0)
    {
        if (! hasDistance)
            distance = std::hypot (x, y);
        if (! hasAngle)
        {
            if (x == 0.0 && y == 0.0)
                return Fail ("FindEndPos", "Polar angle is required if at origin");
            angle = std::atan2 (y, x) * degrees;
        }
    }
    else if (modalState->plane == PlaneXY || modalState->polarMode == 1)
    {
        // A vector from the current point: it needs both words.
        if (! hasDistance)
            return Fail ("FindEndPos", "Polar distance is required if at origin");
        if (! hasAngle)
            return Fail ("FindEndPos", "Polar angle is required if at origin");
        originX = x;
        originY = y;
    }
    else
    {
        angle = std::atan2 (y, x) * degrees + (hasAngle ? angle : 0.0);
        distance = std::hypot (x, y) + (hasDistance ? distance : 0.0);
    }

    end.values[first] = originX + distance * std::cos (angle / degrees);
    end.values[second] = originY + distance * std::sin (angle / degrees);
    return 0;
}

/** Refuses a move while the tool's length isn't known. The script that tidies up after a stop may do without. */
int LineExecCls::RequireToolLength()
{
    const bool isChange = IsIn (SubsCls::CalledByMCode, 6);
    if (modalState->IsTipKnown() || isChange || ! FeedsMachine() || options.kind == RunKind::StopScript)
        return 0;
    return Fail ("RequireToolLength", "%s", unmeasuredToolText);
}

/** A move that reaches the machine may not use an offset without a value, and every move needs an end. */
int LineExecCls::CheckEndPos (const POSITION& programmed, const POSITION& machineEnd)
{
    const bool usesLength = std::isfinite (programmed.Z) && modalState->distanceMode == 0;
    // The menu's moves name each axis, also one that stays.
    const bool stays = options.kind == RunKind::Command && isNearZero (machineEnd.Z - modalState->machinePosition.Z);
    if (usesLength && ! stays && RequireToolLength() != 0)
        return 1;
    for (int axis = 0; axis < axisCount; ++axis)
    {
        bool good = std::abs (machineEnd.values[axis]) <= farthestPosition; // false for NaN
        if (commandConsumer != nullptr && std::isfinite (programmed.values[axis]))
            good = good && std::isfinite (modalState->workOffset.values[axis] + modalState->axisOffset.values[axis] +
                                          modalState->coordSysOffset.values[axis] +
                                          (modalState->toolOffsetOn ? modalState->toolOffset.values[axis] : 0.0));
        if (! good)
            return Fail ("FindEndPos", "Invalid number %s", std::string (1, axisLetterFromIndex (axis)).c_str());
    }
    return 0;
}

/**
    Turns the axis words of a line into the end of its move, in three frames: programEnd holds only the programmed axes,
    workEnd and machineEnd hold all. Axes that are not programmed keep their machine position: a new tool length or work
    offset reaches an axis when it is programmed next.
*/
int LineExecCls::FindEndPos (bool machineCoords, bool applyDistanceMode, bool applyRedirection, const POSITION& axisWords,
                             POSITION& workEnd, double polarAngle, double polarDistance, POSITION& machineEnd,
                             POSITION& programEnd)
{
    const ModalStateCls& state = *modalState;
    POSITION end = axisWords;
    if (! machineCoords && state.latheMode == 1)
        end.X *= 0.5;

    const POSITION base = machineCoords      ? state.machinePosition
                          : applyRedirection ? state.RedirectPosition (state.workPosition)
                                             : state.workPosition;
    if (applyDistanceMode)
        for (int axis = 0; axis < axisCount; ++axis)
            if ((axis >= 3 && axis <= 5 ? state.rotaryDistanceMode : state.distanceMode) == 1)
                end.values[axis] += base.values[axis];

    if ((std::isfinite (polarAngle) || std::isfinite (polarDistance)) && ResolvePolar (base, polarAngle, polarDistance, end) != 0)
        return 1;

    if (machineCoords)
    {
        machineEnd = end;
        machineEnd.FillInvalid (state.machinePosition);
        workEnd = state.ToWork (machineEnd);
        programEnd = end;
        return CheckEndPos (POSITION::Invalid(), machineEnd);
    }

    if (applyRedirection)
        end = state.RedirectPosition (end);
    if (std::isnan (progZero.X) && end.HasAnyValid())
    {
        double angleXYZ, angleUVW;
        progZero = state.GetProgramOrigin (angleXYZ, angleUVW);
    }
    programEnd = workEnd = end;
    workEnd.FillInvalid (state.workPosition);

    POSITION start = state.machinePosition;
    start.Z -= warpAt (state, start);
    machineEnd = MoveProgrammed (state, undoTransform (state, start), end);
    return CheckEndPos (end, machineEnd);
}

int LineExecCls::ApplyTransform (bool machineCoords, const POSITION& in, POSITION& out)
{
    out = machineCoords ? in : applyTransform (*modalState, in);
    return 0;
}

int LineExecCls::ApplyMeta (bool machineCoords, const POSITION& in, POSITION& out)
{
    const bool apply = ! machineCoords && modalState->metaOn && modalState->meta.IsActive();
    out = apply ? modalState->meta.ToMachine (in) : in;
    return 0;
}

/** Adds the measured height of the surface. */
int LineExecCls::ApplyWarpOffset (bool machineCoords, const POSITION& in, POSITION& out)
{
    out = in;
    if (! machineCoords)
        out.Z += warpAt (*modalState, in);
    return 0;
}

} // namespace Interpreter
