/*
 * Draws horizontal JUCE tab bars and leaves upright ones to LookAndFeel_V3. For the bar, a line is
 * stroked that breaks off at the front tab's target bounds; for the front button, a shape is
 * built, filled and stroked that closes this gap. Both take their coordinates from a Geometry, so
 * a change to one side needs the same change on the other. Everything is laid out as for tabs
 * above a page and flipped as a last step for tabs below it.
 */
#include "settings/Settings.h"
#include "ui/widgets/LookAndFeel.h"

// Only the front tab has a shape. Its feet curve into a line along the bar, so that tab and page read as one surface:
//
//              (c, c + ...)  .-----------.
//                            |   front   |
//      (c, H) .-------------'             '---------------.  base line
//             |                 page                      |
//
// The bar draws the line, the tab draws itself and the two feet. Tabs below a page are the same, upside down.
namespace
{
constexpr float quarter = juce::MathConstants<float>::halfPi;

// Built anew for each drawing, so changed settings count from the next paint. A radius above 0
// chooses the curved form, whose base line lies one radius from the bar's edge; otherwise that
// distance is gap.
struct Geometry
{
    Geometry()
    {
        const auto& settings = Settings();
        line = settings.uiOutlineThick;
        radius = settings.uiOutlineRadiusSmall;
        gap = float (settings.uiGap2) + line;
    }

    float line, radius, gap;
    // A stroke is centred on its path, so an inset of half the line keeps its full thickness
    // inside the bounds.
    float half() const { return line / 2; }
    float cornerRadius() const { return radius / 6 * 2.5f; }
};

bool isSideways (const juce::TabbedButtonBar& bar)
{
    return bar.isVertical();
}

bool isAtTop (const juce::TabbedButtonBar& bar)
{
    return bar.getOrientation() == juce::TabbedButtonBar::TabsAtTop;
}

// Angles count quarter turns clockwise from the top: 1 is right, 2 bottom, 3 left, 4 the top
// again. Where from is larger than to, the arc runs anticlockwise, as the feet need it.
void addArc (juce::Path& path, float x, float y, float radius, float from, float to)
{
    path.addCentredArc (x, y, radius, radius, 0, from * quarter, to * quarter);
}

void addRoundTab (juce::Path& path, float width, float height, bool first, const Geometry& geometry)
{
    const float c = geometry.half(), r = geometry.radius, corner = geometry.cornerRadius();
    const float base = height + c - r;
    const float right = width + c - r;
    if (first)
    {
        path.startNewSubPath (c, height + c);
        path.lineTo (c, c + r);
        addArc (path, c + r, c + r, r, 3, 4);
    }
    else
    {
        path.startNewSubPath (c, base);
        addArc (path, c, base - r, r, 2, 1);
        path.lineTo (c + r, c + corner);
        addArc (path, c + r + corner, c + corner, corner, 3, 4);
    }
    path.lineTo (right - corner, c);
    addArc (path, right - corner, c + corner, corner, 0, 1);
    path.lineTo (right, base - r);
    addArc (path, right + r, base - r, r, 3, 2);
}

void addSquareTab (juce::Path& path, float width, float height, const Geometry& geometry)
{
    const float c = geometry.half();
    const float base = height + c - geometry.gap;
    path.startNewSubPath (c, base);
    path.lineTo (c, c);
    path.lineTo (width - c, c);
    path.lineTo (width - c, base);
}

juce::AffineTransform upsideDown (float height)
{
    return juce::AffineTransform::verticalFlip (height);
}

// tabOutlineColourId serves as the fill here, and frontOutlineColourId as the line.
void fillAndStroke (juce::Graphics& g, const juce::TabbedButtonBar& bar, const juce::Path& path)
{
    g.setColour (bar.findColour (juce::TabbedButtonBar::tabOutlineColourId));
    g.fillPath (path);
    g.setColour (bar.findColour (juce::TabbedButtonBar::frontOutlineColourId));
    g.strokePath (path, juce::PathStrokeType (Settings().uiOutlineThick));
}
}

// Neighbours overlap by two radii, which makes room for the feet: radius 6 gives 12, and so a best
// width of 82.
int MyLookAndFeel::getTabButtonOverlap (int)
{
    return int (2 * Geometry().radius);
}

int MyLookAndFeel::getTabButtonBestWidth (juce::TabBarButton&, int tabDepth)
{
    return getTabButtonOverlap (tabDepth) + 70;
}

juce::Font MyLookAndFeel::getTabButtonFont (juce::TabBarButton&, float height)
{
    return makeFont (0.5f * height);
}

void MyLookAndFeel::drawTabButton (juce::TabBarButton& button, juce::Graphics& g, bool mouseOver, bool down)
{
    if (isSideways (button.getTabbedButtonBar()))
    {
        juce::LookAndFeel_V3::drawTabButton (button, g, mouseOver, down);
        return;
    }
    if (button.getToggleState())
    {
        juce::Path shape;
        createTabButtonShape (button, shape, mouseOver, down);
        fillTabButtonShape (button, g, shape, mouseOver, down);
    }
    drawTabButtonText (button, g, mouseOver, down);
}

void MyLookAndFeel::createTabButtonShape (juce::TabBarButton& button, juce::Path& path, bool, bool)
{
    const auto& bar = button.getTabbedButtonBar();
    const auto area = button.getLocalBounds().toFloat();
    // JUCE also uses this shape to hit-test a tab, so one in the back gets its whole rectangle
    // although drawTabButton paints no shape for it.
    if (! button.getToggleState())
    {
        path.addRectangle (area);
        return;
    }
    if (isSideways (bar))
        return;

    const Geometry geometry;
    if (geometry.radius > 0)
        addRoundTab (path, area.getWidth(), area.getHeight(), button.getIndex() == 0, geometry);
    else
        addSquareTab (path, area.getWidth(), area.getHeight(), geometry);
    if (! isAtTop (bar))
        path.applyTransform (upsideDown (area.getHeight()));
}

void MyLookAndFeel::fillTabButtonShape (juce::TabBarButton& button, juce::Graphics& g, const juce::Path& path, bool, bool)
{
    fillAndStroke (g, button.getTabbedButtonBar(), path);
}

void MyLookAndFeel::drawTabAreaBehindFrontButton (juce::TabbedButtonBar& bar, juce::Graphics& g, int width, int height)
{
    if (isSideways (bar))
    {
        juce::LookAndFeel_V3::drawTabAreaBehindFrontButton (bar, g, width, height);
        return;
    }
    const int front = bar.getCurrentTabIndex();
    const auto* tab = bar.getTabButton (front);
    if (tab == nullptr)
        return;

    const auto gap = bar.getTargetBounds (const_cast<juce::TabBarButton*> (tab)).toFloat();
    const bool gapValid = ! gap.isEmpty();
    const auto w = float (width), h = float (height);
    const Geometry geometry;
    const float c = geometry.half(), r = geometry.radius;

    juce::Path path;
    path.startNewSubPath (c, h + c);
    if (r > 0)
    {
        const float base = h + c - r;
        if (front > 0)
        {
            addArc (path, c + r, h + c, r, 3, 4);
            if (gapValid)
                path.lineTo (c + gap.getX(), base);
        }
        else
            path.lineTo (c, base);
        // A new subpath leaves the front tab's width without a line. If the tab has no valid
        // bounds yet, the line runs on unbroken.
        if (gapValid)
            path.startNewSubPath (gap.getRight(), base);
        path.lineTo (w - c - r, base);
        addArc (path, w - c - r, h + c, r, 0, 1);
    }
    else
    {
        const float base = h + c - geometry.gap;
        path.lineTo (c, base);
        if (front > 0 && gapValid)
            path.lineTo (gap.getX() + 2 * c, base);
        if (gapValid)
            path.startNewSubPath (gap.getRight() - geometry.line, base);
        path.lineTo (w - c, base);
        path.lineTo (w - c, h + c);
    }
    if (! isAtTop (bar))
        path.applyTransform (upsideDown (h));
    fillAndStroke (g, bar, path);
}

void MyLookAndFeel::drawTabButtonText (juce::TabBarButton& button, juce::Graphics& g, bool mouseOver, bool down)
{
    constexpr int baseLineSpace = 6;
    const auto& bar = button.getTabbedButtonBar();
    auto area = button.getTextArea();
    // The font is sized before the area is trimmed. With a height of 30 it is made for 15; after
    // the trimming it would be 12.
    g.setFont (getTabButtonFont (button, float (area.getHeight())));
    if (isAtTop (bar))
        area.removeFromBottom (baseLineSpace);
    else if (! isSideways (bar))
        area.removeFromTop (baseLineSpace);

    const bool bright = button.isFrontTab() || mouseOver || down;
    g.setColour (juce::Colour (Settings().uiColorText).withAlpha (bright ? 1.0f : 0.8f));
    g.drawFittedText (button.getButtonText(), area, juce::Justification::centred, 1);
}
