#include "motion/planner/Backlash.h"

#include "core/Live.h"
#include "machine/MotionCmdQueue.h"
#include "motion/planner/Geometry.h"
#include "settings/Settings.h"

// An axis that moves in minus stands off by its play. Where a move turns an axis round, the play has to be taken up first:
// by the controller, which needs a stop there (external), or by extra travel that the planner inserts (internal). With
// internal compensation everything after this pass is in motor coordinates, the programmed position less the play.

using namespace PlannerGeometry;

void BacklashCls::Init()
{
    if (services.IsExactStop())
        blend.SetTolerance (nullptr);
    else
        SetTolerance (services.GetBlendTolerance());
    blend.Init();
    prevMoveIndex = -1;
    analyzeIndex = 0;
    initialised = true;
}

/** A deviation that is not positive means that none is given. */
void BacklashCls::SetTolerance (double deviation)
{
    const auto& settings = services.GetSettings();
    double tolerance[3];
    for (int g = 0; g < 3; ++g)
    {
        tolerance[g] = settings.motionBlendTolerance[g];
        if (deviation > 0.0 && std::isfinite (deviation))
            tolerance[g] = settings.motionBlendToleranceEnforce[g] != 0 ? std::min (deviation, tolerance[g]) : deviation;
    }
    blend.SetTolerance (tolerance);
}

int BacklashCls::Analyze (MotionCmd::Data& record)
{
    if (! record.IsMove())
    {
        if (record.type == MotionCmd::MotionMode)
        {
            if (record.motionMode.blend != 0)
                SetTolerance (record.motionMode.tolerance);
            else
                blend.SetTolerance (nullptr);
        }
        if (EndsChain (record))
        {
            prevMoveIndex = -1;
            analyzeIndex = record.id;
        }
        return analyzeIndex;
    }

    // A move without length changes nothing: the corner is between its neighbours.
    if (record.GetMaxGroupDistance() <= zero && ! EndsChain (record))
        return analyzeIndex;

    CalcAngleToNext (record);
    if (initialised && HasBacklash())
    {
        if (services.GetSettings().motorBacklashType == BacklashInternal)
            AnalyzeCornerBacklash (record);
        else
            AnalyzeCornerBacklashExternal (record);
        AnalyzeArcBacklash (record);
    }
    else
    {
        if (initialised)
            CheckMotionLimits (record, MotorLimits);
        AnalyzeBlend (record);
    }
    std::copy_n (LastPiece (record).move.endPosition, 9, lastEndPoint);
    return analyzeIndex;
}

bool BacklashCls::HasBacklash() const
{
    const auto& settings = services.GetSettings();
    return settings.motorBacklashType != BacklashDisabled &&
           std::any_of (settings.motorBacklashRounded, settings.motorBacklashRounded + 9,
                        [] (double play) { return play > zero; });
}

/** The motion comes to rest after the record, so that no corner with the next move is left open. */
bool BacklashCls::EndsChain (const MotionCmd::Data& record) const
{
    return record.type == MotionCmd::MoveTraverse || (record.IsMove() && record.move.speedMode == MotionCmd::SpeedTapping) ||
           record.NeedsStop (readLive (services.GetSettings().pauseOptionalEnabled) != 0);
}

MotionCmd::Data* BacklashCls::GetPreviousMove() const
{
    auto* record = prevMoveIndex >= 0 ? services.GetQueue().GetItem (prevMoveIndex) : nullptr;
    return record != nullptr ? &LastPiece (*record) : nullptr;
}

/** The record is the newest of the chain; its own end stays open, unless the chain ends with it. */
void BacklashCls::Advance (const MotionCmd::Data& record)
{
    const bool ends = EndsChain (record) || maxSpeedEnabled;
    analyzeIndex = ends ? record.id : services.GetQueue().WrapIndex (record.id - 1);
    prevMoveIndex = ends ? -1 : record.id;
}

void BacklashCls::CalcAngleToNext (const MotionCmd::Data& record)
{
    if (auto* previous = GetPreviousMove())
        for (int g = 0; g < 3; ++g)
            previous->move.cornerAngle[g] = AngleBetween (previous->move.endDir + 3 * g, record.move.startDir + 3 * g);
}

void BacklashCls::CalcBacklashArray (MotionCmd::Data& record)
{
    auto& move = record.move;
    double direction[9];
    std::copy_n (move.startDir, 9, direction);
    if (record.IsArc())
    {
        // At a quadrant point the axis is just about to move: look a little ahead.
        const Plane plane (move.arcPlane);
        if (std::fabs (direction[plane.first]) < zero || std::fabs (direction[plane.second]) < zero)
            Rotate (direction, plane, Sign (move.arcSweep) * pi / 10.0);
    }
    for (int g = 0; g < 3; ++g)
        if (move.groupLength[g] > zero)
            UpdateState (direction, 3 * g, 3 * g + 3);
    std::copy_n (backlashState, 9, move.backlashVector);
}

void BacklashCls::UpdateState (const double* direction, int firstAxis, int endAxis)
{
    const auto& play = services.GetSettings().motorBacklashRounded;
    for (int k = firstAxis; k < endAxis; ++k)
    {
        if (direction[k] > zero)
            backlashState[k] = 0.0;
        else if (direction[k] < -zero)
            backlashState[k] = play[k];
    }
}

/** What has to be travelled extra at this point. */
void BacklashCls::DeltaBacklash()
{
    for (int k = 0; k < 9; ++k)
        backlashDelta[k] = prevBacklashState[k] - backlashState[k];
    std::copy_n (backlashState, 9, prevBacklashState);
    for (int g = 0; g < 3; ++g)
        groupDeltaFlag[g] = Norm (backlashDelta + 3 * g) > zero;
}

bool BacklashCls::HasDelta() const
{
    return groupDeltaFlag[0] || groupDeltaFlag[1] || groupDeltaFlag[2];
}

/** Into motor coordinates (1) or back (-1). */
void BacklashCls::MovePoint (MotionCmd::Data& record, double factor) const
{
    for (int k = 0; k < 9; ++k)
        record.move.endPosition[k] -= factor * backlashState[k];
    if (record.IsArc())
        for (int k = 0; k < 3; ++k)
            record.move.arcCenter[k] -= factor * backlashState[k];
}

void BacklashCls::AnalyzeCornerBacklash (MotionCmd::Data& record)
{
    CalcBacklashArray (record);
    DeltaBacklash();
    MovePoint (record, 1.0);
    if (CheckLimits (record))
        return;

    auto* last = GetPreviousMove();
    const auto& settings = services.GetSettings();
    if (last == nullptr || EndsChain (record))
    {
        if (HasDelta())
            AddCornerBacklash (record);
    }
    else if (! HasDelta() || (settings.motionBlendBacklash == 2 && FindIntersection (*last, record)))
        Blend (*last, record);
    else if (settings.motionBlendBacklash == 0 || ! TakesUpPlay (record))
        AddCornerBacklash (record);
    else
    {
        auto& correction = AppendCornerBacklash (*services.GetQueue().GetItem (prevMoveIndex), *last, record);
        Blend (*last, correction);
        Blend (correction, record);
    }
    Advance (record);
}

void BacklashCls::AnalyzeCornerBacklashExternal (MotionCmd::Data& record)
{
    CalcBacklashArray (record);
    DeltaBacklash();
    CheckLimitsExternal (record);
    if (! HasDelta())
    {
        AnalyzeBlend (record);
        return;
    }
    if (auto* last = GetPreviousMove())
        last->needsStop = 1;
    Advance (record);
}

/** A blend cuts the correction short; the move after it has to make up for that. */
bool BacklashCls::TakesUpPlay (const MotionCmd::Data& record) const
{
    for (int k = 0; k < 9; ++k)
        if (std::fabs (record.move.startDir[k]) * record.move.groupLength[k / 3] < std::fabs (backlashDelta[k]))
            return false;
    return true;
}

/** As the record's own start piece. */
void BacklashCls::AddCornerBacklash (MotionCmd::Data& record)
{
    auto& piece = record.move.startCorr;
    for (int k = 0; k < 9; ++k)
        piece.endPoint[k] = lastEndPoint[k] + backlashDelta[k];
    for (int g = 0; g < 3; ++g)
        if (groupDeltaFlag[g])
        {
            piece.length[g] = Norm (backlashDelta + 3 * g);
            for (int k = 3 * g; k < 3 * g + 3; ++k)
                piece.direction[k] = backlashDelta[k] / piece.length[g];
        }
}

/** A straight move of its own from the last end point on. */
void BacklashCls::FillCorrection (MotionCmd::Data& correction) const
{
    auto& move = correction.move;
    correction.type = MotionCmd::MoveLine;
    const double longest = std::max ({Norm (backlashDelta), Norm (backlashDelta + 3), Norm (backlashDelta + 6)});
    for (int k = 0; k < 9; ++k)
    {
        move.endPosition[k] = lastEndPoint[k] + backlashDelta[k];
        move.backlashVector[k] = backlashState[k];
        const double length = Norm (backlashDelta + 3 * (k / 3));
        move.groupLength[k / 3] = length > zero ? length : 0.0;
        move.startDir[k] = move.endDir[k] = length > zero ? backlashDelta[k] / length : 0.0;
        move.axisRatio[k] = length > zero ? backlashDelta[k] / longest : 0.0;
    }
}

/** As a child of the previous record, which can be blended on both sides. */
MotionCmd::Data& BacklashCls::AppendCornerBacklash (MotionCmd::Data& previous, MotionCmd::Data& last,
                                                    const MotionCmd::Data& record)
{
    auto& correction = AddPiece (previous);
    FillCorrection (correction);
    for (int g = 0; g < 3; ++g)
    {
        const double* direction = correction.move.startDir + 3 * g;
        last.move.cornerAngle[g] = AngleBetween (last.move.endDir + 3 * g, direction);
        correction.move.cornerAngle[g] = AngleBetween (direction, record.move.startDir + 3 * g);
    }
    return correction;
}

/**
    Between two lines the corner can move instead: to where the first line, extended, meets the second one, shifted by the
    correction. False, and nothing changed, when that is too far away.
*/
bool BacklashCls::FindIntersection (MotionCmd::Data& last, MotionCmd::Data& record)
{
    if (last.type != MotionCmd::MoveLine || record.type != MotionCmd::MoveLine)
        return false;

    double along[3] = {};
    for (int g = 0; g < 3; ++g)
    {
        if (! groupDeltaFlag[g])
            continue;
        const double *e = last.move.endDir + 3 * g, *d = record.move.startDir + 3 * g, *delta = backlashDelta + 3 * g;
        const double cosine = Dot (e, d), determinant = 1.0 - cosine * cosine;
        if (record.move.groupLength[g] <= zero || last.move.groupLength[g] <= zero || determinant <= zero)
            return false;

        // along * e + behind * d = delta
        along[g] = (Dot (e, delta) - cosine * Dot (d, delta)) / determinant;
        const double behind = (Dot (d, delta) - cosine * Dot (e, delta)) / determinant;
        for (int k = 0; k < 3; ++k)
            if (std::fabs (along[g] * e[k] + behind * d[k] - delta[k]) > zero)
                return false;
        const double tolerance = blend.GetTolerance (g);
        if (std::fabs (along[g]) >= std::min (tolerance, last.move.groupLength[g]) ||
            std::fabs (behind) >= std::min (tolerance, record.move.groupLength[g]))
            return false;
    }

    for (int g = 0; g < 3; ++g)
    {
        if (! groupDeltaFlag[g])
            continue;
        double* corner = last.move.endPosition + 3 * g;
        for (int k = 0; k < 3; ++k)
            corner[k] += along[g] * last.move.endDir[3 * g + k];
        last.move.groupLength[g] += along[g];
        record.move.groupLength[g] = Distance (corner, record.move.endPosition + 3 * g);
        ClearPiece (last.move.endCorr, g);
    }
    return true;
}

void BacklashCls::AnalyzeBlend (MotionCmd::Data& record)
{
    auto* last = GetPreviousMove();
    if (last != nullptr && ! EndsChain (record) && ! maxSpeedEnabled)
        Blend (*last, record);
    Advance (record);
}

void BacklashCls::Blend (MotionCmd::Data& a, MotionCmd::Data& b)
{
    if (AnalyzePlane (a, b))
        blend.AnalyzePoints (a, b);
}

/** Whether the corner lies in one plane: arcs can only be blended in theirs. */
bool BacklashCls::AnalyzePlane (const MotionCmd::Data& a, const MotionCmd::Data& b) const
{
    const auto helical = [] (const MotionCmd::Data& arc)
    { return arc.IsArc() && std::fabs (arc.move.axisRatio[Plane (arc.move.arcPlane).normal]) > zero; };
    if (! a.IsArc() && ! b.IsArc())
        return true;
    if (helical (a) || helical (b))
        return false;
    if (a.IsArc() && b.IsArc())
        return a.move.arcPlane == b.move.arcPlane;
    if ((a.IsArc() ? a : b).move.arcPlane != 0)
        return false;

    double normal[3];
    Cross (a.move.endDir, b.move.startDir, normal);
    const double length = Norm (normal);
    return length > zero && std::fabs (normal[0]) <= zero * length && std::fabs (normal[1]) <= zero * length;
}
