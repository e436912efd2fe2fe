#pragma once

#include <juce_graphics/juce_graphics.h>

// Reads numbers from an attribute, with blanks and commas around them. The text outlives it.
class SvgCursor
{
public:
    explicit SvgCursor (const char* text) : at (text) {}

    bool Number (double& value);
    bool Flag (bool& value);                    // one character, so that the next may follow at once
    bool Length (double& pixels, double whole); // with a unit; `whole` is what 100% are
    bool Group (double* values, int count);
    char Peek(); // the next character, 0 at the end
    void Skip() { ++at; }

private:
    void SkipSeparators();
    const char* at;
};

// Lengths are in pixels, 96 an inch. What can't be read is 0, no colour, no shape.
double svgLength (const juce::String& text, double whole);
juce::Colour svgColour (const juce::String& text);
juce::AffineTransform svgTransform (const juce::String& text);
juce::Path svgEllipse (double cx, double cy, double rx, double ry);
juce::Path svgPath (const juce::String& data);
