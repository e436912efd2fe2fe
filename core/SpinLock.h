/*
 * Keeps the whole lock in one atomic integer: -1 for a writer, otherwise the number of readers.
 * Locking and unlocking all go through Change, which waits until the state allows the step and
 * then swaps in the next one. The guards lock when made and unlock when destroyed.
 */
#pragma once

#include <atomic>
#include <cstdint>

/**
    Many readers or one writer, for sections of a few instructions. It waits by spinning, is neither fair nor reentrant, and
    is taken through its two guards.
*/
class SpinRWLock
{
public:
    SpinRWLock() = default;
    SpinRWLock (const SpinRWLock&) = delete;
    SpinRWLock& operator= (const SpinRWLock&) = delete;

    void LockRead()
    {
        Change ([] (int32_t s) { return s != writer; }, [] (int32_t s) { return s + 1; });
    }
    void UnlockRead()
    {
        Change ([] (int32_t s) { return s != writer && s != 0; }, [] (int32_t s) { return s - 1; });
    }
    void LockWrite()
    {
        // Needs a state of 0, so a writer waits for all readers to leave, and new ones may still
        // enter meanwhile.
        Change ([] (int32_t s) { return s == 0; }, [] (int32_t) { return writer; });
    }
    void UnlockWrite()
    {
        Change ([] (int32_t s) { return s == writer; }, [] (int32_t) { return 0; });
    }

    class ScopedReadLock
    {
    public:
        explicit ScopedReadLock (SpinRWLock* l) : lock (l) { lock->LockRead(); }
        ~ScopedReadLock() { lock->UnlockRead(); }
        ScopedReadLock (const ScopedReadLock&) = delete;
        ScopedReadLock& operator= (const ScopedReadLock&) = delete;

    private:
        // Not owned: it must not be null and must outlive the guard.
        SpinRWLock* lock;
    };

    class ScopedWriteLock
    {
    public:
        explicit ScopedWriteLock (SpinRWLock* l) : lock (l) { lock->LockWrite(); }
        ~ScopedWriteLock() { lock->UnlockWrite(); }
        ScopedWriteLock (const ScopedWriteLock&) = delete;
        ScopedWriteLock& operator= (const ScopedWriteLock&) = delete;

    private:
        SpinRWLock* lock;
    };

private:
    static constexpr int32_t writer = -1;
    static constexpr int spinLimit = 200;

    template <typename Allowed, typename Next>
    void Change (Allowed allowed, Next next)
    {
        for (int failures = 0;;)
        {
            int32_t seen = state.load (std::memory_order_relaxed);
            // The swap succeeds only if the state is still the one tested; otherwise the loop
            // looks again. Its default memory order shows the new holder what the last one wrote.
            if (allowed (seen) && state.compare_exchange_strong (seen, next (seen)))
                return;
            // The 201st failure in a row yields, so a holder that isn't running can get the
            // processor and finish.
            if (++failures > spinLimit)
            {
                Yield();
                failures = 0;
            }
        }
    }
    static void Yield();

    std::atomic<int32_t> state{0}; // 0: free, n > 0: n readers
};
