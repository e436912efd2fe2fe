#include "devices/hid/HidManager.h"

#include "core/Clock.h"

HidManager::HidManager (HidServices& s) : juce::Thread ("USBHID"), services (s) {}

HidManager::~HidManager()
{
    StopThread();
}

void HidManager::StartThread()
{
    if (! devices.empty())
        startThread();
}

// Whatever the thread waits for ends when it must exit.
void HidManager::StopThread()
{
    stopThread (-1);
}

void HidManager::CloseAll()
{
    StopThread();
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

void HidManager::QueueCommand (const std::string& device, const std::string& text)
{
    constexpr size_t mostTexts = 1000; // the device may never come
    const std::lock_guard<std::mutex> guard (queueLock);
    auto& queue = queues[device];
    queue.push_back (text);
    if (queue.size() > mostTexts)
        queue.pop_front();
}

std::vector<std::string> HidManager::TakeCommands (const std::string& device)
{
    const std::lock_guard<std::mutex> guard (queueLock);
    const auto found = queues.find (device);
    if (found == queues.end())
        return {};
    std::vector<std::string> texts (found->second.begin(), found->second.end());
    queues.erase (found);
    return texts;
}

void HidManager::run()
{
    while (! threadShouldExit())
    {
        pass.Start();
        int patienceMs = 10; // only for the first one: the others' silence must not hold up the pendant
        for (const auto& device : devices)
        {
            if (threadShouldExit())
                return;
            if (device->Process (patienceMs, TakeCommands (device->name)) < 0)
                Clock::Sleep (1);
            patienceMs = 0;
        }
        pass.Stop();
        passMicroseconds = pass.GetAverage();
        Clock::Sleep (1);
    }
}
