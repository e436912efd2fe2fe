#include "devices/link/CtrlNet.h"
#include "devices/link/CtrlRequests.h"
#include "devices/link/CtrlUsb.h"
#include "devices/link/DeviceIdentity.h"
#include "devices/link/Payload.h"

static std::unique_ptr<CtrlContext> makeUsbContext (std::unique_ptr<CtrlUsbLink> link, uint16_t vendorId, uint16_t productId)
{
    auto context = std::make_unique<CtrlContext>();
    const auto& device = link->device;
    context->Type = CtrlContext::Usb;
    context->SubType = device.code;
    context->Serial = device.serial;
    context->BootLoader = device.bootLoader;
    context->UsbVid = vendorId;
    context->UsbPid = productId;
    context->UsbBus = device.bus;
    context->UsbPorts = device.ports;
    context->Link = std::move (link);
    return context;
}

static std::unique_ptr<CtrlContext> connect (int type, uint32_t serial, uint32_t address, int port)
{
    if (type == CtrlContext::Usb)
    {
        auto link = ctrlFindUsbDevice (serial);
        return link == nullptr ? nullptr : makeUsbContext (std::move (link), DeviceIdentity::vendorId, DeviceIdentity::productId);
    }
    if (type != CtrlContext::Udp && type != CtrlContext::Tcp)
        return nullptr;
    auto socket = FrameSocket::Open (address, port, type == CtrlContext::Udp);
    if (socket == nullptr)
        return nullptr;
    auto context = std::make_unique<CtrlContext>();
    context->Type = type;
    context->SubType = CtrlUnidentified;
    context->Serial = serial;
    context->Link = std::make_unique<CtrlNetLink> (std::move (socket));
    return context;
}

std::unique_ptr<CtrlContext> ctrlOpen (int type, uint32_t serial, uint32_t address, int port)
{
    auto context = connect (type, serial, address, port);
    if (context == nullptr || ctrlReadInfo (*context) != CtrlAccepted)
        return nullptr;
    const auto& info = context->Info;
    if (serial != ctrlAnySerial && info.Serial != serial)
        return nullptr;
    context->Serial = info.Serial;
    context->SubType = info.SubType;
    context->VersionMain = info.VersionMain;
    ctrlReadStatus (*context);
    return context;
}

std::unique_ptr<CtrlContext> ctrlOpenUsb (uint16_t vendorId, uint16_t productId, uint8_t bus, const std::array<uint8_t, 8>& ports,
                                          uint32_t& deviceCode)
{
    deviceCode = 0;
    auto link = ctrlFindUsbDeviceById (vendorId, productId, bus, ports);
    if (link == nullptr)
        return nullptr;
    deviceCode = link->device.code;
    auto context = makeUsbContext (std::move (link), vendorId, productId);
    if (deviceCode == CtrlFirstGeneration)
    {
        context->ResponseLength = 128;
        context->ResponseTimeout = 100;
        return context;
    }

    if (ctrlReadChipInfo (*context) != CtrlAccepted)
        return nullptr;
    const auto chip = getValue<CtrlChipInfo> (context->Response, 0);
    context->Info = chip.Info;
    if (chip.Info.Serial != context->Serial || chip.VersionMain != chip.Info.VersionMain)
        return nullptr;
    context->SubType = chip.Info.SubType;
    context->VersionMain = chip.VersionMain;
    context->VersionBoot = chip.VersionBoot;
    ctrlReadStatus (*context);
    return context;
}
