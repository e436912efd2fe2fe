#pragma once

#include "core/SpinLock.h"

#include <atomic>
#include <functional>
#include <pthread.h>
#include <thread>
#include <unordered_set>

namespace Kestrovan
{

/** Knows the workers that run, carries the request to abort to them, and hears of their progress. Outlives its workers. */
class ThreadHandler
{
public:
    virtual ~ThreadHandler() = default;

    /**
        Called by a worker: 100 at its start (amount of work unknown), then the fraction done (0 to 1), 0 at its end.
        False: give up. An override returns what this one returns.
    */
    virtual bool ThreadProgress (std::thread::id thread, double progress);
    static constexpr double onlyAsk = -1.0; // in place of the progress: reports none

    void RegisterThread (std::thread::id thread);
    /** The last one that leaves clears the abort request. */
    void UnregisterThread (std::thread::id thread);
    /** Reaches all workers that run now, and no later one. */
    void Abort();
    int GetThreadCount();

private:
    std::unordered_set<std::thread::id> workers;
    std::atomic<bool> abort{false};
    SpinRWLock lock; // guards workers
};

/** Called once, on the worker's thread, when it has ended; what the value means is agreed with each kind of worker. */
class SignalCallback
{
public:
    virtual ~SignalCallback() = default;
    virtual void Signal (int value) = 0;
};

/**
    Runs the work on the calling thread as a worker: registered, its start and end reported, its result signalled. Handler and
    callback may be null. An exception in the work signals `failure`.
*/
void RunWorker (ThreadHandler* handler, SignalCallback* callback, const std::function<int()>& work, int failure = 1);

/**
    The same on a thread of its own; the worker is registered when this returns. False: no thread could be started, and the
    callback isn't signalled.
*/
bool StartWorker (ThreadHandler* handler, SignalCallback* callback, const char* name, std::function<int()> work, int failure = 1);

/** A detached thread; the object outlives its Run. */
class Thread
{
public:
    virtual ~Thread() = default;
    virtual void Run() = 0;
    void StartThread (int priority, const char* name);

private:
    pthread_t handle = 0;
};

} // namespace Kestrovan

void setThreadName (pthread_t thread, const char* name); // has no effect
// Levels 0 (normal) to 10; thread 0 is the calling one.
bool setThreadPriority (pthread_t thread, int level);
void sleepMs (int milliseconds);
// From now on the handler of a crash runs on a stack of its own, so that it stops the machine also when this thread's is full.
void useCrashStack();
