#pragma once

#include <cstddef>
#include <cstdint>

/*
    What goes over the wire to the maker's controllers and back: frames of 512 bytes, lowest byte first.

        0     1        2..3  4..5  6   7          8..511
        code  command  p1    p2    id  check sum  payload

    An answer repeats command and id. The sum is that of bytes 0 to 6. The records below are payloads as they stand.
*/
struct CtrlFrame
{
    enum Code : uint8_t
    {
        Request = 0xBB,
        Accepted = 0xAA,
        Repeated = 0xCE, // executed before: its first answer was lost
        Rejected = 0xCC,
        RejectedToo = 0xCD
    };

    uint8_t code = 0;
    uint8_t command = 0;
    uint16_t p1 = 0;
    uint16_t p2 = 0;
    uint8_t id = 0;
    uint8_t checksum = 0;
    uint8_t payload[504] = {};

    uint8_t CalcChecksum() const;
};

/**
    A device takes a request with the id of the one before it for a repeated one, whoever has sent that. So a program that only
    looks for devices uses the ids from 1 to this one, and a program that is connected uses the others.
*/
constexpr uint8_t ctrlLastSearchId = 15;

/** The device codes of second-generation controllers; 4 is the first generation. */
enum CtrlDeviceCode : uint32_t
{
    CtrlFirstGeneration = 4,
    CtrlUnidentified = 5,
    CtrlCirra = 6,
    CtrlDovra = 7,
    CtrlElma = 8,
    CtrlFusca = 9
};

constexpr bool IsCtrlModel (uint32_t code)
{
    return code >= CtrlCirra && code <= CtrlFusca;
}

/** Who the device is, and its network settings. */
struct CtrlInfo
{
    uint32_t SubType = 0; // a CtrlDeviceCode
    uint32_t Serial = 0;
    uint32_t VersionMain = 0; // yyyymmdd
    uint8_t Dhcp = 0;
    uint8_t Mac[6] = {};
    uint8_t reserved = 0;
    uint32_t IpAddress = 0; // first octet in the lowest byte
    uint32_t IpMask = 0;
    uint32_t IpPort = 0;
    uint32_t BufferSize = 0; // command slots
};

/** The answer to most requests. Nine values go by axis; speeds of encoders are in 1/100 rpm. */
struct CtrlStatus
{
    enum Flag : uint32_t
    {
        EStop = 1u << 0,
        Event = 1u << 1, // a probe or switch has ended the motion
        LimitsDisabled = 1u << 6,
        MotorsDisabled = 1u << 7
    };

    uint16_t FreeSlots = 0;
    uint16_t reserved2 = 0;
    int32_t SourceIndex = 0; // of the command in work
    uint32_t Flags = 0;
    int32_t Position[9] = {}; // steps
    int16_t Backlash[9] = {};
    uint16_t reserved66 = 0;
    int32_t ThcValue = 0;
    float Speed = 0;
    float Accel = 0;
    float SpindleSpeed = 0;
    int8_t SpindleDir = 0;
    uint8_t Mist = 0;
    uint8_t Flood = 0;
    uint8_t reserved87 = 0;
    uint32_t Outputs = 0;
    uint32_t PwmFreq[3] = {}; // channels 1, 2 and 6
    uint32_t PwmDuty[3] = {};
    uint32_t ExtOut[2] = {};
    uint32_t ExtIn[2] = {};
    uint16_t Limits = 0;
    uint16_t Inputs = 0;
    uint16_t JogInputs = 0;
    uint16_t JogPot = 0;
    uint32_t Ctrl = 0; // bit 16: error input
    uint16_t Aux[4] = {};
    int32_t SpindleIdxSpeed = 0;
    int32_t SpindleIdxValue = 0;
    int32_t CtrlSpindleRpm = 0;
    int8_t CtrlSpindleDir = 0;
    uint8_t reserved165[3] = {};
    int32_t CtrlSpindleValue = 0;
    int32_t MpgRpm = 0;
    int8_t MpgDir = 0;
    uint8_t reserved177[3] = {};
    int32_t MpgValue = 0; // counts since the last status
    int32_t EncRpm = 0;
    int8_t EncDir = 0;
    uint8_t reserved189[3] = {};
    int32_t EncValue = 0;
    int32_t AxisLock = 0;
    uint8_t ThcEnabled = 0;
    uint8_t reserved201[3] = {};
    int32_t Line = 0;
    int32_t LimitCnt = 0;
    int32_t InputCnt = 0;
    int32_t JogCnt = 0;
    int32_t ErrorEStopCnt = 0;
};

/** Data that a device sends by itself: the positions of a probe, or values for numbered parameters. */
struct CtrlStatusExt
{
    uint32_t reserved = 0;
    int32_t EventCode = 0; // the first parameter's number; 100001 to 100005: a probe
    uint16_t DataSize = 0;
    uint16_t ItemSize = 0;
    uint8_t Data[492] = {};
};

constexpr int ticksPerUs = 204, ticksPerMs = 1000 * ticksPerUs, ticksPerSecond = 1000 * ticksPerMs; // of the device's timer

struct CtrlConfig
{
    static constexpr uint32_t longestCycle = ticksPerSecond / 2;

    uint32_t Clock = 0; // length of a motion cycle in ticks
    uint8_t reserved[172] = {};

    /** Without it, the lengths of steps have no meaning. */
    bool HasClock() const { return Clock >= 1 && Clock <= longestCycle; }
};

/** What a device tells of its chip and programs. */
struct CtrlChipInfo
{
    CtrlInfo Info;
    uint8_t reserved[12] = {};
    uint32_t ChipId[4] = {};
    uint32_t VersionMain = 0;
    uint32_t VersionBoot = 0;
};

static_assert (sizeof (CtrlFrame) == 512 && sizeof (CtrlInfo) == 36 && sizeof (CtrlStatus) == 224 &&
               sizeof (CtrlStatusExt) == 504 && sizeof (CtrlConfig) == 176 && sizeof (CtrlChipInfo) == 72);
static_assert (offsetof (CtrlStatus, ThcValue) == 68 && offsetof (CtrlStatus, Outputs) == 88 &&
               offsetof (CtrlStatus, Ctrl) == 140 && offsetof (CtrlStatus, EncValue) == 192 &&
               offsetof (CtrlStatus, ErrorEStopCnt) == 220);

/** Many short moves in one request: this head, then CtrlMoveEntry records, each followed by CtrlMoveBacklash where the head says
 * so. */
struct CtrlMoveBlock
{
    enum Form : uint8_t
    {
        WithBacklash = 1,
        Plain = 2
    };

    int32_t source = 0; // this and the next are those of the first move, as are the speeds
    int32_t line = 0;
    uint8_t flags = 0;
    uint8_t form = Plain;
    uint8_t count = 0;
    uint8_t countAgain = 0;
    float velocity = 0;
    float acceleration = 0;
    uint8_t entries[484] = {};
};

struct CtrlMoveEntry
{
    int32_t period = 0; // ticks between two steps of the axis that makes most of them
    int16_t deltas[9] = {};
    int16_t steps = 0; // of that axis
};

struct CtrlMoveBacklash
{
    int16_t steps[9] = {};
    int16_t reserved = 0;
};

static_assert (sizeof (CtrlMoveBlock) == 504 && sizeof (CtrlMoveEntry) == 24 && sizeof (CtrlMoveBacklash) == 20);

/** Commands; where there are two, the second is carried out at once and the first in its turn. */
namespace CtrlCommand
{
enum : uint8_t
{
    Read = 1,  // p2: a ReadWhat
    Write = 2, // p2: the number of the block
    EStop = 3, // p2: 1 on, 2 off
    SetPosition = 16,
    Run = 26, // p2: 128 begin, 129 abort
    Probe = 31,
    Move = 32,
    Delay = 48,
    Output = 64, // p2: 0 a pin, 1 a PWM channel
    OutputNow = 65,
    Spindle = 66,
    SpindleNow = 67,
    SpindleCmd = 68, // p2: its code
    SpindleCmdNow = 69,
    Mist = 70, // p2 here and below: on
    MistNow = 71,
    Flood = 72,
    FloodNow = 73,
    Option = 80,
    MotorsEnable = 81,
    MotorsEnableNow = 82,
    LimitsEnable = 83,
    LimitsEnableNow = 84,
    ExtOut = 85,
    Serial = 86,
    I2C = 87,
    ProbeTrigger = 88,
    THCTrigger = 89,
    CheckMemory = 238,
    Restart = 239,
    Marker = 240,
    FirstBootLoader = 242,
    BootLoader = 243
};

enum ReadWhat : uint16_t
{
    ReadInfo = 0,
    ReadStatus = 1,
    ReadConfig = 2,
    ReadStatusExt = 3,
    ReadChipInfo = 255
};

constexpr uint16_t runBegin = 128, runAbort = 129;
constexpr uint16_t estopOn = 1, estopOff = 2;
constexpr uint16_t revertToFirstGeneration = 105; // p2 of BootLoader
}
