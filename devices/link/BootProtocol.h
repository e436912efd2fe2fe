#pragma once

#include "core/Checksum.h"
#include "devices/link/Payload.h"

#include <array>
#include <vector>

/*
    What the boot loaders of controllers say and take, in the payload of frames. The first byte of a payload is drawn at random
    and tells where the rest lies.

    Opening answer      at openingPlace       an Opening
    Request with data   at chunkPlace         256 bytes: data, then random ones, enciphered as a whole
                        at tailPlace          a ChunkTail
    Any answer          byte 1                BootFlags
*/
namespace BootProtocol
{
struct Opening
{
    uint32_t words[4] = {}; // identity of the chip
    uint32_t versionMain = 0;
    uint32_t versionBoot = 0;
    uint32_t serial = 0;
    uint32_t ready = 0;
};

struct ChunkTail
{
    uint32_t crc = 0;   // of the 256 bytes before they are enciphered
    uint8_t length = 0; // of the data, 0 for 256
    uint8_t image = 0;
    uint8_t check = 0; // of the flash address
    uint8_t isLast = 0;
};

enum BootFlags : uint8_t
{
    Acknowledged = 1,
    Finished = 2
};

// p2 of requests to the boot loader of the second generation, beside revertToFirstGeneration. What `unknown` does is not known;
// every other number means nothing.
constexpr uint16_t data = 60, unknown = 169, open = 183;
// and to the first generation
constexpr uint16_t firstHello = 0, firstOpen = 0xE700, firstReady = 0x3400, firstData = 0x6700;

constexpr size_t chunkSize = 256;
constexpr size_t tailPlace = 480;
constexpr size_t flagsPlace = 1;
constexpr size_t openingPlace (const CtrlFrame& answer)
{
    return 8 + 4 * size_t (answer.payload[0] & 15);
}
constexpr size_t chunkPlace (const CtrlFrame& request)
{
    return 32 + 8 * size_t (request.payload[0] & 15);
}
constexpr uint8_t checkOf (uint32_t address)
{
    return uint8_t (address ^ address >> 8 ^ address >> 16 ^ address >> 24);
}

using Key = std::array<uint8_t, 32>;
using Keys = std::array<Key, 16>;

/** A new key for each request, from the device's latest answer and who it is. */
inline Key makeKey (const Keys& keys, const CtrlFrame& latestAnswer, const Opening& device)
{
    Key key = keys[latestAnswer.payload[2] & 15];
    for (size_t i = 0; i < 4; ++i)
        key[5 * i] = latestAnswer.payload[3 + i];
    const uint32_t own = device.words[0] ^ device.words[1] ^ device.words[2] ^ device.words[3] ^ device.serial;
    std::memcpy (key.data() + 24, &own, sizeof (own));
    return key;
}
}
