#pragma once

#include "core/NumberText.h"
#include "expr/Evaluator.h"

#include <limits>

// A comma is a point. One that begins an expression would begin a name.
inline juce::String withDecimalPoint (const juce::String& typed)
{
    const auto text = typed.replaceCharacter (',', '.');
    return text.startsWithChar ('.') && juce::CharacterFunctions::isDigit (text[1]) ? "0" + text : text;
}

// What somebody has typed counts as a whole: NaN when any of it doesn't belong to the number.
inline double typedNumber (const juce::String& text)
{
    auto number = withDecimalPoint (text.trim());
    if (number.startsWithChar ('+'))
        number = number.substring (1).trimStart();
    double value = 0;
    return number.containsAnyOf ("0123456789") && parseDoubleStrict (number, &value) ? value
                                                                                     : std::numeric_limits<double>::quiet_NaN();
}

// The same where an expression may stand for the number. Several of them are no number.
inline double typedNumber (const juce::String& text, Kestrovan::ExpressionUtils::Evaluator& evaluator)
{
    const auto expression = withDecimalPoint (text.trim());
    double value = 0;
    if (expression.isNotEmpty() && ! expression.containsChar (';') && evaluator.Evaluate (expression.toStdString(), value))
        return value;
    return typedNumber (expression);
}
