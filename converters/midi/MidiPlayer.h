#pragma once

#include <deque>
#include <juce_audio_basics/juce_audio_basics.h>
#include <map>

// The notes of a MIDI file in the order of their time.
class MidiPlayerCls
{
public:
    // A track, or what of it is played with one program.
    struct TrackStruct
    {
        int track = 0;    // from 0
        int program = -1; // none was chosen
        int channel = 0;  // on which it was, 1 to 16
        int notes = 0;    // that begin
    };
    struct EventStruct
    {
        juce::MidiMessage message; // a note begins or ends
        const TrackStruct* track;
    };

    bool Load (const juce::File& source); // replaces all; false: no MIDI file, or a damaged one

    std::deque<TrackStruct> tracks;
    std::map<double, std::vector<EventStruct>> timeline; // by seconds; events of one moment as in the file

private:
    void AddTrack (const juce::MidiMessageSequence& sequence, int index);
};
