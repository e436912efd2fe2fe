#pragma once

#include <array>
#include <cstdint>

// How the maker's controllers show themselves on USB.
namespace DeviceIdentity
{
// One pair for every model and its boot loader.
constexpr uint16_t vendorId = 0x1209;
constexpr uint16_t productId = 0x000C;

/*
    Besides its serial text, a device hides who it is in the text of its configuration:

        0       1     2     3      4..5            6     7      8    9  10..25
        length  type  salt  ~salt  serial number   year  month  day  0  identity of the chip

    Bytes 4 to 8 are XORed with the salt. Where bytes 2 and 3 don't match, it is an ordinary text.
*/
struct Hidden
{
    uint16_t serial = 0;
    uint8_t year = 0; // since 2000
    uint8_t month = 0;
    uint8_t day = 0;

    uint32_t Date() const { return year == 0 ? 0 : 20000000u + year * 10000u + month * 100u + day; }
};

using Block = std::array<uint8_t, 26>;

constexpr bool IsMarked (const Block& block)
{
    return block[0] >= 10 && block[3] == uint8_t (~block[2]);
}

constexpr Hidden Unmask (const Block& block)
{
    if (! IsMarked (block))
        return {};
    const uint8_t salt = block[2];
    return {uint16_t ((block[4] ^ salt) | (block[5] ^ salt) << 8), uint8_t (block[6] ^ salt), uint8_t (block[7] ^ salt),
            uint8_t (block[8] ^ salt)};
}

constexpr void Mask (const Hidden& hidden, uint8_t salt, Block& block)
{
    block[2] = salt;
    block[3] = uint8_t (~salt);
    block[4] = uint8_t (hidden.serial ^ salt);
    block[5] = uint8_t ((hidden.serial >> 8) ^ salt);
    block[6] = hidden.year ^ salt;
    block[7] = hidden.month ^ salt;
    block[8] = hidden.day ^ salt;
}
}
