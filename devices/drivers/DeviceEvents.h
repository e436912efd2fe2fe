#pragma once

#include <juce_core/juce_core.h>

#include <map>
#include <memory>

/** Events of a device, for which other threads wait. They are all signalled when the device is closed. */
class DeviceEvents
{
public:
    ~DeviceEvents()
    {
        for (auto& event : events)
            event.second->signal();
    }

    juce::WaitableEvent* Get (int key) const
    {
        const auto found = events.find (key);
        return found != events.end() ? found->second.get() : nullptr;
    }
    /** The one that is there already is reset. */
    juce::WaitableEvent* Create (int key)
    {
        auto& event = events[key];
        if (event == nullptr)
            event = std::make_unique<juce::WaitableEvent>();
        event->reset();
        return event.get();
    }

private:
    std::map<int, std::unique_ptr<juce::WaitableEvent>> events;
};
