#include "core/Live.h"
#include "machine/ModalValues.h"
#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "motion/planner/SoftLimits.h"

// Moves whose speed follows the spindle. Feed per revolution and threading (G33) only take their feed from it. Tapping
// (G33.1) is one record that runs several passes:
//
//     start                 end
//       |----- forward ----->|~~>     the spindle is stopped at the end, the feed follows it to rest
//    <~~|<---- return -------|---     reversed; stopped again at the start
//       |->                           and back by the overshoot, unsynchronised

using namespace PlannerGeometry;

namespace
{
constexpr double near = 1e-10;
constexpr double reversalDelay = 0.2; // s: so long the planner's own reversal may not show yet
} // namespace

double Interpolator_v1::_GetSpindleRPM() const
{
    switch (readLive (services.GetSettings().spindleSync))
    {
        case 1: return services.GetSpindleIdxSpeed();
        case 2: return services.GetSpindleEncSpeed();
        default: return services.GetSpindleSpeed();
    }
}

/** Takes the move's feed from the spindle. True when that needs a new plan for the move in work. */
bool Interpolator_v1::CheckSpeedMode (MotionCmd::Data& record)
{
    if (! record.IsMove() || record.move.speedMode == MotionCmd::SpeedPerMinute)
        return false;
    auto& move = record.move;
    const bool running = state == StateInterpolating;
    if (move.speedMode == MotionCmd::SpeedInverseTime)
    {
        if (! running)
            move.speed = record.GetMaxGroupDistance() * move.feedRate / 60.0;
        return false;
    }

    if (running)
        CheckReversal();
    const double rpm = _GetSpindleRPM();
    const double feed = std::fabs (rpm) * move.feedRate / 60.0;
    const int direction = std::fabs (rpm) <= tiny ? 0 : rpm > 0.0 ? 1 : -1;
    if (move.speedMode != MotionCmd::SpeedTapping)
    {
        const double speed = running && move.speedMode == MotionCmd::SpeedSynchronised ? FollowSpindle (move, feed) : feed;
        const bool changed = std::fabs (speed - move.speed) > tiny;
        if (changed || ! running)
            move.speed = speed;
        return changed && running;
    }

    if (! running)
    {
        spindleStopped = false;
        spindleDir = direction;
        move.speed = feed;
    }
    else if (execRegion == 3)
    {
        if (direction == 0 && spindleDir != 0 && IsStoppingSpindle())
        {
            spindleDir = 0;
            spindleStopped = true;
        }
        else if (direction != 0)
            spindleDir = direction;
        move.speed = spindleStopped || IsAwaitingSpindle() ? 0.0 : FollowSpindle (move, feed);
    }
    return false;
}

/** A move that was read while the spindle still ran up would begin too slowly, and the move before it would brake. */
void Interpolator_v1::RenewSpindleFeed (MotionCmd::MoveData& move) const
{
    const double feed = std::fabs (_GetSpindleRPM()) * move.feedRate / 60.0;
    if (move.speedMode == MotionCmd::SpeedPerRevolution)
        move.speed = feed;
    else if (move.speedMode == MotionCmd::SpeedSynchronised)
        move.speed = isInThread ? std::min (feed, GetHighestSpeed (move)) : 0.0; // it will wait for the spindle
}

/** A move begins. A thread may go on with the next one; else it needs a spindle that the axes can follow. */
void Interpolator_v1::CheckThread (const MotionCmd::MoveData& move)
{
    if (move.speedMode != MotionCmd::SpeedSynchronised)
        turnsBehind = 0.0;
    isLeavingThread = isInThread && execRec->type == MotionCmd::MoveTraverse;
    isInThread = isInThread && move.speedMode >= MotionCmd::SpeedSynchronised;
    if (! isInThread)
        awaitedSpindleDir = 0;
    if (move.speedMode >= MotionCmd::SpeedSynchronised && ! isInThread && ! services.LimitSpindle())
        turnsBehind = std::numeric_limits<double>::infinity();
}

/** True while a pause would tear a thread. A tap takes its spindle along, and while the spindle stands nothing is cut. */
bool Interpolator_v1::IsThreading() const
{
    return (isInThread || isLeavingThread) && ! IsTapping() && services.GetSpindleDir() != 0;
}

/** When the spindle is reversed in the middle of a thread, the run ends, which stops the spindle before it turns back. */
void Interpolator_v1::CheckReversal()
{
    const bool isInPass = isInThread && (syncPhase == SyncForward || syncPhase == SyncReturn);
    const int direction = syncPhase == SyncReturn ? -forwardSpindleDir : forwardSpindleDir;
    if (isInPass && direction != 0 && services.GetSpindleDir() == -direction)
        turnsBehind += mostTurnsBehind * services.GetSettings().cycleTime / reversalDelay;
}

/**
    One cycle of a thread. The axes wait before it until the spindle turns as it was told, and slowly enough for them. If it gets
    too fast later, they fall behind it.
*/
double Interpolator_v1::FollowSpindle (const MotionCmd::MoveData& move, double feed)
{
    constexpr double patience = 10.0; // s
    const double cycle = services.GetSettings().cycleTime;
    const double speed = std::min (feed, GetHighestSpeed (move));
    if (! isInThread)
    {
        const bool isOff = feed < tiny && services.GetSpindleDir() == 0; // the operator may take his time to switch it on
        if (isOff)
            return 0.0;
        if (feed < tiny || feed > speed + tiny || ! services.IsSpindleTurning (0) || turnsBehind > mostTurnsBehind ||
            IsStoppingSpindle())
        {
            turnsBehind += mostTurnsBehind * cycle / patience;
            return 0.0;
        }
        isInThread = true;
        turnsBehind = 0.0;
        if (const int now = services.GetSpindleDir(); now != 0)
            forwardSpindleDir = now;
        awaitedSpindleDir = IsTapping() ? forwardSpindleDir : 0;
    }
    turnsBehind += (feed - speed) / move.feedRate * cycle;
    return speed;
}

double Interpolator_v1::GetHighestSpeed (const MotionCmd::MoveData& move) const
{
    const auto& settings = services.GetSettings();
    double highest = std::numeric_limits<double>::infinity();
    if (settings.motionMaxSpeed > tiny)
        highest = settings.motionMaxSpeed;
    for (int k = 0; k < 9; ++k)
        if (settings.motorMaxSpeed[k] > tiny && std::fabs (move.startDir[k]) > tiny)
            highest = std::min (highest, settings.motorMaxSpeed[k] / std::fabs (move.startDir[k]));
    return highest;
}

double Interpolator_v1::GetHighestSpindleSpeed() const
{
    const bool inWork = state == StateAnalysing || state == StateInterpolating || state == StatePaused;
    if (! inWork || execRec == nullptr || ! execRec->IsMove() || execRec->move.speedMode < MotionCmd::SpeedSynchronised)
        return std::numeric_limits<double>::infinity();
    return 60.0 * GetHighestSpeed (execRec->move) / execRec->move.feedRate;
}

/** A tapping move has been read. */
void Interpolator_v1::AnalyzeSpeedMode4()
{
    auto& record = *analyseRec;
    if (CheckSpeedMode4LimitsBegin (record))
    {
        FinishWithError (PlanLimit, StateLimitReached, GetPrevious ({record.id, 0}));
        return;
    }

    backlash.limitReached = false;
    backlash.limitIndex = record.id;
    backlash.Analyze (record);
    readyIndex = smoothing.Follow (record.id, backlash.GetTolerance (1));
    analysePoint = {record.id, 0};
    Analyze();
}

void Interpolator_v1::StartSynchronised (const MotionCmd::Data& record)
{
    planMode = PlanSynchronised;
    isInThread = false;
    const bool internal = services.GetSettings().motorBacklashType == BacklashInternal;
    for (int k = 0; k < 9; ++k)
        syncStart[k] = position[k] + (internal ? backlashCur[k] : 0.0);
    syncTravel = 0.0;
    syncPhase = SyncForward;
    // As the program has it: the command may not have reached the spindle yet, and a pause may come first.
    const int programmed = record.values != nullptr ? record.values->spindleState : SpindleOff;
    forwardSpindleDir = programmed == SpindleOff ? 0 : programmed == SpindleOnCW ? 1 : -1;
    awaitedSpindleDir = 0;
}

/** True when the move begins or ends outside of a limit. */
bool Interpolator_v1::CheckSpeedMode4LimitsBegin (MotionCmd::Data& record)
{
    const auto& settings = services.GetSettings();
    auto& move = record.move;
    const int ignored = BacklashCls::GetIgnoredLimits (readLive (settings.softLimitsIgnore), move.limitKind);
    bool outside = false;
    for (int k = 0; k < 9; ++k)
    {
        const double play = settings.motorBacklashType != BacklashDisabled ? settings.motorBacklashRounded[k] : 0.0;
        const double now = settings.motorBacklashType != BacklashDisabled ? backlash.prevBacklashState[k] : 0.0;
        const double start = backlash.lastEndPoint[k] + (settings.motorBacklashType == BacklashInternal ? now : 0.0);
        const double lowest = std::min (start, move.endPosition[k]), highest = std::max (start, move.endPosition[k]);
        // There and back the axis runs in both directions, so that its whole play counts.
        const double offset = std::fabs (move.startDir[k]) > near ? play : now;
        const auto check = [&] (BacklashCls::LimitRow row, double side, double limit)
        {
            const double furthest = side > 0.0 ? highest : row == BacklashCls::MotorNeg ? lowest - offset : lowest;
            outside = outside || side * furthest > side * limit + tiny;
        };
        ForEachSoftLimit (settings, ignored, k, check);
    }
    return outside;
}

void Interpolator_v1::InterpolateSpeedMode4()
{
    const auto& move = execRec->move;
    double previous[9];
    std::copy_n (position, 9, previous);
    const double previousVelocity = pathVelocity;

    const double change = move.speed - pathVelocity;
    const double rate = change < 0.0 ? move.regionDecel[3] : move.regionAccel[3];
    const double ramp = rate > tiny ? std::min (timeStep, std::fabs (change) / rate) : 0.0;
    const double reached = ramp < timeStep ? move.speed : pathVelocity + (change < 0.0 ? -rate : rate) * ramp;
    const double step = 0.5 * (pathVelocity + reached) * ramp + move.speed * (timeStep - ramp);
    for (int k = 0; k < 9; ++k)
        position[k] += move.axisRatio[k] * step;
    syncTravel += step;
    pathVelocity = reached;

    if (CheckSpeedMode4Limits (previous, previousVelocity))
    {
        StopSynchronisedAtLimit();
        return;
    }
    MotionUpdate (previous);
    EndCycle();
    if (state == StateInterpolating)
        NextSyncPhase();
}

bool Interpolator_v1::IsStoppingSpindle() const
{
    const int phase = syncPhase;
    return phase == SyncEndStop || phase == SyncStartStop || phase == SyncPauseRequested || phase == SyncStopRequested;
}

void Interpolator_v1::NextSyncPhase()
{
    auto& move = execRec->move;
    const bool atRest = pathVelocity < tiny;
    const bool atEnd = syncTravel > execRec->GetMaxGroupDistance() - move.startCorr.length[0];
    switch (syncPhase)
    {
        case SyncForward:
        case SyncReturn:
            if (atEnd)
            {
                _SpindleStop();
                syncPhase = syncPhase == SyncForward ? SyncEndStop : SyncStartStop;
                awaitedSpindleDir = 0;
            }
            break;

        case SyncEndStop:
            if (atRest)
            {
                _SpindleReverse();
                spindleStopped = false;
                syncPhase = SyncReturn;
                awaitedSpindleDir = -forwardSpindleDir;
                UpdatePointSpindleTurn();
            }
            break;

        case SyncStartStop:
            if (spindleStopped && atRest)
                FinishSynchronised();
            break;

        case SyncPauseRequested:
        case SyncStopRequested:
            if (atRest)
            {
                const bool pause = syncPhase == SyncPauseRequested;
                spindleStopped = false;
                spindleDir = 0;
                syncPhase = pause ? SyncPaused : SyncForward;
                state = pause ? StatePaused : GetStopState();
            }
            break;

        case SyncPaused:
            if (move.speed > tiny) // the spindle turns again
                syncPhase = syncPhaseSaved;
            break;
    }
}

/** The tap rests in its thread until the spindle turns the right way. It doesn't follow one that still runs out. */
bool Interpolator_v1::IsAwaitingSpindle() const
{
    const bool rests = syncPhase == SyncPaused || (isInThread && pathVelocity < tiny);
    return rests && awaitedSpindleDir != 0 && ! services.IsSpindleTurning (awaitedSpindleDir);
}

/** The return pass is over. The rest is an ordinary move, back to the start or, with the P word, nowhere. */
void Interpolator_v1::FinishSynchronised()
{
    auto& move = execRec->move;
    const bool stay = move.spindleSpeed > 0.0;
    isInThread = false;
    move.speedMode = MotionCmd::SpeedPerMinute;
    move.spindleSpeed = 0.0;
    execRec->needsStop = 1;
    spindleStopped = false;
    planMode = PlanStop;
    if (stay)
    {
        _SpindleStop();
        UpdatePointSampPosSpindleTurn();
    }
    else
    {
        _SpindleReverse();
        UpdatePointSpindleTurn();
    }
    syncPhase = SyncForward;
}

/** True when the move had to be cut, so that it comes to rest at a limit. This cycle's step is taken back then. */
bool Interpolator_v1::CheckSpeedMode4Limits (const double* previousPosition, double previousVelocity)
{
    if (std::fabs (pathVelocity) <= tiny)
        return false;
    const auto& settings = services.GetSettings();
    auto& move = execRec->move;
    const int ignored = BacklashCls::GetIgnoredLimits (readLive (settings.softLimitsIgnore), move.limitKind);

    double room = std::numeric_limits<double>::infinity(); // path from the previous position to the nearest limit
    for (int k = 0; k < 9; ++k)
    {
        const double play = settings.motorBacklashType == BacklashInternal ? settings.motorBacklashRounded[k] : 0.0;
        const auto check = [&] (BacklashCls::LimitRow row, double side, double limit)
        {
            const double share = side * move.axisRatio[k];
            if (share <= near)
                return;
            if (row == BacklashCls::MotionNeg)
                limit -= play;
            const double stop = CalcJogStopDist (CalcJogDec (k), pathVelocity) * share;
            if (side * position[k] + stop > side * limit + tiny)
                room = std::min (room, std::max (0.0, side * (limit - previousPosition[k]) / share));
        };
        ForEachSoftLimit (settings, ignored, k, check);
    }
    if (! std::isfinite (room))
        return false;

    // Not further out than the move would have gone, as long as it can stop there.
    const double length = execRec->GetMaxGroupDistance();
    const double left = length - move.startCorr.length[0] - syncTravel;
    const double stop = CalcJogStopDist (move.regionDecel[3], previousVelocity);
    room = std::min (room, std::max (left, stop));

    for (int k = 0; k < 9; ++k)
        move.endPosition[k] = previousPosition[k] + room * move.axisRatio[k];
    for (double& group : move.groupLength)
        group *= room / length;
    std::copy_n (previousPosition, 9, position);
    std::copy_n (move.endPosition, 9, backlash.lastEndPoint);
    move.startCorr = {};
    move.speed = pathVelocity = previousVelocity;
    return true;
}

void Interpolator_v1::StopSynchronisedAtLimit()
{
    _SpindleStop();
    auto& move = execRec->move;
    move.speedMode = MotionCmd::SpeedPerMinute;
    move.spindleSpeed = 0.0;
    execRec->needsStop = 1;
    skipBacklashUpdate = true;
    syncPhase = SyncForward;
    planMode = PlanLimit;
    CalcSpeed (planStart, planEnd);
}

/** The move in work turns round where it stands. */
void Interpolator_v1::UpdatePointSpindleTurn()
{
    auto& move = execRec->move;
    for (int k = 0; k < 9; ++k)
    {
        move.startDir[k] = -move.startDir[k];
        move.endDir[k] = -move.endDir[k];
        move.startPosition[k] = position[k];
        move.endPosition[k] = syncStart[k];
    }
    const double scale = (syncPhase == SyncReturn ? syncTravel : std::max (0.0, syncTravel - move.groupLength[0])) /
                         std::max (tiny, move.groupLength[0]);
    for (double& length : move.groupLength)
        length *= scale;
    ReplanSynchronised();
}

/** The move in work ends where it stands. */
void Interpolator_v1::UpdatePointSampPosSpindleTurn()
{
    auto& move = execRec->move;
    const bool internal = services.GetSettings().motorBacklashType == BacklashInternal;
    for (int k = 0; k < 9; ++k)
    {
        move.startDir[k] = move.endDir[k] = 0.0;
        move.startPosition[k] = position[k];
        move.endPosition[k] = position[k] + (internal ? backlash.backlashState[k] : 0.0);
    }
    std::fill_n (move.groupLength, 3, 0.0);
    ReplanSynchronised();
}

void Interpolator_v1::ReplanSynchronised()
{
    execRec->move.startCorr = {};
    std::copy_n (position, 9, backlash.lastEndPoint);
    syncTravel = 0.0;
    backlash.limitIndex = execRec->id;
    backlash.Analyze (*execRec);
    execRec->move.speed = services.GetSettings().speedTraverse / 60.0;
    CalcSpeed (planStart, planEnd);
}

/** Pause and stop: the spindle is stopped, and the feed follows it to rest. */
void Interpolator_v1::BrakeSynchronised (PlanMode ramp)
{
    if (syncPhase < SyncPauseRequested)
    {
        syncPhaseSaved = syncPhase;
        awaitedSpindleDir = syncPhase < SyncReturn ? forwardSpindleDir : -forwardSpindleDir;
    }
    syncPhase = ramp == PlanPauseRamp ? SyncPauseRequested : SyncStopRequested;
    _SpindleStop();
    if (execRec != nullptr) // not where a pass is only about to begin
        CheckSpeedMode (*execRec);
}

bool Interpolator_v1::ResumeSynchronised()
{
    if (syncPhase != SyncPaused)
        return false;
    state = StateInterpolating;
    if (syncPhaseSaved == SyncEndStop || syncPhaseSaved == SyncStartStop)
    {
        // The spindle was being stopped anyway, so that the next pass can begin.
        syncPhase = syncPhaseSaved;
        awaitedSpindleDir = 0;
        spindleStopped = true;
    }
    return true;
}

bool Interpolator_v1::_SpindleStop()
{
    return SendSpindleCommand (MotionCmd::StopSpindle);
}

bool Interpolator_v1::_SpindleReverse()
{
    return SendSpindleCommand (MotionCmd::RestartSpindleReversed);
}

bool Interpolator_v1::SendSpindleCommand (int code)
{
    auto record = std::make_unique<MotionCmd::Data> (MotionCmd::SpindleCmd);
    record->spindleCmd.code = code;
    services.AddCommand (std::move (record));
    return true;
}
