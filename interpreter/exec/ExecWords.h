#pragma once

#include "interpreter/read/Numbers.h"

namespace Interpreter
{

struct LineWordsStruct;

// A million kilometres: with larger numbers the geometry of moves loses its digits and at last overflows.
constexpr double farthestPosition = 1e12;

/** The nearest whole number for words that are range-checked later: what does not fit becomes a number that no check accepts. */
inline int ToInteger (double value)
{
    int result = 0;
    return RoundToInt (value, result) ? result : value > 0.0 ? 2147483647 : -2147483647;
}

/** A bit pattern of up to 32 bits, also when it is written as a negative number. */
inline unsigned ToUnsigned (double value)
{
    const double rounded = std::round (value);
    return std::abs (rounded) <= 4294967295.0 ? (unsigned) (long long) rounded : 0;
}

/** M3 or M4 is among the M codes of a line. */
bool StartsSpindle (const LineWordsStruct& words);

} // namespace Interpreter
