#include "devices/drivers/SpindleSignal.h"

#include "core/Live.h"
#include "machine/Controller.h"
#include "machine/MachineStatus.h"
#include "machine/SpindleSpeed.h"
#include "settings/Settings.h"

#include <cmath>

double getOverriddenSpindleSpeed (ControllerServices& services, double speed)
{
    const auto& settings = services.GetSettings();
    const double factor = services.GetStatus().spindleOverrideEnabled ? readLive (settings.speedSpindleOverride) : 1.0;
    return getSpindleSpeed (settings, factor, speed);
}

SpindleSignal calcSpindleSignal (ControllerServices& services, bool on, double speed)
{
    const auto& settings = services.GetSettings();
    const double lowest = settings.spindleSpeedMin;
    const double highest = settings.spindleSpeedMax;
    SpindleSignal signal;
    if (highest > 0.0 && highest > lowest)
    {
        signal.speed = getOverriddenSpindleSpeed (services, speed);
        signal.fraction = (signal.speed - lowest) / (highest - lowest);
    }

    if (settings.spindleFreqMode == 2) // a servo pulse never ends: a standing spindle gets that of the lowest speed
    {
        const double fraction = on ? signal.fraction : 0.0;
        signal.frequency = 50.0;
        signal.duty = ((1.0 - fraction) * (settings.spindleRCLo - settings.spindleRCHi) + settings.spindleRCHi) / 200.0;
    }
    else if (on && settings.spindleFreqMode == 1)
    {
        signal.frequency = settings.spindlePWMFreq;
        signal.duty = 100.0 * signal.fraction;
    }
    else if (on)
    {
        signal.frequency = settings.spindleMinFreq + signal.fraction * (settings.spindleMaxFreq - settings.spindleMinFreq);
        signal.duty = 50.0;
        const double pulse = settings.spindleStepWidth / 1000000.0;
        const double halfPeriod = 0.5 / signal.frequency;
        if (pulse > 0.0 && pulse <= halfPeriod && std::isfinite (halfPeriod))
            signal.duty = 50.0 * pulse / halfPeriod;
    }
    return signal;
}
