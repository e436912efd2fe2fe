#pragma once

#include "devices/link/DeviceIdentity.h"

#include <functional>
#include <string>

struct libusb_device;
struct libusb_device_handle;

/** Visits all that is plugged in, until `visit` returns true. To keep a device open, call libusb_init for it. */
void usbVisit (const std::function<bool (libusb_device*)>& visit);
/** Empty when it tells none. */
std::string usbSerialText (libusb_device* device, libusb_device_handle* handle);
/** The text of the configuration, in which one of the maker's own hides who it is. */
bool usbReadIdentity (libusb_device* device, libusb_device_handle* handle, DeviceIdentity::Block& block);
