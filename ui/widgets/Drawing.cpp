/*
 * Draws rounded boxes, half-open tab frames and single-pixel lines with JUCE graphics. Outlined
 * shapes are first pulled in by half the line thickness, then built as a clockwise path from
 * shared corner helpers; where there is a fill, it is painted before the outline so that the line
 * stays on top. The half-open boxes use the same corners but leave one edge out of the path.
 * drawFrame selects one of these drawings by a style number and takes its gap and line thickness
 * from the settings.
 */
#include "ui/widgets/Drawing.h"

#include "settings/Settings.h"

namespace
{
// JUCE measures arc angles clockwise from the top, so 0 is up, 1 quarter is right, 2 is down and 3
// is left.
constexpr float quarter = juce::MathConstants<float>::halfPi;

// Appends the left and then the right top corner. On a path that already has a line, the first arc
// is joined to its end by a straight line, which forms the left side. With a radius of 0 the
// corners become plain points.
void addTopCorners (juce::Path& path, juce::Rectangle<float> r, float radius)
{
    if (path.isEmpty())
        path.startNewSubPath (r.getX(), r.getY() + radius);
    if (radius > 0)
    {
        path.addCentredArc (r.getX() + radius, r.getY() + radius, radius, radius, 0, 3 * quarter, 4 * quarter);
        path.addCentredArc (r.getRight() - radius, r.getY() + radius, radius, radius, 0, 0, quarter);
    }
    else
    {
        path.lineTo (r.getTopLeft());
        path.lineTo (r.getTopRight());
    }
}

void addBottomCorners (juce::Path& path, juce::Rectangle<float> r, float radius)
{
    // JUCE also counts a path with nothing but a start point as empty, so a start set by the
    // caller is replaced here unless a line has followed it.
    if (path.isEmpty())
        path.startNewSubPath (r.getRight(), r.getBottom() - radius);
    if (radius > 0)
    {
        path.addCentredArc (r.getRight() - radius, r.getBottom() - radius, radius, radius, 0, quarter, 2 * quarter);
        path.addCentredArc (r.getX() + radius, r.getBottom() - radius, radius, radius, 0, 2 * quarter, 3 * quarter);
    }
    else
    {
        path.lineTo (r.getBottomRight());
        path.lineTo (r.getBottomLeft());
    }
}

// The order matters: the bottom corners continue from the top right one, which yields the right
// side, and closing the path adds the left side.
juce::Path makeRounded (juce::Rectangle<float> r, float radius)
{
    juce::Path path;
    addTopCorners (path, r, radius);
    addBottomCorners (path, r, radius);
    path.closeSubPath();
    return path;
}

float limitRadius (juce::Rectangle<int> area, float radius)
{
    // A radius above half the shorter side would make opposite corners overlap. An area of 20 by
    // 10 with a radius of 8 gets 5.
    return juce::jmin (radius, float (area.getWidth()) / 2, float (area.getHeight()) / 2);
}

// So that a line of that thickness lies within the area.
juce::Rectangle<float> insetForLine (juce::Rectangle<int> area, float thickness)
{
    const auto r = area.toFloat();
    // A stroke spreads half its thickness to both sides of the path. An area of 100 by 20 at the
    // origin with thickness 2 becomes 98 by 18 at (1, 1). An area thinner than the line gives size
    // 0, not a negative one.
    return {r.getX() + thickness / 2, r.getY() + thickness / 2, juce::jmax (r.getWidth() - thickness, 0.0f),
            juce::jmax (r.getHeight() - thickness, 0.0f)};
}

void fillAndStroke (juce::Graphics& g, const juce::Path& path, juce::Colour outline, juce::Colour fill, float thickness)
{
    g.setColour (fill);
    g.fillPath (path);
    g.setColour (outline);
    g.strokePath (path, juce::PathStrokeType (thickness));
}
}

void drawRoundedBox (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour outline, juce::Colour fill, float radius,
                     float thickness)
{
    const auto inner = insetForLine (area, thickness);
    if (inner.getHeight() > 0)
        fillAndStroke (g, makeRounded (inner, limitRadius (area, radius)), outline, fill, thickness);
}

void drawRoundedOutline (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour, float radius, float thickness)
{
    g.setColour (colour);
    g.strokePath (makeRounded (insetForLine (area, thickness), limitRadius (area, radius)), juce::PathStrokeType (thickness));
}

void fillRoundedBox (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour, float radius)
{
    g.setColour (colour);
    // Without an outline there is nothing to make room for, so the fill takes the whole area.
    g.fillPath (makeRounded (area.toFloat(), limitRadius (area, radius)));
}

void drawBoxOpenTop (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour outline, juce::Colour fill, float radius,
                     float thickness)
{
    // The top is not inset, so the sides run up to the very edge where the tabs join.
    const auto r = area.toFloat().reduced (thickness / 2, 0).withTrimmedBottom (thickness / 2);
    // The sides exist only where the box is taller than its corners. With y 0, height 30,
    // thickness 2 and radius 6, the bottom lies at 29 and the sides end at 23. Otherwise the path
    // holds the corners alone.
    const bool hasSides = r.getY() < r.getBottom() - radius;

    juce::Path path;
    path.startNewSubPath (r.getTopRight());
    if (hasSides)
        path.lineTo (r.getRight(), r.getBottom() - radius);
    addBottomCorners (path, r, radius);
    if (hasSides)
        path.lineTo (r.getTopLeft());
    // The path stays open, so the stroke leaves out the top edge while the fill still reaches it.
    fillAndStroke (g, path, outline, fill, thickness);
}

void drawBoxOpenBottom (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour outline, juce::Colour fill, float radius,
                        float thickness)
{
    // Mirrors drawBoxOpenTop: here the bottom keeps its full extent and the path runs from bottom
    // left over the top to bottom right.
    const auto r = area.toFloat().reduced (thickness / 2, 0).withTrimmedTop (thickness / 2);
    const bool hasSides = r.getBottom() > r.getY() + radius;

    juce::Path path;
    path.startNewSubPath (r.getBottomLeft());
    if (hasSides)
        path.lineTo (r.getX(), r.getY() + radius);
    addTopCorners (path, r, radius);
    if (hasSides)
        path.lineTo (r.getBottomRight());
    fillAndStroke (g, path, outline, fill, thickness);
}

void drawTopLine (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour)
{
    g.setColour (colour);
    g.drawHorizontalLine (area.getY() + 1, float (area.getX()), float (area.getRight()));
}

void drawBottomLine (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour)
{
    g.setColour (colour);
    // The bottom of a rectangle is exclusive: for y 0 and height 20 this is row 19, the last one
    // inside.
    g.drawHorizontalLine (area.getBottom() - 1, float (area.getX()), float (area.getRight()));
}

void drawLeftLine (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour)
{
    g.setColour (colour);
    g.drawVerticalLine (area.getX() + 1, float (area.getY()), float (area.getBottom()));
}

void drawRightLine (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour)
{
    g.setColour (colour);
    g.drawVerticalLine (area.getRight() - 1, float (area.getY()), float (area.getBottom()));
}

// The gap shortens the plain lines at their start only: side lines begin lower, top and bottom
// lines further right. They ignore `radius` and the outline thickness. FrameNone and unknown
// numbers draw nothing.
void drawFrame (juce::Graphics& g, int style, juce::Rectangle<int> area, juce::Colour outline, juce::Colour fill, float radius)
{
    const auto& settings = Settings();
    const auto below = area.withTrimmedTop (settings.uiGap2);
    const auto beside = area.withTrimmedLeft (settings.uiGap2);
    switch (style)
    {
        case FrameLeft: drawLeftLine (g, below, outline); break;
        case FrameRight: drawRightLine (g, below, outline); break;
        case FrameTop: drawTopLine (g, beside, outline); break;
        case FrameBottom: drawBottomLine (g, beside, outline); break;
        case FrameOutline: drawRoundedOutline (g, area, outline, radius, settings.uiOutlineThick); break;
        case FrameBox: drawRoundedBox (g, area, outline, fill, radius, settings.uiOutlineThick); break;
        default: break;
    }
}
