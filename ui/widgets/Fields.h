/*
 * Declares the fields of a form, each of them a MyBaseComp combined with a JUCE component, plus a
 * plain picture and a button type. Simple fields derive from the toolkit's control itself, while
 * toggle groups, buttons and addresses are components that hold their controls as children. The
 * toolkit's callbacks are private overrides that end in the listener of MyBaseComp. Address fields
 * share one base class that handles bytes, and their subclasses supply the format and the way a
 * change is reported.
 */
#pragma once

#include "ui/widgets/FieldBase.h"

// A caption with a value to read.
class MyLabel : public MyBaseComp, public juce::Label
{
public:
    MyLabel();
    void SetCaption (const juce::String& text) override;
    void SetText (const juce::String& text) { setText (text, juce::dontSendNotification); }
};

// Some lines to read.
class MyTextBox : public MyBaseComp, public juce::TextEditor
{
public:
    MyTextBox();
    void SetCaption (const juce::String& text) override;
    void SetText (const juce::String& text) { setText (text, false); }
    void lookAndFeelChanged() override;
};

// One line of text. Return and Escape go on to the dialog.
class MyTextEditor : public MyBaseComp, public juce::TextEditor, private juce::TextEditor::Listener
{
public:
    MyTextEditor();
    void SetCaption (const juce::String& text) override;
    // Silent: the listener hears only of edits, not of text set here.
    void SetText (const juce::String& text) { setText (text, false); }
    void lookAndFeelChanged() override;
    void enablementChanged() override;

private:
    void textEditorTextChanged (juce::TextEditor&) override;
};

// Several lines. What exceeds a limit gets an orange outline; only the maximum length also stops the input.
class MyTextMulti : public MyBaseComp, public juce::TextEditor, private juce::TextEditor::Listener
{
public:
    MyTextMulti();
    void SetCaption (const juce::String& text) override;
    void SetText (const juce::String& text) { setText (text, false); }
    void SetMaxLength (int characters);
    void SetMaxLineLength (int characters) { maxLineLength = characters; }
    void SetMaxLines (int lines) { maxLines = lines; }
    void setVisible (bool visible) override;
    void lookAndFeelChanged() override;
    void enablementChanged() override;

private:
    void textEditorTextChanged (juce::TextEditor&) override;
    bool IsAtLimit() const;

    int maxLength = 0, maxLineLength = 0, maxLines = 0; // 0: none
};

// A drop-down list whose choices are identified by item ids. The id is 0 when nothing is selected.
class MyComboBox : public MyBaseComp, public juce::ComboBox, private juce::ComboBox::Listener
{
public:
    MyComboBox();
    void SetCaption (const juce::String& text) override;
    void SetSelectedId (int id) { setSelectedId (id, juce::dontSendNotification); }
    // With a notification other than dontSendNotification, a changed selection reaches the
    // listener just as a choice by the user does.
    void SetSelectedIdNotify (int id, juce::NotificationType notification) { setSelectedId (id, notification); }
    int GetSelectedId() const { return getSelectedId(); }
    void setVisible (bool visible) override;

private:
    void comboBoxChanged (juce::ComboBox*) override;
};

// A group of toggles: one choice of several when they are exclusive, else each by itself.
class MyRadioButton : public MyBaseComp, public juce::Component, private juce::Button::Listener
{
public:
    MyRadioButton();
    ~MyRadioButton() override;
    void SetCaption (const juce::String& text) override;

    // A leading backslash begins a new row. The last added item decides whether the group is exclusive.
    juce::ToggleButton* AddItem (const juce::String& text, bool state, bool exclusive, int itemWidth);
    void SetState (int index, bool state);
    bool GetState (int index) const;
    juce::String GetItemText (int index) const;
    int GetSelectedIndex() const; // of the first that is on, -1 when none is
    int GetCount() const { return items.size(); }
    // Call this before adding items: AddItem reads it for each new one, and items already placed
    // don't move.
    void SetVertical (bool newVertical) { vertical = newVertical; }
    void Clear();
    void setVisible (bool visible) override;
    void lookAndFeelChanged() override;

private:
    void buttonClicked (juce::Button* button) override;

    bool vertical = false;
    // Owns the toggles, which are also child components of the group.
    juce::OwnedArray<juce::ToggleButton> items;
    // Where the next item goes: `nextX` and `rowY` within a horizontal group, `nextRowY`, the
    // bottom of the last item, within a vertical one. `maxWidth` is the widest extent so far and
    // becomes the width hint.
    int nextX = 0, rowY = 0, maxWidth = 0, nextRowY = 0;
};

// A push button inside a field. The button is a child with its own bounds, 80 by 25 at first, and
// doesn't resize with the field; use GetButton to change it.
class MyButton : public MyBaseComp, public juce::Component, private juce::Button::Listener
{
public:
    MyButton();
    void SetCaption (const juce::String& text) override;
    void SetButtonText (const juce::String& text);
    juce::TextButton& GetButton() { return button; }
    void setVisible (bool visible) override;

private:
    void buttonClicked (juce::Button* clicked) override;

    juce::TextButton button;
};

// An address as one small field a byte, the lowest byte first.
class MyAddressComponent : public MyBaseComp, public juce::Component, private juce::TextEditor::Listener
{
public:
    void SetCaption (const juce::String& text) override;
    void setVisible (bool visible) override;

protected:
    // Describes the row of editors. Positions are multiples of `fieldStep`, so the gap between two
    // editors is the step minus the width: 50 - 45 = 5 for MyIPComponent.
    struct Format
    {
        int fieldCount, fieldStep, fieldWidth, maxCharacters;
        // The characters that can be typed. Only the pointer is copied, so the text must outlive
        // the component, as a string literal does.
        const char* characters;
        bool hexadecimal;
    };

    explicit MyAddressComponent (const Format& format);
    void SetBytes (uint64_t value);
    uint64_t GetBytes() const;
    // Passes the address to the listener in the type that suits the subclass. It is called only
    // while a listener is set, so implementations use the pointer without a check.
    virtual void Report() = 0;

private:
    void textEditorTextChanged (juce::TextEditor& editor) override;
    int Read (const juce::TextEditor& editor) const;
    juce::String Write (int byte) const;

    // A copy, because the constructor's argument may be a temporary, while Read and Write need the
    // format for as long as the component exists.
    const Format format;
    juce::OwnedArray<MyTextEditor> fields;
};

class MyIPComponent : public MyAddressComponent
{
public:
    MyIPComponent();
    void SetValue (uint32_t address) { SetBytes (address); }
    uint32_t GetValue() const { return uint32_t (GetBytes()); }

private:
    void Report() override;
};

// A hardware address in six hexadecimal fields, the first being the lowest byte. SetValue ignores
// the upper 16 bits, and GetValue returns them as 0.
class MyMACComponent : public MyAddressComponent
{
public:
    MyMACComponent();
    void SetValue (uint64_t address) { SetBytes (address); }
    uint64_t GetValue() const { return GetBytes(); }

private:
    void Report() override;
};

class MySeparatorH : public MyBaseComp, public juce::Component
{
public:
    MySeparatorH();
    void paint (juce::Graphics& g) override;
};

class MySeparatorV : public MyBaseComp, public juce::Component
{
public:
    MySeparatorV();
    void paint (juce::Graphics& g) override;
};

// A picture at its own size.
class MyImage : public juce::Component
{
public:
    void SetImage (const juce::Image& newImage) { image.setImage (newImage); }
    void paint (juce::Graphics& g) override;

    juce::DrawableImage image;
};

// Adds nothing to the toolkit's button but a type of its own; the constructors are inherited.
class MyTextButton : public juce::TextButton
{
public:
    using juce::TextButton::TextButton;
};
