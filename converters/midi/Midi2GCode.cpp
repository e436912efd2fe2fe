/*
 * Writes a MIDI file as a program of expressions: the instruments first, then the notes with
 * sleeps between them. The player supplies the notes sorted by time; the loop turns the gaps
 * between moments into sleeps and puts in a G09 now and then.
 */
#include "converters/midi/Midi2GCode.h"

#include "converters/midi/MidiPlayer.h"
#include "core/NumberText.h"
#include "interpreter/read/LineList.h"

bool Midi2GCode::Convert()
{
    constexpr int percussion = 10;           // a channel
    constexpr double shortestPause = 1e-4;   // seconds; less is added to the next one
    constexpr double longestUnwatched = 5.0; // seconds after which the interpreter waits for the machine

    MidiPlayerCls player;
    if (! player.Load (source))
        return false;
    // Used for the instruments and for the notes alike, so a track left out above sends no notes
    // below.
    const auto isPlayed = [] (const MidiPlayerCls::TrackStruct& track) { return track.program >= 0 && track.notes > 0; };

    lines.AddLine ("%");
    for (const auto& track : player.tracks)
        if (isPlayed (track))
            lines.AddLineFormat ("(expr,midi_prog(%d,%d)); %s", track.channel, track.program,
                                 track.channel == percussion ? "Percussion"
                                                             : juce::MidiMessage::getGMInstrumentName (track.program));

    double now = 0, unwatched = 0;
    int done = 0;
    for (const auto& [time, events] : player.timeline)
    {
        if (! Progress (double (done++) / double (player.timeline.size())))
            return false;
        // Since now moves on only when a sleep is written, short gaps add up: two of 0.00006 s
        // give one sleep of 0.00012 s.
        const double pause = time - now;
        if (pause > shortestPause)
        {
            lines.AddLineFormat ("(expr,sleep(%s))", formatFixed (pause, 6, false).c_str());
            now = time;
            unwatched += pause;
            if (unwatched > longestUnwatched)
            {
                lines.AddLine ("G09");
                unwatched = 0;
            }
        }
        for (const auto& [message, track] : events)
        {
            const int channel = message.getChannel(), note = message.getNoteNumber();
            if (! isPlayed (*track))
                continue;
            // A note-on with velocity 0 does not count as a beginning and is written as
            // midi_noteOff.
            if (message.isNoteOn())
                lines.AddLineFormat ("(expr,midi_noteOn(%d,%d,%s))", channel, note,
                                     formatFixed (message.getFloatVelocity(), 6, false).c_str());
            else
                lines.AddLineFormat ("(expr,midi_noteOff(%d,%d))", channel, note);
        }
    }
    lines.AddLine ("%");
    return true;
}
