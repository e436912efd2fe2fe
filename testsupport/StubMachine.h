/*
 * Answers the interpreter's questions about its machine from a few public fields, with no
 * controller behind them. A test writes the fields directly; the getters read them at the moment
 * of the call, while UpdateModalState carries the motor position into the modal state when it is
 * called. The remaining answers are constants, mostly 0 or false, or are computed from the channel
 * number. Nothing moves by itself, so a test that needs another position, speed or input has to
 * set it before the code under test asks.
 */
#pragma once

#include "core/Position.h"
#include "interpreter/state/ModalState.h"
#include "machine/MachineStateProvider.h"

// A machine that stands where the test puts it.
class StubMachine : public Interpreter::MachineStateProviderCls
{
public:
    POSITION motorPosition;
    // Starts invalid, so IsProbeValid is false until a test stores a position here or sets one of
    // its axes.
    POSITION probePosition = POSITION::Invalid();
    // Serves both IsIdle and IsBufferEmpty: a machine set to busy also reports a buffer that still
    // holds something.
    bool idle = true;
    int serial = 0, spindleDir = 0;
    double speed = 0.0;
    // Bit masks that are handed out whole. They are independent of the counts below, which stay 0
    // even when bits are set here.
    uint32_t inputs = 0, outputs = 0;

    bool UpdateModalState (Interpreter::ModalStateCls* state) override
    {
        // The machine position has to be in the state before MachineToWork is called on it, or the
        // call would work with the previous position.
        state->machinePosition = motorPosition;
        state->MachineToWork();
        return true;
    }
    // Together with IsVersionValid this lets callers get past their checks for a usable machine,
    // although the versions themselves are 0.
    bool IsInitialized() override { return true; }
    int64_t GetConnectTime() override { return 0; }
    int GetSerial() override { return serial; }
    int GetHwVersion() override { return 0; }
    int GetSwVersion() override { return 0; }
    bool IsVersionValid() override { return true; }
    bool IsIdle() override { return idle; }
    bool IsEStop() override { return false; }
    bool IsStop() override { return false; }
    bool IsPause() override { return false; }
    bool IsProg() override { return false; }
    bool IsCmd() override { return false; }
    bool IsJog() override { return false; }
    POSITION GetMotorPosition() override { return motorPosition; }
    // The axis is used as an index without a check, so it must be one that POSITION has. The same
    // goes for GetProbePositionAxis.
    double GetMotorPositionAxis (int axis) override { return motorPosition.values[axis]; }
    POSITION GetMotorBacklash() override { return {}; }
    double GetMotorBacklashAxis (int) override { return 0; }
    // Invalidates the field itself. A test that wants a probe result after a reset has to store it
    // again.
    void ResetProbe() override { probePosition.SetInvalid(); }
    POSITION GetProbePosition() override { return probePosition; }
    double GetProbePositionAxis (int axis) override { return probePosition.values[axis]; }
    // One valid axis is enough, so a probe position with only Z set counts as valid.
    bool IsProbeValid() override { return probePosition.HasAnyValid(); }
    double GetThcValue() override { return 0; }
    bool IsThcEnabled() override { return false; }
    double GetSpeed() override { return speed; }
    double GetAccel() override { return 0; }
    double GetSpindleSpeed() override { return 0; }
    double GetSpindleIdxSpeed() override { return 0; }
    double GetSpindleEncSpeed() override { return 0; }
    double GetSpindleUISpeed() override { return 0; }
    int GetSpindleDir() override { return spindleDir; }
    bool IsMistOn() override { return false; }
    bool IsFloodOn() override { return false; }
    int GetBufferAvailable() override { return 0; }
    bool IsBufferEmpty() override { return idle; }
    double GetBufferUtilization() override { return 0; }
    int GetSourceIndex() override { return 0; }
    int GetCurrentLine() override { return 0; }
    bool IsSpeedOverrideEnabled() override { return false; }
    bool IsSpindleOverrideEnabled() override { return false; }
    bool IsPauseEnabled() override { return false; }
    int GetOutputMax() override { return 0; }
    int GetOutputCount() override { return 0; }
    uint32_t GetOutputs() override { return outputs; }
    int GetPwmMax() override { return 0; }
    int GetPwmCount() override { return 0; }
    int GetPwmKind() override { return 0; }
    // Grows with the channel, so that two channels never look alike: channel 0 gives 10 and
    // channel 2 gives 30. The duty below follows the same pattern with 1000 and 3000.
    uint32_t GetOutputFreq (int channel) override { return 10u * (uint32_t) (channel + 1); }
    uint32_t GetOutputDuty (int channel) override { return 1000u * (uint32_t) (channel + 1); }
    int GetInputMax() override { return 0; }
    int GetInputCount() override { return 0; }
    uint32_t GetInputs() override { return inputs; }
    int GetLimitMax() override { return 0; }
    int GetLimitCount() override { return 0; }
    uint32_t GetLimits() override { return 0; }
    int GetJogMax() override { return 0; }
    int GetJogCount() override { return 0; }
    uint32_t GetJogInputs() override { return 0; }
    int GetJogPotMax() override { return 0; }
    int GetJogPot() override { return 0; }
    int GetCtrlMax() override { return 0; }
    int GetCtrlCount() override { return 0; }
    uint32_t GetCtrl() override { return 0; }
    int GetAuxMax() override { return 0; }
    int GetAuxCount() override { return 0; }
    int GetAuxKind() override { return 0; }
    // Carries the channel in its value: channel 3 reads as 103. A caller that asks for the wrong
    // channel therefore gets a visibly different number.
    int GetAux (int channel) override { return 100 + channel; }
    int GetExtInMax() override { return 0; }
    int GetExtInCount() override { return 0; }
    uint32_t GetExtIn (int) override { return 0; }
    int GetExtOutMax() override { return 0; }
    int GetExtOutCount() override { return 0; }
    uint32_t GetExtOut (int) override { return 0; }
    bool IsError() override { return false; }
    bool IsMotorsEnabled() override { return false; }
    bool IsLimitsEnabled() override { return false; }
    int GetAxisLock() override { return 0; }
    double GetCtrlSpindleIdxRpm() override { return 0; }
    int GetCtrlSpindleIdxValue() override { return 0; }
    double GetCtrlSpindleRpm() override { return 0; }
    int GetCtrlSpindleDir() override { return 0; }
    int GetCtrlSpindleValue() override { return 0; }
    double GetCtrlMpgRpm() override { return 0; }
    int GetCtrlMpgDir() override { return 0; }
    int GetCtrlMpgValue() override { return 0; }
    double GetCtrlMpgVelocity() override { return 0; }
    double GetCtrlEncRpm() override { return 0; }
    int GetCtrlEncDir() override { return 0; }
    int GetCtrlEncValue() override { return 0; }
};
