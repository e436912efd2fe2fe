#pragma once

#include "core/Position.h"
#include "devices/drivers/IOGroups.h"

#include <array>
#include <memory>
#include <mutex>
#include <random>

/**
    A motion controller without a device. It takes the same commands as a real one, keeps them in a small buffer, executes one
    each cycle on its own thread and reports the same status. The machine keeps its position in the settings.
*/
class ControllerSim : public ControllerWithIO, private juce::Thread
{
public:
    explicit ControllerSim (ControllerServices& services);
    ~ControllerSim() override;

    bool Open() override;
    void Close() override;
    bool Poll (int minIntervalMs) override;
    bool IsOpen() override { return true; }

    bool HasSourceIndex() override { return true; }
    bool CmdMarker (int sourceIndex, int line) override;
    bool CmdEStop (bool on) override;
    bool CmdBegin (int sourceIndex, int line, int flags, const int32_t* steps) override;
    bool CmdAbort() override;
    bool CmdMove (int sourceIndex, int line, const int32_t* steps, const int16_t* backlash, uint8_t flags, float velocity,
                  float acceleration) override;
    bool CmdBacklash (int sourceIndex, int line, const int16_t* backlash) override;
    bool CmdSetPosition (int sourceIndex, int line, int axisMask, const int32_t* steps) override;
    bool CmdDelay (int sourceIndex, int line, double seconds) override;
    bool CmdSpindle (int sourceIndex, int line, int direction, bool immediate, float speed) override;
    bool CmdSpindleCmd (int sourceIndex, int line, int code, bool immediate, float speed) override;
    bool CmdMist (int sourceIndex, int line, bool on, bool immediate) override;
    bool CmdFlood (int sourceIndex, int line, bool on, bool immediate) override;
    bool CmdOutput (int sourceIndex, int line, int pin, int value, bool immediate) override;
    bool CmdOutputPWM (int sourceIndex, int line, int channel, bool immediate, double frequency, double duty) override;
    bool CmdExtOut (int sourceIndex, int line, int channel, int value, const uint8_t* data, int length, int replyParam,
                    int replyCount) override;
    bool CmdProbeTrigger() override;

    /** One pass of the simulator's thread: executes what is due. */
    void RunPass();

protected:
    /**
        For simulated machines with something to touch: the event that the machine's new position causes (see
        RunStateCls::ControllerEvent), 0 none. flags are those of the move.
    */
    virtual int CheckContact (const POSITION& /*units*/, int /*flags*/) { return 0; }
    /** The machine stands where it stood, but from now on that place is called another position. */
    virtual void PositionDeclared (int /*axis*/, double /*oldUnits*/, double /*newUnits*/) {}

    std::recursive_mutex lock; // guards everything below; never held while anything waits
    uint32_t inputWord = 0;
    uint32_t limitWord = 0;

private:
    enum RecordType
    {
        RecordMarker = 1,
        RecordMove,
        RecordBacklash,
        RecordSetPosition,
        RecordDelay,
        RecordSpindle,
        RecordSpindleCmd,
        RecordFlood,
        RecordMist,
        RecordOutput,
        RecordOutputPWM,
        RecordExtOut
    };

    struct SimRecord
    {
        int type = RecordMarker;
        int sourceIndex = -1;
        int line = -1;
        std::array<int32_t, 9> steps{};
        std::array<int16_t, 9> backlash{};
        int code = 0; // flags, axis mask, direction, command, pin or channel
        int value = 0;
        uint32_t data = 0;
        double amount = 0.0; // velocity, seconds, speed
        double amount2 = 0.0;
        double frequency = 0.0; // Hz
        double duty = 0.0;      // percent
    };

    struct Pwm
    {
        int frequency = 0; // tenths of Hz
        int duty = 0;      // thousandths of a percent
    };

    static constexpr int ringSize = 10;

    void run() override;
    void Disconnect (int timeoutMs);
    SimRecord MakeRecord (RecordType type, int sourceIndex, int line) const;
    bool PushRecord (const SimRecord& record);
    bool SendRecord (const SimRecord& record, bool immediate);
    int GetUsedCount() const { return (writeIndex - readIndex + ringSize) % ringSize; }
    int GetFreeCount() const { return ringSize - 1 - GetUsedCount(); }
    void ClearBuffer();
    void PublishBuffer();

    void RunCycle();
    bool Execute (const SimRecord& record);
    void Move (const SimRecord& record);
    void SetPosition (const SimRecord& record);
    void StorePosition (int axis);
    void Trip (int event);

    // Spindle, coolant, outputs
    void SetSpindle (int direction, double speed, double frequency, double duty);
    void SetSpindleOutputs (bool writePwm, Pwm value);
    void ApplySpindleCmd (int code, double speed);
    void SetMist (bool on);
    void SetFlood (bool on);
    void SetPin (int pin, bool on);
    void SetOutput (int pin, int value);
    void SetPwm (int channel, double frequency, double duty);
    void SetExtOut (int channel, int value, uint32_t data);
    Pwm* GetChannel (int channel);
    void ApplyEStopSettings();
    void ReportSpindle();

    bool estop = false;
    bool tripped = false; // moves are dropped until the next run begins
    int reportedSource = -1;
    int reportedLine = -1;
    std::array<SimRecord, ringSize> ring;
    int writeIndex = 0;
    int readIndex = 0;
    double lastCycle = -1.0; // ms
    double delayEnd = -1.0;  // ms, of the Delay in work

    // In steps: the motor stands at base position + taken-up play.
    POSITION motorPosition;
    POSITION basePosition;
    POSITION backlashState;
    POSITION backlashSize;
    POSITION stepsPerUnit;
    double velocity = 0.0;
    double acceleration = 0.0;

    int spindleDir = 0;
    double spindleSpeed = 0.0;
    double actualSpindleSpeed = 0.0; // signed, follows the speed above
    double signedSpindleSpeed = 0.0; // of the last turning spindle, for restarts
    Pwm rememberedPwm;
    bool mist = false;
    bool flood = false;
    uint32_t outputs = 0;
    Pwm pwm1, pwm2, pwm6;
    uint32_t extOut[2] = {};
    std::mt19937 jitter;
};
