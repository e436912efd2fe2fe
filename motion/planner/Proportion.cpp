#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

// The axis groups of a move cover their lengths in the same time. From one move to the next the proportion between them
// changes, with every short segment of a program for a rotary axis a little, and at a steady path speed each change would be
// a jump in the speed of a group. In short moves the changes are evened out instead: at the border both run the group at the
// mean of their two shares, and make up for it in between, so that all groups still meet at every programmed point.
//
//     share of a group
//        |        ____
//        |       /    `.  second move, its own share is the average
//        |     /
//        |.__.'
//        +------|-------|--> path
//
// groupRate holds the difference at start and end of the move, relative to the group's average. In between the share runs on
// the parabola that keeps the average.

using namespace PlannerGeometry;

namespace
{
constexpr double largestRise = 0.6; // of a group's speed above its average
constexpr double eveningPart = 0.3; // of a group's acceleration, beside that of the path

struct Parabola
{
    Parabola (const double* rate) : start (1.0 + rate[0]), end (1.0 + rate[1]), bulge (-3.0 * (rate[0] + rate[1])) {}

    double GetShare (double u) const { return start * (1.0 - u) + end * u + bulge * u * (1.0 - u); }
    double GetProgress (double u) const { return u * (start + 0.5 * u * (end - start + bulge) - bulge * u * u / 3.0); }

    double start;
    double end;
    double bulge;
};

bool IsEven (const double* rate)
{
    return rate[0] == 0.0 && rate[1] == 0.0;
}
} // namespace

/** Part of the group's length that is covered at a part of the path. */
double Interpolator_v1::GetGroupProgress (const MotionCmd::MoveData& move, int group, double path)
{
    const double* rate = move.groupRate[group];
    return IsEven (rate) ? path : Parabola (rate).GetProgress (path);
}

/** The part of the path at which the group has covered a part of its length. */
double Interpolator_v1::GetPathProgress (const MotionCmd::MoveData& move, int group, double covered)
{
    const double* rate = move.groupRate[group];
    if (IsEven (rate) || covered <= 0.0 || covered >= 1.0)
        return covered;
    const Parabola parabola (rate);
    double path = covered, low = 0.0, high = 1.0;
    for (int i = 0; i < 60 && high - low > 1e-15; ++i)
    {
        const double error = parabola.GetProgress (path) - covered;
        if (std::fabs (error) < 1e-16)
            break;
        (error > 0.0 ? high : low) = path;
        const double better = path - error / parabola.GetShare (path);
        path = better > low && better < high ? better : 0.5 * (low + high);
    }
    return path;
}

/** The group's speed at a part of the path, relative to its average. */
double Interpolator_v1::GetGroupRate (const MotionCmd::MoveData& move, int group, double path)
{
    return Parabola (move.groupRate[group]).GetShare (path);
}

/** How far the group's speed rises above its average within the move. */
double Interpolator_v1::GetPeakRate (const MotionCmd::MoveData& move, int group)
{
    const double* rate = move.groupRate[group];
    if (IsEven (rate))
        return 1.0;
    const Parabola p (rate);
    double peak = std::max (p.start, p.end);
    if (p.bulge > 0.0)
        peak = std::max (peak, p.GetShare (std::clamp (0.5 * (1.0 + (p.end - p.start) / p.bulge), 0.0, 1.0)));
    return peak;
}

/** Path speed at which the group's speed changes no faster than its acceleration allows, 0 for any. */
double Interpolator_v1::GetLargestSpeed (const MotionCmd::MoveData& move, int group, double share, double length,
                                         double acceleration)
{
    const double* rate = move.groupRate[group];
    if (IsEven (rate) || acceleration <= tiny)
        return 0.0;
    const Parabola p (rate);
    const double steepest = std::fabs (p.end - p.start) + std::fabs (p.bulge);
    return std::sqrt (eveningPart * acceleration * length / (share * steepest));
}

/** Parts of the path at which the group leaves its start piece and reaches its end piece. */
double Interpolator_v1::GetStartBorder (const MotionCmd::MoveData& move, int group, double distance)
{
    return GetPathProgress (move, group, move.startCorr.length[group] / distance);
}

double Interpolator_v1::GetEndBorder (const MotionCmd::MoveData& move, int group, double distance)
{
    return GetPathProgress (move, group, 1.0 - move.endCorr.length[group] / distance);
}

namespace
{
/**
    Agrees on the share of a group at the border of two moves. False when they can't. The group that leads, by which the path
    is measured, runs evenly; a group that starts or stops here does so smoothly.
*/
bool FindBorderRates (double share, double nextShare, bool leads, double& endRate, double& startRate)
{
    const bool moves = share > tiny, movesNext = nextShare > tiny;
    const double border = leads ? 1.0 : moves && movesNext ? 0.5 * (share + nextShare) : 0.0;
    if (leads && ! (moves && movesNext))
        return false;
    endRate = moves ? border / share - 1.0 : 0.0;
    startRate = movesNext ? border / nextShare - 1.0 : 0.0;
    return endRate <= largestRise && startRate <= largestRise;
}
} // namespace

/** The moves follow one another. Leaves what the motion stops at anyway, and what would take longer than a stop. */
void Interpolator_v1::EvenOutProportions (MotionCmd::Data& record, MotionCmd::Data& next) const
{
    const auto& settings = services.GetSettings();
    double distance[3], nextDistances[3];
    CalcTotalDistance (record, distance);
    CalcTotalDistance (next, nextDistances);
    const int leader = GetPathGroup (record, distance), nextLeader = GetPathGroup (next, nextDistances);
    const double length = distance[leader], lengthOfNext = nextDistances[nextLeader];
    for (int g = 0; g < 3; ++g)
    {
        double &end = record.move.groupRate[g][1], &start = next.move.groupRate[g][0];
        const bool wasEven = end == 0.0 && start == 0.0;
        end = start = 0.0;

        double endRate = 0.0, startRate = 0.0;
        const double share = distance[g] / length, nextShare = nextDistances[g] / lengthOfNext;
        if (std::fabs (share - nextShare) < 1e-9 || record.move.cornerAngle[g] > settings.motionJoinAngle[g] + 0.001 ||
            ! FindBorderRates (share, nextShare, g == leader || g == nextLeader, endRate, startRate))
            continue;

        const double speed = GetEveningSpeed (record, distance, leader, g, endRate);
        const double speedOfNext = GetEveningSpeed (next, nextDistances, nextLeader, g, startRate);
        const double time = length / speed - length / std::max (record.move.speed, tiny) + lengthOfNext / speedOfNext -
                            lengthOfNext / std::max (next.move.speed, tiny);
        // The last plan may have counted on a stop here, and come faster.
        const bool tooFast = wasEven && record.move.regionEndVel[0] > speed;
        if (! tooFast && time < GetStopTime (record, next))
        {
            end = endRate;
            start = startRate;
        }
    }
}

/** The speed at which a move can even out a change at one of its ends, but not more than its feed. */
double Interpolator_v1::GetEveningSpeed (const MotionCmd::Data& record, const double* distance, int leader, int group,
                                         double rate) const
{
    const double feed = std::max (record.move.speed, tiny);
    const double acceleration = rate != 0.0 ? GroupDeceleration (record, group, PieceMain) : 0.0;
    if (acceleration <= tiny)
        return feed;
    const double steepest = distance[group] / distance[leader] * 4.0 * std::fabs (rate);
    return std::min (feed, std::sqrt (eveningPart * acceleration * distance[leader] / steepest));
}

double Interpolator_v1::GetStopTime (const MotionCmd::Data& record, const MotionCmd::Data& next) const
{
    const double deceleration = services.GetSettings().motionMaxDeceleration;
    return deceleration > tiny ? std::min (record.move.speed, next.move.speed) / deceleration : 0.0;
}
