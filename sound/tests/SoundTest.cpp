/*
 * Tests the tone generator by pulling blocks from it directly, and the whole sound system through
 * a fake card whose thread calls the audio callback. The direct tests run on one thread, so their
 * sample counts are exact; with the card, a test polls for a peak or a state up to a limit.
 * Generated files in a temporary folder serve as sounds, and some are damaged at chosen bytes to
 * check that loading refuses them. The last test has four threads use one system at once.
 */
#include "sound/Sound.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <future>
#include <thread>

namespace
{
constexpr double rate = 44100.0;

// Plays the part of the device: prepares the source once, then pulls blocks of 512 samples, the
// last one shorter if need be. Hear (4410) asks for eight full blocks and one of 314.
struct Ear
{
    explicit Ear (juce::AudioSource& source) : source (source) { source.prepareToPlay (512, rate); }

    std::vector<float> Hear (int samples)
    {
        juce::AudioBuffer<float> buffer (2, samples);
        for (int i = 0; i < samples; i += 512)
            source.getNextAudioBlock ({&buffer, i, std::min (512, samples - i)});
        for (int i = 0; i < samples; ++i)
            EXPECT_EQ (buffer.getSample (0, i), buffer.getSample (1, i));
        return {buffer.getReadPointer (0), buffer.getReadPointer (0) + samples};
    }

    // Peaks in that many samples.
    float Loudness (int samples)
    {
        float peak = 0.0f;
        for (const float sample : Hear (samples))
            peak = std::max (peak, std::abs (sample));
        return peak;
    }

    juce::AudioSource& source;
};

// Counts upward zero crossings, one for each cycle, so the result moves in steps of rate /
// samples: 4410 samples resolve 10 Hz, 2048 only 21.5.
double frequencyOf (const std::vector<float>& samples)
{
    int crossings = 0;
    for (size_t i = 1; i < samples.size(); ++i)
        crossings += samples[i - 1] < 0.0f && samples[i] >= 0.0f;
    return crossings * rate / double (samples.size());
}

juce::File writeTone (const TempFolder& folder, const char* name, double seconds)
{
    const juce::File file (folder.file (name));
    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    auto* format = formats.findFormatForFileExtension (file.getFileExtension());
    // The writer takes over the released stream and completes the file when it is destroyed, at
    // the end of this function.
    std::unique_ptr<juce::AudioFormatWriter> writer (
        format->createWriterFor (file.createOutputStream().release(), rate, 2, 16, {}, 0));
    juce::AudioBuffer<float> buffer (2, int (seconds * rate));
    for (int i = 0; i < buffer.getNumSamples(); ++i)
        for (int channel = 0; channel < 2; ++channel)
            buffer.setSample (channel, i, 0.25f + 0.25f * float (std::sin (i * 0.1))); // the FLAC writer shifts negative ones
    writer->writeFromAudioSampleBuffer (buffer, 0, buffer.getNumSamples());
    return file;
}

// A sound card that takes what it is given every few milliseconds.
struct FakeCard : juce::AudioIODevice
{
    FakeCard (std::atomic<float>& peak, const std::function<void()>& opening)
        : juce::AudioIODevice ("card", "fake"), peak (peak), opening (opening)
    {
    }
    // A std::thread that is still joinable when destroyed ends the program, so close has to join
    // it first.
    ~FakeCard() override { close(); }

    juce::StringArray getOutputChannelNames() override { return {"left", "right"}; }
    juce::StringArray getInputChannelNames() override { return {}; }
    juce::Array<double> getAvailableSampleRates() override { return {rate}; }
    juce::Array<int> getAvailableBufferSizes() override { return {512}; }
    int getDefaultBufferSize() override { return 512; }
    juce::String open (const juce::BigInteger&, const juce::BigInteger&, double, int) override
    {
        opening();
        isUp = true;
        return {};
    }
    void close() override
    {
        stop();
        isUp = false;
    }
    bool isOpen() override { return isUp; }
    void start (juce::AudioIODeviceCallback* callback) override
    {
        callback->audioDeviceAboutToStart (this);
        listener = callback;
        running = true;
        puller = std::thread (
            [this]
            {
                std::vector<float> left (512), right (512);
                float* outputs[] = {left.data(), right.data()};
                while (running)
                {
                    listener->audioDeviceIOCallbackWithContext (nullptr, 0, outputs, 2, 512, {});
                    for (const float sample : left)
                        peak = std::max (peak.load(), std::abs (sample));
                    // A block of 512 lasts 11.6 ms at 44100 Hz, so this card can run several times
                    // faster than real time. A file of 3 s takes 259 blocks.
                    juce::Thread::sleep (1);
                }
            });
    }
    void stop() override
    {
        if (! puller.joinable())
            return;
        running = false;
        // Joined before audioDeviceStopped, so that no block is still being filled when the
        // listener is told.
        puller.join();
        listener->audioDeviceStopped();
    }
    bool isPlaying() override { return running; }
    juce::String getLastError() override { return {}; }
    int getCurrentBufferSizeSamples() override { return 512; }
    double getCurrentSampleRate() override { return rate; }
    int getCurrentBitDepth() override { return 16; }
    juce::BigInteger getActiveOutputChannels() const override { return 3; }
    juce::BigInteger getActiveInputChannels() const override { return 0; }
    int getOutputLatencyInSamples() override { return 0; }
    int getInputLatencyInSamples() override { return 0; }

    std::atomic<float>& peak;
    std::function<void()> opening;
    bool isUp = false;
    std::atomic<bool> running{false};
    juce::AudioIODeviceCallback* listener = nullptr;
    std::thread puller;
};

struct FakeCards : juce::AudioIODeviceType
{
    FakeCards (std::atomic<float>& peak, std::function<void()> opening)
        : juce::AudioIODeviceType ("fake"), peak (peak), opening (std::move (opening))
    {
    }
    void scanForDevices() override {}
    juce::StringArray getDeviceNames (bool wantInputs) const override { return juce::StringArray (wantInputs ? "" : "card"); }
    int getDefaultDeviceIndex (bool) const override { return 0; }
    int getIndexOfDevice (juce::AudioIODevice*, bool) const override { return 0; }
    bool hasSeparateInputsAndOutputs() const override { return true; }
    juce::AudioIODevice* createDevice (const juce::String&, const juce::String&) override { return new FakeCard (peak, opening); }

    std::atomic<float>& peak;
    std::function<void()> opening;
};
}

TEST (Tone, RisesHoldsAndFades)
{
    AudioSoundCls tone;
    Ear ear (tone);
    tone.Play (100, false, 440.0, 100.0);
    const auto samples = ear.Hear (4410);
    // The amplitude rises by 0.001 a sample, so it is 0.01 here and reaches 1 at about sample
    // 1000.
    EXPECT_LT (std::abs (samples[10]), 0.011f);
    EXPECT_NEAR (frequencyOf (samples), 440.0, 10.0);
    EXPECT_GT (*std::max_element (samples.begin() + 1000, samples.end()), 0.999f);
    ear.Hear (1100);
    EXPECT_EQ (ear.Loudness (2000), 0.0f);
}

TEST (Tone, ValuesOutsideTheirRangeDoNoHarm)
{
    AudioSoundCls tone;
    Ear ear (tone);
    const auto heard = [&] (double frequency, double level)
    {
        tone.Play (50, false, frequency, level);
        // 50 ms are 2205 samples, so this hears the tone at its level; the 2000 after it cover the
        // fade, so that the next call starts from silence.
        const float peak = ear.Loudness (2200);
        ear.Hear (2000);
        return peak;
    };
    EXPECT_NEAR (heard (440.0, 150.0), 1.0f, 0.01f);
    EXPECT_EQ (heard (440.0, -20.0), 0.0f);
    // Each of these becomes a frequency of 0, whose phase stands still at sin 0, hence exact
    // silence.
    for (const double odd : {std::nan (""), (double) INFINITY, 1e300})
        EXPECT_EQ (heard (odd, 100.0), 0.0f);
    EXPECT_NEAR (heard (440.0, 50.0), 0.5f, 0.01f);
}

TEST (Tone, TheNextOneWaitsForTheFadeAndZeroEndsIt)
{
    AudioSoundCls tone;
    Ear ear (tone);
    tone.Play (0, false, 440.0, 100.0); // until it is ended
    EXPECT_GT (ear.Loudness (100000), 0.99f);
    tone.Play (1000, false, 880.0, 100.0);
    const auto change = ear.Hear (3000);
    for (size_t i = 1; i < change.size(); ++i)
        ASSERT_LT (std::abs (change[i] - change[i - 1]), 0.13f); // no click: 880 Hz at full level changes by 0.126
    EXPECT_NEAR (frequencyOf (ear.Hear (22050)), 880.0, 10.0);

    // The fade takes 1000 samples, and a duration of 0 leaves no tone waiting behind it.
    tone.Play (0, false, 440.0, 100.0);
    ear.Hear (1600);
    EXPECT_EQ (ear.Loudness (1000), 0.0f);
}

TEST (Tone, SirenSweepsToThreeTimesItsFrequency)
{
    AudioSoundCls tone;
    Ear ear (tone);
    // The sweep adds up to twice the step at 0.00001 a sample: at 440 Hz one way takes about 12500
    // samples, so 40 windows of 2048 hold about three rounds up and down.
    tone.Play (-1, true, 440.0, 100.0);
    double lowest = 1e9, highest = 0.0;
    for (int i = 0; i < 40; ++i)
    {
        const double now = frequencyOf (ear.Hear (2048));
        lowest = std::min (lowest, now);
        highest = std::max (highest, now);
    }
    EXPECT_NEAR (lowest, 450.0, 70.0);
    EXPECT_NEAR (highest, 1320.0, 90.0);
}

TEST (Sound, FilesAndToneSoundTogetherAndSettingsEmptyTheSlots)
{
    juce::ScopedJuceInitialiser_GUI toolkit;
    const TempFolder folder;
    std::atomic<float> peak{0.0f};
    std::promise<void> opened;
    SoundCls sound;
    // The future is shared because a std::function must be copyable and each new card waits on it.
    sound.createDeviceType = [&, card = opened.get_future().share()]
    { return std::make_unique<FakeCards> (peak, [card] { card.wait(); }); };
    EXPECT_FALSE (sound.Load (0, writeTone (folder, "early.wav", 0.1)));

    sound.Initialize(); // doesn't wait until the card has opened
    // If Initialize waited for the card, this line would not be reached and the test would hang.
    opened.set_value();
    sound.WaitUntilOpen();

    const char* names[] = {"a.wav", "b.aiff", "c.flac", "d.ogg"};
    for (int i = 0; i < 8; ++i)
        ASSERT_TRUE (sound.Load (i, writeTone (folder, names[i % 4], 3.0)));
    EXPECT_FALSE (sound.Load (7, juce::File (folder.write ("text.wav", "no sound at all"))));
    // A failed load also empties the slot, which held d.ogg.
    EXPECT_FALSE (sound.Slot (7).IsLoaded());
    for (const auto& [name, chunk, channels] :
         {std::tuple{"many.wav", "fmt ", std::string ("\x60\x02", 2)}, {"none.aiff", "COMM", std::string (2, '\0')}})
    {
        auto file = TempFolder::read (writeTone (folder, name, 0.1).getFullPathName().toStdString());
        // The channel count follows the chunk's name and size, 8 bytes, and in a WAV also the 2
        // bytes of the format tag. The values make 608 channels in one file and none in the other.
        const size_t place = file.find (chunk) + (chunk[0] == 'f' ? 10 : 8);
        EXPECT_FALSE (sound.Load (7, juce::File (folder.write (name, file.replace (place, 2, channels))))) << name;
    }
    auto silent = TempFolder::read (writeTone (folder, "bits.aiff", 0.1).getFullPathName().toStdString());
    // Skips the name, the size, 2 bytes of channels and 4 of frames.
    silent.replace (silent.find ("COMM") + 14, 2, std::string (2, '\0')); // bits of a sample
    EXPECT_FALSE (sound.Load (7, juce::File (folder.write ("bits.aiff", silent))));
    auto cut = TempFolder::read (writeTone (folder, "cut.wav", 0.1).getFullPathName().toStdString());
    cut.replace (cut.find ("data"), 8, std::string ("smpl\0\0\0\x7f", 8)); // longer than the file
    EXPECT_FALSE (sound.Load (7, juce::File (folder.write ("cut.wav", cut))));
    // The size 0xfffffff8 plus the 8 bytes of the chunk's header wraps to 0 in 32 bits, so a
    // reader that just adds them stays in place.
    const std::string endless ("RIFF\0\0\0\0WAVEabcd\xf8\xff\xff\xff", 20); // whose next chunk would be the same
    EXPECT_FALSE (sound.Load (7, juce::File (folder.write ("endless.wav", endless))));
    // 8 channels of 6400 bits, and a sample of 65 bits: the toolkit read the one for ever and ended the program with the other.
    const std::string wide (
        "FORM\0\0\0\x2e"
        "AIFFCOMM\0\0\0\x12\0\x08\0\0\0\x64\x19\0\x40\x0e\xac\x44\0\0\0\0\0\0SSND\0\x09\xc4\0\0\0\0\0\0\0\0\0",
        54);
    EXPECT_FALSE (sound.Load (7, juce::File (folder.write ("wide.aiff", wide))));
    // The letter A is the byte 65, the bits of a sample. The length is given because the text
    // holds zeros, at the first of which the string would otherwise end.
    const std::string odd ("RIFF\x24\0\0\0WAVEfmt \x10\0\0\0\1\0\1\0\xff\xff\xff\xff\0\0\0\x80\2\0A\0data\0\0\0\0", 44);
    EXPECT_FALSE (sound.Load (7, juce::File (folder.write ("odd.wav", odd))));
    // What else is in a file is not looked at, as a thousand lists that each claim 65,535 markers.
    auto marked = TempFolder::read (writeTone (folder, "marked.aiff", 0.1).getFullPathName().toStdString());
    // Each chunk of 10 bytes claims 0xffff markers and holds none; they go before the sound, so a
    // reader has to pass them.
    std::string marks;
    for (int i = 0; i < 900; ++i)
        marks += std::string ("MARK\0\0\0\2\xff\xff", 10);
    EXPECT_TRUE (sound.Load (7, juce::File (folder.write ("marked.aiff", marked.insert (marked.find ("SSND"), marks)))));
    EXPECT_EQ (peak, 0.0f);

    for (int i = 0; i < 7; ++i)
        sound.Slot (i).Play();
    sound.Tone().Play (100, false, 440.0, 20.0);
    // One file peaks near 0.5 and the tone at 0.2, so passing 2.0 takes at least four files at
    // once. The limit of 20000 rounds makes a failure end rather than hang.
    for (int i = 0; i < 20000 && peak < 2.0f; ++i)
        juce::Thread::sleep (1);
    EXPECT_GT (peak, 2.0f); // more than any one of them
    for (int i = 0; i < 20000 && sound.Slot (0).IsPlaying(); ++i)
        juce::Thread::sleep (1);
    EXPECT_FALSE (sound.Slot (0).IsPlaying());

    for (int i = 0; i < 10; ++i)
    {
        sound.Slot (i % 7).Play();
        sound.Initialize();
    }
    for (int i = 0; i < 8; ++i)
        EXPECT_FALSE (sound.Slot (i).IsLoaded());
    sound.Shutdown();
    EXPECT_FALSE (sound.Load (0, writeTone (folder, "late.wav", 0.1)));
    sound.Slot (0).Play();
}

// Has no expectations of its own: it fails by a crash or a hang.
TEST (Sound, EverybodyAtOnce)
{
    juce::ScopedJuceInitialiser_GUI toolkit;
    const TempFolder folder;
    const auto file = writeTone (folder, "a.wav", 0.05);
    std::atomic<float> peak{0.0f};
    SoundCls sound;
    sound.createDeviceType = [&] { return std::make_unique<FakeCards> (peak, [] { juce::Thread::sleep (1); }); };
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back (
            [&, t]
            {
                for (int i = 0; i < 100; ++i)
                {
                    const int slot = (i + t) % SoundCls::slotCount;
                    sound.Load (slot, file);
                    sound.Slot (slot).Play();
                    // Every third round has a duration of 0, which ends the tone or, in silence,
                    // starts an endless one.
                    sound.Tone().Play (i % 3, i % 2 == 0, 100.0 * i, 50.0);
                    sound.Slot (slot + 1 < SoundCls::slotCount ? slot + 1 : 0).Stop();
                    if (t == 0 && i % 10 == 0)
                        sound.Initialize();
                }
            });
    for (auto& thread : threads)
        thread.join();
    sound.Shutdown();
}
