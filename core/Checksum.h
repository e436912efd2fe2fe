#pragma once

#include <cstdint>

// Cyclic redundancy checks against accidents, not against people.

uint8_t crc8 (const uint8_t* bytes, uint32_t length); // CRC-8/SMBUS
void crc8Update (uint8_t* crc, uint8_t byte);
uint8_t crc8Bitwise (const uint8_t* bytes, uint32_t length);

uint16_t crc16CcittInit (uint16_t* crc); // CRC-16/SPI-FUJITSU
uint16_t crc16CcittUpdate (uint16_t* crc, uint8_t byte);
uint16_t crc16Ccitt (const uint8_t* bytes, uint32_t length);

void crc16ModbusInit (uint16_t* crc); // CRC-16/MODBUS
void crc16ModbusUpdate (uint16_t* crc, uint8_t byte);
uint16_t crc16Modbus (const uint8_t* bytes, uint32_t length);

void crc32Init (uint32_t* crc); // CRC-32/ISO-HDLC
void crc32Update (uint32_t* crc, uint8_t byte);
void crc32Final (uint32_t* crc);
uint32_t crc32 (const uint8_t* bytes, uint32_t length);
// True when the last four bytes are the CRC-32 of those before them, lowest byte first.
bool crc32Check (const uint8_t* bytes, uint32_t length);
