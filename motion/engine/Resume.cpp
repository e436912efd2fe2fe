#include "core/Clock.h"
#include "core/Live.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

#include <cmath>

/**
    Each halted or paused program goes on through here, whoever asked for it: the planner has taken the resume and will move with
    its next cycle. The engine's lock is free, so that the modal state may be locked.
*/
void MotionEngineCls::GoOn()
{
    if (GetRunMode() != ProgramRunning)
        return; // a jog
    permission = GetResumer().Begun(); // what was stopped on top of the halted program is over
    jog.Interrupt();
    TurnSpindle();
    if (currentInterp == nullptr)
        return;
    currentInterp->RestoreModes();
    currentInterp->GoOnWithSpindle (spindle.direction != 0 || planner->IsTapping());
}

// ---- The spindle ----

/** The operator may have stopped it in the pause. He may touch the tool then, or put a sensor below it. */
void MotionEngineCls::TurnSpindle()
{
    const auto& settings = services.GetSettings();
    work.spindleStart = RunWork::SpindleSettled;
    work.spindleDue = false;
    NoteSpindle (-1, spindle.speed); // an expression may have changed the factor in the middle of a thread
    if (planner->IsTapping())
    {
        // He turns it himself, and the feed waits for it. Where his button runs M-codes, it can't while a program runs.
        const int awaited = planner->GetAwaitedSpindleDir();
        if (settings.uiSpindleCmd != 0 && awaited != 0)
            machine.CtrlSpindle (-1, -1, awaited, true, (float) spindle.speed);
        return;
    }
    const bool isWanted = spindle.direction != 0 && settings.eventStartFromSpindle != 0;
    if (! isWanted)
        work.spindleHold = RunWork::HoldNone;
    else if (machine.GetSpindleDir() == 0)
        work.spindleHold = planner->HasCutAhead() ? RunWork::HoldTurning : RunWork::HoldStanding;
    if (isWanted && work.spindleHold != RunWork::HoldStanding)
        StartSpindle();
}

void MotionEngineCls::StartSpindle()
{
    work.spindleOff = -1;
    if (machine.GetSpindleDir() != spindle.direction)
    {
        spindle.startTime = Clock::Milliseconds();
        machine.CtrlSpindle (-1, -1, spindle.direction, true, (float) spindle.speed);
    }
    work.spindleStart = RunWork::SpindleStarting;
    work.waitSpindle = true;
}

/**
    Who stopped or paused the machine saw it stand, and may reach for the tool: what the program had sent by then has started it
    since. A resume starts it again.
*/
void MotionEngineCls::StopUnseenSpindle()
{
    const bool startsAgain = GetAbortState() >= StopRequested || services.GetSettings().eventStartFromSpindle != 0;
    if (spindleStood.exchange (false) && startsAgain && ! planner->IsTapping() && machine.GetSpindleDir() != 0)
        StopSpindleAgain();
}

void MotionEngineCls::StopSpindleAgain()
{
    if (machine.GetSpindleDir() != 0)
        spindle.offTime = Clock::Milliseconds();
    machine.CtrlSpindle (-1, -1, 0, true, 0.0f);
}

/** In front of a contact, behind the moves that the controller still has. */
void MotionEngineCls::StopHeldSpindle (int sourceIndex, int line)
{
    if (std::exchange (work.spindleHold, RunWork::HoldStanding) == RunWork::HoldTurning)
        machine.CtrlSpindle (sourceIndex, line, 0, false, 0.0f);
    work.waitSpindle = true;
    WaitForRoom(); // for the probe's own command
}

/** The first cut behind it needs the spindle. It is offered again where the axes have come to rest. */
bool MotionEngineCls::MustRestFor (const MotionCmd::Data& record)
{
    if (work.spindleHold != RunWork::HoldStanding || record.cuts == 0)
        return false;
    work.spindleDue = ! work.spindleDue;
    if (work.spindleDue)
    {
        queue.Push (MotionCmd::Data (MotionCmd::Synchronize));
        return true;
    }
    work.spindleHold = RunWork::HoldTurning;
    StartSpindle();
    return false;
}

/** No cut begins with a spindle that somebody has switched off while the program waited for it to run up. */
void MotionEngineCls::PauseWithoutSpindle()
{
    if (std::exchange (work.spindleStart, RunWork::SpindleSettled) == RunWork::SpindleTakenBack)
        RequestPause();
}

int MotionEngineCls::GetAwaitedSpindleDir() const
{
    return IsRunIdle() ? 0 : planner->GetAwaitedSpindleDir();
}

bool MotionEngineCls::IsSpindleTaken (int direction) const
{
    constexpr double reportDelay = 200.0; // ms: so long what the tap has told it may not show yet
    constexpr double switchDelay = 600.0; // ms: who has just seen it turn presses its button to stop it
    if (Clock::Milliseconds() - spindle.offTime < switchDelay)
        return true;
    if (IsRunIdle())
        return false;
    if (spindle.isFollowed && direction == -machine.GetSpindleDir())
        return true;
    const bool rests = planner->GetAwaitedSpindleDir() != 0 && CanResume();
    return rests || planner->IsStoppingSpindle() || Clock::Milliseconds() - spindle.tapTime < reportDelay;
}

static int getSpindleSensor (const SettingsStruct& settings)
{
    const int sensor = readLive (settings.spindleSync);
    return sensor != 0 ? sensor : readLive (settings.uiSpindleRPM);
}

/** After its delay, and as fast as it was told where that is measured. Nobody waits for one that was switched off again. */
bool MotionEngineCls::IsSpindleReady()
{
    constexpr double nearly = 0.9;
    const auto& settings = services.GetSettings();
    const bool stops = work.spindleHold == RunWork::HoldStanding;
    if (work.spindleStart == RunWork::SpindleTakenBack)
        return true;
    if (stops && spindle.turning != 0)
        spindle.startTime = Clock::Milliseconds(); // of its rest
    if (Clock::Milliseconds() - spindle.startTime < 1000.0 * (stops ? settings.spindleDelayStop : settings.spindleDelayStart))
        return false;
    if (stops)
        return true;
    if (getSpindleSensor (settings) == 0)
        return true;
    double speed = spindle.speed;
    if (machine.IsSpindleOverrideEnabled())
        speed *= std::min (1.0, readLive (settings.speedSpindleOverride));
    if (settings.spindleSpeedMax > 0.0)
        speed = std::min (speed, settings.spindleSpeedMax);
    return std::abs (MeasureSpindle()) >= nearly * speed;
}

/** 0 where nothing measures it. */
double MotionEngineCls::MeasureSpindle()
{
    switch (getSpindleSensor (services.GetSettings()))
    {
        case 0: return 0.0;
        case 1: return machine.GetSpindleIdxSpeed();
        default: return machine.GetSpindleEncSpeed();
    }
}

/**
    A spindle that is told another direction turns on in the old one until it has come to rest. An index doesn't tell which
    way, and rest may fall between two reports: then its speed has fallen, and rises again.
*/
void MotionEngineCls::TrackTurning()
{
    constexpr double uneven = 5.0; // rpm
    const int told = machine.GetSpindleDir();
    const double measured = MeasureSpindle(), speed = std::abs (measured);
    const bool rises = spindle.lowest < 0.5 * spindle.highest && speed > 1.1 * spindle.lowest + uneven;
    const bool reverses = measured * std::exchange (spindle.measured, measured) < 0.0;
    if (spindle.turning == 0 || speed < uneven || rises || reverses)
        spindle.turning = told;
    const bool isSettled = spindle.turning == told;
    spindle.highest = isSettled ? speed : std::max (spindle.highest, speed);
    spindle.lowest = isSettled ? speed : std::min (spindle.lowest, speed);
}

/** An inverter may turn it faster than it was told. That shows where it turns evenly, not while it runs up or down. */
void MotionEngineCls::TrackPace()
{
    constexpr double moment = 300.0; // ms
    constexpr double uneven = 0.01;
    const double now = Clock::Milliseconds();
    const bool isFollowed = readLive (services.GetSettings().spindleSync) != 0; // else threads follow what it is told
    const double told = std::abs (machine.GetSpindleSpeed()), speed = isFollowed ? std::abs (MeasureSpindle()) : told;
    const bool isEven = told > 0.0 && told == spindle.told && std::abs (speed - spindle.even) <= uneven * speed;
    if (isEven && now - spindle.evenTime < moment)
        return;
    spindle.told = told;
    spindle.even = speed;
    spindle.evenTime = now;
    if (! isEven)
        return;
    spindle.pace = std::max (1.0, speed / told);
    spindle.paceSpeed = spindle.speed;
    LimitSpindle(); // of a thread that has begun already
}

bool MotionEngineCls::IsSpindleTurning (int direction)
{
    const int now = machine.GetSpindleDir(), programmed = spindle.direction;
    if (direction == 0)
        direction = programmed != 0 ? programmed : now; // the operator may have switched it on
    const bool isOnItsWay = work.spindleIndex >= 0;
    return ! isOnItsWay && now == direction && spindle.turning == direction;
}

/** Commands of the operator are immediate; those of a program, and of the planner in a tap, are not. */
void MotionEngineCls::TrackSpindle (const MotionCmd::Data& record)
{
    const auto switchedByHand = [this] (bool asProgrammed)
    {
        if (work.spindleStart != RunWork::SpindleSettled)
            work.spindleStart = asProgrammed ? RunWork::SpindleStarting : RunWork::SpindleTakenBack;
    };
    if (record.type == MotionCmd::Spindle)
    {
        const int direction = record.spindle.direction;
        if (direction != 0)
            spindle.speed = record.spindle.speed;
        if (direction != 0 || record.spindle.immediate == 0)
            work.spindleHold = RunWork::HoldNone;
        if (record.spindle.immediate == 0)
        {
            spindle.direction = direction;
            work.spindleStart = direction != 0 ? RunWork::SpindleStarting : RunWork::SpindleSettled;
        }
        else
        {
            work.spindleOff = direction == 0 ? work.spindleIndex : -1;
            if (direction != 0)
            {
                spindle.startTime = Clock::Milliseconds();
                spindleStood = false;
            }
            switchedByHand (direction == spindle.direction);
            work.offInDialog = direction == 0 && dialogWait;
        }
    }
    else if (record.type == MotionCmd::SpindleCmd)
    {
        const int code = record.spindleCmd.code;
        if (code == 3)
        {
            const bool programsIsOnItsWay = work.spindleIndex >= 0;
            if (record.spindleCmd.immediate == 0 || ! programsIsOnItsWay)
                spindle.speed = record.spindleCmd.speed;
        }
        else if (record.spindleCmd.immediate == 0)
            spindle.direction = code == 1 ? 0 : -spindle.lastDirection;
        else
        {
            work.spindleOff = code == 1 ? work.spindleIndex : -1;
            switchedByHand (false);
        }
    }
    if (spindle.direction != 0)
        spindle.lastDirection = spindle.direction;
}
