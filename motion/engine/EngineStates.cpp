#include "core/Clock.h"
#include "interpreter/parser/Program.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "motion/planner/Interpolator.h"

using Guard = std::lock_guard<std::recursive_mutex>;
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
    switch (GetPlanner())
    {
        case MotionInterp::StateUnexpectedEvent:
            abortAtOnce = true;
            ReportEnd (GetRunMode() == JogRunning ? nullptr : "Probe trip received but not expected.");
            return true;
        case MotionInterp::StateExpectedEvent:
            if (GetAbortState() >= EStopRequested)
            {
                SetEStopped();
                SetPlanner (MotionInterp::StateEStopped);
                return true;
            }
            if (eventCode != 0)
                return false;
            TakeEvent();
            return true;
        case MotionInterp::StateHalted:
        {
            const bool started = GetRunMode() != JogRunning && jog.Process();
            Clock::Sleep (started ? 1.0 : restingSleep);
            return true;
        }
        case MotionInterp::StatePaused: Clock::Sleep (restingSleep); return true;
        case MotionInterp::StateStopped:
            stopEnded = GetRunItemCount() == 0;
            ReportEnd (nullptr);
            return true;
        case MotionInterp::StateEStopped:
            estopEnded = GetRunItemCount() == 0;
            abortAtOnce = true;
            ReportEnd (nullptr);
            return true;
        case MotionInterp::StateFinished: HandleFinished(); return true;
        case MotionInterp::StateProgramEnd1:
        case MotionInterp::StateProgramEnd2: ReportEnd (nullptr); return true;
        case MotionInterp::StateZeroSpeed: ReportEnd ("Can not move with zero speed."); return true;
        case MotionInterp::StateLimitReached:
            ReportEnd (GetRunMode() == JogRunning ? nullptr : "Machine limit reached.");
            return true;
        case MotionInterp::StateSyncFailed: ReportEnd ("Synchronization failed."); return true;
        case MotionInterp::StateConnectionLost:
            // Another controller, or none, is told once and by the loop.
            if (machine.GetConnectTime() == connectTime)
                ReportEnd (dispatchError.empty() ? "Connection with controller failed." : dispatchError.c_str());
            return true;
        case MotionInterp::StateUnknownPosition: ReportEnd ("Can not move from unknown position."); return true;
        case MotionInterp::StateProbeNotTripped: ReportEnd ("Probe was expected to trip."); return true;
        default: return false;
    }
}

void MotionEngineCls::ReportEnd (const char* message)
{
    plannerReported = true;
    if (message != nullptr)
        ShowError (services.Translate (message));
    SetPlanner (MotionInterp::StateFinished);
}

// ---- The end of motion ----

void MotionEngineCls::HandleFinished()
{
    if (! finishing)
    {
        finishing = true;
        drainTime = Clock::Milliseconds();
        plannerReported = plannerReported || interpreterStatus != 0;
        queue.DiscardUnread();
        if (! abortAtOnce)
            machine.CtrlFlushMoves();
    }
    // The last moves, and the ramp of a stop, are still in the controller.
    abortAtOnce = abortAtOnce || GetAbortState() >= EStopRequested;
    if (! abortAtOnce && IsDraining())
    {
        Clock::Sleep (1.0);
        return;
    }
    finishing = false;
    abortAtOnce = false;
    machine.CtrlAbort();
    machine.CtrlDiscardMoves();
    SetPendingEvent (0);

    const int abort = GetAbortState();
    const bool aborted = abort >= StopRequested || estopEnded || stopEnded;
    ClearPauseAndStop();
    bool nested = false;
    {
        const Guard guard (engineLock);
        nested = ! runItems.empty() && runItems.back()->nested;
    }

    if (nested && ! aborted && ! services.GetProgram().errors.HasError())
    {
        SetRunMode (NestedFinished);
    }
    else if (nested || GetRunMode() == ProgramRunning)
    {
        plannerReported = plannerReported || aborted;
        SetRunMode (RunEnding);
    }
    else
    {
        Reset();
        EndRun();
    }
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
    syncWait = true;
    eventCode = code != 0 ? code : noEvent;
    eventArmed = true;
    SetPendingEvent (0);
}

bool MotionEngineCls::HandleControllerEvent()
{
    if (eventCode == 0 || ! machine.IsBufferEmpty())
        return false;
    const bool tripped = eventCode == EventOther || eventCode == EventProbe;
    const bool mayMiss = probeMode == 3 || probeMode == 5;
    const bool mustTrip = probeMode == 1 || probeMode == 2 || probeMode == 4;
    if (tripped || (eventCode == noEvent && mayMiss))
    {
        SetPlanner (MotionInterp::StateIdle);
        Replan();
    }
    else
    {
        replan = false;
        restart = false;
        SetPlanner (eventCode == noEvent && mustTrip ? MotionInterp::StateProbeNotTripped : MotionInterp::StateFinished);
    }
    eventCode = 0;
    probeMode = 0;
    return true;
}
