#include "core/Job.h"

#include "core/ThreadHandler.h"

#include <condition_variable>
#include <memory>
#include <mutex>

namespace Kestrovan
{

namespace
{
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
    try
    {
        result = job (report);
    }
    catch (...)
    {
        thrown = std::current_exception();
    }
    job = {}; // the caller has all for itself again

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

} // namespace Kestrovan
