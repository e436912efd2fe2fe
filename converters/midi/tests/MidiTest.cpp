/*
 * Builds small MIDI files byte by byte, imports them and compares the program's text. The helpers
 * at the top make single messages, put delays before them and wrap them into tracks and a file.
 * The tests cover the normal course, the waiting for the machine, damaged files and an abort.
 */
#include "converters/midi/Midi2GCode.h"
#include "converters/midi/MidiPlayer.h"
#include "converters/tests/ConverterApplication.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

namespace
{
std::string bigEndian (int value, int bytes)
{
    std::string text;
    // Takes the highest byte first: 480 in two bytes becomes 0x01 0xe0.
    while (--bytes >= 0)
        text += char (value >> 8 * bytes);
    return text;
}

// A file with 480 ticks a quarter note: 960 a second
std::string midiFile (const std::vector<std::string>& tracks, int division = 480)
{
    std::string file =
        "MThd" + bigEndian (6, 4) + bigEndian (1, 2) + bigEndian (int (tracks.size()), 2) + bigEndian (division, 2);
    for (const auto& events : tracks)
    {
        // Every track gets an end-of-track message with no delay. The length is given because the
        // text begins with a zero byte, at which it would otherwise end.
        const std::string track = events + std::string ("\x00\xff\x2f\x00", 4);
        file += "MTrk" + bigEndian (int (track.size()), 4) + track;
    }
    return file;
}

std::string after (int ticks, const std::string& message)
{
    // The delay is always written in two groups of seven bits, the first marked by 0x80: 960
    // becomes 0x87 0x40. This works up to 16383 ticks.
    return std::string (1, char (0x80 | ticks >> 7)) + char (ticks & 0x7f) + message;
}
std::string program (int number, int channel = 1)
{
    // Channels count from 1 here but from 0 in the file, so channel 1 gives the status 0xc0.
    return {char (0xbf + channel), char (number)};
}
std::string note (int number, int velocity, int channel = 1) // velocity 0 ends it
{
    return {char (0x8f + channel), char (number), char (velocity)};
}

class MidiTest : public testing::Test
{
protected:
    Converter::Result Import (const std::string& content, Kestrovan::ThreadHandler* handler = nullptr)
    {
        return Midi2GCode (juce::File (folder.write (std::to_string (++files) + ".mid", content)), application.host)
            .Run (handler);
    }

    TempFolder folder;
    ConverterApplication application;
    int files = 0;
};
}

TEST_F (MidiTest, PlaysTracksWithAProgram)
{
    const auto song = midiFile ({
        after (0, program (5)) + after (0, note (60, 127)) + after (960, note (60, 0)) + after (0, program (20)) +
            after (0, note (62, 64)) + after (0, note (62, 0)),
        after (480, program (0, 10)) + after (0, note (35, 127, 10)),
        after (0, note (70, 127, 3)), // nobody has chosen an instrument
    });
    EXPECT_EQ (Import (song), Converter::Done);
    // The 480 and 960 ticks are 0.5 s and 1 s, hence two sleeps of half a second. Note 62 begins
    // and ends in the same moment and must keep that order; its velocity is 64 / 127 = 0.503937.
    EXPECT_EQ (application.Text(), "%\n"
                                   "(expr,midi_prog(1,5)); Electric Piano 2\n"
                                   "(expr,midi_prog(1,20)); Reed Organ\n"
                                   "(expr,midi_prog(10,0)); Percussion\n"
                                   "(expr,midi_noteOn(1,60,1.000000))\n"
                                   "(expr,sleep(0.500000))\n"
                                   "(expr,midi_noteOn(10,35,1.000000))\n"
                                   "(expr,sleep(0.500000))\n"
                                   "(expr,midi_noteOff(1,60))\n"
                                   "(expr,midi_noteOn(1,62,0.503937))\n"
                                   "(expr,midi_noteOff(1,62))\n"
                                   "%\n");
}

TEST_F (MidiTest, WaitsForTheMachineNowAndThen)
{
    std::string events = after (0, program (5));
    for (int i = 0; i < 4; ++i)
        events += after (1920, note (60, 127));
    EXPECT_EQ (Import (midiFile ({events})), Converter::Done);
    const auto lines = application.Lines();
    ASSERT_EQ (std::count (lines.begin(), lines.end(), "G09"), 1);
    EXPECT_EQ (std::find (lines.begin(), lines.end(), "G09") - lines.begin(), 7);
}

TEST_F (MidiTest, DamagedFilesGiveNoProgram)
{
    const auto song = midiFile ({after (0, program (5)) + after (0, note (60, 127)) + after (960, note (60, 0))});
    EXPECT_EQ (Import (midiFile ({after (0, note (60, 127))}, 0)), Converter::Failed);
    EXPECT_EQ (Import (midiFile ({after (0, note (60, 127))}, 0xe700)), Converter::Failed);
    // Even a file short of its last byte must fail, since its track is then smaller than its
    // stated size.
    for (size_t length = 0; length < song.size(); ++length)
        EXPECT_EQ (Import (song.substr (0, length)), Converter::Failed) << length;

    juce::Random random (1);
    for (int i = 0; i < 200; ++i)
    {
        auto altered = song;
        for (int changes = 0; changes < 3; ++changes)
            altered[size_t (random.nextInt (int (song.size())))] = char (random.nextInt (256));
        // Three random bytes may still leave a readable file, so success is allowed; any other
        // result must leave no text.
        if (Import (altered) != Converter::Done)
            EXPECT_EQ (application.Text(), "");
    }
}

TEST_F (MidiTest, StopsInTheMiddle)
{
    ImpatientHandler handler (1);
    EXPECT_EQ (Import (midiFile ({after (0, program (5)) + after (0, note (60, 127)) + after (960, note (60, 0))}), &handler),
               Converter::Aborted);
    EXPECT_EQ (application.Text(), "");
}
