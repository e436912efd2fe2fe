/*
 * Finds devices on USB, opens them and talks to them over one of two links: HID reports or bulk
 * transfers. The search functions pick an interface and open it, and makeDevice then joins the new
 * link to a PkDevice and initialises it. From there on the link owns the handle and closes it at
 * its end. Counting and opening by index go through the same places in the same order, so an index
 * below the count belongs to one device. Opening by serial number tries bulk transfers first,
 * filters by the USB serial text and lets the number that the opened device tells decide.
 */
#include "devices/hid/HidLibrary.h"
#include "devices/link/UsbDevices.h"
#include "devices/pokeys/PkIdentity.h"
#include "devices/pokeys/PkOpen.h"

#include <cmath>
#include <libusb-1.0/libusb.h>

namespace
{
using HidHandle = std::unique_ptr<hid_device, void (*) (hid_device*)>;

class HidLink : public PkLink
{
public:
    explicit HidLink (HidHandle openHandle) : handle (std::move (openHandle)) {}

    double GetPatience (const PkDevice&, int) const override { return 500.0; }
    bool Send (const void* bytes, size_t size) override
    {
        // hidapi expects the report number in front of the data, so the buffer is one byte longer
        // than what is sent. The vector starts zeroed, which sets that number.
        std::vector<uint8_t> report (1 + size); // in front stands the number of the report, 0
        std::memcpy (report.data() + 1, bytes, size);
        return hid_write (handle.get(), report.data(), report.size()) >= 0;
    }
    Reception Receive (PkFrame& answer, double waitMs) override
    {
        // Rounding up keeps a wait of 0.3 ms from becoming 0, which would only look without
        // waiting. hidapi returns a negative size on failure and 0 when time runs out; that and a
        // report shorter than a frame count as Nothing, so only real failures break the link.
        const int size = hid_read_timeout (handle.get(), answer.bytes.data(), answer.bytes.size(), (int) std::ceil (waitMs));
        return size < 0 ? Reception::Broken : size == (int) answer.bytes.size() ? Reception::Frame : Reception::Nothing;
    }

private:
    const HidHandle handle;
};

// Takes over an open handle whose interface is already claimed.
class BulkLink : public PkLink
{
public:
    explicit BulkLink (libusb_device_handle* openHandle) : handle (openHandle)
    {
        libusb_init (nullptr); // it must outlive the handle
    }
    ~BulkLink() override
    {
        // libusb wants handles closed before its context ends, so this order must stay. The exit
        // pairs with the init in the constructor.
        libusb_close (handle);
        libusb_exit (nullptr);
    }

    double GetPatience (const PkDevice& device, int) const override
    {
        // The command is read from the request held in the device, so that must be filled in
        // before the patience is asked for. Commands 0x50 to 0x52 get 5 s, others 100 ms.
        const uint8_t command = device.request[PkFrame::Command];
        const bool slow = command >= 0x50 && command <= 0x52;
        return slow ? 5000.0 : 100.0;
    }
    bool Send (const void* bytes, size_t size) override
    {
        constexpr unsigned patience = 10; // ms
        int sent = 0;
        // libusb takes one pointer type for both directions; on an out endpoint it only reads, so
        // the cast changes nothing.
        auto* data = static_cast<unsigned char*> (const_cast<void*> (bytes));
        return libusb_bulk_transfer (handle, PkUsb::outEndpoint, data, (int) size, &sent, patience) == 0;
    }
    Reception Receive (PkFrame& answer, double waitMs) override
    {
        int received = 0;
        // Rounded up because libusb takes 0 as no limit: 0.3 ms becomes 1.
        const int result = libusb_bulk_transfer (handle, PkUsb::inEndpoint, answer.bytes.data(), (int) answer.bytes.size(),
                                                 &received, (unsigned) std::ceil (waitMs));
        // Running out of time is normal while waiting for an answer, so it must not count as a
        // broken link.
        if (result != 0 && result != LIBUSB_ERROR_TIMEOUT)
            return Reception::Broken;
        return result == 0 && received == (int) answer.bytes.size() ? Reception::Frame : Reception::Nothing;
    }
    void Recover() override
    {
        // A halted endpoint refuses transfers until the halt is cleared, so both directions are
        // cleared.
        libusb_clear_halt (handle, PkUsb::inEndpoint);
        libusb_clear_halt (handle, PkUsb::outEndpoint);
    }

private:
    libusb_device_handle* const handle;
};

std::unique_ptr<PkDevice> makeDevice (std::unique_ptr<PkLink> link, PkLinkType type)
{
    // The link has to be in place before pkDeviceInit, which gets nothing but the device. The
    // device is returned however that went; callers who want a certain one check its serialNumber,
    // as isIt does.
    auto device = std::make_unique<PkDevice>();
    device->link = std::move (link);
    device->connectionType = type;
    pkDeviceInit (*device);
    return device;
}

// ---- HID ----

struct HidPlace
{
    std::string path;
    std::string serialText;
};

std::vector<HidPlace> findHid (uint16_t productId, int interfaceNumber)
{
    std::vector<HidPlace> places;
    // The list owns its strings and goes at the end of this function, hence the copies in
    // HidPlace.
    const auto list = listHidDevices (PkUsb::vendorId, productId);
    // The interface number must match exactly: -1 is no wildcard but finds the entries that hidapi
    // lists with -1.
    for (const auto* i = list.get(); i != nullptr; i = i->next)
        if (i->interface_number == interfaceNumber)
            places.push_back ({i->path, juce::String (i->serial_number).toStdString()});
    return places;
}

std::unique_ptr<PkDevice> openHid (const HidPlace& place)
{
    HidHandle handle (openHidDevice (place.path.c_str()), hid_close);
    return handle == nullptr ? nullptr : makeDevice (std::make_unique<HidLink> (std::move (handle)), PkLinkHid);
}

// ---- Bulk transfers ----

bool isForFrames (const libusb_interface_descriptor& setting)
{
    // The endpoint count is checked before the endpoints are read, so ends[1] exists when it is
    // looked at.
    const auto* ends = setting.endpoint;
    return setting.bInterfaceClass == LIBUSB_CLASS_VENDOR_SPEC && setting.bInterfaceSubClass == 0xFF &&
           setting.bNumEndpoints == 2 && ends[0].wMaxPacketSize == sizeof (PkFrame) && ends[1].wMaxPacketSize == sizeof (PkFrame);
}

/** The number of the interface, none when it has no such thing. */
std::optional<int> findBulkInterface (libusb_device* device)
{
    constexpr int severalFunctions = 5; // so many interfaces begin with this one
    libusb_device_descriptor descriptor;
    libusb_config_descriptor* config = nullptr;
    // The configuration is fetched last, so the early return has nothing to free.
    if (libusb_get_device_descriptor (device, &descriptor) != 0 || descriptor.idVendor != PkUsb::vendorId ||
        (descriptor.idProduct != PkUsb::productId && descriptor.idProduct != PkUsb::bulkProductId) ||
        libusb_get_config_descriptor (device, 0, &config) != 0)
        return std::nullopt;
    std::optional<int> found;
    // With five interfaces or more, 0 is taken without a look at its endpoints. Otherwise the
    // first interface that fits isForFrames wins.
    if (config->bNumInterfaces >= severalFunctions)
        found = 0;
    for (int i = 0; i < config->bNumInterfaces && ! found; ++i)
        if (const auto& interface = config->interface[i]; interface.num_altsetting > 0 && isForFrames (interface.altsetting[0]))
            found = interface.altsetting[0].bInterfaceNumber;
    libusb_free_config_descriptor (config);
    return found;
}

/** Null when it is in use, or `isMeant` doesn't want it. */
template <typename IsMeant>
std::unique_ptr<PkDevice> openBulk (libusb_device* device, int interface, IsMeant isMeant)
{
    libusb_device_handle* handle = nullptr;
    if (libusb_open (device, &handle) != 0)
        return nullptr;
    // isMeant comes first, so the interface of an unwanted device is never claimed. On success the
    // BulkLink owns the handle; otherwise it is closed below.
    if (isMeant (handle) && libusb_claim_interface (handle, interface) == 0)
        return makeDevice (std::make_unique<BulkLink> (handle), PkLinkBulk);
    libusb_close (handle);
    return nullptr;
}

// ---- Serial numbers ----

/** The text has a character for the family, a dot and the last five digits. */
bool endsOfSerialFit (const std::string& text, uint32_t serial)
{
    // Serial 112345 gives ".12345" and 7 gives ".00007". The text "2.12345" fits the first, as its
    // leading character is left out. The length check also keeps compare from starting behind the
    // end of the text.
    char digits[8];
    std::snprintf (digits, sizeof (digits), ".%05u", unsigned (serial % 100000));
    return text.size() > 6 && text.compare (1, 6, digits) == 0;
}

/** Only the device knows its whole number. One that doesn't tell it is known by its text. */
bool isIt (const PkDevice& device, uint32_t serial, bool textFits)
{
    return device.serialNumber == serial || (textFits && device.serialNumber == 0);
}

std::unique_ptr<PkDevice> openBulkBySerial (uint32_t serial)
{
    std::unique_ptr<PkDevice> found;
    // The visitor returns false to go on to the next device and true to stop.
    usbVisit (
        [&] (libusb_device* device)
        {
            const auto interface = findBulkInterface (device);
            if (! interface)
                return false;
            found = openBulk (device, *interface,
                              [&] (libusb_device_handle* handle)
                              {
                                  const auto text = usbSerialText (device, handle);
                                  // text[0] may be read because a text that fits has at least
                                  // seven characters.
                                  return endsOfSerialFit (text, serial) && (text[0] == '1' || text[0] == '2');
                              });
            // The text holds only five digits, so 12345 and 112345 look alike until the opened
            // device tells its number. Dropping the wrong one closes its handle before the search
            // goes on.
            if (found != nullptr && ! isIt (*found, serial, true))
                found = nullptr;
            return found != nullptr;
        });
    return found;
}

std::unique_ptr<PkDevice> openHidBySerial (const HidPlace& place, uint32_t serial, uint32_t flags)
{
    const auto& text = place.serialText;
    // Bits 1 to 7 of the flags: flags 4 or 5 give family 2, which asks for a text that begins with
    // '2'. Families outside 2 to 4 don't restrict the first character.
    const uint32_t family = flags >> 1 & 0x7F;
    // A text that is empty or begins with 'P' says nothing about the number. Such a device is
    // opened anyway, but then must tell exactly this serial; 0 isn't enough.
    const bool tells = ! text.empty() && text[0] != 'P';
    if (tells && (! endsOfSerialFit (text, serial) || (family >= 2 && family <= 4 && text[0] != char ('0' + family))))
        return nullptr;
    auto device = openHid (place);
    return device != nullptr && isIt (*device, serial, tells) ? std::move (device) : nullptr;
}
} // namespace

int pkCountUsbDevices()
{
    size_t count = findHid (PkUsb::productId, 1).size() + findHid (PkUsb::hidProductId, -1).size();
    usbVisit (
        [&] (libusb_device* device)
        {
            // Adds 1 for a device with a usable interface, else 0. Nothing is opened, so devices
            // in use are counted too.
            count += findBulkInterface (device).has_value();
            return false;
        });
    return int (count);
}

std::unique_ptr<PkDevice> pkOpenUsbByIndex (int index)
{
    // The index is reduced by the size of each list passed. With 2 and 1 HID places, index 3
    // becomes 1, then 0, and means the first bulk device.
    for (const auto& places : {findHid (PkUsb::productId, 1), findHid (PkUsb::hidProductId, -1)})
    {
        // A negative index is below any size, so it ends here with null.
        if (index < int (places.size()))
            return index < 0 ? nullptr : openHid (places[size_t (index)]);
        index -= int (places.size());
    }
    std::unique_ptr<PkDevice> found;
    usbVisit (
        [&] (libusb_device* device)
        {
            const auto interface = findBulkInterface (device);
            // The index is lowered only for devices with a usable interface, so the others don't
            // shift the count.
            if (! interface || --index >= 0)
                return false;
            found = openBulk (device, *interface, [] (libusb_device_handle*) { return true; });
            // Stops even when opening failed: the caller gets null and not the device of the next
            // index.
            return true;
        });
    return found;
}

std::unique_ptr<PkDevice> pkOpenUsbBySerial (uint32_t serial, uint32_t flags)
{
    if (auto device = openBulkBySerial (serial))
        return device;
    // Places on interface 1 are tried before those on interface 0. The flags matter only here, not
    // for bulk transfers.
    for (const int interfaceNumber : {1, 0})
        for (const auto& place : findHid (PkUsb::productId, interfaceNumber))
            if (auto device = openHidBySerial (place, serial, flags))
                return device;
    return nullptr;
}
