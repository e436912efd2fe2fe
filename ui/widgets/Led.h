#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// A lamp with a short label; between off and on it is a bar.
class Comp_LED : public juce::Component
{
public:
    Comp_LED();

    void SetUndefined() { SetLevel (-1); }
    void SetError() { SetLevel (-2); }
    void SetState (bool on) { SetLevel (on ? 1 : 0); }
    void SetLevel (double newLevel); // 0 to 1
    double GetLevel() const { return level; }
    void SetText (const juce::String& newText);
    const juce::String& GetText() const { return text; }
    void SetSize (int pixels);
    void paint (juce::Graphics& g) override;
    void lookAndFeelChanged() override;

    std::function<bool()> isOn; // for the panel around it, which asks for the state

    // Those of the settings until an owner sets its own.
    juce::Colour colourUndefined, colourError, colourOff, colourOn, colourPartial;

private:
    std::array<juce::Colour, 5> fromSettings;

    void UpdateFont();
    void FillPill (juce::Graphics& g, juce::Rectangle<float> area, juce::Rectangle<float> body, juce::Colour colour) const;

    juce::Font font;
    int size = 20;
    juce::String text;
    double level = 0;
};

// Bits "1" to "32" from the right edge to the left, in groups of four.
class Comp_LEDArr : public juce::Component
{
public:
    Comp_LEDArr();

    Comp_LED* GetLED (int index) const { return leds[index]; } // null out of range
    void SetLEDSize (int pixels);
    int GetLEDSize() const { return ledSize; }
    void SetPerRow (int count) { perRow = count; } // 0: one row
    int GetPerRow() const { return perRow; }
    void SetCount (int newCount); // the next layout shows them
    int GetCount() const { return count; }
    void resized() override;

private:
    static constexpr int total = 32;

    juce::OwnedArray<Comp_LED> leds;
    int perRow = 0;
    int count = total;
    int ledSize;
};
