/*
 * Paints a lamp whose level picks its colours and the length of its bar, and lays out a row of
 * such lamps from the right edge leftwards. The setters store a value and ask for a repaint;
 * paint() works out the geometry from the component's bounds. Colours come from the settings and
 * follow them until an owner replaces them. In the row, count and size reach the lamps' bounds
 * only at the next resized().
 */
#include "ui/widgets/Led.h"

#include "settings/Settings.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
// The order matters: the constructor and lookAndFeelChanged() match these five entries to the
// colour members by index.
std::array<juce::Colour, 5> coloursOfSettings()
{
    const auto& settings = Settings();
    return {juce::Colour (settings.uiColorMain).withAlpha (1.0f), juce::Colour (settings.uiLEDColorOrange),
            juce::Colour (settings.uiLEDColorRed), juce::Colour (settings.uiLEDColorGreen),
            juce::Colour (settings.uiLEDColorBlue)};
}
}

// ---- One lamp ----

Comp_LED::Comp_LED() : fromSettings (coloursOfSettings()), font (makeLEDFont (13.0f))
{
    colourUndefined = fromSettings[0];
    colourError = fromSettings[1];
    colourOff = fromSettings[2];
    colourOn = fromSettings[3];
    colourPartial = fromSettings[4];
}

void Comp_LED::lookAndFeelChanged()
{
    // A colour that still equals the one last taken from the settings moves on to the new one; a
    // different one belongs to an owner and stays.
    const auto now = coloursOfSettings();
    juce::Colour* const colours[] = {&colourUndefined, &colourError, &colourOff, &colourOn, &colourPartial};
    for (size_t i = 0; i < now.size(); ++i)
        if (*colours[i] == fromSettings[i])
            *colours[i] = now[i];
    fromSettings = now;
}

void Comp_LED::SetLevel (double newLevel)
{
    if (newLevel == level)
        return;
    level = newLevel;
    repaint();
}

void Comp_LED::SetText (const juce::String& newText)
{
    text = newText;
    UpdateFont();
}

void Comp_LED::SetSize (int pixels)
{
    size = pixels;
    UpdateFont();
}

void Comp_LED::UpdateFont()
{
    // Size 20 gives 8.5, raised to 9: longer text gets height 9, a single character 12.6.
    const float height = juce::jmax (9.0f, float (size) / 1.6f - 4.0f);
    font.setHeight (text.length() > 1 ? height : 1.4f * height);
    repaint();
}

void Comp_LED::FillPill (juce::Graphics& g, juce::Rectangle<float> area, juce::Rectangle<float> body, juce::Colour colour) const
{
    // The gradient spans the whole body even when only a bar is filled, so a bar is shaded like
    // the full lamp. Laying the colour over white keeps the fill opaque.
    const auto tint = juce::Colours::white.overlaidWith (colour.withMultipliedAlpha (0.5f));
    juce::ColourGradient gradient (tint, 0, body.getY(), tint, 0, body.getBottom(), false);
    gradient.addColour (0.4, juce::Colours::white.overlaidWith (colour));
    g.setGradientFill (gradient);
    g.fillRoundedRectangle (area, juce::jmin (body.getHeight() / 2, area.getWidth() / 2, area.getHeight() / 2));
}

void Comp_LED::paint (juce::Graphics& g)
{
    const auto height = 0.66f * float (getHeight());
    if (height <= 1)
        return;
    const float inset = 0.17f * float (getHeight()) - 1;
    const juce::Rectangle<float> body (inset, inset, 0.66f * float (getWidth()), height);

    // A full lamp skips this, as the bar below covers the body. NaN passes the negated test and
    // ends as colourUndefined.
    if (! (level >= 1))
        FillPill (g, body, body,
                  level == -2 ? colourError : (level > 0 ? colourPartial : (level == 0 ? colourOff : colourUndefined)));
    if (level > 0)
    {
        // A short bar is a smaller pill in the middle.
        const float length = float (juce::jmin (level, 1.0)) * body.getWidth();
        // With a body 13.2 wide and high, level 0.25 gives a length of 3.3 and 5.94 missing, so
        // the bar is 7.26 high.
        const float missing = juce::jmax (0.0f, 0.7f * height - length);
        FillPill (g, body.withWidth (length).reduced (0, missing / 2), body, colourOn);
    }

    g.setColour (juce::Colours::black.withAlpha (0.7f));
    g.drawRoundedRectangle (body, height / 2, 1.0f);
    if (text.isNotEmpty())
    {
        g.setFont (font);
        g.drawText (text, body.translated (0, 0.5f), juce::Justification::centred, false);
    }
}

// ---- A row of them ----

Comp_LEDArr::Comp_LEDArr() : ledSize (Settings().uiStateIOLedSize)
{
    for (int i = 0; i < total; ++i)
    {
        auto* led = leds.add (new Comp_LED());
        led->SetText (juce::String (i + 1));
        addAndMakeVisible (led);
    }
}

void Comp_LEDArr::SetLEDSize (int pixels)
{
    ledSize = pixels;
    for (auto* led : leds)
        led->SetSize (pixels);
}

void Comp_LEDArr::SetCount (int newCount)
{
    count = juce::jlimit (0, total, newCount);
    for (int i = count; i < total; ++i)
        leds[i]->setVisible (false);
}

void Comp_LEDArr::resized()
{
    // x is the distance from the right edge to a lamp's left side. With size 20 the first four lie
    // at 20, 36, 52 and 68, the next group starts at 89.
    int x = ledSize, y = 5;
    for (int i = 0; i < count; ++i)
    {
        leds[i]->setVisible (true);
        leds[i]->setBounds (getWidth() - x, y, ledSize, ledSize);
        const bool lastOfGroup = i % 4 == 3;
        x += ledSize + (lastOfGroup ? 1 : -4);
        if (perRow != 0 && i % perRow == perRow - 1)
        {
            x = ledSize;
            y += ledSize;
        }
    }
}
