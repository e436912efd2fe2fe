#include "machine/MotionCmdQueue.h"
#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

using namespace PlannerGeometry;

namespace
{
// A feed of 0 holds the motion wherever it has come to rest. A planned speed of 0 is one that it must end with.
constexpr double held = 1e-12;
constexpr int recordsPerCall = 250;

double SpeedAfter (double speed, double acceleration, double distance)
{
    return std::sqrt (std::max (0.0, speed * speed + 2.0 * acceleration * distance));
}

/** Rounding must not turn a stop into a tiny speed. */
bool CanBrake (double from, double to, double deceleration, double distance)
{
    return from * from - 2.0 * deceleration * distance <= to * to + 1e-10 * (1.0 + from * from);
}
} // namespace

double Interpolator_v1::GetOverride (const MotionCmd::Data& record) const
{
    return overrides.GetFactor (services.GetSettings(), record);
}

/** Path from rest to the record's speed and back to rest, by the record's slowest axis. */
void Interpolator_v1::CalcMinDistance (const MotionCmd::Data& record, double* distance) const
{
    const auto& settings = services.GetSettings();
    const double longest = record.GetMaxGroupDistance();
    double total[3];
    CalcTotalDistance (record, total);
    for (int g = 0; g < 3; ++g)
    {
        distance[g] = 0.0;
        if (total[g] <= 0.0)
            continue;

        // The sum of squares lacks its root on purpose: with it the planner would look twice as far ahead.
        double deceleration = 0.0;
        for (int k = 3 * g; k < 3 * g + 3; ++k)
            deceleration += juce::square (settings.motorMaxDeceleration[k] * record.move.startDir[k]);
        for (int k = 3 * g; k < 3 * g + 3; ++k)
            deceleration = std::min (deceleration, 2.0 * settings.motorMaxDeceleration[k]);
        deceleration = std::min (deceleration, settings.motionMaxDeceleration);

        const double speed = total[g] / longest * record.move.speed * GetOverride (record);
        distance[g] = deceleration > tiny ? speed * speed / deceleration : 0.0;
    }
}

// The speeds of a stretch are found backwards: at its end the motion has to be able to stop, and before each move it
// may be as fast as that move's deceleration can still bring down to the speed after it. Then the moves are run forwards,
// and each region accelerates as far as it can and as it is allowed to:
//
//   speed
//     ^            regionMaxVel
//     |         _________________
//     |        /                 |_        regionEndVel: what the way back
//     |      /                     |_      from the end allows here
//     |    /                         |
//     +---+-----+----------------+---+---> time
//         0     T1               T2  T3

void Interpolator_v1::CalcSpeed (PlannerPoint from, PlannerPoint to)
{
    state = StateAnalysing;
    walk = {true, from, to, nullptr, nullptr};
    ContinueWalk();
}

/** Goes on with the way back. A long stretch takes several calls, so that no single one holds up the engine. */
void Interpolator_v1::ContinueWalk()
{
    // A move is planned when the one before it is known.
    auto& [active, from, point, move, next] = walk;
    const auto plan = [&] (MotionCmd::Data* previous)
    {
        if (move != nullptr)
            PlanMove (*move, next);
        next = previous != nullptr ? move : nullptr;
        move = previous;
    };
    for (int count = 0; point != from; point = GetPrevious (point))
    {
        if (++count > recordsPerCall)
            return;
        auto* record = GetRecord (point);
        if (record == nullptr)
            break;
        if (record->IsMove() && record->GetMaxGroupDistance() > tiny)
        {
            const bool running = moveCut && record == execRec; // keeps what it has agreed with the next one
            if (move != nullptr && ! running)
                EvenOutProportions (*record, *move);
            plan (record);
        }
        else if (NeedsStop (*record))
            plan (nullptr);
    }
    plan (nullptr);
    active = false;
    StartPlan (from);
}

void Interpolator_v1::StartPlan (PlannerPoint from)
{
    execMode = planMode;
    if (planMode != PlanLimit && planMode != PlanZeroSpeed && planMode != PlanSynchronised && planMode != PlanMaxSpeedStop)
        planMode = PlanGathering;
    execPoint = from;
    execRec = GetRecord (from);
    execChildCount = GetChildCount (from.index);
    execRegion = 7;
    regionStart = true;
    state = StateInterpolating;
    if (planMode == PlanMaxSpeedStop)
        ReadNextPoint (analyseRec, execPoint, execChildCount);
}

/** A straight piece that takes up backlash runs in a direction of its own: the motion stops at both of its ends. */
bool Interpolator_v1::StraightPieceEnds (const MotionCmd::MoveData& move, const double* distance, double at)
{
    for (int g = 0; g < 3; ++g)
        if (move.startCorr.length[g] > tiny && move.startCorr.radius[g] <= tiny &&
            (at == 0.0 || std::fabs (GetStartBorder (move, g, distance[g]) - at) < tiny))
            return true;
    return false;
}

void Interpolator_v1::PlanMove (MotionCmd::Data& record, const MotionCmd::Data* next)
{
    auto& move = record.move;
    RenewSpindleFeed (move);
    double distance[3];
    CalcTotalDistance (record, distance);
    const double length = GetLengthMax (record, distance);
    CalcMoveLimits (record, distance, length);

    double speed = next != nullptr ? JunctionVelocity (record, distance, length, *next) : 0.0;
    for (int region = 6; region >= 0; --region)
    {
        const double limit = std::max (move.regionMaxVel[region], held);
        speed = StraightPieceEnds (move, distance, move.regionEnd[region]) ? 0.0 : std::min (speed, limit);
        move.regionEndVel[region] = speed;

        const double width = move.regionEnd[region] - (region > 0 ? move.regionEnd[region - 1] : 0.0);
        if (width > tiny)
            speed = move.regionDecel[region] > tiny
                        ? std::min (SpeedAfter (speed, move.regionDecel[region], width * length), limit)
                        : limit;
    }
    startVelocity = StraightPieceEnds (move, distance, 0.0) ? 0.0 : speed;
    std::copy_n (distance, 3, nextDistance);
    nextLength = length;
}

/** How fast the motion may be where the record ends and the next one (planned just before) begins. */
double Interpolator_v1::JunctionVelocity (const MotionCmd::Data& record, const double* distance, double length,
                                          const MotionCmd::Data& next) const
{
    const auto& settings = services.GetSettings();
    const bool beginsThread =
        next.move.speedMode == MotionCmd::SpeedSynchronised && record.move.speedMode != MotionCmd::SpeedSynchronised;
    if (NeedsStop (record) || beginsThread) // its spindle may not be ready
        return 0.0;

    double speed = startVelocity;
    for (int g = 0; g < 3; ++g)
    {
        const double join = settings.motionJoinAngle[g] + 0.001;
        if (! maxSpeedEnabled && record.move.cornerAngle[g] > join)
            return 0.0;

        // Groups cover their lengths in the same time. Where the proportion changes, a group's speed jumps.
        const double share = distance[g] / length * (1.0 + record.move.groupRate[g][1]);
        const double nextShare = nextDistance[g] / nextLength * (1.0 + next.move.groupRate[g][0]);
        const double jump = std::fabs (share - nextShare);
        if (jump <= std::sin (std::min (join, juce::MathConstants<double>::halfPi)))
            continue;
        if (groupCoordinated[g] && (share <= tiny || nextShare <= tiny))
            return 0.0;
        // The path's own acceleration comes on top.
        for (const double deceleration : {GroupDeceleration (record, g, PieceEnd), GroupDeceleration (next, g, PieceStart)})
            if (deceleration > tiny)
                speed = std::min (speed, 0.4 * deceleration * settings.cycleTime / jump);
    }
    return speed;
}

double Interpolator_v1::GroupDeceleration (const MotionCmd::Data& record, int group, Piece piece) const
{
    double distance[3], limits[9];
    CalcTotalDistance (record, distance);
    CalcMaxDeceleration (record, distance, limits);
    return limits[3 * group + piece];
}

/*
    A region runs at its cruise speed between two ramps. Where it is entered above that (the override was turned down) the first
    ramp brakes too, and a region that is too short for it turns round at a peak:

     speed
       ^    cruise               start                             peak
       |   _________             \    cruise                        /\
       |  /         \             \___________                     /  \
       | /           \ end                    \                   /    \
       |/ start                                \ end       start /      \ end
       +---+--------+-+--->      +-+----------+-+--->            +---+---+---> time
       0   T1      T2 T3         0 T1        T2 T3               0 T1=T2 T3
*/

namespace
{
/** A rate of 0 is no limit: such a change of speed happens at once. */
struct Region
{
    double start, cruise, end; // speeds
    double acceleration, deceleration;
    double length;
};

struct Phases
{
    double start, end; // speeds that it really begins and ends with
    bool slows;        // in its first phase
    double t1, t2, t3;
};

double GetWay (double from, double to, double rate)
{
    return rate > tiny ? std::fabs (to * to - from * from) / (2.0 * rate) : 0.0;
}

double GetTime (double from, double to, double rate)
{
    return rate > tiny ? std::fabs (to - from) / rate : 0.0;
}

double FindPeak (const Region& region)
{
    const auto& [start, cruise, end, acceleration, deceleration, length] = region;
    const bool ramps = acceleration > tiny, brakes = deceleration > tiny;
    double peak;
    if (ramps && brakes)
        // start^2 + 2 a x = peak^2 = end^2 + 2 d (length - x)
        peak = std::sqrt (std::max (
            0.0, (deceleration * start * start + acceleration * end * end + 2.0 * acceleration * deceleration * length) /
                     (acceleration + deceleration)));
    else
        peak = ramps ? SpeedAfter (start, acceleration, length) : SpeedAfter (end, deceleration, length);
    return std::max ({peak, ramps ? start : 0.0, brakes ? end : 0.0});
}

Phases FindPhases (Region region)
{
    auto& [start, cruise, end, acceleration, deceleration, length] = region;
    const bool ramps = acceleration > tiny, brakes = deceleration > tiny;
    if (! ramps)
        start = std::max (start, cruise);
    if (! brakes)
        start = std::min (start, cruise);
    if (ramps)
        end = std::min (end, SpeedAfter (start, acceleration, length));
    if (brakes && ! CanBrake (start, end, deceleration, length))
        end = SpeedAfter (start, -deceleration, length);

    const bool slows = start > cruise;
    const double firstRate = slows ? deceleration : acceleration;
    double level = length - GetWay (start, cruise, firstRate) - GetWay (cruise, end, deceleration);
    if (level < 0.0)
    {
        level = 0.0;
        cruise = slows ? std::max (end, 0.0) : FindPeak (region);
    }
    if (! ramps && ! slows)
        start = cruise;
    const double t1 = GetTime (start, cruise, firstRate);
    const double t2 = t1 + (level > 1e-9 || cruise > tiny ? level / cruise : 0.0);
    return {start, end, slows, t1, t2, t2 + GetTime (cruise, end, deceleration)};
}
} // namespace

/** The phases of the region that begins now. */
void Interpolator_v1::CalcTimes (MotionCmd::Data& record)
{
    auto& move = record.move;
    double distance[3];
    CalcTotalDistance (record, distance);
    const double width = move.regionEnd[execRegion] - (execRegion > 0 ? move.regionEnd[execRegion - 1] : 0.0);
    const double length = width * GetLengthMax (record, distance);
    const double cruise = move.regionMaxVel[execRegion];
    const double end = std::min (move.regionEndVel[execRegion], cruise);
    double& deceleration = move.regionDecel[execRegion];

    // A new plan in the middle of a move may find a little less room than the old one. The motion brakes harder then, and it
    // never runs past a stop.
    const bool stops = move.regionEndVel[execRegion] == 0.0;
    const double needed = length > 0.0 ? (pathVelocity * pathVelocity - end * end) / (2.0 * length) : 0.0;
    if (deceleration > tiny && needed > deceleration && (stops || (end > tiny && needed < 1.3 * deceleration && ! IsRamp())))
        deceleration = needed;

    regionAccelSign = 1;
    regionCompletes = true;
    if (IsRamp())
    {
        CalcRampTimes (length, deceleration, stops);
        return;
    }
    const auto phases = FindPhases ({pathVelocity, cruise, end, move.regionAccel[execRegion], deceleration, length});
    regionAccelSign = phases.slows ? -1 : 1;
    pathVelocity = phases.start;
    regionEndSpeed = phases.end;
    regionT1 = phases.t1;
    regionT2 = phases.t2;
    regionT3 = phases.t3;
}

/** A pause or stop brakes as hard as the move allows, and comes to rest wherever that is. */
void Interpolator_v1::CalcRampTimes (double length, double deceleration, bool stopsAtEnd)
{
    const bool brakes = deceleration > tiny;
    const double way = brakes ? pathVelocity * pathVelocity / (2.0 * deceleration) : 0.0;
    regionCompletes = way > length - 1e-9;
    // Where the plan stops, the ramp has come to rest too, but for rounding.
    regionEndSpeed = stopsAtEnd || ! regionCompletes ? 0.0 : SpeedAfter (pathVelocity, -deceleration, length);
    regionT1 = regionT2 = 0.0;
    regionT3 = brakes ? std::max (0.0, pathVelocity - regionEndSpeed) / deceleration : 0.0;
}
