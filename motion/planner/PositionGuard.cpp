#include "motion/planner/PositionGuard.h"

#include "core/Live.h"
#include "motion/planner/SoftLimits.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace
{
// Positions lie on the grid of the cycle time, so that two of them may be almost two cycles of motion apart.
constexpr double cyclesApart = 2.0;
// The planner's own tolerances, the largest of them where the two radii of an arc differ.
constexpr double margin = 0.01;
} // namespace

void PositionGuard::Begin (const double* position)
{
    std::copy_n (position, 9, last);
    std::fill_n (lastStep, 9, 0.0);
    std::fill_n (fastest, 9, 0.0);
}

PositionGuard::Finding PositionGuard::Check (const SettingsStruct& settings, const MotionCmd::Data& record,
                                             const double* position)
{
    for (int k = 0; k < 9; ++k)
    {
        const double limit = settings.motorMaxSpeed[k];
        fastest[k] = std::max (fastest[k], limit > 0.0 ? limit : std::numeric_limits<double>::infinity());
        if (! std::isfinite (position[k]))
            return {NotFinite, k};
        if (std::fabs (position[k] - last[k]) > cyclesApart * fastest[k] * settings.cycleTime + margin)
            return {TooFar, k};
        if (IsLeavingLimits (settings, record, k, position[k]))
            return {OutsideLimits, k};
    }
    for (int k = 0; k < 9; ++k)
        lastStep[k] = position[k] - last[k];
    std::copy_n (position, 9, last);
    return {};
}

bool PositionGuard::IsLeavingLimits (const SettingsStruct& settings, const MotionCmd::Data& record, int axis,
                                     double position) const
{
    const double step = position - last[axis];
    // Limits that are switched on during a jog may come too late for it. It brakes then.
    if (record.type == MotionCmd::Jog && std::fabs (step) < std::fabs (lastStep[axis]))
        return false;

    // Depending on the kind of compensation, positions are with or without the play.
    const double room = margin + (settings.motorBacklashType != BacklashDisabled ? settings.motorBacklashRounded[axis] : 0.0);
    const int ignored =
        BacklashCls::GetIgnoredLimits (readLive (settings.softLimitsIgnore), record.IsMove() ? record.move.limitKind : 0);
    bool leaving = false;
    const auto check = [&] (BacklashCls::LimitRow, double side, double limit)
    { leaving = leaving || (side * position > side * limit + room && side * last[axis] <= side * limit + room); };
    ForEachSoftLimit (settings, ignored, axis, check);
    return leaving;
}
