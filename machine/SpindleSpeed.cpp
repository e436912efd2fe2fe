#include "machine/SpindleSpeed.h"

#include "settings/Settings.h"

#include <algorithm>
#include <cmath>

double getSpindleSpeed (const SettingsStruct& settings, double factor, double programmed)
{
    const double lowest = settings.spindleSpeedMin;
    const double highest = settings.spindleSpeedMax;
    const double speed = std::abs (programmed);
    if (highest <= 0.0 || highest <= lowest)
        return factor * speed;
    return std::clamp (factor * std::clamp (speed, lowest, highest), lowest, highest);
}
