#include "devices/hid/ValueHabit.h"

#include <cmath>

static uint32_t toBits (double value)
{
    constexpr double largest = 4294967295.0;
    return std::abs (value) <= largest ? uint32_t (int64_t (value)) : 0; // false for NaN
}

uint32_t ValueHabit::GetKeys (double value) const
{
    return toBits (value) ^ toBits (rest);
}

void ValueHabit::Take (double value, double now, bool isAtRest)
{
    if (value == current && begin >= 0.0)
        return;
    if (begin >= 0.0 && isAtRest && now - begin > longestRest)
    {
        longestRest = now - begin;
        rest = current;
    }
    previous = current;
    current = value;
    begin = now;
    pushed = GetKeys (value) & ~GetKeys (previous);
}

bool ValueHabit::IsLetGo (double before, double now) const
{
    const auto last = GetKeys (before), keys = GetKeys (now), lost = last & ~keys;
    const bool isOne = (lost & (lost - 1)) == 0;
    // A lever that trembles at rest may have lost bits, too, when it is pushed: then it is farther away.
    return now == rest || ((last & keys) == keys && (isOne || std::abs (now - rest) < std::abs (before - rest)));
}
