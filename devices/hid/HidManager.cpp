#include "devices/hid/HidManager.h"

#include "core/Clock.h"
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
        (device.get() == pendant ? pendantThread : deviceThread).devices.push_back (device.get());
    for (auto* thread : {&pendantThread, &deviceThread})
        if (! thread->devices.empty())
            thread->startThread();
}

// Whatever a thread waits for ends when it must exit.
void HidManager::StopThreads()
{
    for (auto* thread : {&pendantThread, &deviceThread})
        thread->signalThreadShouldExit();
    for (auto* thread : {&pendantThread, &deviceThread})
    {
        thread->stopThread (-1);
        thread->devices.clear();
    }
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
    constexpr double patience = 10.0;  // s
    const std::lock_guard<std::mutex> guard (queueLock);
    auto& queue = queues[device];
    queue.push_back ({text, Permission::Current().ForLater (patience)});
    if (queue.size() > mostTexts)
        queue.pop_front();
}

void HidManager::ClearCommands (const std::string& device)
{
    const std::lock_guard<std::mutex> guard (queueLock);
    queues.erase (device);
}

std::vector<HidRequest> HidManager::TakeCommands (const std::string& device)
{
    const std::lock_guard<std::mutex> guard (queueLock);
    const auto found = queues.find (device);
    if (found == queues.end())
        return {};
    std::vector<HidRequest> requests (found->second.begin(), found->second.end());
    queues.erase (found);
    return requests;
}

void HidManager::AskingThread::run()
{
    Kestrovan::Stopwatch pass;
    while (! threadShouldExit())
    {
        pass.Start();
        int patienceMs = 10; // only for the first one
        for (auto* device : devices)
        {
            if (threadShouldExit())
                return;
            if (device->Process (patienceMs, manager.TakeCommands (device->name)) < 0)
                Clock::Sleep (1);
            patienceMs = 0;
        }
        pass.Stop();
        passMicroseconds = pass.GetAverage();
        Clock::Sleep (1);
    }
}
