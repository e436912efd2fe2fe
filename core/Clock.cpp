/*
 * Reads the time and sleeps through the system's clocks, unless a replacement source is set; then
 * both time functions return that source's one time.
 */
#include "core/Clock.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <thread>

namespace
{
std::atomic<Clock::Source*> replaced{nullptr};
}

double Clock::Milliseconds()
{
    // The pointer is loaded once, so a change by SetSource between test and call does no harm.
    // Acquire pairs with the release there: the source is seen fully built.
    if (auto* source = replaced.load (std::memory_order_acquire))
        return source->Milliseconds();
    return std::chrono::duration<double, std::milli> (std::chrono::steady_clock::now().time_since_epoch()).count();
}

double Clock::MillisecondsWithSleep()
{
    if (auto* source = replaced.load (std::memory_order_acquire))
        return source->Milliseconds();
    timespec now{};
    clock_gettime (CLOCK_BOOTTIME, &now);
    return 1e3 * double (now.tv_sec) + 1e-6 * double (now.tv_nsec);
}

void Clock::Sleep (double milliseconds)
{
    if (auto* source = replaced.load (std::memory_order_acquire))
        source->Sleep (milliseconds);
    else if (milliseconds > 0.0)
        std::this_thread::sleep_for (std::chrono::duration<double, std::milli> (milliseconds));
}

void Clock::SetSource (Source* source)
{
    replaced.store (source, std::memory_order_release);
}
