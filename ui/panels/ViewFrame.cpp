#include "ui/panels/ViewFrame.h"

#include "settings/Settings.h"
#include "ui/widgets/Drawing.h"

Comp_OpenGComp::Comp_OpenGComp (Comp_OpenGL& hosted, const SettingsStruct& s) : view (hosted), settings (s) {}

// Hidden on the way: the window that the view leaves would else tell a dead context of its exposures.
void Comp_OpenGComp::AttachView()
{
    view.setVisible (false);
    addChildComponent (view);
    view.setVisible (true);
    resized();
}

void Comp_OpenGComp::DetachView()
{
    view.setVisible (false);
    removeChildComponent (&view);
}

void Comp_OpenGComp::paint (juce::Graphics& g)
{
    drawRoundedBox (g, getLocalBounds(), juce::Colour (settings.uiColorOutline), juce::Colour (settings.ui3DColorBack),
                    settings.uiOutlineRadius, settings.uiOutlineThick);
}

void Comp_OpenGComp::resized()
{
    if (view.getParentComponent() != this)
        return; // shown elsewhere
    const int inset = static_cast<int> (settings.uiOutlineThick) + 3;
    view.setBounds (inset, inset, std::max (0, getWidth() - 2 * inset), std::max (0, getHeight() - 2 * inset));
}
