/*
 * Streams one sound file to the audio callback through a chain of three sources: the file's
 * reader, a buffer that another thread fills ahead, and a resampler to the device's rate. Load
 * builds and fills a new chain without holding the lock that the callback needs, then moves it in;
 * Unload swaps it out. Play rewinds the chain and sets a flag, Stop clears the flag, and the
 * callback compares it with the state of its last block to fade out.
 */
#include "sound/SoundSlot.h"

using Guard = juce::ScopedLock;

struct AudioPlayerCls::Stream
{
    static constexpr int samplesAhead = 0x8000, channels = 2;

    Stream (juce::AudioFormatReader* reader, juce::TimeSliceThread& readAhead)
        : file (reader, true), buffer (&file, readAhead, false, samplesAhead, channels, false),
          resampler (&buffer, false, channels)
    {
    }

    void Prepare (int blockSize, double sampleRate)
    {
        // Input samples for each output sample: a file of 48000 Hz on a device of 44100 gives
        // about 1.088.
        resampler.setResamplingRatio (file.getAudioFormatReader()->sampleRate / sampleRate);
        resampler.prepareToPlay (blockSize, sampleRate);
    }

    // The order matters: each source reads from the one declared before it, and members are
    // destroyed in reverse.
    juce::AudioFormatReaderSource file;
    juce::BufferingAudioSource buffer;
    juce::ResamplingAudioSource resampler;
};

AudioPlayerCls::AudioPlayerCls() = default;
AudioPlayerCls::~AudioPlayerCls() = default;

bool AudioPlayerCls::Load (std::unique_ptr<juce::AudioFormatReader> reader, juce::TimeSliceThread& readAhead)
{
    const Guard change (changing);
    Unload();
    if (reader == nullptr)
        return false;
    auto loaded = std::make_unique<Stream> (reader.release(), readAhead);
    // A copy, so that the wait below runs without the lock; the device may change meanwhile, hence
    // the second check.
    const auto [block, rate] = [this]
    {
        const Guard guard (lock);
        return std::pair (blockSize, sampleRate);
    }();
    if (rate > 0.0)
    {
        loaded->Prepare (block, rate);
        constexpr int longestWait = 2000; // for the beginning of the file
        loaded->buffer.waitForNextAudioBlockReady ({nullptr, 0, Stream::samplesAhead / 2}, longestWait);
    }

    const Guard guard (lock);
    if (rate != sampleRate || block != blockSize)
        loaded->Prepare (blockSize, sampleRate);
    stream = std::move (loaded);
    return true;
}

void AudioPlayerCls::Unload()
{
    const Guard change (changing);
    playing = false;
    std::unique_ptr<Stream> old; // its end waits for the read-ahead, and must not hold up the device
    // Declared after old, so it is released before old is destroyed.
    const Guard guard (lock);
    old.swap (stream);
}

void AudioPlayerCls::Play()
{
    const Guard change (changing);
    const Guard guard (lock);
    if (stream == nullptr)
        return;
    stream->buffer.setNextReadPosition (0);
    stream->resampler.flushBuffers();
    playing = true;
}

void AudioPlayerCls::Stop()
{
    playing = false;
}

bool AudioPlayerCls::IsLoaded() const
{
    const Guard guard (lock);
    return stream != nullptr;
}

void AudioPlayerCls::prepareToPlay (int samplesPerBlock, double rate)
{
    const Guard guard (lock);
    blockSize = samplesPerBlock;
    sampleRate = rate;
    if (stream != nullptr)
        stream->Prepare (blockSize, sampleRate);
}

void AudioPlayerCls::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    info.clearActiveBufferRegion();
    const Guard guard (lock);
    const bool last = ! playing && ! silent;
    silent = ! playing;
    if (stream == nullptr || (silent && ! last))
        return;

    stream->resampler.getNextAudioBlock (info);
    if (last) // stopped since the last block
    {
        // With 512 samples the first 256 ramp down and the rest is cleared; a block of 100 fades
        // within its 100.
        constexpr int fade = 256;
        const int length = juce::jmin (fade, info.numSamples);
        for (int channel = 0; channel < info.buffer->getNumChannels(); ++channel)
        {
            info.buffer->applyGainRamp (channel, info.startSample, length, 1.0f, 0.0f);
            info.buffer->clear (channel, info.startSample + length, info.numSamples - length);
        }
    }
    else if (stream->buffer.getNextReadPosition() > stream->buffer.getTotalLength())
    {
        playing = false;
        silent = true;
    }
}
