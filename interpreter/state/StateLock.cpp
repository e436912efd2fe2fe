#include "interpreter/state/StateLock.h"

namespace Interpreter
{

void StateLock::lock()
{
    if (! IsMine())
    {
        const std::lock_guard<std::mutex> turn (queue);
        mutex.lock();
        owner.store (std::this_thread::get_id(), std::memory_order_relaxed);
    }
    ++depth;
}

bool StateLock::try_lock()
{
    if (! IsMine())
    {
        if (! mutex.try_lock())
            return false;
        owner.store (std::this_thread::get_id(), std::memory_order_relaxed);
    }
    ++depth;
    return true;
}

void StateLock::unlock()
{
    if (--depth > 0)
        return;
    owner.store (std::thread::id(), std::memory_order_relaxed);
    mutex.unlock();
}

StateLock::Released::Released (StateLock& stateLock) : lock (stateLock), depth (stateLock.IsMine() ? stateLock.depth : 0)
{
    for (int i = 0; i < depth; ++i)
        lock.unlock();
}

StateLock::Released::~Released()
{
    for (int i = 0; i < depth; ++i)
        lock.lock();
}

} // namespace Interpreter
