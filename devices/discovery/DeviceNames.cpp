/*
 * Turns connection types, models and the combined code of the settings into texts for people.
 * GetDisplayText() splits the code, gets the model's name from DeviceModelName() and joins what
 * applies with commas.
 */
#include "devices/discovery/NetEnum.h"

juce::String ControllerListCls::ConnectionTypeName (ConnectionType type)
{
    switch (type)
    {
        case ConnectionType::Simulation: return "Simulation";
        case ConnectionType::Usb: return "Kestrovan USB";
        case ConnectionType::PoKeysUsb: return "PoLabs USB";
        case ConnectionType::Net: return "Kestrovan NET";
        case ConnectionType::PoKeysNet: return "PoLabs NET";
    }
    // A cast can make a ConnectionType that is none of the enumerators; it ends up here.
    return "Unknown";
}

juce::String ControllerListCls::DeviceModelName (DeviceModel model)
{
    const auto* found = findDeviceModel ([=] (const DeviceModelInfo& each) { return each.model == model; });
    return found != nullptr ? found->name : "Unknown";
}

juce::String ControllerListCls::GetDisplayText (int code, int serialNumber, uint32_t ipAddress, bool showConnection)
{
    // The upper 16 bits are the connection, the lower 16 the model: 0x10010005 is Net with model
    // 5.
    const auto type = ConnectionTypeOf (code);
    const auto model = DeviceModelOf (code);
    const bool usb = type == ConnectionType::Usb || type == ConnectionType::PoKeysUsb;
    const bool network = type == ConnectionType::Net || type == ConnectionType::PoKeysNet;

    juce::StringArray parts;
    // A type that is neither USB nor network counts as simulation, an unknown one too, and is
    // named even when the connection isn't to be shown.
    if (! usb && ! network)
        parts.add ("Simulation");
    else if (showConnection)
        parts.add (usb ? "USB" : "NET");
    if (model != DeviceModel::Simulation)
    {
        parts.add (DeviceModelName (model));
        if (serialNumber > 0)
            parts.add ("Serial: " + juce::String (serialNumber));
    }
    // PoKeysNet gets no address here, only Net does.
    if (showConnection && type == ConnectionType::Net && ipAddress != 0)
        parts.add ("IP:" + NetEnumCls::FormatIp (ipAddress));
    return parts.joinIntoString (", ");
}
