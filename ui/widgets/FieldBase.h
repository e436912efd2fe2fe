#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// One row of a form: a caption, a control and its units. A field derives from this and then from the toolkit's control.
// The owner adds the control to itself and lays it out by the hints; the caption follows the control.
class MyBaseComp
{
public:
    // Hears every change that the user makes. Setting a value from code is silent.
    class Listener
    {
    public:
        virtual ~Listener() = default;

        virtual void Clicked (MyBaseComp*) {}
        virtual void IntValueChanged (MyBaseComp*, int /*value*/) {}
        virtual void DoubleValueChanged (MyBaseComp*, double /*value*/) {}
        virtual void TextValueChanged (MyBaseComp*, const juce::String& /*text*/) {}
        virtual void MultiValueChanged (MyBaseComp*, int /*item*/, bool /*state*/) {}
        virtual void Int64ValueChanged (MyBaseComp*, int64_t /*value*/) {}
    };

    MyBaseComp();
    virtual ~MyBaseComp() = default;
    MyBaseComp (const MyBaseComp&) = delete;
    MyBaseComp& operator= (const MyBaseComp&) = delete;

    virtual void SetCaption (const juce::String& text);
    virtual void SetListener (Listener* newListener) { listener = newListener; } // not owned, null for none

    void SetUnitsText (const juce::String& text);
    juce::Label& GetCaptionLabel() { return captionLabel; }
    juce::Label& GetUnitsLabel() { return unitsLabel; }
    juce::String GetCaptionText() const { return captionLabel.getText(); }
    juce::String GetUnitsText() const { return unitsLabel.getText(); }

    // No layout reads these offsets.
    void SetXOffset (int offset) { xOffset = offset; }
    int GetXOffset() const { return xOffset; }
    void SetYOffset (int offset) { yOffset = offset; }
    int GetYOffset() const { return yOffset; }

    void SetLabelsVisible (bool visible);

    int width = 0; // 0: the rest of the row
    int height = 22;
    int ItemIndex = -1; // for owners that number their fields

protected:
    Listener* listener = nullptr;

private:
    juce::Label captionLabel, unitsLabel;
    int xOffset = 0;
    int yOffset = 0;
};
