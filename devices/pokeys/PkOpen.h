#pragma once

#include "devices/pokeys/PkDevice.h"

/** Bits 1 to 7: the digit, 2 to 4, with which the serial text of a device on USB must begin; any other value allows all. */
enum PkOpenFlags : uint32_t
{
    PkOpenUdp = 1, // else TCP
    PkOpenNetFirst = 0x100
};

// All of them return null when the device isn't there, or isn't the one that was asked for.

/** On USB, then on the network; timeoutMs 0: on USB only. */
std::unique_ptr<PkDevice> pkOpenBySerial (uint32_t serial, int timeoutMs, uint32_t flags = 0);

// ---- USB ----

int pkCountUsbDevices();
std::unique_ptr<PkDevice> pkOpenUsbByIndex (int index);
std::unique_ptr<PkDevice> pkOpenUsbBySerial (uint32_t serial, uint32_t flags = 0);

// ---- Network ----

/** What a device answers to a search. */
struct PkNetDevice
{
    uint32_t serialNumber = 0;
    uint32_t address = 0, address2 = 0; // first octet in the lowest byte
    uint8_t infoA = 0, infoB = 0, infoC = 0, infoD = 0;
    bool useUdp = false; // how to open it
};

/** Searches all networks of this computer, until the time is over or the device with the serial has answered. */
std::vector<PkNetDevice> pkDiscoverNet (int timeoutMs, uint32_t serial = 0);
std::unique_ptr<PkDevice> pkOpenNet (const PkNetDevice& found);
std::unique_ptr<PkDevice> pkOpenNetBySerial (uint32_t serial, int timeoutMs, uint32_t flags = 0);
