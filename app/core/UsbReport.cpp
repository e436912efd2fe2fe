/*
 * Lists the USB and HID devices as text, one line per device, with a leading "!" for those of
 * interest. For USB it marks a device that was found and has a connection type other than
 * Simulation; for HID, one for which the manager holds a last report. Both lists share the same
 * form for the ids.
 */
#include "app/core/Globals.h"
#include "app/core/SystemReport.h"
#include "core/TextConvert.h"
#include "devices/discovery/UsbEnum.h"
#include "devices/hid/HidLibrary.h"
#include "devices/hid/HidManager.h"
#include "settings/Settings.h"

namespace
{
juce::String hex4 (int value)
{
    return "0x" + juce::String::toHexString (value).paddedLeft ('0', 4);
}

// Values 1 to 3 have a name. Others, including 0, whose entry is null, are printed as a number,
// such as "HID (0)".
juce::String hidText (const ControllerInfo& device)
{
    static const char* const kinds[] = {nullptr, "keyboard", "mouse", "keyboard+mouse"};
    const auto protocols = device.hidProtocols;
    return ", HID (" + (protocols >= 1 && protocols <= 3 ? juce::String (kinds[protocols]) : juce::String (protocols)) + ")";
}
}

juce::String describeUsbDevice (const ControllerInfo& device)
{
    const bool known = device.connectionType != ConnectionType::Simulation;
    juce::String line (device.found && known ? "!" : " ");
    line << " VID: " << hex4 (device.vendorId) << " PID: " << hex4 (device.productId);
    if (! device.usbPath.empty())
        line << " (" << device.usbPath << ")";
    if (! device.usbSpeed.empty())
        line << " Speed:" << device.usbSpeed;
    if (device.hasHidInterface)
        line << hidText (device);
    const std::pair<const char*, const std::string&> texts[] = {
        {", Manufacturer:", device.manufacturer}, {", Product:", device.product}, {", Serial:", device.serialText}};
    for (const auto& [label, text] : texts)
        if (! text.empty())
            line << label << juceStringFromStdString (text);
    // Only a device of a known type can be missing as a controller; the number is its connection
    // type.
    if (known && ! device.found)
        line << " - CONTROLLER NOT AVAILABLE (" << int (device.connectionType) << ")";
    return line;
}

void PrintInfoUsb (juce::StringArray& lines)
{
    lines.add ("USB devices:");
    for (const auto& device : UsbEnumCls::ListDevices (Settings().connectionSafemode == 0))
        lines.add (describeUsbDevice (device));
}

void PrintInfoHid (juce::StringArray& lines)
{
    lines.add ("HID devices:");
    const auto devices = listHidDevices (0, 0);
    // The entries belong to devices, which has to outlive the loop.
    for (const auto* device = devices.get(); device != nullptr; device = device->next)
    {
        // A device may lack any of these texts; a null pointer becomes an empty one.
        const auto text = [] (const wchar_t* wide) { return wide != nullptr ? juce::String (wide) : juce::String(); };
        const auto report = Globals().hidManager->GetLastReport (device->path);
        juce::String line (report ? "!" : " ");
        line << " VID: " << hex4 (device->vendor_id) << " PID: " << hex4 (device->product_id);
        line << ", Manufacturer:" << text (device->manufacturer_string) << ", Product:" << text (device->product_string)
             << ", Serial:" << text (device->serial_number);
        line << ", UP:" << juce::String::toHexString (int (device->usage_page))
             << ", Path:" << juceStringFromStdString (device->path);
        lines.add (line);
        // A report can exist and still be empty. Otherwise its size comes before its bytes: 01 and
        // ff give "(2) 01 ff".
        if (report && report->empty())
            lines.add ("     (no buffer)");
        else if (report)
            lines.add ("     (" + juce::String (report->size()) + ") " +
                       juce::String::toHexString (report->data(), int (report->size())));
    }
}
