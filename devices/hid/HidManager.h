#pragma once

#include "core/Time.h"
#include "devices/hid/HidDevice.h"

#include <juce_core/juce_core.h>

#include <deque>
#include <optional>
#include <unordered_map>

class HidMpg_HB04B;
class HidServices;

// Owns the pendant and the devices that the profile describes, and asks them one after the other on a thread of its own.
class HidManager : private juce::Thread
{
public:
    explicit HidManager (HidServices& services);
    ~HidManager() override;

    // The profile's files have changed, or devices were plugged in: looks for all of them anew.
    void LoadDeviceFile();
    void StartThread(); // not without devices
    void StopThread();
    void CloseAll();

    // Any thread
    bool HasPendant() const;
    std::optional<std::vector<uint8_t>> GetLastReport (const std::string& path) const; // none: the device isn't open here
    void QueueCommand (const std::string& device, const std::string& text);            // also for one that comes later
    double GetPassMicroseconds() const { return passMicroseconds; }

private:
    class DeviceFile;

    void run() override;
    std::vector<std::string> TakeCommands (const std::string& device);

    HidServices& services;
    mutable std::mutex listLock; // guards changes of the next two; the thread never runs meanwhile
    std::vector<std::unique_ptr<HidDeviceCls>> devices;
    HidMpg_HB04B* pendant = nullptr; // the first device, or none

    std::mutex queueLock; // guards the queues
    std::unordered_map<std::string, std::deque<std::string>> queues;

    Kestrovan::Stopwatch pass; // the thread's own
    std::atomic<double> passMicroseconds{0.0};
};
