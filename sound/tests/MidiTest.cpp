/*
 * Tests MIDI output and input against fake ports, without hardware. The tests put device names
 * into the global settings, then change the list of port names and call UpdateDevices to mimic
 * plugging and unplugging. The fake counts open ports, records what is sent, and keeps the
 * callback through which a test delivers incoming messages.
 */
#include "sound/Midi.h"
#include "settings/Settings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace
{
struct FakePorts : MidiPorts
{
    struct Output : Port
    {
        // The count follows the lifetime of the port object, so a port that is left open shows up
        // in it.
        Output (FakePorts& ports, int index) : ports (ports), index (index) { ++ports.open; }
        ~Output() override { --ports.open; }
        void Send (const juce::MidiMessage& message) override
        {
            ports.sent.push_back (std::to_string (index) + ":" + message.getDescription().toStdString());
        }
        FakePorts& ports;
        int index;
    };

    juce::StringArray GetInputNames() override { return names; }
    juce::StringArray GetOutputNames() override { return names; }
    std::unique_ptr<Port> OpenInput (int index, juce::MidiInputCallback& callback) override
    {
        receiver = &callback;
        // An input has no use for Send, but an Output still counts as open.
        return std::make_unique<Output> (*this, index);
    }
    std::unique_ptr<Port> OpenOutput (int index) override { return std::make_unique<Output> (*this, index); }

    juce::StringArray names;
    juce::MidiInputCallback* receiver = nullptr;
    std::vector<std::string> sent;
    int open = 0;
};

struct Midi : testing::Test
{
    Midi()
    {
        Settings().midiOut[0] = L'B';
        Settings().midiOut[1] = 0;
    }
    // The settings outlive the test, so its names must not leak into the next one.
    ~Midi() override { Settings().midiIn[0] = Settings().midiOut[0] = 0; }
    FakePorts ports;
};
}

TEST_F (Midi, OnlyTheConfiguredOutputIsOpenAndComesBack)
{
    MidiOutDeviceCls out (ports);
    const auto note = juce::MidiMessage::noteOn (1, 60, 1.0f);
    EXPECT_EQ (out.SendToAll (note), 0);
    ports.names = {"A", "B", "B", "b"};
    out.UpdateDevices (false);
    // Two ports are named exactly B, yet just the first of them, index 1, opens.
    EXPECT_EQ (out.SendToAll (note), 1);
    EXPECT_EQ (ports.open, 1);
    EXPECT_EQ (out.GetDeviceName (3), "b");
    EXPECT_EQ (out.GetDeviceName (4), "");

    ports.names = {"A"}; // unplugged
    out.UpdateDevices (false);
    EXPECT_EQ (out.SendToAll (note), 0);
    ports.names = {"B", "A"};
    out.UpdateDevices (false);
    EXPECT_EQ (out.SendToAll (note), 1);
    // The number in front is the port's index: B was at 1 before it was unplugged and at 0 after.
    EXPECT_THAT (ports.sent, ElementsAre (testing::StartsWith ("1:Note on C3"), testing::StartsWith ("0:Note on C3")));
    out.Close();
    EXPECT_EQ (ports.open, 0);
}

TEST_F (Midi, TheInputIsRememberedAndLogged)
{
    std::vector<std::string> lines;
    Settings().midiIn[0] = L'K';
    Settings().midiIn[1] = 0;
    Settings().midiInDbg = 1;
    ports.names = {"K"};
    MidiInDeviceCls in ([&] (const juce::String& text) { lines.push_back (text.toStdString()); }, ports);
    in.Open();
    ASSERT_NE (ports.receiver, nullptr);
    const auto receive = [&] (const juce::MidiMessage& message) { ports.receiver->handleIncomingMidiMessage (nullptr, message); };

    receive (juce::MidiMessage::noteOn (10, 60, (juce::uint8) 100));
    EXPECT_EQ (in.GetNote (60), 100);
    EXPECT_EQ (in.GetChannel(), 10);
    // Status 0x90 is a note-on, but with velocity 0 it counts as a note-off, and the log has to
    // say so.
    receive (juce::MidiMessage (0x90, 60, 0));
    EXPECT_EQ (in.GetNote (60), 0);
    receive (juce::MidiMessage::noteOn (1, 61, (juce::uint8) 5));
    receive (juce::MidiMessage::allNotesOff (1));
    EXPECT_EQ (in.GetNote (61), 0);
    // All notes off travels as controller 123, but must not be stored as one.
    EXPECT_EQ (in.GetController (123), 0);
    receive (juce::MidiMessage::controllerEvent (1, 7, 99));
    receive (juce::MidiMessage::programChange (1, 12));
    EXPECT_EQ (in.GetController (7), 99);
    EXPECT_EQ (in.GetProgram(), 12);
    const char data[] = {1, 2, 3};
    receive (juce::MidiMessage::createSysExMessage (data, 3));
    // SysEx belongs to no channel, hence 0.
    EXPECT_EQ (in.GetChannel(), 0);
    Settings().midiInDbg = 0;
    // Logging is off by now, so note 62 is absent from the lines below.
    receive (juce::MidiMessage::noteOn (1, 62, (juce::uint8) 9));
    ports.names = {};
    in.UpdateDevices (false);
    EXPECT_EQ (in.GetNote (62), 0) << "unplugged with a key held";
    EXPECT_EQ (in.GetController (7), 99);
    EXPECT_THAT (lines, ElementsAre ("MIDI CH: 10 NoteOn: 60, 100", "MIDI CH: 1 NoteOff: 60", "MIDI CH: 1 NoteOn: 61, 5",
                                     "MIDI CH: 1 AllNotesOff: ", "MIDI CH: 1 Controller: 7, 99", "MIDI CH: 1 ProgramChange: 12",
                                     "MIDI CH: 0 SysEx: 3"));
}
