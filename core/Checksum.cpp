/*
 * Computes CRCs of 8, 16 and 32 bits one byte at a time. Every kind has an update step that
 * overAll repeats over a block, so a caller whose data comes in pieces can run the same steps and
 * get the same result. A running CRC-8 starts from 0, while the other kinds have an init function,
 * and CRC-32 also needs its final step.
 */
#include "core/Checksum.h"

#include <array>

namespace
{
constexpr std::array<uint8_t, 256> makeCrc8Table()
{
    std::array<uint8_t, 256> table{};
    for (unsigned int i = 0; i < 256; ++i)
    {
        unsigned int value = i;
        // For i = 1, seven rounds shift the bit up to 0x80 and the eighth gives 0x100 ^ 0x107 = 7,
        // so table[1] is 7. The 1 in front of 0x107 clears bit 8, which keeps value below 256.
        for (int bit = 0; bit < 8; ++bit)
            value = value << 1 ^ ((value & 0x80) != 0 ? 0x107 : 0);
        table[i] = uint8_t (value);
    }
    return table;
}
constexpr auto crc8Table = makeCrc8Table();

template <typename Crc, typename Update>
Crc overAll (Crc crc, Update update, const uint8_t* bytes, uint32_t length)
{
    for (uint32_t i = 0; i < length; ++i)
        update (&crc, bytes[i]);
    return crc;
}
}

uint8_t crc8 (const uint8_t* bytes, uint32_t length)
{
    return overAll (uint8_t (0), crc8Update, bytes, length);
}

void crc8Update (uint8_t* crc, uint8_t byte)
{
    *crc = crc8Table[*crc ^ byte];
}

uint8_t crc8Bitwise (const uint8_t* bytes, uint32_t length)
{
    // The CRC stands in the high byte. 0x8380 is 0x107 shifted left by 7, and the shift after it
    // drops the top bit: byte 1 ends as 0x0700, hence 7, as in the table.
    const auto update = [] (uint16_t* crc, uint8_t byte)
    {
        *crc = uint16_t (*crc ^ byte << 8);
        for (int bit = 0; bit < 8; ++bit)
            *crc = uint16_t (((*crc & 0x8000) != 0 ? *crc ^ 0x8380 : *crc) << 1);
    };
    return uint8_t (overAll (uint16_t (0), update, bytes, length) >> 8);
}

uint16_t crc16CcittInit (uint16_t* crc)
{
    return *crc = 0x1d0f;
}

uint16_t crc16CcittUpdate (uint16_t* crc, uint8_t byte)
{
    // Does eight shifts at once for the polynomial 0x1021: from a CRC of 0, byte 1 gives 0x1000 ^
    // 0x20 ^ 1 = 0x1021.
    unsigned int x = (*crc >> 8) ^ byte;
    x ^= x >> 4;
    return *crc = uint16_t (*crc << 8 ^ x << 12 ^ x << 5 ^ x);
}

uint16_t crc16Ccitt (const uint8_t* bytes, uint32_t length)
{
    uint16_t start;
    return overAll (crc16CcittInit (&start), crc16CcittUpdate, bytes, length);
}

void crc16ModbusInit (uint16_t* crc)
{
    *crc = 0xffff;
}

void crc16ModbusUpdate (uint16_t* crc, uint8_t byte)
{
    // The lowest bit goes first, so the shift is to the right and 0xa001 is 0x8005 with its bits
    // reversed.
    unsigned int value = *crc ^ byte;
    for (int bit = 0; bit < 8; ++bit)
        value = value >> 1 ^ ((value & 1) != 0 ? 0xa001 : 0);
    *crc = uint16_t (value);
}

uint16_t crc16Modbus (const uint8_t* bytes, uint32_t length)
{
    uint16_t start;
    crc16ModbusInit (&start);
    return overAll (start, crc16ModbusUpdate, bytes, length);
}

void crc32Init (uint32_t* crc)
{
    *crc = 0xffffffff;
}

void crc32Update (uint32_t* crc, uint8_t byte)
{
    uint32_t t = (*crc ^ byte) & 0xff;
    for (int bit = 0; bit < 8; ++bit)
        t = t >> 1 ^ ((t & 1) != 0 ? 0xedb88320 : 0);
    *crc = *crc >> 8 ^ t;
}

void crc32Final (uint32_t* crc)
{
    *crc = ~*crc;
}

uint32_t crc32 (const uint8_t* bytes, uint32_t length)
{
    uint32_t crc;
    crc32Init (&crc);
    crc = overAll (crc, crc32Update, bytes, length);
    crc32Final (&crc);
    return crc;
}

bool crc32Check (const uint8_t* bytes, uint32_t length)
{
    if (length < 4)
        return false;
    const uint8_t* stored = bytes + length - 4;
    // The casts come before the shifts because a promoted byte of 0x80 or more, shifted by 24,
    // would reach the sign bit of an int.
    const uint32_t expected =
        uint32_t (stored[0]) | uint32_t (stored[1]) << 8 | uint32_t (stored[2]) << 16 | uint32_t (stored[3]) << 24;
    return crc32 (bytes, length - 4) == expected;
}
