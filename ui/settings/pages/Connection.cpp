/*
 * Builds the page for the link to the controller: the kinds of connection to search, the primary
 * controller, and the details of a controller that was found. A change of the USB, network or
 * adapter row starts a new scan. A click on a result fills the rows at the bottom, and a double
 * click makes it the primary controller in the page's settings.
 */
#include "app/core/Globals.h"
#include "ui/settings/ControllerScan.h"
#include "ui/settings/pages/MachinePages.h"

namespace
{
bool isNetwork (ConnectionType type)
{
    // Tests a single bit, so several types can count as network: 0x1002 would, 0x0002 would not.
    return (int (type) & 0x1000) != 0;
}

// Older models and boot loaders can't run the machine.
bool canBePrimary (const ControllerInfo& info)
{
    // Only Usb and Net are held to the range of models; other types pass whatever their model is.
    // The range includes both ends and depends on the order of the enumerators.
    const bool own = info.connectionType == ConnectionType::Usb || info.connectionType == ConnectionType::Net;
    return ! own || (info.model >= DeviceModel::Cirra && info.model <= DeviceModel::Fusca);
}
}

Form_Settings_Connection::Form_Settings_Connection (Form_Settings& window, const char* path) : Form_SettingsBase (window, path)
{
    // Reads the scan member when it is called, so it can be made before the list exists but must
    // not run until then.
    const auto search = [this] { scan->StartScan (settings); };
    Toggle ("Connection", &S::connectionTypeUSB, "USB").OnChange (search);
    Toggle ("", &S::connectionSafemode, "Safe Mode").Beside (310);
    Toggle ("", &S::connectionTypeNetwork, "Network").OnChange (search);
    Address ("Adapter IP", &S::connectionAdapterIP).OnChange (search);
    Separator();
    primary = &AddShown<MyTextEditor> ("Primary Controller", 400);
    ShowPrimary();
    Separator();

    scan = &AddShown<MyControllerScan> ("", 400);
    // AddShown has disabled the row, but this list has to take clicks.
    scan->setEnabled (true);
    if (scan->KeepsLink())
        Label (Translate ("The spindle, coolant or an output is on: nothing is looked for."));
    info = &AddShown<MyTextEditor> ("Info", 400);
    place = &AddShown<MyTextEditor> ("Path", 400);
    ip = &AddShown<MyIPComponent> ("IP");
    mask = &AddShown<MyIPComponent> ("Mask");
    mac = &AddShown<MyMACComponent> ("MAC");
    dhcp = &AddShown<MyRadioButton> ("DHCP");
    dhcp->AddItem ({}, false, false, 110);
    // Hides the details until a controller is clicked. All the rows it touches must have been
    // created above.
    ShowDetails (nullptr);

    scan->onClick = [this] (const ControllerInfo* found) { ShowDetails (found); };
    scan->onDoubleClick = [this] (const ControllerInfo& found) { Choose (found); };
    search();
}

// A control that only shows something. Texts can be copied.
template <typename Widget>
Widget& Form_Settings_Connection::AddShown (const char* caption, int width)
{
    auto owned = std::make_unique<Widget>();
    // The page takes over the owner in the next line; the widget itself doesn't move, so this
    // reference stays valid.
    auto& widget = *owned;
    auto& row = Add (caption, std::move (owned)).Width (width);
    if constexpr (std::is_same_v<Widget, MyTextEditor>)
        widget.setReadOnly (true);
    else
        row.Enabled (false);
    return widget;
}

void Form_Settings_Connection::ShowPrimary()
{
    // An address from 0x80000000 up is negative in the int setting; the cast gives back the same
    // 32 bits.
    primary->SetText (ControllerListCls::GetDisplayText (settings.connectionPrimaryDevice, settings.connectionPrimarySerial,
                                                         uint32_t (settings.connectionPrimaryIP), true));
}

void Form_Settings_Connection::Choose (const ControllerInfo& found)
{
    if (! canBePrimary (found))
        return Globals().PostWarning (Translate ("This controller is too old to run the machine, or waits for its firmware."));
    const bool network = isNetwork (found.connectionType);
    settings.connectionPrimaryDevice = CombinedDeviceCode (found.connectionType, found.model);
    settings.connectionPrimarySerial = found.serialNumber;
    // Without a network link both are set to 0, so that no address of an earlier choice remains.
    settings.connectionPrimaryIP = network ? int (found.ipAddress) : 0;
    settings.connectionPrimaryPort = network ? int (found.port) : 0;
    SettingField (&S::connectionPrimaryIdent).row->SetText (settings, found.name);
    ShowPrimary();
}

void Form_Settings_Connection::ShowDetails (const ControllerInfo* found)
{
    // Null counts as Simulation, so wherever device is true, found may be dereferenced.
    const auto type = found != nullptr ? found->connectionType : ConnectionType::Simulation;
    const bool device = type != ConnectionType::Simulation, addresses = type == ConnectionType::Net;
    const std::array<juce::Component*, 4> rows{ip, mask, mac, dhcp};
    for (auto* row : rows)
    {
        row->setVisible (addresses);
        row->setEnabled (true); // until it has its text, which takes the colour of the moment
    }
    info->setVisible (device);
    place->setVisible (device && ! addresses);
    if (device)
    {
        juce::String text;
        // Version 0 leaves the text empty. The speed is added only without a network link, as in
        // "Version: 12, Speed: 3".
        if (found->deviceVersion != 0)
            text << "Version: " << juce::String (found->deviceVersion)
                 << (isNetwork (type) ? juce::String() : ", Speed: " + juce::String (found->usbSpeed));
        info->SetText (text);
        place->SetText (found->name);
        ip->SetValue (found->ipAddress);
        mask->SetValue (found->netMask);
        mac->SetValue (found->macAddress);
        dhcp->SetState (0, found->dhcp != 0);
    }
    for (auto* row : rows)
        row->setEnabled (false);
    Relayout();
}
