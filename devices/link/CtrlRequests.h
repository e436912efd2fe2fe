#pragma once

#include "devices/link/CtrlContext.h"

struct SettingsStruct;

/*
    What a controller can be asked for, a function for each request. The result is a CtrlResult. Requests in the queue of the
    device name their source and program line (-1 none); `now` carries them out at once. All but the reads and writes bring a new
    Status, and StatusExt when the device has data of its own to tell.
*/

// ---- Reads and writes ----

int ctrlReadInfo (CtrlContext& context);
int ctrlReadStatus (CtrlContext& context);
int ctrlReadConfig (CtrlContext& context);
int ctrlReadStatusExt (CtrlContext& context);
/** The answer stays in the context's Response: a CtrlChipInfo. */
int ctrlReadChipInfo (CtrlContext& context);
/** Repeats the last read. CtrlDuplicate: the device has had no request of another program since. */
int ctrlReadAgain (CtrlContext& context);

struct CtrlNetworkSettings
{
    uint32_t address = 0; // first octet in the lowest byte
    uint32_t mask = 0;
    uint32_t port = 0;
    uint8_t mac[6] = {};
    bool dhcp = false;
};

int ctrlWriteNetwork (CtrlContext& context, const CtrlNetworkSettings& values);

// The machine's settings.
int ctrlWriteConfig (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteOutputInvert (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteInputInvert (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteLimitInvert (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteJogInvert (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteIoConfig (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteConfig8 (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteExtConfig (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteLimitPins (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteSpindlePins (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteThc (CtrlContext& context, const SettingsStruct& settings);
int ctrlWriteDriver (CtrlContext& context, const SettingsStruct& settings);

// ---- Motion ----

struct CtrlMove
{
    int32_t deltas[9] = {}; // steps
    int32_t period = 0;     // ticks between two steps of the axis that makes most of them
    int32_t steps = 0;      // of that axis
    float velocity = 0;
    float acceleration = 0;
    int16_t backlash[9] = {};
    uint8_t flags = 0;
};

int ctrlBegin (CtrlContext& context, int source, int line, int beginWord);
/** Drops everything queued in the device. */
int ctrlAbort (CtrlContext& context);
int ctrlMove (CtrlContext& context, int source, int line, const CtrlMove& move);
/** Many short moves, packed by the driver. */
int ctrlSendMoveBlock (CtrlContext& context, const void* block, size_t length);
int ctrlSetPosition (CtrlContext& context, int source, int line, int axisMask, const int32_t* steps);
int ctrlProbe (CtrlContext& context, int source, int line, int mode);
/** Nothing is sent for a delay of 0 or less. */
int ctrlDelay (CtrlContext& context, int source, int line, double seconds);
int ctrlMarker (CtrlContext& context, int source, int line, bool flag);

// ---- Everything else ----

struct CtrlSpindle
{
    float speed = 0;     // rpm
    float fraction = 0;  // 0 to 1 of the spindle's range
    float frequency = 0; // Hz
    float duty = 0;      // percent
};

int ctrlEStop (CtrlContext& context, bool on);
/** The device restarts and must be opened anew. */
int ctrlReset (CtrlContext& context);
/** The device checks itself; it doesn't tell the result. */
int ctrlCheckMemory (CtrlContext& context);
/** Puts the firmware of the first generation back. The device restarts without an answer. */
int ctrlRevertToFirstGeneration (CtrlContext& context);
int ctrlSpindle (CtrlContext& context, bool now, int source, int line, int direction, const CtrlSpindle& spindle);
int ctrlSpindleCmd (CtrlContext& context, bool now, int source, int line, int code, const CtrlSpindle& spindle);
int ctrlMist (CtrlContext& context, bool now, int source, int line, bool on);
int ctrlFlood (CtrlContext& context, bool now, int source, int line, bool on);
int ctrlMotorsEnable (CtrlContext& context, bool now, int source, int line, bool on);
int ctrlLimitsHardEnable (CtrlContext& context, bool now, int source, int line, bool on);
int ctrlOutput (CtrlContext& context, bool now, int source, int line, int pin, int value);
int ctrlOutputPWM (CtrlContext& context, bool now, int source, int line, int channel, double frequency, double duty);
int ctrlOption (CtrlContext& context, int source, int line, bool enable, bool flag, float value);
int ctrlTHCTrigger (CtrlContext& context, bool on, int value);
int ctrlProbeTrigger (CtrlContext& context);

/** Bytes for a bus. What comes back arrives later as a StatusExt with the reply's id. */
struct CtrlData
{
    const uint8_t* data = nullptr;
    int length = 0;
    int replyId = 0;
    int replyCount = 0;
};

constexpr int ctrlMaxData = 480;

/** With a value, a single bit is sent: whether the first byte is set. */
int ctrlExtOut (CtrlContext& context, int source, int line, int channel, int value, const CtrlData& data);
int ctrlSerial (CtrlContext& context, int source, int line, int port, const CtrlData& data);
int ctrlI2C (CtrlContext& context, int source, int line, int address, const CtrlData& data);
