#include "core/ThreadHandler.h"

#include "core/Clock.h"
#include "core/Permission.h"

#include <csignal>
#include <future>
#include <sched.h>
#include <system_error>
#include <vector>

namespace Kestrovan
{

bool ThreadHandler::ThreadProgress (std::thread::id, double)
{
    return ! abort;
}

void ThreadHandler::RegisterThread (std::thread::id thread)
{
    const SpinRWLock::ScopedWriteLock guard (&lock);
    workers.insert (thread);
}

void ThreadHandler::UnregisterThread (std::thread::id thread)
{
    const SpinRWLock::ScopedWriteLock guard (&lock);
    workers.erase (thread);
    if (workers.empty())
        abort = false;
}

void ThreadHandler::Abort()
{
    const SpinRWLock::ScopedReadLock guard (&lock);
    abort = ! workers.empty();
}

int ThreadHandler::GetThreadCount()
{
    const SpinRWLock::ScopedWriteLock guard (&lock);
    return int (workers.size());
}

namespace
{
void work (ThreadHandler* handler, SignalCallback* callback, const std::function<int()>& function, int failure,
           const std::function<void()>& registered)
{
    useCrashStack();
    const auto id = std::this_thread::get_id();
    if (handler != nullptr)
        handler->RegisterThread (id);
    registered();

    int result = failure;
    try
    {
        if (handler != nullptr)
            handler->ThreadProgress (id, 100.0);
        result = function();
    }
    catch (...) // it would end the program
    {
    }

    if (handler != nullptr)
    {
        handler->ThreadProgress (id, 0.0);
        handler->UnregisterThread (id);
    }
    if (callback != nullptr)
        callback->Signal (result);
}
}

void RunWorker (ThreadHandler* handler, SignalCallback* callback, const std::function<int()>& function, int failure)
{
    work (handler, callback, function, failure, [] {});
}

bool StartWorker (ThreadHandler* handler, SignalCallback* callback, const char* name, std::function<int()> function, int failure)
{
    auto registered = std::make_shared<std::promise<void>>();
    auto begun = registered->get_future();
    try
    {
        std::thread thread ([=, function = std::move (function)]
                            { work (handler, callback, function, failure, [&] { registered->set_value(); }); });
        setThreadName (thread.native_handle(), name);
        thread.detach();
    }
    catch (const std::system_error&)
    {
        return false;
    }
    begun.wait();
    return true;
}

void Thread::StartThread (int priority, const char*)
{
    std::thread thread ([this] { Run(); });
    handle = thread.native_handle();
    setThreadPriority (handle, priority);
    thread.detach();
}

} // namespace Kestrovan

void setThreadName (pthread_t, const char*)
{
    // Threads keep the program's name.
}

bool setThreadPriority (pthread_t thread, int level)
{
    if (thread == 0)
        thread = pthread_self();
    int policy;
    sched_param parameters;
    if (pthread_getschedparam (thread, &policy, &parameters) != 0)
        return false;

    level = std::clamp (level, 0, 10);
    policy = level == 0 ? SCHED_OTHER : SCHED_RR;
    const int lowest = sched_get_priority_min (policy), highest = sched_get_priority_max (policy);
    parameters.sched_priority = lowest + level * (highest - lowest) / 10;
    return pthread_setschedparam (thread, policy, &parameters) == 0;
}

void useCrashStack()
{
    struct Stack
    {
        Stack()
        {
            const stack_t stack{memory.data(), 0, memory.size()};
            sigaltstack (&stack, nullptr);
        }
        ~Stack()
        {
            const stack_t none{nullptr, SS_DISABLE, 0};
            sigaltstack (&none, nullptr);
        }
        std::vector<char> memory = std::vector<char> (1 << 18);
    };
    thread_local const Stack stack;
    Permission::Current(); // the first call takes memory, and a stop after a crash must not
}

void sleepMs (int milliseconds)
{
    if (milliseconds > 0)
        Clock::Sleep (milliseconds);
    else
        sched_yield();
}
