#include "devices/pokeys/PkIdentity.h"

namespace
{
constexpr uint8_t identityCommand = 0x00, confirmCommand = 0x03, buildDateCommand = 0x04, nameCommand = 0x06,
                  optionCommand = 0x8F, networkCommand = 0xE0;

/** Up to the first zero. */
std::string textOf (const PkFrame& reply, size_t place, size_t length)
{
    const auto* text = reinterpret_cast<const char*> (reply.bytes.data() + place);
    return {text, strnlen (text, length)};
}

bool tellsItsType (const PkFrame& reply)
{
    const auto family = textOf (reply, 8, 4);
    return family == "PK58" || family == "PKEx" || family == "RF16";
}

int readNetSettings (PkDevice& device)
{
    auto& settings = device.netSettings.emplace();
    if (const int result = pkAsk (device, networkCommand); result != PkDone)
        return result;
    constexpr uint8_t valid = 0xA0;
    const auto& reply = device.reply;
    settings.netByte = reply[8];
    reply.Get (9, settings.netAddressA);
    reply.Get (13, settings.netAddressB);
    reply.Get (17, settings.netValue16);
    reply.Get (19, settings.netAddressC);
    reply.Get (23, settings.netAddressD);
    settings.netFlags = (reply[27] & valid) == valid ? reply[27] : 0;
    return PkDone;
}

int readDeviceName (PkDevice& device)
{
    if (const int result = pkAsk (device, nameCommand); result != PkDone)
        return result;
    // A long name repeats the short one.
    const auto shortName = device.reply.bytes.begin() + 8, longName = device.reply.bytes.begin() + 35;
    device.deviceName =
        std::equal (shortName, shortName + 10, longName) ? textOf (device.reply, 35, 20) : textOf (device.reply, 8, 10);
    if (device.deviceName.empty())
        device.deviceName = device.typeName;
    return PkDone;
}

int readBuildDate (PkDevice& device)
{
    device.buildDate.clear();
    for (const uint8_t part : {0, 1, 2})
    {
        if (const int result = pkAsk (device, buildDateCommand, part); result != PkDone)
            return result;
        device.buildDate += textOf (device.reply, PkFrame::Parameters, part < 2 ? 4 : 3);
    }
    return PkDone;
}

int takeOption8F (int result, PkDevice& device)
{
    if (result == PkDone)
        device.option8F = device.reply[8];
    return result;
}

int readIdentity (PkDevice& device)
{
    if (const int result = pkAsk (device, identityCommand); result != PkDone)
        return result;
    const auto reply = device.reply;
    const bool older = ! tellsItsType (reply);
    device.firmwareVersion = reply[4];
    device.firmwareRevision = reply[5];
    if (older)
        device.serialNumber = reply[2] * 256u + reply[3];
    else
    {
        reply.Get (12, device.serialNumber);
        device.buildDate = textOf (reply, 20, 11);
    }

    if (const int result = pkAsk (device, confirmCommand); result != PkDone)
        return result;
    static_cast<PkModel&> (device) =
        older ? pkModelOfSerial (device.serialNumber, device.firmwareVersion, device.connectionType == PkLinkNet)
              : pkModelOfType (reply[18]);

    int result = device.Can (PkModel::HasNetSettings) ? readNetSettings (device) : PkDone;
    if (result == PkDone)
        result = readDeviceName (device);
    if (result == PkDone && older)
        result = readBuildDate (device);
    if (result == PkDone && device.Can (PkModel::HasOption8F))
        result = takeOption8F (pkAsk (device, optionCommand), device);
    return result;
}
} // namespace

void pkDeviceInit (PkDevice& device)
{
    readIdentity (device);
    device.pins.resize (device.pinCount);
    for (size_t i = 0; i < device.pins.size(); ++i)
        device.pins[i].counterCapable = pkPinCounterCapable (device.typeMask, uint32_t (i));
    device.encoders.resize (device.encoderCount);
    device.pwmDuty.resize (device.pwmCount);
    device.pwmEnabled.resize (device.pwmCount);
    device.pwmPinMap = pkPwmPins (device);
    device.bytesDA.resize (device.bytesDALength);
}

void pkDeviceCopy (const PkDevice& source, PkDevice& target)
{
    const auto pe = target.pe;
    target = source;
    target.pe = pe;
}

int pkWriteDeviceName (PkDevice& device)
{
    pkRequestInit (device.request, nameCommand, 1);
    device.deviceName.copy (reinterpret_cast<char*> (&device.request[8]), 10);
    return pkTransact (device);
}

int pkWriteNetSettings (PkDevice& device)
{
    if (! device.netSettings)
        return PkNotCapable;
    const auto& settings = *device.netSettings;
    auto& request = device.request;
    pkRequestInit (request, networkCommand, 10);
    request[8] = settings.netByte;
    request.Put (9, settings.netAddressA);
    request.Put (13, settings.netAddressB);
    request.Put (17, settings.netValue16);
    request.Put (19, settings.netAddressC);
    request.Put (23, settings.netAddressD);
    request[27] = 1;
    request[28] = (settings.netFlags & 0x0F) | 0xA0;
    return pkTransact (device);
}

int pkReadOption8F (PkDevice& device)
{
    return takeOption8F (pkAsk (device, optionCommand, 255), device);
}

int pkWriteOption8F (PkDevice& device)
{
    pkRequestInit (device.request, optionCommand, 1);
    device.request[8] = device.option8FToWrite;
    return takeOption8F (pkTransact (device), device);
}
