/*
 * Puts a HID device into an emulated system, so that the real HID library finds and opens it. The
 * constructor describes the device to the testbed, attaches Handle for its ioctl requests and
 * keeps the other end of the node in wire. Reports then travel through wire in both directions,
 * while feature reports arrive in Handle on the emulation's thread and wait under the lock for
 * GetFeatures. All devices share one testbed, and Unplug takes a single one out of it.
 */
#include "testsupport/emulation/FakeHid.h"

#include <linux/hidraw.h>
#include <poll.h>
#include <sys/ioctl.h>

namespace
{
// A program that is started below it looks for sound cards. The emulation keeps a place for each missing file, and has only 50.
UMockdevTestbed* makeTestbed()
{
    // 32 cards with two names each make 64 paths, more than the 50 places. As empty files they are
    // no longer missing and take up none.
    constexpr int mostCards = 32;
    auto* bed = umockdev_testbed_new();
    g_autofree char* root = umockdev_testbed_get_root_dir (bed);
    juce::File (root).getChildFile ("dev/snd/seq").create();
    for (int i = 0; i < mostCards; ++i)
        for (const auto* name : {"dev/snd/controlC", "dev/aloadC"})
            juce::File (root).getChildFile (name + juce::String (i)).create();
    return bed;
}

// One for the process: the library finds it by the environment.
UMockdevTestbed* testbed()
{
    // Created at the first use and kept until the process ends, since devices may come and go in
    // between.
    static auto* const bed = makeTestbed();
    return bed;
}

// Only counts up, so a later device never gets the node of one that was unplugged. The first is
// /dev/hidraw0 on port 1-1.
int plugged = 0;

// Reports of 64 bytes both ways, on a usage page of the maker's own.
const uint8_t descriptor[] = {0x06, 0x00, 0xff, 0x09, 0x01, 0xa1, 0x01, 0x09, 0x01, 0x15, 0x00, 0x26, 0xff,
                              0x00, 0x75, 0x08, 0x95, 0x40, 0x81, 0x02, 0x09, 0x01, 0x91, 0x02, 0xc0};
}

FakeHid::FakeHid (int vendorId, int productId, Kind k)
    : node ("/dev/hidraw" + std::to_string (plugged)), port ("/devices/pci0/usb1/1-" + std::to_string (plugged + 1)), kind (k)
{
    // Four digits with leading zeros: 0x4d8 becomes 04d8. The placeholders below are matched by
    // case, which leaves names such as idVendor untouched.
    const auto hex = [] (int value) { return juce::String::toHexString (value).paddedLeft ('0', 4); };
    // The port, its interface, the HID device and the node.
    const auto description =
        juce::String ("P: PORT\nE: SUBSYSTEM=usb\nE: DEVTYPE=usb_device\nA: idVendor=VENDOR\nA: idProduct=PRODUCT\n"
                      "A: manufacturer=Test\nA: product=Device\nA: bcdDevice=0100\n\n"
                      "P: PORT/INTERFACE\nE: SUBSYSTEM=usb\nE: DEVTYPE=usb_interface\nA: bInterfaceNumber=00\n\n"
                      "P: PORT/INTERFACE/0003:VENDOR:PRODUCT.NUMBER\nE: SUBSYSTEM=hid\nE: HID_ID=0003:0000VENDOR:0000PRODUCT\n"
                      "E: HID_NAME=Device\nE: HID_UNIQ=\nH: report_descriptor=DESCRIPTOR\n\n"
                      "P: PORT/INTERFACE/0003:VENDOR:PRODUCT.NUMBER/hidraw/hidrawNUMBER\nN: hidrawNUMBER\n"
                      "E: DEVNAME=/dev/hidrawNUMBER\nE: SUBSYSTEM=hidraw\nE: MAJOR=240\nE: MINOR=NUMBER\n"
                      "L: device=../../../0003:VENDOR:PRODUCT.NUMBER\n")
            .replace ("PORT", port)
            .replace ("INTERFACE", "1-" + juce::String (plugged + 1) + ":1.0")
            .replace ("VENDOR", hex (vendorId))
            .replace ("PRODUCT", hex (productId))
            .replace ("NUMBER", juce::String (plugged))
            .replace ("DESCRIPTOR", juce::String::toHexString (descriptor, sizeof (descriptor), 0).toUpperCase());
    // Counted only after node, port and description have used the number, as they all have to
    // agree.
    ++plugged;
    GError* error = nullptr;
    if (! umockdev_testbed_add_from_string (testbed(), description.toRawUTF8(), &error))
        std::fprintf (stderr, "%s\n", error->message);
    // The handler keeps a pointer to this object, which therefore must not move or be copied.
    attachIoctl (testbed(), node, [this] (UMockdevIoctlClient* client) { return Handle (client); });
    // Works only once the device is in the testbed.
    wire = umockdev_testbed_get_dev_fd (testbed(), node.c_str());
}

FakeHid::~FakeHid()
{
    Unplug();
}

void FakeHid::Unplug()
{
    // Makes a second call harmless, such as the destructor's after a test has unplugged the device
    // itself.
    if (wire < 0)
        return;
    close (wire);
    wire = -1;
    umockdev_testbed_remove_device (testbed(), ("/sys" + port).c_str());
}

bool FakeHid::Handle (UMockdevIoctlClient* client)
{
    constexpr int setFeature = 6, getFeature = 7;
    constexpr int featureLength = 8; // its number and seven bytes
    const auto request = umockdev_ioctl_client_get_request (client);
    // Requests of other kinds are declined here without being completed.
    if (_IOC_TYPE (request) != 'H')
        return false;
    // The caller's buffer size is encoded in the request number itself, and feature requests come
    // with varying sizes. That is why they are recognised below by their number alone.
    const auto length = int (_IOC_SIZE (request));
    auto* data = umockdev_ioctl_data_resolve (umockdev_ioctl_client_get_arg (client), 0, gsize (length), nullptr);
    if (request == HIDIOCGRDESCSIZE)
    {
        int size = sizeof (descriptor);
        umockdev_ioctl_data_update (data, 0, reinterpret_cast<guint8*> (&size), sizeof (size));
        return completeIoctl (client);
    }
    if (kind != WithDisplay || (_IOC_NR (request) != setFeature && _IOC_NR (request) != getFeature))
        return completeIoctl (client, ENOTTY);
    if (_IOC_NR (request) == setFeature)
    {
        // With RefuseFeaturesAfter (2) two feature reports succeed and the third fails with EIO. A
        // refused report is not recorded.
        if (--featuresLeft < 0)
            return completeIoctl (client, EIO);
        const std::lock_guard<std::mutex> guard (lock);
        // Reports are strung together without a separator, so a test has to know their lengths to
        // tell them apart.
        features.insert (features.end(), data->data, data->data + length);
    }
    // Reports at most 8 bytes as transferred, even for a larger buffer. A get request also ends
    // here and leaves the caller's buffer as it was.
    return completeIoctl (client, 0, std::min (length, featureLength));
}

void FakeHid::Report (std::vector<uint8_t> bytes)
{
    // Shorter reports are filled with zeros and longer ones are cut, as the descriptor promises 64
    // bytes.
    bytes.resize (64);
    if (write (wire, bytes.data(), bytes.size()) != ssize_t (bytes.size()))
        std::perror ("report");
}

std::vector<uint8_t> FakeHid::Receive (size_t size) const
{
    std::vector<uint8_t> bytes (size);
    size_t got = 0;
    pollfd waiting{wire, POLLIN, 0};
    // The five seconds apply to each wait, not to the whole call. On a timeout, an error or a
    // closed end the loop stops, and the caller gets the bytes that came so far, possibly none.
    while (got < size && poll (&waiting, 1, 5000) > 0)
        if (const auto count = read (wire, bytes.data() + got, size - got); count > 0)
            got += size_t (count);
        else
            break;
    bytes.resize (got);
    return bytes;
}

std::vector<uint8_t> FakeHid::GetFeatures()
{
    const std::lock_guard<std::mutex> guard (lock);
    // Taking and emptying happen under one lock, so a report arriving meanwhile is neither lost
    // nor returned twice.
    return std::exchange (features, {});
}
