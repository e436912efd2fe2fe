#include "interpreter/state/ProgramModes.h"

#include "machine/MachineStateProvider.h"
#include "machine/ModalValues.h"

namespace Interpreter
{

using V = ModalValues;

void takeCallerModes (ModalValues& values, const ModalValues& caller, const ModalValues& since)
{
    const auto takeOne = [&] (auto field)
    {
        if (values.*field == since.*field)
            values.*field = caller.*field;
    };
    const auto take = [&] (auto... fields) { (takeOne (fields), ...); };
    take (&V::units, &V::plane, &V::distanceMode, &V::arcCentreMode, &V::rotaryDistanceMode, &V::latheMode, &V::cycleReturnMode,
          &V::polarMode);
    take (&V::toolOffsetOn, &V::coordSys, &V::blendMode, &V::blendTolerance);
    take (&V::feedMode, &V::feedUnits, &V::feedPerMinute, &V::feedInverseTime, &V::feedPerRevolution);
    take (&V::spindleMode, &V::spindleSpeed, &V::spindleSurfaceSpeed, &V::spindleSpeedLimit);
    take (&V::motorsEnabled, &V::hardLimitsEnabled, &V::softLimitsEnabled, &V::feedOverrideEnabled, &V::spindleOverrideEnabled,
          &V::pauseEnabled, &V::thcOn, &V::thcValue, &V::thcFlag, &V::transformOn, &V::metaOn, &V::warpOn, &V::axisSwapOn);
}

void takeSwitches (ModalValues& values, MachineStateProviderCls& machine)
{
    const int direction = machine.GetSpindleDir();
    values.spindleState = direction == 0 ? SpindleOff : direction > 0 ? SpindleOnCW : SpindleOnCCW;
    values.mistOn = machine.IsMistOn();
    values.floodOn = machine.IsFloodOn();
}

void endSurfaceSpeed (ModalValues& values)
{
    if (values.spindleMode == ConstantSurfaceSpeed)
        values.spindleSpeed = values.programSpindleRpm;
    values.spindleMode = ConstantRpm;
}

void endRunModes (ModalValues& values)
{
    values.toolCompMode = 0;
    values.toolCompDiameter = 0.0;
    if (values.motionMode > 10)
        values.motionMode = 800;
}

} // namespace Interpreter
