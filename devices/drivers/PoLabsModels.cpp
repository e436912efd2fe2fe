#include "devices/drivers/ControllerPoLabs.h"
#include "devices/pokeys/PkRequests.h"
#include "machine/MachineStatus.h"
#include "settings/Settings.h"

#include <cmath>

// Functions of pins, as the devices number them.
enum PinFunction : uint8_t
{
    PinFree = 0,
    PinInput = 2,
    PinOutput = 4,
    PinAnalogInput = 8,
    PinPwm = 9,
    PinOutputInverted = 132
};

// ---- PoKeys57CNC ----

// Outputs 1 to 8 belong to the pulse engine, the others are pins.
static constexpr int pinOutput = 9, firstPwmOutput = 10;
static constexpr size_t switchedPin = 45;
static constexpr size_t pwmChannels[] = {5, 2}; // of outputs 10 and 11: pins 17 and 20
static constexpr int fullDuty = 100000;

static IOGroupList cncGroups()
{
    auto groups = allIOGroups ("PoKeys57CNC");
    for (auto& group : groups)
        group.bits = 0; // the model has none of these
    groups[1] = {"Output", "S2 R2 R1 O1 . O2 O3 O4 S1 _ 45 _ =17 =20", IOGroup::OutputsAndPwm, 0x1FF};
    groups[2] = {"PoKeys", "", IOGroup::Inputs};
    groups[7].cells = "=41 =42 =43 =44";
    return groups;
}

ControllerPoLabs57CNC::ControllerPoLabs57CNC (ControllerServices& s, int serialNumber)
    : ControllerPoLabs (s, Pk57Cnc, cncGroups(), serialNumber)
{
}

void ControllerPoLabs57CNC::ReportCounts()
{
    auto& status = services.GetStatus();
    status.outputCount = 11;
    status.pwmCount = 2;
    status.pwmKind = fullDuty;
    status.inputCount = 0;
    status.limitCount = 0;
    status.jogCount = 0;
    status.ctrlCount = 0;
    status.auxCount = 4;
    status.auxKind = 4095;
    status.extInCount = 0;
    status.extOutCount = 0;
}

bool ControllerPoLabs57CNC::ConfigurePins()
{
    if (pkPinConfigRead (*device) != PkDone || pkPwmConfigRead (*device) != PkDone)
        return false;
    for (const size_t pin : {17, 20})
        Pin (pin).function = PinPwm;
    Pin (switchedPin).function = PinOutputInverted;
    Pin (14).function = PinInput;
    for (const size_t pin : {41, 42, 43, 44})
        Pin (pin).function = PinAnalogInput;
    if (pkPinConfigWrite (*device) != PkDone)
        return false;
    device->pwmPeriod = 1250;
    std::fill (device->pwmDuty.begin(), device->pwmDuty.end(), 0);
    if (pkPwmConfigWrite (*device) == PkDone)
        return true;
    Close();
    return false;
}

int ControllerPoLabs57CNC::ReadPins()
{
    for (const auto read :
         {pkPulseStatus2Read, pkPulseOption6Read, pkPulseOutputsRead, pkDigitalInputsRead, pkPwmConfigRead, pkAnalogInputsRead})
        if (const int result = read (*device); result != PkDone)
            return result;
    return PkDone;
}

void ControllerPoLabs57CNC::ReportPins()
{
    auto& status = services.GetStatus();
    const uint64_t period = device->pwmPeriod;
    uint32_t outputs = device->pe.outputsB;
    if (IsLow (switchedPin))
        outputs |= 1u << (pinOutput - 1);
    for (int i = 0; i < 2; ++i)
    {
        const uint64_t duty = device->pwmDuty[pwmChannels[i]];
        if (duty != 0)
            outputs |= 1u << (firstPwmOutput - 1 + i);
        status.pwm[i].freq = period == 0 ? 0 : uint32_t (1000000000 / (40 * period));
        status.pwm[i].duty = period == 0 ? 0 : uint32_t (std::min<uint64_t> ((duty * fullDuty + period / 2) / period, fullDuty));
    }
    status.outputs = outputs;

    // Switches pull their inputs down.
    const auto active = [&] (size_t group) { return uint8_t (~device->pe.status2[group]); };
    status.limits = active (1);
    status.extIn[0] = active (0);
    status.extIn[1] = active (2);
    for (int i = 0; i < 4; ++i)
        status.aux[i] = uint16_t (Pin (41 + (size_t) i).analogValue);
}

/** The device switches at once, whether a program or the operator asks. */
bool ControllerPoLabs57CNC::CmdOutput (int, int, int pin, int value, bool)
{
    if (device == nullptr)
        return false;
    if (pin >= firstPwmOutput)
        return SetDuty (pin, value != 0 ? 1.0 : 0.0);
    if (pin == pinOutput)
        return Finish (pkOutputSet (*device, switchedPin - 1, value != 0));
    auto& outputs = device->pe.outputsB;
    if (pin < 1)
        outputs = uint8_t (value);
    else
        outputs = uint8_t ((outputs & ~(1 << (pin - 1))) | (value != 0) << (pin - 1));
    return Finish (pkPulseOutputsWrite (*device));
}

bool ControllerPoLabs57CNC::CmdOutputPWM (int, int, int channel, bool, double, double duty)
{
    return device != nullptr && std::isfinite (duty) && SetDuty (channel, std::clamp (duty / 100.0, 0.0, 1.0));
}

/** Other outputs have none, which is no failure. */
bool ControllerPoLabs57CNC::SetDuty (int output, double fraction)
{
    const int i = output - firstPwmOutput;
    if (i < 0 || i > 1)
        return Finish (PkDone);
    device->pwmDuty[pwmChannels[i]] = uint32_t (std::llround (device->pwmPeriod * fraction));
    return Finish (pkPwmDutyWrite (*device));
}

bool ControllerPoLabs57CNC::SetCoolant (int pin, bool on)
{
    if (device == nullptr)
        return false;
    return pin < 1 || pin > 8 || CmdOutput (0, 0, pin, on, true);
}

bool ControllerPoLabs57CNC::CmdMist (int, int, bool on, bool)
{
    return SetCoolant (services.GetSettings().mistPin, on);
}

bool ControllerPoLabs57CNC::CmdFlood (int, int, bool on, bool)
{
    return SetCoolant (services.GetSettings().floodPin, on);
}

// ---- PoKeys57CNCdb25 ----

static constexpr size_t outputPins[] = {1, 14, 16, 17};

ControllerPoLabs57CNCdb25::ControllerPoLabs57CNCdb25 (ControllerServices& s, int serialNumber)
    : ControllerPoLabs (s, Pk57CncDb25,
                        {{"PoKeys57CNCdb25", stateCells, IOGroup::State}, {"Output", "1 2 3 4", IOGroup::OutputsAndPwm, 0xF}},
                        serialNumber)
{
}

void ControllerPoLabs57CNCdb25::ReportCounts()
{
    auto& status = services.GetStatus();
    for (auto* count : {&status.pwmCount, &status.inputCount, &status.limitCount, &status.jogCount, &status.ctrlCount,
                        &status.auxCount, &status.extInCount, &status.extOutCount})
        *count = 0;
    status.outputCount = 4;
    status.pwmKind = fullDuty;
    status.auxKind = 4095;
}

bool ControllerPoLabs57CNCdb25::ConfigurePins()
{
    if (pkPinConfigRead (*device) != PkDone)
        return false;
    for (size_t pin = 2; pin <= 9; ++pin)
        Pin (pin).function = PinFree;
    for (const size_t pin : outputPins)
        Pin (pin).function = PinOutput;
    for (const size_t pin : {10, 11, 12, 13, 15})
        Pin (pin).function = PinInput;
    if (pkPinConfigWrite (*device) != PkDone)
        return false;
    for (auto& pin : device->pins)
    {
        pin.outputAlternate = false;
        pin.outputValue = 0;
    }
    return pkDigitalOutputsWrite (*device) == PkDone;
}

int ControllerPoLabs57CNCdb25::ReadPins()
{
    return pkDigitalInputsRead (*device);
}

void ControllerPoLabs57CNCdb25::ReportPins()
{
    uint32_t outputs = 0;
    for (int i = 0; i < 4; ++i)
        outputs |= uint32_t (IsLow (outputPins[i])) << i;
    services.GetStatus().outputs = outputs;
}

bool ControllerPoLabs57CNCdb25::CmdOutput (int, int, int pin, int value, bool)
{
    if (device == nullptr)
        return false;
    int result = PkDone;
    for (int i = 1; i <= 4 && result == PkDone; ++i)
        if (pin < 1 || pin == i)
            result = pkOutputSet (*device, outputPins[i - 1] - 1, value != 0);
    return Finish (result);
}
