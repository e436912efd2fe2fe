/*
 * Derives from the two ends of a move what its execution needs: directions, lengths, the shares of
 * the axes and the speed. CalcMoveGeometry leads the way: it fills moveVector and groupLength,
 * lets CalcArc or CalcStraight work on them and ends with CalcSpeed, which needs the final lengths
 * for inverse time feeds. The results go into the record itself, and nothing is kept between
 * calls.
 */
#include "interpreter/exec/MoveGeometry.h"

#include "core/Position.h"
#include "machine/MachineStateProvider.h"
#include "machine/SpindleSpeed.h"
#include "settings/Settings.h"

namespace Interpreter
{

double GetMeasuredSpindleSpeed (const SettingsStruct& settings, MachineStateProviderCls* machine)
{
    if (machine == nullptr)
        return 0.0;
    switch (settings.spindleSync)
    {
        case 1: return machine->GetSpindleIdxSpeed();
        case 2: return machine->GetSpindleEncSpeed();
        default: return machine->GetSpindleSpeed();
    }
}

// The group whose length the feed refers to: the longest coordinated one that moves at all, else
// simply the longest. If only group 0 is coordinated, lengths of 3, 90 and 0 give group 0, but 0,
// 90 and 0 give group 1. Equal lengths give the lower index.
int FindPathGroup (const bool* coordinated, const double* lengths)
{
    int longest = -1;
    for (int g = 0; g < 3; ++g)
        if (coordinated[g] && lengths[g] >= 1e-11 && (longest < 0 || lengths[g] > lengths[longest]))
            longest = g;
    return longest >= 0 ? longest : (int) (std::max_element (lengths, lengths + 3) - lengths);
}

double GetPathLength (const MotionCmd::MoveData& move, const SettingsStruct& settings)
{
    bool coordinated[3];
    for (int g = 0; g < 3; ++g)
        coordinated[g] = settings.motionCoordSys[g] != 0;
    return move.groupLength[FindPathGroup (coordinated, move.groupLength)];
}

static VECTOR Group (const double* nine, int group)
{
    return VECTOR (nine + 3 * group);
}

/** Path length of the longest group; the shares of the axes count from it. */
static double LongestGroup (const MotionCmd::MoveData& move)
{
    return std::max ({move.groupLength[0], move.groupLength[1], move.groupLength[2]});
}

static void CalcStraight (MotionCmd::MoveData& move)
{
    move.arcPlane = 0;
    move.arcRadius = move.arcStartAngle = move.arcEndAngle = 0.0;
    move.arcSweep = pi;
    (Group (move.moveVector, 0) * 0.5).ToArray (move.arcCenter);
    VECTOR::Zero().ToArray (move.arcHelix);
    VECTOR (0.0, 0.0, 1.0).ToArray (move.arcNormal);

    const double longest = LongestGroup (move);
    // The share of an axis is its distance divided by the longest group length. With (30, 40, 0)
    // in group 0 and (100, 0, 0) in group 1 the shares are 0.3, 0.4, 0 and 1, 0, 0. A move without
    // length gets zeros instead of a division by zero.
    for (int group = 0; group < 3; ++group)
    {
        const VECTOR direction = Group (move.moveVector, group).Normalize (1.0);
        direction.ToArray (move.startDir + 3 * group);
        direction.ToArray (move.endDir + 3 * group);
        (longest > 0.0 ? direction * (move.groupLength[group] / longest) : VECTOR::Zero()).ToArray (move.axisRatio + 3 * group);
    }
}

static void CalcArc (MotionCmd::MoveData& move)
{
    // arcPlane is 0, -1 or -2, which gives the axis orders 0 1 2, 1 2 0 and 2 0 1. The order stays
    // cyclic, so that a positive sweep is counterclockwise about the normal in each plane.
    const int first = -move.arcPlane, second = (first + 1) % 3, normal = (first + 2) % 3;
    const double turn = move.arcSweep > 0.0 ? 1.0 : move.arcSweep < 0.0 ? -1.0 : 0.0;
    const double rise = move.endPosition[normal] - move.startPosition[normal];

    const auto radiusAt = [&] (const double* point)
    { return std::hypot (point[first] - move.arcCenter[first], point[second] - move.arcCenter[second]); };
    const double widening = radiusAt (move.endPosition) - radiusAt (move.startPosition);
    const double aroundLength = std::abs (move.arcSweep) * move.arcRadius;
    // Replaces the chord that CalcMoveGeometry has put there, and must come before LongestGroup.
    // Half a turn with radius 10 and a rise of 5 has a chord of 20.6 but a path of 31.8.
    move.groupLength[0] = std::hypot (aroundLength, widening, rise);

    const auto directionAt = [&] (const double* point, double* out)
    {
        // Dividing by the radius here makes the parts around, outwards and along the normal as
        // long as aroundLength, widening and rise, so the direction has the slope of the whole
        // arc.
        const double radius = radiusAt (point), around = turn * aroundLength / radius, outwards = widening / radius;
        const double x = point[first] - move.arcCenter[first], y = point[second] - move.arcCenter[second];
        VECTOR direction;
        direction[first] = outwards * x - around * y;
        direction[second] = outwards * y + around * x;
        direction[normal] = rise;
        direction.Normalize (1.0).ToArray (out);
    };
    directionAt (move.startPosition, move.startDir);
    directionAt (move.endPosition, move.endDir);
    const double longest = LongestGroup (move);

    for (int group : {1, 2})
    {
        const VECTOR direction = Group (move.moveVector, group).Normalize (1.0);
        direction.ToArray (move.startDir + 3 * group);
        direction.ToArray (move.endDir + 3 * group);
        (longest > 0.0 ? direction * (move.groupLength[group] / longest) : VECTOR::Zero()).ToArray (move.axisRatio + 3 * group);
    }
    if (longest > 0.0)
    {
        // Somewhere on a circle either axis of the plane can carry the whole motion around, so
        // both get the full share. The normal axis moves evenly, and its share comes to rise /
        // longest.
        move.axisRatio[first] = move.axisRatio[second] = aroundLength / longest;
        move.axisRatio[normal] = move.groupLength[0] * move.startDir[normal] / longest;
    }
}

static void CalcSpeed (MotionCmd::Data& record, const SettingsStruct& settings, MachineStateProviderCls* machine)
{
    MotionCmd::MoveData& move = record.move;
    if (record.type == MotionCmd::MoveTraverse)
    {
        // A traverse ignores the programmed feed; its rate comes from the settings, with a
        // separate one when only the rotary axes move.
        const bool onlyRotary =
            axesIsZeroXYZ (move.moveVector) && axesIsZeroUVW (move.moveVector) && ! axesIsZeroABC (move.moveVector);
        move.speedMode = MotionCmd::SpeedPerMinute;
        move.feedRate = onlyRotary ? settings.speedTraverseABC : settings.speedTraverse;
    }

    switch (move.speedMode)
    {
        case MotionCmd::SpeedPerMinute: move.speed = move.feedRate / 60.0; break;
        case MotionCmd::SpeedInverseTime:
            // The whole move takes one feed-th of a minute.
            move.speedMode = MotionCmd::SpeedPerMinute;
            // A feed of 2 means half a minute: 120 mm then give a speed of 4 mm/s. feedRate keeps
            // the inverse value although the mode now says per minute, so speed is the value that
            // counts.
            move.speed = GetPathLength (move, settings) * move.feedRate / 60.0;
            break;
        case MotionCmd::SpeedPerRevolution:
        {
            const bool measured =
                move.spindleSpeed >= 0.0 && machine != nullptr && (settings.spindleSync == 1 || settings.spindleSync == 2);
            const double spindle = measured ? GetMeasuredSpindleSpeed (settings, machine)
                                            : getSpindleSpeed (settings, 1.0, move.spindleSpeed); // the override comes on top
            move.speed = std::abs (spindle) * move.feedRate / 60.0;
            // Without synchronisation the feed becomes a fixed one: 0.2 mm per turn at 600 turns a
            // minute is stored as 120 mm/min, with a speed of 2 mm/s. Otherwise the mode stays per
            // revolution, and speed only holds for the spindle speed found now.
            if (settings.spindleSync == 0)
            {
                move.speedMode = MotionCmd::SpeedPerMinute;
                move.feedRate = move.speed * 60.0;
            }
            break;
        }
    }
}

void CalcMoveGeometry (MotionCmd::Data& record, const SettingsStruct& settings, MachineStateProviderCls* machine)
{
    if (! record.IsMove())
        return;

    MotionCmd::MoveData& move = record.move;
    for (int axis = 0; axis < axisCount; ++axis)
        move.moveVector[axis] = move.endPosition[axis] - move.startPosition[axis];
    for (int group = 0; group < 3; ++group)
        move.groupLength[group] = Group (move.moveVector, group).Length();

    if (record.IsArc())
        CalcArc (move);
    else
        CalcStraight (move);
    CalcSpeed (record, settings, machine);
}

} // namespace Interpreter
