#pragma once

#include <functional>
#include <memory>

/**
    Reads and writes files one after the other on a thread of its own, because a network share that hangs blocks its caller for
    minutes. A job may outlive the worker and its caller, so it must own everything that it uses.
*/
class FileWorker
{
public:
    using Job = std::function<void()>;

    FileWorker();

    void Add (Job job);
    /** Waits for all jobs, but no longer than so many milliseconds. True when all are done. */
    bool Wait (double milliseconds) const;
    /** There are jobs, and the present one has taken less than so many milliseconds: the disk doesn't hang. */
    bool IsBusy (double patience) const;

private:
    struct State;
    static void Run (State& state);

    std::shared_ptr<State> state;
};
