/*
 * Reads a MIDI file into tracks and a timeline of note events in seconds. Load finds the header,
 * readMidi goes through the chunks, and readTrack decodes the messages of one chunk in file order.
 * When all times are in seconds, AddTrack sorts the notes into the shared timeline and splits a
 * track wherever its program changes.
 */
#include "converters/midi/MidiPlayer.h"

namespace
{
// The toolkit's reader puts ends of notes before beginnings of the same moment, so a note without length would never end.
bool readTrack (const uint8_t* data, int size, juce::MidiMessageSequence& track)
{
    double time = 0;
    for (uint8_t status = 0; size > 0;)
    {
        const auto delay = juce::MidiMessage::readVariableLengthValue (data, size);
        data += delay.bytesUsed;
        size -= delay.bytesUsed;
        time += delay.value;
        int used = 0;
        // A delay must be followed by a message; data that ends here is damaged.
        if (! delay.isValid() || size <= 0)
            return false;
        const juce::MidiMessage message (data, size, used, status, time);
        if (used <= 0)
            return false;
        data += used;
        size -= used;
        track.addEvent (message);
        if (message.isEndOfTrackMetaEvent())
            break;
        // A message may leave out its status byte and go on with the previous one. Only channel
        // messages set it; meta and system messages, from 0xf0 up, leave it as it was.
        if (message.getRawData()[0] < 0xf0)
            status = message.getRawData()[0];
    }
    return true;
}

bool readMidi (const juce::MemoryBlock& data, juce::MidiFile& file)
{
    constexpr size_t wrapping = 36; // there may be another format's header around it
    const std::string_view bytes (static_cast<const char*> (data.getData()), data.getSize());
    // All four letters must lie within the first 36 bytes, so the header can start at offset 32 at
    // the latest.
    const auto start = bytes.substr (0, wrapping).find ("MThd");
    if (start == std::string_view::npos)
        return false;

    juce::MemoryInputStream in (data, false);
    in.setPosition (int64_t (start) + 4);
    const int64_t header = in.readIntBigEndian();
    // The header states its own length, so a longer one than the usual 6 bytes is skipped
    // correctly.
    const int64_t tracksBegin = in.getPosition() + header;
    in.readShortBigEndian();
    const int chunks = uint16_t (in.readShortBigEndian());
    const int16_t division = in.readShortBigEndian();
    // Ticks of a quarter note, or of a frame and frames of a second; without them there is no time.
    if (header < 6 || division == 0 || (division < 0 && (division & 0xff) == 0) || ! in.setPosition (tracksBegin))
        return false;

    file.setTicksPerQuarterNote (division);
    for (int i = 0; i < chunks; ++i)
    {
        char kind[4];
        if (in.read (kind, 4) != 4 || in.getNumBytesRemaining() < 4)
            return false;
        const int size = in.readIntBigEndian();
        const auto begin = in.getPosition();
        if (size < 0 || size > in.getNumBytesRemaining())
            return false;
        if (std::string_view (kind, 4) == "MTrk")
        {
            juce::MidiMessageSequence track;
            if (! readTrack (static_cast<const uint8_t*> (data.getData()) + begin, size, track))
                return false;
            file.addTrack (track);
        }
        // Goes to the stated end of the chunk, whether it was of another kind or its track ended
        // early.
        in.setPosition (begin + size);
    }
    // Has to wait until every track is in, because tempo changes in one track apply to the others
    // too.
    file.convertTimestampTicksToSeconds();
    return file.getNumTracks() > 0;
}
}

bool MidiPlayerCls::Load (const juce::File& source)
{
    tracks.clear();
    timeline.clear();
    juce::MemoryBlock data;
    juce::MidiFile file;
    if (! source.existsAsFile() || ! source.loadFileAsData (data) || ! readMidi (data, file))
        return false;
    for (int i = 0; i < file.getNumTracks(); ++i)
        AddTrack (*file.getTrack (i), i);
    return true;
}

void MidiPlayerCls::AddTrack (const juce::MidiMessageSequence& sequence, int index)
{
    tracks.push_back ({index});
    for (const auto* event : sequence)
    {
        const auto& message = event->message;
        if (message.isNoteOnOrOff())
        {
            tracks.back().notes += message.isNoteOn();
            // The event keeps a pointer to its track. That works because a deque leaves its
            // elements in place when others are appended; a vector could move them.
            timeline[message.getTimeStamp()].push_back ({message, &tracks.back()});
        }
        else if (message.isProgramChange() && message.getProgramChangeNumber() != tracks.back().program)
        {
            // The first program goes to the entry that is already there, along with any notes
            // before it. Each later change opens a new entry: program 5, a note, program 20, a
            // note gives two entries with one note each.
            if (tracks.back().program >= 0)
                tracks.push_back ({index});
            tracks.back().program = message.getProgramChangeNumber();
            tracks.back().channel = message.getChannel();
        }
    }
}
