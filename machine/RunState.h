#pragma once

#include "core/Live.h"
#include "core/Permission.h"

#include <mutex>

/**
    What the engine is doing and what was asked of it: the run mode, the abort state (pause, stop and emergency stop) and the
    event that the controller reported. Any thread may call; nothing here ever waits.
*/
class RunStateCls
{
public:
    enum RunMode
    {
        RunIdle = 0,
        JogRequested = 1,
        RunRequested = 2,
        JogRunning = 3,
        ProgramRunning = 4 // a program or a command
    };

    enum AbortState
    {
        AbortNone = 0,
        PauseRequested = 1,
        Paused = 2,
        ResumeRequested = 3,
        StopRequested = 4,
        Stopped = 5,
        EStopRequested = 6,
        EStopped = 7
    };

    enum ControllerEvent
    {
        EventOther = 122,
        EventProbe = 201
    };

    virtual ~RunStateCls() = default;

    int GetRunMode() const { return runMode; }
    bool IsRunIdle() const { return runMode == RunIdle; }
    int GetAbortState() const { return abortState; }
    /** Nested commands and jogs; 0 while the loaded program itself runs. */
    int GetRunItemCount() const { return runItemCount; }

    // False when the state does not allow the change (see the table in RunState.cpp). Stop and e-stop also end every Permission,
    // whatever they return, and so does a pause that finds nothing to hold.
    bool RequestPause();
    bool SetPaused();
    bool RequestResume();
    /** Ends the pause after RequestResume. False, and still paused, after a stop or when the request is over a second old. */
    bool TakeResume();
    bool ClearPause();
    bool RequestStop();
    bool SetStopped();
    bool ClearStop();
    bool RequestEStop();
    bool SetEStopped();
    /** During a run the release is only remembered: the run still ends by the e-stop. */
    bool ClearEStop();

    /** The controller's event that nobody has taken yet, 0 none. */
    int GetPendingEvent() const { return pendingEvent; }
    void SetPendingEvent (int code);
    /** For drivers: the event counts when a run is active and none is pending. */
    bool PostEvent (int code);

protected:
    /** The permission of the run's start, or of its last resume. */
    Permission GetPermission();
    /** There has been no stop since that request, and it is at most a second old: a silent controller may have held it up. */
    bool MayBegin();
    /** After each change of the abort state. The engine or the controller may be locked: don't wait for another thread. */
    virtual void AbortStateChanged() {}

    Live<int> runMode;
    Live<int> runItemCount;
    /**
        The owner's script for a stop may switch off a laser. So until this time (s) another stop doesn't end the script, but only
        keeps it from moving. 0 once the script moves or has ended.
    */
    Live<double> stillUntil;

    /** Begins a run. False after a stop, and while the run that it would interrupt is about to pause, go on or end. */
    bool AdmitRun (int mode, const Permission& permission);
    /** The state at the end of a run; 1 to 5 become 0. */
    int TakePauseAndStop();
    /** While nothing runs: pause and stop are over, an e-stop that was only requested is reached, one that was released ends. */
    void SettleIdle();

private:
    template <typename Change>
    bool ChangeAbortState (Change change);
    bool IsInTime() const;
    bool IsStill() const;

    std::mutex abortLock; // guards changes of those below, and the admission of a run
    Live<int> abortState;
    Live<int> pendingEvent;
    Permission permission;
    double requestTime = 0.0; // s
    bool estopReleased = false;
};
