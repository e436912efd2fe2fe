#pragma once

#include "devices/link/CtrlFrame.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <type_traits>

// Values in the payload of a frame, lowest byte first.

template <typename T>
void putValue (CtrlFrame& frame, size_t offset, T value)
{
    static_assert (std::is_trivially_copyable_v<T>);
    std::memcpy (frame.payload + offset, &value, sizeof (value));
}

template <typename T>
T getValue (const CtrlFrame& frame, size_t offset)
{
    T value;
    std::memcpy (&value, frame.payload + offset, sizeof (value));
    return value;
}

/** The nearest whole number that fits; values that are no numbers must not get here. */
inline int32_t roundToInt32 (double value)
{
    constexpr double lowest = std::numeric_limits<int32_t>::min(), highest = std::numeric_limits<int32_t>::max();
    return (int32_t) std::lround (std::clamp (value, lowest, highest));
}
