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
    // The pendant's thread: nothing here waits. One key's work at a time; until it has ended, only stops are obeyed.
    // A key that comes late only stops: nobody expects a start any more, or the release of an emergency stop.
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
