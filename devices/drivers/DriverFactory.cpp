#include "devices/drivers/DriverFactory.h"

#include "devices/discovery/ControllerList.h"
#include "devices/drivers/ControllerKestrovan.h"
#include "devices/drivers/ControllerSim.h"

std::unique_ptr<ControllerCls> BuildController (ControllerServices& services, ConnectionType type, DeviceModel model, int serial,
                                                int address, int port)
{
    if (type == ConnectionType::Net)
        return model == DeviceModel::Cirra ? std::make_unique<ControllerKestrovan_Cirran> (services, serial, address, port)
                                           : nullptr;
    if (type != ConnectionType::Usb)
        return std::make_unique<ControllerSim> (services);
    switch (model)
    {
        case DeviceModel::Cirra: return std::make_unique<ControllerKestrovan_Cirran> (services, serial, 0, 0);
        case DeviceModel::Dovra: return std::make_unique<ControllerKestrovan_Dovran> (services, serial);
        case DeviceModel::Elma: return std::make_unique<ControllerKestrovan_Elma> (services, serial);
        case DeviceModel::Fusca: return std::make_unique<ControllerKestrovan_Fusca> (services, serial);
        default: return nullptr;
    }
}
