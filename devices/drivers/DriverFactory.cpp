#include "devices/drivers/DriverFactory.h"

#include "devices/discovery/ControllerList.h"
#include "devices/drivers/ControllerSim.h"

std::unique_ptr<ControllerCls> BuildController (ControllerServices& services, ConnectionType type, DeviceModel /*model*/,
                                                int /*serial*/, int /*address*/, int /*port*/)
{
    if (type == ConnectionType::Usb || type == ConnectionType::Net)
        return nullptr;
    return std::make_unique<ControllerSim> (services);
}
