/*
 * Runs manual axis motion one cycle at a time. StartJog clears speeds and marks; InterpolateJog
 * then reads directions and speed, steps each axis by itself, corrects a step that would overrun a
 * soft limit and hands the position on. The limit check has to follow the step, because it
 * rewrites position, jogVel, jogDir and jogBlocked for an axis that it stops. Once no direction
 * and no speed remain, FinishJog goes back to analysing, or to the paused or stopped state if
 * jogEnd is set.
 */
#include "core/Live.h"
#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "motion/planner/SoftLimits.h"

// A jog has no plan: each cycle reads anew what the operator asks for, and each axis runs towards its own speed.

using namespace PlannerGeometry;

namespace
{
/** The smaller of two limits of which 0 means none. */
double SmallerLimit (double a, double b)
{
    // With limits of 0 and 500 the larger is the real one; two zeros give 0, still no limit.
    if (a <= tiny || b <= tiny)
        return std::max (a, b);
    return std::min (a, b);
}
} // namespace

/** The Jog record has been analysed. */
void Interpolator_v1::StartJog()
{
    std::fill_n (jogBlocked, 9, false);
    std::fill_n (jogVel, 9, 0.0);
    execRec = analyseRec;
    execPoint = {analyseRec->id, 0};
    jogEnd = PlanGathering;
    timeStep = services.GetSettings().cycleTime;
    ReadJogDevice();
    CheckJogLimits (position, jogVel);
}

void Interpolator_v1::ReadJogDevice()
{
    services.GetJogVelocities (jogDir, jogBlocked);
    jogSpeed = services.GetJogSpeed();
    jogRound = services.GetJogRound();
    if (jogEnd != PlanGathering)
    {
        // A pause or stop overrides the inputs: zero directions make the axes brake, and without a
        // grid they do so at their full deceleration.
        std::fill_n (jogDir, 9, 0.0);
        jogRound = 0.0;
    }
    GetJogDirection();
    CheckJogSpeed();
}

/** No group runs faster than the jog speed, and axes that reverse change their backlash. */
void Interpolator_v1::GetJogDirection()
{
    // One divisor for all nine axes keeps their ratio: if the longest group is 2, directions of 2
    // and 1 become 1 and 0.5.
    const double longest = LargestGroup (jogDir);
    if (longest > 1.0)
        for (double& direction : jogDir)
            direction /= longest;

    const auto& settings = services.GetSettings();
    if (settings.motorBacklashType == BacklashDisabled)
        return;
    // An axis without a direction keeps its value, so releasing an input changes no backlash.
    std::copy_n (backlashCur, 9, backlashPrev);
    for (int k = 0; k < 9; ++k)
        if (std::fabs (jogDir[k]) > tiny)
            backlashCur[k] = jogDir[k] > 0.0 ? 0.0 : settings.motorBacklashRounded[k];
    SendBacklashChange();
}

void Interpolator_v1::CheckJogSpeed()
{
    // Lowers the one speed that the axes share, so a limit on one axis slows the others too and
    // the direction holds. At speed 200, an axis with direction 0.5 and limit 50 brings it down to
    // 100.
    const auto& settings = services.GetSettings();
    for (int g = 0; g < 3; ++g)
        if (groupCoordinated[g] && GroupNorm (jogDir, g) > tiny && settings.motionMaxSpeed > tiny)
            jogSpeed = std::min (jogSpeed, settings.motionMaxSpeed);
    for (int k = 0; k < 9; ++k)
        if (settings.motorMaxSpeed[k] > tiny && std::fabs (jogSpeed * jogDir[k]) > settings.motorMaxSpeed[k])
            jogSpeed = settings.motorMaxSpeed[k] / std::fabs (jogDir[k]);
}

double Interpolator_v1::CalcJogAcc (int axis) const
{
    const auto& settings = services.GetSettings();
    const double ofAxis = settings.motorMaxAcceleration[axis];
    return groupCoordinated[axis / 3] ? SmallerLimit (ofAxis, settings.motionMaxAcceleration) : ofAxis;
}

double Interpolator_v1::CalcJogDec (int axis) const
{
    const auto& settings = services.GetSettings();
    const double ofAxis = settings.motorMaxDeceleration[axis];
    return groupCoordinated[axis / 3] ? SmallerLimit (ofAxis, settings.motionMaxDeceleration) : ofAxis;
}

double Interpolator_v1::CalcJogStopDist (double deceleration, double velocity)
{
    // Speed 10 and deceleration 100 give 0.5. Without a deceleration the axis stops at once, hence
    // 0.
    return deceleration > tiny ? velocity * velocity / (2.0 * deceleration) : 0.0;
}

void Interpolator_v1::InterpolateJog()
{
    // The limit check may have to redo the step from here.
    double previousPosition[9], previousVelocity[9];
    std::copy_n (position, 9, previousPosition);
    std::copy_n (jogVel, 9, previousVelocity);

    ReadJogDevice();
    // The reading also sends backlash changes; if the state is different afterwards, no axis
    // moves.
    if (state != StateInterpolating)
        return;
    for (int k = 0; k < 9; ++k)
        MoveJogAxis (k);
    CheckJogLimits (previousPosition, previousVelocity);
    MotionUpdate (previousPosition);
    UpdateJogLimits();

    const auto active = [] (double value) { return std::fabs (value) > tiny; };
    if (std::any_of (jogDir, jogDir + 9, active) || std::any_of (jogVel, jogVel + 9, active))
        EndCycle();
    else
        FinishJog();
}

void Interpolator_v1::MoveJogAxis (int axis)
{
    const double velocity = jogVel[axis], target = jogDir[axis] * jogSpeed;
    double& p = position[axis];
    const double way = target - velocity;
    if (std::fabs (way) < tiny)
    {
        p += velocity * timeStep;
        return;
    }

    // A lower speed in the same direction, or a stop, counts as slowing. A reversal uses the
    // acceleration throughout.
    const bool slowing = way > 0.0 ? jogDir[axis] < tiny : jogDir[axis] > -tiny;
    double rate = slowing ? CalcJogDec (axis) : CalcJogAcc (axis);
    if (slowing && jogDir[axis] == 0.0 && jogRound > 0.0 && ! jogBlocked[axis])
    {
        // Brakes a little more gently, so that it stops on the grid.
        const double side = velocity > 0.0 ? 1.0 : -1.0;
        const double play = services.GetSettings().motorBacklashType == BacklashInternal ? backlashCur[axis] : 0.0;
        const double stop = side * (p + play) + CalcJogStopDist (rate, velocity);
        // Next grid point at or after the natural stop. At position 9.2 without play, speed 10,
        // deceleration 100 and grid 1, the axis would stop at 9.7; the grid gives 10, so rest is
        // 0.8 and the rate 62.5. The 1e-9 keeps a rounding error from picking one point further.
        const double rest = std::ceil (stop / jogRound - 1e-9) * jogRound - side * (p + play);
        rate = rest > tiny ? velocity * velocity / (2.0 * rest) : 0.0;
    }

    // A rate of 0 leaves no ramp: the target speed holds from the start of the cycle.
    const double ramp = rate > tiny ? std::min (timeStep, std::fabs (way) / rate) : 0.0;
    const double change = way > 0.0 ? rate : -rate;
    const double reached = ramp < timeStep ? target : velocity + change * ramp;
    // A ramp may end inside the cycle. From 0 to 10 at rate 1000 in 0.02 s: 0.05 on the ramp, then
    // 0.1 at target speed.
    p += velocity * ramp + 0.5 * change * ramp * ramp + target * (timeStep - ramp);
    jogVel[axis] = reached;
}

/** Every input is released and every axis stands. */
void Interpolator_v1::FinishJog()
{
    timeStep = services.GetSettings().cycleTime;
    if (jogEnd != PlanGathering)
    {
        state = jogEnd == PlanPauseRamp ? StatePaused : StateStopped;
        planMode = PlanGathering;
        Send (execRec, execPoint.index);
        return;
    }
    planStart = {execRec->id, 0};
    planMode = PlanGathering;
    state = StateAnalysing;
    // The jog itself has to go out first, because the marker overwrites the same record.
    if (! Send (execRec, execPoint.index))
        return;
    // The controller gets a marker, with which the engine takes the position over.
    execRec->type = MotionCmd::Synchronize;
    execRec->synchronize.refreshPosition = 1;
    Send (execRec, execPoint.index);
}

void Interpolator_v1::CheckJogLimits (const double* previousPosition, const double* previousVelocity)
{
    const auto& settings = services.GetSettings();
    const int ignored = readLive (settings.softLimitsIgnore);
    for (int k = 0; k < 9; ++k)
    {
        // Downwards, position lies below the programmed one by the full backlash, so a programmed
        // lower limit is reached only at limit - play.
        const double play = settings.motorBacklashType == BacklashInternal ? settings.motorBacklashRounded[k] : 0.0;
        const auto check = [&] (BacklashCls::LimitRow row, double side, double limit)
        {
            CheckJogLimit (k, side, row == BacklashCls::MotionNeg ? limit - play : limit, backlash.limitFlags[row][k],
                           previousPosition[k], previousVelocity[k]);
        };
        ForEachSoftLimit (settings, ignored, k, check);
    }
}

/** Keeps the axis from running past a limit: brakes so that it comes to rest there. side: -1 a lower limit, 1 an upper one. */
void Interpolator_v1::CheckJogLimit (int axis, double side, double limit, bool beyond, double previousPosition,
                                     double previousVelocity)
{
    // Clearing the direction lets the jog finish while the input is still held. The mark keeps
    // MoveJogAxis from stretching the braking to a grid point past the limit.
    const auto block = [&] (double newPosition, double newVelocity)
    {
        position[axis] = newPosition;
        jogVel[axis] = newVelocity;
        jogDir[axis] = 0.0;
        jogBlocked[axis] = true;
    };

    const double deceleration = CalcJogDec (axis);
    const double speed = side * jogVel[axis];
    // Motion away from the limit is left alone, so an axis can come back. A standing axis is
    // blocked only when asked to go further out.
    if (speed <= tiny)
    {
        if (std::fabs (speed) <= tiny && side * jogDir[axis] > tiny && side * (limit - position[axis]) <= tiny)
            block (position[axis], 0.0);
        return;
    }
    if (beyond)
    {
        block (previousPosition, 0.0);
        return;
    }
    if (side * position[axis] + CalcJogStopDist (deceleration, speed) <= side * limit + tiny)
        return;

    const double before = side * previousVelocity; // speed towards the limit
    // The step went too far and is worked out anew from the start of the cycle. This is the way
    // left before braking must begin.
    const double room = side * (limit - previousPosition) - CalcJogStopDist (deceleration, before);
    if (before <= tiny || deceleration <= tiny)
    {
        block (deceleration <= tiny && room > 0.0 ? limit : previousPosition, 0.0);
        return;
    }
    const double coast = std::max (0.0, room / before); // time until it has to brake
    if (coast > timeStep)
    {
        // Braking isn't due yet: only the speed change is dropped, and the axis stays unblocked.
        position[axis] = previousPosition + previousVelocity * timeStep;
        jogVel[axis] = previousVelocity;
        return;
    }
    // Limit 10, start 9.44, speed 10, deceleration 100, cycle 0.01 s: room 0.06, coast 0.006 s,
    // brake 0.004 s. The axis reaches 9.5392 at speed 9.6 and needs 0.4608 more to stop, exactly
    // at 10.
    const double brake = std::min (timeStep - coast, before / deceleration);
    block (previousPosition + side * (before * (coast + brake) - 0.5 * deceleration * brake * brake),
           side * (before - deceleration * brake));
}

/** Back inside, the axis may move freely again. */
void Interpolator_v1::UpdateJogLimits()
{
    const auto& settings = services.GetSettings();
    auto& flags = backlash.limitFlags;
    for (int k = 0; k < 9; ++k)
    {
        // Motion limits hold for the position with its backlash offset, motor limits for the bare
        // one. The &= can only clear a flag, so nothing is newly marked as beyond here.
        const double programmed = position[k] + backlashOffset[k];
        flags[BacklashCls::MotionNeg][k] &= settings.motionLimitNeg[k] > programmed;
        flags[BacklashCls::MotionPos][k] &= settings.motionLimitPos[k] < programmed;
        flags[BacklashCls::MotorNeg][k] &= settings.motorLimitNeg[k] > position[k];
        flags[BacklashCls::MotorPos][k] &= settings.motorLimitPos[k] < position[k];
    }
}
