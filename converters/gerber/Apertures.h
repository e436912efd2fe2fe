#pragma once

#include <juce_graphics/juce_graphics.h>
#include <map>
#include <optional>
#include <string>
#include <vector>

// The shapes that a photo plotter draws with. Millimetres, around the middle of the shape.
namespace Gerber
{
using Point = juce::Point<double>;
using Outline = std::vector<Point>; // closed; the first point is not repeated

struct Aperture
{
    enum Kind
    {
        Macro = 1,
        Circle,
        Rectangle,
        Oval,
        Polygon
    };
    struct Part
    {
        Outline outline;
        bool adds = true; // else it clears what the parts before have drawn
    };

    int code = -1;
    Kind kind = Circle;
    std::vector<Part> flash; // a pad
    Outline hole;            // in a pad; empty: none
    Outline draw;            // what is drawn along a track; empty: it can't draw one
};

struct Drawing // what all apertures of a file have in common
{
    double tolerance = 0.05; // mm that a chord may be off a circle
    double mmPerUnit = 1;    // of the file
};

// Whatever a file says
constexpr int mostPoints = 100000; // of an outline
constexpr double largest = 10000;  // mm; no board is as large

// Without a value where the modifiers don't make such a shape: C, R, O or P.
std::optional<Aperture> makeAperture (char shape, const std::vector<double>& modifiers, const Drawing& drawing);

// A shape that the file itself describes, by statements. Modifiers may be missing (NaN).
std::optional<Aperture> makeMacroAperture (const std::vector<std::string>& statements, std::vector<double> modifiers,
                                           const Drawing& drawing);

Outline makeCircle (Point centre, double radius, double tolerance);
// A plain decimal number, or nothing at all, which is 0; NaN for anything else.
double parseNumber (const std::string& text);
}
