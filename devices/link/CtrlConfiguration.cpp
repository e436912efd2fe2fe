#include "devices/link/CtrlRequests.h"
#include "devices/link/Payload.h"
#include "settings/Settings.h"

template <size_t count>
static uint32_t maskOf (const int (&switches)[count])
{
    uint32_t mask = 0;
    for (size_t i = 0; i < count; ++i)
        mask |= uint32_t (switches[i] != 0) << i;
    return mask;
}

/** A request under construction; every value is cut to the size of its field. */
class ConfigWrite
{
public:
    ConfigWrite (CtrlContext& c, uint16_t number) : context (c) { ctrlRequestInit (context, CtrlCommand::Write, 0, number); }

    template <typename T, typename Value>
    ConfigWrite& Put (size_t offset, Value value)
    {
        putValue (context.Request, offset, static_cast<T> (value));
        return *this;
    }
    template <typename... Values>
    ConfigWrite& Bytes (size_t offset, Values... values)
    {
        (Put<uint8_t> (offset++, values), ...);
        return *this;
    }
    int Send()
    {
        const int result = ctrlTransact (context);
        if (result == CtrlAccepted)
            context.Config = getValue<CtrlConfig> (context.Response, 0);
        return result;
    }

private:
    CtrlContext& context;
};

int ctrlWriteConfig (CtrlContext& context, const SettingsStruct& s)
{
    if (! (s.cycleTime * ticksPerSecond <= CtrlConfig::longestCycle))
        return CtrlRefused;
    ConfigWrite write (context, 2);
    write.Put<int32_t> (0, s.cycleTime * ticksPerSecond);
    write.Put<uint16_t> (4, s.motorStepWidth * ticksPerUs);
    write.Put<uint32_t> (6, maskOf (s.motorOutputReverse));
    write.Put<uint32_t> (10, maskOf (s.motorOutputInvert));
    for (size_t i = 0; i < 9; ++i)
        write.Put<uint8_t> (14 + i, s.motorOutputOrder[i]);
    return write.Send();
}

int ctrlWriteOutputInvert (CtrlContext& context, const SettingsStruct& s)
{
    return ConfigWrite (context, 3).Put<int32_t> (0, maskOf (s.outputPinInvert)).Send();
}

int ctrlWriteInputInvert (CtrlContext& context, const SettingsStruct& s)
{
    return ConfigWrite (context, 4).Put<uint16_t> (0, maskOf (s.inputPinInvert)).Send();
}

int ctrlWriteLimitInvert (CtrlContext& context, const SettingsStruct& s)
{
    return ConfigWrite (context, 5)
        .Put<uint16_t> (0, maskOf (s.motorLimitPinInv))
        .Put<uint16_t> (2, maskOf (s.motorLimitPinEStop))
        .Put<uint8_t> (4, s.probeEStop)
        .Send();
}

int ctrlWriteJogInvert (CtrlContext& context, const SettingsStruct& s)
{
    return ConfigWrite (context, 6).Put<uint16_t> (0, maskOf (s.jogPinInvert)).Put<uint8_t> (2, s.jogProbeLock).Send();
}

int ctrlWriteIoConfig (CtrlContext& context, const SettingsStruct& s)
{
    return ConfigWrite (context, 7)
        .Bytes (0, s.eStopEnabled, s.eStopInvert, s.errorEnabled, s.errorInvert, s.ioMPGEnabled, s.ioMPGReverse)
        .Put<uint16_t> (6, s.ioMPGPPR)
        .Put<uint8_t> (93, s.spindleEncReverse)
        .Put<uint16_t> (94, s.spindleEncPPR)
        .Put<uint8_t> (97, s.spindleEncIdxInvert)
        .Put<uint16_t> (98, s.spindleEncIdxPPR)
        .Put<uint16_t> (100, s.spindleEncIdxDebounce)
        .Put<uint8_t> (103, s.ioEncReverse)
        .Put<uint16_t> (104, s.ioEncPPR)
        .Bytes (106, s.motorEnable, s.motorEnableInvert, s.motorEnableEStop, s.motorEnableDynamic, s.eventEStopOutputs,
                s.eventEStopMist, s.eventEStopFlood, s.eventEStopSpindle, s.spindleSync, s.spindleSyncSignal)
        .Put<uint16_t> (116, s.spindleEncIdxPPRDiv)
        .Send();
}

int ctrlWriteConfig8 (CtrlContext& context, const SettingsStruct&)
{
    return ConfigWrite (context, 8).Send();
}

int ctrlWriteExtConfig (CtrlContext& context, const SettingsStruct& s)
{
    return ConfigWrite (context, 9)
        .Bytes (0, s.ioExtSEL1Invert, s.ioExtSEL2Invert)
        .Put<int32_t> (4, s.ioExtFreq)
        .Put<int32_t> (8, s.ioSer1BaudRate)
        .Put<int32_t> (12, s.ioI2CFreq)
        .Bytes (16, s.ioExtSEL1InSize, s.ioExtSEL1OutSize, s.ioExtSEL2InSize, s.ioExtSEL2OutSize)
        .Put<int32_t> (20, s.ioExtSEL1Timer * ticksPerMs)
        .Put<int32_t> (24, s.ioExtSEL2Timer * ticksPerMs)
        .Put<int32_t> (28, s.ioSer0BaudRate)
        .Send();
}

int ctrlWriteLimitPins (CtrlContext& context, const SettingsStruct& s)
{
    ConfigWrite write (context, 10);
    for (size_t i = 0; i < 9; ++i)
        write.Bytes (2 * i, s.motorLimitPinNeg[i], s.motorLimitPinPos[i]);
    return write.Bytes (18, s.probePin[0], s.probePin[1]).Send();
}

int ctrlWriteSpindlePins (CtrlContext& context, const SettingsStruct& s)
{
    return ConfigWrite (context, 11)
        .Bytes (0, s.spindlePinCW, s.spindlePinCCW, s.spindlePinSpeed, s.floodPin, s.mistPin, s.spindleMode)
        .Bytes (8, s.floodIntOn, s.floodIntOff, s.mistIntOn, s.mistIntOff)
        .Send();
}

int ctrlWriteThc (CtrlContext& context, const SettingsStruct& s)
{
    ConfigWrite write (context, 12);
    write.Bytes (0, s.thcPin[0], s.thcPin[1], s.thcPin[2], s.thcAxis);
    if (s.thcAxis >= 0 && s.thcAxis < 9)
    {
        const double steps = s.motorStepsPerUnit[s.thcAxis];
        const double values[] = {s.thcRangeMin * steps, s.thcRangeMax * steps, s.thcSpeed * steps * 256.0 / 1000.0};
        for (size_t i = 0; i < 3; ++i)
        {
            if (! std::isfinite (values[i]))
                return CtrlRefused;
            write.Put<int32_t> (4 + 4 * i, roundToInt32 (values[i]));
        }
    }
    return write.Send();
}

int ctrlWriteDriver (CtrlContext& context, const SettingsStruct& s)
{
    const float current = (float) s.driverCurrent * 0.5f / 3.3f * 1024.0f;
    return ConfigWrite (context, 13).Put<uint8_t> (0, s.driverMicrostepping).Put<int16_t> (4, std::lround (current)).Send();
}
