#pragma once

#include <array>
#include <cstdint>
#include <string>

struct libusb_device;
class UsbEnumCls;
class NetEnumCls;

// How a controller is connected. Bit 0x1000 marks the network.
enum class ConnectionType : int32_t
{
    Simulation = 0,
    Usb = 1,
    PoKeysUsb = 0x11,
    Net = 0x1001,
    PoKeysNet = 0x1011
};

enum class DeviceModel : int32_t
{
    Simulation = 0,
    Arlo = 1,
    ArloBootloader = 2,
    Bexa = 17,
    BexaBootloader = 18,
    Bexa2 = 19,
    Bexa2Bootloader = 20,
    CirraV1 = 33,
    CirraV1Bootloader = 34,
    Cirra = 49, // from here on, the bootloader's code is 256 higher
    Dovra = 50,
    Elma = 51,
    Fusca = 52,
    CirraBootloader = 305,
    DovraBootloader = 306,
    ElmaBootloader = 307,
    FuscaBootloader = 308,
    PoKeys = 4096,
    PoKeys57CNC = 4097,
    PoKeys57CNCdb25 = 4113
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
    uint8_t usbAddress = 0;
    std::string usbPath; // bus and ports, joined by "."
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
    std::array<uint8_t, 26> configDescriptor{};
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
    std::array<uint32_t, 4> uniqueId{};
    int64_t lastSeenMs = 0;
};

// The controllers that can be chosen now: the simulator, and what a running scan finds on USB and the network.
class ControllerListCls : private juce::Timer
{
public:
    class Listener
    {
    public:
        // On the thread that made the change, while the list is locked for writing: don't wait for the message thread in it.
        virtual void ControllerListChange() = 0;

    protected:
        ~Listener() = default;
    };

    ControllerListCls();
    ~ControllerListCls() override;

    void StartScan (bool usb, bool network, Listener* newListener);
    void StopScan();

    int GetCount() const;
    const ControllerInfo* GetItem (int index) const;
    void Clear();
    void AddOrUpdate (const ControllerInfo& info);
    void QueueUsbArrival (libusb_device* device);
    void RemoveGoneUsb (uint16_t vendorId, uint16_t productId);

    static juce::String GetDisplayText (int code, int serialNumber, uint32_t ipAddress, bool showConnection);
    static juce::String DeviceModelName (DeviceModel model);
    static juce::String ConnectionTypeName (ConnectionType type);

private:
    void timerCallback() override; // drops network controllers that no longer answer

    std::unique_ptr<UsbEnumCls> usbEnum;
    std::unique_ptr<NetEnumCls> netEnum;
    Listener* listener = nullptr; // changes only while nothing scans
    juce::ReadWriteLock lock;     // guards entries
    juce::OwnedArray<ControllerInfo> entries;
};
