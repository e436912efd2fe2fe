#pragma once

#include "core/NumberText.h"

#include <limits>

// What somebody has typed counts as a whole: NaN when any of it doesn't belong to the number. A comma is a point.
inline double typedNumber (const juce::String& text)
{
    auto number = text.trim().replaceCharacter (',', '.');
    if (number.startsWithChar ('+'))
        number = number.substring (1).trimStart();
    double value = 0;
    return number.containsAnyOf ("0123456789") && parseDoubleStrict (number, &value) ? value
                                                                                     : std::numeric_limits<double>::quiet_NaN();
}
