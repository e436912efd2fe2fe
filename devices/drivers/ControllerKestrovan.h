#pragma once

#include "devices/drivers/DeviceEvents.h"
#include "devices/drivers/IOGroups.h"
#include "devices/drivers/MpgSpeed.h"
#include "devices/link/CtrlRequests.h"

#include <array>
#include <deque>
#include <optional>

/**
    The maker's controllers, on USB or the network. Their answers carry the state of the whole machine, which goes to the
    machine's status after every exchange. Short moves are held back and sent many at a time.

    An emergency stop never queues: every wait here looks for one and sends it first, and the command that was in work is given
    up. Any other failure of the link closes the driver.
*/
class ControllerKestrovan : public ControllerWithIO
{
public:
    /** Address and port 0: on USB. */
    ControllerKestrovan (ControllerServices& controllerServices, IOGroupList groups, int deviceSerial, int deviceAddress,
                         int devicePort);
    ~ControllerKestrovan() override;

    CtrlContext* GetDevice() override { return link.get(); }
    bool Open() override;
    void Close() override;
    bool Poll (int minIntervalMs) override;
    bool IsOpen() override { return link != nullptr; }

    juce::WaitableEvent* GetEvent (int key) override { return events.Get (key); }
    juce::WaitableEvent* CreateEvent (int key) override { return events.Create (key); }

    bool HasSourceIndex() override { return true; }
    bool Configure() override;
    bool Transact (const void* request, void* reply) override;

    bool CmdMarker (int sourceIndex, int line) override;
    bool CmdEStop (bool on) override;
    bool CmdBegin (int sourceIndex, int line, int flags, const int32_t* steps) override;
    bool CmdAbort() override;
    bool FlushMoves() override;
    bool DiscardMoves() override;
    bool CmdMove (int sourceIndex, int line, const int32_t* steps, const int16_t* backlash, uint8_t flags, float velocity,
                  float acceleration) override;
    bool CmdSetPosition (int sourceIndex, int line, int axisMask, const int32_t* steps) override;
    bool CmdProbe (int sourceIndex, int line, int probeMode) override;
    bool CmdDelay (int sourceIndex, int line, double seconds) override;
    bool CmdSpindle (int sourceIndex, int line, int direction, bool immediate, float speed) override;
    bool CmdSpindleCmd (int sourceIndex, int line, int code, bool immediate, float speed) override;
    bool CmdMist (int sourceIndex, int line, bool on, bool immediate) override;
    bool CmdFlood (int sourceIndex, int line, bool on, bool immediate) override;
    bool CmdOutput (int sourceIndex, int line, int pin, int value, bool immediate) override;
    bool CmdOutputPWM (int sourceIndex, int line, int channel, bool immediate, double frequency, double duty) override;
    bool CmdMotorsEnable (int sourceIndex, int line, bool on, bool immediate) override;
    bool CmdLimitsHardEnable (int sourceIndex, int line, bool on, bool immediate) override;
    bool CmdExtOut (int sourceIndex, int line, int channel, int value, const uint8_t* data, int length, int replyParam,
                    int replyCount) override;
    bool CmdSerial (int sourceIndex, int line, int port, const uint8_t* data, int length, int replyParam,
                    int replyCount) override;
    bool CmdI2C (int sourceIndex, int line, int address, const uint8_t* data, int length, int replyParam,
                 int replyCount) override;
    bool CmdOption (int sourceIndex, int line, bool enable, bool flag, double value) override;
    bool CmdTHCTrigger (bool on, int value) override;
    bool CmdProbeTrigger() override;

private:
    // ---- Exchanges ----

    bool IsEStopInForce() const;
    bool IsInUse();
    bool IsHeldByOthers();
    bool StopDevice();
    void SendPostedEStop();
    bool Finish (int result);
    bool IsSilent() const;
    int CheckClock();
    int CheckSerial();
    bool WaitForSlot (bool isImmediate);
    template <typename Request>
    bool Send (bool isImmediate, Request request, double time = 0.0);
    template <typename Condition, typename Request>
    bool SendWhile (Condition isWanted, bool isImmediate, Request request, double time = 0.0);
    bool FinishSent (int result, bool isImmediate, double start, double time);
    template <typename Request>
    bool Switch (bool on, bool isImmediate, Request request);
    using ConfigWrites = std::initializer_list<int (*) (CtrlContext&, const SettingsStruct&)>;
    bool Write (ConfigWrites writes);
    bool WriteThc();

    // ---- Status ----

    void ProcessStatus();
    void ReportEStop (const CtrlStatus& device);
    void ReportMotion (const CtrlStatus& device);
    void ReportSwitches (const CtrlStatus& device);
    void ReportEncoders (const CtrlStatus& device);
    bool TakeData();
    bool TakeProbe (const CtrlStatusExt& data);
    void TakeParameters (const CtrlStatusExt& data);

    // ---- Moves ----

    int GetHeldCommands() const { return int (link->Info.BufferSize) - 1 - int (link->Status.FreeSlots); }
    void TrackMoves (double lastReport, double now);
    struct Cycle
    {
        int source, line;
        std::array<int32_t, 9> steps;
        std::optional<std::array<int16_t, 9>> backlash;
        uint8_t flags;
        float velocity, acceleration;
    };
    bool HoldsEnough (uint8_t flags) const;
    int GetLeastCycles() const;
    bool SendWaiting();
    bool MakeMove (Cycle cycle);
    bool IsOnlyMarked (const CtrlMove& move, int cycles) const;
    template <typename Request>
    bool SendInTime (double time, bool isFast, double longestRest, Request request);
    bool SendMove (int sourceIndex, int line, const CtrlMove& move, bool isFast, int cycles);
    bool PackMove (int sourceIndex, int line, const CtrlMove& move, bool withBacklash, bool isFast);
    bool SendHeldMoves();
    bool SendPlay (int source, int line, const std::array<int64_t, 9>& play);

    const int deviceSerial;
    const int address; // first octet in the lowest byte
    const int port;

    std::unique_ptr<CtrlContext> link;
    double lastStatusTime = 0.0; // ms
    double lastSerialTime = 0.0; // ms, when the device was last asked who it is
    bool estopActive = false;    // in the last report
    bool estopSent = false;      // since that report
    MpgSpeed mpgSpeed;
    DeviceEvents events;

    // What the device was given last, in steps.
    std::array<int64_t, 9> lastSteps{};
    std::array<int64_t, 9> lastBacklash{};
    int markedCycles = 0;         // without a step: the next move takes their time
    bool spindleTurns = false;    // after all commands that the device holds
    std::deque<double> heldTimes; // ms that it takes for each command that it holds
    double movesEnd = 0.0;        // ms, when it has executed them all
    bool hasRested = true;        // the last motion has ended, and the next one may begin at any time

    std::optional<Cycle> waiting; // goes out together with the next ones, as its kind can't be packed
    int waitingCycles = 0;
    CtrlMoveBlock heldMoves;
    double heldTime = 0.0;              // ms that they take
    int heldSource = -1, heldLine = -1; // of the last of them
    bool isBlockFast = false;           // the first of them is too fast to begin from rest
    std::array<double, 8> thcWritten{}; // torch height settings that the device knows
};

class ControllerKestrovan_Cirran : public ControllerKestrovan
{
public:
    ControllerKestrovan_Cirran (ControllerServices& services, int serial, int address, int port);
};

class ControllerKestrovan_Dovran : public ControllerKestrovan
{
public:
    ControllerKestrovan_Dovran (ControllerServices& services, int serial);
};

class ControllerKestrovan_Elma : public ControllerKestrovan
{
public:
    ControllerKestrovan_Elma (ControllerServices& services, int serial);
};

class ControllerKestrovan_Fusca : public ControllerKestrovan
{
public:
    ControllerKestrovan_Fusca (ControllerServices& services, int serial);
};
