#include "sound/SoundSlot.h"

using Guard = juce::ScopedLock;

struct AudioPlayerCls::Stream
{
    static constexpr int samplesAhead = 0x8000, channels = 2;

    Stream (juce::AudioFormatReader* reader, juce::TimeSliceThread& readAhead)
        : file (reader, true), buffer (&file, readAhead, false, samplesAhead, channels), resampler (&buffer, false, channels)
    {
    }

    void Prepare (int blockSize, double sampleRate)
    {
        resampler.setResamplingRatio (file.getAudioFormatReader()->sampleRate / sampleRate);
        resampler.prepareToPlay (blockSize, sampleRate);
    }

    juce::AudioFormatReaderSource file;
    juce::BufferingAudioSource buffer;
    juce::ResamplingAudioSource resampler;
};

// The toolkit makes room for all that a chunk claims to hold. Only the samples may claim more than there is: they are read as
// they are played.
static bool holdsItsChunks (const juce::File& file)
{
    juce::FileInputStream in (file);
    if (! in.openedOk())
        return false;
    const auto readId = [&in]
    {
        char id[5] = {};
        in.read (id, 4);
        return juce::String (id);
    };
    const auto kind = readId();
    const bool isAiff = kind == "FORM";
    if (! isAiff && kind != "RIFF" && kind != "RF64")
        return true;
    const auto length = in.getTotalLength();
    constexpr int chunkHead = 8;
    for (juce::int64 next = 12; next + chunkHead <= length;)
    {
        in.setPosition (next);
        const auto id = readId();
        const auto size = juce::int64 (juce::uint32 (isAiff ? in.readIntBigEndian() : in.readInt()));
        next += chunkHead + size + (size & 1);
        if (next - (size & 1) > length)
            return id == "data" || id == "SSND";
    }
    return true;
}

AudioPlayerCls::AudioPlayerCls() = default;
AudioPlayerCls::~AudioPlayerCls() = default;

bool AudioPlayerCls::Load (const juce::File& file, juce::AudioFormatManager& formats, juce::TimeSliceThread& readAhead)
{
    const Guard change (changing);
    Unload();
    if (! holdsItsChunks (file))
        return false;
    std::unique_ptr<juce::AudioFormatReader> reader (formats.createReaderFor (file));
    constexpr int mostChannels = 8; // the toolkit takes whatever a header claims
    constexpr double highestRate = 768000.0;
    if (reader == nullptr || ! (reader->sampleRate > 0.0 && reader->sampleRate <= highestRate) ||
        ! juce::isPositiveAndNotGreaterThan (int (reader->numChannels) - 1, mostChannels - 1) || reader->bitsPerSample == 0 ||
        reader->bitsPerSample % 8 != 0 || reader->lengthInSamples <= 0)
        return false;
    auto loaded = std::make_unique<Stream> (reader.release(), readAhead);
    const auto [block, rate] = [this]
    {
        const Guard guard (lock);
        return std::pair (blockSize, sampleRate);
    }();
    if (rate > 0.0)
        loaded->Prepare (block, rate); // reads the begin of the file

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
