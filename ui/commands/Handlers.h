#pragma once

#include <juce_core/juce_core.h>

// What the rows of the command table call, beside the members of CommandsCls. They are defined in this folder, or
// where the window is that they open.
namespace Handlers
{
bool showAbout();
bool editControllerParameters();
bool showSettings();
bool editToolTable();
bool transformProgram();
bool shiftProgram();
bool scaleProgram();
bool rotateProgram();
bool mirrorProgram();
bool fitProgram();
bool warpProgram();

// Rows of FormatTable.cpp: they ask for options first.
bool importDxf (const juce::File& file, const juce::String&);
bool importPlot (const juce::File& file, const juce::String&);
bool importSvg (const juce::File& file, const juce::String&);
bool exportDxf (const juce::File& target);
bool exportCsv (const juce::File& target);
bool importImage (const juce::File& file, const juce::String&);
bool importGerber (const juce::File& file, const juce::String&);
bool importDrill (const juce::File& file, const juce::String&);
}
