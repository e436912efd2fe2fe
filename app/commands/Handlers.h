#pragma once

#include <juce_core/juce_core.h>

// What the rows of the command table call, beside the members of CommandsCls. A handler that opens a window is defined next to
// it in ui/, which may include this folder but not the other way round.
namespace Handlers
{
// The operator wants to end the program: asks him about text that he has typed, behind the stop of a machine that runs.
bool leave();
// Ends a run, and switches spindle and coolant off.
void stopMachine();

// Whether the window of this command can open now, or come to the front.
bool mayOpenWindow (int command);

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

// Rows of ImportFormats.cpp: they ask for options first.
bool importDxf (const juce::File& file, const juce::String&);
bool importPlot (const juce::File& file, const juce::String&);
bool importSvg (const juce::File& file, const juce::String&);
bool exportDxf (const juce::File& target);
bool exportCsv (const juce::File& target);
bool importImage (const juce::File& file, const juce::String&);
bool importGerber (const juce::File& file, const juce::String&);
bool importDrill (const juce::File& file, const juce::String&);
}
