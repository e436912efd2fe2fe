#pragma once

#include "ui/widgets/FieldBase.h"

// Edits a colour: an area of saturation and brightness, a strip of hues and a slider for each component.
class MyColorSelector : public juce::Component, public juce::ChangeBroadcaster, private juce::KeyListener
{
public:
    MyColorSelector (bool hsluv, bool showAlpha);
    ~MyColorSelector() override;

    juce::Colour GetCurrentColour() const;
    void SetCurrentColour (const juce::Colour& newColour, juce::NotificationType notification);
    void SetHue (double hue);
    void SetSV (double saturation, double value);

    void paint (juce::Graphics& g) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    using juce::Component::keyPressed;

private:
    class ColorSpace;
    class ColorSpaceMarker;
    class HueSelector;
    class HueSelectorMarker;
    class ColorSlider;

    juce::Colour MakeColour (double hue, double saturation, double value) const;
    void TakeColour (const juce::Colour& newColour);
    void ChangeColour(); // a slider moved
    void Update (juce::NotificationType notification);
    int GetSliderCount() const { return showAlpha ? 4 : 3; }

    juce::Colour colour{juce::Colours::white};
    double h = 0, s = 0, v = 0;
    std::unique_ptr<ColorSpace> colourSpace;
    std::unique_ptr<HueSelector> hueSelector;
    std::unique_ptr<ColorSlider> sliders[4];
    const bool hsluv, showAlpha;
};

// The colour field: a swatch, and a button that opens a selector. Reports ARGB through IntValueChanged.
class MyColorPicker : public MyBaseComp,
                      public juce::Component,
                      private juce::Button::Listener,
                      private juce::ChangeListener,
                      private juce::ComponentListener
{
public:
    explicit MyColorPicker (int mode = 0); // where the selector opens: 0 anywhere, 1 right, 2 left, 3 above, 4 below
    ~MyColorPicker() override;

    void SetCaption (const juce::String& text) override;
    void SetColour (const juce::Colour& colour);
    void SetARGB (uint32_t argb) { SetColour (juce::Colour (argb)); }
    juce::Colour GetColour() const;
    void SetMode (int newMode) { mode = newMode; }
    void SetOptionFlag (bool pick) { pickFromImages = pick; } // colours are taken from a MyImage while the selector is open
    void ShowSelector (juce::Rectangle<int> screenArea, int side);

    void setVisible (bool visible) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent& event) override;
    void mouseMove (const juce::MouseEvent& event) override;

    bool allowHsluv = false; // with Shift or Ctrl held the selector opens in its HSLuv variant
    bool showAlpha = false;

private:
    void buttonClicked (juce::Button*) override;
    void changeListenerCallback (juce::ChangeBroadcaster* source) override;
    void componentBeingDeleted (juce::Component&) override;
    void PickFromImage (const juce::MouseEvent& event);

    juce::TextEditor swatch;
    juce::DrawableButton button;
    int mode;
    bool pickFromImages = false;
    MyColorSelector* selector = nullptr; // while open
    juce::CallOutBox* callOutBox = nullptr;
};
