#pragma once

#include "view3d/shapes/Solids.h"
#include "view3d/shapes/Text.h"

struct SettingsStruct;

struct MarkerTool
{
    int number = -1;
    VECTOR offset;
    double diameter = 0, length = 0;

    bool operator== (const MarkerTool& t) const
    {
        return number == t.number && offset == t.offset && diameter == t.diameter && length == t.length;
    }
};

/**
    A tool at a position: its tip as a red cone, above it the body with the tool's number.

    Without the tool's size it is a funnel.
*/
class ToolMarkerCls
{
public:
    /** Orientation of the axis group in radians. */
    ToolMarkerCls (const SettingsStruct& settings, juce::Colour colour, const VECTOR& orientation);

    /** Builds the body and the number anew when the tool is another one. */
    void Update (const SettingsStruct& settings, const MarkerTool& newTool);
    void DrawBody (const VECTOR& groupOffset) const;
    void DrawTip (const VECTOR& groupOffset) const;

    VECTOR base;     // where it stands in the scene
    VECTOR rotation; // degrees about X, Y and Z

private:
    void BuildBody (const SettingsStruct& settings, float& topRadius);
    void Place (const VECTOR& groupOffset, double z) const;

    juce::Colour toolColour, textColour;
    VECTOR orientation; // degrees
    MarkerTool tool;
    ShapeMeshStruct tip, body;
    GLTextCls label, star;
};

/** A stored position. */
class PositionBallCls
{
public:
    explicit PositionBallCls (juce::Colour colour) { ball.BuildSphere (colour, {}, 1.5f); }
    void Draw (const VECTOR& groupOffset, const VECTOR& position) const;

private:
    ShapeMeshStruct ball;
};

class ToolSensorMarkerCls
{
public:
    explicit ToolSensorMarkerCls (const SettingsStruct& settings);
    void Draw (const VECTOR& groupOffset) const;

private:
    VECTOR position, angles; // degrees
    ShapeMeshStruct plate, body;
};

class DiscMarkerCls
{
public:
    explicit DiscMarkerCls (juce::Colour colour);
    void Draw (const VECTOR& position) const;

private:
    ShapeMeshStruct disc;
};

/** Arrows along the shown axes of a group, with their letters. */
class AxisArrowsCls
{
public:
    AxisArrowsCls (const SettingsStruct& settings, int group);
    /** Turned by an angle in degrees about Z. */
    void Draw (const VECTOR& position, const VECTOR& groupOffset, double angle) const;

private:
    struct Arrow
    {
        ShapeMeshStruct shaft, head, ring;
        GLTextCls label;
    };
    std::vector<Arrow> arrows;
};

/** The wire between the two heads of a foam cutter. */
void DrawWireSegment (juce::Colour colour, const VECTOR& from, const VECTOR& to);
