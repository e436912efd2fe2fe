#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/Interpreter.h"
#include "interpreter/state/TransformStep.h"

namespace Interpreter
{

static double OrZero (double value)
{
    return std::isfinite (value) ? value : 0.0;
}

/** Scaling, rotation and the offsets of the modal state, as one move needs them on its way from and to the machine. */
class OffsetChain
{
public:
    explicit OffsetChain (const ModalStateCls& modalState)
        : state (modalState), toolOffset (state.toolOffsetOn ? state.toolOffset.ValidOrZero() : POSITION()),
          workOffset (state.workOffset.ValidOrZero()), axisOffset (state.axisOffset.ValidOrZero()),
          coordSysOffset (state.coordSysOffset.ValidOrZero()), coordSysRotation (OrZero (state.coordSysRotation)),
          scaled (! (state.scaleXYZ == VECTOR::One() && state.scaleUVW == VECTOR::One())),
          rotated (! isNearZero (OrZero (state.rotationAngleXYZ)) || ! isNearZero (OrZero (state.rotationAngleUVW)))
    {
        if (! scaled && ! rotated)
            return;

        const POSITION sum = toolOffset + workOffset + axisOffset;
        const auto around = [&] (const VECTOR& xyz, const VECTOR& uvw)
        { return POSITION (xyz.ValidOrZero() + sum.GetXYZ(), VECTOR(), uvw.ValidOrZero() + sum.GetUVW()); };
        scaleCentre = around (state.scaleCentreXYZ, state.scaleCentreUVW);
        rotationCentre = around (state.rotationCentreXYZ, state.rotationCentreUVW);

        scale = POSITION (state.scaleXYZ, VECTOR::One(), state.scaleUVW);
        for (double& factor : scale.values)
            if (! std::isfinite (factor) || factor == 0.0)
                factor = 1.0;
    }

    /** Where the programmed axes go; the others stay to the last bit. */
    POSITION Move (const POSITION& start, const POSITION& programmed) const
    {
        if (scaled || rotated || ! isNearZero (coordSysRotation))
            return Apply (Undo (start), programmed);

        POSITION end = start;
        for (int axis = 0; axis < axisCount; ++axis)
            if (std::isfinite (programmed.values[axis]))
                end.values[axis] = programmed.values[axis] + toolOffset.values[axis] + workOffset.values[axis] +
                                   axisOffset.values[axis] + coordSysOffset.values[axis];
        return end;
    }

private:
    /** From the machine to the place that the axis words name, without tool and work offset being taken off. */
    POSITION Undo (const POSITION& machine) const
    {
        POSITION p = machine - coordSysOffset;
        RotateCoordSys (p, -coordSysRotation);
        if (rotated)
            RotateAxes (p, -1.0);
        if (scaled)
            p = (p - scaleCentre) / scale + scaleCentre;
        return p - axisOffset;
    }

    /** The way back, with the axes that the line programs at their new places. */
    POSITION Apply (POSITION p, const POSITION& programmed) const
    {
        for (int axis = 0; axis < axisCount; ++axis)
            if (std::isfinite (programmed.values[axis]))
                p.values[axis] = programmed.values[axis] + toolOffset.values[axis] + workOffset.values[axis];
        p += axisOffset;

        if (scaled)
            p = (p - scaleCentre) * scale + scaleCentre;
        if (rotated)
            RotateAxes (p, 1.0);
        RotateCoordSys (p, coordSysRotation);
        return p + coordSysOffset;
    }

    void RotateAxes (POSITION& p, double direction) const
    {
        RotateGroup (p, 0, direction * OrZero (state.rotationAngleXYZ));
        RotateGroup (p, 2, direction * OrZero (state.rotationAngleUVW));
    }

    void RotateGroup (POSITION& p, int group, double angle) const
    {
        if (isNearZero (angle))
            return;
        VECTOR vector = p.GetGroup (group);
        rotateInPlaneDeg (state.plane, vector, rotationCentre.GetGroup (group), angle);
        p.SetGroup (group, vector);
    }

    static void RotateCoordSys (POSITION& p, double angle)
    {
        if (isNearZero (angle))
            return;
        rotatePointDeg (p.X, p.Y, angle);
        rotatePointDeg (p.U, p.V, angle);
    }

    const ModalStateCls& state;
    const POSITION toolOffset, workOffset, axisOffset, coordSysOffset;
    const double coordSysRotation;
    const bool scaled, rotated;
    POSITION scaleCentre, scale, rotationCentre;
};

static constexpr double degrees = 57.295779513082320877;

/** Replaces the plane's two axes of end by the point that the polar words name. */
int LineParseCls::ResolvePolar (const POSITION& base, double angle, double distance, POSITION& end)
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

/** A move that reaches the machine may not use an offset that nobody has set; no move may end nowhere. */
int LineParseCls::CheckEndPos (const POSITION& programmed, const POSITION& machineEnd)
{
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
int LineParseCls::FindEndPos (bool machineCoords, bool applyDistanceMode, bool applyRedirection, const POSITION& axisWords,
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
    programEnd = workEnd = end;
    workEnd.FillInvalid (state.workPosition);

    POSITION start = state.machinePosition;
    if (state.warpOffsetValid)
        start.Z -= state.warpOffset;
    start = undoTransform (state, start);

    machineEnd = OffsetChain (state).Move (start, end);
    return CheckEndPos (end, machineEnd);
}

int LineParseCls::ApplyTransform (bool machineCoords, const POSITION& in, POSITION& out)
{
    out = machineCoords ? in : applyTransform (*modalState, in);
    return 0;
}

int LineParseCls::ApplyMeta (bool machineCoords, const POSITION& in, POSITION& out)
{
    const bool apply = ! machineCoords && modalState->metaOn && modalState->meta.IsActive();
    out = apply ? modalState->meta.ToMachine (in) : in;
    return 0;
}

/** Adds the measured height of the surface and remembers it, so that the next end position can take it off again. */
int LineParseCls::ApplyWarpOffset (bool machineCoords, const POSITION& in, POSITION& out)
{
    out = in;
    modalState->warpOffsetValid = ! machineCoords && modalState->warpOn && modalState->warpPoints.IsValid();
    modalState->warpOffset = 0.0;
    if (modalState->warpOffsetValid)
    {
        modalState->warpPoints.GetZOffset (out.GetXYZ(), modalState->warpOffset);
        out.Z += modalState->warpOffset;
    }
    return 0;
}

} // namespace Interpreter
