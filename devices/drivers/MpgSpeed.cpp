#include "devices/drivers/MpgSpeed.h"

#include <utility>

double MpgSpeed::Add (int counts, double now)
{
    constexpr double interval = 0.01, longestGap = 0.25;
    if (now - std::exchange (lastCall, now) > longestGap)
        doubtfulUntil = now + span;
    if (now < doubtfulUntil)
    {
        samples.fill ({});
        sampleTime = now;
        pending = 0;
        return previous = speed = 0.0;
    }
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
