#pragma once

#include "machine/Controller.h"
#include "ui/widgets/Led.h"
#include "ui/widgets/Panels.h"

// A row of lamps at the right of its caption: signals of the controller.
class Comp_ValueIO : public Comp_Base
{
public:
    // The kinds that a state page file names: "output", "extin1" and so on; null for another.
    static std::unique_ptr<Comp_ValueIO> Create (const juce::String& kind);

    void SetName (const juce::String& text) { nameLabel.setText (text, juce::dontSendNotification); }
    int GetRowSize() const { return rowSize; } // the edge of a lamp
    void SetRowSize (int pixels);

    void UpdateState() override;
    int GetPreferredHeight() const override;
    void SetCaptionColour (juce::Colour colour) override;
    void resized() override;

protected:
    explicit Comp_ValueIO (int bitCount = 0);

    virtual void ShowValues() = 0; // the machine is connected
    virtual void PlaceLeds() {}    // those in `leds`

    void ShowBits (uint32_t word);
    Comp_LED& AddLed (const juce::String& text);
    void Place (Comp_LED* led, int fromRight, int width) const { led->setBounds (getWidth() - fromRight, top, width, rowSize); }

    static constexpr int margin = 5;
    static constexpr int overlap = 4; // of neighbouring lamps, whose drawing leaves a margin

    int rowSize;
    int top = margin; // of the first line of lamps
    Comp_LEDArr bits;
    std::vector<std::unique_ptr<Comp_LED>> leds; // beside those in `bits`; null is a gap

private:
    void Arrange (bool captionAbove);
    bool HidesCaption() const;

    juce::Label nameLabel;
};

// Lamps from a list such as "ES,,O1,_spindle_on".
class Comp_ValueIOCustom : public Comp_ValueIO
{
public:
    void SetLEDs (const juce::String& list, int size); // size 0: as before
    int GetTotalWidth() const;

private:
    void ShowValues() override;
    void PlaceLeds() override;
    int GetStep (const Comp_LED* led) const { return led != nullptr ? rowSize - overlap : (rowSize - overlap) / 2; }
};

// Lamps as the controller describes them. A double-click unfolds the lines that are hidden at first.
class Comp_ValueIOGroup : public Comp_ValueIO
{
public:
    explicit Comp_ValueIOGroup (const IONameTable& description);

    int GetPreferredHeight() const override { return top + shownLines * rowSize + margin; }
    void mouseDoubleClick (const juce::MouseEvent&) override;

private:
    void ShowValues() override;
    void PlaceLeds() override;

    const IONameTable table;
    const int foldedLines; // 0: nothing to unfold
    int totalLines = 1;
    int shownLines;
};
