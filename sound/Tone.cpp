/*
 * Generates a sine tone sample by sample, with a linear rise and fade and, for a siren, a
 * frequency that sweeps up and down. Play and Stop only leave a request and flags under a spin
 * lock; the callback picks them up at the start of a block. Unless Reset cuts it off, a sounding
 * tone fades to zero before the callback copies the waiting request and starts it.
 */
#include "sound/Tone.h"

#include <cmath>

using Guard = juce::SpinLock::ScopedLockType;

namespace
{
constexpr float fullCircle = 6.2831855f;
constexpr float fadePerSample = 0.001f;
constexpr float sweepPerSample = 0.00001f;

// Checked after narrowing, because 1e300 is finite as a double but infinite as a float.
float finiteOrZero (double value)
{
    const auto narrow = (float) value;
    return std::isfinite (narrow) ? narrow : 0.0f;
}
}

void AudioSoundCls::Play (int durationMs, bool siren, double frequency, double levelPercent)
{
    const Guard guard (lock);
    if (sounding || waiting)
    {
        // Set only if a tone sounds; one that merely waits is replaced, or dropped by a duration
        // of 0.
        ending = sounding;
        waiting = durationMs != 0;
        if (durationMs == 0)
            return;
    }
    next = {durationMs, siren, finiteOrZero (frequency), juce::jlimit (0.0f, 1.0f, finiteOrZero (levelPercent / 100.0))};
    waiting = true;
}

void AudioSoundCls::Stop()
{
    const Guard guard (lock);
    waiting = false;
    ending = sounding;
}

void AudioSoundCls::Reset()
{
    const Guard guard (lock);
    waiting = sounding = ending = false;
}

void AudioSoundCls::prepareToPlay (int, double rate)
{
    sampleRate = rate;
    step = (float) (tone.frequency * juce::MathConstants<double>::twoPi / sampleRate);
}

void AudioSoundCls::Start (const Request& request)
{
    tone = request;
    endless = tone.durationMs <= 0;
    samplesLeft = (juce::int64) (tone.durationMs * sampleRate / 1000.0);
    step = (float) (tone.frequency * juce::MathConstants<double>::twoPi / sampleRate);
    amplitude = sweep = 0.0f;
    sweepDown = fading = false;
    phase = 0.0f;
}

void AudioSoundCls::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    info.clearActiveBufferRegion();
    {
        const Guard guard (lock);
        if (! sounding && waiting)
        {
            Start (next);
            sounding = true;
            waiting = false;
        }
        if (! sounding)
            return;
        fading = fading || ending;
        ending = false;
    }

    // The sweep turns once it leaves the range from 0 to twice the step: a siren of 440 Hz climbs
    // to about 1320 and back.
    if (sweep < 0.0f)
        sweepDown = false;
    else if (sweep > 2.0f * step)
        sweepDown = true;

    const int channels = info.buffer->getNumChannels();
    for (int i = info.startSample; i < info.startSample + info.numSamples; ++i)
    {
        const float sample = NextSample();
        for (int channel = 0; channel < channels; ++channel)
            info.buffer->setSample (channel, i, sample);
    }

    if (fading && amplitude <= 0.0f)
    {
        const Guard guard (lock);
        sounding = ending = false;
    }
}

float AudioSoundCls::NextSample()
{
    const float sample = amplitude * std::sin (phase);
    phase = std::fmod (phase + step + sweep, fullCircle);
    if (tone.siren)
        sweep += sweepDown ? -sweepPerSample : sweepPerSample;

    fading = fading || (! endless && --samplesLeft < 0);
    // From full level the fade takes 1000 samples, about 23 ms at 44100 Hz.
    if (fading)
        amplitude = std::max (0.0f, amplitude - fadePerSample);
    else
        amplitude = std::min (tone.level, amplitude + fadePerSample);
    return sample;
}
