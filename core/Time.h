#pragma once

#include <chrono>
#include <cstdint>
#include <vector>

// Time since the Unix epoch. The wall clock is read once, at the first call; from then on the time only runs forwards, even when
// the computer's clock is set: time-outs rely on it.
int64_t getTimeMicros();
double getTimeSeconds();
double getTimeMicrosDouble();

namespace Kestrovan
{

/** Times cycles in microseconds and averages the latest ones. */
class Stopwatch
{
public:
    explicit Stopwatch (size_t samples = 25);
    virtual ~Stopwatch() = default;

    void Start();
    /** Microseconds since Start, which stays as it is. */
    double Stop();
    /** 0 until the first full round of samples. */
    double GetAverage() const;

private:
    bool filled = false;
    double last = 0.0;
    std::chrono::steady_clock::time_point start;
    std::vector<double> ring;
    size_t index = 0;
};

} // namespace Kestrovan
