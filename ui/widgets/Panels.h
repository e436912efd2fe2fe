#pragma once

#include "ui/widgets/Fields.h"
#include "ui/widgets/Toolbar.h"

class MyDocumentWindow;

// Base of every panel, pane and dialog: title, fonts, colours and a frame. It does not register itself for state updates.
class Comp_Base : public juce::Component, public UIState
{
public:
    explicit Comp_Base (int frameStyle);
    ~Comp_Base() override = default;

    virtual void WindowShown() {}         // the window around it has become visible
    virtual void UpdateSettings();        // new settings: colours that came from the settings change with them
    virtual void ApplyDefaultCaption() {} // another language
    virtual void WhenWorkMayGo (std::function<void()> then) { then(); } // at once, or when the user agrees to lose what was typed
    void UpdateState() override {}
    virtual int GetPreferredHeight() const; // -1 for none
    virtual void SetValueColour (juce::Colour colour) { valueColour = colour; }
    virtual void SetCaptionColour (juce::Colour colour) { captionColour = colour; }

    void paint (juce::Graphics& g) override;

    juce::Font& GetValueFont() { return valueFont; }
    void SetValueFontHeight (float pixels) { valueFont.setHeight (pixels); }
    juce::Font& GetCaptionFont() { return captionFont; }
    void SetCaptionFontHeight (float pixels) { captionFont.setHeight (pixels); }

    void SetBackgroundColour (juce::Colour colour) { backgroundColour = colour; }
    juce::Colour GetBackgroundColour() const { return backgroundColour; }
    void SetFrameColour (juce::Colour colour) { frameColour = colour; }
    juce::Colour GetValueColour() const { return valueColour; }
    juce::Colour GetCaptionColour() const { return captionColour; }

    // The owner gave the panel a colour of its own. Only for owners.
    bool IsValueColourSet() const { return valueColourSet; }
    void SetValueColourSet (bool set) { valueColourSet = set; }
    bool IsCaptionColourSet() const { return captionColourSet; }
    void SetCaptionColourSet (bool set) { captionColourSet = set; }

    void SetFrameStyle (int style) { frameStyle = style; }

    MyDocumentWindow* GetDocumentWindow() const; // null outside of one

    juce::String title;
    int marginTop = 0, marginBottom = 0, marginLeft = 0, marginRight = 0; // strips without the frame

protected:
    juce::Rectangle<int> WithoutFrame (juce::Rectangle<int> area) const;

private:
    juce::Font valueFont, captionFont;
    juce::Colour backgroundColour, frameColour, valueColour, captionColour;
    uint32_t mainSetting, outlineSetting, textSetting; // when the colours were taken
    bool valueColourSet = false, captionColourSet = false;
    int frameStyle;
};

// Base of the dialogs. Return is OK and Escape Cancel, also when their buttons are not shown.
class Comp_WithButtons : public Comp_Base, public juce::Button::Listener, public juce::KeyListener
{
public:
    // Apply mode: when the user wants it so, the dialog stays open after OK, which is named Apply.
    Comp_WithButtons (bool redrawOnOK, bool applyMode, bool showOK = true, bool showCancel = true, int buttonWidth = 0,
                      int buttonHeight = 0);

    virtual void OnOK() = 0;
    virtual void OnCancel() {}
    virtual void OnButton (juce::Button*) {}
    virtual bool OnKey (const juce::KeyPress&, juce::Component*) { return false; }
    virtual void ResizedContent (juce::Rectangle<int> area) = 0;

    void buttonClicked (juce::Button* button) override;
    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    using Comp_Base::keyPressed;
    void resized() override;
    int GetPreferredHeight() const override { return -1; }

    int GetButtonWidth() const { return buttonWidth; }
    int GetButtonHeight() const { return buttonHeight; }
    void PressOK(); // when it can be pressed

    MyTextButton okButton, cancelButton;

private:
    bool StaysOpen() const;
    void Accept();
    void Cancel();

    const bool redrawOnOK, applyMode;
    const int buttonWidth, buttonHeight;
};

// Base of the panes: a toolbar at the left, the content right of it. Call UpdateSettings once after construction: it fills the
// toolbar.
class Comp_WithToolbar : public Comp_Base, public juce::Button::Listener
{
public:
    explicit Comp_WithToolbar (bool framed);

    virtual void ResizedContent (juce::Rectangle<int> area) = 0;
    virtual void ToolbarButtonClicked (MyToolbarButton* button) = 0;
    virtual juce::ToolbarItemComponent* CreateToolbarItem (int index) = 0; // a new one, null after the last

    void UpdateSettings() override;
    void buttonClicked (juce::Button* button) override;
    void buttonStateChanged (juce::Button* button) override;
    void resized() override;
    int GetPreferredHeight() const override { return -1; }

    bool IsUnframed() const { return unframed; } // one of the middle tabs
    MyToolbar& GetToolbar() { return toolbar; }

protected:
    // For CreateToolbarItem
    static constexpr int closeButton = 100;
    MyToolbarButton* NewButton (int itemId, const juce::String& icon, const juce::String& label) const;
    juce::ToolbarItemComponent* NewSpacer() const;
    juce::ToolbarItemComponent* NewLastItem (int index) const; // a tab ends with the Close button, which a window has itself

private:
    const bool unframed;
    MyToolbar toolbar;
};

// Shows the name of a toolbar button beside it when the pointer enters it. For listeners of toolbar buttons.
void showToolbarHint (juce::Button* button);

// Scrolls one page of a tabbed panel, which it does not own.
class Comp_TabViewport : public juce::Viewport
{
public:
    explicit Comp_TabViewport (juce::Component* page);
    juce::Component* GetPage() const { return page; }
    void visibleAreaChanged (const juce::Rectangle<int>& area) override;

    int tabIndex = -1;
    bool recordScroll = false; // from when the owner has restored the position on

private:
    juce::Component* page;
};

// Lengths as the user wants to see them.
bool showsInches();
double mmToDisplayUnits (double mm);
double displayUnitsToMm (double value);
juce::String displayUnitsText();
// The interval in inches of a field with this interval in millimetres: with one more decimal, up to four.
double intervalInInches (double interval);
