/*
 * Connects to the controller that the settings name, and restarts it, updates its firmware, checks
 * its memory or reverts it. Reset, firmware update and revert end in machine_ControllerReconnect,
 * which has the controller built anew from the settings. The firmware update reads its images and
 * notes the USB place first, then closes the controller and leaves the work to a worker; its end
 * returns to the message thread through FirmwareUpdateDone. The flag updatingFirmware spans that
 * whole time and turns a second update away.
 */
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/Language.h"
#include "app/core/Product.h"
#include "core/MessageThread.h"
#include "core/Permission.h"
#include "devices/discovery/ControllerList.h"
#include "devices/drivers/DriverFactory.h"
#include "devices/link/CtrlRequests.h"
#include "devices/link/DeviceIdentity.h"
#include "devices/link/FirmwareUpdate.h"
#include "motion/engine/MachineState.h"

static MachineStateCls& machine()
{
    return *Globals().machineState;
}

void CommandsCls::ConnectPrimaryController()
{
    // The builder holds a reference to the settings, so it reads the connection values when it
    // runs, not when it is handed over. One setting, connectionPrimaryDevice, yields both the
    // connection type and the device model.
    machine().CreateController (
        [&s = Settings()] (ControllerServices& services)
        {
            return BuildController (services, ConnectionTypeOf (s.connectionPrimaryDevice),
                                    DeviceModelOf (s.connectionPrimaryDevice), s.connectionPrimarySerial, s.connectionPrimaryIP,
                                    s.connectionPrimaryPort);
        });
}

bool CommandsCls::machine_ControllerReconnect()
{
    ConnectPrimaryController();
    RequestRefresh();
    return true;
}

static constexpr int restartTime = 1000; // ms

/**
    A device without a connection is looked for on USB. Only the profile's own is restarted, as another machine's may be plugged
    in, too. A device in its boot loader may not tell its serial number, and is restarted in any case.
*/
bool CommandsCls::machine_ControllerReset()
{
    const int kind = machine().GetControllerKind();
    // Stands when no device is found. The wait below is then skipped, and only the reconnect
    // remains.
    int result = CtrlNoLink;
    if (kind == ControllerCls::KindKestrovan)
    {
        // The device is held for this statement alone, so it is given back before CloseController
        // runs.
        if (const auto device = machine().CtrlGetDevice())
            result = ctrlReset (*device.Get());
        machine().CloseController (true);
    }
    else if (kind == ControllerCls::KindDummy)
    {
        uint32_t found = 0;
        const auto device = ctrlOpenUsb (DeviceIdentity::vendorId, DeviceIdentity::productId, 0, {}, found);
        if (device != nullptr && (device->BootLoader || int (device->Serial) == Settings().connectionPrimarySerial))
            result = ctrlReset (*device);
    }
    // A device that took the reset needs time to start again before it can be connected. The wait
    // blocks the calling thread for the whole second.
    if (result == CtrlAccepted)
        juce::Thread::sleep (restartTime);
    // Always true, since the reconnect returns true whatever came of the reset.
    return machine_ControllerReconnect();
}

/** The device that is connected, when it is on USB; else the first one found. */
static UsbPlace getUsbPlace()
{
    // Held until the return, because the fields of the device are copied out of it.
    const auto loan = machine().CtrlGetDevice();
    if (! loan || loan.Get()->Type != CtrlContext::Usb)
        return {DeviceIdentity::vendorId, DeviceIdentity::productId, 0, {}};
    const auto& device = *loan.Get();
    return {device.UsbVid, device.UsbPid, device.UsbBus, device.UsbPorts};
}

// Asked by the update through the host. Having no answer from the message thread counts as Cancel,
// so the update never takes silence for consent.
static bool confirmUpdate (const juce::String& question)
{
    const auto ask = [question]
    {
        const Permission::Scope newForEachPress;
        return juce::AlertWindow::showOkCancelBox (juce::MessageBoxIconType::InfoIcon, Translate ("Firmware"),
                                                   Translate (question), Translate ("OK"), Translate ("Cancel"));
    };
    return MessageThread::Ask (ask).value_or (false);
}

/** Runs as a worker. What is wrong with the images is told before the controller is touched. */
bool CommandsCls::machine_FirmwareUpdate()
{
    constexpr size_t largestImage = 65535; // of those that a first-generation device can take
    // Both tests are needed: a worker may already be gone while its FirmwareUpdateDone still waits
    // in the message queue, and only the flag tells of that.
    if (updatingFirmware || threadHandler.GetThreadCount() != 0)
        return false;
    Firmware firmware;
    const bool whole = firmware.Read (Firmware::GetFile());
    // An image of 65535 bytes still passes, one of 65536 is refused. Images 0 and 3 are looked at
    // only after a complete read.
    if (! whole || firmware.images[0].size() > largestImage || firmware.images[3].size() > largestImage)
    {
        Globals().ShowMessageTranslated (juce::MessageBoxIconType::WarningIcon, "Firmware",
                                         whole ? "Firmware too big!\n\nPlease contact Kestrovan about this issue."
                                               : "The firmware file is damaged.");
        return false;
    }

    FirmwareUpdate::Host host;
    host.open = [] (const UsbPlace& place, uint32_t& code)
    { return ctrlOpenUsb (place.vendorId, place.productId, place.bus, place.ports, code); };
    // The thread id is that of whoever calls this, so the progress is credited to the worker only
    // when the worker itself reports it. A progress of 0 is passed on as 0.001.
    host.setProgress = [this] (double progress)
    { threadHandler.ThreadProgress (std::this_thread::get_id(), std::max (0.001, progress)); }; // 0 would be its end
    host.confirm = confirmUpdate;
    host.mustStop = MessageThread::IsLeaving;
    // Shared, because the worker uses it after this method has returned. getUsbPlace has to come
    // before CloseController, as it asks the connected device where it is plugged in.
    const auto update = std::make_shared<FirmwareUpdate> (std::move (firmware), getUsbPlace(), host);
    machine().CloseController (true);
    // A worker that doesn't start leaves the flag false. When this runs on the message thread,
    // FirmwareUpdateDone can't clear the flag before it is set here, since its call has to wait in
    // the queue.
    updatingFirmware = Kestrovan::StartWorker (&threadHandler, nullptr, "Inst",
                                               [this, update]
                                               {
                                                   const auto result = update->Run();
                                                   juce::MessageManager::callAsync (
                                                       [this, result] { FirmwareUpdateDone (result.success, result.text); });
                                                   return 0;
                                               });
    return updatingFirmware;
}

void CommandsCls::FirmwareUpdateDone (bool success, const juce::String& text)
{
    // Cleared in any case, also when the program is being left and both the message and the
    // reconnect are dropped.
    updatingFirmware = false;
    if (MessageThread::IsLeaving())
        return;
    Globals().ShowMessageTranslated (success ? juce::MessageBoxIconType::InfoIcon : juce::MessageBoxIconType::WarningIcon,
                                     "Firmware", text);
    machine_ControllerReconnect();
}

bool CommandsCls::machine_CheckMemory()
{
    const auto device = machine().CtrlGetDevice();
    if (! device)
        return false;
    ctrlCheckMemory (*device.Get());
    return true;
}

bool CommandsCls::machine_RevertToV1()
{
    const Permission::Scope newForEachPress;
    const auto text = juce::String ("Are you sure you want to revert controller to V1?\n\nAfter this operation you will need\n"
                                    "to update firmware with latest\n'Arlo Vantix software'!\n\n") +
                      Product::downloadPage;
    if (! juce::AlertWindow::showOkCancelBox (juce::MessageBoxIconType::QuestionIcon, Translate ("Firmware"), text,
                                              Translate ("OK"), Translate ("Cancel")))
        return false;
    {
        // The block ends the hold on the device before the wait and the reconnect.
        const auto device = machine().CtrlGetDevice();
        if (! device)
            return false;
        ctrlRevertToFirstGeneration (*device.Get());
    }
    juce::Thread::sleep (restartTime);
    return machine_ControllerReconnect();
}
