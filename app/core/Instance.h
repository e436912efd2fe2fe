#pragma once

// Lets only one instance run for each user and temporary folder. A later start hands its command line to that instance.
class InstanceCls
{
public:
    InstanceCls();
    ~InstanceCls();
    InstanceCls (const InstanceCls&) = delete;
    InstanceCls& operator= (const InstanceCls&) = delete;

    // False when another instance runs. Otherwise later starts are heard from now on.
    bool TakeLock();
    // False when the other instance can't be reached. `refusal`: why it doesn't serve this start, else empty.
    bool HandOver (const juce::StringArray& arguments, juce::String& refusal);

    // Takes the command lines of later starts, on a thread of its own, and those that already wait.
    void Listen (std::function<void (const juce::StringArray&)> received);
    void StopListening();
    // Says why a later start can't be served, else nothing. Called on the listener's thread; set before Listen.
    std::function<juce::String (const juce::StringArray&)> refuse = [] (const auto&) { return juce::String(); };

private:
    juce::String basePath;
    int lockFile = -1;
    int socket = -1;
    std::atomic<bool> stopping{false};
    std::thread listener;
};
