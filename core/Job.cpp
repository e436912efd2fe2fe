/*
 * Runs work on other threads while the caller waits. runJob starts a detached thread and shares a
 * State with it: the job's reports go in, the caller polls them and passes them to progress, and a
 * refusal comes back as the result of the job's next report. runParts splits a count among a few
 * threads that draw runs of numbers from a shared counter.
 */
#include "core/Job.h"

#include "core/ThreadHandler.h"

#include <atomic>
#include <condition_variable>
#include <future>
#include <memory>
#include <mutex>
#include <vector>

namespace Kestrovan
{

namespace
{
// Held by a shared pointer on both sides, since after a stop runJob returns while the job may
// still write here.
struct State
{
    std::mutex lock; // guards all
    std::condition_variable change;
    double done = 0.0;
    bool stopped = false, ended = false, result = false;
    std::exception_ptr thrown;
};

void work (State& state, Job job)
{
    const Progress report = [&state] (double part)
    {
        const std::lock_guard<std::mutex> guard (state.lock);
        state.done = part;
        return ! state.stopped;
    };
    bool result = false;
    std::exception_ptr thrown;
    // An exception that left a detached thread would end the program, so it is kept for runJob to
    // throw again.
    try
    {
        result = job (report);
    }
    catch (...)
    {
        thrown = std::current_exception();
    }
    job = {}; // frees what it owns before the caller goes on

    const std::lock_guard<std::mutex> guard (state.lock);
    state.result = result;
    state.thrown = thrown;
    state.ended = true;
    state.change.notify_one();
}
}

bool runJob (Job job, const Progress& progress)
{
    constexpr std::chrono::milliseconds betweenReports{20};
    const auto state = std::make_shared<State>();
    std::thread (
        [state, job = std::move (job)]() mutable
        {
            useCrashStack();
            work (*state, std::move (job));
        })
        .detach();

    std::unique_lock<std::mutex> guard (state->lock);
    // progress is called at least once, and without the lock, so that a slow one doesn't block the
    // job's reports. It sees the latest value about every 20 ms; a report made just before the end
    // may never reach it.
    do
    {
        const double done = state->done;
        guard.unlock();
        const bool goesOn = progress (done);
        guard.lock();
        if (! goesOn)
        {
            state->stopped = true;
            return false;
        }
    } while (! state->change.wait_for (guard, betweenReports, [&] { return state->ended; }));
    if (state->thrown)
        std::rethrow_exception (state->thrown);
    return state->result;
}

bool runParts (size_t count, const std::function<bool (size_t)>& part)
{
    constexpr size_t mostThreads = 4, runsOfThread = 8;
    // Neighbours go to one thread: what they allocate is mostly used, and freed, together.
    const size_t run = std::max (size_t (1), count / (mostThreads * runsOfThread));
    std::atomic<size_t> next{0};
    std::atomic<bool> goesOn{true};
    const auto work = [&]
    {
        useCrashStack();
        // The counter may pass the count, which just ends the loop. After a refusal the remaining
        // runs are drawn but not called.
        for (size_t begin = next.fetch_add (run); begin < count; begin = next.fetch_add (run))
            for (size_t i = begin; i < std::min (begin + run, count) && goesOn; ++i)
                if (! part (i))
                    goesOn = false;
    };
    std::vector<std::future<void>> others; // when the system starts no further thread, this one does the work
    for (size_t i = 1; i < std::min (count, mostThreads); ++i)
        others.push_back (std::async (work));
    work();
    // get throws again what a part threw. The futures of std::async wait in their destructors, so
    // no thread outlives the local variables that it uses.
    for (auto& other : others)
        other.get();
    return goesOn;
}

} // namespace Kestrovan
