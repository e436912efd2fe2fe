#pragma once

#include <cmath>

/**
    The step on which a motor stands at a place. A place in the middle of two belongs to the lower one, also when it was
    calculated on different ways, whose last digits differ: else its axis would seem to have moved.
*/
inline double getMotorStep (double place, double stepsPerUnit)
{
    constexpr double aside = 1e-6; // steps
    return std::nearbyint (place * stepsPerUnit - aside);
}
