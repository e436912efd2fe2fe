/*
 * Checks the state machine that pauses, stops and e-stops a run. A table drives each listed
 * operation from all eight abort states, and the later tests cover what depends on the run mode as
 * well: stops while idle, permissions to start, a release of the e-stop that comes too early, and
 * events. The State class opens up protected members, sets the run mode directly and counts the
 * change notices.
 */
#include "machine/RunState.h"

#include "core/Clock.h"

#include <gtest/gtest.h>

namespace
{
class State : public RunStateCls
{
public:
    // Reaches a state by the class's own operations, beginning from a cleared pause and stop.
    // Later states build on earlier ones: ResumeRequested needs SetPaused first, because
    // RequestResume is refused elsewhere, and EStopped passes through RequestEStop.
    void Enter (int state)
    {
        TakePauseAndStop();
        if (state == PauseRequested)
            RequestPause();
        if (state == Paused || state == ResumeRequested)
            SetPaused();
        if (state == ResumeRequested)
            RequestResume();
        if (state == StopRequested)
            RequestStop();
        if (state == Stopped)
            SetStopped();
        if (state >= EStopRequested)
            RequestEStop();
        if (state == EStopped)
            SetEStopped();
        // Forgets the notices of the way here, so that the operation under test is counted alone.
        changes = 0;
    }
    void SetRunMode (int mode) { runMode = mode; }
    void AbortStateChanged() override { ++changes; }
    using RunStateCls::AdmitRun;
    using RunStateCls::MayBegin;
    using RunStateCls::SettleIdle;
    using RunStateCls::stillUntil;

    int changes = 0;
};
} // namespace

TEST (RunStateTest, EveryOperationFromEveryState)
{
    constexpr int no = -1; // refused, the state stays
    struct Row
    {
        const char* name;
        bool (RunStateCls::*operation)();
        // Indexed by the state it starts from; the value is the state it must lead to.
        int to[8];
    };
    // An entry equal to its own column is accepted without a change: SetPaused from 2 returns true
    // and stays at 2, whereas "no" means false.
    const Row rows[] = {
        {"RequestPause", &RunStateCls::RequestPause, {1, no, no, no, no, no, no, no}},
        {"SetPaused", &RunStateCls::SetPaused, {2, 2, no, no, no, no, no, no}},
        {"RequestResume", &RunStateCls::RequestResume, {no, no, 3, no, no, no, no, no}},
        {"TakeResume", &RunStateCls::TakeResume, {no, no, no, 0, no, no, no, no}},
        {"ClearPause", &RunStateCls::ClearPause, {0, 0, 0, 0, no, no, no, no}},
        {"RequestStop", &RunStateCls::RequestStop, {4, 4, 4, 4, 4, no, no, no}},
        {"SetStopped", &RunStateCls::SetStopped, {5, 5, 5, 5, 5, no, no, no}},
        {"ClearStop", &RunStateCls::ClearStop, {no, no, no, no, 0, 0, no, no}},
        {"RequestEStop", &RunStateCls::RequestEStop, {6, 6, 6, 6, 6, 6, 6, no}},
        {"SetEStopped", &RunStateCls::SetEStopped, {7, 7, 7, 7, 7, 7, 7, no}},
        {"ClearEStop", &RunStateCls::ClearEStop, {0, no, no, no, no, no, 6, 0}},
    };
    for (const auto& row : rows)
        for (int from = 0; from < 8; ++from)
        {
            State state;
            state.SetRunMode (RunStateCls::ProgramRunning);
            state.Enter (from);
            // During a run a release of the e-stop is merely remembered, so this row is tried
            // while idle.
            if (row.operation == &RunStateCls::ClearEStop)
                state.SetRunMode (RunStateCls::RunIdle);
            ASSERT_EQ (state.GetAbortState(), from);
            const int to = row.to[from];
            EXPECT_EQ ((state.*row.operation)(), to != no) << row.name << " from " << from;
            EXPECT_EQ (state.GetAbortState(), to != no ? to : from) << row.name << " from " << from;
            // One notice for a real change, none when the state stays, even if the operation was
            // accepted.
            EXPECT_EQ (state.changes, state.GetAbortState() != from) << row.name << " from " << from;
        }
}

TEST (RunStateTest, AStopWhileNothingRunsOnlyTakesPermissionsBack)
{
    State state;
    for (const auto operation : {&RunStateCls::RequestStop, &RunStateCls::RequestPause})
    {
        // Taken before the stop, so the stop must revoke it; the fresh Permission below is made
        // afterwards and is admitted.
        const Permission asked;
        EXPECT_TRUE ((state.*operation)());
        EXPECT_FALSE (asked.Holds());
        EXPECT_EQ (state.GetAbortState(), RunStateCls::AbortNone);
        EXPECT_TRUE (state.AdmitRun (RunStateCls::ProgramRunning, Permission()));
        // Back to idle, or the second operation would meet a run.
        state.SetRunMode (RunStateCls::RunIdle);
    }
}

TEST (RunStateTest, TheStopScriptBeginsInSpiteOfAnotherStop)
{
    State state;
    const Permission asked;
    // A minute ahead, so that it can't run out during the test.
    state.stillUntil = Clock::Seconds() + 60.0;
    state.RequestStop();
    // The permission is older than the stop, and is admitted here all the same.
    EXPECT_TRUE (state.AdmitRun (RunStateCls::RunRequested, asked));
    EXPECT_TRUE (state.RequestStop());
    EXPECT_EQ (state.GetAbortState(), RunStateCls::AbortNone);
    EXPECT_TRUE (state.MayBegin());

    // Unlike the stop before it, an e-stop does keep the script from beginning.
    state.RequestEStop();
    EXPECT_FALSE (state.MayBegin());
}

TEST (RunStateTest, AnEStopReleasedDuringARunStillEndsIt)
{
    State state;
    state.SetRunMode (RunStateCls::ProgramRunning);
    state.RequestEStop();
    // The release comes while the run still goes on: the request stays, and SettleIdle clears it
    // once the run mode is idle.
    state.ClearEStop();
    EXPECT_EQ (state.GetAbortState(), RunStateCls::EStopRequested);
    state.SetEStopped();
    EXPECT_EQ (state.GetAbortState(), RunStateCls::EStopped);

    state.SetRunMode (RunStateCls::RunIdle);
    state.SettleIdle();
    EXPECT_EQ (state.GetAbortState(), RunStateCls::AbortNone);

    // Pressed again, the remembered release counts no more.
    state.RequestEStop();
    state.ClearEStop();
    state.RequestEStop();
    state.SettleIdle();
    // The second call shows that the state rests at EStopped and doesn't go on to AbortNone.
    state.SettleIdle();
    EXPECT_EQ (state.GetAbortState(), RunStateCls::EStopped);
}

TEST (RunStateTest, EventsCountOnlyDuringARun)
{
    State state;
    EXPECT_FALSE (state.PostEvent (RunStateCls::EventProbe));
    state.SetRunMode (RunStateCls::JogRunning);
    EXPECT_TRUE (state.PostEvent (RunStateCls::EventProbe));
    // A pending event isn't replaced by a later one.
    EXPECT_FALSE (state.PostEvent (RunStateCls::EventOther));
    EXPECT_EQ (state.GetPendingEvent(), RunStateCls::EventProbe);
}
