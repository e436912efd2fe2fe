/*
 * Exercises the lock, the register of worker threads, the clock, the stopwatch and the jobs,
 * mostly with real threads. Promises and futures hold a worker or a job at a known point, so the
 * results don't depend on timing. The job tests cover how a result, a refusal or an exception gets
 * back to the caller, and what becomes of a job whose caller has stopped waiting.
 */
#include "core/ThreadHandler.h"
#include "core/Clock.h"
#include "core/Job.h"
#include "core/Time.h"

#include <future>
#include <gtest/gtest.h>

using Kestrovan::runJob;
using Kestrovan::ThreadHandler;

namespace
{
// Turns a worker's signal into something to wait for. A promise takes one value and hands out one
// future, so each object serves one worker and one Wait().
struct Signalled : Kestrovan::SignalCallback
{
    void Signal (int value) override { result.set_value (value); }
    int Wait() { return result.get_future().get(); }
    std::promise<int> result;
};
}

TEST (SpinRWLock, WritersAreAlone)
{
    SpinRWLock lock;
    int value = 0, copy = 0;
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back (
            [&]
            {
                for (int i = 0; i < 5000; ++i)
                {
                    {
                        // Both numbers change under one write lock, so a reader that sees them
                        // differ has come in between. The block ends this lock before the read
                        // lock is asked for.
                        const SpinRWLock::ScopedWriteLock guard (&lock);
                        ++value;
                        ++copy;
                    }
                    const SpinRWLock::ScopedReadLock guard (&lock);
                    if (value != copy)
                        std::abort();
                }
            });
    for (auto& thread : threads)
        thread.join();
    // 4 threads with 5000 rounds each; an increment lost between two writers would leave less.
    EXPECT_EQ (value, 20000);
}

TEST (ThreadHandler, AnAbortReachesTheWorkersThatRunAndNoLaterOne)
{
    ThreadHandler handler;
    // A default id stands for no running thread, so other can't equal me.
    const std::thread::id me = std::this_thread::get_id(), other;
    handler.Abort();
    // An abort while nobody is registered isn't kept for those that come later.
    EXPECT_TRUE (handler.ThreadProgress (me, 0));
    handler.RegisterThread (me);
    handler.RegisterThread (me);
    handler.RegisterThread (other);
    // Registering me twice counts once.
    EXPECT_EQ (handler.GetThreadCount(), 2);
    handler.Abort();
    handler.UnregisterThread (me);
    // The abort holds until the last registered worker has gone; then it is cleared, as the last
    // check shows.
    EXPECT_FALSE (handler.ThreadProgress (other, 0));
    handler.UnregisterThread (other);
    EXPECT_TRUE (handler.ThreadProgress (me, 0));
}

TEST (ThreadHandler, WorkersSignalTheirEndEvenAfterAnException)
{
    ThreadHandler handler;
    Signalled good, bad;
    std::promise<void> goOn;
    // The worker is held by goOn, so it is sure to be counted still when the next check runs.
    ASSERT_TRUE (Kestrovan::StartWorker (&handler, &good, "good", [&] { return goOn.get_future().wait(), 5; }));
    EXPECT_EQ (handler.GetThreadCount(), 1);
    goOn.set_value();
    EXPECT_EQ (good.Wait(), 5);
    // The job throws, so the signal carries the last argument, 7, in place of a result.
    ASSERT_TRUE (Kestrovan::StartWorker (
        &handler, &bad, "bad", []() -> int { throw std::runtime_error ("x"); }, 7));
    EXPECT_EQ (bad.Wait(), 7);
    // Holds only if a worker leaves the register before it signals, as nothing else is waited for.
    EXPECT_EQ (handler.GetThreadCount(), 0);
}

TEST (Time, RunsWithTheMonotonicClock)
{
    struct : Clock::Source
    {
        double Milliseconds() override { return now; }
        void Sleep (double ms) override { now += ms; }
        double now = 0.0;
    } source;
    EXPECT_NEAR (getTimeSeconds(), double (std::time (nullptr)), 2.0);
    // From here on time stands still except in sleepMs(), which moves it on without waiting. The
    // source is a local object, so it has to be taken out again before the test ends.
    Clock::SetSource (&source);
    const double before = getTimeSeconds();
    sleepMs (1500);
    // Near 1.7e9 seconds a double has steps of about 2.4e-7, so the difference can't be held to a
    // finer limit than this by much.
    EXPECT_NEAR (getTimeSeconds() - before, 1.5, 1e-5);
    Clock::SetSource (nullptr);
}

TEST (Stopwatch, AveragesFullRounds)
{
    Kestrovan::Stopwatch watch (3);
    const double first = watch.Stop(), second = watch.Stop();
    // The average stays 0 until a round of three stops is full.
    EXPECT_EQ (watch.GetAverage(), 0.0);
    const double third = watch.Stop();
    EXPECT_NEAR (watch.GetAverage(), (first + second + third) / 3.0, 1e-9);
}

TEST (Job, WhatItDoesReachesTheCaller)
{
    const auto goOn = [] (double) { return true; };
    const auto result = std::make_shared<int> (0);
    EXPECT_TRUE (runJob ([=] (const Kestrovan::Progress& report) { return *result = 5, report (0.5); }, goOn));
    EXPECT_EQ (*result, 5);
    EXPECT_FALSE (runJob ([] (const Kestrovan::Progress&) { return false; }, goOn));
    EXPECT_THROW (runJob ([] (const Kestrovan::Progress&) -> bool { throw std::runtime_error ("no room"); }, goOn),
                  std::runtime_error);
}

TEST (Job, PartsAreAllDoneUntilOneSaysNo)
{
    for (const size_t count : {0, 1, 2, 5, 1000})
    {
        std::vector<int> calls (count);
        // A part that is called a second time answers false, which would fail the whole run.
        EXPECT_TRUE (Kestrovan::runParts (count, [&] (size_t i) { return ++calls[i] == 1; }));
        EXPECT_EQ (calls, std::vector<int> (count, 1));
    }

    std::atomic<size_t> calls{0};
    constexpr size_t many = 1000000;
    EXPECT_FALSE (Kestrovan::runParts (many, [&] (size_t) { return ++calls < 10; }));
    // Parts already under way may still be done after the first no, so the limit is far above the
    // 10 calls that bring it about.
    EXPECT_LT (calls, many / 2);
    EXPECT_THROW (Kestrovan::runParts (many, [] (size_t) -> bool { throw std::runtime_error ("no room"); }), std::runtime_error);
}

TEST (Job, AStoppedOneIsNotWaitedFor)
{
    // The job can outlive runJob(), so it holds shared pointers by value and refers to no local
    // variable.
    const auto goesOn = std::make_shared<std::promise<void>>();
    const auto answer = std::make_shared<std::promise<bool>>();
    const Kestrovan::Job stuck = [=] (const Kestrovan::Progress& report)
    {
        goesOn->get_future().wait();
        answer->set_value (report (0.5));
        return true;
    };
    int reports = 0;
    // The job hasn't reported yet, as it waits for goesOn; these calls come from runJob() itself.
    // They get true, true and false, and the third ends the wait.
    EXPECT_FALSE (runJob (stuck, [&] (double) { return ++reports < 3; }));
    goesOn->set_value();
    EXPECT_FALSE (answer->get_future().get()); // it hears that it may end
}
