/*
 * Emulates a USB device at the level of the kernel requests that the USB library makes. A
 * submitted URB is worked on at once: control transfers get a descriptor text, a write goes to the
 * answerer, and a read collects the answer kept from the write before. Finished URBs queue in done
 * until the library reaps them. The test side changes the serial text under a lock and the
 * disturbance through an atomic, because the requests arrive on another thread.
 */
#include "testsupport/emulation/FakeUsb.h"

#include "core/Clock.h"
#include "devices/link/DeviceIdentity.h"
#include "testsupport/emulation/Emulation.h"

#include <cerrno>
#include <cstring>
#include <linux/usbdevice_fs.h>
#include <sys/ioctl.h>

namespace
{
using Data = UMockdevIoctlData;

/** The requests that the USB library makes of the kernel for one device. */
struct Port
{
    std::mutex lock; // guards the serial text
    FakeUsb::Identity identity;
    FrameAnswerer respond;
    // Holds one answer between a write and the read that fetches it. A further write replaces an
    // answer that was not read.
    std::vector<uint8_t> answer;
    std::atomic<double> disturbedUntil{0.0};
    // Finished URBs in the order of their completion, which is also the order of reaping.
    std::deque<Data*> done;
    Data* waiting = nullptr; // a read that nothing has come for

    bool Handle (UMockdevIoctlClient* client)
    {
        auto* argument = umockdev_ioctl_client_get_arg (client);
        switch (umockdev_ioctl_client_get_request (client))
        {
            case USBDEVFS_GET_CAPABILITIES:
            {
                guint32 capabilities = USBDEVFS_CAP_BULK_CONTINUATION;
                auto* target = umockdev_ioctl_data_resolve (argument, 0, sizeof (capabilities), nullptr);
                umockdev_ioctl_data_update (target, 0, reinterpret_cast<guint8*> (&capabilities), sizeof (capabilities));
                return completeIoctl (client);
            }
            case USBDEVFS_CLAIMINTERFACE:
            case USBDEVFS_RELEASEINTERFACE:
            case USBDEVFS_CLEAR_HALT: return completeIoctl (client);
            case USBDEVFS_SUBMITURB:
                Submit (umockdev_ioctl_data_resolve (argument, 0, sizeof (usbdevfs_urb), nullptr));
                return completeIoctl (client);
            case USBDEVFS_REAPURB:
            case USBDEVFS_REAPURBNDELAY:
                // Also the answer to the blocking form of the request: the emulation never holds a
                // caller until something is done.
                if (done.empty())
                    return completeIoctl (client, EAGAIN);
                // The library gets back the address of its own URB and recognises the transfer by
                // it.
                umockdev_ioctl_data_set_ptr (umockdev_ioctl_data_resolve (argument, 0, sizeof (gpointer), nullptr), 0,
                                             done.front());
                done.pop_front();
                return completeIoctl (client);
            case USBDEVFS_DISCARDURB:
                // Only a waiting read can be cancelled. A URB that is already in done gets EINVAL
                // and is reaped normally.
                if (waiting == nullptr)
                    return completeIoctl (client, EINVAL);
                // A cancelled URB still has to be reaped. It carries the status -ENOENT, as the
                // kernel reports it for a discarded one.
                Finish (std::exchange (waiting, nullptr), 0, -ENOENT);
                return completeIoctl (client);
            default: return completeIoctl (client, ENOTTY);
        }
    }

private:
    static usbdevfs_urb& UrbOf (Data* data) { return *reinterpret_cast<usbdevfs_urb*> (data->data); }

    // Fills in the result before queueing, since the URB may be reaped with the next request.
    // Failures travel in its status, while the submit request itself succeeds.
    void Finish (Data* data, int length, int status = 0)
    {
        UrbOf (data).actual_length = length;
        UrbOf (data).status = status;
        done.push_back (data);
    }

    void Submit (Data* data)
    {
        const auto* buffer = data == nullptr ? nullptr
                                             : umockdev_ioctl_data_resolve (data, G_STRUCT_OFFSET (usbdevfs_urb, buffer),
                                                                            (gsize) UrbOf (data).buffer_length, nullptr);
        if (buffer == nullptr)
            return; // the program has ended meanwhile
        auto& urb = UrbOf (data);
        auto* bytes = buffer->data;
        // Control transfers come first, so the texts stay readable during a disturbance. Other
        // transfers then end with -EPROTO: a write does not reach the answerer, and an answer
        // already waiting is kept for a later read.
        if (urb.type == USBDEVFS_URB_TYPE_CONTROL)
            Finish (data, Describe (bytes));
        else if (Clock::Milliseconds() < disturbedUntil)
            Finish (data, 0, -EPROTO);
        else if (urb.endpoint == identity.endpoint)
        {
            // The answer is made during the write, so it is there before the read is submitted. A
            // read that comes earlier stays in waiting and ends only by being discarded.
            answer = respond ({bytes, bytes + urb.buffer_length});
            Finish (data, urb.buffer_length);
        }
        else if (! answer.empty())
        {
            // Taken out as it is sent, so a second read does not get the same answer again.
            const auto sent = std::exchange (answer, {});
            std::copy (sent.begin(), sent.end(), bytes);
            Finish (data, int (sent.size()));
        }
        else
            waiting = data;
    }

    /** Its texts; the first one tells the language. */
    int Describe (uint8_t* setup)
    {
        std::vector<uint8_t> text{4, 3, 9, 4};
        constexpr int configuration = 4;
        // setup holds the 8 bytes of the request, and byte 2 is the index of the text. Index 4
        // gives the configuration if there is one; otherwise any index but 0 gives the serial
        // text.
        if (setup[2] == configuration && ! identity.configuration.empty())
            text = identity.configuration;
        else if (setup[2] != 0)
        {
            const std::lock_guard<std::mutex> guard (lock);
            // The first byte is the length of the whole descriptor, with two bytes for a
            // character: a serial of 4 characters gives 10. One byte has room for 126 characters.
            text = {uint8_t (2 + 2 * identity.serialText.size()), 3};
            for (const char c : identity.serialText)
                text.insert (text.end(), {uint8_t (c), 0});
        }
        // Never more than the request asks for. The limit is stored low byte first, so 44 and 1
        // mean 300.
        const auto length = std::min<size_t> (text.size(), size_t (setup[6] | setup[7] << 8));
        // The data of a control transfer follows its 8 setup bytes in the same buffer.
        std::copy_n (text.begin(), length, setup + 8);
        return (int) length;
    }
};
} // namespace

struct FakeUsb::Bed
{
    UMockdevTestbed* testbed = umockdev_testbed_new();
    Port port;
};

FakeUsb::FakeUsb (const Identity& identity, FrameAnswerer answer) : bed (std::make_unique<Bed>())
{
    // Identity and answerer have to be in place before the handler is attached, because requests
    // may come from then on.
    bed->port.identity = identity;
    bed->port.respond = std::move (answer);
    const auto hex = [] (int value, int digits) { return juce::String::toHexString (value).paddedLeft ('0', digits); };
    // Low byte first: a packet size of 512, 0x0200, becomes 0002. The reading endpoint below is
    // the writing one plus 0x80, so 1 pairs with 81.
    const auto word = [&] (int value) { return hex (value & 255, 2) + hex (value >> 8, 2); }; // as descriptors have it
    const std::string node = "/dev/bus/usb/001/002";
    const auto description =
        juce::String ("P: /devices/pci0/usb1/1-1\nN: bus/usb/001/002\nE: DEVNAME=NODE\nE: DEVTYPE=usb_device\nE: SUBSYSTEM=usb\n"
                      "E: BUSNUM=001\nE: DEVNUM=002\nA: busnum=1\nA: devnum=2\nA: speed=480\nA: bConfigurationValue=1\n"
                      "A: idVendor=VENDOR\nA: idProduct=PRODUCT\nH: descriptors=")
            .replace ("NODE", node)
            .replace ("VENDOR", hex (identity.vendorId, 4))
            .replace ("PRODUCT", hex (identity.productId, 4)) +
        ("12010002FF000040" + word (identity.vendorId) + word (identity.productId) + "000101020301" +
         "0902200001010480320904000002FF" + hex (identity.subclass, 2) + "00000705" + hex (identity.endpoint, 2) + "02" +
         word (identity.packetSize) + "000705" + hex (0x80 + identity.endpoint, 2) + "02" + word (identity.packetSize) + "00")
            .toUpperCase() +
        "\n";
    GError* error = nullptr;
    if (! umockdev_testbed_add_from_string (bed->testbed, description.toRawUTF8(), &error))
        std::fprintf (stderr, "%s\n", error->message);
    // The pointer stays valid when the FakeUsb is moved about, as the port lives in the separately
    // allocated Bed.
    attachIoctl (bed->testbed, node, [port = &bed->port] (UMockdevIoctlClient* client) { return port->Handle (client); });
}

FakeUsb::FakeUsb (FakeDevice& device, const std::string& serialText)
    : FakeUsb ({DeviceIdentity::vendorId, DeviceIdentity::productId, serialText}, answererOf (device))
{
}

FakeUsb::~FakeUsb()
{
    // Released while the port still exists, since bed is destroyed only after this body.
    g_object_unref (bed->testbed);
}

void FakeUsb::SetSerialText (const std::string& serialText)
{
    // Describe reads the text on the emulation's thread. A new serial shows when the library next
    // asks for it.
    const std::lock_guard<std::mutex> guard (bed->port.lock);
    bed->port.identity.serialText = serialText;
}

void FakeUsb::Disturb (double milliseconds)
{
    // A new call replaces the old end instead of adding to it, so 0 ends a disturbance at once.
    bed->port.disturbedUntil = Clock::Milliseconds() + milliseconds;
}
