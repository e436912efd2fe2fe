/*
 * Feeds single move records to CalcMoveGeometry and checks the values it writes back into them:
 * path length, starting direction, share of each axis, and speed. Lengths and angles are chosen so
 * that the results can be worked out by hand. Feeds are given per minute and the resulting speed
 * is per second.
 */
#include "interpreter/exec/MoveGeometry.h"

#include "core/Units.h"
#include "settings/Settings.h"

#include <gtest/gtest.h>

using namespace Interpreter;

static MotionCmd::Data Straight (int type, std::initializer_list<double> end)
{
    MotionCmd::Data record (MotionCmd::MoveLine);
    record.type = type;
    // Only the listed axes are written, and the others keep what the constructor gave them, which
    // the tests expect to be zero. The list must not be longer than endPosition.
    std::copy (end.begin(), end.end(), record.move.endPosition);
    record.move.feedRate = 600.0;
    return record;
}

TEST (MoveGeometry, SharesThePathAmongTheAxes)
{
    const SettingsStruct settings;
    MotionCmd::Data record = Straight (MotionCmd::MoveLine, {3, 4, 0, 0, 0, 2.5});
    CalcMoveGeometry (record, settings, nullptr);
    // X3 and Y4 make a path of 5, so X has a share of 3 / 5. The sixth axis adds nothing to the
    // length but is still measured against it: 2.5 / 5 = 0.5.
    EXPECT_DOUBLE_EQ (record.move.groupLength[0], 5.0);
    EXPECT_DOUBLE_EQ (record.move.startDir[1], 0.8);
    EXPECT_DOUBLE_EQ (record.move.axisRatio[0], 0.6);
    EXPECT_DOUBLE_EQ (record.move.axisRatio[5], 0.5);
    EXPECT_DOUBLE_EQ (record.move.speed, 10.0);

    // A move of no length must give zero shares, not the result of a division by zero.
    MotionCmd::Data none = Straight (MotionCmd::MoveLine, {0});
    CalcMoveGeometry (none, settings, nullptr);
    for (double ratio : none.move.axisRatio)
        EXPECT_EQ (ratio, 0.0);
}

TEST (MoveGeometry, MeasuresTheHelix)
{
    MotionCmd::Data record = Straight (MotionCmd::MoveArc, {10, 0, 5});
    record.move.startPosition[0] = 10.0;
    record.move.arcRadius = 10.0;
    record.move.arcSweep = 2.0 * pi;
    CalcMoveGeometry (record, SettingsStruct(), nullptr);
    const double length = std::hypot (20.0 * pi, 5.0);
    EXPECT_DOUBLE_EQ (record.move.groupLength[0], length);
    // After a full turn X is back where it began, so its share comes from the length of the
    // circle, not from the distance between start and end.
    EXPECT_DOUBLE_EQ (record.move.axisRatio[0], 20.0 * pi / length);
    EXPECT_NEAR (record.move.startDir[1], 20.0 * pi / length, 1e-12);
    EXPECT_NEAR (record.move.axisRatio[2], 5.0 / length, 1e-12);
}

TEST (MoveGeometry, TurnsEverySpeedModeIntoAPathSpeed)
{
    SettingsStruct settings;
    settings.speedTraverse = 3000.0;
    settings.speedTraverseABC = 1200.0;
    settings.spindleSync = 0;
    const auto speed = [&] (MotionCmd::Data record, int mode, double feed, double spindle)
    {
        record.move.speedMode = mode;
        record.move.feedRate = feed;
        record.move.spindleSpeed = spindle;
        CalcMoveGeometry (record, settings, nullptr);
        // Whatever mode went in, the record must come out as per minute, so later steps have one
        // mode to deal with.
        EXPECT_EQ (record.move.speedMode, MotionCmd::SpeedPerMinute);
        return record.move.speed;
    };
    // A traverse of rotary axes alone takes speedTraverseABC, 1200 / 60 = 20. As soon as X moves
    // too, speedTraverse applies, 3000 / 60 = 50.
    EXPECT_DOUBLE_EQ (speed (Straight (MotionCmd::MoveTraverse, {0, 0, 0, 90}), 0, 0, 0), 20.0);
    EXPECT_DOUBLE_EQ (speed (Straight (MotionCmd::MoveTraverse, {1, 0, 0, 90}), 0, 0, 0), 50.0);
    // Inverse time F2 means half a minute for the move, whatever its length. Per revolution, 0.2 *
    // 1200 = 240 per minute, which is 4 per second.
    EXPECT_DOUBLE_EQ (speed (Straight (MotionCmd::MoveLine, {100}), MotionCmd::SpeedInverseTime, 2, 0), 100.0 * 2.0 / 60.0);
    EXPECT_DOUBLE_EQ (speed (Straight (MotionCmd::MoveLine, {100}), MotionCmd::SpeedPerRevolution, 0.2, 1200), 4.0);
}
