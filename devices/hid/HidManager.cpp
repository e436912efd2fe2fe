#include "devices/hid/HidManager.h"

#include "core/Clock.h"
#include "core/StringUtils.h"
#include "devices/hid/HidServices.h"
#include "devices/hid/Pendant.h"

HidManager::HidManager (HidServices& s) : services (s) {}

HidManager::~HidManager()
{
    StopThreads();
}

void HidManager::StartThreads()
{
    StopThreads();
    for (const auto& device : devices)
        threads.emplace_back (*this, *device).startThread();
}

// Whatever a thread waits for ends when it must exit.
void HidManager::StopThreads()
{
    for (auto& thread : threads)
        thread.signalThreadShouldExit();
    for (auto& thread : threads)
        thread.stopThread (-1);
    threads.clear();
}

void HidManager::CloseAll()
{
    StopThreads();
    const std::lock_guard<std::mutex> guard (listLock);
    pendant = nullptr;
    devices.clear();
}

bool HidManager::HasPendant() const
{
    const std::lock_guard<std::mutex> guard (listLock);
    return pendant != nullptr;
}

std::optional<std::vector<uint8_t>> HidManager::GetLastReport (const std::string& path) const
{
    const std::lock_guard<std::mutex> guard (listLock);
    for (const auto& device : devices)
        if (device->GetPath() == path)
            return device->GetLastReport();
    return {};
}

HidDeviceCls* HidManager::FindDeviceById (int vendorId, int productId, int interfaceNumber) const
{
    for (const auto& device : devices)
        if (device->Is (vendorId, productId, interfaceNumber))
            return device.get();
    return nullptr;
}

void HidManager::QueueCommand (const std::string& device, const std::string& text)
{
    constexpr size_t mostTexts = 1000; // the device may never come
    const std::lock_guard<std::mutex> guard (queueLock);
    auto& queue = queues[trimCopy (device)];
    queue.push_back ({text, Permission::Current()});
    if (queue.size() > mostTexts)
        queue.pop_front();
}

void HidManager::ClearCommands (const std::string& device)
{
    const std::lock_guard<std::mutex> guard (queueLock);
    queues.erase (device);
}

// If two devices have the same name, the first one takes all commands.
std::vector<HidRequest> HidManager::TakeCommands (const HidDeviceCls& device)
{
    const auto hasName = [&] (const auto& each) { return each->name == device.name; };
    if (std::find_if (devices.begin(), devices.end(), hasName)->get() != &device)
        return {};
    const std::lock_guard<std::mutex> guard (queueLock);
    const auto found = queues.find (device.name);
    if (found == queues.end())
        return {};
    std::vector<HidRequest> requests (found->second.begin(), found->second.end());
    queues.erase (found);
    return requests;
}

bool HidManager::AskingThread::Find()
{
    const std::lock_guard<std::mutex> guard (manager.listLock);
    return device.OpenAgain();
}

// It pauses only when nothing has come: reports must not pile up.
void HidManager::AskingThread::run()
{
    constexpr int patienceMs = 10;
    constexpr double searchInterval = 1.0; // s
    double nextSearch = 0.0;               // s; 0 while the device answers
    Kestrovan::Stopwatch pass;
    while (! threadShouldExit())
    {
        pass.Start();
        const int result = device.Process (patienceMs, manager.TakeCommands (device));
        pass.Stop();
        manager.passMicroseconds = pass.GetAverage();
        const double now = Clock::Seconds();
        if (nextSearch <= 0.0 && result < 0)
        {
            nextSearch = now + searchInterval;
            manager.services.SetStatusText ("A USB device was unplugged: its keys don't work, not even Stop!");
        }
        else if (nextSearch > 0.0 && now > nextSearch)
        {
            const bool isBack = Find();
            nextSearch = isBack ? 0.0 : now + searchInterval;
            if (isBack)
                manager.services.SetStatusText ("The USB device works again.");
        }
        if (result <= 0)
            Clock::Sleep (1);
    }
}
