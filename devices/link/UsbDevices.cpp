#include "devices/link/UsbDevices.h"

#include <libusb-1.0/libusb.h>

void usbVisit (const std::function<bool (libusb_device*)>& visit)
{
    if (libusb_init (nullptr) != 0)
        return;
    libusb_device** devices = nullptr;
    const auto count = libusb_get_device_list (nullptr, &devices);
    for (ssize_t i = 0; i < count && ! visit (devices[i]); ++i)
    {
    }
    if (count >= 0)
        libusb_free_device_list (devices, 1);
    libusb_exit (nullptr);
}

std::string usbSerialText (libusb_device* device, libusb_device_handle* handle)
{
    libusb_device_descriptor descriptor;
    unsigned char text[255];
    const int length = libusb_get_device_descriptor (device, &descriptor) != 0
                           ? -1
                           : libusb_get_string_descriptor_ascii (handle, descriptor.iSerialNumber, text, sizeof (text));
    return length > 0 ? std::string (text, text + length) : std::string();
}
