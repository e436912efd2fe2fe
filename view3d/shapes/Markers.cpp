/*
 * Builds small solid markers from cylinders and text: the tool with its tip, the tool sensor, a
 * disc and the arrows of the axes. Meshes are made in the constructors around a local origin or
 * the axis origin, and the Draw methods place them under a saved matrix. The tool's body and label
 * are the exception: Update makes them again when the tool differs. The Draw methods change GL
 * state such as the depth test and don't put it back.
 */
#include "view3d/shapes/Markers.h"

#include "core/Axis.h"
#include "settings/Settings.h"

using namespace juce::gl;

namespace
{
constexpr int segments = 18;
constexpr double tipHeight = 2;

VECTOR degrees (const VECTOR& radians)
{
    return radians * (180.0 / juce::MathConstants<double>::pi);
}

// Weighs the channels by how bright they look: pure green gives 150 and gets black text, pure red
// gives 77 and gets white.
juce::Colour readableOn (juce::Colour c)
{
    const double brightness = 0.3 * c.getRed() + 0.59 * c.getGreen() + 0.11 * c.getBlue();
    return brightness <= 128 ? juce::Colours::white : juce::Colours::black;
}
}

ToolMarkerCls::ToolMarkerCls (const SettingsStruct& s, juce::Colour colour, const VECTOR& radians)
    : toolColour (colour), textColour (readableOn (colour)), orientation (degrees (radians))
{
    // A cone with its point at the local origin, widening upwards to a radius of 0.5. The body
    // starts above it.
    tip.BuildCylinder ({}, ShapeMeshStruct::Closed, tipHeight, 0, 0.5f, 2, juce::Colours::red, segments);
    float topRadius;
    BuildBody (s, topRadius);
    star.SetText ("*", {}, juce::Colour (s.ui3DColorToolpathCompleted), 1.5f, 1);
}

// Also hands back the radius at the top, from which Update sizes the label.
void ToolMarkerCls::BuildBody (const SettingsStruct& s, float& topRadius)
{
    constexpr double smallestDiameter = 0.1, smallestRadius = 0.5;
    float bottomRadius = smallestRadius;
    topRadius = static_cast<float> (s.ui3DToolHolderDia);
    // A diameter that is missing, tiny or not finite keeps the narrow bottom and the holder's top,
    // which makes a taper. Otherwise the body is straight: a diameter of 6 gives a radius of 3,
    // one below 1 gives 0.5.
    if (std::isfinite (tool.diameter) && tool.diameter >= smallestDiameter)
        topRadius = bottomRadius = static_cast<float> (tool.diameter < 1 ? smallestRadius : tool.diameter / 2);

    // Grows with the length while the base sinks by as much, so the top stays at the holder
    // length. With a holder of 40 and a length of 30 the body reaches from -28 to 40. A negative
    // length only raises it: -5 gives 7 to 45.
    const double height = s.ui3DToolHolderLen - tipHeight + std::max (tool.length, 0.0);
    if (height > 0)
        body.BuildCylinder ({0.0, 0.0, tipHeight - tool.length}, ShapeMeshStruct::Closed, static_cast<float> (height),
                            bottomRadius, topRadius, 2, toolColour, segments);
    else
        body.Clear();
}

void ToolMarkerCls::Update (const SettingsStruct& s, const MarkerTool& newTool)
{
    // Spares the meshes on repeated calls. Changed settings alone don't get past this either.
    if (newTool == tool)
        return;
    tool = newTool;
    float size;
    BuildBody (s, size);

    const juce::String text (tool.number);
    // Longer numbers shrink to fit the top: three characters get half the size, four a third.
    if (text.length() > 2)
        size /= static_cast<float> (text.length() - 1);
    constexpr double gap = 0.03;
    // Follows the top of the body, also where a negative length has raised it: 45.03 for a holder
    // of 40 and a length of -5.
    label.SetText (text, {0.0, 0.0, s.ui3DToolHolderLen + std::max (-tool.length, 0.0) + gap}, textColour, size, 1);
}

// Multiplies the current matrix, so the caller needs a MatrixScope around it. The orientation acts
// on the mesh first, the rotation after it.
void ToolMarkerCls::Place (const VECTOR& groupOffset, double z) const
{
    glTranslate (groupOffset + base + VECTOR (-tool.offset.X, -tool.offset.Y, z));
    glRotate (rotation);
    glRotate (orientation);
    glEnable (GL_DEPTH_TEST);
}

// A body with a length reaches from the tip up to the holder, which stays.
void ToolMarkerCls::DrawBody (const VECTOR& groupOffset) const
{
    const MatrixScope matrix;
    // With a length the mesh itself already hangs down to the tip, and a shift by the offset would
    // count it twice. Without one the whole body moves down instead.
    Place (groupOffset, tool.length == 0 ? -tool.offset.Z : 0);
    body.Draw();
    // The label comes after the body and without the depth test, so nothing drawn before hides it.
    glDisable (GL_DEPTH_TEST);
    label.Draw();
}

void ToolMarkerCls::DrawTip (const VECTOR& groupOffset) const
{
    const MatrixScope matrix;
    Place (groupOffset, -tool.offset.Z);
    tip.Draw();
    glDisable (GL_DEPTH_TEST);
    star.Draw();
}

void PositionBallCls::Draw (const VECTOR& groupOffset, const VECTOR& position) const
{
    const MatrixScope matrix;
    glTranslate (groupOffset + position);
    glEnable (GL_DEPTH_TEST);
    ball.Draw();
}

ToolSensorMarkerCls::ToolSensorMarkerCls (const SettingsStruct& s)
    : position (VECTOR (s.tooloffSensorPos) + VECTOR (s.ui3DAxisOrigin)), angles (degrees (VECTOR (s.ui3DAxisOrientation)))
{
    const juce::Colour colour (s.ui3DColorPositionToolSen);
    // The plate's upper face lies at the sensor position; the wider body continues below it from
    // -1 to -5.
    plate.BuildCylinder ({0.0, 0.0, -1.0}, ShapeMeshStruct::Closed, 1, 2.5f, 2.5f, 2, colour, segments);
    body.BuildCylinder ({0.0, 0.0, -5.0}, ShapeMeshStruct::Closed, 4, 5, 5, 2, colour, segments);
}

void ToolSensorMarkerCls::Draw (const VECTOR& groupOffset) const
{
    const MatrixScope matrix;
    glTranslate (groupOffset + position);
    glRotate (angles);
    glEnable (GL_DEPTH_TEST);
    body.Draw();
    plate.Draw();
}

DiscMarkerCls::DiscMarkerCls (juce::Colour colour)
{
    disc.BuildCylinder ({0.0, 0.0, -0.5}, ShapeMeshStruct::Closed, 1, 2.5f, 2.5f, 2, colour, segments);
}

void DiscMarkerCls::Draw (const VECTOR& position) const
{
    const MatrixScope matrix;
    glTranslate (position);
    glEnable (GL_DEPTH_TEST);
    disc.Draw();
}

AxisArrowsCls::AxisArrowsCls (const SettingsStruct& s, int group)
{
    constexpr int roundness = 12;
    constexpr double length = 25, headLength = 5.2;
    constexpr float shaftRadius = 1.3f, headRadius = 2.6f;
    const juce::Colour colours[] = {juce::Colours::red, juce::Colours::green, juce::Colours::blue};

    const VECTOR origin (s.ui3DAxisOrigin + 3 * group);
    for (int i = 0; i < 3; ++i)
    {
        const int axis = 3 * group + i;
        // An axis that is off gets no arrow, so the index in the list isn't that of the axis.
        if (s.ui3DAxisEnabled[axis] == 0)
            continue;
        const auto along = [&] (double distance)
        {
            auto p = origin;
            p[i] += distance;
            return p;
        };
        Arrow arrow;
        // Ends at 22.1, inside the head, which starts at 19.8, so that no gap shows between them.
        arrow.shaft.BuildCylinder (along (1), ShapeMeshStruct::Closed, 21.1f, shaftRadius, shaftRadius, i, colours[i], roundness);
        arrow.head.BuildCylinder (along (length - headLength), ShapeMeshStruct::Open, 6, headRadius, 0, i, colours[i], roundness);
        // Without height but with two radii this is a flat ring, which closes the open back of the
        // head around the shaft.
        arrow.ring.BuildCylinder (along (length - headLength), ShapeMeshStruct::Open, 0, shaftRadius, headRadius, i, colours[i],
                                  roundness);
        arrow.label.SetText (juce::String::charToString (static_cast<juce::juce_wchar> (axisLetterFromIndex (axis))),
                             along (length + (i == 1 ? 2.5 : 2)), colours[i], 4.5f, 2);
        arrows.push_back (std::move (arrow));
    }
}

void AxisArrowsCls::Draw (const VECTOR& position, const VECTOR& groupOffset, double angle) const
{
    const MatrixScope matrix;
    glTranslate (groupOffset + position);
    // The meshes contain the axis origin, so the angle swings that around the given position too.
    glRotated (angle, 0, 0, 1);
    for (const auto& arrow : arrows)
    {
        arrow.shaft.Draw();
        arrow.head.Draw();
        arrow.ring.Draw();
        arrow.label.Draw();
    }
}

void DrawWireSegment (juce::Colour colour, const VECTOR& from, const VECTOR& to)
{
    glDisable (GL_LIGHTING);
    glPolygonMode (GL_FRONT_AND_BACK, GL_LINE);
    // Set before glBegin, as GL refuses a line width between begin and end.
    glLineSize (1);
    glColor4f (colour.getFloatRed(), colour.getFloatGreen(), colour.getFloatBlue(), colour.getFloatAlpha());
    glBegin (GL_LINES);
    glVertex3d (from.X, from.Y, from.Z);
    glVertex3d (to.X, to.Y, to.Z);
    glEnd();
}
