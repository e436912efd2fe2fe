/*
 * Shortens records in place so that their ends stay within the soft limits. CheckMotionLimits lets
 * a Begin record set the flags of axes that stand outside, then hands each later move to CheckLine
 * or CheckArc, which change the end position, the group lengths and, for an arc, the sweep.
 * CheckLimits tests the motor range for the backlash correction and then for the move itself, and
 * CheckLimitsExternal wraps that in a shift of the record and back. The flags, limitReached and
 * limitIndex outlive a single record, so records have to come in the order in which they run.
 */
#include "core/Live.h"
#include "machine/MotionCmdQueue.h"
#include "motion/planner/Backlash.h"
#include "motion/planner/Geometry.h"
#include "settings/Settings.h"

// Soft limits: a move that would leave its range is cut at the border; an axis that stands outside may only come back.

using namespace PlannerGeometry;

static constexpr double margin = 1e-7; // mm; a limit and a place that were typed as the same inches may differ by less

// Holds pointers into the settings and into limitFlags, not copies, so what CheckLine writes
// through belowLow and aboveHigh is remembered for the next record.
struct BacklashCls::AxisRange
{
    const double* low;
    const double* high;
    const int* lowEnabled;
    const int* highEnabled;
    bool* belowLow; // flags of the axes that stand outside
    bool* aboveHigh;
};

int BacklashCls::GetIgnoredLimits (int setting, int ofRecord)
{
    if (ofRecord == 3)
        return 3;
    if (ofRecord != 1 && ofRecord != 2)
        return setting;
    return setting == ofRecord ? 3 : setting != 0 ? setting : ofRecord;
}

BacklashCls::AxisRange BacklashCls::GetRange (Range range)
{
    const auto& s = services.GetSettings();
    if (range == MotionRange)
        return {s.motionLimitNeg,   s.motionLimitPos,      s.motionLimitNegEn,
                s.motionLimitPosEn, limitFlags[MotionNeg], limitFlags[MotionPos]};
    return {s.motorLimitNeg, s.motorLimitPos, s.motorLimitNegEn, s.motorLimitPosEn, limitFlags[MotorNeg], limitFlags[MotorPos]};
}

// True means that the record has been shortened and its id noted in limitIndex. A Begin record, a
// record that does not move and a move without length give false.
bool BacklashCls::CheckMotionLimits (MotionCmd::Data& record, Range range)
{
    const int ignored =
        GetIgnoredLimits (readLive (services.GetSettings().softLimitsIgnore), record.IsMove() ? record.move.limitKind : 0);
    if (! IsInForce (range, ignored))
        return false;

    if (record.type == MotionCmd::Begin)
    {
        CheckBegin (record, range);
        return false;
    }
    if (! record.IsMove() || record.GetMaxGroupDistance() <= zero)
        return false;
    if (! (record.IsArc() ? CheckArc (record, GetRange (range)) : CheckLine (record, GetRange (range))))
        return false;
    limitReached = true;
    limitIndex = record.id;
    return true;
}

void BacklashCls::CheckBegin (const MotionCmd::Data& record, Range range)
{
    const auto limits = GetRange (range);
    for (int k = 0; k < 9; ++k)
    {
        // The motor range is tested without the play: a start at 10 with a backlash state of 0.02
        // counts as 9.98.
        const double start = record.begin.startPosition[k] - (range == MotorLimits ? record.begin.backlashState[k] : 0.0);
        limits.belowLow[k] = limits.lowEnabled[k] != 0 && start < limits.low[k] - margin;
        limits.aboveHigh[k] = limits.highEnabled[k] != 0 && start > limits.high[k] + margin;
    }
}

namespace
{
/** Takes length off the end of the move; the caller sets what is particular to arcs. */
void Shorten (MotionCmd::MoveData& move, double longest, double by)
{
    // With longest 20 and by 5 each group keeps 0.75 of its length.
    const double part = std::clamp (1.0 - by / longest, 0.0, 1.0);
    for (double& length : move.groupLength)
        length *= part;
}
} // namespace

bool BacklashCls::CheckLine (MotionCmd::Data& record, const AxisRange& range)
{
    auto& move = record.move;
    bool cut = false;
    // side is -1 for the low border and 1 for the high one, so that beyond and share are positive
    // when they point outwards. Example: limit 100, end 103, ratio 0.6, length 20. beyond is 3 and
    // the start was 103 - 12 = 91, inside. back is 3 / 0.6 = 5, so each axis retreats by 5 times
    // its ratio and the lengths shrink to 0.75.
    const auto check = [&] (int k, double side, double limit, bool& outside)
    {
        // Read again for each border, because an earlier cut may have shortened the move.
        const double longest = record.GetMaxGroupDistance();
        const double beyond = side * (move.endPosition[k] - limit);
        const double share = side * move.axisRatio[k];
        if (beyond <= margin)
        {
            // The end lies inside, so the axis counts as returned and its next outward move is cut
            // at the border.
            outside = false;
            return;
        }
        // The switches may have been off when the axis left its range.
        outside = outside || beyond - share * longest > margin;
        // An axis that runs inwards or rests may pass even if it ends outside; its flag stays set.
        if (share <= zero)
            return;
        // An axis that is already outside has no border to stop at, so an outward move is taken
        // back to its start.
        const double back = outside ? longest : beyond / share;
        for (int j = 0; j < 9; ++j)
            move.endPosition[j] -= back * move.axisRatio[j];
        // Set exactly, so that rounding in the subtraction leaves nothing beyond the limit.
        if (! outside)
            move.endPosition[k] = limit;
        Shorten (move, longest, back);
        cut = true;
    };
    for (int k = 0; k < 9; ++k)
    {
        if (range.lowEnabled[k] != 0)
            check (k, -1.0, range.low[k], range.belowLow[k]);
        if (range.highEnabled[k] != 0)
            check (k, 1.0, range.high[k], range.aboveHigh[k]);
    }
    return cut;
}

/** Sweep from the arc's start to where its circle first crosses a border of an axis; the whole sweep when it does not. */
double BacklashCls::FindCrossing (const MotionCmd::MoveData& move, const AxisRange& range)
{
    const Plane plane (move.arcPlane);
    double nearest = move.arcSweep;
    const auto check = [&] (int k, double border)
    {
        const double u = (border - move.arcCenter[k]) / move.arcRadius;
        // The circle does not reach this border. The negated test also drops a u that is not a
        // number.
        if (! (std::fabs (u) <= 1.0))
            return;
        // A border cuts the circle at two angles. With u = 0.5 they are 60 and -60 degrees on the
        // first axis of the plane, 30 and 150 on the second.
        const double angle = k == plane.first ? std::acos (u) : std::asin (u);
        for (const double candidate : {angle, k == plane.first ? -angle : pi - angle})
        {
            double sweep = NormalAngle (candidate - move.arcStartAngle);
            // A crossing that lies against the arc's direction is reached the long way round: -60
            // degrees becomes 300 for a positive sweep.
            if (sweep * move.arcSweep < 0.0)
                sweep -= Sign (sweep) * 2.0 * pi;
            if (std::fabs (sweep) < std::fabs (nearest))
                nearest = sweep;
        }
    };
    for (const int k : {plane.first, plane.second})
    {
        // Moving the border out by the margin lets an arc pass that just touches the limit or ends
        // on it. Whether a crossing leads in or out is not tested; CheckArc deals with a start
        // outside beforehand.
        if (range.lowEnabled[k] != 0)
            check (k, range.low[k] - margin);
        if (range.highEnabled[k] != 0)
            check (k, range.high[k] + margin);
    }
    return nearest;
}

bool BacklashCls::StartsOutside (const MotionCmd::Data& record, const AxisRange& range) const
{
    const auto& move = record.move;
    const Plane plane (move.arcPlane);
    const double longest = record.GetMaxGroupDistance();
    double start[9];
    for (int k = 0; k < 9; ++k)
        start[k] = move.endPosition[k] - longest * move.axisRatio[k];
    // The record holds no start point. The ratios give it for the straight axes, but the two axes
    // of the plane have to come from the circle.
    SetOnArc (start, move, move.arcStartAngle);
    for (int k = 0; k < 9; ++k)
    {
        // The radius of a programmed arc may differ a little between start and end.
        const double room = k == plane.first || k == plane.second ? 1e-3 : margin;
        if ((range.lowEnabled[k] != 0 && start[k] < range.low[k] - room) ||
            (range.highEnabled[k] != 0 && start[k] > range.high[k] + room))
            return true;
    }
    return false;
}

bool BacklashCls::CheckArc (MotionCmd::Data& record, const AxisRange& range)
{
    auto& move = record.move;
    const Plane plane (move.arcPlane);
    bool cut = false;
    // Keeps the given part of the arc, 0 to 1. Axes outside the plane go back in proportion, while
    // the plane axes are set anew from the shortened end angle.
    const auto cutTo = [&] (double part)
    {
        const double longest = record.GetMaxGroupDistance(), by = longest * (1.0 - part);
        for (int k = 0; k < 9; ++k)
            if (k != plane.first && k != plane.second)
                move.endPosition[k] -= by * move.axisRatio[k];
        Shorten (move, longest, by);
        move.arcSweep *= part;
        move.arcEndAngle = move.arcStartAngle + move.arcSweep;
        SetOnArc (move.endPosition, move, move.arcEndAngle);
        std::fill_n (move.cornerAngle, 3, 0.0);
        cut = true;
    };

    // The four sets of nine flags are read as one block of 36. One axis outside in either range is
    // enough to reduce an arc to nothing, so the way back has to be a straight move.
    const bool* flags = limitFlags[0];
    if (std::any_of (flags, flags + 4 * 9, [] (bool outside) { return outside; }) || StartsOutside (record, range))
    {
        cutTo (0.0);
        return true;
    }
    // The plane comes first, since this cut also pulls back the other axes whose ends are tested
    // below.
    const double crossing = FindCrossing (move, range);
    if (std::fabs (crossing) < std::fabs (move.arcSweep))
        cutTo (crossing / move.arcSweep);

    // The other axes run evenly.
    double by = 0.0;
    for (int k = 0; k < 9; ++k)
    {
        const double share = std::fabs (move.axisRatio[k]);
        if (k == plane.first || k == plane.second || share <= zero)
            continue;
        // The start is known to be inside, so an end beyond the border was reached by moving
        // outwards. Limit 50, end 53 and share 0.5 ask for 6 off the length; the largest demand of
        // the axes wins.
        if (range.lowEnabled[k] != 0 && move.endPosition[k] < range.low[k] - margin)
            by = std::max (by, (range.low[k] - move.endPosition[k]) / share);
        if (range.highEnabled[k] != 0 && move.endPosition[k] > range.high[k] + margin)
            by = std::max (by, (move.endPosition[k] - range.high[k]) / share);
    }
    const double longest = record.GetMaxGroupDistance();
    if (by > zero && longest > zero)
        cutTo (std::max (0.0, 1.0 - by / longest));
    return cut;
}

/** The correction at the corner first, then the move. True when the correction itself hits a limit. */
bool BacklashCls::CheckLimits (MotionCmd::Data& record)
{
    if (HasDelta())
    {
        MotionCmd::Data correction;
        FillCorrection (correction);
        correction.id = record.id;
        correction.move.limitKind = record.move.limitKind;
        if (CheckMotionLimits (correction, MotorLimits))
        {
            // CheckMotionLimits has noted this record's id; a hit in the correction is reported
            // for the record before it.
            limitIndex = services.GetQueue().WrapIndex (record.id - 1);
            return true;
        }
    }
    // A cut of the move itself is not returned but shows in limitReached.
    CheckMotionLimits (record, MotorLimits);
    return false;
}

/** The record keeps programmed positions; the controller shifts them. */
bool BacklashCls::CheckLimitsExternal (MotionCmd::Data& record)
{
    const auto programmed = record.move;
    MovePoint (record, 1.0);
    const bool hit = CheckLimits (record);
    // A cut record has to be shifted back by calculation. An uncut one gets its saved values, free
    // of rounding from adding and subtracting. hit would not do as the test, as it covers the
    // correction alone.
    if (limitReached)
        MovePoint (record, -1.0);
    else
        record.move = programmed;
    return hit;
}
