#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

// A sound file that plays from its beginning when asked to. It is streamed, not loaded. Any thread; none waits for the device.
class AudioPlayerCls : public juce::AudioSource
{
public:
    AudioPlayerCls();
    ~AudioPlayerCls() override;

    // False without a reader: then the slot is empty.
    bool Load (std::unique_ptr<juce::AudioFormatReader> reader, juce::TimeSliceThread& readAhead);
    void Unload();
    void Play();
    void Stop();
    bool IsPlaying() const { return playing; }
    bool IsLoaded() const;

    void prepareToPlay (int samplesPerBlock, double rate) override;
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

private:
    struct Stream;

    juce::CriticalSection changing; // one load, start or stop at a time
    juce::CriticalSection lock;     // guards stream, blockSize and sampleRate; held for each block of sound
    std::unique_ptr<Stream> stream;
    int blockSize = 0;
    double sampleRate = 0.0;
    std::atomic<bool> playing{false};
    bool silent = true; // the audio callback's own
};
