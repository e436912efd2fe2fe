/*
 * Connects the sliders to the form's field interface, singly and as a row of three. A slider
 * listens to itself and passes its events on to the field's listener, if there is one. The row
 * hands captions, ranges, values and the listener down to its three sliders, so events come from
 * the slider concerned and not from the row.
 */
#include "core/NumberText.h"
#include "ui/widgets/Sliders.h"

MySlider::MySlider()
{
    // The units' place is the page's business.
    for (auto* text : {&GetCaptionLabel(), &GetUnitsLabel()})
        text->attachToComponent (this, true);
    // Registers the slider with itself, so that its own changes arrive in ValueChanged and
    // PopupItemChosen.
    AddListener (this);
    SetDragMode (2);
    SetPopupEnabled (true);
    SetRange (-100, 100, 0.1, 0.1, 200, std::numeric_limits<double>::quiet_NaN());
}

void MySlider::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    setName (GetCaptionLabel().getName());
}

void MySlider::setVisible (bool visible)
{
    juce::Component::setVisible (visible);
    SetLabelsVisible (visible);
}

std::string MySlider::GetTextValue() const
{
    return formatFixed (GetValue(), 6, true);
}

void MySlider::ValueChanged (MySliderBase*)
{
    if (listener != nullptr)
        listener->DoubleValueChanged (this, GetValue());
}

// A popup choice is reported as an int and a moved value as a double, so a listener can tell them
// apart by the method called.
void MySlider::PopupItemChosen (MySliderBase*, int item)
{
    if (listener != nullptr)
        listener->IntValueChanged (this, item);
}

// ---- Three in a row ----

namespace
{
constexpr int rowHeight = 22;
constexpr int sliderWidth = 110;
// Each slider starts 134 after the one before: 110 for the slider and 24 for the caption at its
// left.
constexpr int sliderX[] = {24, 158, 292};
}

MySlider3::MySlider3()
{
    GetCaptionLabel().attachToComponent (this, true);
    MyBaseComp::SetCaption ({});
    MySlider* const sliders[] = {&slider1, &slider2, &slider3};
    for (int i = 0; i < 3; ++i)
    {
        addAndMakeVisible (*sliders[i]);
        sliders[i]->setBounds (sliderX[i], 0, sliderWidth, rowHeight);
    }
    SetCaptions ("1:", "2:", "3:");
}

void MySlider3::SetListener (MyBaseComp::Listener* newListener)
{
    // The row keeps the listener too, but the listener sees the single slider as the sender.
    MyBaseComp::SetListener (newListener);
    for (auto* slider : {&slider1, &slider2, &slider3})
        slider->SetListener (newListener);
}

void MySlider3::SetCaptions (const juce::String& caption1, const juce::String& caption2, const juce::String& caption3)
{
    slider1.SetCaption (caption1);
    slider2.SetCaption (caption2);
    slider3.SetCaption (caption3);
}

void MySlider3::SetRange (double minimum, double maximum, double interval, double step, double dragRange, double defaultValue)
{
    for (auto* slider : {&slider1, &slider2, &slider3})
        slider->SetRange (minimum, maximum, interval, step, dragRange, defaultValue);
}

void MySlider3::SetValues (double value1, double value2, double value3)
{
    slider1.SetValue (value1);
    slider2.SetValue (value2);
    slider3.SetValue (value3);
}

void MySlider3::SetUnitsText (const juce::String& text)
{
    slider3.SetUnitsText (text);
    // An attached label goes back to the left of its slider whenever its text changes, so the
    // bounds must be set after the text. The units then start at 292 + 110 = 402, right of the
    // last slider.
    slider3.GetUnitsLabel().setBounds (sliderX[2] + sliderWidth, 0, sliderWidth, rowHeight);
}

void MySlider3::setVisible (bool visible)
{
    juce::Component::setVisible (visible);
    SetLabelsVisible (visible);
    // Showing the row also shows a slider that had been hidden by itself.
    for (auto* slider : {&slider1, &slider2, &slider3})
        slider->setVisible (visible);
}
