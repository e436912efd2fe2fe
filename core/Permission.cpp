#include "core/Permission.h"

#include "core/Clock.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

namespace
{
constexpr double never = -std::numeric_limits<double>::infinity();

std::atomic<int> stopCount{0};
std::atomic<int> pauseCount{0};
std::atomic<double> lastStop{never}; // s
std::atomic<double> lastPause{never};
thread_local Permission* ofThread = nullptr;
thread_local Permission* ofPress = nullptr;

Permission* current()
{
    return ofThread != nullptr ? ofThread : ofPress;
}

/** One more; a number that was up to date stays so. */
void count (std::atomic<int>& all, std::atomic<double>& last, int* own)
{
    last = Clock::Seconds(); // first: who takes the new number finds it
    const int before = all++;
    if (own != nullptr && *own == before)
        *own = before + 1;
}
}

Permission::Permission() : stops (stopCount), pauses (pauseCount) {}

Permission Permission::Current()
{
    const auto* permission = current();
    return permission != nullptr ? *permission : Permission();
}

Permission Permission::None()
{
    Permission none;
    --none.stops;
    return none;
}

void Permission::Arrive()
{
    constexpr double atOnce = 0.25; // s
    late = Clock::Seconds() - asked > atOnce;
}

double Permission::GetMoment() const
{
    return goesOn ? Clock::Seconds() : std::min (asked, Clock::Seconds());
}

void Permission::GoOn()
{
    pauses = pauseCount;
    end = std::numeric_limits<double>::infinity();
    late = false;
    goesOn = true;
}

void Permission::SetPress (Permission* press)
{
    ofPress = press;
}

Permission Permission::For (double seconds, double asked)
{
    Permission limited;
    limited.stops -= lastStop >= asked ? 1 : 0;
    limited.pauses -= lastPause >= asked ? 1 : 0;
    limited.asked = std::min (asked, Clock::Seconds());
    limited.end = limited.asked + seconds;
    return limited;
}

Permission Permission::ForPress (double made, double begun)
{
    auto permission = For (std::numeric_limits<double>::infinity(), made);
    permission.pressed = begun;
    return permission;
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
    return stops == stopCount;
}

bool Permission::MayMove() const
{
    return IsValid() && pauses == pauseCount && Clock::Seconds() <= end;
}

bool Permission::MaySendOn (double rest, double mover) const
{
    if (std::isinf (pressed))
        return true;
    if (rest <= asked)
        return pressed - rest >= reaction;
    // It has come to rest since. A script that has been at work for a while may know, but not the second of two quick presses.
    return acted || std::min (Clock::Seconds() - asked, std::abs (pressed - mover)) >= reaction;
}

void Permission::Act()
{
    if (auto* permission = current())
        permission->acted = true;
}

void Permission::Stop()
{
    Act();
    count (stopCount, lastStop, current() != nullptr ? &current()->stops : nullptr);
}

void Permission::Pause()
{
    Act();
    count (pauseCount, lastPause, current() != nullptr ? &current()->pauses : nullptr);
}

void Permission::TakeBack (const Permission& copy)
{
    if (auto* permission = current())
        *permission = copy;
}

void Permission::TakeNewer (const Permission& copy)
{
    if (copy.stops >= stops)
        *this = copy;
}

Permission::Scope::Scope (Permission* permission) : previous (std::exchange (ofThread, permission)) {}

Permission::Scope::~Scope()
{
    ofThread = previous;
}
