#pragma once

#include "core/NumberText.h"

#include <cmath>
#include <cstdint>
#include <string>

namespace Interpreter
{

// Conversions of program values to integers. False, and 0, for what has no place in the type.
bool RoundToInt (double value, int& result);  // halves away from zero
bool WholeNumber (double value, int& result); // only within 0.0001 of one
uint32_t RoundToBits (double value);          // the low 32 bits

// Conditions of IF and of O-words; NaN is false.
inline bool IsTrueCondition (double value)
{
    return std::abs (value) > 0.000001;
}

// Operands of logical operators and functions.
inline bool IsTrueValue (double value)
{
    return std::abs (value) >= 1e-13;
}

enum class NumberStyle
{
    ForReading, // six decimals; never with zeros at the end
    ForNames    // three decimals
};
// displayForm: 0 as an integer, -2 as hexadecimal, above 0 with that many decimals, else with those of the style.
void AppendValue (std::string& text, double value, int displayForm, NumberStyle style);

std::string GCodeText (double codeTimesTen); // G33.1
std::string MCodeText (int code);

} // namespace Interpreter
