/*
 * Turns mouse input, resizes and timer ticks into camera changes and frames, while the OpenGL
 * context draws and finds the program line below the mouse. Handlers change the camera through
 * ChangeCamera, then ask for a repaint, which just sets a flag unless the settings want it at
 * once. A tick gathers this flag, machine movement and the context's news into one frame at most,
 * so deferred repaints need the timer running. A double-click may wait for its line in the same
 * way until a later tick.
 */
#include "view3d/View.h"

#include "settings/Settings.h"
#include "view3d/Source.h"
#include "view3d/render/Context.h"

namespace
{
constexpr float zoomStep = 1.1f;
constexpr float radiansPerPixel = 0.005f;
constexpr uint32_t longestPause = 2500; // ms without a frame
}

Comp_OpenGL::Comp_OpenGL (SettingsStruct& s, GCode_Vertices& vertices, ViewSource& viewSource)
    : settings (s), source (viewSource), context (std::make_unique<OpenGL_Context> (s, vertices, viewSource))
{
    context->AttachTo (*this);
}

Comp_OpenGL::~Comp_OpenGL()
{
    // The tick uses the context and the source, so it ends first. The context then lets go of this
    // component while the component still exists.
    stopTimer();
    context->Detach();
}

void Comp_OpenGL::StartTimer (int milliseconds)
{
    startTimer (milliseconds);
}

void Comp_OpenGL::StopTimer()
{
    stopTimer();
}

void Comp_OpenGL::SetListing (ViewListing* newListing)
{
    listing = newListing;
    context->SetListing (newListing);
}

void Comp_OpenGL::Repaint()
{
    // This frame covers the pending request and the resizes so far. If they stayed noted, the next
    // tick would draw the same again.
    repaintPending = false;
    changeCount = lastChangeCount = 0;
    context->TriggerRepaint();
}

void Comp_OpenGL::RequestRepaint()
{
    if (settings.ui3DRefreshFast != 0)
        Repaint();
    else
        repaintPending = true;
}

void Comp_OpenGL::RecreateContext()
{
    context->Recreate();
}

void Comp_OpenGL::ResetToolpathHistory()
{
    context->ResetToolpathHistory();
}

void Comp_OpenGL::SetSelectionMarker (bool show, const POSITION& position)
{
    context->SetSelectionMarker (show, position);
}

void Comp_OpenGL::HideSelectedPosition()
{
    if (listing != nullptr)
        listing->SetSelectedPosition (POSITION::Invalid());
    else
        SetSelectionMarker (false, {});
}

// ---- Camera ----

// clang-format off
float Comp_OpenGL::GetFieldOfView() const { return context->GetCamera().fieldOfView; }
Comp_OpenGL::Floats Comp_OpenGL::GetCameraPan() const { return context->GetCamera().pan; }
Comp_OpenGL::Floats Comp_OpenGL::GetCameraRotation() const { return context->GetCamera().rotation; }
Comp_OpenGL::Floats Comp_OpenGL::GetCameraPosition() const { return context->GetCamera().eye; }
Comp_OpenGL::Floats Comp_OpenGL::GetCameraTarget() const { return context->GetCamera().target; }
Comp_OpenGL::Floats Comp_OpenGL::GetViewCentre() const { return context->GetCamera().centre; }
Comp_OpenGL::Floats Comp_OpenGL::GetSceneOffset() const { return context->GetCamera().sceneRotation; }
Comp_OpenGL::Floats Comp_OpenGL::GetSceneScale() const { return context->GetCamera().sceneScale; }
// clang-format on

void Comp_OpenGL::SetFieldOfView (float angle)
{
    context->ChangeCamera ([angle] (CameraStruct& camera) { camera.SetFieldOfView (angle); });
    // Read back from the camera, whose own setter may keep another value than the argument.
    settings.display3DFieldOfView = GetFieldOfView();
}

void Comp_OpenGL::SetCameraPan (float x, float y)
{
    context->ChangeCamera ([=] (CameraStruct& camera) { camera.pan = {x, y, 0}; });
    settings.display3DPanX = x;
    settings.display3DPanY = y;
}

void Comp_OpenGL::SetCameraRotation (float x, float y, float z)
{
    context->ChangeCamera ([=] (CameraStruct& camera) { camera.rotation = {x, y, z}; });
    settings.display3DAngleX = x;
    settings.display3DAngleY = y;
    settings.display3DAngleZ = z;
}

void Comp_OpenGL::SetViewCentre (float x, float y, float z)
{
    context->ChangeCamera ([=] (CameraStruct& camera) { camera.centre = {x, y, z}; });
}

void Comp_OpenGL::SetSceneOffset (float x, float y, float z)
{
    context->ChangeCamera ([=] (CameraStruct& camera) { camera.sceneRotation = {x, y, z}; });
}

void Comp_OpenGL::SetSceneScale (float x, float y, float z)
{
    context->ChangeCamera ([=] (CameraStruct& camera) { camera.sceneScale = {x, y, z}; });
}

// ---- Mouse ----

void Comp_OpenGL::mouseMove (const juce::MouseEvent& e)
{
    // The mouse counts y from the top, OpenGL from the bottom: in a view 800 high, 100 becomes
    // 700.
    if (! selectPending) // the line below the double-click comes first
        context->RequestHoverPick (e.x, getHeight() - e.y);
    RequestRepaint();
}

void Comp_OpenGL::mouseDown (const juce::MouseEvent& e)
{
    source.FocusWindow(); // shortcuts go on working
    // A new press drops a double-click that still waits. Otherwise mouseMove below would request
    // no pick for the new place.
    selectPending = false;
    lastMouseX = e.x;
    lastMouseY = e.y;
    mouseMove (e);
}

void Comp_OpenGL::mouseDrag (const juce::MouseEvent& e)
{
    if (! juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown())
        return;
    const auto dx = static_cast<float> (e.x - lastMouseX), dy = static_cast<float> (e.y - lastMouseY);
    // Moved on before the buttons are compared, so that changing the button within a drag causes
    // no jump.
    lastMouseX = e.x;
    lastMouseY = e.y;

    const auto camera = context->GetCamera();
    // The comparison is exact: with both buttons or a modifier key held, the camera stays. A drag
    // of 100 pixels turns by 0.5 radians.
    if (e.mods == juce::ModifierKeys (juce::ModifierKeys::rightButtonModifier))
        SetCameraRotation (camera.rotation[0] + dy * radiansPerPixel, camera.rotation[1] + dx * radiansPerPixel,
                           camera.rotation[2]);
    else if (e.mods == juce::ModifierKeys (juce::ModifierKeys::leftButtonModifier))
    {
        // The scene follows the mouse.
        const float unitsPerPixel = camera.GetViewHeight() / static_cast<float> (std::max (1, getHeight()));
        // Screen y grows downwards, hence the opposite signs. With 150 units shown on 800 pixels,
        // a pixel is 0.1875 units, so 40 pixels to the right take 7.5 off the pan.
        SetCameraPan (camera.pan[0] - dx * unitsPerPixel, camera.pan[1] + dy * unitsPerPixel);
    }
    RequestRepaint();
}

void Comp_OpenGL::mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails& wheel)
{
    if (wheel.deltaY > 0)
        SetFieldOfView (GetFieldOfView() / zoomStep);
    else if (wheel.deltaY < 0)
        SetFieldOfView (GetFieldOfView() * zoomStep);
    RequestRepaint();
}

void Comp_OpenGL::mouseMagnify (const juce::MouseEvent&, float)
{
    RequestRepaint();
}

void Comp_OpenGL::mouseDoubleClick (const juce::MouseEvent& e)
{
    if (e.mods.isCtrlDown())
    {
        HideSelectedPosition();
        Repaint();
        return;
    }
    if (settings.displayHover == 0)
        return;
    // A quick click comes before the frame that finds the line below the mouse.
    selectPending = true;
    SelectPickedLine();
    RequestRepaint();
}

void Comp_OpenGL::SelectPickedLine()
{
    // Both the double-click and the tick come here. While the pick runs the flag stays set and the
    // next tick tries again; a finished pick uses the flag up even if it hit no line.
    if (! selectPending || context->IsPicking())
        return;
    selectPending = false;
    const int line = context->GetHoverLine();
    if (line < 0)
        return;
    if (listing != nullptr)
        listing->SelectRow (line);
    if (settings.displayFollowPosition != 0 && ! context->IsSelectionMarkerVisible())
        source.CenterView();
    RequestRepaint();
}

void Comp_OpenGL::resized()
{
    context->ChangeCamera ([this] (CameraStruct& camera) { camera.SetViewport (getWidth(), getHeight()); });
    ++changeCount;
}

void Comp_OpenGL::timerCallback()
{
    tickTimer.Start();
    // Comes before the checks below, so that a repaint it requests is drawn in this same tick.
    SelectPickedLine();
    const POSITION machine = source.GetMachinePosition(), work = source.GetWorkPosition();
    const bool moved =
        (machine.IsValid() && ! machine.IsEqual (lastMachinePosition)) || (work.IsValid() && ! work.IsEqual (lastWorkPosition));
    lastMachinePosition = machine;
    lastWorkPosition = work;

    const uint32_t sinceFrame = juce::Time::getApproximateMillisecondCounter() - context->GetLastRenderTime();
    // A resize alone draws only once a tick finds no further one. After three resizes the counts
    // are 3 and 0, so the tick just stores 3; the next finds 3 and 3 and repaints, which sets both
    // to 0.
    const bool sizeSettled = changeCount != 0 && changeCount == lastChangeCount;
    if (moved || repaintPending || context->HasNews() || sinceFrame > longestPause || sizeSettled)
        Repaint();
    else
        lastChangeCount = changeCount;
    tickTimer.Stop();
}
