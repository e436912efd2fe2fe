/*
 * Mixes a tone and the sound slots by giving each a player of its own on one device manager.
 * Initialize sets the manager up in the caller's thread and leaves the opening to OpenDevices;
 * requested counts the calls, and opened is the count last served. Shutdown ends that thread
 * before it touches the manager. One mutex guards the slots, another the counters, and no method
 * holds both at once.
 */
#include "sound/Sound.h"

#include "sound/SoundFile.h"

SoundCls::SoundCls()
{
    formats.registerBasicFormats();
    players[0].setSource (&tone);
    // Player 0 is the tone's, so slot 0 plays on player 1 and slot 7 on player 8.
    for (size_t i = 0; i < slots.size(); ++i)
        players[i + 1].setSource (&slots[i]);
}

SoundCls::~SoundCls()
{
    Shutdown();
    for (auto& player : players)
        player.setSource (nullptr);
}

void SoundCls::Initialize()
{
    {
        const std::lock_guard<std::mutex> guard (loading);
        if (! readAhead.isThreadRunning())
            readAhead.startThread (juce::Thread::Priority::high);
        for (auto& slot : slots)
            slot.Unload();
    }
    const std::lock_guard<std::mutex> guard (lock);
    up = true;
    ++requested;
    if (! opener.joinable())
    {
        // Not by the opener: some versions of the toolkit look for MIDI devices here, and two threads must not do that at once.
        devices = std::make_unique<juce::AudioDeviceManager>();
        if (createDeviceType)
            devices->addAudioDeviceType (createDeviceType());
        tone.Reset();
        for (auto& player : players)
            devices->addAudioCallback (&player);
        opener = std::thread ([this] { OpenDevices(); });
    }
    changed.notify_all();
}

void SoundCls::OpenDevices()
{
    std::unique_lock<std::mutex> guard (lock);
    while (up)
    {
        const int request = requested;
        if (request != opened)
        {
            // Initialize needs the lock and must not wait for the card. If requested goes from 1
            // to 3 meanwhile, opened becomes 1, the wait below returns at once and one more
            // opening serves both calls.
            guard.unlock();
            juce::RuntimePermissions::request (juce::RuntimePermissions::recordAudio, [this] (bool granted)
                                               { devices->initialise (granted ? 2 : 0, 2, nullptr, true); });
            guard.lock();
            opened = request;
            changed.notify_all();
        }
        changed.wait (guard, [this] { return ! up || requested != opened; });
    }
}

void SoundCls::WaitUntilOpen()
{
    std::unique_lock<std::mutex> guard (lock);
    // Tells that the work is done, not that a card is open. Before the first Initialize and after
    // Shutdown it returns at once.
    changed.wait (guard, [this] { return ! up || requested == opened; });
}

void SoundCls::Shutdown()
{
    {
        const std::lock_guard<std::mutex> guard (lock);
        up = false;
        changed.notify_all();
    }
    // Joined without the lock, which the thread needs to leave its loop. An opening under way is
    // waited for.
    if (opener.joinable())
        opener.join();

    if (devices != nullptr)
        for (auto& player : players)
            devices->removeAudioCallback (&player);
    devices = nullptr;

    const std::lock_guard<std::mutex> guard (loading);
    for (auto& slot : slots)
        slot.Unload();
    readAhead.stopThread (-1);
    tone.Reset();
}

bool SoundCls::Load (int slot, const juce::File& file)
{
    auto reader = openSound (file, formats); // a disk that hangs must not hold up Shutdown
    // The slot must be 0 to 7, as Slot doesn't check it. After Shutdown the thread is stopped and
    // the file is refused.
    const std::lock_guard<std::mutex> guard (loading);
    return readAhead.isThreadRunning() && Slot (slot).Load (std::move (reader), readAhead);
}
