#include "motion/planner/Backlash.h"
#include "motion/planner/Geometry.h"
#include "settings/Settings.h"

// In an arc an axis turns round at every quadrant point. The arc is cut there: the first piece stays the record, the others
// become its children, with a correction between two of them (internal) or a stop at the end of each (external).

using namespace PlannerGeometry;

double nextQuadrantAngle (double angle, double sweep)
{
    const double quarters = NormalAngle (angle) / (0.5 * pi);
    const double band = zero / (0.5 * pi);
    if (sweep == 0.0)
        return 0.0;
    return 0.5 * pi * (sweep > 0.0 ? std::floor (quarters + band) + 1.0 : std::ceil (quarters - band) - 1.0);
}

void BacklashCls::AnalyzeArcBacklash (MotionCmd::Data& record)
{
    if (! record.IsArc() || record.id != limitIndex || record.move.groupLength[0] <= zero)
        return;
    record.DestroyChildren();
    while (true)
    {
        auto& last = LastPiece (record);
        const double sweep = last.move.arcSweep;
        const double toQuadrant = NormalAngle (nextQuadrantAngle (last.move.arcStartAngle, sweep) - last.move.arcStartAngle);
        if (! (std::fabs (toQuadrant) + zero <= std::fabs (sweep)))
            return;
        CalcBacklashArrayArc (last, toQuadrant);
        DeltaBacklash();
        if (services.GetSettings().motorBacklashType == BacklashExternal)
            AddArcBacklashExternal (record, last, toQuadrant);
        else if (! AddArcBacklash (record, last, toQuadrant))
            return;
    }
}

/** The play in effect just after the quadrant point. */
void BacklashCls::CalcBacklashArrayArc (const MotionCmd::Data& arc, double angle)
{
    double direction[9];
    std::copy_n (arc.move.startDir, 9, direction);
    Rotate (direction, Plane (arc.move.arcPlane), angle + Sign (arc.move.arcSweep) * pi / 20.0);
    UpdateState (direction, 0, 9);
}

/** The arc ends at the angle from its start; the remainder after it takes over what was the arc's. */
void BacklashCls::SplitArc (MotionCmd::MoveData& a, MotionCmd::Data& remainder, double angle) const
{
    auto& r = remainder.move;
    const Plane plane (a.arcPlane);
    const double part = angle / a.arcSweep;

    remainder.type = MotionCmd::MoveArc;
    r.arcPlane = a.arcPlane;
    r.arcRadius = a.arcRadius;
    std::copy_n (a.arcCenter, 3, r.arcCenter);
    std::copy_n (a.endPosition, 9, r.endPosition);
    std::copy_n (a.endDir, 9, r.endDir);
    std::copy_n (a.axisRatio, 9, r.axisRatio);
    std::copy_n (a.cornerAngle, 3, r.cornerAngle);
    std::copy_n (backlashState, 9, r.backlashVector);
    r.arcSweep = a.arcSweep - angle;
    r.arcEndAngle = a.arcEndAngle;
    r.arcStartAngle = a.arcEndAngle = a.arcStartAngle + angle;
    a.arcSweep = angle;

    for (int k = 0; k < 9; ++k)
        if (k != plane.first && k != plane.second)
            a.endPosition[k] -= (1.0 - part) * a.groupLength[k / 3] * a.startDir[k];
    SetOnArc (a.endPosition, a, a.arcEndAngle);
    std::copy_n (a.startDir, 9, a.endDir);
    Rotate (a.endDir, plane, angle);
    std::copy_n (a.endDir, 9, r.startDir);
    for (int g = 0; g < 3; ++g)
    {
        r.groupLength[g] = a.groupLength[g] * (1.0 - part);
        a.groupLength[g] *= part;
        a.cornerAngle[g] = 0.0;
    }
}

/** False when the arc or the correction reaches a limit: then the motion ends at the quadrant point. */
bool BacklashCls::AddArcBacklash (MotionCmd::Data& record, MotionCmd::Data& arc, double angle)
{
    auto& correction = AddPiece (record);
    auto& remainder = AddPiece (record);
    SplitArc (arc.move, remainder, angle);
    for (int k = 0; k < 9; ++k)
        remainder.move.endPosition[k] += backlashDelta[k];
    for (int k = 0; k < 3; ++k)
        remainder.move.arcCenter[k] += backlashDelta[k];

    std::copy_n (arc.move.endPosition, 9, lastEndPoint);
    FillCorrection (correction);
    if (Norm (backlashDelta) > zero)
        arc.move.cornerAngle[0] = correction.move.cornerAngle[0] = 0.5 * pi;

    if (! CheckMotionLimits (arc, MotorLimits) && ! CheckMotionLimits (correction, MotorLimits))
        return true;
    record.RemoveLastChild();
    record.RemoveLastChild();
    return false;
}

void BacklashCls::AddArcBacklashExternal (MotionCmd::Data& record, MotionCmd::Data& arc, double angle)
{
    SplitArc (arc.move, AddPiece (record), angle);
    arc.needsStop = 1;
}
