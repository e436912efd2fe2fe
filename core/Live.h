#pragma once

#include <atomic>

/**
    A number that one thread changes while others read it. A thread that reads a new number also sees everything that was written
    before it.
*/
template <typename T>
class Live
{
public:
    Live (T initial = {}) : value (initial) {}
    Live (const Live& other) : value (other.Get()) {}
    Live& operator= (const Live& other)
    {
        Set (other.Get());
        return *this;
    }
    T operator= (T newValue)
    {
        Set (newValue);
        return newValue;
    }
    operator T() const { return Get(); }

    T Get() const { return value.load (std::memory_order_acquire); }
    void Set (T newValue) { value.store (newValue, std::memory_order_release); }

private:
    std::atomic<T> value;
};

// For a plain number that changes while other threads read it, such as an override in the settings.
template <typename T>
T readLive (const T& plain)
{
    T result;
    __atomic_load (&plain, &result, __ATOMIC_RELAXED);
    return result;
}

template <typename T>
void writeLive (T& plain, T newValue)
{
    __atomic_store (&plain, &newValue, __ATOMIC_RELAXED);
}
