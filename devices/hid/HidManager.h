#pragma once

#include "core/Time.h"
#include "devices/hid/HidDevice.h"

#include <juce_core/juce_core.h>

#include <deque>
#include <list>
#include <optional>
#include <unordered_map>

class HidMpg_HB04B;
class HidServices;

// Owns the pendant and the devices that the profile describes. Each has a thread of its own: its keys and sticks are heard at
// once, also while another one is silent, or waits in a statement.
class HidManager
{
public:
    explicit HidManager (HidServices& services);
    ~HidManager();

    // The profile's files have changed, or devices were plugged in: looks for all of them anew.
    void LoadDeviceFile();
    void StartThreads(); // not without devices
    void StopThreads();
    void CloseAll();

    // Any thread
    bool HasPendant() const;
    std::optional<std::vector<uint8_t>> GetLastReport (const std::string& path) const; // none: the device isn't open here
    void QueueCommand (const std::string& device, const std::string& text);            // also for one that comes later
    void ClearCommands (const std::string& device);                                    // only tests call it
    double GetPassMicroseconds() const { return passMicroseconds; }                    // of the device that was asked last

private:
    class DeviceFile;

    struct AskingThread : juce::Thread
    {
        AskingThread (HidManager& m, HidDeviceCls& d) : Thread ("USBHID"), manager (m), device (d) {}
        void run() override;
        bool Find();

        HidManager& manager;
        HidDeviceCls& device;
    };

    HidDeviceCls* FindDeviceById (int vendorId, int productId, int interfaceNumber) const; // 0: any; null: it isn't open here
    std::vector<HidRequest> TakeCommands (const HidDeviceCls& device);

    HidServices& services;
    mutable std::mutex listLock; // guards changes of the next two, while no thread runs, and a device that is opened again
    std::vector<std::unique_ptr<HidDeviceCls>> devices;
    HidMpg_HB04B* pendant = nullptr; // the first device, or none

    std::mutex queueLock; // guards the queues
    std::unordered_map<std::string, std::deque<HidRequest>> queues;

    std::atomic<double> passMicroseconds{0.0};
    std::list<AskingThread> threads;
};
