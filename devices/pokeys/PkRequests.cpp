#include "devices/pokeys/PkRequests.h"

// ---- A byte for each pin ----

/** `byteOf` gives the pin's byte of the payload. */
template <typename ByteOf>
static int writePinBytes (PkDevice& device, uint8_t command, uint8_t p1, uint8_t p2, ByteOf byteOf)
{
    pkRequestInit (device.request, command, p1, p2);
    for (size_t i = 0; i < device.pins.size(); ++i)
        device.request[PkFrame::Payload + i] = byteOf (device.pins[i]);
    return pkTransact (device);
}

template <typename TakeByte>
static int readPinBytes (PkDevice& device, uint8_t command, uint8_t p1, uint8_t p2, TakeByte takeByte)
{
    const int result = pkAsk (device, command, p1, p2);
    if (result == PkDone)
        for (size_t i = 0; i < device.pins.size(); ++i)
            takeByte (device.pins[i], device.reply[PkFrame::Payload + i]);
    return result;
}

/** A table of options for the pins whose function has a certain bit. */
struct PinTable
{
    PkModel::Ability needs;
    uint8_t command, readParameter, writeParameter;
    uint8_t functionBit;
    uint8_t& (*option) (PkPin&);
};

static const PinTable pinTables[] = {
    {PkModel::CanPinTablesC, 0xC1, 0, 1, 0x02, [] (PkPin& pin) -> uint8_t& { return pin.optionC1; }},
    {PkModel::CanPinTablesC, 0xC2, 0, 1, 0x02, [] (PkPin& pin) -> uint8_t& { return pin.optionC2; }},
    {PkModel::CanPinTablesC, 0xC3, 0, 1, 0x02, [] (PkPin& pin) -> uint8_t& { return pin.optionC3; }},
    {PkModel::CanPinTablesD7, 0xD7, 11, 1, 0x20, [] (PkPin& pin) -> uint8_t& { return pin.optionD7[0]; }},
    {PkModel::CanPinTablesD7, 0xD7, 12, 2, 0x20, [] (PkPin& pin) -> uint8_t& { return pin.optionD7[1]; }},
    {PkModel::CanPinTablesD7, 0xD7, 13, 3, 0x20, [] (PkPin& pin) -> uint8_t& { return pin.optionD7[2]; }},
    {PkModel::CanPinTablesD7, 0xD7, 14, 4, 0x20, [] (PkPin& pin) -> uint8_t& { return pin.optionD7[3]; }},
};

static constexpr uint8_t pinCommand = 0xC0;

int pkPinConfigWrite (PkDevice& device)
{
    int result = writePinBytes (device, pinCommand, 1, 0, [] (const PkPin& pin) { return pin.function; });
    if (result == PkDone && device.Can (PkModel::CanCounters))
        result = writePinBytes (device, pinCommand, 0, 2, [] (const PkPin& pin) { return pin.counterOptions; });
    for (const auto& table : pinTables)
        if (result == PkDone && device.Can (table.needs))
            result = writePinBytes (device, table.command, table.writeParameter, 0,
                                    [&] (PkPin& pin)
                                    { return (pin.function & table.functionBit) != 0 ? table.option (pin) : uint8_t (0); });
    return result;
}

int pkPinConfigRead (PkDevice& device)
{
    int result = readPinBytes (device, pinCommand, 0, 0, [] (PkPin& pin, uint8_t value) { pin.function = value; });
    if (result == PkDone && device.Can (PkModel::CanCounters))
        result = readPinBytes (device, pinCommand, 0, 1,
                               [] (PkPin& pin, uint8_t value)
                               {
                                   if (pin.counterCapable)
                                       pin.counterOptions = value;
                               });
    for (const auto& table : pinTables)
        if (result == PkDone && device.Can (table.needs))
            result = readPinBytes (device, table.command, table.readParameter, 0,
                                   [&] (PkPin& pin, uint8_t value)
                                   { table.option (pin) = (pin.function & table.functionBit) != 0 ? value : 0; });
    return result;
}

// ---- Inputs and outputs ----

static constexpr uint8_t digitalCommand = 0xCC;

static void takeInputs (PkDevice& device)
{
    for (size_t i = 0; i < device.pins.size(); ++i)
        device.pins[i].inputValue = device.reply[PkFrame::Payload + i / 8] >> i % 8 & 1;
}

int pkDigitalInputsRead (PkDevice& device)
{
    const int result = pkAsk (device, digitalCommand);
    if (result == PkDone)
        takeInputs (device);
    return result;
}

int pkDigitalOutputsWrite (PkDevice& device)
{
    constexpr size_t mask = 8, alternateMask = 20;
    pkRequestInit (device.request, digitalCommand, 1);
    for (size_t i = 0; i < device.pins.size(); ++i)
        if (const auto& pin = device.pins[i]; pin.outputValue != 0)
            device.request[(pin.outputAlternate ? alternateMask : mask) + i / 8] |= uint8_t (1 << i % 8);
    return pkTransact (device);
}

int pkDigitalIoExchange (PkDevice& device)
{
    const int result = pkDigitalOutputsWrite (device);
    if (result == PkDone)
        takeInputs (device);
    return result;
}

/** The device says whether it could. */
static int askForPin (PkDevice& device, uint8_t command, uint32_t pin, uint8_t value)
{
    if (pin >= device.pins.size())
        return PkBadIndex;
    const int result = pkAsk (device, command, uint8_t (pin), value);
    return result == PkDone && device.reply[2] != 0 ? PkFailed : result;
}

int pkOutputSet (PkDevice& device, uint32_t pin, bool on)
{
    return askForPin (device, 0x40, pin, on);
}

int pkInputGet (PkDevice& device, uint32_t pin, uint8_t& value)
{
    const int result = askForPin (device, 0x30, pin, 0);
    if (result == PkDone)
        value = device.reply[3];
    return result;
}

int pkAnalogInputsRead (PkDevice& device)
{
    std::array<int32_t, 7> values;
    return pkAnalogInputsReadTo (device, values);
}

int pkAnalogInputsReadTo (PkDevice& device, std::array<int32_t, 7>& values)
{
    constexpr size_t firstPin = 40;
    if (! device.Can (PkModel::CanAnalogRead))
        return PkNotCapable;
    const int result = pkAsk (device, 0x3A, 1);
    for (size_t i = 0; result == PkDone && i < values.size(); ++i)
    {
        values[i] = device.reply[8 + 2 * i] << 8 | device.reply[9 + 2 * i]; // highest first
        if (firstPin + i < device.pins.size())
            device.pins[firstPin + i].analogValue = values[i];
    }
    return result;
}

/** As many pins in one request as there is room for in the answer. */
int pkCountersRead (PkDevice& device)
{
    constexpr size_t most = 13;
    if (! device.Can (PkModel::CanCounters))
        return PkNotCapable;
    std::vector<size_t> counters;
    for (size_t i = 0; i < device.pins.size(); ++i)
        if (device.pins[i].counterCapable)
            counters.push_back (i);

    for (size_t begin = 0; begin < counters.size(); begin += most)
    {
        const size_t count = std::min (most, counters.size() - begin);
        pkRequestInit (device.request, 0xD8);
        for (size_t i = 0; i < count; ++i)
            device.request[8 + i] = uint8_t (counters[begin + i]);
        if (const int result = pkTransact (device); result != PkDone)
            return result;
        for (size_t i = 0; i < count; ++i)
            device.reply.Get (8 + 4 * i, device.pins[counters[begin + i]].counterValue);
    }
    return PkDone;
}

// ---- PWM ----

static constexpr uint8_t pwmCommand = 0xCB;
static constexpr size_t dutyPlace = 9, periodPlace = 33;

static int writePwm (PkDevice& device, uint8_t dutyOnly)
{
    auto& request = device.request;
    pkRequestInit (request, pwmCommand, 1, dutyOnly);
    for (size_t i = 0; i < device.pwmDuty.size(); ++i)
    {
        request[8] |= uint8_t ((device.pwmEnabled[i] != 0) << i);
        request.Put (dutyPlace + 4 * i, device.pwmDuty[i]);
    }
    request.Put (periodPlace, device.pwmPeriod);
    return pkTransact (device);
}

int pkPwmConfigWrite (PkDevice& device)
{
    return writePwm (device, 0);
}

int pkPwmDutyWrite (PkDevice& device)
{
    return writePwm (device, 1);
}

int pkPwmConfigRead (PkDevice& device)
{
    const int result = pkAsk (device, pwmCommand);
    if (result != PkDone)
        return result;
    for (size_t i = 0; i < device.pwmDuty.size(); ++i)
    {
        device.pwmEnabled[i] = device.reply[8] >> i & 1;
        device.reply.Get (dutyPlace + 4 * i, device.pwmDuty[i]);
    }
    device.reply.Get (periodPlace, device.pwmPeriod);
    return PkDone;
}

int pkPwmReadThenWrite (PkDevice& device, uint32_t period)
{
    if (pkPwmConfigRead (device) != PkDone)
        return PkFailed;
    device.pwmPeriod = period;
    return pkPwmConfigWrite (device);
}

int pkPwmReadThenWrite (PkDevice& device, uint32_t period, const PkPwmSwitches& enabled)
{
    if (pkPwmConfigRead (device) != PkDone)
        return PkFailed;
    device.pwmPeriod = period;
    std::copy_n (enabled.begin(), device.pwmEnabled.size(), device.pwmEnabled.begin());
    std::fill (device.pwmDuty.begin(), device.pwmDuty.end(), 0);
    return pkPwmConfigWrite (device);
}

int pkPwmSetDuties (PkDevice& device, const PkPwmDuties& duties)
{
    std::copy_n (duties.begin(), device.pwmDuty.size(), device.pwmDuty.begin());
    return pkPwmDutyWrite (device);
}

int pkPwmSetChannel (PkDevice& device, uint32_t channel, uint32_t duty)
{
    if (channel >= device.pwmDuty.size())
        return PkBadIndex;
    device.pwmDuty[channel] = duty;
    return PkDone;
}

int pkPwmSetChannel (PkDevice& device, uint32_t channel, bool enabled, uint32_t duty)
{
    if (const int result = pkPwmSetChannel (device, channel, duty); result != PkDone)
        return result;
    device.pwmEnabled[channel] = enabled;
    return pkPwmConfigWrite (device);
}

// ---- The record of a pin ----

template <typename T>
static int setPin (PkDevice& device, uint32_t pin, T PkPin::*field, T value)
{
    if (pin >= device.pins.size())
        return PkBadIndex;
    device.pins[pin].*field = value;
    return PkDone;
}

template <typename T>
static int getPin (const PkDevice& device, uint32_t pin, T PkPin::*field, T& value)
{
    if (pin >= device.pins.size())
        return PkBadIndex;
    value = device.pins[pin].*field;
    return PkDone;
}

int pkPinSetFunction (PkDevice& device, uint32_t pin, uint8_t value)
{
    return setPin (device, pin, &PkPin::function, value);
}

int pkPinGetFunction (const PkDevice& device, uint32_t pin, uint8_t& value)
{
    return getPin (device, pin, &PkPin::function, value);
}

int pkPinSetOutput (PkDevice& device, uint32_t pin, uint8_t value)
{
    return setPin (device, pin, &PkPin::outputValue, value);
}

int pkPinGetInput (const PkDevice& device, uint32_t pin, uint8_t& value)
{
    return getPin (device, pin, &PkPin::inputValue, value);
}

int pkPinGetAnalog (const PkDevice& device, uint32_t pin, int32_t& value)
{
    return getPin (device, pin, &PkPin::analogValue, value);
}

// ---- The rest ----

int pkReadWord38 (PkDevice& device)
{
    if (! device.Can (PkModel::CanWord38))
        return PkNotCapable;
    const int result = pkAsk (device, 0x38);
    if (result == PkDone)
        device.reply.Get (PkFrame::Parameters, device.word38);
    return result;
}

int pkWriteWord39 (PkDevice& device)
{
    if (! device.Can (PkModel::CanWord38))
        return PkNotCapable;
    pkRequestInit (device.request, 0x39);
    device.request.Put (PkFrame::Parameters, device.word38);
    return pkTransact (device);
}

int pkBytesDARead (PkDevice& device)
{
    const int result = pkAsk (device, 0xDA, 2);
    if (result == PkDone)
        std::copy_n (device.reply.bytes.begin() + PkFrame::Payload, device.bytesDA.size(), device.bytesDA.begin());
    return result;
}

int pkBytesDAWrite (PkDevice& device)
{
    pkRequestInit (device.request, 0xDA, 1);
    std::copy (device.bytesDA.begin(), device.bytesDA.end(), device.request.bytes.begin() + PkFrame::Payload);
    return pkTransact (device);
}

int pkCommand7 (PkDevice& device, uint8_t value)
{
    return pkAsk (device, 0x07, value);
}

int pkReadCommand7State (PkDevice& device, uint8_t& value)
{
    const int result = pkAsk (device, 0x07, 10);
    if (result == PkDone)
        value = device.reply[2];
    return result;
}

int pkReadWordList (PkDevice& device, std::vector<uint16_t>& words)
{
    constexpr size_t most = 27;
    const int result = pkAsk (device, 0x84);
    if (result != PkDone)
        return result;
    words.resize (std::min<size_t> (device.reply[2], most));
    for (size_t i = 0; i < words.size(); ++i)
        device.reply.Get (PkFrame::Payload + 2 * i, words[i]);
    return PkDone;
}

int pkReadBlocksBB (PkDevice& device, std::array<PkBlockBB, 4>& blocks)
{
    for (size_t i = 0; i < blocks.size(); ++i)
    {
        if (const int result = pkAsk (device, 0xBB, uint8_t (i), 1); result != PkDone)
            return result;
        device.reply.Get (PkFrame::Payload, blocks[i]);
    }
    return PkDone;
}

int pkCommand50 (PkDevice& device)
{
    return pkAsk (device, 0x50, 0xAA, 0x55);
}

int pkCommand52 (PkDevice& device)
{
    return pkAsk (device, 0x52, 0xAA, 0x55);
}
