#pragma once

#include "core/Time.h"
#include "view3d/Source.h"
#include "view3d/model/ModelLoader.h"
#include "view3d/render/Camera.h"
#include "view3d/render/Overlay.h"
#include "view3d/render/Scene.h"
#include "view3d/render/Toolpath.h"

class ViewListing;

/**
    Draws the 3D view, on the toolkit's GL thread and only when something asks for a frame.

    What the message thread sets (camera, selected line, mouse) lies behind one lock that is held for copies only. A frame
    begins with its own copy, so however long it takes, no other thread waits for it.
*/
class OpenGL_Context : private juce::OpenGLRenderer
{
public:
    /** All outlive the context. */
    OpenGL_Context (const SettingsStruct& settings, GCode_Vertices& vertices, ViewSource& source);
    ~OpenGL_Context() override;

    // Message thread

    void AttachTo (juce::Component& view); // without a picture where the display can't draw one
    void Detach();
    void TriggerRepaint() { context.triggerRepaint(); }
    void SetListing (ViewListing* listing);
    bool HasNews() const; // to be seen with the next frame

    // Any thread

    void Recreate();                                                  // the scene is built anew, from changed settings
    void RequestHoverPick (int x, int y);                             // in view pixels, from the bottom left
    int GetHoverLine() const { return hoverLine; }                    // of the last pick, -1 none
    bool IsPicking() const { return picksDone != picksAsked; }        // the line at the last point is not known yet
    void SetSelectionMarker (bool visible, const POSITION& position); // in the scene, as the tool path's vertices are
    bool IsSelectionMarkerVisible() const;
    void ResetToolpathHistory();
    /** Reads the machine's and the program's positions and sets the camera's centre. */
    void UpdatePositions();
    /** How far machine objects have moved the scene; 0 when the tool does all moves. */
    VECTOR GetSceneShift() const;

    CameraStruct GetCamera() const;
    template <typename Change>
    void ChangeCamera (Change change)
    {
        const juce::ScopedLock guard (lock);
        change (shared.camera);
    }

    /** Of the start of the last frame; wraps. */
    uint32_t GetLastRenderTime() const { return lastRenderMs; }
    uint32_t GetFrameCount() const { return frameCount; }
    double GetRenderMicroseconds() const { return renderMicroseconds; } // average of the latest frames
    bool HasBindBuffer() const { return hasBindBuffer; }
    struct Information
    {
        juce::String vendor, renderer, version, extensions;
    };
    Information GetInformation() const; // empty until the first frame

private:
    struct Shared
    {
        explicit Shared (const SettingsStruct& settings) : camera (settings) {}

        CameraStruct camera;
        ViewValues values;
        POSITION displayPosition; // the machine's, turned for display
        std::array<VECTOR, 3> groupOffsets;
        POSITION world = POSITION::Zero(); // of the machine's model
        bool selectionVisible = false;
        POSITION selection;
        int hoverX = 0, hoverY = 0;
        bool hoverPickPending = false;
        int pick = 0; // number of the request
        bool historyReset = false;
        bool sceneOutdated = true;
    };

    void newOpenGLContextCreated() override;
    void renderOpenGL() override;
    void openGLContextClosing() override;

    // One frame (Frame.cpp)
    void Pause();
    Shared TakeShared();
    void BuildScene();
    void TakeModel();
    void UploadToolpath();
    void RebuildExtents();
    void UpdateTool (const Shared& frame);
    void SampleHistory (const Shared& frame);
    void PlaceMarkers (const Shared& frame);
    void SetProjection (const CameraStruct& camera);
    void DrawModel (const Shared& frame);
    void DrawSurroundings (const Shared& frame);
    void DrawPositions (const Shared& frame);
    void DrawLink (const Shared& frame);
    void DrawToolpath (const Shared& frame);
    void DrawMarkers (const Shared& frame, void (ToolMarkerCls::*draw) (const VECTOR&) const);
    std::vector<int> GetSelectedRows() const;
    bool MovesWorld (const POSITION& world, int axis) const;

    const SettingsStruct& settings;
    GCode_Vertices& vertices;
    ViewSource& source;

    mutable juce::CriticalSection lock; // guards shared and information
    Shared shared;
    Information information;
    mutable juce::CriticalSection listingLock; // taken before the listing's own
    ViewListing* listing = nullptr;

    std::atomic<uint32_t> lastRenderMs{0};
    std::atomic<int> hoverLine{-1};
    std::atomic<int> picksAsked{0}, picksDone{0};
    std::atomic<bool> hasBindBuffer{false};
    juce::WaitableEvent leaving{true};
    std::atomic<uint32_t> frameCount{0};
    std::atomic<double> renderMicroseconds{0};

    // GL thread
    Kestrovan::Stopwatch renderTimer;
    ModelLoader modelLoader;
    std::unique_ptr<Obj3d::RootCls> model; // null until it is loaded
    std::unique_ptr<Scene> scene;
    ToolpathRendererCls toolpath;
    GaugesCls gauges;
    bool lightingSetUp = false;
    bool toolpathUploadNeeded = false; // into a new context, though the store has not changed
    bool extentsDirty = false;
    MarkerTool shownTool;
    uint32_t lastHistorySampleMs = 0;
    double lastFrameEnd = 0, lastFrameDuration = 0; // ms

    juce::OpenGLContext context; // goes first
};
