#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "devices/discovery/ControllerList.h"
#include "devices/drivers/DriverFactory.h"
#include "motion/engine/MachineState.h"

void CommandsCls::ConnectPrimaryController()
{
    Globals().machineState->CreateController (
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

bool CommandsCls::machine_ControllerReset()
{
    return machine_ControllerReconnect();
}
