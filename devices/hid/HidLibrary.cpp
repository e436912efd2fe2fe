#include "devices/hid/HidLibrary.h"

#include <mutex>

static std::mutex lock;

std::unique_ptr<hid_device_info, void (*) (hid_device_info*)> listHidDevices (int vendorId, int productId)
{
    const std::lock_guard<std::mutex> guard (lock);
    return {hid_enumerate ((unsigned short) vendorId, (unsigned short) productId), hid_free_enumeration};
}

hid_device* openHidDevice (const char* path)
{
    const std::lock_guard<std::mutex> guard (lock);
    return hid_open_path (path);
}
