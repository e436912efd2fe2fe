/*
 * Keeps the lists of MIDI devices in step with the system and opens the one that the settings
 * name. Messages from an open input reach handleIncomingMidiMessage, whose Record stores them for
 * the getters; SendToAll writes to an open output. The list and the received values have separate
 * locks. Closed takes valuesLock while the list's lock is held, so code that holds valuesLock must
 * not ask for the list's.
 */
#include "sound/Midi.h"

#include "settings/Settings.h"

// ---- The toolkit's devices ----

namespace
{
juce::StringArray namesOf (const juce::Array<juce::MidiDeviceInfo>& devices)
{
    juce::StringArray names;
    for (const auto& device : devices)
        names.add (device.name);
    return names;
}

struct InputPort : MidiPorts::Port
{
    explicit InputPort (std::unique_ptr<juce::MidiInput> device) : input (std::move (device)) { input->start(); }
    ~InputPort() override { input->stop(); }
    std::unique_ptr<juce::MidiInput> input;
};

struct OutputPort : MidiPorts::Port
{
    explicit OutputPort (std::unique_ptr<juce::MidiOutput> device) : output (std::move (device)) {}
    void Send (const juce::MidiMessage& message) override { output->sendMessageNow (message); }
    std::unique_ptr<juce::MidiOutput> output;
};

struct SystemPorts : MidiPorts
{
    juce::StringArray GetInputNames() override { return namesOf (juce::MidiInput::getAvailableDevices()); }
    juce::StringArray GetOutputNames() override { return namesOf (juce::MidiOutput::getAvailableDevices()); }

    std::unique_ptr<Port> OpenInput (int index, juce::MidiInputCallback& receiver) override
    {
        // The index comes from names read earlier. If the list has become shorter since, the
        // toolkit's array gives an empty entry instead of reading beyond its end.
        auto device = juce::MidiInput::openDevice (juce::MidiInput::getAvailableDevices()[index].identifier, &receiver);
        return device != nullptr ? std::make_unique<InputPort> (std::move (device)) : nullptr;
    }

    std::unique_ptr<Port> OpenOutput (int index) override
    {
        auto device = juce::MidiOutput::openDevice (juce::MidiOutput::getAvailableDevices()[index].identifier);
        return device != nullptr ? std::make_unique<OutputPort> (std::move (device)) : nullptr;
    }
};
}

MidiPorts& MidiPorts::System()
{
    static SystemPorts ports;
    return ports;
}

// ---- Lists ----

void MidiDeviceList::UpdateDevices (bool force)
{
    const std::lock_guard<std::recursive_mutex> guard (lock);
    const auto names = GetNames();
    const auto same = [] (const Device& device, const juce::String& name) { return device.name == name; };
    // With four iterators std::equal compares the lengths too, so an added or removed device
    // counts as a change. A new name in the settings doesn't show here and needs force.
    if (! force && std::equal (devices.begin(), devices.end(), names.begin(), names.end(), same))
        return;

    devices.clear(); // a device can be opened once: close before opening
    // Comes after the ports are gone: a message arriving between the two steps could otherwise put
    // a note back.
    Closed();
    const auto wanted = GetConfiguredName();
    bool isOpen = wanted.isEmpty();
    for (int i = 0; i < names.size(); ++i)
    {
        Device device{names[i], nullptr};
        if (! isOpen && device.name == wanted)
        {
            device.port = OpenPort (i);
            // Set even if the port is null, so one device at most is tried. Of the names A, B, B
            // with B wanted, index 1 is opened and index 2 stays closed; an empty wanted name
            // opens none.
            isOpen = true;
        }
        devices.push_back (std::move (device));
    }
}

// Keeps the names, so as long as they stay the same UpdateDevices without force leaves the device
// closed; Open brings it back.
void MidiDeviceList::Close()
{
    const std::lock_guard<std::recursive_mutex> guard (lock);
    for (auto& device : devices)
        device.port = nullptr;
    Closed();
}

int MidiDeviceList::GetDeviceCount() const
{
    const std::lock_guard<std::recursive_mutex> guard (lock);
    return int (devices.size());
}

juce::String MidiDeviceList::GetDeviceName (int index) const
{
    const std::lock_guard<std::recursive_mutex> guard (lock);
    return index >= 0 && index < int (devices.size()) ? devices[size_t (index)].name : juce::String();
}

// ---- Input ----

MidiInDeviceCls::MidiInDeviceCls (std::function<void (const juce::String&)> log, MidiPorts& ports)
    : ports (ports), log (std::move (log))
{
}

juce::String MidiInDeviceCls::GetConfiguredName()
{
    return Settings().midiIn;
}

// A closed device doesn't report that a key is released, and a jog may depend on it.
void MidiInDeviceCls::Closed()
{
    const std::lock_guard<std::mutex> guard (valuesLock);
    // Controllers, channel and program keep what was sent last.
    notes.clear();
}

int MidiInDeviceCls::GetNote (int note) const
{
    const std::lock_guard<std::mutex> guard (valuesLock);
    const auto found = notes.find (note);
    return found != notes.end() ? found->second : 0;
}

int MidiInDeviceCls::GetController (int controller) const
{
    const std::lock_guard<std::mutex> guard (valuesLock);
    const auto found = controllers.find (controller);
    return found != controllers.end() ? found->second : 0;
}

void MidiInDeviceCls::handleIncomingMidiMessage (juce::MidiInput*, const juce::MidiMessage& message)
{
    // Runs with the log off too, as it stores the values. It has released valuesLock before log is
    // called, so log may use the getters.
    const auto text = Record (message);
    if (Settings().midiInDbg != 0)
        log (text);
}

// Gives the line for the log.
juce::String MidiInDeviceCls::Record (const juce::MidiMessage& m)
{
    const std::lock_guard<std::mutex> guard (valuesLock);
    channel = m.getChannel();
    juce::String text = "MIDI CH: " + juce::String (m.getChannel());
    if (m.isSysEx())
        return text + " SysEx: " + juce::String (m.getSysExDataSize());
    // By the toolkit's defaults a NoteOn with velocity 0 fails this test and passes isNoteOff:
    // note 60 with velocity 0 is stored and logged as released.
    if (m.isNoteOn())
    {
        // Notes are kept by number alone: note 60 on two channels shares one entry, and the last
        // message counts.
        notes[m.getNoteNumber()] = m.getVelocity();
        return text + " NoteOn: " + juce::String (m.getNoteNumber()) + ", " + juce::String (int (m.getVelocity()));
    }
    if (m.isNoteOff())
    {
        notes[m.getNoteNumber()] = 0;
        return text + " NoteOff: " + juce::String (m.getNoteNumber());
    }
    if (m.isProgramChange())
    {
        program = m.getProgramChangeNumber();
        return text + " ProgramChange: " + juce::String (m.getProgramChangeNumber());
    }
    if (m.isPitchWheel())
        return text + " PitchWheel: " + juce::String (m.getPitchWheelValue());
    if (m.isAftertouch())
        return text + " Aftertouch: " + juce::String (m.getAfterTouchValue());
    if (m.isChannelPressure())
        return text + " ChannelPressure: " + juce::String (m.getChannelPressureValue());
    // This and the next two are controller messages as well, numbers 123, 120 and 121. They must
    // be tested before isController, which would store them as controller values.
    if (m.isAllNotesOff())
    {
        notes.clear();
        return text + " AllNotesOff: ";
    }
    if (m.isAllSoundOff())
        return text + " AllSoundOff: ";
    if (m.isResetAllControllers())
        return text + " ResetAllControllers: ";
    if (m.isController())
    {
        controllers[m.getControllerNumber()] = m.getControllerValue();
        return text + " Controller: " + juce::String (m.getControllerNumber()) + ", " + juce::String (m.getControllerValue());
    }
    return m.isMetaEvent() ? text + " MetaEvent: " : text;
}

// ---- Output ----

juce::String MidiOutDeviceCls::GetConfiguredName()
{
    return Settings().midiOut;
}

int MidiOutDeviceCls::SendToAll (const juce::MidiMessage& message)
{
    // Held while sending, so UpdateDevices can't destroy a port in use. As that opens one port at
    // most, the count is 0 or 1.
    const std::lock_guard<std::recursive_mutex> guard (lock);
    int count = 0;
    for (auto& device : devices)
    {
        if (device.port == nullptr)
            continue;
        device.port->Send (message);
        ++count;
    }
    return count;
}
