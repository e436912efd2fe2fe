#include "app/core/Globals.h"
#include "ui/panels/ProgramListing.h"
#include "view3d/Vertices.h"

namespace
{
constexpr double step = 0.000001;
}

Comp_Sim::Comp_Sim (Comp_GCode& owner) : listing (owner)
{
    slider.setSliderStyle (juce::Slider::LinearHorizontal);
    slider.setTextBoxStyle (juce::Slider::NoTextBox, true, 0, 0);
    Reset (false);
    slider.addListener (this);
    addAndMakeVisible (slider);
}

void Comp_Sim::Reset (bool hasPath)
{
    slider.setValue (0, juce::dontSendNotification);
    slider.setRange (0, hasPath ? 1 : step, step);
}

void Comp_Sim::SetValue (double value)
{
    slider.setValue (value);
}

void Comp_Sim::SetValueNoUpdate (double value)
{
    slider.setValue (value, juce::dontSendNotification);
}

void Comp_Sim::sliderValueChanged (juce::Slider*)
{
    listing.ShowSimulation (GetValue());
}
