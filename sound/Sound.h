#pragma once

#include "sound/SoundSlot.h"
#include "sound/Tone.h"

#include <juce_audio_devices/juce_audio_devices.h>

#include <array>
#include <condition_variable>
#include <mutex>
#include <thread>

// The sound card: one tone and eight sound files, mixed. Opening a card can take seconds, so a thread of its own does it;
// until then, and without any card, everything is silent and works.
class SoundCls
{
public:
    static constexpr int slotCount = 8;

    SoundCls();
    ~SoundCls();

    // Opens the system's card, again when it was open, and empties the slots. Returns at once.
    void Initialize();
    // Silence, until the next Initialize.
    void Shutdown();
    // Until the last Initialize has done its work.
    void WaitUntilOpen();

    AudioSoundCls& Tone() { return tone; }
    AudioPlayerCls& Slot (int index) { return slots[size_t (index)]; }
    bool Load (int slot, const juce::File& file);

    // Before Initialize: in place of the system's cards. For tests.
    std::function<std::unique_ptr<juce::AudioIODeviceType>()> createDeviceType;

private:
    void OpenDevices();

    juce::AudioFormatManager formats;
    juce::TimeSliceThread readAhead{"Kestrovan Audio"};
    AudioSoundCls tone;
    std::array<AudioPlayerCls, slotCount> slots;
    std::array<juce::AudioSourcePlayer, slotCount + 1> players;

    std::unique_ptr<juce::AudioDeviceManager> devices; // while the opener runs, only that thread uses them

    std::mutex lock; // guards the three below
    std::condition_variable changed;
    bool up = false;
    int requested = 0, opened = 0;
    std::mutex loading; // held while a slot is filled: Shutdown waits for it
    std::thread opener;
};
