#include "devices/drivers/ControllerSim.h"

#include "core/Live.h"
#include "devices/drivers/SpindleSignal.h"
#include "machine/MachineStatus.h"
#include "machine/MotionCmd.h"
#include "settings/Settings.h"

#include <cmath>

// Frequencies are kept in tenths of Hz, duties in thousandths of a percent.
static int toTenths (double frequency)
{
    return (int) std::nearbyint (10.0 * frequency);
}

static int toThousandths (double duty)
{
    return (int) std::nearbyint (1000.0 * duty);
}

// ---- Commands ----

bool ControllerSim::CmdSpindle (int sourceIndex, int line, int direction, bool immediate, float speed)
{
    auto record = MakeRecord (RecordSpindle, sourceIndex, line);
    record.code = direction;
    record.amount = getOverriddenSpindleSpeed (services, speed);
    const auto signal = calcSpindleSignal (services, direction != 0, speed);
    record.frequency = signal.frequency;
    record.duty = signal.duty;
    return SendRecord (record, immediate);
}

bool ControllerSim::CmdSpindleCmd (int sourceIndex, int line, int code, bool immediate, float speed)
{
    auto record = MakeRecord (RecordSpindleCmd, sourceIndex, line);
    record.code = code;
    record.amount = speed;
    return SendRecord (record, immediate);
}

bool ControllerSim::CmdMist (int sourceIndex, int line, bool on, bool immediate)
{
    auto record = MakeRecord (RecordMist, sourceIndex, line);
    record.value = on;
    return SendRecord (record, immediate);
}

bool ControllerSim::CmdFlood (int sourceIndex, int line, bool on, bool immediate)
{
    auto record = MakeRecord (RecordFlood, sourceIndex, line);
    record.value = on;
    return SendRecord (record, immediate);
}

bool ControllerSim::CmdOutput (int sourceIndex, int line, int pin, int value, bool immediate)
{
    auto record = MakeRecord (RecordOutput, sourceIndex, line);
    record.code = pin;
    record.value = value;
    return SendRecord (record, immediate);
}

bool ControllerSim::CmdOutputPWM (int sourceIndex, int line, int channel, bool immediate, double frequency, double duty)
{
    auto record = MakeRecord (RecordOutputPWM, sourceIndex, line);
    record.code = channel;
    record.frequency = frequency;
    record.duty = duty;
    return SendRecord (record, immediate);
}

bool ControllerSim::CmdExtOut (int sourceIndex, int line, int channel, int value, const uint8_t* data, int length, int, int)
{
    if (data == nullptr || length < 1)
        return false;
    auto record = MakeRecord (RecordExtOut, sourceIndex, line);
    record.code = channel;
    record.value = value;
    for (int i = 0; i < std::min (length, 4); ++i)
        record.data |= (uint32_t) data[i] << (8 * i);
    return PushRecord (record);
}

// ---- Outputs ----

void ControllerSim::SetPin (int pin, bool on)
{
    if (pin < 1 || pin > 32)
        return;
    const uint32_t bit = 1u << (pin - 1);
    outputs = on ? outputs | bit : outputs & ~bit;
}

void ControllerSim::SetOutput (int pin, int value)
{
    if (pin < 1)
        outputs = (uint32_t) value;
    else
        SetPin (pin, value != 0);
}

ControllerSim::Pwm* ControllerSim::GetChannel (int channel)
{
    return channel == 1 ? &pwm1 : channel == 2 ? &pwm2 : channel == 6 ? &pwm6 : nullptr;
}

void ControllerSim::SetPwm (int channel, double frequency, double duty)
{
    if (auto* pwm = GetChannel (channel))
        *pwm = {toTenths (frequency), toThousandths (duty)};
}

void ControllerSim::SetExtOut (int channel, int value, uint32_t data)
{
    if (channel < 1 || channel > 2 || value > 32)
        return;
    auto& word = extOut[channel - 1];
    if (value < 1)
    {
        word = data;
        return;
    }
    const uint32_t bit = 1u << (value - 1);
    word = data != 0 ? word | bit : word & ~bit;
}

void ControllerSim::SetMist (bool on)
{
    mist = on;
    SetPin (services.GetSettings().mistPin, on);
}

void ControllerSim::SetFlood (bool on)
{
    flood = on;
    SetPin (services.GetSettings().floodPin, on);
}

// ---- Spindle ----

void ControllerSim::SetSpindle (int direction, double speed, double frequency, double duty)
{
    const Pwm value{toTenths (frequency), toThousandths (duty)};
    spindleDir = direction;
    spindleSpeed = speed;
    SetSpindleOutputs (true, value);
    if (direction != 0)
        signedSpindleSpeed = direction * speed;
    if (value.frequency != 0)
        rememberedPwm = value;
}

void ControllerSim::SetSpindleOutputs (bool writePwm, Pwm value)
{
    const auto& settings = services.GetSettings();
    if (settings.spindleMode == 0)
    {
        SetPin (settings.spindlePinCW, spindleDir > 0);
        SetPin (settings.spindlePinCCW, spindleDir < 0);
    }
    else
    {
        SetPin (settings.spindlePinCW, spindleDir != 0);
        if (spindleDir != 0)
            SetPin (settings.spindlePinCCW, spindleDir < 0);
    }
    if (auto* pwm = GetChannel (settings.spindlePinSpeed); pwm != nullptr && writePwm)
        *pwm = value;
}

void ControllerSim::ApplySpindleCmd (int code, double speed)
{
    switch (code)
    {
        case MotionCmd::StopSpindle:
            spindleSpeed = 0.0;
            spindleDir = 0;
            SetSpindleOutputs (true, {});
            break;
        case MotionCmd::ReverseSpindle:
            spindleDir = -spindleDir;
            SetSpindleOutputs (false, {});
            if (spindleDir != 0)
                signedSpindleSpeed = spindleDir * spindleSpeed;
            break;
        case MotionCmd::SetSpindleSpeed:
        {
            const auto signal = calcSpindleSignal (services, spindleDir != 0, speed);
            SetSpindle (spindleDir, getOverriddenSpindleSpeed (services, speed), signal.frequency, signal.duty);
            break;
        }
        case MotionCmd::RestartSpindle:
        case MotionCmd::RestartSpindleReversed:
            if (signedSpindleSpeed == 0.0)
                break;
            spindleDir = (signedSpindleSpeed > 0.0) == (code == MotionCmd::RestartSpindle) ? 1 : -1;
            spindleSpeed = std::abs (signedSpindleSpeed);
            SetSpindleOutputs (true, rememberedPwm);
            signedSpindleSpeed = spindleDir * spindleSpeed;
            break;
        default: break;
    }
}

void ControllerSim::ApplyEStopSettings()
{
    const auto& settings = services.GetSettings();
    if (settings.eventEStopSpindle != 0)
    {
        spindleSpeed = 0.0;
        spindleDir = 0;
        if (auto* pwm = GetChannel (settings.spindlePinSpeed))
            *pwm = {};
        SetPin (settings.spindlePinCW, false);
        SetPin (settings.spindlePinCCW, false);
    }
    if (settings.eventEStopMist != 0)
        SetMist (false);
    if (settings.eventEStopFlood != 0)
        SetFlood (false);
    if (settings.eventEStopOutputs != 0)
        outputs = 0;
}

/** A turning spindle is measured with a little noise. */
void ControllerSim::ReportSpindle()
{
    auto& status = services.GetStatus();
    double measured = std::abs (actualSpindleSpeed);
    if (measured > 20.0)
        measured = std::abs (actualSpindleSpeed + (int (jitter() % 1000) - 500) / 100.0);
    status.ctrlSpindleIdxRpm = measured;
    status.ctrlSpindleRpm = measured;
    status.ctrlSpindleDir = (int8_t) ((actualSpindleSpeed > 0.0) - (actualSpindleSpeed < 0.0));
}
