#include "core/Aes.h"

#include <algorithm>
#include <array>
#include <cstring>

// FIPS-197 with a key of 8 words and 14 rounds. A state and a round key are 16 bytes, column after column.
namespace
{
constexpr int blockSize = 16;
constexpr int keySize = 32;
constexpr int rounds = 14;
using Table = std::array<uint8_t, 256>;

constexpr uint8_t doubled (uint8_t x)
{
    return uint8_t (x << 1 ^ ((x & 0x80) != 0 ? 0x1b : 0));
}

constexpr uint8_t multiply (uint8_t x, int factor)
{
    uint8_t product = 0;
    for (; factor != 0; factor >>= 1, x = doubled (x))
        if ((factor & 1) != 0)
            product ^= x;
    return product;
}

// Walks all field elements x by powers of the generator 3 together with their inverses y.
constexpr Table makeSBox()
{
    Table box{};
    uint8_t x = 1, y = 1;
    do
    {
        x = multiply (x, 3);
        y = multiply (y, 0xf6); // 1 / 3
        const int twice = y << 8 | y;
        box[x] = uint8_t (y ^ twice >> 7 ^ twice >> 6 ^ twice >> 5 ^ twice >> 4 ^ 0x63);
    } while (x != 1);
    box[0] = 0x63;
    return box;
}

constexpr Table inverse (const Table& box)
{
    Table result{};
    for (int i = 0; i < 256; ++i)
        result[box[size_t (i)]] = uint8_t (i);
    return result;
}

constexpr Table sBox = makeSBox();
constexpr Table inverseSBox = inverse (sBox);

void aesSubBytes (uint8_t* bytes, int count, const Table& box)
{
    for (int i = 0; i < count; ++i)
        bytes[i] = box[bytes[i]];
}

// Row r moves left by r times the columns.
void moveRows (uint8_t* state, int columns)
{
    uint8_t before[blockSize];
    std::memcpy (before, state, blockSize);
    for (int i = 0; i < blockSize; ++i)
        state[i] = before[(i + 4 * (i % 4) * columns) % blockSize];
}
void aesShiftRows (uint8_t* state)
{
    moveRows (state, 1);
}
void aesInvShiftRows (uint8_t* state)
{
    moveRows (state, 3);
}

void multiplyColumns (uint8_t* state, const std::array<int, 4>& factors)
{
    for (uint8_t* column = state; column < state + blockSize; column += 4)
    {
        const uint8_t before[] = {column[0], column[1], column[2], column[3]};
        for (size_t row = 0; row < 4; ++row)
        {
            column[row] = 0;
            for (size_t i = 0; i < 4; ++i)
                column[row] ^= multiply (before[(row + i) % 4], factors[i]);
        }
    }
}
void aesMixColumns (uint8_t* state)
{
    multiplyColumns (state, {2, 3, 1, 1});
}
void aesInvMixColumns (uint8_t* state)
{
    multiplyColumns (state, {14, 11, 13, 9});
}

void aesKeyExpansion (const uint8_t* key, uint8_t* schedule, int size)
{
    std::memcpy (schedule, key, keySize);
    uint8_t roundConstant = 1;
    for (int i = keySize; i < size; i += 4)
    {
        uint8_t* const word = schedule + i;
        std::memcpy (word, word - 4, 4);
        if (i % keySize == 0)
        {
            std::rotate (word, word + 1, word + 4);
            aesSubBytes (word, 4, sBox);
            word[0] ^= roundConstant;
            roundConstant = doubled (roundConstant);
        }
        else if (i % keySize == keySize / 2)
        {
            aesSubBytes (word, 4, sBox);
        }
        for (int b = 0; b < 4; ++b)
            word[b] ^= word[b - keySize];
    }
}

// The round keys: on the caller's stack, wiped when the buffer is done.
class AesContext
{
public:
    explicit AesContext (const uint8_t* key) { aesKeyExpansion (key, schedule, sizeof (schedule)); }
    ~AesContext() { explicit_bzero (schedule, sizeof (schedule)); }
    AesContext (const AesContext&) = delete;
    AesContext& operator= (const AesContext&) = delete;

    void AddRoundKey (uint8_t* state, int round) const
    {
        for (int i = 0; i < blockSize; ++i)
            state[i] ^= schedule[round * blockSize + i];
    }

private:
    uint8_t schedule[(rounds + 1) * blockSize];
};

void aesEncryptBlock (uint8_t* state, const AesContext& context)
{
    context.AddRoundKey (state, 0);
    for (int round = 1; round <= rounds; ++round)
    {
        aesSubBytes (state, blockSize, sBox);
        aesShiftRows (state);
        if (round < rounds)
            aesMixColumns (state);
        context.AddRoundKey (state, round);
    }
}

void aesDecryptBlock (uint8_t* state, const AesContext& context)
{
    for (int round = rounds; round > 0; --round)
    {
        context.AddRoundKey (state, round);
        if (round < rounds)
            aesInvMixColumns (state);
        aesInvShiftRows (state);
        aesSubBytes (state, blockSize, inverseSBox);
    }
    context.AddRoundKey (state, 0);
}

template <typename Cipher>
int eachBlock (Cipher cipher, const uint8_t* key, const uint8_t* input, uint32_t length, uint8_t* output)
{
    const AesContext context (key);
    uint8_t state[blockSize];
    for (uint32_t at = 0; length - at >= blockSize; at += blockSize)
    {
        std::memcpy (state, input + at, blockSize);
        cipher (state, context);
        std::memcpy (output + at, state, blockSize);
    }
    explicit_bzero (state, sizeof (state));
    return 0;
}
}

int aesEncryptBuffer (const uint8_t* key, const uint8_t* input, uint32_t length, uint8_t* output)
{
    return eachBlock (aesEncryptBlock, key, input, length, output);
}

int aesDecryptBuffer (const uint8_t* key, const uint8_t* input, uint32_t length, uint8_t* output)
{
    return eachBlock (aesDecryptBlock, key, input, length, output);
}
