#pragma once

#include "motion/planner/Backlash.h"
#include "settings/Settings.h"

/**
    Calls with the row, side and position of each soft limit of the axis that is in force; side: -1 a lower limit, 1 an upper
    one. ignored is what BacklashCls::GetIgnoredLimits says.
*/
template <typename Call>
void ForEachSoftLimit (const SettingsStruct& settings, int ignored, int axis, const Call& call)
{
    const bool motion = BacklashCls::IsInForce (BacklashCls::MotionRange, ignored);
    const bool motor = BacklashCls::IsInForce (BacklashCls::MotorLimits, ignored);
    if (motion && settings.motionLimitNegEn[axis] != 0)
        call (BacklashCls::MotionNeg, -1.0, settings.motionLimitNeg[axis]);
    if (motor && settings.motorLimitNegEn[axis] != 0)
        call (BacklashCls::MotorNeg, -1.0, settings.motorLimitNeg[axis]);
    if (motion && settings.motionLimitPosEn[axis] != 0)
        call (BacklashCls::MotionPos, 1.0, settings.motionLimitPos[axis]);
    if (motor && settings.motorLimitPosEn[axis] != 0)
        call (BacklashCls::MotorPos, 1.0, settings.motorLimitPos[axis]);
}
