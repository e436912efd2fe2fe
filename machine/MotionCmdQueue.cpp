#include "machine/MotionCmdQueue.h"

#include "core/Clock.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <new>

static constexpr int smallestRing = 32;
static constexpr int largestRing = 1 << 20;

void MotionCmdQueue::Allocate (int newSize)
{
    Free();
    for (int n = std::clamp (newSize, smallestRing, largestRing); n >= smallestRing / 2; n /= 2)
    {
        try
        {
            items.resize ((size_t) n);
            size = n;
            return;
        }
        catch (const std::bad_alloc&)
        {
        }
    }
}

void MotionCmdQueue::Free()
{
    write = 0;
    read = 0;
    release = 0;
    size = 0;
    items.clear();
    items.shrink_to_fit();
}

bool MotionCmdQueue::WaitForFree (int count) const
{
    constexpr double patience = 15000, longest = 600000; // ms
    const double start = Clock::Milliseconds();
    for (bool told = false; GetFreeCount() < count; Clock::Sleep (1))
    {
        const double waited = Clock::Milliseconds() - start;
        if (count >= size || waited > longest || juce::Thread::currentThreadShouldExit())
            return false;
        if (waited > patience && ! std::exchange (told, true) && onWarning)
            onWarning ("|!|bWAITING FOR BUFFER");
    }
    return true;
}

bool MotionCmdQueue::Push (const MotionCmd::Data& record)
{
    if (size == 0)
        return false;
    auto& place = items[(size_t) (int) write];
    if (place != nullptr || GetFreeCount() < 1)
    {
        if (onWarning)
            onWarning ("|!|bWARNING!!! --- WRITE BUFFER FAILURE ---");
        return false;
    }
    place = std::make_unique<MotionCmd::Data> (record);
    place->id = write;
    write = WrapIndex (write + 1);
    return true;
}

MotionCmd::Data* MotionCmdQueue::ReadNext()
{
    if (GetUnreadCount() == 0)
        return nullptr;
    auto* record = GetItem (read);
    read = WrapIndex (read + 1);
    return record;
}

MotionCmd::Data* MotionCmdQueue::GetItem (int i) const
{
    return i >= 0 && i < size ? items[(size_t) i].get() : nullptr;
}

void MotionCmdQueue::ReleaseUpTo (int limit)
{
    while (GetUsedCount() > 0 && GetUnreadCount() < GetUsedCount() && Distance (limit, write) < GetUsedCount())
    {
        items[(size_t) (int) release].reset();
        release = WrapIndex (release + 1);
    }
}

void MotionCmdQueue::GoOnAfter (int i)
{
    if (i >= 0 && i < size && GetUsedCount() == 0)
        release = read = write = WrapIndex (i + 1);
}

void MotionCmdQueue::DiscardUnread()
{
    while (GetUnreadCount() > 0)
    {
        write = WrapIndex (write - 1);
        items[(size_t) (int) write].reset();
    }
}
