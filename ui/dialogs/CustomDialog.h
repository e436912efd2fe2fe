#pragma once

#include "ui/widgets/AnswerDelay.h"
#include "ui/widgets/DialogHost.h"

// A dialog that is put together item by item, by a script or by a program that runs. Its window does not own it.
// Positions: x below -32767 and y below 0 take the place under the item before. Sizes of 0 or less take the item's own.
// Colours are ARGB, 0 the usual one. Every item has a value, under the index that the Add functions return.
class Comp_DlgCustom : public Comp_WithButtons, public MyBaseComp::Listener
{
public:
    enum Flags
    {
        NoCancel = 1
    };

    Comp_DlgCustom (const juce::String& title, int flags, int width, int height, int buttonWidth, int buttonHeight);
    ~Comp_DlgCustom() override;

    int AddImage (const juce::Image& image, const juce::String& name, int x, int y, int w, int h);
    int AddLabel (const juce::String& text, int x, int y, int w, int h, uint32_t argb);
    // One check box, or one radio button for each choice; the value is then the number of the chosen one, from 1 on.
    // h has no effect.
    int AddCheckbox (const juce::String& caption, const juce::StringArray& items, int value, int x, int y, int w, int h,
                     uint32_t argb);
    int AddInput (const juce::String& caption, int decimals, int x, int y, int w, double value, double min, double max, int h,
                  uint32_t argb, int moreDecimals = 0);
    void ApplySize(); // once all items are there

    int GetResult() const { return Result; } // DialogClosed while open
    double GetValue (int index) const;       // NaN for items without a value
    int GetItemCount() const { return int (Values.size()); }
    juce::Point<int> GetItemsEnd() const; // the lower right corner of what is there

    void OpensByItself() { delay.emplace (*this, okButton); }
    void OnOK() override;
    void OnCancel() override { Result = DialogCancel; }
    void OnButton (juce::Button*) override { Result = DialogOther; }
    void ResizedContent (juce::Rectangle<int>) override {}
    void DoubleValueChanged (MyBaseComp* field, double value) override;
    void MultiValueChanged (MyBaseComp* field, int item, bool state) override;

private:
    struct Place
    {
        int x, y;
    };

    Place ResolvePlace (int x, int y) const;
    int Register (juce::Component* item, MyBaseComp* field, Place place, int w, int h, double value);
    static void SetColour (MyBaseComp& field, uint32_t argb);
    // 80 pixels for the caption, when there is one.
    static int SetCaption (MyBaseComp& field, const juce::String& caption);

    juce::OwnedArray<juce::Component> Items;
    std::vector<double> Values;
    std::optional<AnswerDelay> delay;
    int Result = DialogClosed;
    int NextX = 10, NextY = 10;
    int ContentWidth, ContentHeight;
};

// Shows the dialog in a window that cuts nothing off, as far as the display is large enough. The dialog goes on to exist.
MyDocumentWindow* openScriptDialog (Comp_DlgCustom& dialog, std::function<void (int result)> closed);
