#pragma once

#include "core/Position.h"
#include "core/Time.h"

class GCode_Vertices;
class OpenGL_Context;
class ViewSource;
struct SettingsStruct;

/** The program listing as the 3D view sees it. */
class ViewListing
{
public:
    virtual ~ViewListing() = default;

    // Any thread; the caller holds the lock for reading.
    virtual juce::ReadWriteLock& GetSelectionLock() = 0;
    virtual int GetSelectedRowCount() const = 0;
    virtual int GetSelectedRowAt (int n) const = 0; // -1 when there is none

    // Message thread
    virtual void SelectRow (int row) = 0; // and scroll to it
    virtual void SetSelectedPosition (const POSITION& position) = 0;
};

/** The 3D view on the screen: mouse, camera and the moments of repainting. Message thread. */
class Comp_OpenGL : public juce::Component, private juce::Timer
{
public:
    /** All outlive the view. */
    Comp_OpenGL (SettingsStruct& settings, GCode_Vertices& vertices, ViewSource& source);
    ~Comp_OpenGL() override;

    void StartTimer (int milliseconds);
    void StopTimer();

    /** Set it back to null before the listing is deleted. */
    void SetListing (ViewListing* listing);

    void Repaint();        // at once
    void RequestRepaint(); // at the next tick, or at once when the settings ask for it
    void RefreshView() { RequestRepaint(); }
    void MarkRepaintPending() { repaintPending = true; }
    void RecreateContext(); // after changed settings
    void ResetToolpathHistory();
    void SetSelectionMarker (bool show, const POSITION& position);
    void HideSelectedPosition(); // in the listing too
    OpenGL_Context& GetContext() { return *context; }
    double GetTimerMicroseconds() const { return tickTimer.GetAverage(); } // of a tick

    // Camera; angles in radians. What the user turns, moves and zooms goes into the settings too.
    using Floats = std::array<float, 3>;
    float GetFieldOfView() const;
    void SetFieldOfView (float angle);
    Floats GetCameraPan() const;
    void SetCameraPan (float x, float y);
    Floats GetCameraRotation() const;
    void SetCameraRotation (float x, float y, float z);
    Floats GetCameraPosition() const;
    Floats GetCameraTarget() const;
    Floats GetViewCentre() const;
    void SetViewCentre (float x, float y, float z);
    Floats GetSceneOffset() const; // the scene's own rotation
    void SetSceneOffset (float x, float y, float z);
    Floats GetSceneScale() const;
    void SetSceneScale (float x, float y, float z);

    void mouseMove (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override {}
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void mouseMagnify (const juce::MouseEvent&, float scaleFactor) override;
    void paint (juce::Graphics&) override {} // the GL context draws the whole area
    void resized() override;

private:
    void timerCallback() override;
    void SelectPickedLine();

    SettingsStruct& settings;
    ViewSource& source;
    ViewListing* listing = nullptr;
    std::unique_ptr<OpenGL_Context> context;
    int lastMouseX = 0, lastMouseY = 0;
    bool repaintPending = false;
    bool selectPending = false; // a double-click waits for its line
    int changeCount = 0;        // resizes since the last repaint
    int lastChangeCount = 0;
    POSITION lastMachinePosition, lastWorkPosition;
    Kestrovan::Stopwatch tickTimer;
};
