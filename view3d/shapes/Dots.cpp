/*
 * Turns the settings of an axis group into coloured dots for its axes, travel limits and grid, and
 * two corners into a box. The Build methods work out the limits in scene coordinates, collect dots
 * line by line in a list and pass it to Set, which replaces the previous buffer. DrawAt then only
 * places and draws that buffer, so changed settings show after the next Build call. The dots of a
 * line are limited in number by widening their spacing.
 */
#include "view3d/shapes/Dots.h"

#include "settings/Settings.h"

using namespace juce::gl;

namespace
{
constexpr double mostDots = 20000;  // a line
constexpr double mostColumns = 400; // a grid
constexpr double defaultSpan = 501; // to each side, where there are no limits

struct Span
{
    double low, high;
};

// Limits of an axis in the scene.
Span limitsOf (const SettingsStruct& s, int axis)
{
    // The origin isn't in these values yet: planeLimits adds it for the first two axes, its
    // callers add it for the third.
    return {s.motionLimitNeg[axis], s.motionLimitPos[axis]};
}

// The first two axes of a group span its plane: they need some size.
void planeLimits (const SettingsStruct& s, int group, Span& x, Span& y)
{
    const int axis = 3 * group;
    x = limitsOf (s, axis);
    y = limitsOf (s, axis + 1);
    // Four zeros count as no limits at all and give both axes the default. Otherwise an axis gets
    // it only if its limits are reversed.
    const bool none = x.low == 0 && x.high == 0 && y.low == 0 && y.high == 0;
    for (auto* span : {&x, &y})
        if (none || span->low > span->high)
            *span = {-defaultSpan, defaultSpan};
    // Comes after the defaults, so these lie around the origin too: with an origin of 100 they
    // reach from -401 to 601.
    for (auto [span, i] : {std::pair{&x, axis}, std::pair{&y, axis + 1}})
    {
        span->low += s.ui3DAxisOrigin[i];
        span->high += s.ui3DAxisOrigin[i];
    }
}

VECTOR originOf (const SettingsStruct& s, int group)
{
    return VECTOR (s.ui3DAxisOrigin + 3 * group);
}

// Coarser steps for larger spans, then a whole multiple of the step if there would still be too
// many columns. A span of 500000 starts with 500 and needs ceil (2.5) = 3 times that: 1500, or
// about 334 columns. The lower bound of 1 keeps a span of 0 from giving a spacing of 0, with which
// the loops of the grid would not advance.
double gridSpacing (double span)
{
    const double spacing = span > 20000 ? 500 : span > 2000 ? 50 : span > 1000 ? 20 : 10;
    return spacing * std::max (1.0, std::ceil (span / (spacing * mostColumns)));
}

// The rectangle between two corners, each side starting at a corner.
void addRectangle (DotList& dots, const VECTOR& low, const VECTOR& high, double z, double spacing, const DotColours& colours)
{
    // Two opposite corners start two sides each; from the far one the lengths are negative and
    // lead back.
    const VECTOR near (low.X, low.Y, z), far (high.X, high.Y, z);
    const double width = high.X - low.X, height = high.Y - low.Y;
    AddDottedLine (dots, near, 0, width, spacing, colours);
    AddDottedLine (dots, near, 1, height, spacing, colours);
    AddDottedLine (dots, far, 0, -width, spacing, colours);
    AddDottedLine (dots, far, 1, -height, spacing, colours);
}

void addBox (DotList& dots, const VECTOR& low, const VECTOR& high, double spacing, const DotColours& colours)
{
    addRectangle (dots, low, high, low.Z, spacing, colours);
    addRectangle (dots, low, high, high.Z, spacing, colours);
    // The four uprights. Without any height each of them is a single dot.
    for (const double x : {low.X, high.X})
        for (const double y : {low.Y, high.Y})
            AddDottedLine (dots, {x, y, low.Z}, 2, high.Z - low.Z, spacing, colours);
}
}

static void addDot (DotList& dots, const VECTOR& p, juce::Colour colour)
{
    dots.emplace_back (static_cast<float> (p.X), static_cast<float> (p.Y), static_cast<float> (p.Z), colour);
}

// The spacing must be above 0. The sign of the length gives the direction.
void AddDottedLine (DotList& dots, const VECTOR& start, int axis, double length, double spacing, const DotColours& colours)
{
    if (! start.IsValid() || ! std::isfinite (length))
        return;
    const auto add = [&] (double along, juce::Colour colour)
    {
        auto p = start;
        p[axis] += along;
        addDot (dots, p, colour);
    };
    const double size = std::fabs (length);
    // A length of 100000 at a spacing of 2 would need 50000 dots: ceil (2.5) = 3 makes the spacing
    // 6. As a whole multiple it keeps the dots on places of the original raster.
    spacing *= std::max (1.0, std::ceil (size / (spacing * mostDots)));
    // Rounded up, so that the last dot of the loop stays short of the end, which gets its own. A
    // length of -25 at a spacing of 10 gives 0, -10, -20 and then -25.
    const int count = static_cast<int> (std::ceil (size / spacing));
    for (int i = 0; i < count; ++i)
        add (std::copysign (i * spacing, length), i % 10 == colours.phase ? colours.second : colours.colour);
    add (length, colours.colour);
}

void AddDottedSegment (DotList& dots, const VECTOR& start, const VECTOR& end, double spacing, const DotColours& colours)
{
    const VECTOR way = end - start;
    const double length = way.Length();
    if (! std::isfinite (length) || length == 0)
        return;
    // Rounds the number of steps and stretches them to fit: a length of 10 at a spacing of 4 gives
    // 3 steps of 3.33. A segment shorter than half the spacing gives 0; the loop with its division
    // is skipped and only the end dot remains.
    const int count = static_cast<int> (std::min (mostDots, std::round (length / spacing)));
    for (int i = 0; i < count; ++i)
        addDot (dots, start + way * (static_cast<double> (i) / count), i % 10 == colours.phase ? colours.second : colours.colour);
    addDot (dots, end, colours.colour);
}

void GLPointsCls::Set (float size, const DotList& dots)
{
    pointSize = size;
    // Runs for an empty list as well, so a build without dots removes the old picture.
    buffers.clear();
    if (! dots.empty())
        buffers.push_back (GLBufferStruct::Create (GL_POINTS, dots));
}

void GLPointsCls::BuildAxes (const SettingsStruct& s, int group)
{
    constexpr double length = 500;
    const juce::Colour colour (s.ui3DColorAxes);
    DotList dots;
    for (int i = 0; i < 3; ++i)
        if (s.ui3DAxisEnabled[3 * group + i] != 0)
            AddDottedLine (dots, originOf (s, group), i, length, 1, {colour, colour});
    Set (static_cast<float> (s.ui3DAxisThickness), dots);
}

void GLPointsCls::BuildLimits (const SettingsStruct& s, int group)
{
    constexpr double spacing = 2.5;
    Span x, y;
    planeLimits (s, group, x, y);
    const auto origin = originOf (s, group);
    const auto z = limitsOf (s, 3 * group + 2);
    // The third axis may have its limits in either order. It gets no default: two zeros give a
    // flat box at the height of the origin.
    const VECTOR low (x.low, y.low, std::min (z.low, z.high) + origin.Z),
        high (x.high, y.high, std::max (z.low, z.high) + origin.Z);

    const juce::Colour colour (s.ui3DColorLimits);
    DotList dots;
    // The ruler: every tenth dot has the full colour, one for each 25 units unless the line was
    // too long for the spacing.
    addRectangle (dots, low, high, origin.Z, spacing, {colour.darker (0.5f), colour});
    addBox (dots, low, high, spacing, {colour, colour});
    Set (static_cast<float> (s.ui3DAxisThickness), dots);
}

/*  Columns of dots, counted from the axes so that they lie at multiples of the spacing; every tenth row and column is dark:

              upper half   : | : : :        (dots upwards from 0)
              lower half   : | : : :        (dots downwards from the first below 0)
*/
void GLPointsCls::BuildGrid (const SettingsStruct& s, int group)
{
    Span x, y;
    planeLimits (s, group, x, y);
    const auto zLimits = limitsOf (s, 3 * group + 2);
    const double z = originOf (s, group).Z + std::min (zLimits.low, zLimits.high);
    const double spacing = gridSpacing (std::max (x.high - x.low, y.high - y.low));
    const juce::Colour base (s.ui3DColorGrid), dark = base.darker (0.6f);

    DotList dots;
    const auto addColumns = [&] (double firstY, double length, int phase)
    {
        // In a tenth column both colours are dark, elsewhere only the dots of the tenth rows. No
        // column is longer than about 400 spacings, so AddDottedLine doesn't widen them and the
        // rows stay aligned.
        const auto addColumn = [&] (double atX, int number) {
            AddDottedLine (dots, {atX, firstY, z}, 1, length, spacing, {number % 10 == 0 ? dark : base, dark, phase});
        };
        const double right = std::max (x.low, 0.0);
        for (int i = 0; right + i * spacing < x.high; ++i)
            addColumn (right + i * spacing, i);
        // Starts one spacing to the left, as column 0 belongs to the right half; hence the number
        // i + 1.
        const double left = std::min (x.high, -spacing);
        for (int i = 0; left - i * spacing > x.low; ++i)
            addColumn (left - i * spacing, i + 1);
    };
    if (y.high > 0)
    {
        const double first = std::max (y.low, 0.0);
        addColumns (first, y.high - first, 0);
    }
    if (-spacing > y.low)
    {
        const double first = std::min (y.high, -spacing);
        // The first dot lies one spacing below 0, so the tenth row is at index 9: with a spacing
        // of 10 the dots start at -10 and the tenth is at -100. The length is negative and leads
        // downwards.
        addColumns (first, y.low - first, 9);
    }
    Set (1.4f, dots);
}

void GLPointsCls::BuildExtentsBox (juce::Colour colour, const VECTOR& low, const VECTOR& high)
{
    constexpr double spacing = 2;
    DotList dots;
    // Corners that are all 0 in X and Y, or low ones above the high ones, mean that there is
    // nothing to enclose. The old box goes in either case.
    const bool flat = low.X == 0 && high.X == 0 && low.Y == 0 && high.Y == 0;
    if (! flat && low.X <= high.X && low.Y <= high.Y)
        addBox (dots, low, high, spacing, {colour, colour});
    Set (1.2f, dots);
}

void GLPointsCls::DrawAt (const VECTOR& position, const VECTOR& offset, double angle) const
{
    const MatrixScope matrix;
    glDisable (GL_LIGHTING);
    glPolygonMode (GL_FRONT_AND_BACK, GL_POINT);
    glDotSize (pointSize);
    // Moved before it is turned, so the dots turn about the given position. Only the matrix is put
    // back at the end; lighting, polygon mode and point size stay as set here.
    glTranslate (offset + position);
    glRotated (angle, 0, 0, 1);
    buffers.Draw();
}
