#include "interpreter/state/ModalState.h"
#include "interpreter/state/TransformStep.h"

// A work position becomes a machine position in these steps; the way back undoes them in the opposite order:
//
//   + offsets -> scale -> turn XYZ, turn UVW in the plane -> turn about Z -> + coordinate system -> matrix -> warp
//
// The matrix leaves the tool's offset as it is.
//
// Centres of scaling and turning are program coordinates, so the offsets are added to them too. An offset or angle that is not
// set counts as 0.

namespace Interpreter
{

using Guard = std::lock_guard<StateLock>;

namespace
{

double orZero (double value)
{
    return std::isfinite (value) ? value : 0.0;
}

void rotateAboutZ (POSITION& p, double angle)
{
    if (isNearZero (orZero (angle)))
        return;
    rotatePointDeg (p.X, p.Y, angle);
    rotatePointDeg (p.U, p.V, angle);
}

} // namespace

/** The offsets and what hangs on them. */
struct ModalStateCls::Frame
{
    Frame (const ModalStateCls& s, const POSITION& totalOffset) : state (s), offset (totalOffset)
    {
        const VECTOR none;
        centre = offset + POSITION (s.scaleCentreXYZ.ValidOrZero(), none, s.scaleCentreUVW.ValidOrZero());
        centre.ClearABC();
        factors = POSITION (s.scaleXYZ.ValidOrOne(), VECTOR::One(), s.scaleUVW.ValidOrOne());
        for (double& factor : factors.values)
            if (factor == 0.0) // nothing could be divided by it
                factor = 1.0;
    }

    void Scale (POSITION& p) const { p = (p - centre) * factors + centre; }
    void ScaleBack (POSITION& p) const { p = (p - centre) / factors + centre; }

    /** direction 1: program to machine, -1: back. */
    void Turn (POSITION& p, double direction) const
    {
        if (! isNearZero (orZero (state.rotationAngleXYZ)))
        {
            VECTOR v = p.GetXYZ();
            rotateInPlaneDeg (state.plane, v, state.rotationCentreXYZ.ValidOrZero() + offset.GetXYZ(),
                              direction * state.rotationAngleXYZ);
            p.SetXYZ (v);
        }
        if (! isNearZero (orZero (state.rotationAngleUVW)))
        {
            VECTOR v = p.GetUVW();
            rotateInPlaneDeg (state.plane, v, state.rotationCentreUVW.ValidOrZero() + offset.GetUVW(),
                              direction * state.rotationAngleUVW);
            p.SetUVW (v);
        }
    }

    const ModalStateCls& state;
    POSITION offset;
    POSITION centre;
    POSITION factors;
};

POSITION ModalStateCls::GetTotalOffset() const
{
    const POSITION offset = workOffset.ValidOrZero() + axisOffset.ValidOrZero();
    return toolOffsetOn ? toolOffset.ValidOrZero() + offset : offset;
}

POSITION ModalStateCls::WorkToMachine (const POSITION& work, bool matrix, bool metaStep, bool warp, double warpZ) const
{
    const Guard guard (lock);
    const Frame frame (*this, GetTotalOffset());
    POSITION p = work + frame.offset;
    frame.Scale (p);
    frame.Turn (p, 1.0);
    rotateAboutZ (p, coordSysRotation);
    p += coordSysOffset.ValidOrZero();
    if (matrix)
        p = applyTransform (*this, p);
    if (metaStep && metaOn && meta.IsActive())
        p = meta.ToMachine (p);
    if (warp && warpOn)
        p.Z += warpZ;
    return p;
}

POSITION ModalStateCls::MachineToWork (const POSITION& machine, bool matrix, bool metaStep, bool warp, double warpZ) const
{
    const Guard guard (lock);
    const Frame frame (*this, GetTotalOffset());
    POSITION p = machine;
    if (warp && warpOn)
        p.Z -= warpZ;
    if (metaStep && metaOn && meta.IsActive())
        p = meta.ToWork (p);
    if (matrix)
        p = undoTransform (*this, p);
    p -= coordSysOffset.ValidOrZero();
    rotateAboutZ (p, -coordSysRotation);
    frame.Turn (p, -1.0);
    frame.ScaleBack (p);
    return p - frame.offset;
}

POSITION ModalStateCls::ToMachine (const POSITION& work) const
{
    const Guard guard (lock);
    return WorkToMachine (work, true, true, true, warpOffset);
}

POSITION ModalStateCls::ToWork (const POSITION& machine) const
{
    const Guard guard (lock);
    return MachineToWork (machine, true, true, true, warpOffset);
}

void ModalStateCls::MachineToWork()
{
    const Guard guard (lock);
    workPosition = ToWork (machinePosition);
}

POSITION ModalStateCls::GetProgramOrigin (double& angleXYZ, double& angleUVW) const
{
    const Guard guard (lock);
    angleXYZ = orZero (coordSysRotation) + orZero (rotationAngleXYZ);
    angleUVW = orZero (coordSysRotation) + orZero (rotationAngleUVW);
    const Frame frame (*this, workOffset.ValidOrZero() + axisOffset.ValidOrZero());
    POSITION p = frame.offset;
    frame.Scale (p);
    frame.Turn (p, 1.0);
    rotateAboutZ (p, coordSysRotation);
    return p + coordSysOffset.ValidOrZero();
}

POSITION ModalStateCls::GetCoordSysOffset (double& rotation) const
{
    const Guard guard (lock);
    rotation = coordSysRotation;
    return coordSysOffset;
}

POSITION ModalStateCls::ToOperator (const POSITION& machine) const
{
    const Guard guard (lock);
    return machine + operatorOffset;
}

POSITION ModalStateCls::RedirectPosition (const POSITION& position) const
{
    const Guard guard (lock);
    switch (axisSwapOn ? axisSwapKind : 0)
    {
        case 1: return position.XYZToUVW();
        case 2: return position.UVWToXYZ();
        case 3: return position.SwapXYZandUVW();
        default: return position;
    }
}

void ModalStateCls::CycleValuesToMM (const POSITION& in, POSITION& out, double& plain, double& length, double plainValue,
                                     double lengthValue) const
{
    cycleValuesToMM (units, in, out, plain, length, plainValue, lengthValue);
}

bool ModalStateCls::SplitPlaneCoords (const POSITION& in, POSITION& out, double& first, double& second, double firstValue,
                                      double secondValue) const
{
    return splitPlaneCoords (polarMode, plane, in, out, first, second, firstValue, secondValue);
}

} // namespace Interpreter
