/*
 * Turns the characters of a line into numbers, and numbers into integers or text. ReadNumberValue
 * takes any operand: its first character leads to a sign, a bracket, a parameter, a function or a
 * literal, and the result then goes through one rule for NaN and infinity. ReadNumber handles
 * plain literals, and the integer readers add the tolerance of WholeNumber. The readers share
 * `position`, which stands behind the number after success.
 */
#include "interpreter/read/Numbers.h"

#include "interpreter/read/Characters.h"
#include "interpreter/read/LineReader.h"

#include <limits>

namespace Interpreter
{

bool RoundToInt (double value, int& result)
{
    const double rounded = std::round (value);
    // Tested before the cast, which is undefined for values out of range. NaN fails the
    // comparison, and so does -2147483648, as its size is above the largest int.
    const bool fits = std::abs (rounded) <= std::numeric_limits<int>::max();
    result = fits ? (int) rounded : 0;
    return fits;
}

bool WholeNumber (double value, int& result)
{
    // Calculation leaves small errors, so 2.99995 and 3.00005 both give 3, while 2.5 is refused.
    // For NaN and infinity the fraction is NaN, which fails both tests.
    const double below = std::floor (value), fraction = value - below;
    if (fraction > 0.9999)
        return RoundToInt (below + 1.0, result);
    result = 0;
    return fraction <= 0.0001 && RoundToInt (below, result);
}

uint32_t RoundToBits (double value)
{
    const double rounded = std::round (value);
    // The way through 64 bits keeps the bit pattern of negative numbers: -1 becomes FFFFFFFF. NaN
    // fails the comparison and gives 0.
    return std::abs (rounded) < 9.2e18 ? (uint32_t) (int64_t) rounded : 0;
}

// With form 0, -0.2 rounds to negative zero; adding 0.0 makes it a plain 0, so no "-0" gets into
// the text.
void AppendValue (std::string& text, double value, int displayForm, NumberStyle style)
{
    const bool forNames = style == NumberStyle::ForNames;
    constexpr int mostDecimals = 30;
    char digits[400];
    if (! std::isfinite (value))
        text += forNames ? "NAN" : "######";
    else if (displayForm == -2)
    {
        snprintf (digits, sizeof (digits), "%02X", RoundToBits (value));
        text += digits;
    }
    else if (displayForm == 0)
        text += formatFixed (std::round (value) + 0.0, 0, false);
    else
    {
        // Form 45 is cut to 30 decimals; -1, no form given, takes the style's number.
        const int decimals = displayForm > 0 ? std::min (displayForm, mostDecimals) : forNames ? 3 : 6;
        text += formatFixed (value, decimals, ! forNames);
    }
}

// ---- Literals ----

int LineReaderCls::ReadNumber (double& value)
{
    static constexpr double powersOfTen[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10,
                                             1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21};
    const char* start = text + position;
    const char* c = start;
    const bool negative = *c == '-';
    if (*c == '-' || *c == '+')
        c++;

    // Up to 15 digits the quotient of two exact numbers is the nearest double.
    uint64_t digits = 0;
    int count = 0, decimals = 0;
    const char* firstDigit = c;
    // A very long number may wrap around here, which does no harm: above 15 digits this sum isn't
    // used.
    for (; IsDigit (*c); c++, count++)
        digits = digits * 10 + (uint64_t) (*c - '0');
    if (*c == '.')
        for (c++; IsDigit (*c); c++, count++, decimals++)
            digits = digits * 10 + (uint64_t) (*c - '0');
    if (count == 0)
        return Fail ("ReadNumber", "Invalid number %s", "");

    // For -1.25 the digits are 125 with two decimals, so the value is -(125 / 100).
    if (count <= 15)
        value = negative ? -((double) digits / powersOfTen[decimals]) : (double) digits / powersOfTen[decimals];
    else
    {
        // The copy ends before any exponent, so that parseDecimal sees the same characters as the
        // loops above.
        const double size = parseDecimal (std::string (firstDigit, c).c_str());
        value = negative ? -size : size;
    }
    position += (int) (c - start);

    // The exponent isn't applied: 1.5E-05 reads as 1.5, `position` stays at the E, and only the
    // start of the number is noted.
    if (ToUpper (*c) == 'E' && (c[1] == '-' || c[1] == '+') && IsDigit (c[2]))
        exponentStart = (int) (start - text);
    return 0;
}

int LineReaderCls::ReadInteger (int& value)
{
    double number = 0.0;
    if (ReadNumber (number) != 0)
        return Trace ("ReadInteger");
    return WholeNumber (number, value) ? 0 : Fail ("ReadInteger", "Invalid number %s", "");
}

int LineReaderCls::ReadHex (int& value)
{
    uint32_t bits = 0;
    const int start = position;
    // More than eight digits push the first ones out; FFFFFFFF gives -1.
    for (; IsDigit (text[position]) || (ToUpper (text[position]) >= 'A' && ToUpper (text[position]) <= 'F'); position++)
        bits = bits << 4 | (uint32_t) (IsDigit (text[position]) ? text[position] - '0' : ToUpper (text[position]) - 'A' + 10);
    value = (int) bits;
    return position > start ? 0 : Fail ("ReadHex", "Invalid number %s", "");
}

int LineReaderCls::ReadBin (int& value)
{
    uint32_t bits = 0;
    const int start = position;
    // Stops at the first other character: from 102 it takes 10, which is 2, and leaves the last
    // digit unread.
    for (; text[position] == '0' || text[position] == '1'; position++)
        bits = bits << 1 | (uint32_t) (text[position] - '0');
    value = (int) bits;
    return position > start ? 0 : Fail ("ReadBin", "Invalid number %s", "");
}

// ---- Operands ----

int LineReaderCls::ReadNumberValue (double& value, bool checkFinite, bool nonFiniteToZero)
{
    SkipBlanks();
    const char c = text[position], next = c != 0 ? text[position + 1] : (char) 0;
    if (c == 0)
        return Fail ("ReadNumberValue", "Unexpected end of line");

    int failed;
    // A sign before anything but a digit or point is handled here, as in -[1+2] or -#3; -5 and -.5
    // go to ReadNumber with their sign.
    if ((c == '+' || c == '-') && next != 0 && next != '.' && ! IsDigit (next))
    {
        position++;
        failed = ReadNumberValue (value, checkFinite, nonFiniteToZero);
        if (c == '-')
            value = -value;
    }
    else if (c == '[')
        failed = ReadExpression (value, checkFinite, nonFiniteToZero);
    else if (c == '#')
    {
        int elementIndex, displayForm;
        failed = ReadParameter (value, elementIndex, displayForm, false);
    }
    else if (IsLetter (c))
        failed = ReadFunction (value);
    else
        failed = ReadNumber (value);
    if (failed != 0)
        return Trace ("ReadNumberValue");

    if (! checkFinite || std::isfinite (value))
        return 0;
    // Without a machine to feed, NaN may go on, since a check of the program lacks measured
    // values.
    if (FeedsMachine() && ! options.tolerateNonFinite)
        return Fail ("ReadNumberValue", "Invalid number %s", std::isnan (value) ? "'NAN'" : "'INF'");
    if (nonFiniteToZero)
        value = 0.0;
    return 0;
}

int LineReaderCls::ReadIntegerValue (int& value)
{
    double number = 0.0;
    if (ReadNumberValue (number, true, false) != 0)
        return Trace ("ReadIntegerValue");
    // -1 lets callers that need a number from 0 up refuse it, as the parameter functions do.
    if (options.tolerateNonFinite && ! std::isfinite (number))
    {
        value = -1;
        return 0;
    }
    return WholeNumber (number, value) ? 0 : Fail ("ReadIntegerValue", "Invalid number %s", "");
}

} // namespace Interpreter
