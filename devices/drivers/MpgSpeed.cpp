#include "devices/drivers/MpgSpeed.h"

double MpgSpeed::Add (int counts, double now)
{
    constexpr double interval = 0.01;
    if (sampleTime < 0.0)
        sampleTime = now;
    pending += counts;
    if (now - sampleTime <= interval)
        return speed;

    newest = (newest + 1) % samples.size();
    samples[newest] = {double (pending), now - sampleTime};
    sampleTime = now;
    pending = 0;
    Sample sum;
    for (const auto& sample : samples)
    {
        sum.counts += sample.counts;
        sum.seconds += sample.seconds;
    }
    const double mean = sum.counts / sum.seconds;

    // A new direction counts only after a standstill: nobody turns the wheel that fast, but it trembles.
    const bool reversed = mean * previous < 0.0;
    speed = reversed ? 0.0 : 0.2 * mean;
    if (! reversed)
        previous = mean;
    return speed;
}
