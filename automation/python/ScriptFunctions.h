#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <vector>

// Dialogs and pictures of scripts, known to them by numbers. A number that is none, or no more, finds nothing.
namespace ScriptFunctions
{
std::optional<juce::String> dlgFileOpen (const char* extension); // empty: the operator has chosen none

uint64_t dlgNew (const char* title, int flags, int width, int height);
void dlgAddLabel (uint64_t dialog, const char* text, int x, int y, int width, int height, uint32_t colour);
void dlgAddCheckbox (uint64_t dialog, const char* caption, int value, int x, int y, int width, int height, uint32_t colour);
void dlgAddInput (uint64_t dialog, const char* caption, double value, double lowest, double highest, int decimals, int x, int y,
                  int width, int height, uint32_t colour);
void dlgAddImage (uint64_t dialog, const char* path, int x, int y, int width, int height);
bool dlgShow (uint64_t dialog); // true: closed with OK
double dlgGetValue (uint64_t dialog, int index);
void dlgClose (uint64_t dialog);

uint64_t imageOpen (const char* path); // 0: no picture
void imageClose (uint64_t image);
std::optional<std::vector<int>> imageSize (uint64_t image);
std::optional<std::vector<int>> imageGetPixel (uint64_t image, uint64_t x, uint64_t y);
std::optional<double> imageGetPixelGray (uint64_t image, uint64_t x, uint64_t y);
}
