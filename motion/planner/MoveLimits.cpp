/*
 * Works out the acceleration, deceleration and speed limits for the seven regions of a move.
 * CalcMoveLimits leads: it has the region borders set, then gets limits for each piece of each
 * group, accelerations before speeds because the speed on a curve depends on them. It then scales
 * the groups' limits to the common path length and keeps the lowest in each region. GetPiece links
 * the two halves by finding which piece of a group runs in a region, so it needs the borders that
 * CalcRegions has written.
 */
#include "interpreter/exec/MoveGeometry.h"
#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

// A move consists of up to three pieces for each axis group: a corner piece at its start, the main segment and a corner
// piece at its end. Each piece has limits of its own. As the groups change pieces at different moments, the move is cut
// into seven regions, and the limits of a region are those of the pieces that run in it:
//
//     XYZ  |--start--|------------- main -------------|--end--|
//     ABC  |---------------- main --------------------------|e|
//     UVW  (does not move)
//             2                   3                     4     5    region (0, 1 and 6 are empty)
//
// A limit of 0 means that there is none.

using namespace PlannerGeometry;

namespace
{
// Since 0 stands for no limit, a value of 0 takes over the first real limit and a limit of 0
// changes nothing. Starting from 0, the limits 50, 30 and 0 give 50, 30 and 30.
void Lower (double& value, double limit)
{
    if (limit > tiny && (value < tiny || value > limit))
        value = limit;
}

/** How much of a motion in the plane an axis can take: 0 for the normal itself, 1 for an axis in the plane. */
double ShareInPlane (double normalComponent)
{
    // A component of 0.6 leaves a share of 0.8, so an axis limit of 100 allows 125 in the plane.
    // The max guards the root against a component that rounding has put just above 1.
    return std::sqrt (std::max (0.0, 1.0 - normalComponent * normalComponent));
}

void LowerInPlane (double& value, const double* normal, const double* axisLimits)
{
    for (int k = 0; k < 3; ++k)
    {
        const double share = ShareInPlane (normal[k]);
        if (share > tiny)
            Lower (value, axisLimits[k] / share);
    }
}

/** Limits of the main segment by the axes of the group. */
void LowerMain (double& value, const MotionCmd::Data& record, int group, const double* axisLimits)
{
    const auto& move = record.move;
    const bool arc = record.IsArc() && group == 0;
    for (int k = 0; k < 3; ++k)
    {
        // On an arc the direction turns, so each axis of the plane may have to carry the full
        // speed. Otherwise the share is fixed: a limit of 300 and a direction of 0.6 allow 500.
        const double share = arc && k != Plane (move.arcPlane).normal ? 1.0 : std::fabs (move.startDir[3 * group + k]);
        if (share > tiny)
            Lower (value, axisLimits[k] / share);
    }
}

/** The corner piece's own limit; a straight one moves in any direction. */
void SetCorner (double& value, const MotionCmd::CornerPiece& piece, int group, double pathLimit, const double* axisLimits)
{
    // With a normal of zeros the share of each axis is 1, so the lowest axis limit applies in
    // full.
    static const double anyDirection[3] = {};
    // Without a corner piece the value stays as the caller has set it, which is the limit of the
    // main segment.
    if (piece.length[group] <= tiny)
        return;
    // Starts afresh from the path limit instead of lowering the value passed in, because a corner
    // runs in other directions than the main segment.
    value = pathLimit;
    LowerInPlane (value, piece.radius[group] > tiny ? piece.normal + 3 * group : anyDirection, axisLimits);
}

void LowerByRadius (double& velocity, double radius, double acceleration, double deceleration)
{
    if (radius <= tiny)
        return;
    // On a curve the speed is bound by the root of radius times acceleration: radius 4 and 100
    // give 20. An acceleration of 0 gives 0, which Lower takes as no limit.
    Lower (velocity, std::sqrt (radius * acceleration));
    Lower (velocity, std::sqrt (radius * deceleration));
}
} // namespace

void Interpolator_v1::CalcTotalDistance (const MotionCmd::Data& record, double* distance)
{
    // Negative lengths count as 0, and a record that does not move gets 0 for each group.
    for (int g = 0; g < 3; ++g)
        distance[g] = record.IsMove()
                          ? std::max (record.move.groupLength[g], 0.0) + std::max (record.move.startCorr.length[g], 0.0) +
                                std::max (record.move.endCorr.length[g], 0.0)
                          : 0.0;
}

int Interpolator_v1::GetPathGroup (const MotionCmd::Data& record, const double* distance) const
{
    // The record counts its groups from 1; without a choice there, FindPathGroup decides from the
    // distances.
    if (record.move.pathGroup > 0)
        return record.move.pathGroup - 1;
    return Interpreter::FindPathGroup (groupCoordinated, distance);
}

double Interpolator_v1::GetLengthMax (const MotionCmd::Data& record, const double* distance) const
{
    return distance[GetPathGroup (record, distance)];
}

Interpolator_v1::Piece Interpolator_v1::GetPiece (const MotionCmd::Data& record, double distance, int group, int region)
{
    const auto& move = record.move;
    const double begin = region > 0 ? move.regionEnd[region - 1] : 0.0;
    // Borders are fractions of the move. With a start corner up to 0.2 and an end corner from 0.9,
    // the region up to 0.2 is the start piece, 0.2 to 0.9 the main one and the rest the end piece.
    // tiny absorbs rounding where borders coincide.
    if (GetStartBorder (move, group, distance) >= move.regionEnd[region] - tiny)
        return PieceStart;
    if (GetEndBorder (move, group, distance) <= begin + tiny)
        return PieceEnd;
    return PieceMain;
}

void Interpolator_v1::CalcRegions (MotionCmd::Data& record, const double* distance)
{
    auto& move = record.move;
    double* ends = move.regionEnd;
    for (int g = 0; g < 3; ++g)
    {
        // A group that does not move puts its borders at 0 and 1, where they yield empty regions
        // and do not divide the move.
        ends[g] = distance[g] > 0.0 ? GetStartBorder (move, g, distance[g]) : 0.0;
        ends[3 + g] = distance[g] > 0.0 ? GetEndBorder (move, g, distance[g]) : 1.0;
    }
    // Borders of 0.2 and 0.8, 0 and 0.95, and 0 and 1 sort to 0, 0, 0.2, 0.8, 0.95, 1. Sorting
    // loses which group a border came from, so GetPiece compares positions to find out.
    std::sort (ends, ends + 6);
    ends[6] = 1.0;
}

void Interpolator_v1::CalcPieceLimits (const MotionCmd::Data& record, const double* distance, double pathLimit,
                                       const double* axisLimits, double* limits) const
{
    for (int g = 0; g < 3; ++g)
    {
        double* piece = limits + 3 * g;
        piece[PieceStart] = piece[PieceMain] = piece[PieceEnd] = 0.0;
        if (distance[g] <= 0.0)
            continue;

        // A group that is not coordinated is bound by its axes alone, not by the path limit.
        const double limit = groupCoordinated[g] ? pathLimit : 0.0;
        piece[PieceMain] = limit;
        LowerMain (piece[PieceMain], record, g, axisLimits + 3 * g);
        // Has to come before SetCorner, which leaves a piece without length untouched.
        piece[PieceStart] = piece[PieceEnd] = piece[PieceMain];
        SetCorner (piece[PieceStart], record.move.startCorr, g, limit, axisLimits + 3 * g);
        SetCorner (piece[PieceEnd], record.move.endCorr, g, limit, axisLimits + 3 * g);
    }
}

void Interpolator_v1::CalcMaxAcceleration (const MotionCmd::Data& record, const double* distance, double* limits) const
{
    const auto& settings = services.GetSettings();
    CalcPieceLimits (record, distance, settings.motionMaxAcceleration, settings.motorMaxAcceleration, limits);
}

void Interpolator_v1::CalcMaxDeceleration (const MotionCmd::Data& record, const double* distance, double* limits) const
{
    const auto& settings = services.GetSettings();
    CalcPieceLimits (record, distance, settings.motionMaxDeceleration, settings.motorMaxDeceleration, limits);
}

void Interpolator_v1::CalcMaxVelocity (const MotionCmd::Data& record, const double* distance, const double* acceleration,
                                       const double* deceleration, double* limits) const
{
    const auto& settings = services.GetSettings();
    const auto& move = record.move;
    double pathSpeed = move.speed * GetOverride (record);
    if (settings.motionMaxSpeed > tiny)
        pathSpeed = std::min (pathSpeed, settings.motionMaxSpeed);

    CalcPieceLimits (record, distance, pathSpeed, settings.motorMaxSpeed, limits);
    // An arc lies in the first group, so PieceMain needs no group offset here.
    if (record.IsArc() && distance[0] > 0.0)
        LowerByRadius (limits[PieceMain], move.arcRadius, acceleration[PieceMain], deceleration[PieceMain]);
    for (int g = 0; g < 3; ++g)
    {
        const int start = 3 * g + PieceStart, end = 3 * g + PieceEnd;
        LowerByRadius (limits[start], move.startCorr.radius[g], acceleration[start], deceleration[start]);
        LowerByRadius (limits[end], move.endCorr.radius[g], acceleration[end], deceleration[end]);
    }
}

void Interpolator_v1::CalcMoveLimits (MotionCmd::Data& record, const double* distance, double length) const
{
    double acceleration[9], deceleration[9], velocity[9];
    CalcRegions (record, distance);
    CalcMaxAcceleration (record, distance, acceleration);
    CalcMaxDeceleration (record, distance, deceleration);
    CalcMaxVelocity (record, distance, acceleration, deceleration, velocity);

    auto& move = record.move;
    const double speed = move.speed * GetOverride (record);
    double scales[3] = {}, cruise = speed;
    for (int g = 0; g < 3; ++g)
        if (distance[g] > 0.0)
        {
            // Converts a group's limits to the path: with length 100, a group distance of 50 and a
            // peak rate of 1 the scale is 2, so a group limit of 30 allows 60 along the path.
            scales[g] = length / (distance[g] * GetPeakRate (move, g));
            // A move without speed has to keep a cruise of 0. Lower would read that as no limit
            // and replace it with a real one; the same test guards regionMaxVel below.
            if (speed > tiny)
                Lower (cruise, GetLargestSpeed (move, g, distance[g] / length, length, deceleration[3 * g + PieceMain]));
        }

    int previous = -1;
    for (int region = 0; region < 7; ++region)
    {
        // Empty regions are passed over here and get their values from a neighbour.
        if (move.regionEnd[region] - (region > 0 ? move.regionEnd[region - 1] : 0.0) <= tiny)
            continue;
        double &regionAccel = move.regionAccel[region], &regionDecel = move.regionDecel[region];
        double& regionMaxVel = move.regionMaxVel[region];
        regionAccel = regionDecel = 0.0;
        regionMaxVel = cruise;
        for (int g = 0; g < 3; ++g)
        {
            if (distance[g] <= 0.0)
                continue;
            const int piece = 3 * g + GetPiece (record, distance[g], g, region);
            // Groups that run together share one path, so the strictest scaled limit governs the
            // region.
            Lower (regionAccel, scales[g] * acceleration[piece]);
            Lower (regionDecel, scales[g] * deceleration[piece]);
            if (speed > tiny)
                Lower (regionMaxVel, scales[g] * velocity[piece]);
        }
        // Empty regions take the limits of the next one, the last ones those of the one before.
        for (int empty = previous + 1; empty < 7; ++empty)
        {
            // Writes from the first region not yet settled to the last. If region 2 is the first
            // that is not empty it fills all seven, and region 3 then overwrites 3 to 6, so empty
            // regions at the end keep the values of the last one that has length.
            move.regionAccel[empty] = regionAccel;
            move.regionDecel[empty] = regionDecel;
            move.regionMaxVel[empty] = regionMaxVel;
        }
        previous = region;
    }
}
