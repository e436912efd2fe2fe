/*
 * Draws one frame, from the rest after a slow one to the finished picture. renderOpenGL takes one
 * copy of the shared state and hands it to the steps, so that they agree on positions and camera.
 * What needs the GL context (scene, model, tool path) is brought up to date first, then the
 * markers are placed, the projection is set and the layers are drawn one over another. When a
 * context closes these objects go, and later frames make them again.
 */
#include "core/Clock.h"
#include "settings/Settings.h"
#include "view3d/Vertices.h"
#include "view3d/render/Context.h"

using namespace juce::gl;

namespace
{
juce::String readInformation (GLenum name)
{
    // GL may return null, which becomes an empty text; a long one, as the extension list can be,
    // is cut at this length.
    constexpr size_t longest = 255;
    const auto* text = reinterpret_cast<const char*> (glGetString (name));
    return text != nullptr ? juce::String::fromUTF8 (text, static_cast<int> (strnlen (text, longest))) : juce::String();
}
}

void OpenGL_Context::newOpenGLContextCreated()
{
    // Drops whatever is left of an earlier context, so that the next frame builds everything in
    // the new one.
    openGLContextClosing();
    context.triggerRepaint();
}

// Everything that belongs to the GL context goes with it; the next one gets it again.
void OpenGL_Context::openGLContextClosing()
{
    // Asked before Clear, which takes the blocks away. The flag keeps its old value too, because
    // this runs at closing and again at the next creation, when no blocks are left to tell of the
    // need.
    toolpathUploadNeeded = toolpathUploadNeeded || toolpath.HasBlocks();
    toolpath.Clear();
    gauges.Release();
    modelLoader.Stop();
    model = nullptr;
    scene = nullptr;
    lightingSetUp = false;
}

// A slow frame leaves as much time to the rest of the program as it took.
void OpenGL_Context::Pause()
{
    // A frame that took 40 ms and ended at 1000 leaves 30 ms of rest at 1010. If the time has
    // passed already, the result is negative and nothing waits.
    const double rest = lastFrameEnd + lastFrameDuration - Clock::Milliseconds();
    if (rest >= 1)
        leaving.wait (static_cast<int> (rest));
}

void OpenGL_Context::renderOpenGL()
{
    Pause();
    const double begin = Clock::Milliseconds();
    renderTimer.Start();
    lastRenderMs = juce::Time::getApproximateMillisecondCounter();

    // Before TakeShared, so that the copy holds the positions of this moment.
    UpdatePositions();
    const auto frame = TakeShared();
    // Comes before the steps below because they use scene without a test for null.
    if (scene == nullptr || frame.sceneOutdated)
        BuildScene();
    if (frame.historyReset)
        scene->history.Reset();
    TakeModel();
    UploadToolpath();
    UpdateTool (frame);
    PlaceMarkers (frame);

    const float scale = static_cast<float> (context.getRenderingScale());
    // From view pixels to those of the screen: 640 at a scale of 1.5 becomes 960.
    const auto pixels = [scale] (int size) { return juce::roundToInt (static_cast<float> (size) * scale); };
    glPixelScale (scale);
    glViewport (0, 0, pixels (frame.camera.viewportWidth), pixels (frame.camera.viewportHeight));
    SetProjection (frame.camera);
    // Picking needs the viewport and projection set above, and comes before the clearing so that
    // nothing it may draw stays in the picture.
    if (frame.hoverPickPending && settings.displayHover != 0)
    {
        toolpath.Pick (pixels (frame.hoverX), pixels (frame.hoverY), frame.groupOffsets);
        hoverLine = toolpath.GetHoverLine();
        // Set after hoverLine: whoever sees IsPicking turn false finds the line already there.
        picksDone = frame.pick;
    }

    juce::OpenGLHelpers::clear (juce::Colour (settings.ui3DColorBack));
    DrawModel (frame);
    DrawSurroundings (frame);
    SampleHistory (frame);
    DrawPositions (frame);
    DrawLink (frame);
    DrawToolpath (frame);
    if (settings.displayGauges > 0)
        gauges.Draw (settings, frame.values.machinePosition, frame.camera.viewportWidth, frame.camera.viewportHeight, scale);

    // The toolkit locks the display while it shows the picture: by then it has to be ready.
    glFinish();
    // After glFinish, so the time includes the work of the graphics card; the rest in Pause lies
    // before the start and does not count.
    renderTimer.Stop();
    renderMicroseconds = renderTimer.GetAverage();
    lastFrameEnd = Clock::Milliseconds();
    lastFrameDuration = lastFrameEnd - begin;
    ++frameCount;
}

OpenGL_Context::Shared OpenGL_Context::TakeShared()
{
    const juce::ScopedLock guard (lock);
    // Copied and reset under one lock, so a request that arrives later stays for the next frame
    // instead of being wiped out.
    Shared frame = shared;
    shared.hoverPickPending = shared.historyReset = shared.sceneOutdated = false;
    return frame;
}

void OpenGL_Context::BuildScene()
{
    scene = nullptr; // the old one's buffers go first
    scene = std::make_unique<Scene> (settings);
    // Back to the default, so that UpdateTool sends any tool that differs from it to the markers
    // of the new scene.
    shownTool = {};
    extentsDirty = true;
    context.setSwapInterval (1);
    SetDrawingState();
    if (! lightingSetUp)
    {
        // GL passes light positions through the matrix that is current when they are set. With the
        // identity they are relative to the eye and do not turn with the scene.
        glMatrixMode (GL_MODELVIEW);
        glLoadIdentity();
        SetUpLights (juce::Colour (settings.ui3DColorBack));
        lightingSetUp = true;
    }
    // The function pointer is null where the driver does not offer buffers.
    hasBindBuffer = glBindBuffer != nullptr;
    modelLoader.Start (source.GetModelFile()); // the old one stays in the picture until then

    const juce::ScopedLock guard (lock);
    information = {readInformation (GL_VENDOR), readInformation (GL_RENDERER), readInformation (GL_VERSION),
                   readInformation (GL_EXTENSIONS)};
}

void OpenGL_Context::TakeModel()
{
    auto loaded = modelLoader.Take();
    if (loaded == nullptr)
        return;
    // The old model is destroyed here, on the GL thread with its context current, as its buffers
    // require.
    model = std::move (loaded);
    model->Build();
    const juce::ScopedLock guard (lock);
    // The frame in progress keeps the copy it took before; the new axes of the world count from
    // the next UpdatePositions on.
    shared.world = model->world;
}

void OpenGL_Context::UploadToolpath()
{
    // A path that is not complete yet comes through here in every frame until it is; otherwise the
    // store's lock is left alone.
    if (toolpathUploadNeeded || vertices.dataReady || vertices.dataCleared || ! toolpath.IsComplete())
    {
        const SpinRWLock::ScopedWriteLock guard (&vertices.GetLock());
        if (vertices.dataCleared)
            toolpath.Clear();
        else if (vertices.GetBlockCount() > 0)
            toolpath.Upload();
        toolpathUploadNeeded = vertices.dataReady = vertices.dataCleared = false;
        extentsDirty = true;
    }
    if (extentsDirty)
        RebuildExtents();
}

void OpenGL_Context::RebuildExtents()
{
    ViewExtents program;
    // Without blocks or known extents the boxes are cleared and stay empty.
    const bool known = toolpath.HasBlocks() && source.GetExtents (program);
    extentsDirty = toolpath.HasBlocks() && ! known; // the load still has to finish
    const POSITION origin (settings.ui3DAxisOrigin);
    const auto build = [&] (GLPointsCls& box, uint32_t colour, const POSITION& low, const POSITION& high, int group)
    {
        box.Clear();
        if (known)
            box.BuildExtentsBox (juce::Colour (colour), (low + origin).GetGroup (group), (high + origin).GetGroup (group));
    };
    for (int group = 0; group < 3; ++group)
    {
        build (scene->extents[group], settings.ui3DColorExtents, program.low, program.high, group);
        build (scene->feedExtents[group], settings.ui3DColorExtentsFeed, program.feedLow, program.feedHigh, group);
    }
}

void OpenGL_Context::UpdateTool (const Shared& frame)
{
    const auto& values = frame.values;
    MarkerTool tool;
    tool.number = values.toolNumber;
    if (settings.ui3DToolDia != 0)
        tool.diameter = values.toolDiameter;
    if (settings.ui3DToolOff != 0)
        tool.offset = values.toolOffset;
    // The length brings its Z offset along even if offsets are switched off: the offset is then
    // (0, 0, Z).
    if (settings.ui3DToolLen != 0)
        tool.length = tool.offset.Z = values.toolOffset.Z;
    // Saves building the markers anew in each frame; they change with the tool alone, or with a
    // new scene.
    if (tool == shownTool)
        return;
    shownTool = tool;

    scene->positionMarkers[0].Update (settings, tool);
    // The other two groups get number and diameter, but neither offset nor length.
    for (size_t group : {1, 2})
        scene->positionMarkers[group].Update (settings, {tool.number, {}, tool.diameter, 0});
    // The new offset goes in before the position, so that the point recorded next belongs to the
    // new tool.
    scene->history.Break (tool.offset);
    scene->history.Record (values.machinePosition);
}

void OpenGL_Context::SampleHistory (const Shared& frame)
{
    const uint32_t now = lastRenderMs;
    // The unsigned difference holds when the clock wraps: from 4294967290 to 10 makes 16. A
    // negative interval counts as 0.
    if (now - lastHistorySampleMs <= static_cast<uint32_t> (std::max (0, settings.ui3DRefresh)))
        return;
    lastHistorySampleMs = now;
    scene->history.Record (frame.values.machinePosition);
}

void OpenGL_Context::PlaceMarkers (const Shared& frame)
{
    // An axis turns the marker if the settings ask for it and the model does not turn the world
    // about it instead.
    const auto turnOf = [&] (int i, double angle)
    { return settings.ui3DAxisRotation[i] != 0 && ! MovesWorld (frame.world, 3 + i) ? angle : 0.0; };
    for (int axis = 0; axis < axisCount; ++axis)
    {
        // With X at 10 and an origin of 2 the marker stands at 12. If the world moves along X it
        // stays at 2, and the scene shifts by -10.
        const double position = MovesWorld (frame.world, axis) ? 0.0 : frame.displayPosition.values[axis];
        scene->positionMarkers[static_cast<size_t> (axis / 3)].base[axis % 3] = position + settings.ui3DAxisOrigin[axis];
    }
    // The selection is already a point of the scene, so no axis origin is added; its shift is
    // added when it is drawn.
    for (int group = 0; group < 3; ++group)
        scene->selectionMarkers[static_cast<size_t> (group)].base = frame.selection.GetGroup (group);
    for (int i = 0; i < 3; ++i)
    {
        scene->positionMarkers[0].rotation[i] = turnOf (i, frame.displayPosition.values[3 + i]);
        scene->selectionMarkers[0].rotation[i] = settings.ui3DAxisRotation[i] != 0 ? frame.selection.values[3 + i] : 0.0;
    }
}

void OpenGL_Context::SetProjection (const CameraStruct& camera)
{
    glMatrixMode (GL_PROJECTION);
    glLoadMatrixf (camera.GetProjectionMatrix().data());
    // Modelview stays the current matrix, as the translations in the drawing steps expect.
    glMatrixMode (GL_MODELVIEW);
    glLoadMatrixf (camera.GetViewMatrix().data());
    glFrontFace (camera.IsMirrored() ? GL_CW : GL_CCW); // a mirror turns the triangles round
}

void OpenGL_Context::DrawModel (const Shared& frame)
{
    if (settings.displayObjects == 0 || model == nullptr)
        return;
    glEnable (GL_MULTISAMPLE);
    glEnable (GL_BLEND);
    glEnable (GL_DEPTH_TEST);
    glEnable (GL_CULL_FACE);
    glBlendFunc (GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // Keeps the shift to the axis origin within this function, away from the layers drawn later.
    const MatrixScope matrix;
    glTranslate (VECTOR (settings.ui3DAxisOrigin));
    // The machine's own position, not the one turned for display, because the assemblies move with
    // the axes themselves.
    model->Draw (frame.values.machinePosition);
}

void OpenGL_Context::DrawSurroundings (const Shared& frame)
{
    // All states are set again, since DrawModel returns without touching them when there is no
    // model to show.
    glEnable (GL_BLEND);
    glBlendFunc (GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glEnable (GL_DEPTH_TEST);
    glDisable (GL_MULTISAMPLE);
    glEnable (GL_CULL_FACE);

    const auto& values = frame.values;
    const auto& offsets = frame.groupOffsets;
    const auto drawShown = [&] (const GLPointsCls (&shapes)[3])
    {
        for (int group = 0; group < 3; ++group)
            if (isGroupShown (settings, group))
                shapes[group].Draw (offsets[static_cast<size_t> (group)]);
    };
    if (settings.displayGrid != 0)
        drawShown (scene->grids);
    if (settings.displayLimits != 0)
        drawShown (scene->limitBoxes);
    // Lines exist here for XYZ and UVW, each turned by the angle of its own plane; group 1 gets
    // none.
    if (settings.displayAxesLines != 0)
    {
        if (isGroupShown (settings, 0))
            scene->axisLines[0].DrawAt (values.workOrigin.GetXYZ(), offsets[0], values.workOriginAngleXY);
        if (isGroupShown (settings, 2))
            scene->axisLines[2].DrawAt (values.workOrigin.GetUVW(), offsets[2], values.workOriginAngleUV);
    }
    if (settings.displayExtents != 0)
    {
        drawShown (scene->extents);
        drawShown (scene->feedExtents);
    }

    glEnable (GL_MULTISAMPLE);
    // The angle of the coordinate system applies to the first group; the others are drawn at 0.
    if (settings.displayAxesCenter != 0)
        for (int group = 0; group < 3; ++group)
            if (isGroupShown (settings, group))
                scene->axisArrows[static_cast<size_t> (group)].Draw (values.coordSysOrigin.GetGroup (group),
                                                                     offsets[static_cast<size_t> (group)],
                                                                     group == 0 ? values.coordSysAngle : 0);
}

void OpenGL_Context::DrawPositions (const Shared& frame)
{
    const auto& offset = frame.groupOffsets[0];
    const VECTOR origin (settings.ui3DAxisOrigin);
    if (settings.displayToolpathHistory != 0)
    {
        // Without the depth test the history shows through whatever stands in front of it.
        glDisable (GL_DEPTH_TEST);
        scene->history.Draw (frame.groupOffsets);
    }
    if (settings.displayToolSen != 0)
        scene->toolSensor.Draw (offset);
    if (settings.displayG28 != 0)
        scene->g28Marker.Draw (offset, frame.values.home1.GetXYZ() + origin);
    if (settings.displayG30 != 0)
        scene->g30Marker.Draw (offset, frame.values.home2.GetXYZ() + origin);
}

void OpenGL_Context::DrawLink (const Shared& frame)
{
    if (settings.ui3DAxisLink == 0)
        return;
    glEnable (GL_DEPTH_TEST);
    glEnable (GL_MULTISAMPLE);
    // With culling off, the faces of the link show from both sides.
    glDisable (GL_CULL_FACE);
    toolpath.DrawLink();

    glDisable (GL_DEPTH_TEST);
    const juce::Colour colour (settings.ui3DColorWire);
    // The ends on the machine's markers take no shift, as those stand where the axes are; the ends
    // on the selection move with the scene, group by group.
    DrawWireSegment (colour, scene->positionMarkers[0].base, scene->positionMarkers[2].base);
    if (frame.selectionVisible)
        DrawWireSegment (colour, scene->selectionMarkers[0].base + frame.groupOffsets[0],
                         scene->selectionMarkers[2].base + frame.groupOffsets[2]);
}

// The marker of the machine stands where its axes are, whatever moves the scene.
void OpenGL_Context::DrawMarkers (const Shared& frame, void (ToolMarkerCls::*draw) (const VECTOR&) const)
{
    // The caller chooses body or tip by the member pointer, so both passes follow the same rules
    // for groups and shifts.
    for (size_t group = 0; group < 3; ++group)
        if (isGroupShown (settings, static_cast<int> (group)))
        {
            (scene->positionMarkers[group].*draw) ({});
            if (frame.selectionVisible)
                (scene->selectionMarkers[group].*draw) (frame.groupOffsets[group]);
        }
}

void OpenGL_Context::DrawToolpath (const Shared& frame)
{
    // Without a depth test the order of drawing decides what is on top: the bodies go first and
    // the path covers them. With it they go after the path, and depth decides.
    const bool depthTest = settings.displayDepthTest != 0;
    if (settings.displayPosition != 0 && ! depthTest)
        DrawMarkers (frame, &ToolMarkerCls::DrawBody);

    if (toolpath.HasBlocks())
    {
        // Below the path and wider, the highlights show as its border.
        glDisable (GL_DEPTH_TEST);
        if (settings.displayHover != 0)
            toolpath.DrawHover (frame.groupOffsets);
        toolpath.DrawSelected (GetSelectedRows(), frame.groupOffsets);
        glSwitch (GL_DEPTH_TEST, depthTest);
        glSwitch (GL_MULTISAMPLE, settings.displayMultisample != 0);
        POSITION tool = frame.displayPosition + POSITION (settings.ui3DAxisOrigin);
        // With Z at 50 and a tool offset of 30, the matching point of the path lies at Z 20.
        if (settings.ui3DToolOff != 0) // the path is drawn without tool lengths
            tool.SetXYZ (tool.GetXYZ() - frame.values.toolOffset);
        toolpath.Draw (source.GetRunningLine(), tool, frame.groupOffsets);
    }

    if (settings.displayPosition != 0 && depthTest)
        DrawMarkers (frame, &ToolMarkerCls::DrawBody);
    // Last in both cases, so that neither the path nor the bodies are painted over the tips
    // afterwards.
    DrawMarkers (frame, &ToolMarkerCls::DrawTip);
}
