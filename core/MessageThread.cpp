/*
 * Lets other threads have a function run on the message thread and wait for it without hanging at
 * shutdown. Run posts a shared Request and waits in short slices, asking MustGiveUp between them.
 * The atomic state of the request decides whether the function starts or the waiting thread
 * withdraws it first.
 */
#include "core/MessageThread.h"

#include "core/Permission.h"

#include <juce_events/juce_events.h>

namespace
{
std::atomic<bool> leavingFlag{false};

// Made on the calling thread, so Share() takes that thread's permission. The state leaves waiting
// only once, and running stays after the function has ended. The event resets by hand, so it can
// be tested again after it was signalled.
struct Request
{
    enum State
    {
        waiting,
        running,
        givenUp
    };

    std::function<void()> function;
    const std::shared_ptr<Permission> permission = Permission::Share();
    std::atomic<int> state{waiting};
    juce::WaitableEvent done{true};
};

constexpr int sliceMs = 10;

thread_local std::function<bool()> stopOfThread;
}

void MessageThread::SetLeaving (bool leaving)
{
    leavingFlag = leaving;
}

bool MessageThread::IsLeaving()
{
    return leavingFlag;
}

// The stop function belongs to the thread, so the object must end on the thread that made it, and
// nested ones in reverse order. An inner one replaces the outer until then.
MessageThread::GiveUpWhen::GiveUpWhen (std::function<bool()> stop) : previous (std::exchange (stopOfThread, std::move (stop))) {}

MessageThread::GiveUpWhen::~GiveUpWhen()
{
    stopOfThread = std::move (previous);
}

bool MessageThread::MustGiveUp()
{
    return leavingFlag || juce::Thread::currentThreadShouldExit() || (stopOfThread && stopOfThread());
}

bool MessageThread::Run (std::function<void()> function, const std::function<bool()>& stop)
{
    auto* manager = juce::MessageManager::getInstanceWithoutCreating();
    if (manager == nullptr)
        return false;
    if (manager->isThisTheMessageThread())
    {
        function();
        return true;
    }

    auto request = std::make_shared<Request>();
    request->function = std::move (function);

    // stopOfThread is copied because the message thread would see its own. If it says stop, the
    // state remains waiting, the function is skipped and Run returns false.
    const bool posted = juce::MessageManager::callAsync (
        [request, givenUp = stopOfThread]
        {
            int expected = Request::waiting;
            if (! (givenUp && givenUp()) && request->state.compare_exchange_strong (expected, Request::running))
            {
                const Permission::Scope scope (request->permission);
                request->function();
            }
            request->done.signal();
        });
    if (! posted)
        return false;

    while (! request->done.wait (sliceMs))
    {
        if (MustGiveUp() || (stop && stop()))
        {
            int expected = Request::waiting;
            // This fails if the function has already begun. Then the result is true only when it
            // has ended in the meantime.
            request->state.compare_exchange_strong (expected, Request::givenUp);
            return request->done.wait (0) && request->state == Request::running;
        }
    }
    return request->state == Request::running;
}
