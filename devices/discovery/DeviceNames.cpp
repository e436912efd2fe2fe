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
    return "Unknown";
}

juce::String ControllerListCls::DeviceModelName (DeviceModel model)
{
    switch (model)
    {
        case DeviceModel::Simulation: return "Simulation";
        case DeviceModel::Arlo: return "Kestrovan ARLO";
        case DeviceModel::ArloBootloader: return "Kestrovan ARLO (bootloader)";
        case DeviceModel::Bexa:
        case DeviceModel::Bexa2: return "Kestrovan BEXA";
        case DeviceModel::BexaBootloader:
        case DeviceModel::Bexa2Bootloader: return "Kestrovan BEXA (bootloader)";
        case DeviceModel::CirraV1: return "Kestrovan CIRRA (v1)";
        case DeviceModel::CirraV1Bootloader: return "Kestrovan CIRRA (v1) (bootloader)";
        case DeviceModel::Cirra: return "Kestrovan CIRRA";
        case DeviceModel::Dovra: return "Kestrovan DOVRA";
        case DeviceModel::Elma: return "Kestrovan ELMA";
        case DeviceModel::Fusca: return "Kestrovan FUSCA";
        case DeviceModel::CirraBootloader: return "Kestrovan CIRRA (bootloader)";
        case DeviceModel::DovraBootloader: return "Kestrovan DOVRA (bootloader)";
        case DeviceModel::ElmaBootloader: return "Kestrovan ELMA (bootloader)";
        case DeviceModel::FuscaBootloader: return "Kestrovan FUSCA (bootloader)";
        case DeviceModel::PoKeys: return "PoLabs PoKeys";
        case DeviceModel::PoKeys57CNC: return "PoLabs PoKeys57CNC";
        case DeviceModel::PoKeys57CNCdb25: return "PoLabs PoKeys57CNCdb25";
    }
    return "Unknown";
}

juce::String ControllerListCls::GetDisplayText (int code, int serialNumber, uint32_t ipAddress, bool showConnection)
{
    const auto type = ConnectionTypeOf (code);
    const auto model = DeviceModelOf (code);
    const bool usb = type == ConnectionType::Usb || type == ConnectionType::PoKeysUsb;
    const bool network = type == ConnectionType::Net || type == ConnectionType::PoKeysNet;

    juce::StringArray parts;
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
    if (showConnection && type == ConnectionType::Net && ipAddress != 0)
        parts.add ("IP:" + NetEnumCls::FormatIp (ipAddress));
    return parts.joinIntoString (", ");
}
