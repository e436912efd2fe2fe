#pragma once

#include <juce_core/juce_core.h>
#include <string_view>

// Whether a text file was damaged by a power cut or a bad disk, which leave zeros in it. The toolkit takes the first zero for the
// end of the text.
bool holdsZeros (std::string_view text);

// The lines of a text file; false when it can't be read. In a damaged file lostLines takes the place of the zeros and of what
// precedes them in their line; the rest is kept.
bool readFileLines (const juce::File& file, juce::StringArray& lines, bool& isDamaged);

// A comment, in formats that have comments.
constexpr const char* lostLines = "; (lost: the file is damaged here)";
