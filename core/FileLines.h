#pragma once

#include <juce_core/juce_core.h>
#include <string_view>

// A power cut or a bad disk leaves zeros in a text file. They would end the text for the toolkit, and a number for everybody.
bool holdsZeros (std::string_view text);

// The lines of a text file; false when it can't be read. Zeros cost the lines that they stand in, not all behind them, and
// lostLines stands there.
bool readFileLines (const juce::File& file, juce::StringArray& lines, bool& isDamaged);

// A comment to those who have such.
constexpr const char* lostLines = "; (lost: the file is damaged here)";
