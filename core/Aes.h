#pragma once

#include <cstdint>

// AES-256, each block of 16 bytes on its own, as boot loaders expect it. Bytes after the last whole block stay untouched;
// input and output may be the same. Always 0.
int aesEncryptBuffer (const uint8_t* key, const uint8_t* input, uint32_t length, uint8_t* output);
int aesDecryptBuffer (const uint8_t* key, const uint8_t* input, uint32_t length, uint8_t* output);
