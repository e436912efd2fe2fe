/*
 * Draws the pictures of the measuring dialogs from a small table of vector shapes, in the colours
 * of the current settings. A lookup by name picks the row, then its one panel description is drawn
 * once for each turn, side by side on a transparent image. Nothing drawn is kept here, so each
 * call paints a new image and picks up changed colours.
 */
#include "ui/dialogs/MeasurePictures.h"

#include "settings/Settings.h"

#include <juce_gui_basics/juce_gui_basics.h>

// Every picture is a row of square panels seen from above: the part, where the probe begins and where it goes. The further panels
// are the first one turned, in the order of the choices below the picture.
namespace
{
constexpr float panelSize = 100.0f;
constexpr float panelStep = 110.0f; // that of the choices
// A panel of 100 with a margin of 5 above and below.
constexpr int height = 110;

struct Probe
{
    float x, y;
    float toX, toY; // the same place: no arrow
};

struct Picture
{
    const char* name;
    const char* part; // an SVG path in the panel
    std::vector<Probe> probes;
    // One panel is drawn for each entry. Positive turns run clockwise because y points down.
    std::vector<float> turns; // of the panels, in quarters clockwise
    // The left edge of the first panel. It doesn't follow from the width: a part may reach beyond
    // its panel and need more room.
    float firstX;
    int width;
};

// For an arrow pointing right, `axes` gives right, left, up and down. pictures() copies these
// lists on its first call, so they must be built by then.
const std::vector<float> one = {0}, axes = {0, 2, -1, 1}, corners = {0, 1, 2, 3}, orientations = {0, 1};

const std::vector<Picture>& pictures()
{
    static const std::vector<Probe> around = {{6, 50, 22, 50}, {94, 50, 78, 50}, {50, 6, 50, 22}, {50, 94, 50, 78}};
    static const std::vector<Probe> outwards = {{50, 50, 76, 50}, {50, 50, 24, 50}, {50, 50, 50, 24}, {50, 50, 50, 76}};
    static const std::vector<Probe> tab = {{10, 50, 30, 50}, {90, 50, 70, 50}};
    // The width has to hold the first offset, the steps and the last panel: four panels from 15
    // end at 15 + 3 * 110 + 100 = 445, which leaves 15 of the 460. MeasureSurface reaches from -65
    // to 165 in its single panel, so an offset of 75 puts it between 10 and 240 of 250.
    static const std::vector<Picture> all = {
        {"MeasureAxis", "M60 5 H95 V95 H60 Z", {{20, 50, 52, 50}}, axes, 15, 460},
        {"MeasureAngle", "M66 5 H95 V95 H54 Z", {{16, 28, 54, 28}, {16, 72, 48, 72}}, axes, 15, 460},
        {"MeasureCornerInside", "M5 5 H95 V95 H65 V35 H5 Z", {{32, 68, 58, 68}, {32, 68, 32, 42}}, corners, 15, 460},
        {"MeasureCornerOutside", "M28 28 H72 V72 H28 Z", {{6, 50, 22, 50}, {50, 94, 50, 78}}, corners, 15, 460},
        {"MeasureHole", "M5 5 H95 V95 H5 Z M82 50 A32 32 0 1 0 18 50 A32 32 0 1 0 82 50 Z", outwards, one, 5, 110},
        {"MeasureProtrusion", "M28 28 H72 V72 H28 Z", around, one, 20, 140},
        {"MeasureProtrusion4", "M28 28 H72 V72 H28 Z", around, one, 20, 140},
        {"MeasureSlot", "M5 5 H24 V95 H5 Z M76 5 H95 V95 H76 Z", {{50, 50, 70, 50}, {50, 50, 30, 50}}, orientations, 0, 220},
        {"MeasureTab", "M36 5 H64 V95 H36 Z", tab, orientations, 0, 220},
        {"MeasureTab4", "M36 5 H64 V95 H36 Z", tab, orientations, 0, 220},
        {"MeasureSurfaceHeight", "M5 70 H95 V95 H5 Z M44 5 H56 V24 H44 Z", {{50, 30, 50, 62}}, one, 5, 110},
        {"MeasureSurfaceAngle",
         "M5 15 H95 V85 H5 Z",
         {{50, 50, 50, 50}, {20, 30, 20, 30}, {80, 30, 80, 30}, {20, 70, 20, 70}, {80, 70, 80, 70}},
         one,
         25,
         150},
        {"MeasureSurface",
         "M-65 10 H165 V90 H-65 Z",
         {{-45, 75, 0, 75},
          {5, 75, 50, 75},
          {55, 75, 100, 75},
          {105, 75, 145, 75},
          {145, 75, 145, 35},
          {145, 25, 105, 25},
          {95, 25, 55, 25},
          {45, 25, 5, 25},
          {-5, 25, -45, 25}},
         one,
         75,
         250},
    };
    return all;
}

void drawPanel (juce::Graphics& g, const Picture& picture, const juce::AffineTransform& place)
{
    const auto& settings = Settings();
    auto part = juce::Drawable::parseSVGPath (picture.part);
    // With the even-odd rule a shape inside another is cut out. The circle in MeasureHole would
    // otherwise depend on the direction in which its arcs are drawn.
    part.setUsingNonZeroWinding (false);
    g.setColour (juce::Colour (settings.uiColorOutline));
    g.fillPath (part, place);
    g.setColour (juce::Colour (settings.uiColorText).withAlpha (0.6f));
    g.strokePath (part, juce::PathStrokeType (1.2f), place);

    for (const auto& probe : picture.probes)
    {
        const auto from = juce::Point<float> (probe.x, probe.y).transformedBy (place);
        const auto to = juce::Point<float> (probe.toX, probe.toY).transformedBy (place);
        // An arrow needs a direction, so a probe that stays in place, as in MeasureSurfaceAngle,
        // is only a dot.
        if (from != to)
        {
            juce::Path arrow;
            arrow.addArrow ({from, to}, 2.0f, 9.0f, 9.0f);
            g.setColour (juce::Colour (settings.uiColorText));
            g.fillPath (arrow);
        }
        // The dot is painted after the arrow and covers its tail.
        g.setColour (juce::Colour (settings.uiToolbarColorBtnActive));
        g.fillEllipse (juce::Rectangle<float> (10, 10).withCentre (from));
    }
}
}

juce::Image getMeasurePicture (const juce::String& name)
{
    const auto& all = pictures();
    const auto found =
        std::find_if (all.begin(), all.end(),
                      [&] (const Picture& picture) { return name.equalsIgnoreCase ("data::" + juce::String (picture.name)); });
    // The prefix is part of the comparison, so a bare "MeasureHole" finds nothing.
    if (found == all.end())
        return {};

    juce::Image image (juce::Image::ARGB, found->width, height, true);
    juce::Graphics g (image);
    float x = found->firstX;
    for (const float turn : found->turns)
    {
        // The turn about the panel's centre comes first, then the shift; the other way round the
        // panel would swing out of its place. In the second panel of MeasureAxis, turned by two
        // quarters at x = 125, the probe start (20, 50) goes to (80, 50) and then to (205, 55).
        drawPanel (g, *found,
                   juce::AffineTransform::rotation (turn * juce::MathConstants<float>::halfPi, panelSize / 2, panelSize / 2)
                       .translated (x, 5));
        x += panelStep;
    }
    return image;
}
