#include "core/Axis.h"
#include "core/Clock.h"
#include "core/Live.h"
#include "devices/drivers/ControllerKestrovan.h"
#include "machine/MachineStatus.h"
#include "machine/RunState.h"
#include "settings/Settings.h"

#include <cstring>

static constexpr int pwmChannels[] = {0, 1, 5}; // those of the device, among the outputs
static constexpr uint32_t errorInput = 1u << 16;

/** What the device said last goes to the machine's status, each report once. */
void ControllerKestrovan::ProcessStatus()
{
    if (! std::exchange (link->StatusValid, false))
        return;
    const double now = Clock::MillisecondsWithSleep();
    TrackMoves (std::exchange (lastStatusTime, now), now);
    const auto& device = link->Status;
    ReportEStop (device);
    ReportMotion (device);
    ReportSwitches (device);
    ReportEncoders (device);
    const bool probed = TakeData();
    if ((device.Flags & CtrlStatus::Event) != 0)
        services.GetRunState().PostEvent (probed ? RunStateCls::EventProbe : RunStateCls::EventOther);
}

void ControllerKestrovan::ReportEStop (const CtrlStatus& device)
{
    auto& run = services.GetRunState();
    auto& status = services.GetStatus();
    const bool active = (device.Flags & CtrlStatus::EStop) != 0;
    // An e-stop that was pressed and released between two reports only shows in the count, as errors and our own e-stops do.
    const bool error = (device.Ctrl & errorInput) != 0;
    const int known = (std::exchange (estopActive, active) != active) + (error != status.error);
    const bool missed = device.ErrorEStopCnt - status.errorEStopEvents > known && status.initialized && ! estopSent;
    estopSent = false;
    if ((active || missed) && run.GetAbortState() < RunStateCls::EStopRequested)
        run.RequestEStop();
    // The device goes on with what it holds, and would switch the spindle on again.
    if (missed && ! active && run.GetRunMode() != RunStateCls::RunIdle)
        services.PostEStop (true);
    if (! active && ! services.IsEStopPosted()) // the device doesn't know of that one yet
        run.ClearEStop();
}

void ControllerKestrovan::ReportMotion (const CtrlStatus& device)
{
    const auto& settings = services.GetSettings();
    auto& status = services.GetStatus();
    for (int i = 0; i < axisCount; ++i)
    {
        const double stepsPerUnit = readLive (settings.motorStepsPerUnit[i]);
        status.motorSteps[i] = device.Position[i];
        status.motorPosition[i] = device.Position[i] / stepsPerUnit;
        status.backlash[i] = device.Backlash[i] / stepsPerUnit;
    }
    status.answerTime = link->AnswerTime;
    const bool hasThcAxis = settings.thcAxis >= 0 && settings.thcAxis < axisCount;
    status.thcEnabled = device.ThcEnabled != 0;
    status.thcValue = hasThcAxis ? device.ThcValue / readLive (settings.motorStepsPerUnit[settings.thcAxis]) : 0.0;
    status.speed = device.Speed;
    status.accel = device.Accel;
    status.axisLock = device.AxisLock;

    const int available = settings.deviceBuffer + device.FreeSlots - 128;
    status.bufferAvailable = available;
    status.bufferUtilization = (settings.deviceBuffer - 1 - available) / double (settings.deviceBuffer - 1);
    status.sourceIndex = device.SourceIndex;
    status.currentLine = device.Line;
    status.bufferEmpty = heldMoves.count == 0 && ! waiting && device.FreeSlots + 1u == link->Info.BufferSize;
}

void ControllerKestrovan::ReportSwitches (const CtrlStatus& device)
{
    auto& status = services.GetStatus();
    status.spindleSpeed = device.SpindleSpeed;
    status.spindleDir = device.SpindleDir;
    status.mistOn = device.Mist != 0;
    status.floodOn = device.Flood != 0;

    uint32_t outputs = device.Outputs;
    for (int i = 0; i < 3; ++i)
    {
        const int channel = pwmChannels[i];
        status.pwm[channel].freq = device.PwmFreq[i];
        status.pwm[channel].duty = device.PwmDuty[i];
        if (device.PwmDuty[i] != 0)
            outputs |= 1u << channel;
    }
    status.outputs = outputs;
    status.inputs = device.Inputs;
    status.limits = device.Limits;
    status.jogInputs = device.JogInputs;
    status.jogPot = device.JogPot;
    status.ctrl = device.Ctrl;
    status.error = (device.Ctrl & errorInput) != 0;
    for (int i = 0; i < 4; ++i)
        status.aux[i] = device.Aux[i];
    for (int word = 0; word < 2; ++word)
    {
        status.extIn[word] = device.ExtIn[word];
        status.extOut[word] = device.ExtOut[word];
    }
    status.motorsEnabled = (device.Flags & CtrlStatus::MotorsDisabled) == 0;
    status.limitsEnabled = (device.Flags & CtrlStatus::LimitsDisabled) == 0;
    status.limitEvents = device.LimitCnt;
    status.inputEvents = device.InputCnt;
    status.jogEvents = device.JogCnt;
    status.errorEStopEvents = device.ErrorEStopCnt;
}

void ControllerKestrovan::ReportEncoders (const CtrlStatus& device)
{
    auto& status = services.GetStatus();
    status.ctrlSpindleIdxRpm = device.SpindleIdxSpeed / 100.0;
    status.ctrlSpindleIdxValue = device.SpindleIdxValue;
    status.ctrlSpindleRpm = device.CtrlSpindleRpm / 100.0;
    status.ctrlSpindleDir = device.CtrlSpindleDir;
    status.ctrlSpindleValue = device.CtrlSpindleValue;
    status.ctrlEncRpm = device.EncRpm / 100.0;
    status.ctrlEncDir = device.EncDir;
    status.ctrlEncValue = device.EncValue;
    status.ctrlMpgRpm = device.MpgRpm / 100.0;
    status.ctrlMpgDir = device.MpgDir;
    status.ctrlMpgValue = status.ctrlMpgValue + device.MpgValue;
    status.ctrlMpgVelocity = mpgSpeed.Add (device.MpgValue, Clock::Seconds());
    status.ctrlMpgInDoubt = mpgSpeed.IsInDoubt();
}

// ---- Data that the device sends by itself ----

static constexpr int eventBase = 100000; // from here on, a record also wakes the thread that waits for it

/** True when it was the position of a probe. */
bool ControllerKestrovan::TakeData()
{
    if (! std::exchange (link->StatusExtValid, false))
        return false;
    const auto& data = link->StatusExt;
    services.GetStatus().resultWord = data.EventCode;
    if (data.DataSize == 0 || data.ItemSize == 0 || data.EventCode < 1 || data.EventCode > 999999)
        return false;

    const bool isProbe = data.EventCode > eventBase && data.EventCode <= eventBase + 5;
    const bool probed = isProbe && TakeProbe (data);
    if (! isProbe)
        TakeParameters (data);
    if (auto* event = GetEvent (data.EventCode - eventBase); event != nullptr && data.EventCode > eventBase)
        event->signal();
    return probed;
}

/** A record that holds less than all nine positions is none. */
bool ControllerKestrovan::TakeProbe (const CtrlStatusExt& data)
{
    int32_t steps[axisCount];
    const size_t end = (axisCount - 1) * size_t (data.ItemSize) + sizeof (*steps);
    if (data.ItemSize < sizeof (*steps) || end > std::min (sizeof (data.Data), size_t (data.DataSize)))
        return false;
    auto& status = services.GetStatus();
    for (int i = 0; i < axisCount; ++i)
    {
        std::memcpy (&steps[i], data.Data + i * data.ItemSize, sizeof (*steps));
        status.probePosition[i] = steps[i] / readLive (services.GetSettings().motorStepsPerUnit[i]);
    }
    status.probeValid = true;
    return true;
}

/** The parameter before the values tells how many they are. */
void ControllerKestrovan::TakeParameters (const CtrlStatusExt& data)
{
    const size_t size = data.ItemSize;
    const int count = int (std::min (size_t (data.DataSize), sizeof (data.Data)) / size);
    services.SetParameter (data.EventCode - 1, count);
    for (int i = 0; i < count; ++i)
    {
        uint32_t value = 0;
        if (size == 1 || size == 2 || size == 4)
            std::memcpy (&value, data.Data + size_t (i) * size, size);
        services.SetParameter (data.EventCode + i, value);
    }
}
