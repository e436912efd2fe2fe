#include "devices/hid/ValueHabit.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

static constexpr size_t most = 100; // different values that keys, hats and switches tell

void ValueHabit::Take (double value, double now, bool asks, const Permission& heard)
{
    if (std::isnan (value))
        return;
    NoteStay (now, asks);
    NotePlace (heard);
    lowest = std::min (lowest, value);
    highest = std::max (highest, value);
    ++reports;
    if (value == current || IsNoise (value))
        return;
    isTouched = isTouched || reports > 2;
    previous = std::exchange (current, value);
    stay = 0.0;
    reports = 1;
}

/** It has stood there until now. */
void ValueHabit::NoteStay (double now, bool asks)
{
    constexpr double moment = 3.0;   // s: who only brakes, or moves his thumb from one direction to another, jogs on
    constexpr double longest = 20.0; // s: neither a selector nor something that lies on a key counts for more
    constexpr int often = 5;
    const double since = std::exchange (last, now);
    if (asks || reports == 0)
        lastJog = now;
    if (stays.size() >= most)
    {
        isLever = true;
        stays = {{rest, stays[rest]}};
    }
    const double more = std::clamp (now - std::max (since, lastJog + moment), 0.0, longest - stay);
    stay += more;
    stays[current] += more;
    const bool isUntouched = ! isTouched && ! asks && reports > often; // it tells again and again that it rests
    if (stays[current] > stays[rest] || isUntouched)
    {
        rest = current;
        isRestSeen = true;
    }
    if (asks || reports == 0 || isRestSeen)
        pause.clear();
    else if (pause.size() < most)
        pause[current] += now - since;
}

void ValueHabit::BeginJog (const Ways& ways, bool isOtherAtZero)
{
    isDirection = isDirection || isOtherAtZero;
    const auto before = std::exchange (lastWays, ways);
    if (pause.empty() || pause.rbegin()->first - pause.begin()->first > (highest - lowest) / 10.0)
        return;
    const auto isShorter = [] (const auto& a, const auto& b) { return a.second < b.second; };
    const double place = std::max_element (pause.begin(), pause.end(), isShorter)->first;
    auto& around = waysAround[place];
    around.forward |= before.forward | ways.forward;
    around.back |= before.back | ways.back;
    if (isDirection && (around.forward & around.back) != 0)
        rest = place;
}

void ValueHabit::NotePlace (const Permission& heard)
{
    if (! since.MayMove())
    {
        places.clear();
        since = heard;
    }
    places.insert (current);
    if (places.size() > most) // the farthest one tells nothing
        places.erase (rest - *places.begin() > *places.rbegin() - rest ? places.begin() : std::prev (places.end()));
}

bool ValueHabit::IsNoise (double value) const
{
    return isLever && std::abs (value - current) <= (highest - lowest) / 50.0;
}

static int64_t toBits (double value)
{
    constexpr double largest = 4294967295.0;
    return std::abs (value) <= largest ? int64_t (value) : 0; // false for NaN
}

/** A lever comes back nearly to where it rests. Of keys that share the value with a switch, the switch may stay. */
bool ValueHabit::IsLetGo (double from, double place) const
{
    const double way = std::abs (from - rest), left = std::abs (place - rest);
    const auto home = toBits (rest), there = toBits (place) ^ home, here = toBits (from) ^ home;
    return (left < way && left <= (isLever ? highest - lowest : way) / 10.0) ||
           (! isLever && there != here && (there & here) == there);
}

double ValueHabit::GetStart() const
{
    double start = current;
    if (since.MayMove())
        for (const double place : places)
            if (IsLetGo (start, place))
                start = place;
    return start;
}

bool ValueHabit::HasRestedAt (double place) const
{
    const auto found = stays.find (place);
    return place == rest || (found != stays.end() && found->second > 0.0);
}

bool ValueHabit::IsHeld (double before, double pressed) const
{
    const auto home = toBits (before), key = toBits (pressed) ^ home, now = toBits (current) ^ home,
               last = toBits (previous) ^ home;
    const bool wasOnlyLetGo = (last & now) == now;
    return current != before && ((now & key) == key || ! wasOnlyLetGo);
}
