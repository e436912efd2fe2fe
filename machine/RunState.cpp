#include "machine/RunState.h"

#include "core/Clock.h"

/*
    operation       from            to      false in
    RequestPause    0               1       above 0
    SetPaused       0, 1            2       above 1
    RequestResume   2               3       not 2
    TakeResume      3               0       not 3; 2 when the request may not begin any more
    ClearPause      0 to 3          0       above 3
    RequestStop     0 to 4          4       above 4
    SetStopped      0 to 4          5       above 4
    ClearStop       4, 5            0       not 4 or 5
    RequestEStop    0 to 6          6       7
    SetEStopped     0 to 6          7       7
    ClearEStop      7               0       1 to 5

While nothing runs, a pause and a stop only end the permissions that were given: the next start finds the state at rest.
While the owner's script for a stop begins, another stop only ends permissions, too: see stillUntil.
*/
template <typename Change>
bool RunStateCls::ChangeAbortState (Change change)
{
    bool changed = false;
    bool allowed = false;
    {
        const std::lock_guard<std::mutex> guard (abortLock);
        const int old = abortState;
        const int next = change (old);
        allowed = next >= 0;
        changed = allowed && next != old;
        if (changed)
            abortState = next;
    }
    if (changed)
        AbortStateChanged();
    return allowed;
}

static constexpr int refused = -1;

bool RunStateCls::RequestPause()
{
    return ChangeAbortState (
        [this] (int s)
        {
            const bool holdsProgram = runMode == ProgramRunning && s != ResumeRequested;
            if (! holdsProgram)
                Permission::Stop();
            if (s != AbortNone)
                return refused;
            return runMode == RunIdle ? (int) AbortNone : PauseRequested;
        });
}

bool RunStateCls::SetPaused()
{
    return ChangeAbortState ([] (int s) { return s <= PauseRequested ? Paused : refused; });
}

bool RunStateCls::RequestResume()
{
    return ChangeAbortState (
        [this, asked = Permission::Current()] (int s)
        {
            if (s != Paused || ! asked.Holds())
                return refused;
            permission = asked;
            requestTime = Clock::Seconds();
            return (int) ResumeRequested;
        });
}

bool RunStateCls::TakeResume()
{
    bool goesOn = false;
    ChangeAbortState (
        [&] (int s)
        {
            if (s != ResumeRequested)
                return refused;
            goesOn = IsInTime();
            return goesOn ? (int) AbortNone : Paused;
        });
    return goesOn;
}

/** Called under abortLock. An operator who has pressed Start over a second ago doesn't expect a motion any more. */
bool RunStateCls::IsInTime() const
{
    constexpr double patience = 1.0; // s
    return permission.Holds() && Clock::Seconds() - requestTime <= patience;
}

/** Called under abortLock. The owner's script for a stop hasn't moved yet, and no pause or emergency stop has come. */
bool RunStateCls::IsStill() const
{
    return abortState == AbortNone && Clock::Seconds() < stillUntil;
}

bool RunStateCls::MayBegin()
{
    const std::lock_guard<std::mutex> guard (abortLock);
    return IsInTime() || IsStill();
}

Permission RunStateCls::GetPermission()
{
    const std::lock_guard<std::mutex> guard (abortLock);
    return permission;
}

bool RunStateCls::ClearPause()
{
    return ChangeAbortState ([] (int s) { return s <= ResumeRequested ? AbortNone : refused; });
}

bool RunStateCls::RequestStop()
{
    return ChangeAbortState (
        [this] (int s)
        {
            Permission::Stop();
            if (s > StopRequested)
                return refused;
            return (runMode == RunIdle && s == AbortNone) || IsStill() ? (int) AbortNone : StopRequested;
        });
}

bool RunStateCls::SetStopped()
{
    return ChangeAbortState ([] (int s) { return s <= StopRequested ? Stopped : refused; });
}

bool RunStateCls::ClearStop()
{
    return ChangeAbortState ([] (int s) { return s == StopRequested || s == Stopped ? AbortNone : refused; });
}

bool RunStateCls::RequestEStop()
{
    return ChangeAbortState (
        [this] (int s)
        {
            estopReleased = false;
            if (s < EStopRequested) // the controller repeats its report as long as the e-stop lasts
                Permission::Stop();
            return s <= EStopRequested ? EStopRequested : refused;
        });
}

bool RunStateCls::SetEStopped()
{
    return ChangeAbortState ([] (int s) { return s <= EStopRequested ? EStopped : refused; });
}

bool RunStateCls::ClearEStop()
{
    return ChangeAbortState (
        [this] (int s)
        {
            if (s >= EStopRequested && ! estopReleased)
                Permission::Stop();
            if (s == EStopped && runMode == RunIdle)
                return (int) AbortNone;
            if (s >= EStopRequested)
                estopReleased = true;
            return s == AbortNone || s >= EStopRequested ? s : refused;
        });
}

bool RunStateCls::AdmitRun (int mode, const Permission& asked)
{
    return ChangeAbortState (
        [&] (int s)
        {
            const bool mayStart = runMode == RunIdle || s == AbortNone || s == Paused;
            const bool isStopScript = runMode == RunIdle && IsStill();
            if (! mayStart || ! (asked.Holds() || isStopScript))
                return refused;
            permission = asked;
            requestTime = Clock::Seconds();
            runMode = mode;
            return s <= Stopped ? (int) AbortNone : s;
        });
}

int RunStateCls::TakePauseAndStop()
{
    int previous = AbortNone;
    ChangeAbortState (
        [&] (int s)
        {
            previous = s;
            return s <= Stopped ? (int) AbortNone : s;
        });
    return previous;
}

void RunStateCls::SettleIdle()
{
    ChangeAbortState (
        [this] (int s)
        {
            if (runMode != RunIdle)
                return s;
            if (s == EStopRequested)
                return (int) EStopped;
            return s == EStopped && ! estopReleased ? s : (int) AbortNone;
        });
}

void RunStateCls::SetPendingEvent (int code)
{
    const std::lock_guard<std::mutex> guard (abortLock);
    pendingEvent = code;
}

bool RunStateCls::PostEvent (int code)
{
    const std::lock_guard<std::mutex> guard (abortLock);
    if (runMode == RunIdle || pendingEvent != 0)
        return false;
    pendingEvent = code;
    return true;
}
