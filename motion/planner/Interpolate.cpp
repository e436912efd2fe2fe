#include "machine/MotionCmdQueue.h"
#include "machine/RunState.h"
#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

// One cycle of a plan in work. Where a region ends in mid-cycle, nothing is sent: the next call spends the rest of the cycle
// at the start of the next region, so that positions stay on the grid of the cycle time.

using namespace PlannerGeometry;

/** The first region from this one on that has a length; 7 when there is none. */
int Interpolator_v1::SkipEmptyRegions (const MotionCmd::MoveData& move, int region)
{
    while (region < 7 && move.regionEnd[region] - (region > 0 ? move.regionEnd[region - 1] : 0.0) <= tiny)
        ++region;
    return region;
}

void Interpolator_v1::Interpolate()
{
    if (planMode == PlanJog)
    {
        InterpolateJog();
        return;
    }
    if (IsRamp() && pathVelocity < tiny)
    {
        CompleteRamp();
        return;
    }
    if (planMode == PlanMaxSpeed || planMode == PlanMaxSpeedStop)
    {
        TakeMaxSpeedTargets();
        if (state == StateInterpolating)
            InterpolateMaxSpeed();
        return;
    }

    if (regionStart)
    {
        if (execRegion < 7)
            execRegion = SkipEmptyRegions (execRec->move, execRegion);
        if (execRegion > 6 && ! NextPiece())
            return;
        regionStart = false;
        regionTime = 0.0;
        PrepareRegion();
    }
    if (state != StateInterpolating)
        return;
    if (planMode == PlanSynchronised && execRegion == 3)
        InterpolateSpeedMode4();
    else
        InterpolateNextRegion();
}

/** Goes on to the next move and passes the records before it to the controller. False when the cycle ends with one of them. */
bool Interpolator_v1::NextPiece()
{
    const PlannerPoint started = execPoint;
    while (true)
    {
        ReadNextPoint (execRec, execPoint, execChildCount);
        if (execRec == nullptr)
        {
            state = StateConnectionLost;
            return false;
        }

        if (eventExpected && execRec->expectEvent == 0)
        {
            // The probe move is over, and nothing has tripped.
            DropRecordsAfter (execPoint.index);
            eventExpected = false;
            state = StateExpectedEvent;
            return false;
        }
        eventExpected = execRec->expectEvent != 0;

        if (execRec->IsMove() && execRec->GetMaxGroupDistance() > tiny)
        {
            StartMove();
            return true;
        }
        if (! PassRecord (started) || ! CheckCtrl()) // a stop doesn't wait for all the switches that follow
            return false;
    }
}

/** A record that does not move the axes. True when the cycle goes on with the next one. */
bool Interpolator_v1::PassRecord (PlannerPoint started)
{
    const int index = execPoint.index;
    if (execRec->type == MotionCmd::End)
    {
        // The exact end position once more, so that it surely reaches the controller.
        auto* last = GetRecord (started);
        state = StateFinished;
        if (last == nullptr || ! last->IsMove() || Send (last, started.index))
            Send (execRec, index);
        return false;
    }

    if (execRec->type == MotionCmd::Pause && NeedsStop (*execRec))
    {
        HaltAtRecord();
        Send (execRec, index);
        return false;
    }

    const bool planDone = execRec->IsMove() ? execPoint == planEnd : index == planEnd.index;
    if (planDone)
        EndPlan();
    if (! execRec->IsMove() && ! Send (execRec, index))
        return false;
    return ! planDone;
}

void Interpolator_v1::HaltAtRecord()
{
    state = StateHalted;
    if (services.SetPaused())
        return;
    const int request = services.GetAbortState();
    if (request == RunStateCls::StopRequested)
    {
        services.SetStopped();
        state = StateStopped;
    }
    else if (request >= RunStateCls::EStopRequested)
    {
        services.SetEStopped();
        state = StateEStopped;
    }
}

void Interpolator_v1::EndPlan()
{
    switch (planMode)
    {
        case PlanLimit: state = StateLimitReached; break;
        case PlanZeroSpeed: state = StateZeroSpeed; break;
        default: state = StateAnalysing; break;
    }
    planStart = execPoint;
}

void Interpolator_v1::StartMove()
{
    const auto& move = execRec->move;
    if (services.GetSettings().motorBacklashType != BacklashDisabled)
        GetDataBacklash();
    for (int g = 0; g < 3; ++g)
    {
        arcAngle[g][PieceStart] = move.startCorr.startAngle[g];
        arcAngle[g][PieceMain] = move.arcStartAngle;
        arcAngle[g][PieceEnd] = move.endCorr.startAngle[g];
    }
    CheckThread (move);
    execRegion = SkipEmptyRegions (move, 0);
    pathTravel = 0.0;
    moveCut = false;
}

void Interpolator_v1::PrepareRegion()
{
    if (state != StateInterpolating)
        return;
    CalcRatio (*execRec);
    if (planMode == PlanSynchronised && execRegion == 3)
        CheckSpeedMode (*execRec);
    CalcTimes (*execRec);

    double distance[3];
    CalcTotalDistance (*execRec, distance);
    for (int g = 0; g < 3; ++g)
    {
        const Piece piece = distance[g] > 0.0 ? GetPiece (*execRec, distance[g], g, execRegion) : PieceMain;
        if (piece != PieceMain)
            SetBlendFrame (g, (piece == PieceStart ? execRec->move.startCorr : execRec->move.endCorr).normal + 3 * g);
    }
}

/** The rotation that turns +Z onto the normal. */
void Interpolator_v1::SetBlendFrame (int group, const double* normal)
{
    const double x = normal[0], y = normal[1], z = normal[2];
    const double square = x * x + y * y, b = square > 0.0 ? (1.0 - z) / square : 0.0;
    const double rows[9] = {1.0 - x * x * b, -x * y * b, x, -x * y * b, 1.0 - y * y * b, y, -x, -y, 1.0 - square * b};
    std::copy_n (rows, 9, blendFrame[group]);
}

/** Each axis's share of the path: its speed is the path speed times this. On an arc, that of the motion along the arc. */
void Interpolator_v1::CalcRatio (MotionCmd::Data& record) const
{
    auto& move = record.move;
    double distance[3];
    CalcTotalDistance (record, distance);
    const double length = GetLengthMax (record, distance);
    for (int g = 0; g < 3; ++g)
    {
        double* ratio = move.axisRatio + 3 * g;
        const double share = distance[g] > 0.0 ? distance[g] / length : 0.0;
        const Piece piece = distance[g] > 0.0 ? GetPiece (record, distance[g], g, execRegion) : PieceMain;
        const auto& corner = piece == PieceStart ? move.startCorr : move.endCorr;
        if (piece != PieceMain && corner.radius[g] > tiny)
        {
            ratio[0] = ratio[1] = share;
            ratio[2] = 0.0;
            continue;
        }
        const double* direction = piece == PieceMain ? move.startDir : corner.direction;
        for (int k = 0; k < 3; ++k)
            ratio[k] = share * direction[3 * g + k];
        if (record.IsArc() && g == 0 && piece == PieceMain && distance[0] > 0.0)
        {
            const Plane plane (move.arcPlane);
            const double along = share * std::fabs (move.arcSweep) * move.arcRadius / move.groupLength[0];
            ratio[plane.first] = ratio[plane.second] = along;
        }
    }
}

void Interpolator_v1::InterpolateNextRegion()
{
    const auto& move = execRec->move;
    const int region = execRegion;
    const double firstRate = regionAccelSign > 0 ? move.regionAccel[region] : -move.regionDecel[region];
    if (! RunPhase (regionT1, firstRate) || ! RunPhase (regionT2, 0.0))
        return;

    pathAcceleration = -move.regionDecel[region];
    if (regionTime + timeStep < regionT3 - tiny)
    {
        PositionUpdate (false);
        regionTime += timeStep;
        EndCycle();
        return;
    }

    const double rest = std::max (0.0, regionTime + timeStep - regionT3);
    timeStep = std::max (0.0, regionT3 - regionTime);
    PositionUpdate (regionCompletes);
    regionTime = regionT3;
    pathVelocity = regionEndSpeed;
    timeStep = rest;
    if (! regionCompletes)
    {
        EndCycle();
        return;
    }

    if (execPoint == planEnd && SkipEmptyRegions (move, region + 1) > 6)
        EndPlan();
    else
    {
        execRegion = region + 1;
        regionStart = true;
    }
    // At rest nothing is lost when the next motion begins with the next cycle, and the exact point is sent.
    if (rest <= tiny || pathVelocity < tiny)
        EndCycle();
}

/** Runs the region up to a time in it. False when the cycle has been used up. */
bool Interpolator_v1::RunPhase (double end, double acceleration)
{
    if (regionTime >= end - tiny)
        return true;
    pathAcceleration = acceleration;
    const double rest = regionTime + timeStep - end;
    if (rest < tiny)
    {
        PositionUpdate (false);
        regionTime += timeStep;
        EndCycle();
        return false;
    }
    timeStep = end - regionTime;
    PositionUpdate (false);
    regionTime = end;
    timeStep = rest;
    return true;
}

void Interpolator_v1::EndCycle()
{
    timeStep = services.GetSettings().cycleTime;
    Send (execRec, execPoint.index);
}

/** Moves the axes on by timeStep. With snap, pieces that end with the region end exactly on their point. */
void Interpolator_v1::PositionUpdate (bool snap)
{
    const auto& move = execRec->move;
    const double step = pathVelocity * timeStep + 0.5 * pathAcceleration * timeStep * timeStep;
    double previous[9], distance[3];
    std::copy_n (position, 9, previous);
    CalcTotalDistance (*execRec, distance);
    const double length = GetLengthMax (*execRec, distance), from = pathTravel / length;
    pathTravel = snap ? move.regionEnd[execRegion] * length : pathTravel + step;
    const double to = pathTravel / length;
    for (int g = 0; g < 3; ++g)
    {
        if (distance[g] <= 0.0)
            continue;
        const Piece piece = GetPiece (*execRec, distance[g], g, execRegion);
        const double pieceEnd = piece == PieceStart  ? GetStartBorder (move, g, distance[g])
                                : piece == PieceMain ? GetEndBorder (move, g, distance[g])
                                                     : 1.0;
        const bool atEnd = snap && std::fabs (pieceEnd - move.regionEnd[execRegion]) < tiny;
        const double groupStep = length * (GetGroupProgress (move, g, to) - GetGroupProgress (move, g, from));
        if (piece == PieceMain)
            MoveOnMain (g, groupStep, atEnd);
        else
            MoveOnCorner (piece == PieceStart ? move.startCorr : move.endCorr, piece, g, groupStep, atEnd);
    }
    pathVelocity += pathAcceleration * timeStep;
    MotionUpdate (previous);
}

void Interpolator_v1::MoveOnMain (int group, double step, bool atEnd)
{
    const auto& move = execRec->move;
    const double* ratio = move.axisRatio + 3 * group;
    double* p = position + 3 * group;
    if (atEnd)
    {
        arcAngle[group][PieceMain] = move.arcEndAngle;
        std::copy_n (move.endPosition + 3 * group, 3, p);
    }
    else if (execRec->IsArc() && group == 0)
    {
        const auto [first, second, normal] = Plane (move.arcPlane);
        const double* centre = move.arcCenter;
        const double radius = std::hypot (p[first] - centre[first], p[second] - centre[second]);
        const double endRadius = std::hypot (move.endPosition[first] - centre[first], move.endPosition[second] - centre[second]);

        // Radius and height change evenly over the angle that is left, so that the arc leads to its end point.
        double& angle = arcAngle[0][PieceMain];
        const double left = std::fabs (move.arcStartAngle + move.arcSweep - angle);
        const double turn = ratio[first] * step / move.arcRadius, share = turn < left ? turn / left : 1.0;
        angle += Sign (move.arcSweep) * turn;
        const double newRadius = radius + share * (endRadius - radius);
        p[first] = centre[first] + newRadius * std::cos (angle);
        p[second] = centre[second] + newRadius * std::sin (angle);
        p[normal] += share * (move.endPosition[normal] - p[normal]);
    }
    else
        for (int k = 0; k < 3; ++k)
            p[k] += ratio[k] * step;
}

void Interpolator_v1::MoveOnCorner (const MotionCmd::CornerPiece& corner, Piece piece, int group, double step, bool atEnd)
{
    const double* ratio = execRec->move.axisRatio + 3 * group;
    const double radius = corner.radius[group];
    double* p = position + 3 * group;
    double& angle = arcAngle[group][piece];
    if (atEnd)
    {
        angle = corner.endAngle[group];
        std::copy_n (corner.endPoint + 3 * group, 3, p);
    }
    else if (radius > tiny)
    {
        angle += Sign (corner.sweep[group]) * ratio[0] * step / radius;
        const double x = radius * std::cos (angle), y = radius * std::sin (angle);
        for (int k = 0; k < 3; ++k)
            p[k] = corner.centre[3 * group + k] + blendFrame[group][3 * k] * x + blendFrame[group][3 * k + 1] * y;
    }
    else
        for (int k = 0; k < 3; ++k)
            p[k] += ratio[k] * step;
}

/** What follows from the step just made: speeds, accelerations, and the play that it has taken up. */
void Interpolator_v1::MotionUpdate (const double* previous)
{
    double step[9];
    for (int k = 0; k < 9; ++k)
        step[k] = position[k] - previous[k];

    if (LargestGroup (step) <= tiny)
    {
        std::fill_n (axisVelocity, 9, 0.0);
        std::fill_n (axisAcceleration, 9, 0.0);
    }
    else if (timeStep > tiny)
    {
        const double mean = 0.5 * (prevTimeStep + timeStep);
        for (int k = 0; k < 9; ++k)
        {
            const double velocity = step[k] / timeStep;
            axisAcceleration[k] = (velocity - axisVelocity[k]) / mean;
            axisVelocity[k] = velocity;
        }
        prevTimeStep = timeStep;
    }
    else
        prevTimeStep += timeStep;

    const auto& play = services.GetSettings().motorBacklashRounded;
    for (int k = 0; k < 9; ++k)
    {
        if (step[k] > tiny)
        {
            backlashStart[k] = 0.0;
            backlashOffset[k] -= std::min (step[k], backlashOffset[k]);
        }
        else if (step[k] < -tiny)
        {
            if (backlashStart[k] < tiny)
                backlashStart[k] = play[k];
            backlashOffset[k] += std::min (backlashStart[k] - backlashOffset[k], -step[k]);
        }
    }
}

/** A pause or stop has come to rest. */
void Interpolator_v1::CompleteRamp()
{
    AnalyzePause();
    const bool pause = planMode == PlanPauseRamp;
    state = pause ? StatePaused : GetStopState();
    const bool atNextRecord = pause && HaltAtNextRecord();
    // A record that does not move the axes has been carried out already.
    if (atNextRecord || (execRec != nullptr && execRec->IsMove()))
        EndCycle();
}

/** The pause came to rest just before the program's end, or of a record that halts it. */
bool Interpolator_v1::HaltAtNextRecord()
{
    auto& queue = services.GetQueue();
    const int index = queue.WrapIndex (execPoint.index + 1);
    if (planStart != execPoint || execPoint.child < execChildCount || index == queue.GetReadIndex())
        return false;
    auto* next = GetRecord ({index, 0});
    const bool halts = next != nullptr && next->type == MotionCmd::Pause && NeedsStop (*next);
    if (next == nullptr || (next->type != MotionCmd::End && ! halts))
        return false;
    state = halts ? StateHalted : StateFinished;
    execRec = next;
    execPoint = {index, 0};
    execChildCount = next->GetChildCount();
    return true;
}
