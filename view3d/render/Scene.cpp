/*
 * Builds the objects drawn around the tool path and sets the fixed-function GL state they are
 * drawn with. The constructor fills arrays and vectors in step, so one group number indexes them
 * all. SetDrawingState covers depth, culling, blending and smoothing, while SetUpLights chooses
 * ambient light from the background and places two lights in eye space.
 */
#include "view3d/render/Scene.h"

#include "settings/Settings.h"

using namespace juce::gl;

Scene::Scene (const SettingsStruct& s)
    : g28Marker (juce::Colour (s.ui3DColorPositionG28)), g30Marker (juce::Colour (s.ui3DColorPositionG30)), toolSensor (s),
      history (s)
{
    for (int group = 0; group < 3; ++group)
    {
        // The skipped entry stays in the array, so group 2 keeps index 2.
        if (group != 1)
            axisLines[group].BuildAxes (s, group);
        axisArrows.emplace_back (s, group);
        limitBoxes[group].BuildLimits (s, group);
        grids[group].BuildGrid (s, group);
        // Each group has three consecutive values; group 2 starts at entry 6.
        const VECTOR orientation (s.ui3DAxisOrientation + 3 * group);
        positionMarkers.emplace_back (s, juce::Colour (s.ui3DColorPositionPos), orientation);
        selectionMarkers.emplace_back (s, juce::Colour (s.ui3DColorPositionSim), orientation);
    }
}

void SetDrawingState()
{
    glEnable (GL_DEPTH_TEST);
    glDepthFunc (GL_LESS);
    glClearDepth (1);
    glDepthMask (GL_TRUE);

    glEnable (GL_CULL_FACE);
    glFrontFace (GL_CCW);
    glCullFace (GL_BACK);
    glEnable (GL_BLEND);
    glBlendFunc (GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // The current glColor now supplies the ambient and diffuse material, so lit shapes take the
    // colour they are drawn with. Specular and shininess still come from SetUpLights.
    glEnable (GL_COLOR_MATERIAL);
    glColorMaterial (GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glPolygonMode (GL_FRONT, GL_FILL);
    glLineWidth (1);
    glEnable (GL_PROGRAM_POINT_SIZE);
    glPointSize (1);
    glShadeModel (GL_SMOOTH);
    for (const GLenum hint : {GL_PERSPECTIVE_CORRECTION_HINT, GL_POINT_SMOOTH_HINT, GL_LINE_SMOOTH_HINT, GL_POLYGON_SMOOTH_HINT})
        glHint (hint, GL_NICEST);
    glSwitchOff ({GL_POINT_SMOOTH, GL_LINE_SMOOTH, GL_POLYGON_SMOOTH});
    glEnable (GL_MULTISAMPLE);
}

void SetUpLights (juce::Colour background)
{
    // Weighted brightness from 0 to 255. A grey of 40 gives 40 and counts as dark, with ambient 0
    // and 0.1; white gives 255 and ambient 0.3 and 0.4.
    const double brightness = 0.3 * background.getRed() + 0.59 * background.getGreen() + 0.11 * background.getBlue();
    const bool dark = brightness <= 128;
    struct Light
    {
        GLenum name;
        float ambient;
        float position[4]; // the last one 0: a direction
        float attenuation[3];
    };
    const Light lights[] = {{GL_LIGHT0, dark ? 0.0f : 0.3f, {1.0f, 1.1f, 0.5f, 0}, {2, 1, 0.5f}},
                            {GL_LIGHT1, dark ? 0.1f : 0.4f, {-2.0f, -1.8f, -2.8f, 1}, {1.5f, 0.5f, 0.2f}}};
    const float white[] = {1, 1, 1, 1};
    for (const auto& light : lights)
    {
        const float ambient[] = {light.ambient, light.ambient, light.ambient, 1};
        glLightfv (light.name, GL_AMBIENT, ambient);
        glLightfv (light.name, GL_DIFFUSE, white);
        glLightfv (light.name, GL_SPECULAR, white);
        // GL transforms this by the modelview matrix current at the call and keeps the result, so
        // a camera matrix loaded at this point would turn the lights with it.
        glLightfv (light.name, GL_POSITION, light.position);
        glLightf (light.name, GL_CONSTANT_ATTENUATION, light.attenuation[0]);
        glLightf (light.name, GL_LINEAR_ATTENUATION, light.attenuation[1]);
        glLightf (light.name, GL_QUADRATIC_ATTENUATION, light.attenuation[2]);
        glEnable (light.name);
    }
    // The opposite of GL_LIGHT1's position, so the spot points at the eye-space origin. The cutoff
    // is measured from the axis, making a cone 60 degrees wide; exponent 2 leaves cos² 30° = 0.75
    // of the intensity at its rim.
    const float direction[] = {2.0f, 1.8f, 2.8f};
    glLightf (GL_LIGHT1, GL_SPOT_CUTOFF, 30);
    glLightfv (GL_LIGHT1, GL_SPOT_DIRECTION, direction);
    glLightf (GL_LIGHT1, GL_SPOT_EXPONENT, 2);

    glLightModeli (GL_LIGHT_MODEL_LOCAL_VIEWER, 1);
    glLightModeli (GL_LIGHT_MODEL_TWO_SIDE, 1);
    const float ambient[] = {lights[0].ambient, lights[0].ambient, lights[0].ambient, 1};
    const float specular[] = {0.8f, 0.8f, 0.8f, 0.3f};
    glMaterialfv (GL_FRONT_AND_BACK, GL_DIFFUSE, white);
    glMaterialfv (GL_FRONT_AND_BACK, GL_AMBIENT, ambient);
    glMaterialfv (GL_FRONT_AND_BACK, GL_SPECULAR, specular);
    glMaterialf (GL_FRONT_AND_BACK, GL_SHININESS, 100);
}
