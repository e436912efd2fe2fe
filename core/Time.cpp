#include "core/Time.h"

#include "core/Clock.h"

#include <numeric>

int64_t getTimeMicros()
{
    using namespace std::chrono;
    static const double startOfClock =
        double (duration_cast<microseconds> (system_clock::now().time_since_epoch()).count()) - Clock::Milliseconds() * 1000.0;
    return int64_t (startOfClock + Clock::Milliseconds() * 1000.0);
}

double getTimeSeconds()
{
    return double (getTimeMicros()) / 1e6;
}

double getTimeMicrosDouble()
{
    return double (getTimeMicros());
}

namespace Kestrovan
{

Stopwatch::Stopwatch (size_t samples) : ring (samples, 0.0)
{
    Start();
}

void Stopwatch::Start()
{
    start = std::chrono::steady_clock::now();
}

double Stopwatch::Stop()
{
    using namespace std::chrono;
    last = double (duration_cast<microseconds> (steady_clock::now() - start).count());
    ring[index] = last;
    if (++index == ring.size())
    {
        index = 0;
        filled = true;
    }
    return last;
}

double Stopwatch::GetAverage() const
{
    return filled ? std::accumulate (ring.begin(), ring.end(), 0.0) / double (ring.size()) : 0.0;
}

} // namespace Kestrovan
