/*
 * Turns texts into 32-bit numbers and combines numbers bit by bit. Hex and binary texts share one
 * digit reader, and the logic functions share one fold over their arguments from left to right.
 * Results stay unsigned until they become a double, so none is negative.
 */
#include "expr/Functions.h"

#include "core/StringUtils.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
/** Only the last 32 bits of a long text count. */
std::uint32_t ReadDigits (const FunctionCall& call, const char* digits, unsigned int bitsPerDigit)
{
    // Must come before the loop: the digit lookup gives -1 for other characters, which would set
    // every bit.
    if (! consistsOf (call.Text (0), digits))
        call.Fail ("has invalid characters.");
    std::uint32_t value = 0;
    // For hex "1F" the value goes 0, 1, 31.
    for (char c : call.Text (0))
        value = (value << bitsPerDigit) | static_cast<std::uint32_t> (juce::CharacterFunctions::getHexDigitValue (c));
    return value;
}

template <typename Operation>
std::uint32_t Combine (const FunctionCall& call, Operation operation)
{
    std::uint32_t value = call.Unsigned (0);
    for (size_t i = 1; i < call.Count(); ++i)
        value = operation (value, call.Unsigned (i));
    return value;
}
}

double FnHex (FunctionCall& call)
{
    return ReadDigits (call, "0123456789aAbBcCdDeEfF", 4);
}

double FnBin (FunctionCall& call)
{
    return ReadDigits (call, "01", 1);
}

double FnChr (FunctionCall& call)
{
    std::uint32_t value = 0;
    // "AB" gives 65 * 256 + 66 = 16706. The cast keeps bytes above 127 from spreading their sign
    // bit.
    for (char c : call.Text (0))
        value = (value << 8) | static_cast<unsigned char> (c);
    return value;
}

double FnAnd (FunctionCall& call)
{
    return Combine (call, std::bit_and<std::uint32_t>());
}

double FnOr (FunctionCall& call)
{
    return Combine (call, std::bit_or<std::uint32_t>());
}

double FnXor (FunctionCall& call)
{
    return Combine (call, std::bit_xor<std::uint32_t>());
}

double FnNand (FunctionCall& call)
{
    // Inverted once, after the fold: three ones give 4294967294, where inverting at every step
    // would give 4294967295.
    return ~Combine (call, std::bit_and<std::uint32_t>());
}

double FnNor (FunctionCall& call)
{
    return ~Combine (call, std::bit_or<std::uint32_t>());
}

double FnXnor (FunctionCall& call)
{
    return ~Combine (call, std::bit_xor<std::uint32_t>());
}

} // namespace ExpressionUtils
} // namespace Kestrovan
