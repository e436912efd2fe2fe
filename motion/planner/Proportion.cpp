#include "app/core/Settings.h"
#include "motion/planner/Interpolator.h"

// The axis groups of a move cover their lengths in the same time. From one move to the next the proportion between them
// changes, with every short segment of a program for a rotary axis a little, and at a steady path speed each change would be
// a jump in the speed of a group. Small changes are evened out instead: at the border both moves run the group at the mean of
// their two shares, and make up for it in between, so that all groups still meet at every programmed point.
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

namespace
{
constexpr double tiny = 1e-11;
constexpr double largestChange = 0.1; // of a group's share; larger ones are passed slowly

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
    double path = covered;
    for (int i = 0; i < 5; ++i)
        path -= (parabola.GetProgress (path) - covered) / parabola.GetShare (path);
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
double Interpolator_v1::GetEveningSpeed (const MotionCmd::MoveData& move, int group, double share, double length,
                                         double acceleration)
{
    const double* rate = move.groupRate[group];
    if (IsEven (rate) || acceleration <= tiny)
        return 0.0;
    const Parabola p (rate);
    const double steepest = std::fabs (p.end - p.start) + std::fabs (p.bulge);
    return std::sqrt (0.4 * acceleration * length / (share * steepest)); // the path's own acceleration comes on top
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

/** The moves follow one another. Leaves what is too large a change, and what the motion stops at anyway. */
void Interpolator_v1::EvenOutProportions (MotionCmd::Data& record, MotionCmd::Data& next) const
{
    const auto& settings = services.GetSettings ();
    double distance[3], nextDistances[3];
    CalcTotalDistance (record, distance);
    CalcTotalDistance (next, nextDistances);
    const double length = GetLengthMax (distance), lengthOfNext = GetLengthMax (nextDistances);
    for (int g = 0; g < 3; ++g)
    {
        double &end = record.move.groupRate[g][1], &start = next.move.groupRate[g][0];
        end = start = 0.0;
        const double share = distance[g] / length, nextShare = nextDistances[g] / lengthOfNext;
        const double change = std::fabs (share - nextShare);
        if (change > 1e-9 && change <= largestChange * std::min (share, nextShare) &&
            record.move.cornerAngle[g] <= settings.motionJoinAngle[g] + 0.001)
        {
            // The longest group is what the path is measured by, and runs evenly.
            const bool leads = share > 1.0 - tiny && share < 1.0 + tiny;
            const bool leadsNext = nextShare > 1.0 - tiny && nextShare < 1.0 + tiny;
            const double border = leads ? share : leadsNext ? nextShare : 0.5 * (share + nextShare);
            end = border / share - 1.0;
            start = border / nextShare - 1.0;
        }
    }
}
