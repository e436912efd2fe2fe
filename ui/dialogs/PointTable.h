#pragma once

#include "core/Position.h"

#include <juce_gui_basics/juce_gui_basics.h>
#include <optional>

// What the tables of points have in common. Point files and the clipboard hold a point a line, such as X1 Y2 Z0.5, and
// comments behind ";" or "/".
using PointList = std::vector<POSITION>;

// The points with the axes that `wanted` looks for. Nothing when the text holds anything else than comments instead.
std::optional<PointList> readPoints (const juce::String& text, bool (POSITION::*wanted)() const);

// Asks the operator for a file of points. If it holds none, he is told, and the result is empty.
std::optional<PointList> loadPoints (juce::File& lastFile, bool (POSITION::*wanted)() const);

PointList measuredPoints(); // with X, Y and Z, in millimetres

void setUpPointTable (juce::TableListBox& table, const juce::String& columns); // a letter each, numbered from 1
void paintPointRow (juce::Graphics& g, const juce::Component& table, int row, bool selected);
juce::Colour getPointTextColour (const juce::Component& table, bool selected);
