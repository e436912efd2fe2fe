#pragma once

#include <cstdint>

// UTF-8 in its 31-bit form: one to six bytes a character, surrogates and values above U+10FFFF included.
// Both results are the byte count, -1 for an invalid sequence or value, or -2 for too little input or room.
using Utf8DecodeFn = int (*) (void* context, int32_t* codePoint, const unsigned char* bytes, int available);
using Utf8EncodeFn = int (*) (void* context, unsigned char* out, uint32_t codePoint, int room);

int decodeUtf8Char (void* context, int32_t* codePoint, const unsigned char* bytes, int available);
int encodeUtf8Char (void* context, unsigned char* out, uint32_t codePoint, int room);
