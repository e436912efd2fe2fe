#pragma once

#include "devices/link/DeviceModels.h"

#include <array>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

struct SettingsStruct;
struct libusb_device;

// How a controller is connected. Bit 0x1000 marks the network.
enum class ConnectionType : int32_t
{
    Simulation = 0,
    Usb = 1,
    PoKeysUsb = 0x11,
    Net = 0x1001,
    PoKeysNet = 0x1011
};

// Connection type and model in one number, as the settings keep it.
constexpr int32_t CombinedDeviceCode (ConnectionType type, DeviceModel model)
{
    return static_cast<int32_t> ((static_cast<uint32_t> (type) << 16) | (static_cast<uint32_t> (model) & 0xffff));
}

constexpr ConnectionType ConnectionTypeOf (int32_t combined)
{
    return static_cast<ConnectionType> (combined >> 16);
}

constexpr DeviceModel DeviceModelOf (int32_t combined)
{
    return static_cast<DeviceModel> (combined & 0xffff);
}

// Where a USB device sits and what it says of itself.
struct UsbDeviceDesc
{
    uint8_t usbBus = 0;
    uint16_t vendorId = 0;
    uint16_t productId = 0;
    std::array<uint8_t, 8> usbPorts{}; // from the root hub down
    uint8_t usbAddress = 0;            // another one each time it is plugged in or starts anew
    std::string usbPath;               // bus and ports, joined by "."
    std::string usbSpeed;
    std::string manufacturer;
    std::string product;
    std::string serialText;
};

// One controller that a scan has found. The USB fields are empty in network entries and the other way round.
struct ControllerInfo : UsbDeviceDesc
{
    bool found = false; // filled from a real device
    ConnectionType connectionType = ConnectionType::Simulation;
    juce::String name; // tells it from others: USB ids and path, or addresses
    bool hasHidInterface = false;
    uint32_t hidProtocols = 0; // codes of its HID interfaces
    uint32_t ipAddress = 0;    // first octet in the lowest byte, as in netMask
    uint32_t netMask = 0;
    uint32_t port = 0;
    uint64_t macAddress = 0; // first byte lowest
    uint8_t dhcp = 0;
    DeviceModel model = DeviceModel::Simulation;
    int32_t serialNumber = 0;
    uint32_t deviceVersion = 0;
    std::array<uint32_t, 4> uniqueId{}; // of its chip
    double lastSeenMs = 0;              // of the monotonic clock
};

// Looks for controllers.
class ControllerFinder
{
public:
    virtual ~ControllerFinder() = default;
    // Anew, when it runs already. The settings say where.
    virtual void Start (const SettingsStruct& settings) = 0;
    virtual std::vector<ControllerInfo> GetFound() = 0; // by now
};

// The controllers that can be chosen now: the simulator, and what is found on USB and the network as long as the list exists.
class ControllerListCls : public ControllerFinder
{
public:
    // Hears, on any thread, why something can't be looked for.
    explicit ControllerListCls (std::function<void (const juce::String&)> tell) : tell (std::move (tell)) {}
    ~ControllerListCls() override;
    void Start (const SettingsStruct& settings) override;
    std::vector<ControllerInfo> GetFound() override;

    static juce::String GetDisplayText (int code, int serialNumber, uint32_t ipAddress, bool showConnection);
    static juce::String DeviceModelName (DeviceModel model);
    static juce::String ConnectionTypeName (ConnectionType type); // nothing calls it

private:
    struct Search
    {
        bool usb = false, network = false;
        int port = 0;
        uint32_t adapter = 0;
    };
    void Stop();
    void Run (const Search& search);

    const std::function<void (const juce::String&)> tell;
    std::thread thread;
    std::mutex lock; // guards the next two
    std::vector<ControllerInfo> found;
    bool ending = false;
    std::condition_variable end;
};
