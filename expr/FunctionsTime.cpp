/*
 * Reads and splits points in time, which expressions hold as seconds since 1970 with a fraction,
 * and lets an expression sleep. The calendar functions go through LocalField, which picks one
 * member of the C library's local time.
 */
#include "core/TextConvert.h"
#include "core/Units.h"
#include "expr/Functions.h"
#include "expr/Wait.h"

#include <chrono>
#include <ctime>

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
/** One field of the local time; unset for what is no point in time. */
double LocalField (const FunctionCall& call, int tm::*field, int offset = 0)
{
    const double milliseconds = call.Number (0) * 1000.0;
    // Written as a negated comparison so that NaN is refused too; the cast below would be
    // undefined for it.
    if (! (std::abs (milliseconds) < 0x1p63))
        return unset;
    const auto seconds = static_cast<std::time_t> (static_cast<std::int64_t> (milliseconds) / 1000);
    std::tm local{};
    return localtime_r (&seconds, &local) != nullptr ? static_cast<double> (local.*field) + offset : unset;
}
}

double FnDate (FunctionCall& call)
{
    return static_cast<double> (juce::Time::fromISO8601 (juceStringFromStdString (call.Text (0))).toMilliseconds()) / 1000.0;
}

double FnDateTime (FunctionCall&)
{
    using namespace std::chrono;
    return static_cast<double> (duration_cast<milliseconds> (system_clock::now().time_since_epoch()).count()) / 1000.0;
}

double FnYear (FunctionCall& call)
{
    // The C library counts years from 1900, and months from 0 in the function below, so both need
    // an offset: 126 becomes 2026.
    return LocalField (call, &tm::tm_year, 1900);
}

double FnMonth (FunctionCall& call)
{
    return LocalField (call, &tm::tm_mon, 1);
}

double FnDay (FunctionCall& call)
{
    return LocalField (call, &tm::tm_mday);
}

double FnHour (FunctionCall& call)
{
    return LocalField (call, &tm::tm_hour);
}

double FnMinute (FunctionCall& call)
{
    return LocalField (call, &tm::tm_min);
}

double FnSecond (FunctionCall& call)
{
    return LocalField (call, &tm::tm_sec);
}

double FnMillisecond (FunctionCall& call)
{
    // Adding 0.0 turns a negative zero into plain 0.
    return std::round ((call.Number (0) - std::trunc (call.Number (0))) * 1000.0) + 0.0;
}

double FnSleep (FunctionCall& call)
{
    // An unset or too large number becomes the smallest int and so doesn't wait at all; 1.5 waits
    // 1500 ms.
    const int milliseconds = RoundToInt (call.Number (0) * 1000.0);
    if (milliseconds > 0)
        Wait (call.services).For (milliseconds);
    return 1.0;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
