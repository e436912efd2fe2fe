#include "devices/link/CtrlRequests.h"

#include "devices/link/Payload.h"

using namespace CtrlCommand;

// ---- Answers ----

/** An answer that was lost can't be asked for again, but a read can: often, as the place of a contact is told only once. */
static int read (CtrlContext& context, ReadWhat what)
{
    constexpr int mostAttempts = 10;
    int result = CtrlDuplicate;
    for (int attempt = 0; attempt < mostAttempts && result == CtrlDuplicate; ++attempt)
    {
        ctrlRequestInit (context, Read, 0, what);
        result = ctrlTransact (context);
    }
    return result;
}

template <typename Record>
static int takeAnswer (CtrlContext& context, int result, Record& record)
{
    if (result == CtrlAccepted)
        record = getValue<Record> (context.Response, 0);
    return result;
}

/** Ends every request that brings a status. */
static int takeStatus (CtrlContext& context, int result)
{
    if (result != CtrlAccepted)
        return result;
    context.Status = getValue<CtrlStatus> (context.Response, 0);
    context.StatusValid = true;
    const bool hasMore = (context.Response.p2 >> 8) != 0;
    return hasMore ? ctrlReadStatusExt (context) : CtrlAccepted;
}

/**
    The device may say that it knows a request that was sent only once. Then another program's last request had the same id, and
    this one was not carried out: it is sent again. Moves are not, as the network may also have doubled the frame.
*/
static int send (CtrlContext& context)
{
    const auto repetitions = context.RetriesSendCnt;
    int result = ctrlTransact (context);
    if (result == CtrlDuplicate && context.RetriesSendCnt == repetitions)
        result = context.Request.command == Move ? CtrlNoAnswer : ctrlTransact (context);
    return takeStatus (context, result);
}

int ctrlReadInfo (CtrlContext& context)
{
    return takeAnswer (context, read (context, ReadInfo), context.Info);
}

int ctrlReadStatus (CtrlContext& context)
{
    return takeStatus (context, read (context, ReadStatus));
}

int ctrlReadConfig (CtrlContext& context)
{
    return takeAnswer (context, read (context, ReadConfig), context.Config);
}

int ctrlReadStatusExt (CtrlContext& context)
{
    const int result = takeAnswer (context, read (context, ReadStatusExt), context.StatusExt);
    context.StatusExtValid = context.StatusExtValid || result == CtrlAccepted;
    return result;
}

int ctrlReadChipInfo (CtrlContext& context)
{
    return read (context, ReadChipInfo);
}

int ctrlReadAgain (CtrlContext& context)
{
    --context.RequestId;
    return ctrlTransact (context);
}

int ctrlWriteNetwork (CtrlContext& context, const CtrlNetworkSettings& values)
{
    ctrlRequestInit (context, Write, 0, 1);
    auto& request = context.Request;
    putValue (request, 0, uint8_t (values.dhcp));
    std::copy_n (values.mac, 6, request.payload + 1);
    putValue (request, 8, values.address);
    putValue (request, 12, values.mask);
    putValue (request, 16, values.port);
    return takeAnswer (context, ctrlTransact (context), context.Info);
}

// ---- Requests ----

static CtrlFrame& start (CtrlContext& context, uint8_t command, int p2, int source, int line)
{
    ctrlRequestInit (context, command, 0, (uint16_t) p2);
    putValue (context.Request, 0, source);
    putValue (context.Request, 4, line);
    return context.Request;
}

int ctrlBegin (CtrlContext& context, int source, int line, int beginWord)
{
    if (! context.Config.HasClock())
        return CtrlRefused;
    putValue (start (context, Run, runBegin, source, line), 8, beginWord);
    return send (context);
}

int ctrlAbort (CtrlContext& context)
{
    ctrlRequestInit (context, Run, 0, runAbort);
    putValue (context.Request, 0, int32_t (-1));
    return send (context);
}

int ctrlMove (CtrlContext& context, int source, int line, const CtrlMove& move)
{
    if (! context.Config.HasClock())
        return CtrlRefused;
    auto& request = start (context, Move, 0, source, line);
    putValue (request, 8, move.flags);
    putValue (request, 12, move.velocity);
    putValue (request, 16, move.acceleration);
    putValue (request, 20, move.period);
    std::memcpy (request.payload + 24, move.deltas, sizeof (move.deltas));
    std::memcpy (request.payload + 60, move.backlash, sizeof (move.backlash));
    putValue (request, 80, move.steps);
    return send (context);
}

int ctrlSendMoveBlock (CtrlContext& context, const void* block, size_t length)
{
    if (! context.Config.HasClock())
        return CtrlRefused;
    ctrlRequestInit (context, Move, 0, 0);
    std::memcpy (context.Request.payload, block, std::min (length, sizeof (context.Request.payload)));
    return send (context);
}

int ctrlSetPosition (CtrlContext& context, int source, int line, int axisMask, const int32_t* steps)
{
    auto& request = start (context, SetPosition, 0, source, line);
    putValue (request, 8, axisMask);
    std::memcpy (request.payload + 12, steps, 9 * sizeof (*steps));
    return send (context);
}

int ctrlProbe (CtrlContext& context, int source, int line, int mode)
{
    putValue (start (context, Probe, 0, source, line), 8, mode);
    return send (context);
}

int ctrlDelay (CtrlContext& context, int source, int line, double seconds)
{
    constexpr double longest = 2000000.0;
    if (! (seconds > 0.0))
        return CtrlAccepted;
    putValue (start (context, Delay, 0, source, line), 8, roundToInt32 (std::min (seconds, longest) * 1000.0));
    return send (context);
}

int ctrlMarker (CtrlContext& context, int source, int line, bool flag)
{
    start (context, Marker, 0, source, line).p1 = flag ? 0 : 0x8000;
    return send (context);
}

int ctrlEStop (CtrlContext& context, bool on)
{
    ctrlRequestInit (context, EStop, 0, on ? estopOn : estopOff);
    return send (context);
}

int ctrlReset (CtrlContext& context)
{
    ctrlRequestInit (context, Restart, 0, 0);
    return ctrlTransact (context);
}

int ctrlCheckMemory (CtrlContext& context)
{
    ctrlRequestInit (context, CheckMemory, 0, 0);
    return ctrlTransact (context);
}

int ctrlRevertToFirstGeneration (CtrlContext& context)
{
    ctrlRequestInit (context, BootLoader, 0, revertToFirstGeneration);
    putValue (context.Request, 472, context.Serial);
    return ctrlTransactOnce (context);
}

static bool isFinite (const CtrlSpindle& s)
{
    return std::isfinite (s.speed) && std::isfinite (s.fraction) && std::isfinite (s.frequency) && std::isfinite (s.duty);
}

static int sendSpindle (CtrlContext& context, CtrlFrame& request, const CtrlSpindle& spindle)
{
    putValue (request, 12, spindle.speed);
    putValue (request, 16, spindle.fraction);
    putValue (request, 20, roundToInt32 (spindle.frequency * 10.0));
    putValue (request, 24, roundToInt32 (spindle.duty * 1000.0));
    return send (context);
}

int ctrlSpindle (CtrlContext& context, bool now, int source, int line, int direction, const CtrlSpindle& spindle)
{
    if (! isFinite (spindle))
        return CtrlRefused;
    auto& request = start (context, now ? SpindleNow : Spindle, 0, source, line);
    putValue (request, 8, int8_t (direction));
    return sendSpindle (context, request, spindle);
}

int ctrlSpindleCmd (CtrlContext& context, bool now, int source, int line, int code, const CtrlSpindle& spindle)
{
    if (! isFinite (spindle))
        return CtrlRefused;
    return sendSpindle (context, start (context, now ? SpindleCmdNow : SpindleCmd, uint8_t (code), source, line), spindle);
}

static int sendSwitch (CtrlContext& context, uint8_t command, int source, int line, bool on)
{
    start (context, command, on, source, line);
    return send (context);
}

int ctrlMist (CtrlContext& context, bool now, int source, int line, bool on)
{
    return sendSwitch (context, now ? MistNow : Mist, source, line, on);
}

int ctrlFlood (CtrlContext& context, bool now, int source, int line, bool on)
{
    return sendSwitch (context, now ? FloodNow : Flood, source, line, on);
}

int ctrlMotorsEnable (CtrlContext& context, bool now, int source, int line, bool on)
{
    return sendSwitch (context, now ? MotorsEnableNow : MotorsEnable, source, line, on);
}

int ctrlLimitsHardEnable (CtrlContext& context, bool now, int source, int line, bool on)
{
    return sendSwitch (context, now ? LimitsEnableNow : LimitsEnable, source, line, on);
}

int ctrlOutput (CtrlContext& context, bool now, int source, int line, int pin, int value)
{
    auto& request = start (context, now ? OutputNow : Output, 0, source, line);
    putValue (request, 8, pin);
    putValue (request, 12, value);
    return send (context);
}

int ctrlOutputPWM (CtrlContext& context, bool now, int source, int line, int channel, double frequency, double duty)
{
    if (! std::isfinite (frequency) || ! std::isfinite (duty))
        return CtrlRefused;
    auto& request = start (context, now ? OutputNow : Output, 1, source, line);
    putValue (request, 8, channel);
    putValue (request, 12, roundToInt32 (frequency * 10.0));
    putValue (request, 16, roundToInt32 (duty * 1000.0));
    return send (context);
}

int ctrlOption (CtrlContext& context, int source, int line, bool enable, bool flag, float value)
{
    auto& request = start (context, Option, 0, source, line);
    putValue (request, 8, uint8_t (enable));
    putValue (request, 9, uint8_t (flag));
    putValue (request, 12, value);
    return send (context);
}

int ctrlTHCTrigger (CtrlContext& context, bool on, int value)
{
    ctrlRequestInit (context, THCTrigger, 0, 0);
    putValue (context.Request, 4, uint8_t (on));
    putValue (context.Request, 5, uint8_t (value));
    return send (context);
}

int ctrlProbeTrigger (CtrlContext& context)
{
    ctrlRequestInit (context, ProbeTrigger, 0, 0);
    return send (context);
}

// ---- Buses ----

static bool isSendable (const CtrlData& data)
{
    return data.data != nullptr && data.length >= 0 && data.length <= ctrlMaxData;
}

static int sendData (CtrlContext& context, CtrlFrame& request, const CtrlData& data, int bytes)
{
    putValue (request, 12, data.length);
    putValue (request, 16, data.replyId);
    putValue (request, 20, data.replyCount);
    std::copy_n (data.data, bytes, request.payload + 24);
    return send (context);
}

int ctrlExtOut (CtrlContext& context, int source, int line, int channel, int value, const CtrlData& data)
{
    if (! isSendable (data))
        return CtrlRefused;
    auto& request = start (context, ExtOut, 0, source, line);
    putValue (request, 8, uint16_t (channel));
    putValue (request, 10, uint16_t (value));
    if (value == 0)
        return sendData (context, request, data, data.length);
    putValue (request, 24, uint8_t (data.length > 0 && data.data[0] != 0));
    return sendData (context, request, data, 0);
}

int ctrlSerial (CtrlContext& context, int source, int line, int port, const CtrlData& data)
{
    if (! isSendable (data))
        return CtrlRefused;
    auto& request = start (context, Serial, 0, source, line);
    putValue (request, 8, int32_t (uint8_t (port)));
    return sendData (context, request, data, data.length);
}

int ctrlI2C (CtrlContext& context, int source, int line, int address, const CtrlData& data)
{
    if (! isSendable (data))
        return CtrlRefused;
    auto& request = start (context, I2C, 0, source, line);
    putValue (request, 8, address);
    return sendData (context, request, data, data.length);
}
