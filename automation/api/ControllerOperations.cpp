#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "core/Live.h"
#include "core/Units.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"

// An operation a line:
// clang-format off

using OperationFrame::isUp;

namespace
{
    constexpr double noNumber = std::numeric_limits<double>::quiet_NaN();

    MachineStateCls& machine() { return *Globals().machineState; }
    double displayLength (double mm) { return readLive (Settings().units) == 1 ? mm / mmPerInch : mm; }
    int lowWord (int value) { return value & 0xffff; }

    // Not the panels' copies: those are as old as the last tick.
    POSITION inUnits (const POSITION& position) { return position.MmToInch (readLive (Settings().units) == 1); }
    POSITION motor() { return machine().GetMotorPosition(); }
    POSITION work() { return Globals().machineState->ToWork (motor()); }
    POSITION workUnits() { return inUnits (work()); }
    POSITION motorUnits() { return inUnits (motor()); }

    double axisOf (POSITION (*read)(), int axis)
    {
        return isUp() && axis >= 0 && axis < 9 ? read().values[axis] : noNumber;
    }

    // One copy, so that the axes belong together.
    bool fill (POSITION (*read)(), std::initializer_list<double*> axes)
    {
        if (! isUp())
            return false;
        const auto position = read();
        int axis = 0;
        for (auto* value : axes)
            *value = position.values[axis++];
        return true;
    }
}

bool API_InfoIsInitialized() { return isUp() && machine().IsInitialized(); }
int API_InfoSerial() { return isUp() ? machine().GetSerial() : 0; }
int API_InfoHWVersion() { return isUp() ? machine().GetHwVersion() : 0; }
int API_InfoSWVersion() { return isUp() ? machine().GetSwVersion() : 0; }
bool API_InfoIsVersionValid() { return isUp() && machine().IsVersionValid(); }

double API_InfoMotorPosition (int axis) { return axisOf (motor, axis); }
double API_InfoWorkPosition (int axis) { return axisOf (work, axis); }
double API_InfoWorkUnitsPosition (int axis) { return axisOf (workUnits, axis); }
double API_InfoMotorUnitsPosition (int axis) { return axisOf (motorUnits, axis); }

bool API_InfoMotorPosition3 (double* x, double* y, double* z) { return fill (motor, {x, y, z}); }
bool API_InfoWorkPosition3 (double* x, double* y, double* z) { return fill (work, {x, y, z}); }
bool API_InfoWorkUnitsPosition3 (double* x, double* y, double* z) { return fill (workUnits, {x, y, z}); }
bool API_InfoMotorUnitsPosition3 (double* x, double* y, double* z) { return fill (motorUnits, {x, y, z}); }

bool API_InfoMotorPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w)
{
    return fill (motor, {x, y, z, a, b, c, u, v, w});
}

bool API_InfoWorkPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w)
{
    return fill (work, {x, y, z, a, b, c, u, v, w});
}

bool API_InfoWorkUnitsPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w)
{
    return fill (workUnits, {x, y, z, a, b, c, u, v, w});
}

bool API_InfoMotorUnitsPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w)
{
    return fill (motorUnits, {x, y, z, a, b, c, u, v, w});
}

double API_InfoSpeed() { return isUp() ? displayLength (machine().GetSpeed() * 60.0) : noNumber; }
double API_InfoAcceleration() { return isUp() ? displayLength (machine().GetAccel()) : noNumber; }
double API_InfoSpindle() { return isUp() ? machine().GetSpindleUISpeed() : noNumber; }
double API_InfoSpindleIdx() { return isUp() ? machine().GetSpindleIdxSpeed() : noNumber; }
double API_InfoSpindleEnc() { return isUp() ? machine().GetSpindleEncSpeed() : noNumber; }
double API_InfoSpindleSet() { return isUp() ? machine().GetSpindleSpeed() : noNumber; }

bool API_InfoSpeedOverrideEnabled() { return isUp() && machine().IsSpeedOverrideEnabled(); }
bool API_InfoSpindleOverrideEnabled() { return isUp() && machine().IsSpindleOverrideEnabled(); }
int API_InfoOutput() { return isUp() ? int (machine().GetOutputs()) : 0; }
int API_InfoInput() { return isUp() ? int (machine().GetInputs()) : 0; }
int API_InfoLimit() { return isUp() ? int (machine().GetLimits()) : 0; }
int API_InfoJog() { return isUp() ? int (machine().GetJogInputs()) : 0; }
double API_InfoOutputFreq (int channel) { return isUp() ? machine().GetOutputFreq (channel) / 10.0 : noNumber; }
double API_InfoOutputDuty (int channel) { return isUp() ? machine().GetOutputDuty (channel) / 1000.0 : noNumber; }
int API_InfoJogPot() { return isUp() ? lowWord (machine().GetJogPot()) : 0; }
int API_InfoAux (int channel) { return isUp() ? lowWord (machine().GetAux (channel)) : 0; }
int API_InfoBufferAvailable() { return isUp() ? machine().GetBufferAvailable() : 0; }
double API_InfoBufferUtilization() { return isUp() ? machine().GetBufferUtilization() : noNumber; }
