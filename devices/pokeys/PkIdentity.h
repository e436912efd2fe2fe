#pragma once

#include "devices/pokeys/PkDevice.h"

/** For every device that was just opened: asks who it is. One that doesn't answer has no pins. */
void pkDeviceInit (PkDevice& device);
/** All but the pulse engine. */
void pkDeviceCopy (const PkDevice& source, PkDevice& target);

// What a device keeps of its own.
int pkWriteDeviceName (PkDevice& device);
int pkWriteNetSettings (PkDevice& device);
int pkReadOption8F (PkDevice& device);
int pkWriteOption8F (PkDevice& device);
