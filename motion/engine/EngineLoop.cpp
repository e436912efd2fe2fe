#include "core/Clock.h"
#include "interpreter/parser/Program.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

using Guard = std::lock_guard<std::recursive_mutex>;

static constexpr double drainTimeout = 1000.0;    // ms without a sign of life from the controller's buffer
static constexpr double progressInterval = 100.0; // ms
static constexpr double delayRest = 501.0;        // ms of a dwell that are left to the controller alone

/*
    One pass polls the controller and then does a little of what the run mode asks for. Nothing in it blocks for long.

        0 idle ── 1 jog requested ── 3 jog running ──────────── 0
               └─ 2 run requested ── 4 running ── 5 ending ──── 0
                        └ 1, 2 from 4, halted at a pause ── 6 ── 4
*/
void MotionEngineCls::run()
{
    Reset();
    connectTime = 0;
    SetPlanner (MotionInterp::StateIdle);
    while (! threadShouldExit())
        Pass();
}

void MotionEngineCls::Pass()
{
    machine.CtrlPoll();
    dialogWait = dialogs->IsRunWaiting(); // looked at first: an answer that comes now counts in the next pass
    TakeDialogAnswers();
    if (IsNewConnection())
    {
        PassIdle();
        return;
    }
    TrackExecution();
    switch (GetRunMode())
    {
        case JogRequested: PassJogRequested(); break;
        case RunRequested: PassRunRequested(); break;
        case JogRunning: PassJogRunning(); break;
        case ProgramRunning: PassProgramRunning(); break;
        case RunEnding: PassEnding(); break;
        case NestedFinished: PassNestedFinished(); break;
        default: PassIdle(); break;
    }
}

/** True when there is no controller, or another one than before. A run can't go on with it. */
bool MotionEngineCls::IsNewConnection()
{
    const int64_t time = machine.GetConnectTime();
    if (time != 0 && time == connectTime)
        return false;
    if (! IsRunIdle())
    {
        const bool lost = time == 0 || connectTime != 0;
        DropImmediateCommands();
        plannerReported = true;
        FinishInterpreters();
        Reset();
        EndRun();
        if (lost)
            ShowError (services.Translate ("Controller disconnected!"));
    }
    connectTime = time;
    return true;
}

// ---- Starts ----

/** Everything that was read has been executed. */
void MotionEngineCls::ClearQueue()
{
    queue.DiscardUnread();
    queue.ReleaseUpTo (queue.GetReadIndex());
}

void MotionEngineCls::PushBegin (int flags)
{
    MotionCmd::Data record (MotionCmd::Begin);
    for (int i = 0; i < axisCount; ++i)
    {
        record.begin.startPosition[i] = machine.GetMotorPositionAxis (i);
        record.begin.backlashState[i] = machine.GetMotorBacklashAxis (i);
    }
    record.begin.beginFlags = flags;
    queue.Push (record);
}

void MotionEngineCls::PassJogRequested()
{
    ResetWaits();
    if (currentInterp != nullptr)
        currentInterp->KeepPlace();
    currentInterp = nullptr;
    if (! machine.IsVersionValid())
    {
        EndRun();
        return;
    }
    ClearQueue();
    restart = true;
    services.GetProgram().state.UpdateFromMachine();
    PushBegin (1);
    SetPendingEvent (0);
    ClearPauseAndStop();
    SetPlanner (MotionInterp::StateIdle);
    SetRunMode (JogRunning);
}

void MotionEngineCls::PassRunRequested()
{
    auto* interp = &services.GetProgram().interpreter;
    bool scan = false;
    const RunVars* vars = nullptr;
    bool nested = false;
    {
        const Guard guard (engineLock);
        if (! runItems.empty())
        {
            const auto& item = *runItems.back();
            interp = item.interp.get();
            scan = item.scanSubs;
            vars = &item.vars;
            nested = item.nested;
        }
    }
    if (nested)
        ResetWaits();
    else
        Reset();

    if (currentInterp != nullptr)
        currentInterp->KeepPlace();
    currentInterp = interp;
    if (! machine.IsVersionValid())
    {
        GiveUpStart (interp);
        return;
    }
    ClearQueue();
    interp->SetConsumers (consumer.get(), nullptr);
    if (interp->InitInterp (scan, vars) != Interpreter::InterpContinue)
    {
        GiveUpStart (interp);
        return;
    }
    SetPendingEvent (0);
    ClearPauseAndStop();
    SetPlanner (MotionInterp::StateIdle);
    SetRunMode (ProgramRunning);
}

void MotionEngineCls::GiveUpStart (Interpreter::InterpreterCls* interp)
{
    ShowGCodeError();
    interp->SetOptions (services.GetProgram().runOptions);
    interp->SetConsumers (nullptr, nullptr);
    Reset();
    EndRun();
}

// ---- Runs ----

/** A dialog of this run holds it up as soon as the axes rest, but never a stop. */
bool MotionEngineCls::WaitsForDialog() const
{
    return dialogWait && ! planner->IsMoving() && GetPlanner() != MotionInterp::StateFinished && GetAbortState() < StopRequested;
}

void MotionEngineCls::PassJogRunning()
{
    if (WaitsForDialog())
    {
        Clock::Sleep (1.0);
        return;
    }
    if (dialogWait)
        jog.Reset (true); // behind it nobody hears that the key is released
    SendImmediateCommands();
    RunPlanner();
    if (! IsSynchronising() && ! HandleState())
        FeedQueue();
}

void MotionEngineCls::PassProgramRunning()
{
    if (WaitsForDialog())
    {
        Clock::Sleep (1.0);
        return;
    }
    SendImmediateCommands();
    if (HandleWaits())
    {
        Clock::Sleep (1.0);
        return;
    }
    RunPlanner();
    if (dialogs->IsRunWaiting() && ! dialogWait)
        return; // the program has just opened one
    if (IsSynchronising() || HandleState() || HandleControllerEvent())
        return;
    if (replan)
        Replan();
    else
        StepInterpreter();
}

void MotionEngineCls::RunPlanner()
{
    const int state = GetPlanner();
    const bool halted = state == MotionInterp::StateHalted || state == MotionInterp::StatePaused;
    if (syncWait || (replan && ! halted))
        return;
    if (restart && state == MotionInterp::StateAnalysing)
        SetPlanner (MotionInterp::StateIdle);
    while (CyclePlanner())
    {
    }
}

/** True while the machine is in motion and must get its next position without a gap. */
bool MotionEngineCls::CyclePlanner()
{
    const int state = GetPlanner();
    if (eventArmed && state != MotionInterp::StateIdle && state != MotionInterp::StateInterpolating)
    {
        SetPendingEvent (0);
        eventArmed = state != MotionInterp::StateAnalysing;
    }
    if (restart && state == MotionInterp::StateIdle)
    {
        restart = false;
        syncWait = true;
        SetPendingEvent (0);
    }

    if (state == MotionInterp::StateHalted)
    {
        // Commands and jogs may start while the program is halted: not in the same moment as it goes on.
        const Guard guard (engineLock);
        if (GetRunMode() != ProgramRunning && GetRunMode() != JogRunning)
            return false;
        planner->SwitchState();
        plannerState = planner->GetState();
    }
    else
    {
        planner->SwitchState();
        plannerState = planner->GetState();
    }

    if (jog.IsActive())
        jog.CheckTimeout();
    TrackExecution();
    const bool newDialog = ! dialogWait && dialogs->IsRunWaiting();
    return GetPlanner() == MotionInterp::StateInterpolating && ! threadShouldExit() && ! syncWait && waitInput == 0 &&
           pendingCount == 0 && ! newDialog;
}

/** What the controller has passed is released, and the operator sees how far the move in work goes. */
void MotionEngineCls::TrackExecution()
{
    const bool program = GetRunMode() == ProgramRunning || GetRunMode() == RunEnding;
    if (program && GetRunItemCount() == 0 && machine.GetLastLine() >= 0)
        lastLine = machine.GetLastLine();

    const int index = machine.GetSourceIndex();
    if (index == executedIndex)
        return;
    if (const auto* record = queue.GetItem (index); record != nullptr && (record->IsMove() || record->type == MotionCmd::Begin))
    {
        POSITION target (record->GetEndPosition());
        for (int i = 0; i < axisCount && record->IsMove(); ++i)
            if (record->move.endCorr.length[i / 3] > 0.0)
                target.values[i] = record->move.endCorr.endPoint[i]; // on the rounded corner
        machine.SetTargetPosition (&target);
    }
    if (executedIndex >= 0 && index >= 0)
        queue.ReleaseUpTo (executedIndex);
    executedIndex = index;
}

// ---- Waits ----

/** For an input, or for a long dwell. A pause or stop ends both. */
bool MotionEngineCls::HandleWaits()
{
    const double now = Clock::Milliseconds();
    const bool interrupted = GetAbortState() != AbortNone;
    if (waitInput > 0)
    {
        if (interrupted || (machine.GetInputs() >> (waitInput - 1) & 1u) != 0)
            EndWait();
        else
            ShowWait ((now - waitInputStart) * 0.001);
        return waitInput > 0;
    }
    if (delayEnd > 0.0)
    {
        if (interrupted || delayEnd - now < delayRest)
            EndWait();
        else
            ShowWait ((delayEnd - now) * 0.001);
        return delayEnd > 0.0;
    }
    return false;
}

void MotionEngineCls::ShowWait (double seconds)
{
    const double now = Clock::Milliseconds();
    if (now - progressTime <= progressInterval)
        return;
    progressTime = now;
    services.SetProgressText (juce::String (seconds, 1) + "s");
}

void MotionEngineCls::EndWait()
{
    syncWait = true;
    waitInput = 0;
    delayEnd = 0.0;
    progressTime = 0.0;
    services.SetProgressText ({});
}

/** Records of lines that the modal state has already passed: the rest of a line, or moves held back by G41 and G42. */
bool MotionEngineCls::HasWaitingRecords() const
{
    if (queue.GetUnreadCount() > 0)
        return true;
    if (currentInterp == nullptr || ! currentInterp->IsRunning())
        return false;
    auto& commands = currentInterp->GetParser().cmdQueue;
    return commands.GetCount() > 0 || commands.GetCompensation().IsActive();
}

/** Everything that was sent has been executed. The last report may be older than the last command, so it is asked again. */
bool MotionEngineCls::IsControllerDone()
{
    if (! machine.IsBufferEmpty())
        return false;
    machine.CtrlPollNow();
    return machine.IsBufferEmpty();
}

/** True until the controller has executed everything. Then the interpreter goes on from where the machine really is. */
bool MotionEngineCls::IsSynchronising()
{
    if (! syncWait)
        return false;
    if (waitInput > 0 || delayEnd > 0.0)
        return true; // these end it
    if (GetAbortState() < EStopRequested && ! IsControllerDone())
    {
        Clock::Sleep (1.0);
        return true;
    }
    const bool wanted = replan || syncReplan;
    syncWait = false;
    restart = false;
    replan = false;
    if (GetRunMode() == ProgramRunning && probeMode < 1)
    {
        if (! HasWaitingRecords())
        {
            replan = services.GetProgram().state.UpdateFromMachine() || wanted;
        }
        else
        {
            checkStart = true;
            if (newPosition)
            {
                PushBegin (0);
                SetPlanner (MotionInterp::StateIdle);
            }
        }
    }
    newPosition = false;
    syncReplan = false;
    return false;
}

void MotionEngineCls::Replan()
{
    replan = false;
    queue.DiscardUnread();
    if (currentInterp != nullptr)
        currentInterp->Abort();
    restart = true;
}

// ---- The next records ----

void MotionEngineCls::StepInterpreter()
{
    if (queue.GetUnreadCount() > 0 || GetPlanner() > MotionInterp::StateAnalysing || planner->HasRecordsToPlan() || restart ||
        interpreterStatus != 0)
        return;
    if (currentInterp == nullptr || ! currentInterp->IsRunning())
        return;
    const int status = currentInterp->NextInterp();
    if (status == Interpreter::InterpError || status == Interpreter::InterpEndedEarly)
        EndByInterpreter (status);
}

/** The moves in front of the faulty line are still executed, to a stop. */
void MotionEngineCls::EndByInterpreter (int status)
{
    if (GetPlanner() == MotionInterp::StateIdle && queue.GetUnreadCount() == 0)
    {
        SetPlanner (status == Interpreter::InterpError ? MotionInterp::StateProgramEnd1 : MotionInterp::StateProgramEnd2);
        return;
    }
    interpreterStatus = status;
    queue.Push (MotionCmd::Data (MotionCmd::End));
}

void MotionEngineCls::FeedQueue()
{
    if (queue.GetUnreadCount() > 0 || planner->HasRecordsToPlan())
        return;
    const Guard guard (engineLock);
    if (runItems.empty() || runItems.back()->records.empty())
    {
        SetPlanner (MotionInterp::StateFinished);
        return;
    }
    auto& records = runItems.back()->records;
    if (Command (records.front().get()) != 0)
        records.pop_front();
}

// ---- Ends ----

/** The controller still executes, and shows signs of life. */
bool MotionEngineCls::IsDraining()
{
    if (! machine.IsInitialized() || IsControllerDone())
        return false;
    double mark = machine.GetBufferUtilization() + machine.GetSourceIndex();
    for (int i = 0; i < axisCount; ++i)
        mark += (i + 1) * machine.GetMotorPositionAxis (i);
    const double now = Clock::Milliseconds();
    if (mark != drainMark)
    {
        drainMark = mark;
        drainTime = now;
    }
    return now - drainTime < drainTimeout;
}

void MotionEngineCls::PassEnding()
{
    if (IsDraining())
    {
        Clock::Sleep (1.0);
        return;
    }
    FinishInterpreters();
    ShowGCodeError();
    Reset();
    EndRun();
    SetPendingEvent (0);
}

/** A run that did not reach its end leaves the modal state as its open subprograms found it; so does one halted below it. */
void MotionEngineCls::FinishInterpreters()
{
    auto& program = services.GetProgram();
    std::vector<Interpreter::InterpreterCls*> interpreters;
    {
        const Guard guard (engineLock);
        for (auto item = runItems.rbegin(); item != runItems.rend(); ++item)
            if ((*item)->interp != nullptr)
                interpreters.push_back ((*item)->interp.get());
    }
    interpreters.push_back (&program.interpreter);

    bool broken = plannerReported || GetAbortState() >= StopRequested || program.errors.HasError();
    for (auto* interp : interpreters)
    {
        if (! interp->IsRunning())
            continue;
        if (broken)
            interp->UnwindFrames();
        interp->Finish();
        interp->SetConsumers (nullptr, nullptr);
        if (! broken)
            services.DeselectListing();
        broken = true;
    }
    program.interpreter.SetOptions (program.runOptions);
    program.interpreter.SetConsumers (nullptr, nullptr);
}

void MotionEngineCls::ShowGCodeError()
{
    const auto text = services.GetProgram().errors.GetText (true);
    if (text.empty())
        return;
    services.PrintGCodeError();
    ShowError (juce::String::fromUTF8 (text.c_str()));
}

/** Back to the program below, halted at its pause as before. */
void MotionEngineCls::PassNestedFinished()
{
    if (IsDraining())
    {
        Clock::Sleep (1.0);
        return;
    }
    std::unique_ptr<RunItem> finished;
    {
        const Guard guard (engineLock);
        if (! runItems.empty())
        {
            finished = std::move (runItems.back());
            runItems.pop_back();
            runItemCount = (int) runItems.size();
        }
        currentInterp = runItems.empty() ? &services.GetProgram().interpreter : runItems.back()->interp.get();
    }
    ResetWaits();
    ClearQueue();
    services.GetProgram().state.UpdateFromMachine();
    if (HasWaitingRecords())
        currentInterp->RestorePlace();
    PushBegin (0);
    queue.Push (MotionCmd::Data (MotionCmd::Pause));
    restart = true;
    SetPlanner (MotionInterp::StateIdle);
    SetRunMode (ProgramRunning);
    if (finished != nullptr && finished->done)
        finished->done();
}

// ---- Idle ----

void MotionEngineCls::PassIdle()
{
    Clock::Sleep (1.0);
    if (GetAbortState() != AbortNone)
    {
        ClearPauseAndStop();
        SettleEStop();
    }
    if (IsRunIdle())
        SetPlanner (MotionInterp::StateIdle);
    if (std::exchange (estopEnded, false))
    {
        services.RunOnEStop();
        services.RequestRefresh();
    }
    if (std::exchange (stopEnded, false))
    {
        StartStopScript();
        services.RunOnStop();
    }
    if (runEnded)
        ReportRunEnd();
    SendImmediateCommands();
    jog.Process();
}

void MotionEngineCls::ReportRunEnd()
{
    runEnded = false;
    services.GetProgram().state.UpdateFromMachine();
    services.RunEnded (lastLine + 1);
    lastLine = -1;
    machine.GetStatus().lastLine = -1;
}

/** Told where the program was stopped, it can lift the tool or close a clamp. */
void MotionEngineCls::StartStopScript()
{
    const juce::String name (services.GetSettings().eventOnStop);
    const auto folder = services.GetProfileFolder().getChildFile ("Scripts");
    const auto file = folder.getChildFile (name);
    if (name.isEmpty() || ! file.isAChildOf (folder) || ! file.existsAsFile() || ! IsReady())
        return;

    auto* interp = BeginCommand ([this] { services.RequestRefresh(); });
    if (interp == nullptr)
        return;
    RunVars vars;
    if (lastLine >= 0)
        vars["line"] = lastLine + 1;
    const bool loaded = interp->GetProgram()->LoadFile (file.getFullPathName().toWideCharPointer()) >= 0;
    if (loaded && StartRun (true, &vars))
        return;
    EndCommand (interp);
    ShowError (services.Translate (loaded ? "Motion engine is not ready!" : "Unable to open file") + "\n" +
               file.getFullPathName());
}
