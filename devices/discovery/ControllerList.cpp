/*
 * Keeps a list of controllers up to date on a thread of its own. Start() ends an earlier search,
 * puts the simulator in the list and launches Run() with a copy of the settings it needs. Each
 * round of Run() asks USB, then the network, builds a new list and swaps it in under the lock,
 * where GetFound() copies it. Stop() wakes the thread from its pause and waits for it, so a round
 * under way is finished first.
 */
#include "devices/discovery/ControllerList.h"

#include "core/Clock.h"
#include "devices/discovery/NetEnum.h"
#include "devices/discovery/UsbEnum.h"
#include "settings/Settings.h"

namespace
{
// By kind, then by the ports.
bool isBefore (const ControllerInfo& a, const ControllerInfo& b)
{
    const auto kind = [] (const ControllerInfo& each) { return std::make_pair (each.connectionType, each.model); };
    return kind (a) != kind (b) ? kind (a) < kind (b) : UsbEnumCls::IsBefore (a, b);
}

// Those that answered lately. One that is asked again is the same when it says the same.
void addAnswers (std::vector<ControllerInfo>& known, const std::vector<ControllerInfo>& answers)
{
    constexpr double forgotten = 1000; // ms
    const double now = Clock::Milliseconds();
    for (auto answer : answers)
    {
        answer.lastSeenMs = now;
        const auto same = [&] (const ControllerInfo& each)
        {
            // The name of a network entry holds its addresses. A controller that gets another IP
            // address is therefore a new entry, and the old one drops out after a second.
            return each.name == answer.name && each.serialNumber == answer.serialNumber && each.model == answer.model &&
                   each.uniqueId == answer.uniqueId;
        };
        const auto found = std::find_if (known.begin(), known.end(), same);
        if (found != known.end())
            *found = answer;
        else
            known.push_back (answer);
    }
    // Comes after the update, so whoever has just answered stays. Others may miss rounds for a
    // second, and one lost datagram doesn't make an entry flicker.
    known.erase (std::remove_if (known.begin(), known.end(),
                                 [=] (const ControllerInfo& each) { return now - each.lastSeenMs > forgotten; }),
                 known.end());
}
}

ControllerListCls::~ControllerListCls()
{
    Stop();
}

void ControllerListCls::Stop()
{
    {
        const std::lock_guard<std::mutex> guard (lock);
        // Set under the lock, so it can't fall between Run()'s test of it and its going to sleep,
        // where the wake-up would be lost.
        ending = true;
    }
    end.notify_all();
    if (thread.joinable())
        thread.join();
}

void ControllerListCls::Start (const SettingsStruct& settings)
{
    // The old thread has to be gone before ending is reset, or it would run on. Assigning to a
    // std::thread that is still joinable would also end the program.
    Stop();
    ending = false;
    found = {ControllerInfo()}; // the simulator
    const Search search{settings.connectionTypeUSB != 0, settings.connectionTypeNetwork != 0, settings.connectionPort,
                        uint32_t (settings.connectionAdapterIP)};
    if (search.usb || search.network)
        thread = std::thread ([=] { Run (search); });
}

std::vector<ControllerInfo> ControllerListCls::GetFound()
{
    const std::lock_guard<std::mutex> guard (lock);
    return found;
}

void ControllerListCls::Run (const Search& search)
{
    constexpr std::chrono::milliseconds pause (250);
    std::unique_ptr<NetEnumCls> network;
    if (search.network)
        network = std::make_unique<NetEnumCls> (search.port, search.adapter);
    if (network != nullptr && ! network->IsOpen())
    {
        tell ("|!No controllers are looked for in the network: UDP port " + juce::String (search.port) + " can't be opened.");
        // The search on USB goes on alone.
        network = nullptr;
    }
    std::vector<ControllerInfo> answered, onUsb;
    for (;;)
    {
        std::vector<ControllerInfo> now{ControllerInfo()};
        if (search.usb)
        {
            onUsb = UsbEnumCls::FindControllers (onUsb);
            now.insert (now.end(), onUsb.begin(), onUsb.end());
            // Sorts the simulator and the USB entries only; network entries follow in the order of
            // their first answer.
            std::sort (now.begin(), now.end(), isBefore);
        }
        if (network != nullptr)
            addAnswers (answered, network->Ask());
        now.insert (now.end(), answered.begin(), answered.end());

        // Taken only after the slow searches, so GetFound() never waits for a device.
        std::unique_lock<std::mutex> guard (lock);
        found = std::move (now);
        // Gives the lock free while it waits. It returns false after the pause, which starts the
        // next round, and true as soon as ending is set.
        if (end.wait_for (guard, pause, [this] { return ending; }))
            return;
    }
}
