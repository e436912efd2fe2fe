/*
 * Reads the network settings from the connected controller, shows them for editing and writes them
 * back on OK. The constructor fills the fields from one read; when that fails, they are disabled
 * together with the OK button. OnOK gathers the values and looks the device up again. The command
 * at the end locks the application for as long as the dialog is open.
 */
#include "ui/dialogs/ControllerParamsDialog.h"

#include "app/core/Globals.h"
#include "devices/link/CtrlRequests.h"
#include "motion/engine/MachineState.h"
#include "ui/commands/Handlers.h"
#include "ui/widgets/DialogHost.h"

Comp_ControllerParams::Comp_ControllerParams() : Comp_WithButtons (false, false)
{
    setName ("Controller Parameters");
    title = Translate ("DlgControllerParams/Controller Parameters");

    // Keeps its initial contents when there is no device or the read isn't accepted; the fields
    // then show those, disabled.
    CtrlInfo info;
    bool known = false;
    if (const auto device = Globals().machineState->CtrlGetDevice())
    {
        known = ctrlReadInfo (*device.Get()) == CtrlAccepted;
        if (known)
            info = device.Get()->Info;
    }
    // Kept apart from the field, whose range starts at 1 and ends at 65535, so that OnOK can send
    // back exactly what was read.
    portRead = info.IpPort;

    uint64_t macValue = 0;
    // The bytes go into a zeroed integer and the unused ones stay 0. OnOK copies them back the
    // same way, so both copies must keep the same layout.
    std::memcpy (&macValue, info.Mac, sizeof (info.Mac));
    dhcp.AddItem ({}, info.Dhcp != 0, false, 80);
    address.SetValue (info.IpAddress);
    mask.SetValue (info.IpMask);
    port.SetRange (1, 65535, 1, 1, 1000, 4357);
    port.SetValue (info.IpPort);
    mac.SetValue (macValue);

    const auto add = [this] (auto& field, const char* caption, bool enabled)
    {
        field.SetCaption (Translate (caption) + ":");
        field.setEnabled (enabled);
        addAndMakeVisible (field);
    };
    add (dhcp, "DlgControllerParams/DHCP", known);
    add (address, "DlgControllerParams/IP", known);
    add (mask, "DlgControllerParams/Mask", known);
    // The port is shown but can't be edited, even when the controller was read.
    add (port, "DlgControllerParams/Port", false);
    add (mac, "DlgControllerParams/MAC", known);
    okButton.setEnabled (known);
    setSize (320, 245);
}

void Comp_ControllerParams::OnOK()
{
    CtrlNetworkSettings values;
    values.dhcp = dhcp.GetState (0);
    values.address = address.GetValue();
    values.mask = mask.GetValue();
    values.port = portRead;
    const uint64_t macValue = mac.GetValue();
    std::memcpy (values.mac, &macValue, sizeof (values.mac));

    // The device is fetched again, as it may have gone since the dialog opened. A missing device
    // and a negative result give the same warning.
    const auto device = Globals().machineState->CtrlGetDevice();
    if (! device || ctrlWriteNetwork (*device.Get(), values) < 0)
        Globals().PostWarning (Translate ("The controller did not take the parameters."));
}

void Comp_ControllerParams::ResizedContent (juce::Rectangle<int> area)
{
    constexpr int gap = 11, captionWidth = 60, portWidth = 110;
    int y = area.getY() + 8;
    const auto place = [&] (auto& field, int width)
    {
        field.setBounds (area.getX() + captionWidth, y, width, field.height);
        y += field.height + gap;
    };
    const int full = area.getWidth() - captionWidth;
    place (dhcp, full);
    place (address, full);
    place (mask, full);
    place (port, portWidth);
    place (mac, full);
}

bool Handlers::editControllerParameters()
{
    if (! Globals().uiUp || ! makeWay())
        return false;
    // The lock is taken only after both checks have passed, and the callback for closing releases
    // it whatever the result. An early return must therefore stay above this line.
    Globals().SetLock (true);
    openDialog (new Comp_ControllerParams, [] (int) { Globals().SetLock (false); });
    return true;
}
