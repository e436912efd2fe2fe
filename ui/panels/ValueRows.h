#pragma once

#include "ui/widgets/Panels.h"

struct ModalValues;
namespace Kestrovan::ExpressionUtils
{
class ParsedText;
}

// A caption and a value
class Comp_LabelRow : public Comp_Base
{
public:
    void SetValueColour (juce::Colour colour) override;
    void SetCaptionColour (juce::Colour colour) override;

protected:
    Comp_LabelRow (float valueHeight, int valuePlace, int captionPlace); // both justifications

    juce::Label captionLabel, valueLabel;
};

// The active codes of one sort: words that wrap below their caption.
class Comp_BaseText : public Comp_LabelRow
{
public:
    using Build = juce::String (*) (const ModalValues& values);

    Comp_BaseText (const char* caption, Build build);

    void SetText (const juce::String& newText);
    void UpdateState() override;
    int GetPreferredHeight() const override; // at the row's width
    void resized() override;

private:
    const Build build;
};

struct Comp_ValueGCodes : Comp_BaseText
{
    Comp_ValueGCodes() : Comp_BaseText ("Wnd/GCode/Active G-Codes", BuildText) {}
    static juce::String BuildText (const ModalValues& values);
};

struct Comp_ValueMCodes : Comp_BaseText
{
    Comp_ValueMCodes() : Comp_BaseText ("Wnd/GCode/Active M-Codes", BuildText) {}
    static juce::String BuildText (const ModalValues& values);
};

struct Comp_ValueOtherCodes : Comp_BaseText
{
    Comp_ValueOtherCodes() : Comp_BaseText ("Wnd/GCode/Other Codes", BuildText) {}
    static juce::String BuildText (const ModalValues& values);
};

// How a number reads; from 0 on the number of decimals.
enum ValueKind
{
    ValueBool = -1,
    ValueHex = -2,
    ValueDuration = -3, // of seconds
    ValueDateTime = -4, // of seconds since 1970
    ValueColour = -5
};

juce::String valueToText (double value, int kind); // "---" for none

// One number beside its caption
class Comp_BaseValue : public Comp_LabelRow
{
public:
    Comp_BaseValue();

    void SetCaption (const juce::String& text) { captionLabel.setText (text, juce::dontSendNotification); }
    void SetType (int newKind);
    void SetValue (double newValue);
    double GetValue() const { return value; }
    virtual void SetTextSize (int pixels);

    void resized() override;

private:
    int kind;
    double value = std::nan ("");
};

// A parameter of the program or of the system
class Comp_ValueParam : public Comp_BaseValue
{
public:
    // name, or name|element; the element may be the name of a parameter that holds it.
    explicit Comp_ValueParam (const juce::String& reference) : reference (reference) {}
    void UpdateState() override;
    void mouseDown (const juce::MouseEvent& event) override; // the right button offers name and value to copy

private:
    const juce::String reference;
};

class Comp_ValueExpr : public Comp_BaseValue
{
public:
    explicit Comp_ValueExpr (const juce::String& expression);
    void UpdateState() override;

private:
    const std::shared_ptr<Kestrovan::ExpressionUtils::ParsedText> expression;
    int failures = 0; // in a row
};

// A heading
class Comp_ValueLabel : public Comp_BaseValue
{
public:
    explicit Comp_ValueLabel (const juce::String& text);
    void SetTextSize (int pixels) override;
};
