/*
 * Opens one interface of a HID device and keeps the last report it sent. Open picks the interface
 * and stores its handle, path and number, which Read and a later opening of the same interface
 * rely on. Reading may wait, while GetLastReport can be called from other threads, so the lock
 * covers just the exchange of the report and its length.
 */
#include "devices/hid/HidDevice.h"

#include "devices/hid/HidLibrary.h"

namespace
{
constexpr int firstOwnUsagePage = 0xff00;

// Whose number is given, from 1 on.
const hid_device_info* chooseInterface (const hid_device_info* list, int wanted, int& number)
{
    // With the usage pages 0x01, 0xff00, 0x0c and 0xff01, number 2 gives the second interface; 0
    // and 3 both give the fourth.
    const auto* chosen = list;
    number = 1;
    int position = 0;
    for (const auto* each = list; each != nullptr; each = each->next)
    {
        ++position;
        if (each != list && each->usage_page < firstOwnUsagePage)
            continue;
        chosen = each;
        number = position;
        if (position == wanted)
            break;
    }
    return chosen;
}
}

HidDeviceCls::Handle HidDeviceCls::OpenPath (const char* path)
{
    return {openHidDevice (path), [] (hid_device* handle)
            {
                // A shared_ptr with its own deleter calls it for a null pointer, too.
                if (handle != nullptr)
                    hid_close (handle);
            }};
}

bool HidDeviceCls::Open (int vendorId, int productId, int interfaceNumber)
{
    const auto list = listHidDevices (vendorId, productId);
    int found = 0;
    const auto* chosen = chooseInterface (list.get(), interfaceNumber, found);
    if (chosen == nullptr || (device != nullptr && found != number)) // opened again, and not all of its interfaces are there yet
        return false;
    const auto opened = OpenPath (chosen->path);
    if (opened == nullptr)
        return false;
    // Changed only after success, so a failed attempt keeps the old handle and identity.
    vendor = vendorId;
    product = productId;
    number = found;
    path = chosen->path;
    device = opened;
    return true;
}

bool HidDeviceCls::Is (int vendorId, int productId, int interfaceNumber) const
{
    return vendor == vendorId && product == productId && (interfaceNumber == 0 || interfaceNumber == number);
}

std::string HidDeviceCls::GetIdentity() const
{
    return std::to_string (vendor) + ":" + std::to_string (product) + ":" + std::to_string (number);
}

int HidDeviceCls::Read (int size, int timeoutMs)
{
    auto next = report;
    // Done outside the lock, as it may wait for timeoutMs.
    const int length = hid_read_timeout (device.get(), next.data(), size_t (size), timeoutMs);
    if (length > 0)
    {
        const std::lock_guard<std::mutex> guard (reportLock);
        report = next;
        reportLength = length;
    }
    return length;
}

std::vector<uint8_t> HidDeviceCls::GetLastReport() const
{
    const std::lock_guard<std::mutex> guard (reportLock);
    return {report.begin(), report.begin() + reportLength};
}
