/*
 * Keeps what the rest of the program wants to see in the 3D view, and answers its questions,
 * without drawing anything. Requests go into shared under the lock, and the next frame takes them
 * from there. UpdatePositions works out from the current positions how far the scene has moved and
 * which point the camera turns around.
 */
#include "view3d/render/Context.h"

#include "settings/Settings.h"
#include "view3d/Vertices.h"
#include "view3d/View.h"
#include "view3d/render/DisplayCheck.h"

OpenGL_Context::OpenGL_Context (const SettingsStruct& s, GCode_Vertices& store, ViewSource& viewSource)
    : settings (s), vertices (store), source (viewSource), shared (s),
      lastRenderMs (juce::Time::getApproximateMillisecondCounter()), toolpath (s, store)
{
    // Eight bits for each colour and alpha, 16 for depth, no stencil: canDisplayDraw asks the
    // display for the same sizes.
    juce::OpenGLPixelFormat format (8, 8, 16, 0);
    format.multisamplingLevel = 2;
    context.setPixelFormat (format);
    context.setRenderer (this);
    context.setComponentPaintingEnabled (false); // else the toolkit holds the message thread for each frame
    context.setContinuousRepainting (false);
}

OpenGL_Context::~OpenGL_Context()
{
    Detach();
}

void OpenGL_Context::AttachTo (juce::Component& view)
{
    if (canDisplayDraw())
        context.attachTo (view);
}

void OpenGL_Context::Detach()
{
    // Wakes a frame that rests in Pause, so that detaching need not wait for the rest to end.
    leaving.signal();
    context.detach();
}

void OpenGL_Context::SetListing (ViewListing* newListing)
{
    // GetSelectedRows holds this lock while it reads, so once this returns it no longer uses the
    // old listing.
    const juce::ScopedLock guard (listingLock);
    listing = newListing;
}

bool OpenGL_Context::HasNews() const
{
    return vertices.dataReady || vertices.dataCleared || modelLoader.IsReady();
}

std::vector<int> OpenGL_Context::GetSelectedRows() const
{
    constexpr int mostRows = 500001;
    std::vector<int> rows;
    const juce::ScopedLock guard (listingLock);
    if (listing == nullptr)
        return rows;
    const juce::ScopedReadLock selection (listing->GetSelectionLock());
    const int count = std::min (mostRows, listing->GetSelectedRowCount());
    rows.reserve (static_cast<size_t> (std::max (0, count)));
    for (int i = 0; i < count; ++i)
        if (const int row = listing->GetSelectedRowAt (i); row >= 0)
            rows.push_back (row);
    return rows;
}

void OpenGL_Context::Recreate()
{
    const juce::ScopedLock guard (lock);
    shared.sceneOutdated = true;
}

void OpenGL_Context::RequestHoverPick (int x, int y)
{
    const juce::ScopedLock guard (lock);
    shared.hoverX = x;
    shared.hoverY = y;
    shared.hoverPickPending = true;
    // A newer request replaces one that no frame has taken. IsPicking stays true until a frame has
    // answered this latest number.
    shared.pick = ++picksAsked;
}

void OpenGL_Context::SetSelectionMarker (bool visible, const POSITION& position)
{
    const juce::ScopedLock guard (lock);
    shared.selectionVisible = visible;
    shared.selection = position;
}

bool OpenGL_Context::IsSelectionMarkerVisible() const
{
    const juce::ScopedLock guard (lock);
    return shared.selectionVisible;
}

void OpenGL_Context::ResetToolpathHistory()
{
    const juce::ScopedLock guard (lock);
    shared.historyReset = true;
}

bool OpenGL_Context::MovesWorld (const POSITION& world, int axis) const
{
    return settings.displayObjects != 0 && world.values[axis] != 0;
}

void OpenGL_Context::UpdatePositions()
{
    // Read and turned before the lock is taken, which keeps the locked part short.
    ViewValues values;
    source.Read (values);
    POSITION display;
    vertices.RotateForDisplay (&display, values.machinePosition);

    const juce::ScopedLock guard (lock);
    std::array<VECTOR, 3> offsets;
    // Axis 4 falls into group 1, place 1. Where the world moves, the scene goes against the axis:
    // X at 10 shifts it by -10.
    for (int i = 0; i < axisCount; ++i)
        if (MovesWorld (shared.world, i))
            offsets[static_cast<size_t> (i / 3)][i % 3] = -values.machinePosition.values[i];
    shared.values = values;
    shared.displayPosition = display;
    shared.groupOffsets = offsets;
    // Following a tool, the centre has to move with the scene: a tool at X 10 and a shift of -10
    // keep it at X 0. A visible selection goes before the machine's position.
    const auto tool = shared.selectionVisible ? shared.selection.GetXYZ() : display.GetXYZ();
    const auto centre = (settings.displayFollowPosition != 0 ? tool + offsets[0] : values.workOrigin.GetXYZ()).ValidOrZero();
    shared.camera.centre = {static_cast<float> (centre.X), static_cast<float> (centre.Y), static_cast<float> (centre.Z)};
}

VECTOR OpenGL_Context::GetSceneShift() const
{
    const juce::ScopedLock guard (lock);
    return shared.groupOffsets[0];
}

CameraStruct OpenGL_Context::GetCamera() const
{
    const juce::ScopedLock guard (lock);
    return shared.camera;
}

OpenGL_Context::Information OpenGL_Context::GetInformation() const
{
    const juce::ScopedLock guard (lock);
    return information;
}
