#include "devices/hid/ValueHabit.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

void ValueHabit::Take (double value, double now, bool asks)
{
    constexpr double longest = 20.0; // s: neither a selector nor something that lies on a key counts for more
    constexpr int often = 5;
    constexpr size_t most = 100;
    const double since = std::exchange (last, now);
    if (reports == 1 && ! askedBefore)
        drives = asks;
    drives = drives && asks;
    if (reports > 0 && ! drives && stay < longest && (stays.size() < most || stays.count (current) > 0))
    {
        const double more = std::min (now - since, longest - stay);
        stay += more;
        const bool isUntouched = ! isTouched && reports > often; // it tells again and again that it rests
        if ((stays[current] += more) > stays[rest] || isUntouched)
            rest = current;
    }
    ++reports;
    if (value == current)
        return;
    isTouched = isTouched || reports > 2;
    previous = std::exchange (current, value);
    askedBefore = asks;
    stay = 0.0;
    reports = 1;
}

bool ValueHabit::IsLetGo (double before, double now) const
{
    return std::abs (now - rest) <= std::abs (before - rest);
}

static uint32_t toBits (double value)
{
    constexpr double largest = 4294967295.0;
    return std::abs (value) <= largest ? uint32_t (int64_t (value)) : 0; // false for NaN
}

bool ValueHabit::IsHeld (double before, double pressed) const
{
    const auto home = toBits (before), key = toBits (pressed) ^ home, now = toBits (current) ^ home,
               last = toBits (previous) ^ home;
    const bool wasOnlyLetGo = (last & now) == now;
    return current != before && ((now & key) == key || ! wasOnlyLetGo);
}
