/*
 * A detached thread and the waiting caller settle under one lock who delivers the answer: the
 * caller if the question ended within the patience, else the thread, by way of the message loop.
 * mayExist builds on this with a flag that both sides share, and its static set of paths keeps a
 * second call for the same path from starting another thread.
 */
#include "app/core/SlowFiles.h"

#include "core/MessageThread.h"

#include <juce_events/juce_events.h>

#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>

static constexpr std::chrono::milliseconds patience{500};

namespace
{
struct Question
{
    std::mutex lock; // guards both
    bool ended = false;
    bool isLate = false;
    std::condition_variable end;
};
}

void askFiles (std::function<void()> question, std::function<void()> answered)
{
    const auto state = std::make_shared<Question>();
    std::thread (
        [=]
        {
            question();
            const std::lock_guard<std::mutex> guard (state->lock);
            state->ended = true;
            state->end.notify_one();
            if (state->isLate && ! MessageThread::IsLeaving())
                juce::MessageManager::callAsync (answered);
        })
        .detach(); // nobody can end it while the share hangs; it owns all it uses

    std::unique_lock<std::mutex> guard (state->lock);
    // wait_for returns the predicate's last value, so a question that ended right at the timeout
    // still counts as in time.
    state->isLate = ! state->end.wait_for (guard, patience, [&] { return state->ended; });
    if (state->isLate)
        return;
    guard.unlock();
    answered();
}

bool mayExist (const juce::File& file)
{
    static std::mutex lock;
    static std::set<juce::String> taken; // guarded by lock: paths that are being asked for, and count as existing
    const auto path = file.getFullPathName();
    {
        const std::lock_guard<std::mutex> guard (lock);
        if (! taken.insert (path).second)
            return true;
    }
    // Starts as true, so an unanswered question reads as "may exist". It is shared because the
    // thread may write it after this function has returned.
    const auto exists = std::make_shared<std::atomic<bool>> (true);
    askFiles (
        [=]
        {
            const auto forget = [path]
            {
                const std::lock_guard<std::mutex> guard (lock);
                taken.erase (path);
            };
            *exists = juce::File (path).existsAsFile();
            if (! *exists || MessageThread::IsLeaving() || ! juce::MessageManager::callAsync (forget)) // one click asks once
                forget();
        },
        [] {});
    return *exists;
}
