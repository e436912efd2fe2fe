#pragma once

#include <juce_graphics/juce_graphics.h>

// Hue in degrees; saturation, lightness and brightness in percent; red, green and blue 0 to 1.

// HSLuv: hue, saturation and lightness as the eye judges them. HPLuv is its variant for pastel colours.
void hsluvToRgb (double hue, double saturation, double lightness, double* red, double* green, double* blue);
void rgbToHsluv (double red, double green, double blue, double* hue, double* saturation, double* lightness);
void hpluvToRgb (double hue, double saturation, double lightness, double* red, double* green, double* blue);
void rgbToHpluv (double red, double green, double blue, double* hue, double* saturation, double* lightness);

void colourToHSB (const juce::Colour& colour, double* hue, double* saturation, double* brightness);
void colourToHsluv (const juce::Colour& colour, double* hue, double* saturation, double* lightness);
juce::Colour colourFromHSB (double hue, double saturation, double brightness);
juce::Colour colourFromHsluv (double hue, double saturation, double lightness);

juce::Colour rotateColourHue (const juce::Colour& colour, double degrees);
juce::Colour scaleColourSaturation (const juce::Colour& colour, double factor);
juce::Colour scaleColourLightness (const juce::Colour& colour, double factor);

bool isDark (const juce::Colour& background);

// For text on a background; the amount is in points of lightness.
juce::Colour contrastColourFor (const juce::Colour& background, double amount);
juce::Colour contrastColourForSettings (const juce::Colour& background, double amount); // more colourful

juce::String hueToName (float hue); // 0 to 1
juce::String colourToName (const juce::Colour& colour);
// True for an exact match with a named colour.
bool colourToNearestName (const juce::Colour& colour, juce::String& name, juce::String& group);
