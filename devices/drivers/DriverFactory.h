#pragma once

#include <cstdint>
#include <memory>

class ControllerCls;
class ControllerServices;
enum class ConnectionType : int32_t;
enum class DeviceModel : int32_t;

/** The driver for a device, not opened yet. Null: there is none for this model. */
std::unique_ptr<ControllerCls> BuildController (ControllerServices& services, ConnectionType type, DeviceModel model, int serial,
                                                int address, int port);
