#pragma once

#include "devices/link/CtrlFrame.h"

#include <array>
#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <vector>

/**
    A motion controller in software. It takes the frames of a real one, queues up to 127 of them, runs moves by their step period
    and counts the steps. What is due is executed when the next request comes. Any thread may call.

    With a surface to probe and limit switches at places of the machine, which stay when a program gives the machine another
    position, and a spindle that takes its time to follow what it is told, with an encoder.
*/
class FakeDevice
{
public:
    explicit FakeDevice (uint32_t deviceCode = CtrlCirra);

    /** None: the device is silent. */
    std::optional<CtrlFrame> Answer (const CtrlFrame& request);

    // ---- Its surroundings, in steps. What is wired to it acts as the program has set its inputs. ----

    /** What the probe touches; its wire is at input 1. */
    void SetSurface (int64_t z);
    /** direction 1 or -1: active from there on. pin counts from 1. */
    void AddLimitSwitch (int axis, int direction, int64_t steps, int pin);
    void PressEStop (bool on);
    /** The error input, as from the alarm of a drive. */
    void SetError (bool on);
    void TurnHandwheel (int counts);
    void PressJogInputs (uint32_t pressed);
    void SetInputs (uint32_t on);
    /** How fast the spindle's speed changes. */
    void SetSpindleRamp (double rpmPerMs);
    /** Plugged out, or switched off. */
    void SetSilent (bool on);
    /** Until a request comes to the silent device. */
    void WaitUntilAsked();
    /** Its power fails for a moment: it has forgotten everything. */
    void LosePower();
    /** Another device, just switched on, answers in its place. */
    void ReplaceBy (uint32_t serial);
    /** Refuses everything. */
    void SetRefusing (bool on);
    /** Its own news: values for parameters, or a probe's positions. */
    void SendData (const CtrlStatusExt& data);

    // ---- What has become of it ----

    std::array<int64_t, 9> GetPosition();
    /** What its motors have made since the start, without the play that the axes have. */
    std::array<int64_t, 9> GetMotorSteps();
    CtrlStatus GetStatus();
    int GetQueued();
    /** How often the queue ran dry while the axes were moving fast. */
    int GetStalls();
    /** How fast the axes began when they last stood still, in steps a cycle. */
    int GetStartSpeed();
    int64_t GetMoves();
    /** When the last e-stop came in, also while silent, in ms of the program's clock; 0 none. */
    double GetEStopTime();
    /** The payload of the last configuration write with this number. */
    std::vector<uint8_t> GetWritten (int number);
    std::vector<int> GetWriteOrder();
    CtrlFrame GetLast (uint8_t command);

    // Before the first request:
    CtrlInfo info;
    std::atomic<double> slowness{1.0}; // its moves take so many times as long: a busy machine can feed it

private:
    struct Step
    {
        std::array<int32_t, 9> deltas{};
        std::array<int16_t, 9> backlash{};
        double milliseconds = 0.0;
        int32_t steps = 0;
    };
    struct Slot
    {
        CtrlFrame frame;
        std::vector<Step> steps;
    };

    void Run();
    bool RunStep (const Step& step);
    void RunCommand (const CtrlFrame& frame, double time);
    void SwitchSpindle (int direction, float speed);
    void RunSpindleCmd (int code, float speed);
    void TurnSpindle (double time);
    void Measure();
    int CheckContact (const std::array<int64_t, 9>& before);
    void Trip (bool probe);
    bool Queue (const CtrlFrame& frame);
    bool Execute (const CtrlFrame& frame, CtrlFrame& answer);
    void FillStatus (CtrlFrame& answer);
    template <typename Value>
    Value GetSetting (int block, size_t offset);
    void ReadWires();
    void SetEStop (bool& source, bool on);
    void Reply (const CtrlFrame& frame);

    std::mutex lock; // guards everything below
    CtrlStatus status;
    CtrlConfig config;
    std::map<int, std::vector<uint8_t>> written;
    std::vector<int> writeOrder;
    std::map<uint8_t, CtrlFrame> lastFrames;

    std::deque<Slot> queue;
    size_t stepInWork = 0;  // of the first slot
    double stepStart = 0.0; // ms
    int32_t lastSpeed = 0;  // steps of the last move
    int32_t startSpeed = 0;
    uint8_t moveFlags = 0; // of the move in work
    std::array<int64_t, 9> position{};
    std::array<int64_t, 9> motorSteps{};
    std::array<int64_t, 9> origin{}; // place of the machine = position + origin
    int stalls = 0;
    int64_t moves = 0;
    double estopTime = 0.0;
    int estopId = -1;
    bool estopAsked = false, estopPressed = false, estopByLimit = false;

    float lastSpindle = 0.0f;  // rpm, as it was switched on last; less than 0 counter-clockwise
    double spindleRamp = 10.0; // rpm in a ms
    double spindleRpm = 0.0, spindleTurns = 0.0, spindleTime = 0.0; // as it really turns

    std::optional<int64_t> surface;
    struct LimitSwitch
    {
        int axis, direction;
        int64_t steps;
        int pin;
    };
    std::vector<LimitSwitch> switches;
    bool buttonPressed = false, hasError = false;
    uint32_t inputs = 0, jogInputs = 0;

    int lastId = -1;
    bool answerLost = false; // the last answer did not arrive, and its news must be told again
    bool tripped = false;    // moves that are still on their way are dropped until the next run
    bool eventPending = false, eventTold = false;
    int handwheel = 0, handwheelTold = 0;
    std::deque<CtrlStatusExt> news;
    CtrlStatusExt lastNews;
    bool silent = false, asked = false, refusing = false;
};
