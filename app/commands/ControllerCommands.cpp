#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/Language.h"
#include "app/core/Product.h"
#include "devices/discovery/ControllerList.h"
#include "devices/drivers/DriverFactory.h"
#include "devices/link/CtrlRequests.h"
#include "devices/link/DeviceIdentity.h"
#include "motion/engine/MachineState.h"

static MachineStateCls& machine()
{
    return *Globals().machineState;
}

void CommandsCls::ConnectPrimaryController()
{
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

/** A device without a connection is looked for on USB. */
bool CommandsCls::machine_ControllerReset()
{
    const int kind = machine().GetControllerKind();
    int result = CtrlNoLink;
    if (kind == ControllerCls::KindKestrovan)
    {
        if (const auto device = machine().CtrlGetDevice())
            result = ctrlReset (*device.Get());
        machine().CloseController (true);
    }
    else if (kind == ControllerCls::KindDummy)
    {
        uint32_t found = 0;
        if (const auto device = ctrlOpenUsb (DeviceIdentity::vendorId, DeviceIdentity::productId, 0, {}, found))
            result = ctrlReset (*device);
    }
    if (result == CtrlAccepted)
        juce::Thread::sleep (restartTime);
    return machine_ControllerReconnect();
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
    const auto text = juce::String ("Are you sure you want to revert controller to V1?\n\nAfter this operation you will need\n"
                                    "to update firmware with latest\n'Arlo Vantix software'!\n\n") +
                      Product::downloadPage;
    if (! juce::AlertWindow::showOkCancelBox (juce::MessageBoxIconType::QuestionIcon, Translate ("Firmware"), text,
                                              Translate ("OK"), Translate ("Cancel")))
        return false;
    {
        const auto device = machine().CtrlGetDevice();
        if (! device)
            return false;
        ctrlRevertToFirstGeneration (*device.Get());
    }
    juce::Thread::sleep (restartTime);
    return machine_ControllerReconnect();
}
