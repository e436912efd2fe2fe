/*
 * Converts between the UTF-8 bytes of one character and its code point, without state between
 * calls. The decoder takes the length from the lead byte, gathers six bits from each further byte
 * and refuses forms longer than needed. The encoder chooses the shortest form, so the decoder
 * accepts what it writes.
 */
#include "core/Utf8.h"

int decodeUtf8Char (void*, int32_t* codePoint, const unsigned char* bytes, int available)
{
    // Read before available is looked at, so the caller must provide at least one byte.
    const int lead = bytes[0];
    if (lead < 0x80)
    {
        *codePoint = lead;
        return 1;
    }
    if (lead < 0xc2 || lead > 0xfd)
        return -1;

    const int length = lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : lead < 0xf8 ? 4 : lead < 0xfc ? 5 : 6;
    if (available < length)
        return -2;

    // A zero inside the sequence ends the loop, so nothing after a text's end is read.
    uint32_t value = uint32_t (lead) & (0x7fu >> length);
    for (int i = 1; i < length; ++i)
    {
        if ((bytes[i] & 0xc0) != 0x80)
            return -1;
        value = value << 6 | (bytes[i] & 0x3fu);
    }

    constexpr uint32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000, 0x200000, 0x4000000};
    if (value < smallest[length])
        return -1;
    *codePoint = int32_t (value);
    return length;
}

int encodeUtf8Char (void*, unsigned char* out, uint32_t codePoint, int room)
{
    if (codePoint >= 0x80000000u)
        return -1;
    const int length = codePoint < 0x80        ? 1
                       : codePoint < 0x800     ? 2
                       : codePoint < 0x10000   ? 3
                       : codePoint < 0x200000  ? 4
                       : codePoint < 0x4000000 ? 5
                                               : 6;
    if (room < length)
        return -2;
    if (length == 1)
    {
        out[0] = (unsigned char) codePoint;
        return 1;
    }
    for (int i = length - 1; i > 0; --i)
    {
        out[i] = (unsigned char) (0x80 | (codePoint & 0x3f));
        codePoint >>= 6;
    }
    // The cast drops the bits above the byte: for length 3, 0xff00 >> 3 is 0x1fe0, which leaves
    // the mark 0xe0.
    out[0] = (unsigned char) (0xff00 >> length | codePoint);
    return length;
}
