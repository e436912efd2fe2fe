#pragma once

#include <cmath>

/**
    The motor step nearest to a place. Half-way between two steps it is always the lower one, even if the last digits of the place
    differ: else the axis would seem to have moved.
*/
inline double getMotorStep (double place, double stepsPerUnit)
{
    constexpr double aside = 1e-6; // steps
    return std::nearbyint (place * stepsPerUnit - aside);
}
