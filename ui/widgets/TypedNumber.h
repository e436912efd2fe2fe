#pragma once

#include "core/NumberText.h"
#include "expr/Evaluator.h"

#include <limits>

// A comma counts as a decimal point. ".5" becomes "0.5": a point at the start of an expression would begin a name.
inline juce::String withDecimalPoint (const juce::String& typed)
{
    const auto text = typed.replaceCharacter (',', '.');
    return text.startsWithChar ('.') && juce::CharacterFunctions::isDigit (text[1]) ? "0" + text : text;
}

// The whole text must be a number, else the result is NaN.
inline double typedNumber (const juce::String& text)
{
    auto number = withDecimalPoint (text.trim());
    if (number.startsWithChar ('+'))
        number = number.substring (1).trimStart();
    double value = 0;
    return number.containsAnyOf ("0123456789") && parseDoubleStrict (number, &value) ? value
                                                                                     : std::numeric_limits<double>::quiet_NaN();
}

// The same, but an expression may stand for the number. Several expressions are no number.
inline double typedNumber (const juce::String& text, Kestrovan::ExpressionUtils::Evaluator& evaluator)
{
    const auto expression = withDecimalPoint (text.trim());
    double value = 0;
    if (expression.isNotEmpty() && ! expression.containsChar (';') && evaluator.Evaluate (expression.toStdString(), value))
        return value;
    return typedNumber (expression);
}
