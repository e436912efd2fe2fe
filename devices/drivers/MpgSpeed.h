#pragma once

#include <array>

/**
    How fast the handwheel turns, from the counts of its encoder: a mean over the last tenth of a second. Counts that piled up
    while the controller was not polled must not move an axis later: after such a gap the speed is 0 until they have passed.
*/
class MpgSpeed
{
public:
    /** Takes the counts since the last call; gives a fifth of the counts per second. */
    double Add (int counts, double nowSeconds);
    /** True for a moment after a gap: a speed of 0 doesn't mean then that the wheel rests. */
    bool IsInDoubt() const { return lastCall < doubtfulUntil + span; }

private:
    struct Sample
    {
        double counts = 0.0;
        double seconds = 0.0;
    };

    static constexpr double span = 0.1; // seconds
    double lastCall = -1e9;             // seconds, as the next two
    double doubtfulUntil = 0.0;
    double sampleTime = 0.0;
    int pending = 0;
    std::array<Sample, 10> samples;
    size_t newest = 0;
    double previous = 0.0;
    double speed = 0.0;
};
