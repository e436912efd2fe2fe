#include "machine/MotionCmdQueue.h"
#include "machine/RunState.h"
#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

using namespace PlannerGeometry;

namespace
{
void CutPiece (MotionCmd::CornerPiece& piece, int group, double angle, const double* position)
{
    if (piece.radius[group] > tiny)
    {
        piece.sweep[group] -= angle - piece.startAngle[group];
        piece.startAngle[group] = angle;
        piece.length[group] = std::fabs (piece.sweep[group]) * piece.radius[group];
    }
    else
        piece.length[group] = Distance (position + 3 * group, piece.endPoint + 3 * group);
    if (piece.length[group] < tiny)
        ClearPiece (piece, group);
}
} // namespace

/** Requests of the engine and changes of the override. True when the state's own work may go on in this cycle. */
bool Interpolator_v1::CheckCtrl()
{
    const int request = services.GetAbortState();
    bool goOn = false;
    if (request >= RunStateCls::EStopRequested)
    {
        services.SetEStopped();
        state = StateEStopped;
    }
    else if (state == StateHalted || state == StatePaused)
    {
        if (request == RunStateCls::ResumeRequested && services.TakeResume())
            InitPause();
        else if (request == RunStateCls::StopRequested && services.SetStopped())
            state = StateStopped;
    }
    else if (request == RunStateCls::PauseRequested && ! IsThreading())
    {
        if (services.SetPaused())
            BrakeToRest (PlanPauseRamp);
    }
    else if (request == RunStateCls::StopRequested)
    {
        if (services.SetStopped())
            BrakeToRest (PlanStopRamp);
    }
    else
        goOn = CheckSpeedChange();
    return CheckCtrlAbort() && goOn;
}

/** Events of the controller, such as a probe that tripped. */
bool Interpolator_v1::CheckCtrlAbort()
{
    if (services.GetPendingEvent() == 0)
        return state == StateAnalysing || state == StateInterpolating || (state >= StateHalted && state <= StateEStopped);

    if (state >= StateStopped) // a stop ends the run, event or not
        return false;
    // In a pause too: the controller still moves when the planner rests already.
    const auto* record = state == StateAnalysing ? analyseRec : execRec;
    const bool expected = eventExpected || (record != nullptr && record->expectEvent != 0);
    eventExpected = false;
    DropRecordsAfter (state == StateAnalysing ? planStart.index : execPoint.index);
    state = expected ? StateExpectedEvent : StateUnexpectedEvent;
    return false;
}

void Interpolator_v1::DropRecordsAfter (int index)
{
    auto& queue = services.GetQueue();
    queue.SetReadIndex (queue.WrapIndex (index + 1));
    queue.DiscardUnread();
    analyseRec = nullptr;
}

bool Interpolator_v1::CheckSpeedChange()
{
    const auto now = SpeedOverrides::Read (services);
    const bool changed = overrides != now;
    if (changed)
        overrides = now;
    if (state != StateInterpolating)
        return true;

    const bool followsSpindle = execRec != nullptr && CheckSpeedMode (*execRec);
    if (turnsBehind > mostTurnsBehind && ! threadLost)
    {
        threadLost = true;
        BrakeToRest (PlanStopRamp);
        return false;
    }
    if ((! changed && ! followsSpindle) || planMode == PlanJog)
        return true;
    AnalyzeSpeedOverride();
    if (state == StateInterpolating)
        Interpolate();
    return false;
}

/** Pause and stop: brakes as hard as the move allows, on its path. */
void Interpolator_v1::BrakeToRest (PlanMode ramp)
{
    if (threadLost) // no pause mends it
        ramp = PlanStopRamp;
    if (state == StateInterpolating)
    {
        if (planMode == PlanJog)
        {
            jogEnd = ramp;
            return;
        }
        if (planMode == PlanSynchronised)
        {
            BrakeSynchronised (ramp);
            return;
        }
        AnalyzePause();
    }
    CalcSpeedPause (ramp);
}

/** The rest of the current move becomes a move of its own, before which execution can begin anew. */
void Interpolator_v1::AnalyzePause()
{
    planStart = CutExecutedMove() ? GetPrevious (execPoint) : execPoint;
}

/** False when nothing is left of it. */
bool Interpolator_v1::CutExecutedMove()
{
    if (execRec == nullptr || ! execRec->IsMove())
        return false;
    auto& move = execRec->move;
    const int region = SkipEmptyRegions (move, execRegion);
    if (region > 6)
        return false;

    double distance[3], end[9];
    CalcTotalDistance (*execRec, distance);
    for (int k = 0; k < 9; ++k)
        end[k] = distance[k / 3] <= tiny             ? position[k]
                 : move.endCorr.length[k / 3] > tiny ? move.endCorr.endPoint[k]
                                                     : move.endPosition[k];
    for (int g = 0; g < 3; ++g)
    {
        if (distance[g] <= tiny)
            continue;
        const Piece piece = GetPiece (*execRec, distance[g], g, region);
        if (piece == PieceStart)
        {
            CutPiece (move.startCorr, g, arcAngle[g][PieceStart], position);
            continue;
        }
        ClearPiece (move.startCorr, g);
        if (piece == PieceMain)
            CutMainSegment (g);
        else
        {
            move.groupLength[g] = 0.0;
            CutPiece (move.endCorr, g, arcAngle[g][PieceEnd], position);
        }
    }
    if (execRec->GetMaxGroupDistance() < 1e-9)
    {
        // Too little to run: the move is over.
        std::copy_n (end, 9, position);
        if (move.regionEndVel[6] == 0.0)
            pathVelocity = 0.0;
        return false;
    }
    double rest[3];
    CalcTotalDistance (*execRec, rest);
    CutProportions (rest, distance);
    CalcRegions (*execRec, rest);
    moveCut = true;
    skipBacklashUpdate = true; // it is in effect already
    return true;
}

/** The groups go on with the speeds that they have. */
void Interpolator_v1::CutProportions (const double* distance, const double* previousDistance)
{
    execRec->move.pathGroup = GetPathGroup (*execRec, previousDistance) + 1;
    const double length = GetLengthMax (*execRec, distance), previousLength = GetLengthMax (*execRec, previousDistance);
    for (int g = 0; g < 3; ++g)
    {
        double* rate = execRec->move.groupRate[g];
        if (distance[g] <= 0.0)
            continue;
        const double scale = previousDistance[g] / previousLength / (distance[g] / length);
        const double now = scale * GetGroupRate (execRec->move, g, pathTravel / previousLength) - 1.0;
        const double end = scale * (1.0 + rate[1]) - 1.0;
        rate[0] = std::fabs (now) > 1e-7 ? now : 0.0;
        rate[1] = std::fabs (end) > 1e-7 ? end : 0.0;
    }
}

void Interpolator_v1::CutMainSegment (int group)
{
    auto& move = execRec->move;
    if (! execRec->IsArc() || group != 0)
    {
        move.groupLength[group] = Distance (position + 3 * group, move.endPosition + 3 * group);
        return;
    }
    const int normal = Plane (move.arcPlane).normal;
    move.arcSweep -= arcAngle[0][PieceMain] - move.arcStartAngle;
    move.arcStartAngle = arcAngle[0][PieceMain];
    move.groupLength[0] = std::hypot (move.arcRadius * move.arcSweep, move.endPosition[normal] - position[normal]);
}

/** From the speed that the motion has now. Where the ramp ends, Interpolate finds out. */
void Interpolator_v1::CalcSpeedPause (PlanMode ramp)
{
    StartPlan (planStart);
    planMode = execMode = ramp;
    planEnd = {};
}

void Interpolator_v1::AnalyzeSpeedOverride()
{
    bool toHorizon = false;
    switch (execMode)
    {
        case PlanSecondHorizon:
        case PlanReadAhead: toHorizon = true; break;
        case PlanStop:
        case PlanEndRecord:
        case PlanLimit:
        case PlanZeroSpeed: break;
        default: return; // ramps and synchronised moves take the new factor when they are over
    }
    AnalyzePause();
    if (planStart == planEnd)
    {
        EndPlan();
        if (pathVelocity < tiny)
            EndCycle();
        return;
    }
    planMode = execMode;
    CalcSpeed (planStart, toHorizon ? analysePoint : planEnd);
}

/** Goes on after a pause, or after the record that halted the program. */
void Interpolator_v1::InitPause()
{
    backlash.InitPause();
    std::fill_n (gatheredDist, 3, 0.0);
    std::fill_n (axisVelocity, 9, 0.0);
    std::fill_n (axisAcceleration, 9, 0.0);
    pathVelocity = pathAcceleration = prevTimeStep = 0.0;
    timeStep = services.GetSettings().cycleTime;
    overrides = SpeedOverrides::Read (services);

    if (ResumeSynchronised())
        return;
    isInThread = isLeavingThread = false;
    if (state == StateHalted)
        planStart = execPoint;
    analysePoint = planStart;
    regionStart = true;
    state = StateAnalysing;
    planMode = execMode = PlanGathering;
    if (errorMode != PlanGathering)
        FinishWithError (errorMode, errorState, errorPoint);
}
