#include "devices/link/UsbDevices.h"

#include <algorithm>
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

bool usbReadIdentity (libusb_device* device, libusb_device_handle* handle, DeviceIdentity::Block& block)
{
    constexpr unsigned patienceMs = 1000;
    libusb_config_descriptor* config = nullptr;
    if (libusb_get_config_descriptor (device, 0, &config) != 0)
        return false;
    const auto index = config->iConfiguration;
    libusb_free_config_descriptor (config);
    unsigned char buffer[255] = {};
    if (libusb_control_transfer (handle, LIBUSB_ENDPOINT_IN, LIBUSB_REQUEST_GET_DESCRIPTOR,
                                 uint16_t (LIBUSB_DT_STRING << 8 | index), 0, buffer, sizeof (buffer), patienceMs) <= 0)
        return false;
    std::copy_n (buffer, block.size(), block.begin());
    return true;
}
