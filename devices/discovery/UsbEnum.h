#pragma once

#include "devices/discovery/ControllerList.h"

#include <vector>

struct libusb_device_handle;

// What is plugged into the computer's USB ports.
class UsbEnumCls
{
public:
    // Sorted by the ports. Texts are only read from known devices unless `readTexts` is set. Each device is opened for a moment.
    static std::vector<ControllerInfo> ListDevices (bool readTexts);

    // The maker's own, whatever they run, and motion controllers of PoKeys. Each is asked who it is, but those that are known
    // already.
    static std::vector<ControllerInfo> FindControllers (const std::vector<ControllerInfo>& known);

    // What can be learned without opening the device.
    static ControllerInfo DescribeDevice (libusb_device* device);
    static void ReadStrings (libusb_device* device, libusb_device_handle* handle, ControllerInfo& record);
    static void ReadConfigInfo (libusb_device* device, ControllerInfo& record);

    // Bus first, then port by port from the root hub down.
    static bool IsBefore (const UsbDeviceDesc& a, const UsbDeviceDesc& b);
};
