#include "core/Clock.h"
#include "core/Live.h"
#include "machine/SpindleSpeed.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

#include <cmath>

/*
    A program switches the spindle by its records, a tap stops and reverses it itself, and the operator's buttons act at once.
    Where a program goes on after a pause, a halt or a question, it gets back the spindle that it had.
*/

static constexpr double uneven = 5.0; // rpm; a spindle that is slower counts as standing

static int getSpindleSensor (const SettingsStruct& settings)
{
    const int sensor = readLive (settings.spindleSync);
    return sensor != 0 ? sensor : readLive (settings.uiSpindleRPM);
}

/** The operator's override, or 1 where the program has switched it off. */
static double getSpindleFactor (MachineStateCls& machine, const SettingsStruct& settings)
{
    return machine.IsSpindleOverrideEnabled() ? readLive (settings.speedSpindleOverride) : 1.0;
}

// ---- Going on ----

/**
    Switches the spindle on as the program had it. If the program had it off, it stays as the operator has switched it. Nothing
    moves before it is up to speed; only a tap follows it from rest.
*/
void MotionEngineCls::TurnSpindle()
{
    const bool isTapping = planner->IsTapping();
    const int direction = isTapping ? planner->GetAwaitedSpindleDir() : (int) spindle.direction;
    if (direction == 0)
        return;
    if (machine.GetSpindleDir() != direction)
        spindle.startTime = Clock::Milliseconds();
    LimitSpindleFactor (spindle.speed);
    machine.CtrlSpindle (-1, -1, direction, true, (float) spindle.speed);
    work.waitSpindle = ! isTapping;
    spindle.steadySpeed = 0.0; // each wait measures anew
}

/**
    True after the start delay, and, where a sensor measures the speed, when it is nearly reached. A spindle whose speed is set by
    a belt or a knob may never reach the programmed one: it is ready when it turns steadily.
*/
bool MotionEngineCls::IsSpindleReady()
{
    constexpr double nearly = 0.9;
    constexpr double steadyTime = 3000.0; // ms; a large spindle that runs up hardly changes its speed in one second
    const auto& settings = services.GetSettings();
    const double now = Clock::Milliseconds();
    if (now - spindle.startTime < 1000.0 * settings.spindleDelayStart)
        return false;
    const double told = getSpindleSpeed (settings, getSpindleFactor (machine, settings), spindle.speed);
    const double speed = std::abs (MeasureSpindle());
    if (getSpindleSensor (settings) == 0 || speed >= nearly * told)
        return true;
    if (std::abs (speed - spindle.steadySpeed) > (1.0 - nearly) * spindle.steadySpeed)
    {
        spindle.steadySpeed = speed;
        spindle.steadyStart = now;
    }
    return speed >= uneven && now - spindle.steadyStart >= steadyTime;
}

// ---- The operator ----

/**
    The axes brake or rest after Pause or Stop. If the spindle stood when the operator pressed the button, or he has switched it
    off since, he may reach for the tool: a command that was still on its way must not leave the spindle turning.
*/
void MotionEngineCls::StopUnseenSpindle()
{
    if (! spindle.stood || planner->IsTapping() || machine.GetSpindleDir() == 0)
        return;
    spindle.stood = false;
    spindle.offTime = Clock::Milliseconds();
    machine.CtrlSpindle (-1, -1, 0, true, 0.0f);
}

/**
    Not during a tap, which turns the spindle itself. And not just after StopUnseenSpindle: the operator has seen the spindle
    turn, and presses its button to stop it.
*/
bool MotionEngineCls::MaySwitchSpindleOn()
{
    constexpr double justNow = 600.0; // ms
    if (spindle.isTapping && ! IsRunIdle())
    {
        hasStatus = true;
        services.SetStatusText (services.Translate ("Press Pause, then Start"));
        return false;
    }
    return Clock::Milliseconds() - spindle.offTime >= justNow;
}

/** Notes how the spindle is switched. Records of a program and its taps take their turn; those of the operator are immediate. */
void MotionEngineCls::TrackSpindle (const MotionCmd::Data& record)
{
    const bool isByHand = record.IsImmediate();
    if (record.type == MotionCmd::Spindle)
    {
        const int direction = record.spindle.direction;
        if (direction != 0)
            spindle.speed = record.spindle.speed;
        if (isByHand)
        {
            spindle.stood = direction == 0 && GetAbortState() != AbortNone;
            work.waitSpindle = work.waitSpindle && direction != 0; // the program goes on without it, as in the middle of a cut
        }
        else
            spindle.direction = direction;
    }
    else if (record.type == MotionCmd::SpindleCmd && record.spindleCmd.code == MotionCmd::SetSpindleSpeed)
    {
        const bool programsIsOnItsWay = work.spindleIndex >= 0;
        if (! isByHand || ! programsIsOnItsWay)
            spindle.speed = record.spindleCmd.speed;
    }
    else if (record.type == MotionCmd::SpindleCmd && ! isByHand)
        spindle.direction = record.spindleCmd.code == MotionCmd::StopSpindle ? 0 : -spindle.lastDirection;
    if (spindle.direction != 0)
        spindle.lastDirection = spindle.direction;
}

// ---- How it really turns ----

/** In rpm; 0 without a sensor. */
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
    A spindle that is reversed first runs out in the old direction. An index sensor doesn't tell the direction, and the moment of
    rest may fall between two reports. So a speed that has fallen and rises again counts as the new direction.
*/
void MotionEngineCls::TrackTurning()
{
    const int told = machine.GetSpindleDir();
    if (std::exchange (spindle.told, told) != told)
        spindle.startTime = Clock::Milliseconds();
    const double measured = MeasureSpindle(), speed = std::abs (measured);
    const bool rises = spindle.lowest < 0.5 * spindle.highest && speed > 1.1 * spindle.lowest + uneven;
    const bool reverses = measured * std::exchange (spindle.measured, measured) < 0.0;
    if (spindle.turning == 0 || speed < uneven || rises || reverses)
        spindle.turning = told;
    const bool isSettled = spindle.turning == told;
    spindle.highest = isSettled ? speed : std::max (spindle.highest, speed);
    spindle.lowest = isSettled ? speed : std::min (spindle.lowest, speed);
}

bool MotionEngineCls::IsSpindleTurning (int direction)
{
    const int now = machine.GetSpindleDir(), programmed = spindle.direction;
    if (direction == 0)
        direction = programmed != 0 ? programmed : now; // the operator may have switched it on
    const bool isOnItsWay = work.spindleIndex >= 0;
    return ! isOnItsWay && now == direction && spindle.turning == direction;
}

// ---- Its speed ----

/**
    The spindle of a thread must not outrun the axes that follow it. The operator's override is lowered to what they can follow,
    and stays there for the next hole.
*/
void MotionEngineCls::LimitSpindleFactor (double speed)
{
    constexpr double reserve = 0.98; // no spindle turns quite evenly
    auto& settings = services.GetSettings();
    const double highest = planner->GetHighestSpindleSpeed();
    if (getSpindleSpeed (settings, getSpindleFactor (machine, settings), speed) <= highest)
        return;
    auto& factor = settings.speedSpindleOverride;
    writeLive (factor, std::min (readLive (factor), reserve * highest / getSpindleSpeed (settings, 1.0, speed)));
    machine.SetSpindleOverrideEnabled (true);
    services.RequestRefresh();
}

/** A thread begins. False when its own program makes the spindle too fast for it, or the controller answers too slowly. */
bool MotionEngineCls::LimitSpindle()
{
    constexpr double slowest = 5.0; // ms; with more the tap would be lost where the spindle turns back
    if (machine.GetStatus().answerTime > slowest)
    {
        Print ("The controller answers too slowly for a thread.");
        return false;
    }
    const auto& settings = services.GetSettings();
    const bool isOnItsWay = work.spindleIndex >= 0; // then it gets the new factor when it has arrived
    const double speed = isOnItsWay ? work.spindleSpeed : spindle.speed;
    const double highest = planner->GetHighestSpindleSpeed();
    const double told = getSpindleSpeed (settings, getSpindleFactor (machine, settings), speed);
    const bool isOn = spindle.direction != 0 || machine.GetSpindleDir() != 0; // by the program, or by the operator
    if (! isOn || told <= highest)
        return true;
    if (getSpindleSpeed (settings, 1.0, speed) > highest)
        return false;
    LimitSpindleFactor (speed);
    if (! isOnItsWay)
        machine.CtrlSpindleCmd (-1, -1, MotionCmd::SetSpindleSpeed, true, (float) speed);
    return true;
}

void MotionEngineCls::NoteSpindle (int sourceIndex, double speed)
{
    LimitSpindleFactor (speed);
    if (sourceIndex < 0) // at once
        return;
    work.spindleIndex = sourceIndex;
    work.spindleSpeed = speed;
    work.spindleFactor = getSpindleFactor (machine, services.GetSettings());
}

/** A speed that waited in the controller while the operator changed the override still has the old one: sends it again. */
void MotionEngineCls::TrackSpindleFactor (int index)
{
    const int sent = work.spindleIndex;
    const bool isReached = index < 0 ? machine.IsBufferEmpty() : queue.WrapIndex (index - sent) < queue.GetSize() / 2;
    if (sent < 0 || ! isReached)
        return;
    work.spindleIndex = -1;
    LimitSpindleFactor (work.spindleSpeed);
    if (work.spindleFactor != getSpindleFactor (machine, services.GetSettings()) && machine.GetSpindleDir() != 0)
        machine.CtrlSpindleCmd (-1, -1, MotionCmd::SetSpindleSpeed, true, (float) work.spindleSpeed);
}
