#include "core/Permission.h"

#include "core/Clock.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>
#include <utility>

namespace
{
constexpr double never = -std::numeric_limits<double>::infinity();

std::mutex lock; // guards what the threads of a script share: a stop, and whom it leaves his permission, are one step
std::atomic<int> stopCount{0};
std::atomic<int> pauseCount{0};
std::atomic<int> endCount{0};
std::atomic<int> haltCount{0};       // of those who go on by themselves
std::atomic<double> lastStop{never}; // s
std::atomic<double> lastPause{never};
std::atomic<double> lastEnd{never};
std::atomic<double> lastHalt{never};  // when its key went down
std::atomic<double> lastPress{never}; // the same of the key or button that was handled last, be it as it went up
thread_local Permission* ofThread = nullptr;
thread_local Permission* ofPress = nullptr;
thread_local int waiting = 0;
thread_local std::shared_ptr<Permission> ofScript;

Permission* current()
{
    return ofThread != nullptr ? ofThread : ofPress;
}

// A window takes the key as it goes up. So soon behind it nobody answers.
bool isLastPressStop()
{
    return lastPress <= lastHalt + Permission::reaction;
}

// Guarded by the lock: others share that of a script.
Permission* currentOrScripts()
{
    return current() != nullptr ? current() : ofScript.get();
}
}

Permission::Permission() : stops (stopCount), pauses (pauseCount), ends (endCount), halts (haltCount) {}

Permission Permission::Current()
{
    auto permission = OfPart();
    permission.whole = nullptr;
    return permission;
}

Permission Permission::OfPart()
{
    const auto* permission = current();
    return permission != nullptr ? *permission : ofScript != nullptr ? OfPart (ofScript) : Permission();
}

Permission Permission::OfPart (const std::shared_ptr<Permission>& script)
{
    const std::lock_guard<std::mutex> guard (lock);
    auto part = *script;
    part.whole = script;
    part.pauses = pauseCount; // it goes on behind them
    part.end = std::numeric_limits<double>::infinity();
    part.late = false;
    part.goesOn = true;
    return part;
}

void Permission::SetScript (std::shared_ptr<Permission> script)
{
    ofScript = std::move (script);
}

Permission Permission::None()
{
    Permission none;
    --none.stops;
    return none;
}

void Permission::Arrive (double since)
{
    constexpr double atOnce = 0.25; // s
    late = late || Clock::Seconds() - (std::isinf (since) ? asked : since) > atOnce;
}

double Permission::GetMoment() const
{
    return goesOn ? Clock::Seconds() : std::min (asked, Clock::Seconds());
}

void Permission::SetPress (Permission* press)
{
    ofPress = press;
    if (press != nullptr)
        lastPress = press->pressed;
}

Permission Permission::For (double seconds, double asked)
{
    Permission limited;
    limited.stops -= lastStop >= asked ? 1 : 0;
    limited.pauses -= lastPause >= asked ? 1 : 0;
    limited.ends -= lastEnd >= asked ? 1 : 0;
    limited.halts -= lastHalt >= asked ? 1 : 0;
    limited.asked = std::min (asked, Clock::Seconds());
    limited.end = limited.asked + seconds;
    return limited;
}

Permission Permission::ForPress (double made, double begun, double shown)
{
    auto permission = For (std::numeric_limits<double>::infinity(), made);
    permission.pressed = begun;
    permission.shown = shown;
    return permission;
}

Permission Permission::ForLater (double seconds) const
{
    auto later = *this;
    later.asked = GetMoment();
    later.end = std::min (end, Clock::Seconds() + seconds);
    later.goesOn = false;
    return later;
}

Permission Permission::Begun() const
{
    auto begun = *this;
    if (MayMove())
    {
        begun.end = std::numeric_limits<double>::infinity();
        begun.late = false;
        begun.acted = true;
    }
    return begun;
}

bool Permission::IsValid() const
{
    const std::lock_guard<std::mutex> guard (lock);
    return stops == stopCount && ends >= endCount && (halts == haltCount || questions > 0);
}

bool Permission::IsStopped() const
{
    const std::lock_guard<std::mutex> guard (lock);
    return stops != stopCount || ends < endCount;
}

bool Permission::MayMove() const
{
    return IsValid() && pauses == pauseCount && Clock::Seconds() <= end;
}

bool Permission::MaySendOn (double rest, double mover) const
{
    if (std::isinf (pressed))
        return rest <= asked || acted ||
               goesOn; // it was meant for the halt of that time, but a script knows the machine as it is
    if (rest <= asked)
        return pressed - std::max (rest, shown) >= reaction;
    // It has come to rest since. A script that has been at work for a while may know, but not the second of two quick presses.
    return acted || std::min (Clock::Seconds() - asked, std::abs (pressed - mover)) >= reaction;
}

void Permission::Act()
{
    const std::lock_guard<std::mutex> guard (lock);
    for (auto* own = currentOrScripts(); own != nullptr; own = own->whole.get())
        own->acted = true;
}

void Permission::StopGoingOn()
{
    lastHalt = ofPress != nullptr ? ofPress->pressed : Clock::Seconds();
    ++haltCount;
}

bool Permission::GoOn()
{
    const std::lock_guard<std::mutex> guard (lock);
    const bool isLeft = halts != haltCount && isLastPressStop();
    halts = haltCount;
    return ! isLeft;
}

void Permission::Stop()
{
    Act();
    const std::lock_guard<std::mutex> guard (lock);
    lastStop = Clock::Seconds(); // first: who takes the new number finds it
    const int before = stopCount++;
    for (auto* own = currentOrScripts(); own != nullptr; own = own->whole.get())
        if (own->stops == before) // it was up to date, and stays so
            own->stops = before + 1;
}

void Permission::Pause()
{
    Act();
    lastPause = Clock::Seconds();
    const int before = pauseCount++;
    if (auto* own = current(); own != nullptr && own->pauses == before)
        own->pauses = before + 1;
}

/** It stays a part of the same script. */
void Permission::Take (const Permission& other)
{
    auto script = std::move (whole);
    const int open = questions;
    *this = other;
    whole = std::move (script);
    questions = open;
}

void Permission::Release()
{
    Stop(); // for all who asked earlier
    const std::lock_guard<std::mutex> guard (lock);
    for (auto* own = currentOrScripts(); own != nullptr; own = own->whole.get())
        if (own->ends >= endCount) // else somebody else's was in force meanwhile, and takes his right for good
            own->ends = endCount + 1;
}

void Permission::EndEStop (bool releasedHere)
{
    const std::lock_guard<std::mutex> guard (lock);
    lastEnd = Clock::Seconds();
    endCount += releasedHere ? 1 : 2; // who has released has counted the first one
}

void Permission::TakeBack (const Permission& copy)
{
    if (auto* permission = current())
        permission->Take (copy);
}

void Permission::Leave (Permission& script)
{
    const std::lock_guard<std::mutex> guard (lock);
    if (ofThread != nullptr)
    {
        ofThread->stops = script.stops;
        ofThread->ends = script.ends;
        ofThread->halts = script.halts;
    }
    script.whole = nullptr;
}

void Permission::Renew (const Permission& answer)
{
    const std::lock_guard<std::mutex> guard (lock);
    if (answer.stops != stopCount)
        return; // a stop has come since
    for (auto* own = currentOrScripts(); own != nullptr; own = own->whole.get())
        own->Take (answer);
}

Permission::Question::Question() : before (haltCount)
{
    const std::lock_guard<std::mutex> guard (lock);
    for (auto* own = currentOrScripts(); own != nullptr; own = own->whole.get())
        ++own->questions;
}

Permission::Question::~Question()
{
    const bool isLeft = haltCount != before && isLastPressStop();
    const std::lock_guard<std::mutex> guard (lock);
    for (auto* own = currentOrScripts(); own != nullptr; own = own->whole.get())
    {
        --own->questions;
        own->halts = haltCount;
        own->stops -= isLeft ? 1 : 0; // as if there had been one
    }
}

int Permission::CountWaiting()
{
    return waiting;
}

Permission::Scope::Scope (Permission* permission) : previous (std::exchange (ofThread, permission)), waits (permission == nullptr)
{
    waiting += waits ? 1 : 0;
}

Permission::Scope::~Scope()
{
    waiting -= waits ? 1 : 0;
    ofThread = previous;
}
