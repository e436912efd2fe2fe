#include "interpreter/state/WorkFrame.h"

namespace Interpreter
{

static double orZero (double value)
{
    return std::isfinite (value) ? value : 0.0;
}

static void turnAboutZ (POSITION& p, double angle)
{
    if (isNearZero (angle))
        return;
    rotatePointDeg (p.X, p.Y, angle);
    rotatePointDeg (p.U, p.V, angle);
}

WorkFrame::WorkFrame (const ModalStateCls& modalState)
    : offset (modalState.workOffset.ValidOrZero() + modalState.axisOffset.ValidOrZero()),
      coordSysOffset (modalState.coordSysOffset.ValidOrZero()), coordSysRotation (orZero (modalState.coordSysRotation)),
      state (modalState), centre (state.scaleCentreXYZ.ValidOrZero(), VECTOR(), state.scaleCentreUVW.ValidOrZero()),
      factors (state.scaleXYZ.ValidOrOne(), VECTOR::One(), state.scaleUVW.ValidOrOne())
{
    for (double& factor : factors.values)
        if (factor == 0.0) // nothing could be divided by it
            factor = 1.0;
}

/** direction 1: program to machine, -1: back. */
void WorkFrame::Turn (POSITION& p, double direction) const
{
    const auto turnGroup = [&] (int group, const VECTOR& about, double angle)
    {
        if (isNearZero (orZero (angle)))
            return;
        VECTOR v = p.GetGroup (group);
        rotateInPlaneDeg (state.plane, v, about.ValidOrZero(), direction * angle);
        p.SetGroup (group, v);
    };
    turnGroup (0, state.rotationCentreXYZ, state.rotationAngleXYZ);
    turnGroup (2, state.rotationCentreUVW, state.rotationAngleUVW);
}

POSITION WorkFrame::Shape (const POSITION& work) const
{
    POSITION p = (work - centre) * factors + centre;
    Turn (p, 1.0);
    return p;
}

POSITION WorkFrame::ToPlace (const POSITION& work) const
{
    POSITION p = Shape (work) + offset;
    turnAboutZ (p, coordSysRotation);
    return p + coordSysOffset;
}

POSITION WorkFrame::ToWork (const POSITION& place) const
{
    POSITION p = place - coordSysOffset;
    turnAboutZ (p, -coordSysRotation);
    p -= offset;
    Turn (p, -1.0);
    return (p - centre) / factors + centre;
}

POSITION offsetChange (const POSITION& from, const POSITION& to, const POSITION& named)
{
    POSITION change = from - to;
    for (int axis = 0; axis < axisCount; ++axis)
        if (change.values[axis] == 0.0 && ! std::isfinite (named.values[axis]))
            change.values[axis] = ModalStateCls::notSet;
    return change;
}

} // namespace Interpreter
