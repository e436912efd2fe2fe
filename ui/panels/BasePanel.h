#pragma once

#include "app/commands/CommandItem.h"
#include "ui/widgets/Icons.h"
#include "ui/widgets/Panels.h"

// Only the left mouse button clicks it.
class Comp_DrawableButton : public juce::DrawableButton
{
public:
    Comp_DrawableButton();
    void SetImage (std::unique_ptr<juce::Drawable> image); // the button keeps a copy
    void mouseDown (const juce::MouseEvent& event) override;
    void mouseDrag (const juce::MouseEvent& event) override;
    void mouseUp (const juce::MouseEvent& event) override;
};

// Content of the call-out in which the operator types a number. It sends a change message when Return is pressed.
class Comp_Panel_Editor : public juce::Component,
                          public juce::ChangeBroadcaster,
                          private juce::TextEditor::Listener,
                          private juce::KeyListener
{
public:
    // axis: -1 for none. The title names it and the command.
    Comp_Panel_Editor (int axis, CommandID command, const juce::String& text);

    juce::String GetText() const { return editor.getText(); }
    juce::TextEditor& GetEditor() { return editor; }
    CommandID GetCommand() const { return command; }
    int GetAxis() const { return axis; }
    void Dismiss(); // closes the call-out around it

private:
    void textEditorTextChanged (juce::TextEditor&) override;
    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    using juce::Component::keyPressed;

    const int axis;
    const CommandID command;
    bool firstChange = true;
    MyLabel title;
    juce::TextEditor editor;
    juce::Rectangle<int> editorBounds; // of the widest number
};

// A row of the main screen's left column: an icon to click, a large number, and perhaps a smaller second one, whose place within
// a range shows as a mark at the bottom edge.
class Comp_BasePanel : public Comp_Base, protected juce::Button::Listener, private juce::ChangeListener
{
public:
    explicit Comp_BasePanel (int frameStyle);
    ~Comp_BasePanel() override;

    void SetValueColour (juce::Colour colour) override;
    void SetCaptionColour (juce::Colour colour) override; // of the icon too

    void SetValue (double newValue); // NaN for none
    double GetValue() const { return value; }
    void SetSecondValue (double newValue);
    double GetSecondValue() const { return secondValue; }
    virtual void ShowSecondValue (bool show);
    bool IsSecondValueShown() const { return secondValueLabel.isVisible(); }
    void SetSecondValueColour (juce::Colour colour);
    void SetDecimals (int count);
    int GetDecimals() const { return decimals; }
    void SetRange (double minimum, double maximum); // of the second value; equal ones show no mark

    void SetCaptionImage (IconData icon, bool isImage, juce::Colour colour); // an SVG image or path data
    Comp_DrawableButton& GetCaptionButton() { return captionButton; }
    juce::Label& GetValueLabel() { return valueLabel; }
    void UpdateValueFont (float pixels);

    void mouseDown (const juce::MouseEvent& event) override;
    void mouseDoubleClick (const juce::MouseEvent& event) override;
    void paint (juce::Graphics& g) override;
    void resized() override;

protected:
    virtual void ShowPopupMenu (juce::Point<int> /*screenPosition*/) {}
    virtual void DoubleClicked() {}
    // What the operator typed into the call-out and confirmed
    virtual void ValueEntered (const juce::String& /*text*/, CommandID /*command*/) {}

    void OpenValueEditor (int axis, CommandID command, double current, juce::Colour text, juce::Colour back);
    void LayOutValues (juce::Rectangle<int> area);

private:
    void changeListenerCallback (juce::ChangeBroadcaster* source) override;
    void BuildCaptionImage();
    void ShowValues();

    int decimals;
    double value, secondValue;
    double rangeMin = 0, rangeMax = 0;
    Comp_DrawableButton captionButton;
    IconData captionIcon;
    bool captionIsImage = false;
    juce::Label valueLabel, secondValueLabel;
    juce::Component::SafePointer<Comp_Panel_Editor> valueEditor;
};

// A typed number as it goes into a command: cut to four decimals.
double cutToFourDecimals (double value);
