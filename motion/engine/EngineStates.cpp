#include "core/Clock.h"
#include "interpreter/run/Program.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "motion/planner/Interpolator.h"

using State = MotionInterp::StateEnum;

static constexpr int noEvent = -1;
static constexpr double restingSleep = 5.0; // ms

int MotionEngineCls::GetPlanner() const
{
    return planner->GetState();
}

void MotionEngineCls::SetPlanner (int state)
{
    planner->SetState ((State) state);
    plannerState = state;
}

/** True when the planner's state needs attention before the next records. */
bool MotionEngineCls::HandleState()
{
    if (CanResume() && std::exchange (work.tellGap, false))
        TellGap();
    switch (GetPlanner())
    {
        case MotionInterp::StateUnexpectedEvent:
            machine.CtrlAbort();
            machine.CtrlDiscardMoves();
            ReportEnd (GetRunMode() == JogRunning ? nullptr : "Probe trip received but not expected.");
            return true;
        case MotionInterp::StateExpectedEvent:
            if (GetAbortState() >= EStopRequested)
            {
                SetEStopped();
                SetPlanner (MotionInterp::StateEStopped);
                return true;
            }
            if (GetAbortState() >= StopRequested)
            {
                SetStopped();
                SetPlanner (MotionInterp::StateStopped); // the contact has ended its ramp, and the run with it
                return true;
            }
            if (work.eventCode != 0)
                return false;
            TakeEvent();
            return true;
        case MotionInterp::StateHalted:
        {
            RestInPause();
            if (currentInterp != nullptr)
                currentInterp->KeepModes();
            const bool started = GetRunMode() != JogRunning && jog.Process();
            Clock::Sleep (started ? 1.0 : restingSleep);
            return true;
        }
        case MotionInterp::StatePaused:
            if (GetRunMode() == JogRunning && planner->HasPausedJog())
            {
                ReportEnd (nullptr); // Start resumes programs, not jogs
                return true;
            }
            RestInPause();
            Clock::Sleep (restingSleep);
            return true;
        case MotionInterp::StateStopped:
        case MotionInterp::StateEStopped: ReportEnd (nullptr); return true;
        case MotionInterp::StateFinished: HandleFinished(); return true;
        case MotionInterp::StateProgramEnd1:
        case MotionInterp::StateProgramEnd2: ReportEnd (nullptr); return true;
        case MotionInterp::StateZeroSpeed: ReportEnd ("Can not move with zero speed."); return true;
        case MotionInterp::StateLimitReached:
            ReportEnd (GetRunMode() == JogRunning ? nullptr : "Machine limit reached.");
            return true;
        case MotionInterp::StateSyncFailed: ReportEnd ("Synchronization failed."); return true;
        case MotionInterp::StateConnectionLost:
            // HandleNewConnection tells the operator that the controller is gone, or another one.
            if (machine.GetConnectTime() == connectTime)
                ReportEnd (work.dispatchError.empty() ? "Connection with controller failed." : work.dispatchError.c_str());
            return true;
        case MotionInterp::StateUnknownPosition: ReportEnd ("Can not move from unknown position."); return true;
        case MotionInterp::StateProbeNotTripped: ReportEnd ("Probe was expected to trip."); return true;
        default: return false;
    }
}

/** Tells why the program has paused, unless it has been resumed already. A Start that is pressed meanwhile is taken back. */
void MotionEngineCls::TellGap()
{
    if (GetAbortState() != Paused)
        return;
    ShowError (services.Translate ("The machine has run out of moves, because the computer or its connection was held up. "
                                   "While it is paused, Start goes on from here."));
    if (GetAbortState() == ResumeRequested && ClearPause())
        SetPaused();
}

void MotionEngineCls::ReportEnd (const char* message)
{
    work.EndBy (RunWork::Failed);
    if (message != nullptr)
        ShowError (services.Translate (message));
    SetPlanner (MotionInterp::StateFinished);
}

// ---- The end of motion ----

/** Ends the run when the controller has executed the last moves, or the ramp of a stop, and the program's files are written. */
void MotionEngineCls::HandleFinished()
{
    jog.End();
    queue.DiscardUnread();
    if (GetAbortState() < EStopRequested)
        machine.CtrlFlushMoves();
    const bool isHeldUp = IsDraining() || (files.IsBusy (diskPatience) && GetAbortState() < StopRequested);
    if (work.reading || (isHeldUp && GetAbortState() < EStopRequested)) // the interpreter may still be in the middle of a line
    {
        jog.Process(); // none can begin yet, but it hears which keys are let go
        Clock::Sleep (1.0);
        return;
    }
    StopUnseenSpindle();
    machine.CtrlAbort();
    machine.CtrlDiscardMoves();
    LeaveRun();
}

// ---- Pauses ----

/**
    Every halted or paused program goes on through here. The planner has taken the resume and will move with its next cycle. Call
    it without the engine's lock, as it locks the modal state.
*/
void MotionEngineCls::GoOn()
{
    if (GetRunMode() != ProgramRunning)
        return; // a jog
    jog.Interrupt();
    TurnSpindle();
    if (currentInterp != nullptr)
        currentInterp->RestoreModes();
}

/** The planner rests before the controller does: waits until the axes really stand. */
void MotionEngineCls::RestInPause()
{
    if (work.resting)
        return;
    machine.CtrlFlushMoves(); // nothing comes that they could go with
    StopUnseenSpindle();
    if (! IsControllerDone() || GetPendingEvent() != 0)
        return;
    TrackExecution();
    SaveState (*machine.GetModalValues()); // a zero must not wait for the end of a program that runs for hours
    if (GetPlanner() == MotionInterp::StateHalted)
        jog.EndInterruption();
    lastRest = Clock::Seconds();
    work.resting = true; // from here on Start resumes
}

/** The probe was touched while the axes rest. The controller takes no more moves until it is told to begin anew. */
void MotionEngineCls::IgnoreTouch()
{
    int32_t steps[axisCount];
    std::copy_n (machine.GetStatus().motorSteps, axisCount, steps);
    SetPendingEvent (0);
    machine.CtrlBegin (-1, -1, 0, steps);
}

// ---- Probing ----

/** The move that a probe should end is over: what has the controller reported? */
void MotionEngineCls::TakeEvent()
{
    if (! IsControllerDone())
    {
        Clock::Sleep (1.0);
        return;
    }
    const int code = GetPendingEvent() & 0x0FFFFFFF;
    work.syncWait = true;
    work.eventCode = code != 0 ? code : noEvent;
    work.eventArmed = true;
    if (code != 0)
        work.gap = RunWork::GapNone; // the axes stand where the contact has stopped them, and not where they were planned to be
    SetPendingEvent (0);
}

bool MotionEngineCls::HandleControllerEvent()
{
    if (work.eventCode == 0 || ! machine.IsBufferEmpty())
        return false;
    const bool tripped = work.eventCode == EventOther || work.eventCode == EventProbe;
    const bool mayMiss = work.probeMode == 3 || work.probeMode == 5;
    const bool mustTrip = work.probeMode == 1 || work.probeMode == 2 || work.probeMode == 4;
    if (tripped || (work.eventCode == noEvent && mayMiss))
    {
        SetPlanner (MotionInterp::StateIdle);
        Replan();
        PauseAfterEvent();
    }
    else
    {
        work.replan = false;
        work.restart = false;
        SetPlanner (work.eventCode == noEvent && mustTrip ? MotionInterp::StateProbeNotTripped : MotionInterp::StateFinished);
    }
    work.eventCode = 0;
    work.probeMode = 0;
    return true;
}

/** If a pause was pressed just before the contact, the program pauses before its next move. */
void MotionEngineCls::PauseAfterEvent()
{
    if (TakeResume())
        GoOn();
    else if (GetAbortState() == Paused && ClearPause())
        RequestPause();
}
