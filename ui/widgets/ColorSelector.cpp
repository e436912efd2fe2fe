/*
 * Lets the user edit one colour through an area, a strip of hues and sliders, which all show the
 * same state: the colour and its h, s and v. Mouse input in area and strip goes to SetSV and
 * SetHue, slider input to ChangeColour, and a colour from outside to SetCurrentColour. Each of
 * them changes the state and then calls Update, which moves sliders and markers and sends the
 * change message. In the HSLuv variant the sliders stand for h, s and v, otherwise for red, green
 * and blue.
 */
#include "app/core/Language.h"
#include "settings/Settings.h"
#include "ui/widgets/ColorPicker.h"
#include "ui/widgets/Colours.h"
#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/TypedNumber.h"

namespace
{
constexpr int edgeGap = 4;
constexpr int markerEdge = 7; // around area and strip, so that the markers fit at their ends
}

// ---- Area of saturation and brightness ----

class MyColorSelector::ColorSpaceMarker : public juce::Component
{
public:
    // The marker lies under the pointer during a drag, so clicks have to fall through to the area.
    ColorSpaceMarker() { setInterceptsMouseClicks (false, false); }

    void paint (juce::Graphics& g) override
    {
        // A dark ring with a light one inside it, so that one of them stands out on any colour.
        g.setColour (juce::Colour::greyLevel (0.1f));
        g.drawEllipse (1.0f, 1.0f, float (getWidth()) - 2, float (getHeight()) - 2, 1.0f);
        g.setColour (juce::Colour::greyLevel (0.9f));
        g.drawEllipse (2.0f, 2.0f, float (getWidth()) - 4, float (getHeight()) - 4, 1.0f);
    }
};

class MyColorSelector::ColorSpace : public juce::Component
{
public:
    explicit ColorSpace (MyColorSelector& owner) : owner (owner)
    {
        addAndMakeVisible (marker);
        setMouseCursor (juce::MouseCursor::CrosshairCursor);
    }

    void Update()
    {
        // Only the hue changes the picture of the area. For a new saturation or brightness it is
        // enough to move the marker, and the cached image stays.
        if (owner.h != lastHue)
        {
            lastHue = owner.h;
            colours = {};
            repaint();
        }
        PlaceMarker();
    }

    void paint (juce::Graphics& g) override
    {
        const auto area = getLocalBounds().reduced (markerEdge);
        if (area.isEmpty())
            return;
        // Made on demand: Update and resized only drop the image, so several changes before the
        // next paint cost one calculation.
        if (colours.isNull())
            MakeColours();
        g.drawImageTransformed (colours, juce::RectanglePlacement (juce::RectanglePlacement::stretchToFit)
                                             .getTransformToFit (colours.getBounds().toFloat(), area.toFloat()));
    }

    void resized() override
    {
        colours = {};
        PlaceMarker();
    }

    void mouseDown (const juce::MouseEvent& event) override { mouseDrag (event); }

    void mouseDrag (const juce::MouseEvent& event) override
    {
        // Left to right is saturation, bottom to top is brightness. In a width of 214 the usable
        // part is 200, so x = 107 gives (107 - 7) / 200 = 50 %. A drag beyond the edge gives
        // values outside 0 to 100, which SetSV limits.
        owner.SetSV (double (event.x - markerEdge) / (getWidth() - 2 * markerEdge) * 100.0,
                     (1.0 - double (event.y - markerEdge) / (getHeight() - 2 * markerEdge)) * 100.0);
    }

private:
    // At half the resolution.
    void MakeColours()
    {
        // A quarter of the pixels to convert; paint stretches the image to the full area. At least
        // one pixel each way, since a tiny component would otherwise ask for an empty image.
        const int width = juce::jmax (1, getWidth() / 2), height = juce::jmax (1, getHeight() / 2);
        colours = juce::Image (juce::Image::RGB, width, height, false);
        juce::Image::BitmapData pixels (colours, juce::Image::BitmapData::writeOnly);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                pixels.setPixelColour (x, y, owner.MakeColour (owner.h, 100.0 * x / width, 100.0 * (1.0 - double (y) / height)));
    }

    void PlaceMarker()
    {
        // The inverse of mouseDrag. The marker is 2 * markerEdge wide, so its centre lies
        // markerEdge to the right of its left edge: 50 % in a width of 214 gives left = 100 and
        // centre = 107, where the mouse was.
        marker.setBounds (juce::roundToInt ((getWidth() - 2 * markerEdge) * owner.s / 100.0),
                          juce::roundToInt ((1.0 - owner.v / 100.0) * (getHeight() - 2 * markerEdge)), 2 * markerEdge,
                          2 * markerEdge);
    }

    MyColorSelector& owner;
    double lastHue = 0;
    ColorSpaceMarker marker;
    juce::Image colours;
};

// ---- Strip of hues ----

class MyColorSelector::HueSelectorMarker : public juce::Component
{
public:
    HueSelectorMarker() { setInterceptsMouseClicks (false, false); }

    void paint (juce::Graphics& g) override
    {
        const auto w = float (getWidth()), h = float (getHeight());
        juce::Path arrows;
        // Two arrows point inwards from the sides and leave the middle free, so that the chosen
        // hue can be seen between them.
        arrows.addTriangle (1, 1, 0.3f * w, 0.5f * h, 1, h - 1);
        arrows.addTriangle (w - 1, 1, 0.7f * w, 0.5f * h, w - 1, h - 1);
        g.setColour (juce::Colours::white.withAlpha (0.75f));
        g.fillPath (arrows);
        g.setColour (juce::Colours::black.withAlpha (0.75f));
        g.strokePath (arrows, juce::PathStrokeType (1.2f));
    }
};

class MyColorSelector::HueSelector : public juce::Component
{
public:
    explicit HueSelector (MyColorSelector& owner) : owner (owner) { addAndMakeVisible (marker); }

    void Update()
    {
        // In a height of 214 a hue of 180 puts the top at 100 and the arrow tips at 107.
        marker.setBounds (0, juce::roundToInt ((getHeight() - 2 * markerEdge) * owner.h / 360.0), getWidth(), 2 * markerEdge);
    }

    void paint (juce::Graphics& g) override
    {
        juce::ColourGradient gradient;
        gradient.isRadial = false;
        gradient.point1.setXY (0, float (markerEdge));
        gradient.point2.setXY (0, float (getHeight()));
        // The strip shows pure hues whatever s and v are, so it needs no new paint when they
        // change. HSLuv turns every hue white at lightness 100, hence 50 there.
        for (int degree = 0; degree <= 360; ++degree)
            gradient.addColour (degree / 360.0, owner.MakeColour (degree, 100.0, owner.hsluv ? 50.0 : 100.0));
        g.setGradientFill (gradient);
        g.fillRect (getLocalBounds().reduced (markerEdge));
    }

    void resized() override { Update(); }
    void mouseDown (const juce::MouseEvent& event) override { mouseDrag (event); }

    void mouseDrag (const juce::MouseEvent& event) override
    {
        owner.SetHue (double (event.y - markerEdge) / (getHeight() - 2 * markerEdge) * 360.0);
    }

private:
    MyColorSelector& owner;
    HueSelectorMarker marker;
};

// ---- Sliders ----

class MyColorSelector::ColorSlider : public juce::Slider
{
public:
    ColorSlider (const juce::String& name, double maximum, double step, int decimals) : juce::Slider (name), decimals (decimals)
    {
        setRange (0, maximum, step);
    }

    juce::String getTextFromValue (double number) override
    {
        return decimals > 0 ? juce::String (number, decimals) : juce::String (juce::roundToInt (number));
    }

    double getValueFromText (const juce::String& text) override
    {
        // Text that gives no finite number leaves the slider at its value.
        const double typed = typedNumber (text);
        return std::isfinite (typed) ? typed : getValue();
    }

private:
    const int decimals;
};

// ---- The selector ----

MyColorSelector::MyColorSelector (bool hsluv, bool showAlpha) : hsluv (hsluv), showAlpha (showAlpha)
{
    colourSpace = std::make_unique<ColorSpace> (*this);
    hueSelector = std::make_unique<HueSelector> (*this);
    addAndMakeVisible (*colourSpace);
    addAndMakeVisible (*hueSelector);

    // All four sliders exist even without alpha, because Update sets and ChangeColour reads all of
    // them. The alpha slider then just stays hidden.
    const auto make = [] (const char* name, double maximum, double step, int decimals)
    { return std::make_unique<ColorSlider> (Translate (name), maximum, step, decimals); };
    sliders[0] = hsluv ? make ("Hue", 360, 0.1, 1) : make ("Red", 255, 1, 0);
    sliders[1] = hsluv ? make ("Saturation", 100, 0.1, 1) : make ("Green", 255, 1, 0);
    sliders[2] = hsluv ? make ("Lightness", 100, 0.1, 1) : make ("Blue", 255, 1, 0);
    sliders[3] = make ("Alpha", 1, 0.01, 2);
    for (auto& slider : sliders)
    {
        slider->onValueChange = [this] { ChangeColour(); };
        addChildComponent (*slider);
    }
    for (int i = 0; i < GetSliderCount(); ++i)
        sliders[i]->setVisible (true);

    // Derives h, s and v from the initial white and brings the sliders in line without a
    // notification, so that ChangeColour isn't called during construction.
    TakeColour (colour);
    Update (juce::dontSendNotification);
    // Keys that a focused child doesn't use climb up to its parents, so copy and paste also work
    // while a slider has the focus.
    addKeyListener (this);
}

MyColorSelector::~MyColorSelector()
{
    removeKeyListener (this);
}

// Hue is in degrees, the others in percent. The value is lightness in HSLuv and brightness in HSB.
// Callers that edit the colour put its alpha back themselves.
juce::Colour MyColorSelector::MakeColour (double hue, double saturation, double value) const
{
    return hsluv ? colourFromHsluv (hue, saturation, value) : colourFromHSB (hue, saturation, value);
}

juce::Colour MyColorSelector::GetCurrentColour() const
{
    return showAlpha ? colour : colour.withAlpha (uint8_t (255));
}

void MyColorSelector::TakeColour (const juce::Colour& newColour)
{
    // Without an alpha slider the user couldn't see or change a transparency, so it is dropped on
    // the way in.
    colour = showAlpha ? newColour : newColour.withAlpha (uint8_t (255));
    if (hsluv)
        colourToHsluv (colour, &h, &s, &v);
    else
        colourToHSB (colour, &h, &s, &v);
}

void MyColorSelector::SetCurrentColour (const juce::Colour& newColour, juce::NotificationType notification)
{
    // An equal colour also leaves h, s and v alone instead of deriving them again.
    if (newColour == colour)
        return;
    TakeColour (newColour);
    Update (notification);
}

void MyColorSelector::SetHue (double hue)
{
    hue = juce::jlimit (0.0, 360.0, hue);
    if (hue == h)
        return;
    h = hue;
    // The new colour is computed from h, s and v and not the other way round, so a change of hue
    // doesn't touch saturation and value.
    colour = MakeColour (h, s, v).withAlpha (colour.getFloatAlpha());
    Update (juce::sendNotification);
}

void MyColorSelector::SetSV (double saturation, double value)
{
    saturation = juce::jlimit (0.0, 100.0, saturation);
    value = juce::jlimit (0.0, 100.0, value);
    if (saturation == s && value == v)
        return;
    s = saturation;
    v = value;
    colour = MakeColour (h, s, v).withAlpha (colour.getFloatAlpha());
    Update (juce::sendNotification);
}

void MyColorSelector::ChangeColour()
{
    if (hsluv)
    {
        // Taken straight from the sliders, as a way through the 8-bit colour and back would round
        // them.
        h = sliders[0]->getValue();
        s = sliders[1]->getValue();
        v = sliders[2]->getValue();
        colour = colourFromHsluv (h, s, v).withAlpha (float (sliders[3]->getValue()));
    }
    else
    {
        // Cuts off the fraction, which matters for alpha only: 0.5 * 255 = 127.5 becomes 127.
        // Update then sets 127 / 255 = 0.498, which the slider's step of 0.01 rounds back to 0.50,
        // so the slider sees no change and doesn't signal again.
        const auto byte = [] (double value) { return uint8_t (int (value)); };
        TakeColour (juce::Colour (byte (sliders[0]->getValue()), byte (sliders[1]->getValue()), byte (sliders[2]->getValue()),
                                  byte (sliders[3]->getValue() * 255)));
    }
    Update (juce::sendNotification);
}

void MyColorSelector::Update (juce::NotificationType notification)
{
    const double values[] = {hsluv ? h : colour.getRed(), hsluv ? s : colour.getGreen(), hsluv ? v : colour.getBlue(),
                             colour.getFloatAlpha()};
    // With sendNotification a slider whose value changes calls ChangeColour later, when all four
    // are set. That call sets the same values again, and the exchange ends. The steps count here:
    // an HSLuv hue of 123.456 from the strip settles at 123.5.
    for (size_t i = 0; i < 4; ++i)
        sliders[i]->setValue (values[i], notification);
    colourSpace->Update();
    hueSelector->Update();

    if (notification != juce::dontSendNotification)
        sendChangeMessage();
    // Delivers the message before this returns, instead of from the message loop.
    if (notification == juce::sendNotificationSync)
        dispatchPendingMessages();
}

void MyColorSelector::resized()
{
    const int count = GetSliderCount();
    // At 300 high, three sliders take min (90, 70) = 70 and leave 222 for the area; four take min
    // (90, 92) = 90 and leave 202.
    const int sliderSpace = juce::jmin (proportionOfHeight (0.3f), 22 * count + edgeGap);
    const int hueWidth = juce::jmin (proportionOfWidth (0.15f), 50);
    const int areaHeight = getHeight() - edgeGap - sliderSpace - edgeGap;
    colourSpace->setBounds (edgeGap, edgeGap, getWidth() - edgeGap - hueWidth - 4, areaHeight);
    const int hueX = colourSpace->getRight() + 4;
    hueSelector->setBounds (hueX, edgeGap, getWidth() - edgeGap - hueX, areaHeight);

    const int rowHeight = juce::jmax (4, sliderSpace / count);
    for (int i = 0; i < count; ++i)
        sliders[i]->setBounds (proportionOfWidth (0.22f), getHeight() - sliderSpace - edgeGap + i * rowHeight,
                               proportionOfWidth (0.75f), rowHeight - 2);
}

void MyColorSelector::paint (juce::Graphics& g)
{
    const auto& settings = Settings();
    g.fillAll (juce::Colour (settings.uiColorMain).withAlpha (uint8_t (255)));
    g.setColour (juce::Colour (settings.uiColorText));
    g.setFont (makeFont (11.0f));
    // The names are drawn here, in the space that resized leaves to the left of the sliders.
    for (int i = 0; i < GetSliderCount(); ++i)
        g.drawFittedText (sliders[i]->getName() + ":", 0, sliders[i]->getY(), sliders[i]->getX() - 4, sliders[i]->getHeight(),
                          juce::Justification::centredRight, 1);
}

bool MyColorSelector::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    if (key == juce::KeyPress ('c', juce::ModifierKeys::ctrlModifier, 0))
    {
        juce::SystemClipboard::copyTextToClipboard (GetCurrentColour().toDisplayString (showAlpha).toLowerCase());
        return true;
    }
    if (key == juce::KeyPress ('v', juce::ModifierKeys::ctrlModifier, 0))
    {
        if (const auto text = juce::SystemClipboard::getTextFromClipboard(); text.isNotEmpty())
        {
            // Six digits have no alpha: "ff0000" is read as 0x00ff0000, fully transparent, and is
            // made opaque here. Eight digits keep their alpha unless it is 00.
            const auto pasted = juce::Colour::fromString (text);
            SetCurrentColour (pasted.isTransparent() ? pasted.withAlpha (1.0f) : pasted, juce::sendNotification);
        }
        return true;
    }
    return false;
}
