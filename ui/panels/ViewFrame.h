#pragma once

#include "view3d/View.h"

/** Frames the 3D view in the main window's middle. */
class Comp_OpenGComp : public juce::Component
{
public:
    Comp_OpenGComp (Comp_OpenGL& view, const SettingsStruct& settings);

    void AttachView();
    void DetachView(); // before the middle area goes

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    Comp_OpenGL& view;
    const SettingsStruct& settings;
};
