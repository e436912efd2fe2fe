#pragma once

#include <atomic>
#include <mutex>
#include <thread>

namespace Interpreter
{

/**
    The lock of a modal state, for std::lock_guard and std::scoped_lock. The thread that holds it may take it again, and one
    that takes it line after line lets the others have their turn.

    The interpreter holds it for each line, windows while they read what belongs together. Don't evaluate an expression, wait or
    ask the message thread while holding it: put a Released around such a call. Of the locks of the engine, the jog logic and the
    controller none may be held when this one is taken.
*/
class StateLock
{
public:
    void lock();
    bool try_lock();
    void unlock();

    /** Gives the lock up for the time of a call that must not hold it; nothing happens when this thread doesn't hold it. */
    class Released
    {
    public:
        explicit Released (StateLock& stateLock);
        ~Released();
        Released (const Released&) = delete;
        Released& operator= (const Released&) = delete;

    private:
        StateLock& lock;
        int depth;
    };

private:
    bool IsMine() const { return owner.load (std::memory_order_relaxed) == std::this_thread::get_id(); }

    std::mutex queue; // held while waiting: keeps the last owner from overtaking
    std::mutex mutex;
    std::atomic<std::thread::id> owner{std::thread::id()};
    int depth = 0;
};

} // namespace Interpreter
