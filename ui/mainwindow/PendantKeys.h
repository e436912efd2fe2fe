#pragma once

#include <juce_core/juce_core.h>

#include <functional>
#include <map>
#include <memory>
#include <mutex>

struct ToolbarButtonStruct;

// What the keys of a handwheel pendant do: a line of the profile's file, else a command of their own.
class PendantKeys
{
public:
    ~PendantKeys();

    void Load (const juce::File& file); // any thread
    // Called on the pendant's thread, and never waits. Of the scripts that keys are bound to, one runs at a time; one that only
    // stops the machine acts at once. late: the key only stops, as the operator expects no start or release from it any more.
    void Press (int keyWord, bool late = false);
    bool IsWorking() const { return worker.isThreadRunning(); }
    void End(); // ends what a key has started

private:
    using Binding = std::shared_ptr<const ToolbarButtonStruct>;

    struct Worker : juce::Thread
    {
        Worker() : juce::Thread ("Pendant key") {}
        void run() override { work(); }
        std::function<void()> work;
    };

    Binding Find (int keyWord);

    std::mutex lock; // guards the bindings
    std::map<int, Binding> bindings;
    Worker worker;
};
