#pragma once

#include <juce_audio_devices/juce_audio_devices.h>

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

// The MIDI devices of the system. Indexes count in the order of the names.
class MidiPorts
{
public:
    // An open device; destroying it closes it.
    class Port
    {
    public:
        virtual ~Port() = default;
        virtual void Send (const juce::MidiMessage&) {}
    };

    virtual ~MidiPorts() = default;
    virtual juce::StringArray GetInputNames() = 0;
    virtual juce::StringArray GetOutputNames() = 0;
    // Null: it can't be opened.
    virtual std::unique_ptr<Port> OpenInput (int index, juce::MidiInputCallback& receiver) = 0;
    virtual std::unique_ptr<Port> OpenOutput (int index) = 0;

    static MidiPorts& System();
};

// The devices of one direction, of which the one of the settings is open. It opens again when it comes back.
class MidiDeviceList
{
public:
    virtual ~MidiDeviceList() = default;

    // Follows the system's devices. Without force only when they have changed.
    void UpdateDevices (bool force);
    void Open() { UpdateDevices (true); }
    void Close();
    int GetDeviceCount() const;
    juce::String GetDeviceName (int index) const; // empty outside the list

protected:
    struct Device
    {
        juce::String name;
        std::unique_ptr<MidiPorts::Port> port; // null while closed
    };

    virtual juce::StringArray GetNames() = 0;
    virtual juce::String GetConfiguredName() = 0;
    virtual std::unique_ptr<MidiPorts::Port> OpenPort (int index) = 0;
    virtual void Closed() {} // the open device, if there was one

    mutable std::recursive_mutex lock; // guards the list
    std::vector<Device> devices;
};

// What the configured input has sent last.
class MidiInDeviceCls : public MidiDeviceList, private juce::MidiInputCallback
{
public:
    explicit MidiInDeviceCls (std::function<void (const juce::String&)> log, MidiPorts& ports = MidiPorts::System());
    ~MidiInDeviceCls() override { Close(); }

    int GetChannel() const { return channel; } // 1 to 16; 0 for messages without one
    int GetProgram() const { return program; }
    int GetNote (int note) const; // velocity, 0 when it is not held
    int GetController (int controller) const;

private:
    juce::StringArray GetNames() override { return ports.GetInputNames(); }
    juce::String GetConfiguredName() override;
    std::unique_ptr<MidiPorts::Port> OpenPort (int index) override { return ports.OpenInput (index, *this); }
    void Closed() override;
    void handleIncomingMidiMessage (juce::MidiInput*, const juce::MidiMessage& message) override;
    juce::String Record (const juce::MidiMessage& message);

    MidiPorts& ports;
    std::function<void (const juce::String&)> log;
    std::atomic<int> channel{0}, program{0};
    mutable std::mutex valuesLock; // guards the two tables
    std::map<int, int> notes, controllers;
};

class MidiOutDeviceCls : public MidiDeviceList
{
public:
    explicit MidiOutDeviceCls (MidiPorts& ports = MidiPorts::System()) : ports (ports) {}

    // How many devices it was sent to.
    int SendToAll (const juce::MidiMessage& message);

private:
    juce::StringArray GetNames() override { return ports.GetOutputNames(); }
    juce::String GetConfiguredName() override;
    std::unique_ptr<MidiPorts::Port> OpenPort (int index) override { return ports.OpenOutput (index); }

    MidiPorts& ports;
};
