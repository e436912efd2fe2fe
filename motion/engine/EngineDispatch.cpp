#include "core/Axis.h"
#include "core/Clock.h"
#include "core/Live.h"
#include "core/Permission.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "motion/engine/MotorSteps.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Seconds. The program waits for a shorter dwell only if it follows another one: such a loop looks at an input after each dwell.
// The dots of a laser have switches or moves between their dwells, and go on without a wait.
static constexpr double shortestSyncDelay = 0.1;

bool MotionEngineCls::SendCommand (int sourceIndex, MotionCmd::Data* record, const double* position, bool backlashOnly)
{
    if (threadShouldExit())
        return false;
    if (GetRunItemCount() > 0)
        record->line = -1; // lines are those of the loaded program

    const Room room = WaitForRoom();
    if (room != Room::Free)
        return room == Room::Dropped;

    if (sourceIndex >= 0 && record->type != MotionCmd::Delay && record->type != MotionCmd::Comment)
        work.dwelling = false;
    if (record->IsMove() || record->type == MotionCmd::Jog)
    {
        if (! SendMove (sourceIndex, *record, position, backlashOnly))
            return false;
    }
    else
    {
        if (! record->IsImmediate())
        {
            machine.CtrlFlushMoves();
            if (! EndMoveAfterGap (sourceIndex, *record))
                return true;
        }
        SendOther (sourceIndex, *record, position);
    }

    if (sourceIndex >= 0 && std::exchange (lastSourceIndex, sourceIndex) != sourceIndex && ! machine.CtrlHasSourceIndex())
        machine.GetStatus().sourceIndex = sourceIndex;
    return work.dispatchError.empty();
}

// ---- Room in the controller ----

MotionEngineCls::Room MotionEngineCls::WaitForRoom()
{
    while (machine.GetBufferAvailable() < 1)
        if (const Room room = WaitForChange(); room != Room::Free)
            return room;
    return Room::Free;
}

MotionEngineCls::Room MotionEngineCls::WaitForChange()
{
    if (machine.GetConnectTime() == 0 || machine.GetConnectTime() != connectTime || threadShouldExit())
        return Room::Gone;
    if (GetAbortState() >= EStopRequested)
        return Room::Dropped;
    Clock::Sleep (1.0);
    machine.CtrlPollNow();
    return Room::Free;
}

// ---- Motor steps ----

/** False, with the reason in work.dispatchError, for a position that no motor can take. */
bool MotionEngineCls::ToSteps (const double* position, bool withBacklash, int32_t* steps)
{
    const auto& settings = services.GetSettings();
    for (int i = 0; i < axisCount; ++i)
    {
        const double offset = withBacklash ? planner->GetBacklashValue (i) : 0.0;
        const double value = getMotorStep (position[i] + offset, settings.motorStepsPerUnit[i]);
        if (! (std::abs (value) <= std::numeric_limits<int32_t>::max()))
        {
            work.dispatchError = "Position is out of range.";
            return false;
        }
        steps[i] = (int32_t) value;
    }
    return true;
}

void MotionEngineCls::BacklashSteps (int16_t* steps) const
{
    const auto& settings = services.GetSettings();
    for (int i = 0; i < axisCount; ++i)
        steps[i] =
            (int16_t) juce::jlimit (-32768.0, 32767.0, std::nearbyint (planner->GetBacklash (i) * settings.motorStepsPerUnit[i]));
}

static uint8_t getMoveFlags (const MotionCmd::Data& record)
{
    if (record.type == MotionCmd::Jog)
        return ControllerCls::MoveJog;
    if (! record.IsMove())
        return ControllerCls::MoveTraverse; // the rest of the move before it
    if (record.move.speedMode >= MotionCmd::SpeedPerRevolution)
        return ControllerCls::MoveWithSpindle;
    if (record.move.probeMode > 0)
        return (uint8_t) (ControllerCls::MoveToContact | record.move.probeMode);
    return (uint8_t) (ControllerCls::MoveTraverse + record.type - MotionCmd::MoveTraverse);
}

/** False for a position that must not be sent. An emergency stop then keeps the machine from going on with what follows. */
bool MotionEngineCls::PassGuard (const MotionCmd::Data& record, const double* position)
{
    static const char* const messages[] = {"", "The next position is not a number.",
                                           "The next position is too far away to be reached in time.",
                                           "The next position is outside of the soft limits."};
    const auto finding = guard.Check (services.GetSettings(), record, position);
    if (finding.fault == PositionGuard::None)
        return true;
    if (GetAbortState() >= EStopRequested)
        return false;

    RequestEStop();
    machine.CtrlEStop (true);
    auto text = services.Translate (messages[finding.fault]) + "\n\n" + services.Translate ("Axis") + " " +
                juce::String::charToString ((juce::juce_wchar) axisLetterFromIndex (finding.axis));
    if (record.line >= 0)
        text << ", " << services.Translate ("Line") << " " << record.line + 1;
    ShowError (text);
    return false;
}

/** The move follows the spindle and must not fall behind it. */
static bool isSynchronised (const MotionCmd::Data& record)
{
    return record.IsMove() && record.move.speedMode >= MotionCmd::SpeedSynchronised;
}

bool MotionEngineCls::SendMove (int sourceIndex, const MotionCmd::Data& record, const double* position, bool backlashOnly)
{
    const int backlashType = services.GetSettings().motorBacklashType;
    int16_t backlash[axisCount];
    BacklashSteps (backlash);
    if (backlashType == BacklashExternal && backlashOnly)
    {
        if (! machine.CtrlBacklash (sourceIndex, record.line, backlash) && ! std::exchange (toldOfBacklash, true))
            services.SetStatusText (
                services.Translate ("This controller takes up no backlash: choose Internal in the settings."));
        return true;
    }

    stillUntil = 0.0; // a stop from now on ends the run; the check below sees every earlier one
    if (! work.hasMoved && ! GetPermission().Holds())
    {
        EndUnasked(); // it was stopped before its first move
        return true;
    }
    work.hasMoved = true;
    if (! PassGuard (record, position))
        return true; // the emergency stop ends the run
    int32_t steps[axisCount];
    if (! ToSteps (position, backlashType == BacklashInternal, steps))
        return false;
    const int16_t* const play = backlashType == BacklashInternal ? backlash : nullptr;
    return work.gap == RunWork::GapNone ? SendSteps (sourceIndex, record, steps, play)
                                        : GoOnAfterGap (sourceIndex, record, steps, play);
}

bool MotionEngineCls::SendSteps (int sourceIndex, const MotionCmd::Data& record, const int32_t* steps, const int16_t* backlash)
{
    const auto velocity = (float) planner->GetVelocity();
    const auto acceleration = (float) planner->GetAcceleration();
    while (! machine.CtrlMove (sourceIndex, record.line, steps, backlash, getMoveFlags (record), velocity, acceleration))
    {
        if (const Room room = WaitForChange(); room != Room::Free)
            return room == Room::Dropped;
        if (machine.GetStatus().movesLost)
        {
            machine.CtrlDiscardMoves();
            work.gap = isSynchronised (record) ? RunWork::GapInThread : RunWork::GapFound;
            std::copy_n (steps, axisCount, work.gapSteps.begin());
            return true;
        }
    }
    return true;
}

// ---- Gaps ----

/*
    In motion the engine is far ahead of the controller. When the link or the computer is held up for longer than that, the axes
    stop without a ramp. The driver finds that out: it sends no moves that come too late, and says that they are lost.

        planned    ~~~~~~~~~~~|  paused     operator    ~~~~~
        axes       ~~~~~~~~|       rest      resumes  ..~~~~~
                           a few cycles are lost      ^ caught up with from rest
*/

void MotionEngineCls::EndMotion()
{
    const bool inThread = planner->IsTapping() || work.gap == RunWork::GapInThread;
    work.gap = RunWork::GapHalted;
    if (inThread)
    {
        LoseThread();
        return;
    }
    planner->LoseSpeed();
    if (GetRunMode() == JogRunning)
    {
        EndUnasked();
        return;
    }
    work.tellGap = work.tellGap || GetAbortState() == AbortNone;
    RequestPause(); // changes nothing if a pause or stop was pressed in the gap
}

/** Ends the current run without a message. A program that is halted below it stays at its pause. */
void MotionEngineCls::EndUnasked()
{
    jog.End();
    ReportEnd (nullptr);
}

/** The axes stood in a thread while the spindle turned. A tap in its hole must move neither on nor back any more. */
void MotionEngineCls::LoseThread()
{
    // Commands that wait could turn the spindle back.
    DropImmediateCommands();
    machine.CtrlAbort();
    machine.CtrlSpindle (-1, -1, 0, true, 0.0f);
    spindle.direction = 0;
    ReportEnd ("Synchronization failed.");
}

/**
    Sends nothing until the planned motion goes on. Then the axes catch up with it from where they stand, as slowly as they need
    to. A pause or a stop ends that, too.
*/
bool MotionEngineCls::GoOnAfterGap (int sourceIndex, const MotionCmd::Data& record, const int32_t* steps, const int16_t* backlash)
{
    if (work.gap != RunWork::GapHalted || GetAbortState() != AbortNone ||
        std::equal (steps, steps + axisCount, work.gapSteps.begin()))
        return true;
    return CatchUp (sourceIndex, record, steps, backlash);
}

/** The next record relies on the end of the move before it, so the axes go there first. False: a stop has ended that. */
bool MotionEngineCls::EndMoveAfterGap (int sourceIndex, const MotionCmd::Data& record)
{
    if (GetAbortState() >= StopRequested && machine.GetStatus().movesLost)
        return false;
    if (work.gap == RunWork::GapNone)
        return true;
    int16_t backlash[axisCount];
    BacklashSteps (backlash);
    const bool withPlay = services.GetSettings().motorBacklashType == BacklashInternal;
    CatchUp (sourceIndex, record, work.gapSteps.data(), withPlay ? backlash : nullptr);
    machine.CtrlFlushMoves();
    return GetAbortState() < StopRequested;
}

bool MotionEngineCls::CatchUp (int sourceIndex, const MotionCmd::Data& record, const int32_t* steps, const int16_t* backlash)
{
    const bool isMove = record.IsMove() || record.type == MotionCmd::Jog;
    const int end = isMove ? PauseRequested : StopRequested;
    machine.CtrlDiscardMoves();
    while (! machine.IsBufferEmpty())
        if (const Room room = WaitForChange(); room != Room::Free)
            return room == Room::Dropped;
    machine.CtrlPollNow();
    if (GetPendingEvent() != 0)
        return true; // a contact has ended the motion, and the controller takes nothing until it is told to begin anew
    machine.CtrlBegin (sourceIndex, record.line, 0, steps); // moves go by differences from where they stand
    int32_t start[axisCount], way = 0;
    for (int i = 0; i < axisCount; ++i)
    {
        start[i] = machine.GetStatus().motorSteps[i];
        way = std::max (way, std::abs (steps[i] - start[i]));
    }
    for (int cycle = 1; cycle < way; ++cycle)
    {
        int32_t next[axisCount];
        for (int i = 0; i < axisCount; ++i)
            next[i] = start[i] + int32_t (int64_t (steps[i] - start[i]) * cycle / way);
        if (GetAbortState() >= end || machine.GetStatus().movesLost)
            return true;
        if (! SendSteps (sourceIndex, record, next, backlash))
            return false;
    }
    work.gap = RunWork::GapNone;
    return SendSteps (sourceIndex, record, steps, backlash);
}

// ---- Everything else ----

void MotionEngineCls::SendBegin (int sourceIndex, const MotionCmd::Data& record, const double* position)
{
    int32_t steps[axisCount];
    guard.Begin (position);
    if (ToSteps (position, true, steps))
        machine.CtrlBegin (sourceIndex, record.line, record.begin.beginFlags, steps);
}

/** Axes whose position doesn't change are left out: the controller keeps the side of their play on which they lie. */
void MotionEngineCls::SendSetPosition (int sourceIndex, const MotionCmd::Data& record, const double* position)
{
    int32_t steps[axisCount], before[axisCount];
    const bool withPlay = services.GetSettings().motorBacklashType == BacklashInternal;
    if (! ToSteps (record.setPosition.position, false, steps) || ! ToSteps (position, withPlay, before))
        return;
    int axes = record.setPosition.axisMask;
    for (int i = 0; i < axisCount; ++i)
        if (steps[i] == before[i])
            axes &= ~(1 << i);
    machine.CtrlSetPosition (sourceIndex, record.line, axes, steps);
    work.syncWait = true;
    work.syncReplan = true;
    work.newPosition = true;
}

/** A program waits for the answer that it has asked for. Commands of the operator hold up no motion. */
void MotionEngineCls::SyncForReply (int sourceIndex, const MotionCmd::Data& record)
{
    work.syncWait = work.syncWait || (sourceIndex >= 0 && record.bus.replyCount != 0);
}

void MotionEngineCls::ApplyOption (int sourceIndex, const MotionCmd::Data& record)
{
    const auto& option = record.option;
    const bool on = option.value != 0;
    switch (option.option)
    {
        case MotionCmd::OptionOverrides:
            machine.SetSpeedOverrideEnabled (on);
            machine.SetSpindleOverrideEnabled (on);
            break;
        case MotionCmd::OptionSpeedOverride: machine.SetSpeedOverrideEnabled (on); break;
        case MotionCmd::OptionSpindleOverride: machine.SetSpindleOverrideEnabled (on); break;
        case MotionCmd::OptionPause:
            machine.SetPauseEnabled (on);
            pauseTaken = ! on;
            break;
        case MotionCmd::OptionDevice:
            work.thcMoved = work.thcMoved || machine.IsThcEnabled();
            machine.CtrlOption (sourceIndex, record.line, option.value > 0, option.flag2 != 0, option.rate);
            break;
        default: break;
    }
}

void MotionEngineCls::SendSpindle (int source, const MotionCmd::Data& record)
{
    const auto& wish = record.spindle;
    NoteSpindle (source, wish.speed);
    machine.CtrlSpindle (source, record.line, wish.direction, wish.immediate != 0, (float) wish.speed);
}

void MotionEngineCls::SendOther (int source, const MotionCmd::Data& r, const double* position)
{
    const int line = r.line;
    TrackSpindle (r);
    switch (r.type)
    {
        case MotionCmd::Begin: SendBegin (source, r, position != nullptr ? position : r.begin.startPosition); break;
        case MotionCmd::End:
        case MotionCmd::MotionMode: break;
        case MotionCmd::Probe:
            machine.ResetProbe();
            machine.CtrlProbe (source, line, r.probe.probeMode);
            work.syncWait = true;
            work.probeMode = r.probe.probeMode;
            break;
        case MotionCmd::Delay:
            if (! (r.delay.seconds > 0.0))
                break;
            machine.CtrlDelay (source, line, r.delay.seconds);
            if (r.delay.seconds >= shortestSyncDelay || work.dwelling)
            {
                work.syncWait = true;
                work.delayEnd = Clock::Milliseconds() + 1000.0 * r.delay.seconds;
            }
            work.dwelling = true;
            break;
        case MotionCmd::SetPosition: SendSetPosition (source, r, position); break;
        case MotionCmd::Pause:
            machine.CtrlMarker (source, line);
            if (r.NeedsStop (readLive (services.GetSettings().pauseOptionalEnabled) != 0))
                work.stopPause = work.syncWait = work.syncReplan = true;
            break;
        case MotionCmd::Spindle: SendSpindle (source, r); break;
        case MotionCmd::SpindleCmd:
            if (r.spindleCmd.code == MotionCmd::SetSpindleSpeed)
                NoteSpindle (source, r.spindleCmd.speed);
            machine.CtrlSpindleCmd (source, line, r.spindleCmd.code, r.spindleCmd.immediate != 0, (float) r.spindleCmd.speed);
            break;
        case MotionCmd::CoolantMist: machine.CtrlMist (source, line, r.onOff.on != 0, r.onOff.immediate != 0); break;
        case MotionCmd::CoolantFlood: machine.CtrlFlood (source, line, r.onOff.on != 0, r.onOff.immediate != 0); break;
        case MotionCmd::MotorsEnable: machine.CtrlMotorsEnable (source, line, r.onOff.on != 0, r.onOff.immediate != 0); break;
        case MotionCmd::LimitsHardEnable:
            machine.CtrlLimitsHardEnable (source, line, r.onOff.on != 0, r.onOff.immediate != 0);
            break;
        case MotionCmd::LimitsSoftEnable: writeLive (services.GetSettings().softLimitsIgnore, r.onOff.on != 0 ? 0 : 3); break;
        case MotionCmd::Output: machine.CtrlOutput (source, line, r.output.pin, r.output.value, r.output.immediate != 0); break;
        case MotionCmd::OutputPWM:
            machine.CtrlOutputPWM (source, line, r.outputPWM.pin, r.outputPWM.immediate != 0, r.outputPWM.frequency,
                                   r.outputPWM.duty);
            break;
        case MotionCmd::ExtOut:
            machine.CtrlExtOut (source, line, r.bus.channel, r.bus.address, r.bus.data, r.bus.length, r.bus.replyParam,
                                r.bus.replyCount);
            SyncForReply (source, r);
            break;
        case MotionCmd::Serial:
            machine.CtrlSerial (source, line, r.bus.channel, r.bus.data, r.bus.length, r.bus.replyParam, r.bus.replyCount);
            break;
        case MotionCmd::I2C:
            machine.CtrlI2C (source, line, r.bus.address, r.bus.data, r.bus.length, r.bus.replyParam, r.bus.replyCount);
            SyncForReply (source, r);
            break;
        case MotionCmd::WaitForInput: WaitForInput (r.waitForInput.input); break;
        case MotionCmd::Option:
            ApplyOption (source, r);
            work.syncWait = work.syncWait || source >= 0;
            break;
        case MotionCmd::Synchronize:
            machine.CtrlMarker (source, line);
            work.syncWait = true;
            work.syncReplan = r.synchronize.refreshPosition != 0;
            jog.End(); // if one runs, this is its last record: a push from now on begins the next jog
            break;
        case MotionCmd::ProbeTrigger: machine.CtrlProbeTrigger(); break;
        case MotionCmd::THCTrigger: machine.CtrlTHCTrigger (r.thcTrigger.on != 0, r.thcTrigger.value); break;
        case MotionCmd::Comment:
            machine.CtrlMarker (source, line);
            RunComment (r);
            break;
        default: machine.CtrlMarker (source, line); break;
    }
}

// ---- The interpreter's side ----

/** Sends a switch of a run that has ended before it came to that record. If no controller is connected, the next one gets it. */
void MotionEngineCls::ApplyAtOnce (const MotionCmd::Data& record)
{
    if (machine.GetConnectTime() == 0)
    {
        unsentSwitches.push_back (record);
        return;
    }
    if (record.type == MotionCmd::MotorsEnable)
        machine.CtrlMotorsEnable (-1, -1, record.onOff.on != 0, true);
    else if (record.type == MotionCmd::LimitsHardEnable)
        machine.CtrlLimitsHardEnable (-1, -1, record.onOff.on != 0, true);
    else if (record.type == MotionCmd::Option && record.option.option != MotionCmd::OptionDevice)
        ApplyOption (-1, record);
}

/** Torch height control may have moved its axis since the waiting moves were made. They begin where the axis is now. */
bool MotionEngineCls::FollowHeightControl()
{
    const int axis = services.GetSettings().thcAxis;
    const bool moved = std::exchange (work.thcMoved, false) || machine.IsThcEnabled();
    if (! moved || axis < 0 || axis >= axisCount || currentInterp == nullptr)
        return false;
    currentInterp->BeginAt (axis, machine.GetMotorPositionAxis (axis));
    return true;
}

/** The first move after a wait was planned before it. Ends the run if the machine was moved meanwhile: the axes would jump. */
void MotionEngineCls::CheckStart (const MotionCmd::Data& record)
{
    const auto& settings = services.GetSettings();
    work.checkStart = false;
    for (int i = 0; i < axisCount; ++i)
    {
        const double start = record.move.startPosition[i];
        const double tolerance = 2.0 / settings.motorStepsPerUnit[i] + settings.motorBacklash[i];
        if (std::isfinite (start) && std::abs (start - machine.GetMotorPositionAxis (i)) > tolerance)
        {
            ReportEnd ("The machine was moved while a line of the program was waiting.");
            return;
        }
    }
}
