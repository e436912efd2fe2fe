#pragma once

#include <juce_core/juce_core.h>

// The lines of a text file; false when it can't be read. A power cut or a bad disk leaves zeros: they cost the lines that they
// stand in, not all behind them, and lostLines stands there.
bool readFileLines (const juce::File& file, juce::StringArray& lines, bool& isDamaged);

// A comment to those who have such.
constexpr const char* lostLines = "; (lost: the file is damaged here)";
