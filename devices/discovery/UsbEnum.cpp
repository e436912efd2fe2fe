/*
 * Lists USB devices and picks out the controllers among them. DescribeDevice() collects what can
 * be had without opening a device, and its vendor and product ids decide the connection type.
 * ListDevices() records every visited device in the order of the ports. FindControllers() keeps
 * only controllers, takes over those it already knows and opens the others: PoKeys devices are
 * asked by probePoKeys(), the maker's own are recognized by serial text and identity block.
 */
#include "devices/discovery/UsbEnum.h"

#include "devices/discovery/PoKeysProbe.h"
#include "devices/link/DeviceIdentity.h"
#include "devices/link/UsbDevices.h"
#include "devices/pokeys/PkFrame.h"

#include <libusb-1.0/libusb.h>

namespace
{
ConnectionType connectionOf (uint16_t vendor, uint16_t product)
{
    if (vendor == DeviceIdentity::vendorId && product == DeviceIdentity::productId)
        return ConnectionType::Usb;
    if (vendor == PkUsb::vendorId && (product == PkUsb::productId || product == PkUsb::hidProductId))
        return ConnectionType::PoKeysUsb;
    // Simulation here means "none of our controllers"; FindControllers() passes over such devices.
    return ConnectionType::Simulation;
}

const char* speedText (int speed)
{
    switch (speed)
    {
        case LIBUSB_SPEED_LOW: return "1.5 Mbit/s (USB LowSpeed)";
        case LIBUSB_SPEED_FULL: return "12 Mbit/s (USB FullSpeed)";
        case LIBUSB_SPEED_HIGH: return "480 Mbit/s (USB HighSpeed)";
        case LIBUSB_SPEED_SUPER: return "5000 Mbit/s (USB SuperSpeed)";
        default: return "";
    }
}

juce::String hex4 (int value)
{
    // Pads to four digits: 31 gives "0x001f".
    return "0x" + juce::String::toHexString (value).paddedLeft ('0', 4);
}

// ---- The maker's own ----

// One that isn't known here stays model 0.
void recognizeOwn (libusb_device* device, libusb_device_handle* handle, ControllerInfo& record)
{
    constexpr size_t chipPlace = 10;
    constexpr char secondVersion[] = {'V', 'E', 'R', '2'};
    const juce::String text (record.serialText);
    // Keeps the dot, as the texts of the model table are compared with it: "AB.120" gives "AB.".
    // Without a dot it is the whole text.
    const auto begin = text.upToFirstOccurrenceOf (".", true, false);
    const auto* found = findDeviceModel ([&] (const DeviceModelInfo& each) { return begin == each.serialText; });
    if (found == nullptr || found->model == DeviceModel::Simulation)
        return;

    // Zeroed first: if nothing gets written to it, neither test of block[0] below is passed.
    DeviceIdentity::Block block{};
    usbReadIdentity (device, handle, block);
    record.model = found->model;
    if (! begin.startsWith ("9")) // its boot loader tells neither
    {
        const auto hidden = DeviceIdentity::Unmask (block);
        // With a dot, the serial number is what follows it in the text: 120 in "AB.120". Otherwise
        // it comes from the identity block.
        record.serialNumber = begin.endsWith (".") ? text.fromFirstOccurrenceOf (".", false, false).getIntValue() : hidden.serial;
        record.deviceVersion = hidden.Date();
    }
    const auto* chip = block.data() + chipPlace;
    // Rests on the order of the enumerators: a model put before Cirra in DeviceModel gets no chip
    // id here.
    if (record.model >= DeviceModel::Cirra && block[0] >= 12)
        std::memcpy (record.uniqueId.data(), chip, sizeof (record.uniqueId));
    // Bexa and Bexa2 share one serial text. Only a marked block with "VER2" in the place of the
    // chip id tells them apart, so the model is settled last and the test above still sees Bexa.
    // The array has no closing zero, so exactly four bytes are compared.
    if (record.model == DeviceModel::Bexa && block[0] >= 14 && DeviceIdentity::IsMarked (block) &&
        std::memcmp (chip, secondVersion, sizeof (secondVersion)) == 0)
        record.model = DeviceModel::Bexa2;
}
}

ControllerInfo UsbEnumCls::DescribeDevice (libusb_device* device)
{
    ControllerInfo record;
    record.usbBus = libusb_get_bus_number (device);
    record.usbAddress = libusb_get_device_address (device);
    libusb_device_descriptor descriptor;
    // The record then has only bus and address. Its type is still Simulation, so FindControllers()
    // leaves it out.
    if (libusb_get_device_descriptor (device, &descriptor) != 0)
        return record;

    record.vendorId = descriptor.idVendor;
    record.productId = descriptor.idProduct;
    record.connectionType = connectionOf (record.vendorId, record.productId);
    // An error gives a negative count: the loop doesn't run and the path is the bus alone. Bus 1
    // with ports 4 and 2 gives "1.4.2".
    const int ports = libusb_get_port_numbers (device, record.usbPorts.data(), int (record.usbPorts.size()));
    record.usbPath = std::to_string (record.usbBus);
    for (int i = 0; i < ports; ++i)
        record.usbPath += "." + std::to_string (record.usbPorts[size_t (i)]);
    record.usbSpeed = speedText (libusb_get_device_speed (device));
    record.name = "VID:" + hex4 (record.vendorId) + " PID:" + hex4 (record.productId) + " Path:" + record.usbPath;
    return record;
}

void UsbEnumCls::ReadStrings (libusb_device* device, libusb_device_handle* handle, ControllerInfo& record)
{
    libusb_device_descriptor descriptor;
    if (libusb_get_device_descriptor (device, &descriptor) != 0)
        return;
    // Changes text only when 1 to 254 characters were read. A device without such a text has index
    // 0, for which libusb returns an error, so the field stays empty.
    const auto read = [&] (uint8_t index, std::string& text)
    {
        unsigned char buffer[255];
        const int length = libusb_get_string_descriptor_ascii (handle, index, buffer, int (sizeof (buffer)));
        if (length > 0 && length < int (sizeof (buffer)))
            text.assign (buffer, buffer + length);
    };
    read (descriptor.iManufacturer, record.manufacturer);
    read (descriptor.iProduct, record.product);
    read (descriptor.iSerialNumber, record.serialText);
}

void UsbEnumCls::ReadConfigInfo (libusb_device* device, ControllerInfo& record)
{
    libusb_config_descriptor* config = nullptr;
    // Index 0: only the first configuration is looked at.
    if (libusb_get_config_descriptor (device, 0, &config) != 0)
        return;

    for (int i = 0; i < config->bNumInterfaces; ++i)
        for (int k = 0; k < config->interface[i].num_altsetting; ++k)
            if (const auto& setting = config->interface[i].altsetting[k]; setting.bInterfaceClass == LIBUSB_CLASS_HID)
            {
                record.hasHidInterface = true;
                // Gathers the protocols of all HID settings as bits: 1 and 2 give 3.
                record.hidProtocols |= setting.bInterfaceProtocol;
            }
    libusb_free_config_descriptor (config);
}

bool UsbEnumCls::IsBefore (const UsbDeviceDesc& a, const UsbDeviceDesc& b)
{
    // Unused places in usbPorts are 0, so a hub at port 4 comes before the device at its port 2.
    return std::tie (a.usbBus, a.usbPorts) < std::tie (b.usbBus, b.usbPorts);
}

std::vector<ControllerInfo> UsbEnumCls::ListDevices (bool readTexts)
{
    std::vector<ControllerInfo> records;
    usbVisit (
        [&] (libusb_device* device)
        {
            auto record = DescribeDevice (device);
            libusb_device_handle* handle = nullptr;
            // A device that can't be opened, for lack of rights for instance, is still listed, but
            // without texts and with found false.
            if (libusb_open (device, &handle) == 0)
            {
                record.found = record.vendorId != 0 && record.productId != 0;
                if (readTexts || record.connectionType != ConnectionType::Simulation)
                {
                    ReadStrings (device, handle, record);
                    ReadConfigInfo (device, record);
                }
                libusb_close (handle);
            }
            records.push_back (record);
            return false;
        });
    std::sort (records.begin(), records.end(), IsBefore);
    return records;
}

std::vector<ControllerInfo> UsbEnumCls::FindControllers (const std::vector<ControllerInfo>& known)
{
    std::vector<ControllerInfo> records;
    usbVisit (
        [&] (libusb_device* device)
        {
            auto record = DescribeDevice (device);
            if (record.connectionType == ConnectionType::Simulation)
                return false;
            // The name holds ids and path, and the address changes when the device is plugged in
            // anew, so a device that took another's place isn't mistaken for it. One whose model
            // stayed unknown doesn't match and is asked again each time.
            const auto same = [&] (const ControllerInfo& each)
            { return each.name == record.name && each.usbAddress == record.usbAddress && each.model != DeviceModel::Simulation; };
            if (const auto old = std::find_if (known.begin(), known.end(), same); old != known.end())
            {
                // Copies the earlier record without opening the device, which spares it the
                // questions in every round.
                records.push_back (*old);
                return false;
            }
            libusb_device_handle* handle = nullptr;
            // Left out for now; as it isn't in known either, the next call tries again.
            if (libusb_open (device, &handle) != 0)
                return false;
            ReadStrings (device, handle, record);
            // Needs the strings read just before, as probePoKeys() compares the serial text. The
            // maker's own count as found by their ids alone, even if recognizeOwn() then can't
            // name the model.
            record.found = record.connectionType == ConnectionType::Usb || probePoKeys (handle, record);
            if (record.connectionType == ConnectionType::Usb)
                recognizeOwn (device, handle, record);
            libusb_close (handle);
            if (record.found)
                records.push_back (record);
            return false;
        });
    return records;
}
