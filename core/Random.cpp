/*
 * Seeds one 64-bit generator on first use and scales its numbers under a lock.
 */
#include "core/Random.h"

#include <cmath>
#include <mutex>
#include <random>

double randomUniform()
{
    static std::mutex mutex;
    static std::mt19937_64 generator (std::random_device ("default")());

    const std::lock_guard<std::mutex> hold (mutex);
    // The largest draws round up to 2^64 and would give 1.0, hence the cap just below.
    return std::min (std::ldexp ((double) generator(), -64), std::nextafter (1.0, 0.0));
}
