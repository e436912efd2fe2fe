#include "motion/planner/Interpolator.h"

#include "core/Live.h"
#include "machine/MotionCmdQueue.h"
#include "machine/RunState.h"
#include "motion/planner/Geometry.h"
#include "settings/Settings.h"

using namespace PlannerGeometry;

static constexpr int mostWithoutStop = 200; // texts and switches in a row

Interpolator_v1::Interpolator_v1 (PlannerServices& plannerServices)
    : MotionInterp (plannerServices), backlash (plannerServices), smoothing (plannerServices)
{
}

void Interpolator_v1::SwitchState()
{
    switch (state)
    {
        case StateIdle:
            if (! ReadRecord())
                break;
            if (analyseRec->type == MotionCmd::Begin)
                Init();
            else
                state = analyseRec->type == MotionCmd::End ? StateFinished : StateUnknownPosition;
            break;

        case StateAnalysing:
            if (walk.active && services.GetAbortState() < RunStateCls::EStopRequested)
                ContinueWalk();
            else if (CheckCtrl() && AnalyzeNextPoint() && ReadRecord())
            {
                ForceStopOnLongRun();
                ProcessNewPoint();
            }
            break;

        case StateInterpolating:
            if (CheckCtrl())
                Interpolate();
            break;

        case StateHalted:
        case StatePaused: CheckCtrl(); break;

        default: break;
    }
}

bool Interpolator_v1::IsMoving() const
{
    return (state == StateAnalysing || state == StateInterpolating) &&
           (pathVelocity > tiny || std::any_of (jogVel, jogVel + 9, [] (double v) { return std::fabs (v) > tiny; }));
}

bool Interpolator_v1::HoldsRecords() const
{
    return state == StateAnalysing && planStart != GetPrevious ({services.GetQueue().GetReadIndex(), 0});
}

void Interpolator_v1::LoseSpeed()
{
    pathVelocity = pathAcceleration = 0.0;
    std::fill_n (jogVel, 9, 0.0);
}

/** False when nothing is unread. Then the oldest record makes room for those that the planner waits for. */
bool Interpolator_v1::ReadRecord()
{
    auto& queue = services.GetQueue();
    if (queue.GetUnreadCount() > 0)
    {
        analyseRec = queue.ReadNext();
        return analyseRec != nullptr;
    }
    if (queue.GetFreeCount() <= 3)
        queue.ReleaseNext();
    return false;
}

/** The Begin record has been read. */
void Interpolator_v1::Init()
{
    const auto& settings = services.GetSettings();
    const auto& begin = analyseRec->begin;

    backlash.Init();
    execChildCount = 0;
    pathVelocity = pathAcceleration = prevTimeStep = 0.0;
    std::fill_n (gatheredDist, 3, 0.0);
    std::fill_n (axisVelocity, 9, 0.0);
    std::fill_n (axisAcceleration, 9, 0.0);
    std::fill_n (jogDir, 9, 0.0);
    std::fill_n (jogVel, 9, 0.0);
    std::fill_n (jogBlocked, 9, false);
    jogSpeed = 0.0;
    jogEnd = PlanGathering;
    syncPhase = syncPhaseSaved = SyncForward;
    syncTravel = turnsBehind = 0.0;
    isInThread = isLeavingThread = threadLost = false;
    spindleDir = 1;
    awaitedSpindleDir = 0;
    spindleStopped = false;
    errorMode = PlanGathering;
    walk.active = false;
    regionStart = true;
    skipBacklashUpdate = eventExpected = false;
    recordsWithoutStop = 0;
    timeStep = settings.cycleTime;
    for (int g = 0; g < 3; ++g)
        groupCoordinated[g] = settings.motionCoordSys[g] != 0;

    for (int k = 0; k < 9; ++k)
    {
        backlashOffset[k] = begin.backlashState[k];
        // A jog may have ended before all of the play was taken up.
        const double play = settings.motorBacklashRounded[k], taken = std::min (begin.backlashState[k], play);
        backlashStart[k] = taken > tiny ? play : 0.0;
        backlashPrev[k] = backlashCur[k] = taken;
        backlash.backlashState[k] = backlash.prevBacklashState[k] = taken;
        position[k] = begin.startPosition[k] - (settings.motorBacklashType == BacklashInternal ? backlashOffset[k] : 0.0);
        backlash.lastEndPoint[k] = position[k];
    }
    overrides = SpeedOverrides::Read (services);

    const int index = analyseRec->id;
    planStart = planEnd = analysePoint = execPoint = {index, 0};
    readyIndex = backlash.analyzeIndex = index;
    smoothing.Init (index);
    backlash.CheckMotionLimits (*analyseRec, BacklashCls::MotionRange);
    backlash.CheckMotionLimits (*analyseRec, BacklashCls::MotorLimits);
    backlash.maxSpeedEnabled = maxSpeedEnabled;

    state = StateAnalysing;
    planMode = execMode = PlanGathering;
    execRec = analyseRec;
    Send (execRec, index);
}

/** A loop may write texts and switch outputs without any move. The planner doesn't wait for one before it sends them. */
void Interpolator_v1::ForceStopOnLongRun()
{
    if (analyseRec->IsMove() || NeedsStop (*analyseRec))
        recordsWithoutStop = 0;
    else if (++recordsWithoutStop > mostWithoutStop)
    {
        analyseRec->needsStop = 1;
        recordsWithoutStop = 0;
    }
}

/** Corners and speeds will count on it, so the operator's switch is asked only once. */
void Interpolator_v1::SettleOptionalPause (MotionCmd::Data& record) const
{
    if (record.type != MotionCmd::Pause || record.pause.optional == 0)
        return;
    const bool stops = NeedsStop (record);
    record.pause.optional = 0;
    if (! stops)
        record.type = MotionCmd::Comment; // an empty one, which only marks its place
}

/** A record has just been read: its geometry, and what may keep it from being run. */
void Interpolator_v1::ProcessNewPoint()
{
    auto& record = *analyseRec;
    SettleOptionalPause (record);
    CheckSpeedMode (record);
    if (record.IsMove())
    {
        if (record.move.speedMode == MotionCmd::SpeedTapping)
        {
            AnalyzeSpeedMode4();
            return;
        }
        if (record.move.speedMode == MotionCmd::SpeedPerMinute && record.GetMaxGroupDistance() > tiny && record.move.speed < tiny)
        {
            FinishWithError (PlanZeroSpeed, StateZeroSpeed, GetPrevious ({record.id, 0}));
            return;
        }
    }

    backlash.limitReached = false;
    backlash.limitIndex = record.id;
    backlash.limitChild = 0;
    backlash.CheckMotionLimits (record, BacklashCls::MotionRange);
    readyIndex = smoothing.Follow (backlash.Analyze (record), backlash.GetTolerance (1));

    if (backlash.limitReached)
    {
        backlash.limitChild = GetChildCount (backlash.limitIndex);
        const PlannerPoint end{backlash.limitIndex, backlash.limitChild};
        if (auto* last = GetRecord (end))
            last->needsStop = 1;
        FinishWithError (PlanLimit, StateLimitReached, end);
    }
    else if (! record.IsMove())
        CheckEndPoint();
}

/** Runs what comes before the problem; the plan's mode tells how it ends. */
void Interpolator_v1::FinishWithError (PlanMode mode, StateEnum error, PlannerPoint end)
{
    smoothing.End();
    planMode = errorMode = mode;
    errorState = error;
    errorPoint = planEnd = end;
    if (planStart == planEnd)
        state = error;
    else
        CalcSpeed (planStart, planEnd);
}

/** A record at which motion stops ends the plan at once; others wait for their turn. */
void Interpolator_v1::CheckEndPoint()
{
    if (! NeedsStop (*analyseRec))
        return;
    analysePoint = {analyseRec->id, 0};
    readyIndex = smoothing.Follow (analyseRec->id, backlash.GetTolerance (1));
    Analyze();
}

/** True when everything whose geometry is final has been analysed. */
bool Interpolator_v1::AnalyzeNextPoint()
{
    if (analysePoint.index == readyIndex)
        return true;
    analysePoint = {services.GetQueue().WrapIndex (analysePoint.index + 1), 0};
    analyseRec = GetRecord (analysePoint);
    if (analyseRec == nullptr)
        return false;
    Analyze();
    return false;
}

/** Moves the point on by one. The count is that of the record's children, and returned. */
int Interpolator_v1::ReadNextPoint (MotionCmd::Data*& record, PlannerPoint& point, int& childCount)
{
    if (point.child >= childCount)
    {
        point = {services.GetQueue().WrapIndex (point.index + 1), 0};
        childCount = GetChildCount (point.index);
    }
    else
        ++point.child;
    record = GetRecord (point);
    return childCount;
}

/** Null when it has been released. */
MotionCmd::Data* Interpolator_v1::GetRecord (PlannerPoint point) const
{
    auto* record = services.GetQueue().GetItem (point.index);
    return record != nullptr && point.child > 0 ? record->GetChild (point.child - 1) : record;
}

int Interpolator_v1::GetChildCount (int index) const
{
    const auto* record = services.GetQueue().GetItem (index);
    return record != nullptr ? record->GetChildCount() : 0;
}

PlannerPoint Interpolator_v1::GetPrevious (PlannerPoint point) const
{
    if (point.child > 0)
        return {point.index, point.child - 1};
    const int index = services.GetQueue().WrapIndex (point.index - 1);
    return {index, GetChildCount (index)};
}

bool Interpolator_v1::NeedsStop (const MotionCmd::Data& record) const
{
    return record.NeedsStop (readLive (services.GetSettings().pauseOptionalEnabled) != 0);
}

bool Interpolator_v1::Send (MotionCmd::Data* record, int index, bool backlashOnly)
{
    if (services.SendCommand (index, record, position, backlashOnly))
        return true;
    state = StateConnectionLost;
    return false;
}
