/*
 * Builds programs record by record and plays the engine and the controller around the planner. The
 * building methods continue from the end of the move before and fill in the geometry that the
 * planner expects. Cycle feeds at most one record and calls the planner once, and the planner
 * answers through SendCommand, where each position of a move passes the guard before it is kept.
 * Run repeats this until the state is a final or waiting one. The hooks onCycle and onSend let a
 * test step in before and after the planner's work.
 */
#include "motion/planner/tests/PlannerRig.h"

#include "motion/planner/Geometry.h"

#include <stdexcept>

using namespace PlannerGeometry;

PlannerRig::PlannerRig (int queueSize)
{
    queue.Allocate (queueSize);
}

void PlannerRig::Start (const Axes& position, const Axes& play)
{
    end = position;
    auto& begin = Add (MotionCmd::Begin).begin;
    std::copy_n (position.data(), 9, begin.startPosition);
    std::copy_n (play.data(), 9, begin.backlashState);
}

// The line of a record is its index in the program, so that tests can tell records apart. The
// reference holds until the next Add, as the vector may move its records.
MotionCmd::Data& PlannerRig::Add (MotionCmd::Type type)
{
    return program.emplace_back (type, (int) program.size());
}

MotionCmd::Data& PlannerRig::AddMove (MotionCmd::Type type, const Axes& newEnd, double feedPerMinute)
{
    auto& record = Add (type);
    auto& move = record.move;
    move.speed = feedPerMinute / 60.0;
    move.feedRate = feedPerMinute;
    std::copy_n (end.data(), 9, move.startPosition);
    std::copy_n (newEnd.data(), 9, move.endPosition);
    for (int k = 0; k < 9; ++k)
        move.moveVector[k] = newEnd[(size_t) k] - end[(size_t) k];
    for (int g = 0; g < 3; ++g)
    {
        move.groupLength[g] = Norm (move.moveVector + 3 * g);
        for (int k = 3 * g; k < 3 * g + 3; ++k)
            move.startDir[k] = move.endDir[k] = move.groupLength[g] > 0.0 ? move.moveVector[k] / move.groupLength[g] : 0.0;
    }
    end = newEnd;
    return record;
}

// Each axis gets its share of the longest group. With X 3, Y 4 and a second group of length 10, X
// has 0.6 * 5 / 10 = 0.3.
static void SetRatios (MotionCmd::MoveData& move)
{
    const double longest = std::max ({move.groupLength[0], move.groupLength[1], move.groupLength[2]});
    for (int k = 0; k < 9; ++k)
        move.axisRatio[k] = longest > 0.0 ? move.startDir[k] * move.groupLength[k / 3] / longest : 0.0;
}

MotionCmd::Data& PlannerRig::Line (const Axes& newEnd, double feedPerMinute)
{
    auto& record = AddMove (MotionCmd::MoveLine, newEnd, feedPerMinute);
    SetRatios (record.move);
    return record;
}

MotionCmd::Data& PlannerRig::Traverse (const Axes& newEnd, double feedPerMinute)
{
    auto& record = AddMove (MotionCmd::MoveTraverse, newEnd, feedPerMinute);
    SetRatios (record.move);
    return record;
}

MotionCmd::Data& PlannerRig::Tap (const Axes& newEnd, double pitch, double pWord)
{
    const Axes start = end;
    auto& record = Line (newEnd, 0);
    record.move.speedMode = MotionCmd::SpeedTapping;
    record.move.feedRate = pitch;
    record.move.spindleSpeed = pWord;
    // The tool comes back to where the tap began, so the next move starts there and not at the
    // bottom.
    end = start;
    return record;
}

MotionCmd::Data& PlannerRig::Arc (double centreFirst, double centreSecond, double sweep, double feedPerMinute, int code,
                                  const Axes* others)
{
    const Plane plane (code);
    const size_t f = (size_t) plane.first, s = (size_t) plane.second, n = (size_t) plane.normal;
    const Axes start = end;
    const double radius = std::hypot (start[f] - centreFirst, start[s] - centreSecond);
    const double startAngle = std::atan2 (start[s] - centreSecond, start[f] - centreFirst);
    // The other axes come from the given end; the two of the plane are overwritten, as centre and
    // sweep fix them.
    Axes newEnd = others != nullptr ? *others : start;
    newEnd[f] = centreFirst + radius * std::cos (startAngle + sweep);
    newEnd[s] = centreSecond + radius * std::sin (startAngle + sweep);

    auto& record = AddMove (MotionCmd::MoveArc, newEnd, feedPerMinute);
    auto& move = record.move;
    move.arcPlane = code;
    move.arcRadius = radius;
    move.arcCenter[f] = centreFirst;
    move.arcCenter[s] = centreSecond;
    move.arcCenter[n] = start[n];
    move.arcSweep = sweep;
    move.arcStartAngle = startAngle;
    move.arcEndAngle = startAngle + sweep;
    move.groupLength[0] = std::hypot (radius * sweep, newEnd[n] - start[n]);
    const auto tangent = [&] (double angle, double* direction)
    {
        // The share of the circle in the helix length. Together with the share of the normal axis
        // it gives a vector of length 1, and the sign turns it round for a clockwise arc.
        const double along = std::fabs (sweep) * radius / move.groupLength[0] * Sign (sweep);
        direction[f] = -std::sin (angle) * along;
        direction[s] = std::cos (angle) * along;
        direction[n] = (newEnd[n] - start[n]) / move.groupLength[0];
    };
    tangent (startAngle, move.startDir);
    tangent (startAngle + sweep, move.endDir);
    SetRatios (move);
    const double longest = std::max ({move.groupLength[0], move.groupLength[1], move.groupLength[2]});
    // The start tangent gives a plane axis nothing where the arc begins on a quadrant, yet each
    // may reach the full speed of the circle further on.
    move.axisRatio[f] = move.axisRatio[s] = std::fabs (sweep) * radius / longest;
    return record;
}

// At least one cycle runs before the state is looked at, so a planner that is still paused or
// halted ends the run after one call. Idle counts as an end only when the whole program has been
// fed.
bool PlannerRig::Run (int maxCycles)
{
    for (int i = 0; i < maxCycles; ++i)
    {
        Cycle();
        const int state = planner.GetState();
        if (state != MotionInterp::StateAnalysing && state != MotionInterp::StateInterpolating &&
            (state != MotionInterp::StateIdle || fed == program.size()))
            return true;
    }
    return false;
}

void PlannerRig::Cycle()
{
    // One record at a time, and only while the planner has read all others and is not
    // interpolating.
    if (queue.GetUnreadCount() == 0 && planner.GetState() <= MotionInterp::StateAnalysing && fed < program.size())
        queue.Push (program[fed++]);
    // Before the planner, so that a changed setting or request counts in this very cycle.
    if (onCycle)
        onCycle();
    planner.SwitchState();
}

std::vector<PlannerRig::Sent> PlannerRig::GetPositions() const
{
    std::vector<Sent> result;
    for (const auto& item : sent)
        if (! item.backlashOnly && item.type >= MotionCmd::MoveTraverse && item.type <= MotionCmd::MoveArc)
            result.push_back (item);
    return result;
}

bool PlannerRig::SendCommand (int sourceIndex, MotionCmd::Data* record, const double* position, bool backlashOnly)
{
    // The controller has executed everything before this record.
    queue.ReleaseUpTo (sourceIndex);
    ++positions;
    if (record->type == MotionCmd::Begin)
        guard.Begin (position);
    else if (! backlashOnly && (record->IsMove() || record->type == MotionCmd::Jog))
    {
        const auto finding = guard.Check (settings, *record, position);
        // Thrown out of the planner's call, so that a faulty position fails whichever test is
        // running.
        if (finding.fault != PositionGuard::None)
            throw std::runtime_error ("Position " + std::to_string (positions) + " has fault " + std::to_string (finding.fault) +
                                      " in axis " + std::to_string (finding.axis) + ", line " + std::to_string (record->line));
    }
    // Without kept positions onSend is not called either; the count and the guard work all the
    // same.
    if (! keepSent)
        return true;
    Sent item{sourceIndex, record->type, record->line, backlashOnly, {}, planner.GetVelocity(), {}};
    for (size_t k = 0; k < 9; ++k)
    {
        item.position[k] = position[k];
        item.tool[k] = position[k] + planner.GetBacklashValue ((int) k);
    }
    sent.push_back (item);
    return ! onSend || onSend (item);
}

bool PlannerRig::AddCommand (std::unique_ptr<MotionCmd::Data> record)
{
    spindleCommands.push_back (record->spindleCmd.code);
    return true;
}

void PlannerRig::GetJogVelocities (double* velocities, bool* blocked)
{
    for (int k = 0; k < 9; ++k)
    {
        const double wanted = jog[(size_t) k];
        // A blocked axis becomes free only when its key is let go, as the array keeps its flags
        // between calls.
        if (std::fabs (wanted) <= 1e-11)
            blocked[k] = false;
        velocities[k] = blocked[k] ? 0.0 : wanted;
    }
}

// A higher request stays: with a stop (4) pending, SetPaused finds 4 > 1, changes nothing and
// returns false.
bool PlannerRig::Change (int highest, int to)
{
    if (abortState > highest)
        return false;
    abortState = to;
    return true;
}
