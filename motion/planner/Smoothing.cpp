/*
 * Shifts the rotary end points of consecutive moves in the queue so that the angle follows a
 * smooth line over the path. Follow takes each final record in ring order and Add appends its end
 * to the current curve. Settle works out a point's shift once enough later points are known, and
 * Move writes it into the record. Points before next are settled and stay only as neighbours for
 * the fit. A move that can't belong to the curve, or a stop, settles what is left and empties the
 * row.
 */
#include "motion/planner/Smoothing.h"

#include "machine/MotionCmdQueue.h"
#include "motion/planner/Geometry.h"
#include "settings/Settings.h"

using namespace PlannerGeometry;

static constexpr int group = 1;           // A, B and C
static constexpr double rounding = 0.001; // of programs, in millimetres and degrees
static constexpr size_t mostAhead = 200;  // moves

void SmoothingCls::Init (int index)
{
    points.clear();
    next = 0;
    followed = index;
}

// The new tolerance also holds for points that still wait. finalIndex must not fall behind
// followed, or the loop would go on round the ring. With records up to 9 followed and 8 the first
// unsettled, it returns 7.
int SmoothingCls::Follow (int finalIndex, double newTolerance)
{
    auto& queue = services.GetQueue();
    tolerance = newTolerance;
    while (followed != finalIndex)
    {
        followed = queue.WrapIndex (followed + 1);
        if (auto* record = queue.GetItem (followed))
            Add (*record);
    }
    return next < points.size() ? queue.WrapIndex (points[next].index - 1) : finalIndex;
}

void SmoothingCls::End()
{
    if (! points.empty())
        Settle (true);
}

void SmoothingCls::Add (MotionCmd::Data& record)
{
    if (record.IsMove() && record.GetMaxGroupDistance() <= zero)
        return;
    const auto& move = record.move;
    const bool canTake = CanTake (record);
    const bool turns = canTake && move.groupLength[group] > zero;
    // A move that stands has no direction to compare and stays in the curve. One that turns
    // another way ends it and, further down, begins the next at the same point, which keeps its
    // angle in both.
    if (! canTake || (turns && Dot (direction, move.startDir + 3 * group) < 1.0 - zero))
        End();
    if (points.empty())
    {
        if (! turns)
            return;
        std::copy_n (move.startDir + 3 * group, 3, direction);
        // Only the place where the curve begins, without a record. As next starts at 1, its index
        // is never looked up.
        points.push_back ({-1, 0.0, 0.0, 0.0, 0.0});
        next = 1;
        fromBegin = true;
    }

    const auto& settings = services.GetSettings();
    const Point& last = points.back();
    const double length = move.startCorr.length[0] + move.groupLength[0] + move.endCorr.length[0];
    const double speed = settings.motionMaxSpeed > zero ? std::min (move.speed, settings.motionMaxSpeed) : move.speed;
    // CanTake has made sure that the speed is above zero.
    points.push_back ({record.id, last.path + length, last.time + std::max (length, move.groupLength[group]) / speed,
                       last.angle + move.groupLength[group], 0.0});
    Settle (record.NeedsStop (true));
}

/** A part of the curve: a cutting move of the path, at whose corners the rotary axes have nothing to do. */
bool SmoothingCls::CanTake (const MotionCmd::Data& record) const
{
    const auto& move = record.move;
    return record.IsMove() && record.type != MotionCmd::MoveTraverse && record.GetChildCount() == 0 && tolerance > zero &&
           move.speedMode < MotionCmd::SpeedSynchronised && move.speed > zero && move.groupLength[0] > zero &&
           move.startCorr.length[group] <= zero && move.endCorr.length[group] <= zero;
}

/** Points whose neighbours are known. At the end of the curve, all. */
void SmoothingCls::Settle (bool atEnd)
{
    const double reach = GetReach();
    for (; next < points.size(); ++next)
    {
        Point& point = points[next];
        // Times grow along the row, so once the last point is a full reach away, no later one can
        // count. With 200 waiting, the point settles with the neighbours it has.
        if (! atEnd && points.back().time - point.time < reach && points.size() - next < mostAhead)
            break;
        if (! atEnd || next + 1 < points.size())
        {
            const double angle =
                std::clamp (GetSmoothAngle (next, reach, atEnd), point.angle - tolerance, point.angle + tolerance);
            const Point& before = points[next - 1];
            // Keeps the axis from turning back: not before the shifted previous point, nor past
            // the last known one. The tolerance still holds, since the previous point was within
            // it and angles never fall along the row.
            const double shift = std::clamp (angle, before.angle + before.shift, points.back().angle) - point.angle;
            point.shift = std::fabs (shift) > 10.0 * zero ? shift : 0.0; // no way is left that is too short to be run
        }
        Move (points[next - 1], point);
    }
    if (atEnd)
    {
        points.clear();
        next = 0;
    }
    // The front goes only when the second point is out of reach too. What remains is no longer the
    // beginning, so nothing may be mirrored there.
    while (next > 2 && points[1].time < points[next - 1].time - reach)
    {
        points.pop_front();
        --next;
        fromBegin = false;
    }
}

/** Neighbours within so many seconds count. In that time the axis can move many times as far as rounding moves a point. */
double SmoothingCls::GetReach() const
{
    constexpr double enough = 4.0;
    const auto& settings = services.GetSettings();
    double acceleration = settings.motionMaxAcceleration;
    for (int k = 0; k < 3; ++k)
    {
        const double limit =
            std::min (settings.motorMaxAcceleration[3 * group + k], settings.motorMaxDeceleration[3 * group + k]);
        if (direction[k] != 0.0 && limit > zero)
            acceleration = acceleration > zero ? std::min (acceleration, limit) : limit;
    }
    // An acceleration of 1000 gives 4 * sqrt (0.001 / 1000) = 0.004 seconds. Without any limit the
    // reach is 0 and no point waits.
    return acceleration > zero ? enough * std::sqrt (rounding / acceleration) : 0.0;
}

/**
    The angle on the straight line that fits the neighbours best; near ones count most. At an end of the curve the points are
    mirrored, so that there are neighbours on both sides.
*/
double SmoothingCls::GetSmoothAngle (size_t index, double reach, bool atEnd) const
{
    const Point& centre = points[index];
    double sum = 0.0, sumX = 0.0, sumXX = 0.0, sumY = 0.0, sumXY = 0.0;
    const auto add = [&] (double time, double path, double angle)
    {
        const double distance = (time - centre.time) / reach;
        if (std::fabs (distance) >= 1.0)
            return false;
        // The weight is 1 at the centre, 0.5625 at half the reach and 0 at its edge. Coordinates
        // are relative to the centre, so the line's value at x = 0 is the correction itself.
        const double weight = juce::square (1.0 - distance * distance), x = path - centre.path, y = angle - centre.angle;
        sum += weight;
        sumX += weight * x;
        sumXX += weight * x * x;
        sumY += weight * y;
        sumXY += weight * x * y;
        return true;
    };
    const auto addMirrored = [&] (const Point& end, const Point& p)
    { return add (2.0 * end.time - p.time, 2.0 * end.path - p.path, 2.0 * end.angle - p.angle); };

    for (size_t i = index; i < points.size() && add (points[i].time, points[i].path, points[i].angle); ++i)
    {
    }
    for (size_t i = index; i-- > 0 && add (points[i].time, points[i].path, points[i].angle);)
    {
    }
    // Starts at 1, because the end point mirrored is itself and would count twice.
    for (size_t i = 1; fromBegin && i < points.size() && addMirrored (points.front(), points[i]); ++i)
    {
    }
    for (size_t i = points.size() - 1; atEnd && i-- > 0 && addMirrored (points.back(), points[i]);)
    {
    }
    // Zero when no neighbour is in reach; the point then keeps its angle.
    const double determinant = sum * sumXX - sumX * sumX;
    return centre.angle + (determinant > 0.0 ? (sumXX * sumY - sumX * sumXY) / determinant : 0.0);
}

// Adds to the positions, so it may run only once for each record, after both shifts are fixed. A
// way of 1.0 with shifts 0.01 and -0.02 becomes 0.97.
void SmoothingCls::Move (const Point& from, const Point& to) const
{
    auto& move = services.GetQueue().GetItem (to.index)->move;
    const double length = move.groupLength[group] + to.shift - from.shift;
    move.groupLength[group] = length > zero ? length : 0.0;
    for (int k = 0; k < 3; ++k)
    {
        const int axis = 3 * group + k;
        move.startPosition[axis] += from.shift * direction[k];
        move.endPosition[axis] += to.shift * direction[k];
        // A move that stood may turn now, so the direction comes from the curve.
        move.startDir[axis] = move.endDir[axis] = length > zero ? direction[k] : 0.0;
    }
}
