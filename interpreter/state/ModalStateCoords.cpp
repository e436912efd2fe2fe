#include "interpreter/state/ModalState.h"
#include "interpreter/state/TransformStep.h"
#include "interpreter/state/WorkFrame.h"

// A work position becomes a machine position in these steps; the way back undoes them in the opposite order:
//
//   scale, turn, offsets and coordinate system (WorkFrame) -> matrix -> + tool offset -> warp
//
// The tool sits in the spindle as it does, whatever the workpiece's angle: nothing turns or scales its offset.

namespace Interpreter
{

using Guard = std::lock_guard<StateLock>;

POSITION ModalStateCls::WorkToMachine (const POSITION& work, bool matrix, bool metaStep, bool warp, double warpZ) const
{
    const Guard guard (lock);
    POSITION p = WorkFrame (*this).ToPlace (work) + toolOnMachine (*this);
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
    POSITION p = machine;
    if (warp && warpOn)
        p.Z -= warpZ;
    if (metaStep && metaOn && meta.IsActive())
        p = meta.ToWork (p);
    if (matrix)
        p = undoTransform (*this, p);
    return WorkFrame (*this).ToWork (p - toolOnMachine (*this));
}

POSITION ModalStateCls::ToMachine (const POSITION& work) const
{
    const Guard guard (lock);
    const POSITION flat = WorkToMachine (work, true, true, false, 0.0);
    return POSITION (flat).AddZ (warpAt (*this, flat));
}

POSITION ModalStateCls::ToWork (const POSITION& machine) const
{
    const Guard guard (lock);
    return MachineToWork (machine, true, true, true, warpAt (*this, machine));
}

void ModalStateCls::MachineToWork()
{
    const Guard guard (lock);
    workPosition = ToWork (machinePosition);
}

POSITION ModalStateCls::GetProgramOrigin (double& angleXYZ, double& angleUVW) const
{
    const Guard guard (lock);
    const WorkFrame frame (*this);
    angleXYZ = frame.coordSysRotation + (std::isfinite (rotationAngleXYZ) ? rotationAngleXYZ : 0.0);
    angleUVW = frame.coordSysRotation + (std::isfinite (rotationAngleUVW) ? rotationAngleUVW : 0.0);
    return frame.ToPlace (POSITION());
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

bool ModalStateCls::SplitPlaneCoords (const POSITION& in, POSITION& out, double& angle, double& distance, double angleWord,
                                      double distanceWord) const
{
    return splitPlaneCoords (polarMode, plane, in, out, angle, distance, angleWord, distanceWord);
}

} // namespace Interpreter
