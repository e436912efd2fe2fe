#include "motion/planner/MotionInterp.h"

#include "settings/Settings.h"

double MotionInterp::GetBacklash (int axis) const
{
    switch (services.GetSettings().motorBacklashType)
    {
        case 1: return backlashCur[axis];
        case 2: return backlashOffset[axis];
        default: return 0.0;
    }
}

double MotionInterp::GetBacklashValue (int axis) const
{
    return services.GetSettings().motorBacklashType == 2 ? backlashOffset[axis] : 0.0;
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
