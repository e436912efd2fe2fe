/*
 * Turns the operator's overrides into a speed factor for each record and gives the backlash and
 * group speeds that belong to the position being sent. Read takes a snapshot of the overrides,
 * GetFactor applies it to one record, and the != operator tells whether two snapshots differ.
 */
#include "motion/planner/MotionInterp.h"

#include "core/Live.h"
#include "machine/SpindleSpeed.h"
#include "settings/Settings.h"

SpeedOverrides SpeedOverrides::Read (PlannerServices& services)
{
    const auto& settings = services.GetSettings();
    SpeedOverrides now;
    // An override that is not enabled keeps its factor of 1.
    if (services.IsSpeedOverrideEnabled())
    {
        now.feed = readLive (settings.speedFeedOverride);
        now.traverse = readLive (settings.speedTraverseOverride);
    }
    if (services.IsSpindleOverrideEnabled())
        now.spindle = readLive (settings.speedSpindleOverride);
    return now;
}

double SpeedOverrides::GetFactor (const SettingsStruct& settings, const MotionCmd::Data& record) const
{
    if (record.type == MotionCmd::MoveTraverse)
        return traverse;
    if (record.move.speedMode == MotionCmd::SpeedSynchronised) // a thread keeps its pitch
        return 1.0;

    // A feed per revolution that was reckoned from the programmed speed goes with the spindle.
    const double programmed = record.move.speedMode == MotionCmd::SpeedPerMinute ? record.move.spindleSpeed : 0.0;
    // Both speeds go through getSpindleSpeed, so the feed follows the result and not the bare
    // factor. If 1000 unchanged becomes 800, a feed factor of 1 gives 0.8.
    const double unchanged = getSpindleSpeed (settings, 1.0, programmed);
    return programmed != 0.0 && unchanged > 0.0 ? feed * getSpindleSpeed (settings, spindle, programmed) / unchanged : feed;
}

bool SpeedOverrides::operator!= (const SpeedOverrides& other) const
{
    // Differences up to 1e-11 count as equal.
    const auto differ = [] (double a, double b) { return std::fabs (a - b) > 1e-11; };
    return differ (feed, other.feed) || differ (traverse, other.traverse) || differ (spindle, other.spindle);
}

double MotionInterp::GetBacklash (int axis) const
{
    switch (services.GetSettings().motorBacklashType)
    {
        case BacklashExternal: return backlashCur[axis];
        case BacklashInternal: return backlashOffset[axis];
        default: return 0.0;
    }
}

double MotionInterp::GetBacklashValue (int axis) const
{
    // Only internal backlash is added to the position; for the external type the answer is 0.
    return services.GetSettings().motorBacklashType == BacklashInternal ? backlashOffset[axis] : 0.0;
}

double MotionInterp::GroupNorm (const double* values, int group)
{
    const double* v = values + 3 * group;
    return std::sqrt (v[0] * v[0] + v[1] * v[1] + v[2] * v[2]);
}

double MotionInterp::LargestGroup (const double* values)
{
    return std::max ({GroupNorm (values, 0), GroupNorm (values, 1), GroupNorm (values, 2)});
}
