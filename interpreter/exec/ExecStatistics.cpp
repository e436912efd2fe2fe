/*
 * Sums up path length and running time and finds the extents of a program from its move records.
 * BeginStatistics must come first, since it turns the extents inside out so that the first value
 * sets both ends. UpdateStatistics then takes the records in program order, because it relies on
 * the type and the end position of the moves before. FinishStatistics either fills the extents
 * that got no value or throws the results away.
 */
#include "interpreter/exec/LineExec.h"
#include "interpreter/exec/MoveGeometry.h"
#include "settings/Settings.h"

namespace Interpreter
{

/** The lowest of the path's own limit and those of the axes that move. */
static double LowestLimit (double pathLimit, const double* axisLimits, const uint8_t* axisGiven, int group)
{
    // Group 0 covers axes 0 to 2, group 1 covers 3 to 5 and group 2 covers 6 to 8. An axis limit
    // of zero or less sets no bound, but such a path limit is returned and makes AddMoveTime leave
    // out the ramps.
    double limit = pathLimit;
    for (int axis = 3 * group; axis < 3 * group + 3; ++axis)
        if (axisGiven[axis] != 0 && axisLimits[axis] > 0.0)
            limit = std::min (limit, axisLimits[axis]);
    return limit;
}

/** Two estimates: with blended corners, and with a stop at every corner. */
void LineExecCls::AddMoveTime (const MotionCmd::MoveData& move, double length)
{
    const SettingsStruct& settings = services.GetSettings();
    // The caller lets only speeds above zero through, so the divisions by it below are sound.
    const double speed = move.speed;

    const bool exactStop = modalState->blendMode == 1 || modalState->blendTolerance == 0.0;
    double cornerSpeed = 0.0;
    // The speed kept through a corner grows with the tolerance, but a short move caps it. A
    // tolerance of 0.1 and an acceleration of 500 give sqrt(0.24142 * 500), about 11.
    if (! exactStop)
        cornerSpeed = std::sqrt (std::min (modalState->blendTolerance * 2.4142, length) *
                                 std::min (settings.motionMaxAcceleration, settings.motionMaxDeceleration));

    const double* lengths = move.groupLength;
    // The group with the longest way decides whose axis limits apply; on a tie the lower group
    // wins.
    const int group = lengths[2] > std::max (lengths[0], lengths[1]) ? 2 : lengths[1] > lengths[0] ? 1 : 0;
    const double a = LowestLimit (settings.motionMaxAcceleration, settings.motorMaxAcceleration, move.axisGiven, group);
    const double d = LowestLimit (settings.motionMaxDeceleration, settings.motorMaxDeceleration, move.axisGiven, group);

    // Without usable limits the move counts as run at full speed from end to end.
    if (a <= 0.0 || d <= 0.0)
        statTimeStops += length / speed;
    else
    {
        // Only the change between corner speed and programmed speed needs a ramp; a move slower
        // than the corner speed needs none.
        const double change = std::max (0.0, speed - cornerSpeed);
        // Ramp distance is change² / (2 * acceleration). Speed 50 from rest with both limits at
        // 500 takes 2.5 + 2.5 = 5, so a length of 25 needs 0.1 + 0.1 + 20 / 50 = 0.6.
        const double ramps = change * change / (2.0 * a) + change * change / (2.0 * d);
        if (length < ramps)
        {
            // The two ramps meet at the speed where their distances add up to the length. With
            // both limits at 500 a length of 1.25 peaks at 25 and takes 0.05 + 0.05 = 0.1.
            const double peak = std::sqrt (length * 2.0 * a * d / (a + d)); // too short to reach the speed
            statTimeStops += peak / a + peak / d;
        }
        else
            statTimeStops += change / a + change / d + (length - ramps) / speed;
    }
    statTimeBlend = exactStop ? statTimeStops : statTimeBlend + length / speed;
}

/** A pair of extents that grows with the moves. */
struct ExtentRange
{
    // References, so Add writes straight into the statistics members that the range was made from.
    POSITION& lowest;
    POSITION& highest;

    void Add (int axis, double value)
    {
        // Two separate tests, not an else, because the first value must replace both ends. A value
        // that isn't a number changes neither.
        if (value < lowest.values[axis])
            lowest.values[axis] = value;
        if (value > highest.values[axis])
            highest.values[axis] = value;
    }
};

/** Calls add (axis, value) for the outermost points that the arc passes between its ends. */
template <typename Add>
static void ForArcExtremes (const MotionCmd::MoveData& move, Add add)
{
    // arcPlane has to be 0, -1 or -2, which gives the axis pairs X and Y, Y and Z, or Z and X.
    const int first = -move.arcPlane, second = (first + 1) % 3;
    const double centre[2] = {move.arcCenter[first], move.arcCenter[second]};
    double from = angleFromXY (move.startPosition[first] - centre[0], move.startPosition[second] - centre[1]);
    double to = angleFromXY (move.endPosition[first] - centre[0], move.endPosition[second] - centre[1]);
    // A clockwise arc covers the same points as the reverse one, so from here on the angle grows
    // from the first to the second.
    if (move.arcSweep <= 0.0)
        std::swap (from, to);

    // An end angle at or below the start means that the arc crosses angle zero. The small margin
    // makes a full circle, whose two angles agree, count as crossing.
    const bool allTurns = std::abs (move.arcSweep) > 2.0 * pi, wraps = to - 1e-12 < from;
    for (int quarter = 0; quarter < 4; ++quarter)
    {
        const double angle = quarter * 0.5 * pi;
        // From 350 to 100 degrees wraps, so 0 is passed; 90 is passed because 100 lies beyond it,
        // while 180 and 270 are not.
        const bool passes = quarter == 0 ? wraps : from < angle ? to > angle || wraps : wraps && to > angle;
        if (allTurns || passes)
            add (quarter % 2 == 0 ? first : second, centre[quarter % 2] + (quarter < 2 ? move.arcRadius : -move.arcRadius));
    }
}

void LineExecCls::UpdateStatistics (const MotionCmd::Data* record)
{
    // Probing moves are left out altogether, and don't change the last type or position either.
    if ((positionConsumer == nullptr && ! options.collectStatistics) || record == nullptr || ! record->IsMove() ||
        record->move.probeMode > 0)
        return;

    const MotionCmd::MoveData& move = record->move;
    const double length = std::max ({move.groupLength[0], move.groupLength[1], move.groupLength[2]});
    // The first move only sets the starting place: while statLastType is 0, neither its length nor
    // its time is counted.
    if (length > 0.0 && move.speed > 0.0 && statLastType != 0)
    {
        statPathLength += length;
        AddMoveTime (move, GetPathLength (move, services.GetSettings()));
    }

    const bool rapid = record->type == MotionCmd::MoveTraverse;
    bool cuts = record->IsArc(); // a full circle too, though it ends where it began
    // X, Y, U and V. A move along Z alone, such as a plunge, doesn't widen the cut extents.
    for (int axis : {0, 1, 6, 7})
        cuts = cuts || std::abs (move.moveVector[axis]) >= 1e-13;
    cuts = cuts && ! rapid && statLastType != 0;

    ExtentRange all{statExtentMin, statExtentMax}, cut{statCutMin, statCutMax};
    ExtentRange kind = rapid ? ExtentRange{statRapidMin, statRapidMax} : ExtentRange{statFeedMin, statFeedMax};

    // In a turned program a line that names X moves Y, too. A rapid move that names neither of them parks the machine (G28).
    const bool parks = rapid && move.axisGiven[0] == 0 && move.axisGiven[1] == 0;
    for (int axis = 0; axis < axisCount; ++axis)
    {
        const double end = move.endPosition[axis];
        const bool movesAlong = axis < 2 && ! parks && std::abs (move.moveVector[axis]) > 1e-6;
        // An axis that stays put still widens the extents of this kind of move by its last known
        // place. After a rapid move to Z5, a feed move along X puts 5 into the feed extents of Z.
        if (move.axisGiven[axis] != 0 || movesAlong)
        {
            all.Add (axis, end);
            kind.Add (axis, end);
            if (cuts)
                cut.Add (axis, end);
            statLastPosition.values[axis] = end;
        }
        else if (std::isfinite (statLastPosition.values[axis]))
            kind.Add (axis, statLastPosition.values[axis]);
    }

    if (record->IsArc())
        ForArcExtremes (move,
                        [&] (int axis, double value)
                        {
                            all.Add (axis, value);
                            kind.Add (axis, value);
                            if (cuts)
                                cut.Add (axis, value);
                        });
    // Set last, because the tests above need to know whether a move came before this one.
    statLastType = record->type;
}

void LineExecCls::BeginStatistics()
{
    // Every minimum starts above every maximum; FinishStatistics recognizes an axis without values
    // by that.
    for (auto* minimum : {&statExtentMin, &statRapidMin, &statFeedMin, &statCutMin})
        minimum->SetHighest();
    for (auto* maximum : {&statExtentMax, &statRapidMax, &statFeedMax, &statCutMax})
        maximum->SetLowest();
    // Starts from the feed and spindle speed already in force, so that a program that sets neither
    // still has a range.
    progFeedMin = progFeedMax = realModalState->feedPerMinute;
    progSpindleMin = progSpindleMax = realModalState->spindleSpeed;
}

// An axis that never moved has the place where it stands as its extent.
void LineExecCls::FinishStatistics (bool keep)
{
    if (! keep || modalState == nullptr)
    {
        // Resets the RunStatistics part of this object only; the rest of the executor keeps its
        // state.
        static_cast<RunStatistics&> (*this) = RunStatistics();
        return;
    }
    const auto& place = modalState->machinePosition;
    // Each pair is checked by itself, so an axis can have real feed extents and still get the
    // standing place for its cut extents.
    for (auto [minimum, maximum] : {std::pair (&statExtentMin, &statExtentMax), std::pair (&statRapidMin, &statRapidMax),
                                    std::pair (&statFeedMin, &statFeedMax), std::pair (&statCutMin, &statCutMax)})
        for (int axis = 0; axis < axisCount; axis++)
            if (minimum->values[axis] > maximum->values[axis])
                minimum->values[axis] = maximum->values[axis] = place.values[axis];
}

} // namespace Interpreter
