/*
 * Computes the numeric functions of expressions: defaults for unset values, logarithms, random
 * numbers, counters, extremes, rounding and dead bands, with two conversions from double to
 * integer beside them. The functions read their arguments from the FunctionCall and leave no
 * result behind except the one they return. Defaults and counters take a number that isn't finite
 * as unset.
 */
#include "expr/Functions.h"

#include "core/Random.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
/** A value this near to a whole number counts as that number when it is rounded up or down. */
constexpr double wholeTolerance = 1e-13;

/** Whole results carry no sign of zero. */
double Whole (double value)
{
    return value + 0.0;
}

void ExpectPositive (const FunctionCall& call)
{
    if (call.Number (0) <= 0.0)
        call.Fail ("expects parameter larger than zero.");
}
}

// Halves go away from zero: 2.5 gives 3 and -2.5 gives -3. NaN fails both comparisons and so gives
// the smallest int, as a number out of range does; casting either directly would be undefined.
int RoundToInt (double value)
{
    const double whole = std::round (value);
    const bool fits = whole >= std::numeric_limits<int>::min() && whole <= std::numeric_limits<int>::max();
    return fits ? static_cast<int> (whole) : std::numeric_limits<int>::min();
}

// The step through 64 bits lets negative numbers wrap: -1 gives 4294967295. NaN and numbers beyond
// the signed type give 0.
std::uint32_t RoundToUnsigned (double value)
{
    const double whole = std::round (value);
    return std::abs (whole) < 0x1p63 ? static_cast<std::uint32_t> (static_cast<std::int64_t> (whole)) : 0;
}

// Returns the first finite argument, or else the last one whatever it is. At least one argument is
// needed, because Count() - 1 would wrap around at zero.
double FnDef (FunctionCall& call)
{
    const size_t last = call.Count() - 1;
    for (size_t i = 0; i < last; ++i)
    {
        call.ExpectNumberInList (i);
        if (std::isfinite (call.Number (i)))
            return call.Number (i);
    }
    call.ExpectNumberInList (last);
    return call.Number (last);
}

double FnDefNotZero (FunctionCall& call)
{
    const size_t last = call.Count() - 1;
    for (size_t i = 0; i < last; ++i)
    {
        call.ExpectNumberInList (i);
        // Almost zero counts as zero here: 0.0000001, 5, 7 gives 5.
        if (std::isfinite (call.Number (i)) && std::abs (call.Number (i)) >= 1e-6)
            return call.Number (i);
    }
    call.ExpectNumberInList (last);
    return call.Number (last);
}

double FnLog (FunctionCall& call)
{
    ExpectPositive (call);
    return std::log (call.Number (0));
}

double FnLog10 (FunctionCall& call)
{
    ExpectPositive (call);
    return std::log10 (call.Number (0));
}

double FnLog2 (FunctionCall& call)
{
    ExpectPositive (call);
    return std::log2 (call.Number (0));
}

double FnRand (FunctionCall& call)
{
    const double draw = randomUniform();
    if (call.Count() == 0)
        return draw;

    int lower = 0, upper = call.Integer (0);
    if (call.Count() == 2)
    {
        // This compares the numbers before they become integers, so 1.1 and 1.4 pass. The test for
        // an empty range below then keeps the remainder from dividing by zero.
        if (call.Number (0) >= call.Number (1))
            call.Fail ("expects first parameter smaller than second.");
        lower = upper;
        upper = call.Integer (1);
    }
    const auto range = static_cast<std::uint32_t> (upper) - static_cast<std::uint32_t> (lower);
    if (range == 0)
        return lower;
    // For 5 and 8 the range is 3. A draw of 0.5 gives 8388607, whose remainder 1 makes the result
    // 6; the upper bound itself is not reached.
    return static_cast<double> (lower) + static_cast<std::uint32_t> (draw * 0xffffff) % range;
}

// Counts up to the limit and begins again: with limit 3 and start 0, 2 gives 3 and 3 gives 0. An
// unset counter is stepped from the start value, so it gives 1.
double FnInc (FunctionCall& call)
{
    const double start = call.Number (2);
    const double next = (std::isfinite (call.Number (0)) ? call.Number (0) : start) + 1.0;
    return next > call.Number (1) ? start : next;
}

double FnDec (FunctionCall& call)
{
    const double start = call.Number (2);
    const double next = (std::isfinite (call.Number (0)) ? call.Number (0) : start) - 1.0;
    return next < call.Number (1) ? start : next;
}

double FnMin (FunctionCall& call)
{
    double result = call.Number (0);
    for (size_t i = 1; i < call.Count(); ++i)
        if (call.Number (i) < result)
            result = call.Number (i);
    return result;
}

double FnMax (FunctionCall& call)
{
    double result = call.Number (0);
    for (size_t i = 1; i < call.Count(); ++i)
        if (call.Number (i) > result)
            result = call.Number (i);
    return result;
}

double FnRound (FunctionCall& call)
{
    const double value = call.Number (0);
    if (call.Count() == 1)
        return Whole (std::round (value));

    const double scale = std::pow (10.0, call.Integer (1));
    // With more decimals than a number can have there is nothing to round.
    return std::isfinite (value * scale) ? std::round (value * scale) / scale : value;
}

// Rounds away from zero: 1.2 gives 2 and -1.2 gives -2. The tolerance drops a tiny excess, so
// 2.00000000000001 gives 2 and not 3.
double FnRoundUp (FunctionCall& call)
{
    const double value = call.Number (0);
    return Whole (value < 0.0 ? std::floor (value + wholeTolerance) : std::ceil (value - wholeTolerance));
}

double FnFloor (FunctionCall& call)
{
    return Whole (std::floor (call.Number (0) + wholeTolerance));
}

double FnCeil (FunctionCall& call)
{
    return Whole (std::ceil (call.Number (0) - wholeTolerance));
}

double FnTrunc (FunctionCall& call)
{
    return Whole (std::trunc (call.Number (0)));
}

double FnCenter (FunctionCall& call)
{
    return call.Number (1) > std::abs (call.Number (0)) ? 0.0 : call.Number (0);
}

// Outside the dead band the travel is stretched to the full range, then bent so that the centre value gives 0.5 and the
// maximum 1.
double FnCenterEx (FunctionCall& call)
{
    const double value = call.Number (0), band = call.Number (1), maximum = call.Number (2), centre = call.Number (3);
    if (band > std::abs (value) || ! (value != 0.0) || std::isnan (value))
        return 0.0;

    // The band is taken off first, so travel begins at 0 at the band's edge instead of with a
    // jump. Value 0.6 with band 0.2 and maximum 1 gives 0.4 * 1 / 0.8 = 0.5.
    const double travel = (value > 0.0 ? value - band : value + band) * maximum / (maximum - band);
    if (travel == 0.0)
        return 0.0;

    const double ratio = maximum / centre;
    const double bend = centre / (ratio - 2.0);
    if (! std::isfinite (bend))
        return travel; // a straight line
    // With maximum 1 and centre 0.25 the ratio is 4 and the bend 0.125. Travel 0.25 gives log 3 /
    // (2 log 3) = 0.5, and travel 1 gives log 9 / (2 log 3) = 1.
    const double curve = std::log (std::abs (travel) / bend + 1.0) / (2.0 * std::log (ratio - 1.0));
    return travel > 0.0 ? curve : -curve;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
