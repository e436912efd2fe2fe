#pragma once

#include "devices/discovery/ControllerList.h"

struct libusb_device_handle;

// Asks an opened PoKeys device who it is. False: it doesn't answer as such, or it is no motion controller. It stays claimed until
// it is closed.
bool probePoKeys (libusb_device_handle* handle, ControllerInfo& record);
