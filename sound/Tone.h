#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

// Beeps and sirens. Any thread may ask for a tone and never waits; the audio callback ends the one that sounds softly, then
// starts the next.
class AudioSoundCls : public juce::AudioSource
{
public:
    // Ends what sounds. A duration of 0 only does that; when all is silent, it starts a tone that lasts until it is ended.
    void Play (int durationMs, bool siren, double frequency, double levelPercent);
    void Stop();
    // Ends all tones at once, without a fade. Those that were asked for before a device was open don't sound later.
    void Reset();

    void prepareToPlay (int samplesPerBlock, double rate) override;
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

private:
    struct Request
    {
        int durationMs = 0; // not above 0: until it is stopped
        bool siren = false;
        float frequency = 0.0f;
        float level = 0.0f;
    };

    void Start (const Request& request);
    float NextSample();

    juce::SpinLock lock; // guards the four below; held for a few instructions only
    Request next;
    bool waiting = false; // next has not started yet
    bool sounding = false;
    bool ending = false;

    // The audio callback's own
    double sampleRate = 44100.0;
    Request tone;
    juce::int64 samplesLeft = 0; // until the fade
    bool endless = false;
    bool fading = false;
    float phase = 0.0f; // radians
    float step = 0.0f;  // radians per sample
    float sweep = 0.0f; // what a siren adds to the step
    bool sweepDown = false;
    float amplitude = 0.0f;
};
