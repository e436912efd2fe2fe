#include "core/FileWorker.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

using Time = std::chrono::steady_clock; // disks don't follow the program's clock
using Milliseconds = std::chrono::duration<double, std::milli>;

struct FileWorker::State
{
    std::mutex lock; // guards the others
    std::condition_variable done;
    std::deque<Job> jobs; // the first one is in work
    Time::time_point begin;
};

FileWorker::FileWorker() : state (std::make_shared<State>()) {}

/** The thread lives as long as there is work. */
void FileWorker::Add (Job job)
{
    const std::lock_guard<std::mutex> guard (state->lock);
    state->jobs.push_back (std::move (job));
    if (state->jobs.size() > 1)
        return;
    state->begin = Time::now();
    std::thread ([s = state] { Run (*s); }).detach();
}

void FileWorker::Run (State& state)
{
    std::unique_lock<std::mutex> guard (state.lock);
    while (! state.jobs.empty())
    {
        auto& job = state.jobs.front();
        guard.unlock();
        job();
        job = nullptr; // closes the files that it owns, before others hear that it is done
        guard.lock();
        state.jobs.pop_front();
        state.begin = Time::now();
    }
    state.done.notify_all();
}

bool FileWorker::Wait (double milliseconds) const
{
    std::unique_lock<std::mutex> guard (state->lock);
    return state->done.wait_for (guard, Milliseconds (milliseconds), [this] { return state->jobs.empty(); });
}

bool FileWorker::IsBusy (double patience) const
{
    const std::lock_guard<std::mutex> guard (state->lock);
    return ! state->jobs.empty() && Milliseconds (Time::now() - state->begin).count() < patience;
}
