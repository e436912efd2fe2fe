#pragma once

#include "core/Time.h"
#include "devices/hid/HidDevice.h"

#include <juce_core/juce_core.h>

#include <deque>
#include <optional>
#include <unordered_map>

class HidMpg_HB04B;
class HidServices;

// Owns the pendant and the devices that the profile describes. The pendant has a thread of its own: its stop keys work while a
// statement of another device waits.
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
    void ClearCommands (const std::string& device);
    double GetPassMicroseconds() const { return pendantThread.passMicroseconds + deviceThread.passMicroseconds; }

private:
    class DeviceFile;

    // Asks its devices one after the other.
    struct AskingThread : juce::Thread
    {
        AskingThread (HidManager& m, const char* name) : Thread (name), manager (m) {}
        void run() override;

        HidManager& manager;
        std::vector<HidDeviceCls*> devices; // of the manager
        std::atomic<double> passMicroseconds{0.0};
    };

    HidDeviceCls* FindDeviceById (int vendorId, int productId, int interfaceNumber) const; // 0: any; null: it isn't open here
    std::vector<HidRequest> TakeCommands (const std::string& device);

    HidServices& services;
    mutable std::mutex listLock; // guards changes of the next two; the threads never run meanwhile
    std::vector<std::unique_ptr<HidDeviceCls>> devices;
    HidMpg_HB04B* pendant = nullptr; // the first device, or none

    std::mutex queueLock; // guards the queues
    std::unordered_map<std::string, std::deque<HidRequest>> queues;

    AskingThread pendantThread{*this, "Pendant"}, deviceThread{*this, "USBHID"};
};
