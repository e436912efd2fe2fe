#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

struct PkDevice;

// The payload that sets up an axis. What the device means by its parts is its own business.
#pragma pack(push, 1)
struct PkAxisConfig
{
    uint8_t cfg8, cfg9, cfg10, cfg11, cfg12, cfg13, cfg14, cfg15;
    float cfgFloat16, cfgFloat20, cfgFloat24;
    int32_t cfgInt28, cfgInt32;
    int16_t cfgShort36;
    uint8_t cfg38, cfg39, cfg40, cfg41, cfg42, cfg43;
    uint8_t reserved;
    int32_t cfgInt45;
    uint16_t cfgWord49;
    uint8_t cfg51;
};
#pragma pack(pop)
static_assert (sizeof (PkAxisConfig) == 44);

/** The generator of step pulses. A value is named after its request where only the device knows its meaning. */
struct PkPulseEngine
{
    static constexpr size_t maxAxes = 8;
    template <typename T>
    using PerAxis = std::array<T, maxAxes>;

    uint8_t axisCount = 0;
    PerAxis<uint8_t> axisState{};
    PerAxis<int32_t> position{}; // steps
    std::array<uint8_t, 6> setup{};
    uint8_t status3 = 0, status5 = 0, status9 = 0, status10 = 0, status12 = 0, status13 = 0, status14 = 0, status57 = 0,
            status58 = 0, status59 = 0, status61 = 0, status62 = 0;
    std::array<uint8_t, 3> status2{}; // switches
    uint8_t outputsA = 0, outputsB = 0;
    uint8_t option6 = 0;

    uint8_t axisIndex = 0; // the one to be set up
    PerAxis<PkAxisConfig> axisConfig{};

    uint8_t state02 = 0, arg02b = 0, arg02c = 0;
    uint8_t mask03 = 0, mask21 = 0, mask23 = 0; // of axes
    PerAxis<int32_t> values03{}, values20{}, values21{}, values23{}, values24{};
    uint8_t optionA23 = 0, optionB23 = 0, byte24 = 0;
    float float23 = 0;
    uint8_t count0B = 0;
    std::array<uint8_t, 8> data0B{};

    std::array<uint8_t, 4> sub35Bytes{};
    int32_t sub35ValueA = 0, sub35ValueB = 0, sub35ValueC = 0, sub35ValueD = 0;
    uint8_t sub35Byte = 0, sub35Last = 0;
    std::array<uint8_t, 34> sub35Data{};
    PerAxis<int16_t> sub40WordA{}, sub40WordB{};
    PerAxis<uint8_t> sub40ByteC{};
    uint8_t sub40ArgA = 0, sub40ArgB = 0;
    PerAxis<std::array<uint8_t, 18>> axisRecords50{};
    uint8_t byte50 = 0;

    uint8_t bufferEntries = 0, fillResult = 0;
    std::array<uint8_t, 448> buffer{}; // of motion
};

// Requests to it; the results are PkResult. What they send and what they bring stands in the device's PkPulseEngine.

int pkPulseStatusRead (PkDevice& device);
/** Takes the status from the answer that came last. */
int pkPulseStatusParse (PkDevice& device);
int pkPulseStatus2Read (PkDevice& device);
int pkPulseSetupWrite (PkDevice& device);
int pkPulseOutputsRead (PkDevice& device);
int pkPulseOutputsWrite (PkDevice& device);
int pkPulseOption6Read (PkDevice& device);
int pkPulseOption6Write (PkDevice& device);
int pkPulseAxisConfigRead (PkDevice& device);
int pkPulseAxisConfigWrite (PkDevice& device);

int pkPulseSub02Write (PkDevice& device);
int pkPulseSub03Write (PkDevice& device);
int pkPulseSub05 (PkDevice& device);
int pkPulseSub0A (PkDevice& device, uint8_t a, uint8_t b, uint8_t c);
int pkPulseSub0BWrite (PkDevice& device);
int pkPulseSub20Write (PkDevice& device);
int pkPulseSub21Write (PkDevice& device);
int pkPulseSub22 (PkDevice& device);
int pkPulseSub23Write (PkDevice& device);
/** Its two options only. */
int pkPulseSub23WriteOptions (PkDevice& device);
int pkPulseSub24Read (PkDevice& device);
/** Its values only. */
int pkPulseSub24ReadValues (PkDevice& device);
int pkPulseSub30 (PkDevice& device);
int pkPulseSub31 (PkDevice& device);
int pkPulseSub32 (PkDevice& device);
int pkPulseSub33 (PkDevice& device);
int pkPulseSub34 (PkDevice& device);
int pkPulseSub35Read (PkDevice& device);
int pkPulseSub36Write (PkDevice& device, uint8_t a, uint16_t b, uint16_t c, uint16_t d, uint16_t e);
int pkPulseSub40Read (PkDevice& device);
int pkPulseSub41Write (PkDevice& device);
int pkPulseSub50Read (PkDevice& device);
int pkPulseSub50Write (PkDevice& device);
int pkPulseSub51Read (PkDevice& device);
int pkPulseSub52Read (PkDevice& device);
int pkPulseSub52Write (PkDevice& device);
int pkPulseSubF0 (PkDevice& device);

/** The first 56 bytes of the buffer, or all of it. */
int pkPulseBufferFill (PkDevice& device);
int pkPulseBufferFillAlt (PkDevice& device);
int pkPulseBufferFillLarge (PkDevice& device);
int pkPulseBufferFillLargeAlt (PkDevice& device);
