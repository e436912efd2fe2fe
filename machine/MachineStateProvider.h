#pragma once

#include "core/Position.h"

#include <cstdint>

namespace Interpreter
{

class ModalStateCls;

/** What the interpreter, its parameters and the user interface read of the machine. Axes are 0 (X) to 8 (W). */
class MachineStateProviderCls
{
public:
    virtual ~MachineStateProviderCls() = default;

    /** Takes the machine's position and switches over into the state. True when the machine position has changed. */
    virtual bool UpdateModalState (ModalStateCls* state) = 0;

    // The controller.
    virtual bool IsInitialized() = 0;
    virtual int64_t GetConnectTime() = 0;
    virtual int GetSerial() = 0;
    virtual int GetHwVersion() = 0;
    virtual int GetSwVersion() = 0;
    virtual bool IsVersionValid() = 0;

    // What the engine is doing.
    virtual bool IsIdle() = 0;
    virtual bool IsEStop() = 0;
    virtual bool IsStop() = 0;
    virtual bool IsPause() = 0;
    virtual bool IsProg() = 0;
    virtual bool IsCmd() = 0;
    virtual bool IsJog() = 0;

    // Positions in millimetres and degrees, machine coordinates.
    virtual POSITION GetMotorPosition() = 0;
    virtual double GetMotorPositionAxis (int axis) = 0;
    virtual POSITION GetMotorBacklash() = 0;
    virtual double GetMotorBacklashAxis (int axis) = 0;
    virtual void ResetProbe() = 0;
    virtual POSITION GetProbePosition() = 0;
    virtual double GetProbePositionAxis (int axis) = 0;
    virtual bool IsProbeValid() = 0;
    virtual double GetThcValue() = 0;
    virtual bool IsThcEnabled() = 0;

    // Path speed, spindle, coolant.
    virtual double GetSpeed() = 0;
    virtual double GetAccel() = 0;
    virtual double GetSpindleSpeed() = 0;
    virtual double GetSpindleIdxSpeed() = 0;
    virtual double GetSpindleEncSpeed() = 0; // negative counter-clockwise
    virtual double GetSpindleUISpeed() = 0;  // the one that the user chose to see
    virtual int GetSpindleDir() = 0;
    virtual bool IsMistOn() = 0;
    virtual bool IsFloodOn() = 0;

    // The controller's command buffer and the command in work.
    virtual int GetBufferAvailable() = 0;
    virtual bool IsBufferEmpty() = 0;
    virtual double GetBufferUtilization() = 0;
    virtual int GetSourceIndex() = 0;
    virtual int GetCurrentLine() = 0;

    virtual bool IsSpeedOverrideEnabled() = 0;
    virtual bool IsSpindleOverrideEnabled() = 0;
    virtual bool IsPauseEnabled() = 0;

    // Inputs and outputs: Max is what the word holds, Count what the connected model has.
    virtual int GetOutputMax() = 0;
    virtual int GetOutputCount() = 0;
    virtual uint32_t GetOutputs() = 0;
    virtual int GetPwmMax() = 0;
    virtual int GetPwmCount() = 0;
    virtual int GetPwmKind() = 0;
    virtual uint32_t GetOutputFreq (int channel) = 0; // tenths of Hz
    virtual uint32_t GetOutputDuty (int channel) = 0; // thousandths of a percent
    virtual int GetInputMax() = 0;
    virtual int GetInputCount() = 0;
    virtual uint32_t GetInputs() = 0;
    virtual int GetLimitMax() = 0;
    virtual int GetLimitCount() = 0;
    virtual uint32_t GetLimits() = 0;
    virtual int GetJogMax() = 0;
    virtual int GetJogCount() = 0;
    virtual uint32_t GetJogInputs() = 0;
    virtual int GetJogPotMax() = 0;
    virtual int GetJogPot() = 0;
    virtual int GetCtrlMax() = 0;
    virtual int GetCtrlCount() = 0;
    virtual uint32_t GetCtrl() = 0;
    virtual int GetAuxMax() = 0;
    virtual int GetAuxCount() = 0;
    virtual int GetAuxKind() = 0;
    virtual int GetAux (int channel) = 0;
    virtual int GetExtInMax() = 0;
    virtual int GetExtInCount() = 0;
    virtual uint32_t GetExtIn (int word) = 0;
    virtual int GetExtOutMax() = 0;
    virtual int GetExtOutCount() = 0;
    virtual uint32_t GetExtOut (int word) = 0;

    virtual bool IsError() = 0;
    virtual bool IsMotorsEnabled() = 0;
    virtual bool IsLimitsEnabled() = 0;
    virtual int GetAxisLock() = 0;

    // The controller's encoders: spindle, handwheel and general.
    virtual double GetCtrlSpindleIdxRpm() = 0;
    virtual int GetCtrlSpindleIdxValue() = 0;
    virtual double GetCtrlSpindleRpm() = 0;
    virtual int GetCtrlSpindleDir() = 0;
    virtual int GetCtrlSpindleValue() = 0;
    virtual double GetCtrlMpgRpm() = 0;
    virtual int GetCtrlMpgDir() = 0;
    virtual int GetCtrlMpgValue() = 0;
    virtual double GetCtrlMpgVelocity() = 0;
    virtual double GetCtrlEncRpm() = 0;
    virtual int GetCtrlEncDir() = 0;
    virtual int GetCtrlEncValue() = 0;
};

} // namespace Interpreter
