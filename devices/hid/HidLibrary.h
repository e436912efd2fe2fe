#pragma once

#include <hidapi/hidapi.h>
#include <memory>

// The library keeps its last error for all threads alike, so only one at a time may look for devices or open one.
std::unique_ptr<hid_device_info, void (*) (hid_device_info*)> listHidDevices (int vendorId, int productId); // 0: any
hid_device* openHidDevice (const char* path);
