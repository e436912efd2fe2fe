#pragma once

#include "view3d/shapes/Buffers.h"

struct SettingsStruct;

using DotList = std::vector<ColorVertexStruct>;

struct DotColours
{
    juce::Colour colour;
    juce::Colour second; // of every tenth dot
    int phase = 0;       // the first of these
};

/**
    Dots from the start along an axis (0 to 2), and one at the end. A line with too many dots gets a multiple of the spacing;
    one without a finite length gets none.
*/
void AddDottedLine (DotList& dots, const VECTOR& start, int axis, double length, double spacing, const DotColours& colours);
/** Evenly from point to point, about as far apart as the spacing; none when both are the same. */
void AddDottedSegment (DotList& dots, const VECTOR& start, const VECTOR& end, double spacing, const DotColours& colours);

/** Dotted lines, grids and boxes. Groups are 0 for XYZ, 1 for ABC and 2 for UVW. */
class GLPointsCls
{
public:
    void BuildAxes (const SettingsStruct& settings, int group);
    /** The travel limits, with a ruler at the height of the origin. */
    void BuildLimits (const SettingsStruct& settings, int group);
    void BuildGrid (const SettingsStruct& settings, int group);
    void BuildExtentsBox (juce::Colour colour, const VECTOR& low, const VECTOR& high);
    void Clear() { buffers.clear(); }

    void Draw (const VECTOR& offset) const { DrawAt ({}, offset, 0); }
    /** Turned by an angle in degrees about Z. */
    void DrawAt (const VECTOR& position, const VECTOR& offset, double angle) const;

private:
    void Set (float size, const DotList& dots);

    float pointSize = 1;
    GLBufferList buffers;
};
