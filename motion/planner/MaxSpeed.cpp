/*
 * Steps the axes cycle by cycle, with regionStart as the switch between choosing a target and
 * moving. While it is set, TakeMaxSpeedTargets makes the record read ahead the current one, reads
 * another and lets CalcTurningPoint fill turnDist, the way each axis may go before it turns.
 * InterpolateMaxSpeed then tries one cycle and adds it to turnTravel. It either sends the new
 * position or undoes the cycle and sets regionStart again. EnterMaxSpeed has to come first,
 * because it reads the record that the first target is taken from.
 */
#include "machine/MotionCmdQueue.h"
#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

// Moves at maximum speed, without a path: each axis runs on its own ramp towards the end point of one record after another,
// and turns towards the next one before it gets there. Nothing switches this mode on (maxSpeedEnabled).

using namespace PlannerGeometry;

namespace
{
/** Scales the nine values so that the largest group has length 1; returns its length. */
template <typename GetLength>
double Normalise (double* values, GetLength getLength)
{
    const double length = getLength (values);
    // Values too short to have a direction become zeros instead of being divided by almost
    // nothing.
    for (int k = 0; k < 9; ++k)
        values[k] = length > tiny ? values[k] / length : 0.0;
    return length;
}
} // namespace

void Interpolator_v1::EnterMaxSpeed()
{
    planMode = PlanMaxSpeed;
    StartPlan (planStart);
    planMode = PlanMaxSpeed;
    ReadNextPoint (analyseRec, execPoint, execChildCount);
}

void Interpolator_v1::TakeMaxSpeedTargets()
{
    // Goes round again when CalcTurningPoint says that the target is to be skipped, so one call
    // may pass several records.
    while (regionStart)
    {
        execRec = analyseRec;
        targetPoint = execPoint;
        if (execRec == nullptr)
        {
            state = StateConnectionLost;
            return;
        }
        // In stop mode nothing is read beyond planEnd.
        if (planMode != PlanMaxSpeedStop || execPoint != planEnd)
            ReadNextPoint (analyseRec, execPoint, execChildCount);
        regionStart = CalcTurningPoint();
        if (regionStart && targetPoint == planEnd)
        {
            EndMaxSpeed();
            regionStart = false;
        }
    }
}

void Interpolator_v1::EndMaxSpeed()
{
    if (execRec->type == MotionCmd::End)
    {
        state = StateFinished;
        return;
    }
    planMode = PlanGathering;
    // The next plan begins where this one ended.
    planStart = execPoint = planEnd;
    state = StateAnalysing;
}

/** From the position to the record's end point. */
void Interpolator_v1::GetRemaining (const MotionCmd::Data& record, double* way) const
{
    const double* end = record.GetEndPosition();
    for (int k = 0; k < 9; ++k)
        way[k] = end[k] - position[k];
}

/** Prepares the target just taken. True when it is to be skipped. */
bool Interpolator_v1::CalcTurningPoint()
{
    std::fill_n (turnTravel, 9, 0.0);
    std::fill_n (turnDist, 9, 0.0);
    // turnDist stays 0, so InterpolateMaxSpeed finds the target reached in its first cycle and
    // sends the record on.
    if (execRec->GetMaxGroupDistance() <= tiny)
        return false;
    maxSpeedTarget = services.GetSettings().motionMaxSpeed;
    const double feed = execRec->GetFeedSpeed();
    if (feed > 0.0 && feed * overrides.feed < maxSpeedTarget)
        maxSpeedTarget = feed * overrides.feed;
    if (analyseRec != nullptr && analyseRec->GetMaxGroupDistance() > tiny)
        return CalcTurningPointToNext();
    // With no moving record to turn towards, the axes use the whole remaining way.
    GetRemaining (*execRec, turnDist);
    return false;
}

/** Where each axis has to begin its change of speed towards the next record. */
bool Interpolator_v1::CalcTurningPointToNext()
{
    const auto& settings = services.GetSettings();
    double way[9], toTarget[9], toNext[9], acceleration[9];
    GetRemaining (*execRec, way);
    std::copy_n (way, 9, toTarget);
    GetRemaining (*analyseRec, toNext);
    const double length = Normalise (toTarget, LargestGroup);
    Normalise (toNext, LargestGroup);

    const double* next = analyseRec->GetGroupVector();
    const double* start = execRec->GetStartDir();
    // Angles between the way still to go and the record's own direction, first for this target and
    // then for the next, reckoned from X and Y alone. If the way to this target is further off
    // than the way to the next, the target is skipped.
    const double offTarget = std::acos (toTarget[0] * start[0] + toTarget[1] * start[1]);
    const double offNext = std::acos (toNext[0] * next[0] + toNext[1] * next[1]);

    double speed = maxSpeedTarget;
    // The speed that can be reached over the remaining length: from 10 with an acceleration of 100
    // over 4 it is the root of 100 + 800, which is 30.
    if (settings.motionMaxAcceleration > tiny)
        speed = std::min (speed, std::sqrt (maxSpeedVel * maxSpeedVel + 2.0 * settings.motionMaxAcceleration * length));
    CalMaxSpeedAcceleration (speed, speed, toTarget, next, acceleration);
    for (int k = 0; k < 9; ++k)
    {
        double change = 0.0;
        if (std::fabs (acceleration[k]) > tiny)
        {
            const double from = speed * toTarget[k], to = speed * next[k];
            // A reversing axis counts only the way to standstill, since after that it comes back.
            const bool reverses = toTarget[k] * next[k] <= -tiny;
            // Way needed for the change of speed. From 20 to 0 at -100 it is -400 / -200 = 2, so
            // with 10 to go the turn begins after 8. The sign follows the direction of travel.
            change = ((reverses ? 0.0 : to * to) - from * from) / (2.0 * acceleration[k]);
            // At most half of the remaining way is given to the change, so that the turning point
            // stays ahead of the axis.
            if (std::fabs (change) > 0.5 * std::fabs (way[k]))
                change = 0.5 * way[k];
        }
        turnDist[k] = way[k] - change;
    }
    return offTarget > offNext;
}

/** Rate at which an axis may change from one speed to another that it takes in this direction: signed, 0 for no change. */
double Interpolator_v1::GetMaxSpeedRate (int axis, double direction, double from, double to) const
{
    if (std::fabs (to - from) < tiny)
        return 0.0;
    // A rising speed slows an axis that runs in the negative direction, a falling one an axis that
    // runs in the positive. From 5 to 2 with a positive direction takes the deceleration, returned
    // as negative. A direction near 0 counts as slowing either way.
    const bool slowing = to > from ? direction < tiny : direction > -tiny;
    const double rate = slowing ? CalcJogDec (axis) : CalcJogAcc (axis);
    return to > from ? rate : -rate;
}

void Interpolator_v1::CalMaxSpeedAcceleration (double fromSpeed, double toSpeed, const double* fromDir, const double* toDir,
                                               double* acceleration) const
{
    // The new direction decides, so an axis that is to reverse gets its acceleration, not its
    // deceleration.
    for (int k = 0; k < 9; ++k)
        acceleration[k] = GetMaxSpeedRate (k, toDir[k], fromDir[k] * fromSpeed, toDir[k] * toSpeed);
}

/** Towards the target; returns how far away it is. */
double Interpolator_v1::GetMaxSpeedDir()
{
    // maxSpeedDir keeps its last value for a record without length.
    if (execRec->GetMaxGroupDistance() <= tiny)
        return 0.0;
    GetRemaining (*execRec, maxSpeedDir);
    return Normalise (maxSpeedDir, LargestGroup);
}

/** The path speed that this cycle aims at. */
double Interpolator_v1::GetMaxSpeedVelocity (double distance) const
{
    const auto& settings = services.GetSettings();
    double speed = maxSpeedTarget * overrides.feed;
    if (settings.motionMaxAcceleration > tiny)
        speed = std::min (speed, maxSpeedVel + timeStep * settings.motionMaxAcceleration);
    // Comes after the acceleration limit, so that a lower target is approached in steps: from 100
    // at 1000 with a cycle of 0.001 the speed falls no lower than 99.
    if (settings.motionMaxDeceleration > tiny)
        speed = std::max (speed, maxSpeedVel - timeStep * settings.motionMaxDeceleration);
    if (planMode == PlanMaxSpeedStop)
    {
        const double end = execRec->GetRegionVelocities()[6];
        // Braking way to the end speed: from 100 to 0 at 1000 it is 10000 / 2000 = 5. Once less
        // than that is left, the end speed becomes the aim and the ramps of the axes do the
        // slowing.
        if (speed > end && distance < (maxSpeedVel * maxSpeedVel - end * end) / (2.0 * settings.motionMaxDeceleration))
            speed = end;
    }
    return speed;
}

void Interpolator_v1::InterpolateMaxSpeed()
{
    const auto& settings = services.GetSettings();
    double previous[9], previousDir[9], previousAxisVel[9], step[9];
    // Kept so that the cycle can be undone if it turns out to belong to the next target.
    std::copy_n (position, 9, previous);
    std::copy_n (maxSpeedDir, 9, previousDir);
    std::copy_n (maxSpeedAxisVel, 9, previousAxisVel);

    timeStep = settings.cycleTime;
    const double speed = GetMaxSpeedVelocity (GetMaxSpeedDir());
    for (int k = 0; k < 9; ++k)
    {
        double& velocity = maxSpeedAxisVel[k];
        const double target = std::clamp (speed * maxSpeedDir[k], -settings.motorMaxSpeed[k], settings.motorMaxSpeed[k]);
        const double rate = GetMaxSpeedRate (k, maxSpeedDir[k], velocity, target);
        // The part of the cycle spent on the ramp; the rest runs at the target speed. From 10 to
        // 12 at 1000 takes 0.002 of a cycle of 0.004, and the step is 0.02 + 0.002 + 0.024 =
        // 0.046.
        const double ramp = std::fabs (rate) > tiny ? std::min (timeStep, (target - velocity) / rate) : 0.0;
        step[k] = velocity * ramp + 0.5 * rate * ramp * ramp + target * (timeStep - ramp);
        velocity = ramp < timeStep ? target : velocity + rate * ramp;
        position[k] += step[k];
        turnTravel[k] += step[k];
    }

    // The axis that moves most tells when it is time for the next target.
    const double* share = execRec->GetGroupVector();
    const int axis =
        (int) (std::max_element (share, share + 9, [] (double a, double b) { return std::fabs (a) < std::fabs (b); }) - share);
    // turnTravel already holds this step, so the test looks one more step of the same size ahead.
    const double after = turnTravel[axis] + step[axis];
    // Holds while the turning point still lies ahead, in either direction; a turnDist of 0 fails
    // both tests.
    if ((turnDist[axis] < -tiny && after > turnDist[axis]) || (turnDist[axis] > tiny && after < turnDist[axis]))
    {
        MotionUpdate (previous);
        maxSpeedVel = LargestGroup (maxSpeedAxisVel);
        // The direction really travelled, which differs from the one aimed at while axes are on
        // their ramps or at their speed limits.
        std::copy_n (step, 9, maxSpeedDir);
        Normalise (maxSpeedDir, LargestGroup);
        Send (execRec, targetPoint.index);
        return;
    }

    // Undoes the trial cycle. maxSpeedVel needs no reset because it is written only when a cycle
    // is accepted, and turnTravel is cleared with the next target.
    std::copy_n (previous, 9, position);
    std::copy_n (previousDir, 9, maxSpeedDir);
    std::copy_n (previousAxisVel, 9, maxSpeedAxisVel);
    regionStart = true;
    if (targetPoint == planEnd)
        EndMaxSpeed();
    // A record that does not move is sent once its turn has come.
    if (execRec->GetMaxGroupDistance() < tiny)
        Send (execRec, targetPoint.index);
}
