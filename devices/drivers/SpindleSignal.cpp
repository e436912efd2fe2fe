#include "devices/drivers/SpindleSignal.h"

#include "core/Live.h"
#include "machine/Controller.h"
#include "machine/MachineStatus.h"
#include "settings/Settings.h"

#include <cmath>

SpindleSignal calcSpindleSignal (ControllerServices& services, bool on, double speed)
{
    const auto& settings = services.GetSettings();
    const double factor = services.GetStatus().spindleOverrideEnabled ? readLive (settings.speedSpindleOverride) : 1.0;
    const double lowest = settings.spindleSpeedMin;
    const double highest = settings.spindleSpeedMax;
    SpindleSignal signal;
    if (highest > 0.0 && highest > lowest)
    {
        signal.speed = juce::jlimit (lowest, highest, factor * juce::jlimit (lowest, highest, std::abs (speed)));
        signal.fraction = (signal.speed - lowest) / (highest - lowest);
    }

    if (settings.spindleFreqMode == 2) // servo pulse, whether the spindle turns or not
    {
        signal.frequency = 50.0;
        signal.duty = ((1.0 - signal.fraction) * (settings.spindleRCLo - settings.spindleRCHi) + settings.spindleRCHi) / 200.0;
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
