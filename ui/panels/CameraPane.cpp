/*
 * Edits two camera settings with a slider and a colour picker. The constructor copies the settings
 * into the widgets, and from then on the two listener callbacks write each change straight back.
 * The picker's selector opens from a toolbar button, while the slider stands in the toolbar's
 * column.
 */
#include "ui/panels/CameraPane.h"

#include "settings/Settings.h"
#include "ui/panels/MidTab.h"

namespace
{
enum Buttons
{
    Camera = 1,
    Zoom,
    Colour
};
constexpr int buttonCount = 3;
}

Comp_Cam::Comp_Cam (bool framed) : Comp_WithToolbar (framed)
{
    setName ("Camera");
    colour.SetCaption ({});
    colour.SetARGB (Settings().displayCamColor);
    colour.SetListener (this);
    addAndMakeVisible (colour);

    slider.setSliderStyle (juce::Slider::LinearVertical);
    slider.setTextBoxStyle (juce::Slider::NoTextBox, true, 0, 0);
    slider.setRange (5, 500, 1);
    // Needs the range set above: a new slider spans 0 to 10 and would cut a stored 200 to 10.
    slider.setValue (Settings().displayCamSlider, juce::dontSendNotification);
    slider.setScrollWheelEnabled (false);
    slider.addListener (this);
    addAndMakeVisible (slider);
}

// Below the buttons
void Comp_Cam::ResizedContent (juce::Rectangle<int> area)
{
    constexpr int width = 15;
    const int column = GetToolbar().GetThickness();
    // With a column of 40 and an area 400 high from 0, the slider gets x 12, top 120 and height
    // 240, which leaves one button's height free below it.
    slider.setBounds ((column - width) / 2, area.getY() + buttonCount * column, width,
                      juce::jmax (0, area.getHeight() - (buttonCount + 1) * column));
    slider.toFront (false);
}

juce::ToolbarItemComponent* Comp_Cam::CreateToolbarItem (int index)
{
    switch (index)
    {
        case 0: return NewButton (Camera, "Camera", "Camera");
        case 1: return NewButton (Zoom, "Zoom", "Zoom");
        case 2: return NewButton (Colour, "Color", "Color");
        default: return NewLastItem (index - buttonCount);
    }
}

void Comp_Cam::ToolbarButtonClicked (MyToolbarButton* button)
{
    if (button->getItemId() == Colour)
        colour.ShowSelector (button->getScreenBounds(), 1);
    else if (button->getItemId() == closeButton)
        if (auto* tabs = findParentComponentOfClass<Comp_MidTab>())
            tabs->ClosePane (this);
}

void Comp_Cam::sliderValueChanged (juce::Slider*)
{
    Settings().displayCamSlider = int (slider.getValue());
}

void Comp_Cam::IntValueChanged (MyBaseComp*, int argb)
{
    Settings().displayCamColor = uint32_t (argb);
}
