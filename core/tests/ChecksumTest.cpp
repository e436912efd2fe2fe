/*
 * Checks the checksums against fixed results for the digits 1 to 9, and AES by encrypting a known
 * block and decrypting it again. Empty, damaged and incomplete input is covered too.
 */
#include "core/Checksum.h"
#include "core/Aes.h"

#include <gtest/gtest.h>
#include <numeric>

TEST (Checksum, CatalogueValues)
{
    const auto* digits = reinterpret_cast<const uint8_t*> ("123456789");
    EXPECT_EQ (crc8 (digits, 9), 0xF4);
    EXPECT_EQ (crc8Bitwise (digits, 9), 0xF4);
    EXPECT_EQ (crc16Ccitt (digits, 9), 0xE5CC);
    EXPECT_EQ (crc16Modbus (digits, 9), 0x4B37);
    EXPECT_EQ (crc32 (digits, 9), 0xCBF43926u);
    EXPECT_EQ (crc16Modbus (digits, 0), 0xFFFF);
    EXPECT_EQ (crc32 (digits, 0), 0u);
}

TEST (Checksum, TrailingCrc)
{
    // The last four bytes are the CRC 0xCBF43926 of the nine digits, lowest byte first.
    uint8_t bytes[] = {'1', '2', '3', '4', '5', '6', '7', '8', '9', 0x26, 0x39, 0xF4, 0xCB};
    EXPECT_TRUE (crc32Check (bytes, sizeof (bytes)));
    bytes[3] ^= 1;
    EXPECT_FALSE (crc32Check (bytes, sizeof (bytes)));
    const uint8_t zeros[4] = {};
    // The CRC of no data is 0, so four zeros are an empty message with its CRC; three bytes cannot
    // hold one.
    EXPECT_TRUE (crc32Check (zeros, 4));
    EXPECT_FALSE (crc32Check (zeros, 3));
}

TEST (Aes, StandardExampleAndBack)
{
    uint8_t key[32];
    std::iota (std::begin (key), std::end (key), uint8_t (0));
    uint8_t plain[40];
    for (int i = 0; i < 40; ++i)
        plain[i] = uint8_t (i % 16 * 0x11);
    const uint8_t expected[] = {0x8e, 0xa2, 0xb7, 0xca, 0x51, 0x67, 0x45, 0xbf, 0xea, 0xfc, 0x49, 0x90, 0x4b, 0x49, 0x60, 0x89};

    uint8_t buffer[40];
    std::memset (buffer, 0x77, sizeof (buffer));
    EXPECT_EQ (aesEncryptBuffer (key, plain, sizeof (plain), buffer), 0);
    EXPECT_EQ (std::memcmp (buffer, expected, 16), 0);
    // Equal plain blocks give equal results, as no block depends on the one before.
    EXPECT_EQ (std::memcmp (buffer + 16, expected, 16), 0);
    EXPECT_EQ (buffer[32], 0x77); // no whole block

    aesDecryptBuffer (key, buffer, 32, buffer);
    EXPECT_EQ (std::memcmp (buffer, plain, 32), 0);
    // With less than one block nothing is written, so the decrypted text remains.
    aesEncryptBuffer (key, plain, 15, buffer);
    EXPECT_EQ (std::memcmp (buffer, plain, 32), 0);
}
