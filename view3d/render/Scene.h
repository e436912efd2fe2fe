#pragma once

#include "view3d/shapes/Dots.h"
#include "view3d/shapes/History.h"
#include "view3d/shapes/Markers.h"

/** All that stands around the tool path, made from the settings. Groups are 0 for XYZ, 1 for ABC and 2 for UVW. */
struct Scene
{
    explicit Scene (const SettingsStruct& settings);

    GLPointsCls axisLines[3]; // ABC has none
    std::vector<AxisArrowsCls> axisArrows;
    GLPointsCls limitBoxes[3], grids[3];
    GLPointsCls extents[3], feedExtents[3]; // of the program; empty until the path is there
    std::vector<ToolMarkerCls> positionMarkers, selectionMarkers;
    PositionBallCls g28Marker, g30Marker;
    ToolSensorMarkerCls toolSensor;
    ToolpathHistoryCls history;
};

/** The fixed state that all drawing relies on. */
void SetDrawingState();
/** Once for each GL context: they stay fixed to the viewer. */
void SetUpLights (juce::Colour background);
