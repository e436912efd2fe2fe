#pragma once

#include <functional>
#include <memory>

/**
    Reads and writes files in their order, on a thread of its own: a share that hangs holds up whoever asks it, for minutes.
    Nobody needs to wait for it, not even who owns the worker. So a job owns all that it uses; it is done when the disk answers.
*/
class FileWorker
{
public:
    using Job = std::function<void()>;

    FileWorker();

    void Add (Job job);
    /** True when all is done, which it waits for so many milliseconds. */
    bool Wait (double milliseconds) const;
    /** It has work, and the disk has kept it waiting for less than so many milliseconds. */
    bool IsBusy (double patience) const;

private:
    struct State;
    static void Run (State& state);

    std::shared_ptr<State> state;
};
