#pragma once

#include "core/Position.h"
#include "core/Vector.h"
#include "machine/Controller.h"
#include "machine/MachineStateProvider.h"
#include "machine/MachineStatus.h"
#include "machine/RunState.h"

#include <functional>
#include <memory>
#include <mutex>

class EngineServices;
struct ModalValues;

/**
    The machine: what its controller reports, the one current controller, and the positions as operators read them.

    Every call into the controller goes through the Ctrl operations. They take the controller's lock and do nothing (0) while
    no controller is open. Only an e-stop never waits for the lock.
*/
class MachineStateCls : public Interpreter::MachineStateProviderCls, public ControllerServices
{
public:
    explicit MachineStateCls (EngineServices& services);
    ~MachineStateCls() override;

    /** Null: no engine, the machine is idle. */
    void SetEngine (RunStateCls* engine) { runState = engine != nullptr ? engine : &noEngine; }

    /** The engine's commands go to this connection only: a run must not go on with another controller. */
    void SetRunConnection (int64_t connectTime) { runConnection = connectTime; }

    // ---- ControllerServices ----

    SettingsStruct& GetSettings() override;
    MachineStatusStruct& GetStatus() override { return status; }
    RunStateCls& GetRunState() override { return *runState; }
    void Print (const juce::String& text, bool newLine) override;
    void PrintNewLine (bool force) override;
    void SetParameter (int number, double value) override;

    // ---- The current controller ----

    /** Start of the application: nothing connected. */
    void InitController();
    /** End of the application. */
    void DeleteController();
    void CloseController (bool installDummy);
    /** Makes the driver for a device, not opened yet. Null: there is none. */
    using DriverBuilder = std::function<std::unique_ptr<ControllerCls> (ControllerServices&)>;
    /** Replaces the controller by the one that is built; by none when it can't be opened. */
    void CreateController (const DriverBuilder& build);
    /** Opens the driver and makes it current; false: it could not be opened, and nothing is connected. */
    bool InstallController (std::unique_ptr<ControllerCls> driver);

    /** The link of a device driver, with the controller's lock held: for one exchange or report, never across a dialog. None
     * while the device doesn't answer. */
    class DeviceLoan
    {
    public:
        DeviceLoan (std::unique_lock<std::recursive_mutex> held, const std::unique_ptr<ControllerCls>& driver);
        CtrlContext* Get() const { return device; }
        explicit operator bool() const { return device != nullptr; }

    private:
        std::unique_lock<std::recursive_mutex> lock;
        CtrlContext* device;
    };
    DeviceLoan CtrlGetDevice();

    juce::WaitableEvent* CtrlCreateEvent (int key);
    bool CtrlPoll();
    bool CtrlPollNow();
    bool CtrlPollIfFree();
    bool CtrlHasSourceIndex();
    bool CtrlConfigure();
    bool CtrlTransact (const void* request, void* reply);
    bool CtrlMarker (int sourceIndex, int line);
    /** Returns at once: if another thread holds the lock, that thread sends the e-stop. */
    bool CtrlEStop (bool on);
    bool CtrlBegin (int sourceIndex, int line, int flags, const int32_t* steps);
    bool CtrlAbort();
    bool CtrlFlushMoves();
    bool CtrlDiscardMoves();
    bool CtrlMove (int sourceIndex, int line, const int32_t* steps, const int16_t* backlash, uint8_t flags, float velocity,
                   float acceleration);
    bool CtrlBacklash (int sourceIndex, int line, const int16_t* backlash);
    bool CtrlSetPosition (int sourceIndex, int line, int axisMask, const int32_t* steps);
    bool CtrlProbe (int sourceIndex, int line, int probeMode);
    bool CtrlDelay (int sourceIndex, int line, double seconds);
    bool CtrlSpindle (int sourceIndex, int line, int direction, bool immediate, float speed);
    bool CtrlSpindleCmd (int sourceIndex, int line, int code, bool immediate, float speed);
    bool CtrlMist (int sourceIndex, int line, bool on, bool immediate);
    bool CtrlFlood (int sourceIndex, int line, bool on, bool immediate);
    bool CtrlOutput (int sourceIndex, int line, int pin, int value, bool immediate);
    bool CtrlOutputPWM (int sourceIndex, int line, int channel, bool immediate, double frequency, double duty);
    bool CtrlMotorsEnable (int sourceIndex, int line, bool on, bool immediate);
    bool CtrlLimitsHardEnable (int sourceIndex, int line, bool on, bool immediate);
    bool CtrlExtOut (int sourceIndex, int line, int channel, int value, const uint8_t* data, int length, int replyParam,
                     int replyCount);
    bool CtrlSerial (int sourceIndex, int line, int port, const uint8_t* data, int length, int replyParam, int replyCount);
    bool CtrlI2C (int sourceIndex, int line, int address, const uint8_t* data, int length, int replyParam, int replyCount);
    bool CtrlOption (int sourceIndex, int line, bool enable, bool flag, double value);
    bool CtrlTHCTrigger (bool on, int value);
    bool CtrlProbeTrigger();

    // For the windows: they never wait. 0 also while the controller is busy: keep showing the last values then.
    int CtrlGetIOGroupCount();
    bool CtrlGetIONames (int group, IONameTable* table);
    int CtrlGetIOValues (int groupId, int32_t* values, int32_t* scales);

    // ---- Values, any thread ----

    bool UpdateModalState (Interpreter::ModalStateCls* state) override;

    bool IsInitialized() override { return status.initialized; }
    int64_t GetConnectTime() override { return status.connectTime; }
    int GetControllerKind() const { return status.controllerKind; }
    int GetSerial() override { return status.serial; }
    int GetHwVersion() override { return status.hwVersion; }
    int GetSwVersion() override;
    bool IsVersionValid() override { return status.versionValid; }

    bool IsIdle() override;
    bool IsEStop() override;
    bool IsStop() override;
    bool IsPause() override;
    bool IsProg() override;
    bool IsCmd() override;
    bool IsJog() override;

    POSITION GetMotorPosition() override;
    double GetMotorPositionAxis (int axis) override { return status.motorPosition[axis]; }
    POSITION GetMotorBacklash() override;
    double GetMotorBacklashAxis (int axis) override { return status.backlash[axis]; }
    void ResetProbe() override;
    POSITION GetProbePosition() override;
    double GetProbePositionAxis (int axis) override { return status.probePosition[axis]; }
    bool IsProbeValid() override { return status.probeValid; }
    double GetThcValue() override { return status.thcValue; }
    bool IsThcEnabled() override { return status.thcEnabled; }

    double GetSpeed() override { return status.speed; }
    double GetAccel() override { return status.accel; }
    double GetSpindleSpeed() override { return status.spindleSpeed; }
    double GetSpindleIdxSpeed() override { return status.ctrlSpindleIdxRpm; }
    double GetSpindleEncSpeed() override { return status.ctrlSpindleRpm * status.ctrlSpindleDir; }
    double GetSpindleUISpeed() override;
    int GetSpindleDir() override { return status.spindleDir; }
    bool IsMistOn() override { return status.mistOn; }
    bool IsFloodOn() override { return status.floodOn; }

    int GetBufferAvailable() override { return status.bufferAvailable; }
    bool IsBufferEmpty() override { return status.bufferEmpty; }
    double GetBufferUtilization() override { return status.bufferUtilization; }
    int GetSourceIndex() override { return status.sourceIndex; }
    int GetCurrentLine() override { return status.currentLine; }

    bool IsSpeedOverrideEnabled() override { return status.speedOverrideEnabled; }
    bool IsSpindleOverrideEnabled() override { return status.spindleOverrideEnabled; }
    bool IsPauseEnabled() override { return status.pauseEnabled; }
    void SetSpeedOverrideEnabled (bool on) { status.speedOverrideEnabled = on; }
    void SetSpindleOverrideEnabled (bool on) { status.spindleOverrideEnabled = on; }
    void SetPauseEnabled (bool on) { status.pauseEnabled = on; }

    int GetOutputMax() override { return 32; }
    int GetOutputCount() override { return status.outputCount; }
    uint32_t GetOutputs() override { return status.outputs; }
    int GetPwmMax() override { return 32; }
    int GetPwmCount() override { return status.pwmCount; }
    int GetPwmKind() override { return status.pwmKind; }
    uint32_t GetOutputFreq (int channel) override;
    uint32_t GetOutputDuty (int channel) override;
    int GetInputMax() override { return 32; }
    int GetInputCount() override { return status.inputCount; }
    uint32_t GetInputs() override { return status.inputs; }
    int GetLimitMax() override { return 32; }
    int GetLimitCount() override { return status.limitCount; }
    uint32_t GetLimits() override { return status.limits; }
    int GetJogMax() override { return 32; }
    int GetJogCount() override { return status.jogCount; }
    uint32_t GetJogInputs() override { return status.jogInputs; }
    int GetJogPotMax() override { return 20000; }
    int GetJogPot() override { return status.jogPot; }
    int GetCtrlMax() override { return 32; }
    int GetCtrlCount() override { return status.ctrlCount; }
    uint32_t GetCtrl() override { return status.ctrl; }
    int GetAuxMax() override { return 8; }
    int GetAuxCount() override { return status.auxCount; }
    int GetAuxKind() override { return status.auxKind; }
    int GetAux (int channel) override;
    int GetExtInMax() override { return 2; }
    int GetExtInCount() override { return status.extInCount; }
    uint32_t GetExtIn (int word) override;
    int GetExtOutMax() override { return 2; }
    int GetExtOutCount() override { return status.extOutCount; }
    uint32_t GetExtOut (int word) override;

    bool IsError() override { return status.error; }
    bool IsMotorsEnabled() override { return status.motorsEnabled; }
    bool IsLimitsEnabled() override { return status.limitsEnabled; }
    int GetAxisLock() override { return status.axisLock; }

    double GetCtrlSpindleIdxRpm() override { return status.ctrlSpindleIdxRpm; }
    int GetCtrlSpindleIdxValue() override { return status.ctrlSpindleIdxValue; }
    double GetCtrlSpindleRpm() override { return status.ctrlSpindleRpm; }
    int GetCtrlSpindleDir() override { return status.ctrlSpindleDir; }
    int GetCtrlSpindleValue() override { return status.ctrlSpindleValue; }
    double GetCtrlMpgRpm() override { return status.ctrlMpgRpm; }
    int GetCtrlMpgDir() override { return status.ctrlMpgDir; }
    int GetCtrlMpgValue() override { return status.ctrlMpgValue; }
    double GetCtrlMpgVelocity() override { return status.ctrlMpgVelocity; }
    double GetCtrlEncRpm() override { return status.ctrlEncRpm; }
    int GetCtrlEncDir() override { return status.ctrlEncDir; }
    int GetCtrlEncValue() override { return status.ctrlEncValue; }

    // ---- The program ----

    /** The modes, offsets and switches that hold where the machine is; the interpreter is ahead of it. On any thread. */
    std::shared_ptr<const ModalValues> GetModalValues() const;
    /** The spindle speed (rpm) that the program asks for where the machine is now. The driver applies the override. */
    double GetProgrammedSpindleSpeed() const;
    /** Called by the engine. Null: the interpreter isn't ahead of the machine, so the modal state itself holds. */
    void SetModalValues (std::shared_ptr<const ModalValues> values);
    /** The work position of a machine position, with the offsets of GetModalValues. On any thread. */
    POSITION ToWork (const POSITION& place) const;
    /**
        The machine's position. An axis whose motor stands on the step nearest to its known place keeps that place: else the
        rounding would add up in relative moves and jog steps. Otherwise the step nearest to a limit counts as the limit:
        that step may lie beyond the limit, where no arc can begin.
    */
    POSITION GetPlace (const POSITION& known);

    // ---- Positions for operators, as fresh as the last UpdatePositions ----

    /** Every tick of the windows' timer, on the message thread. */
    void UpdatePositions();
    /** Where the command in work ends; the engine keeps it up to date. Null changes nothing. */
    void SetTargetPosition (const POSITION* position);

    // "Units" are those of the display.
    POSITION GetMotorUnitsPosition() const { return GetViews().motorUnits; }
    POSITION GetWorkPosition() const { return GetViews().work; }
    POSITION GetWorkUnitsPosition() const { return GetViews().workUnits; }
    POSITION GetOperatorPosition() const { return GetViews().operatorPos; }
    POSITION GetOperatorUnitsPosition() const { return GetViews().operatorUnits; }
    POSITION GetDistanceToGo() const { return GetViews().distanceToGo; }
    /** Of the axis groups XYZ, ABC and UVW. */
    VECTOR GetDistanceLengths() const;

    // ---- The USB pendant, written by its driver ----

    struct PendantState
    {
        uint16_t key = 0;
        uint8_t axis = 0, mode = 0; // the selectors' places; mode 1 to 5, 0 none
        int8_t delta = 0;           // counts of the wheel in the last report
        int32_t value = 0;          // sum of all counts
        int8_t axisNum = -1;        // the axis that the wheel jogs, -1 none
        double velocity = 0.0;      // counts a second
        bool released = true;       // the wheel has come to rest since it last turned
    };
    /** Call it again and again while the wheel turns: a velocity is forgotten after a quarter of a second. */
    void SetPendantState (const PendantState& state);
    PendantState GetPendantState() const;

private:
    struct Views
    {
        POSITION motorUnits = POSITION::Invalid();
        POSITION work = POSITION::Invalid();
        POSITION workUnits = POSITION::Invalid();
        POSITION operatorPos;
        POSITION operatorUnits;
        POSITION distanceToGo;
    };

    Views GetViews() const;
    void UpdateDistanceToGo (Views& next);
    double GetWarpZ (const POSITION& motor, bool warpOn);

    /** Runs the call under the lock, and after it every e-stop that could not wait for it. */
    template <typename Call>
    auto WithController (Call call) -> decltype (call (std::declval<ControllerCls&>()));
    /** For commands of the engine: only on the connection that SetRunConnection has named. */
    template <typename Call>
    bool WithRunController (Call call);
    template <typename Call>
    bool WithRunController (bool immediate, Call call);
    /** Gives up when the lock isn't free within waitMs. */
    template <typename Call>
    auto TryWithController (int waitMs, Call call) -> decltype (call (std::declval<ControllerCls&>()));
    std::unique_lock<std::recursive_mutex> LockToClose();
    /** Returned without the lock when that isn't free within waitMs. */
    std::unique_lock<std::recursive_mutex> TryLock (int waitMs);
    void SendPostedEStop();
    void SendLateEStop();

    EngineServices& services;
    MachineStatusStruct status;
    RunStateCls noEngine;
    std::atomic<RunStateCls*> runState;

    std::recursive_mutex controllerLock; // guards controller and every call into it
    std::unique_ptr<ControllerCls> controller;
    Live<int64_t> runConnection;

    std::atomic<bool> stopLatch{false}; // a stop stays visible until the machine is idle

    mutable std::mutex viewsLock; // guards these two
    Views views;
    std::shared_ptr<const ModalValues> modalValues;
    Live<double> targetPosition[9];
    double lastWarpTime = -1.0; // ms; these four belong to UpdatePositions
    double lastQuietTime = 0.0;
    double cachedWarpZ = 0.0;
    bool stopSeen = false;

    mutable std::mutex pendantLock; // guards these two
    PendantState pendant;
    double pendantTime = 0.0; // s
};
