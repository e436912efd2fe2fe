#pragma once

#include "ui/widgets/FieldBase.h"

// A number to type, to step with two buttons or to drag on them up and down. It snaps to an interval counted from the minimum.
class MySliderBase : public juce::Component,
                     public juce::SettableTooltipClient,
                     private juce::AsyncUpdater,
                     private juce::Button::Listener,
                     private juce::Label::Listener,
                     private juce::Value::Listener
{
public:
    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void ValueChanged (MySliderBase* slider) = 0;
        virtual void PopupItemChosen (MySliderBase* slider, int item) = 0; // from 1 on
    };

    MySliderBase();
    ~MySliderBase() override;

    // step 0: the interval. dragRange, the change over a full drag, 0: all of the range. defaultValue NaN: none in the menu.
    // Nothing changes when only the default differs from before.
    void SetRange (double newMinimum, double newMaximum, double newInterval, double newStep, double newDragRange,
                   double newDefaultValue);
    void SetValue (double newValue); // silent
    void SetValueNotify (juce::NotificationType notification, double newValue);
    double GetValue() const { return value.getValue(); }
    // What SetValue was given, neither rounded nor limited, until the user changes it: an untouched field changes nothing.
    double GetExactValue() const { return Constrain (exactValue) == GetValue() ? exactValue : GetValue(); }
    juce::Value& GetValueObject() { return value; }

    virtual double GetValueFromText (const juce::String& text);
    juce::String GetTextFromValue (double number) const; // "---" for no value

    void AddPopupItem (const juce::String& text);
    void AddListener (Listener* newListener);
    void RemoveListener (Listener* oldListener);

    // Steps and drags that would end at 0 or below change nothing. Where the range begins with 0, a 0 stands for something else,
    // such as no limit: it has to be typed.
    void SetPositive() { positive = true; }
    void SetNotifyOnRelease (bool onRelease) { notifyOnRelease = onRelease; }
    void SetAllowExpressions (bool allow) { allowExpressions = allow; }
    void SetReadOnly (bool newReadOnly);
    void SetDragMode (int mode); // 0 none: the buttons repeat; 1 horizontal; 2 vertical
    void SetPixelsForFullDrag (int pixels) { pixelsForFullDrag = pixels; }
    void SetWheelEnabled (bool enabled) { wheelEnabled = enabled; }
    void SetBubbleEnabled (bool enabled, juce::Component* parent);
    void SetPopupEnabled (bool enabled) { popupEnabled = enabled; }

    double GetMinimum() const { return minimum; }
    double GetMaximum() const { return maximum; }
    double GetInterval() const { return interval; }
    double GetStep() const { return step; }
    double GetDefaultValue() const { return defaultValue; }
    int GetDecimals() const { return decimals; }
    bool IsReadOnly() const { return readOnly; }
    int GetPixelsForFullDrag() const { return pixelsForFullDrag; }
    juce::Label* GetLabel() const;
    juce::Component* GetBubble() const;

    void ShowEditor();
    void HideEditor (bool discard);

    void mouseDown (const juce::MouseEvent& event) override;
    void mouseDrag (const juce::MouseEvent& event) override;
    void mouseUp (const juce::MouseEvent& event) override;
    void mouseDoubleClick (const juce::MouseEvent&) override {}
    void mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) override;
    void lookAndFeelChanged() override;
    void colourChanged() override;
    void enablementChanged() override;
    void paint (juce::Graphics&) override {}
    void focusOfChildComponentChanged (FocusChangeType) override { repaint(); }
    void resized() override;

private:
    class MySliderBaseLabelComp;
    class BoubleDisplayComponent;

    void handleAsyncUpdate() override;
    void buttonClicked (juce::Button* button) override;
    void valueChanged (juce::Value& changed) override;
    void labelTextChanged (juce::Label*) override;

    void BuildControls();
    void UpdateEditable();
    void ShowValueText();
    double Constrain (double candidate) const;
    bool MayBecome (double candidate) const { return ! positive || (candidate > 0 && Constrain (candidate) > 0); }
    bool Apply (double candidate); // false: nothing changed
    void StepBy (double amount);
    void ShowMenu();
    void MenuChosen (int item);
    void CallListeners (const std::function<void (Listener&)>& call);
    void ShowBubble();
    void UpdateBubble();
    void HideBubble (bool later);

    std::vector<Listener*> listeners;
    bool notifyOnRelease = false;
    bool allowExpressions;
    juce::Value value;
    double lastValue = 0, exactValue = 0;
    double maximum = 10, minimum = 0, interval = 0, step = 1, dragRange = 0;
    int decimals = 7;
    double defaultValue;
    std::unique_ptr<juce::Label> label;
    std::unique_ptr<juce::TextButton> incButton, decButton;
    bool readOnly = false, positive = false;
    int dragMode = 0;
    int pixelsForFullDrag = 250;
    double valueWhenDragged = 0, valueOnMouseDown = 0;
    bool wheelEnabled = false;
    bool dragAllowed = false, dragged = false;
    juce::ModifierKeys mouseDownMods;
    juce::Point<float> dragStart, lastDragPos;
    bool popupEnabled = false;
    bool bubbleEnabled = false;
    juce::Component::SafePointer<juce::Component> bubbleParent;
    std::vector<juce::String> popupItems;
    std::unique_ptr<BoubleDisplayComponent> bubble;
};

// The numeric field: -100 to 100 in steps of 0.1 until SetRange.
class MySlider : public MyBaseComp, public MySliderBase, private MySliderBase::Listener
{
public:
    MySlider();
    void SetCaption (const juce::String& text) override;
    void setVisible (bool visible) override;

    int GetIntValue() const { return juce::roundToInt (GetValue()); }
    std::string GetTextValue() const; // at most six decimals

private:
    void ValueChanged (MySliderBase*) override;
    void PopupItemChosen (MySliderBase*, int item) override;
};

// Three numeric fields in one row. Each reports for itself.
class MySlider3 : public MyBaseComp, public juce::Component
{
public:
    MySlider3();
    void SetListener (MyBaseComp::Listener* newListener) override;
    void SetCaptions (const juce::String& caption1, const juce::String& caption2, const juce::String& caption3);
    void SetRange (double minimum, double maximum, double interval, double step, double dragRange, double defaultValue);
    void SetValues (double value1, double value2, double value3);
    void SetUnitsText (const juce::String& text);
    void setVisible (bool visible) override;

    MySlider slider1, slider2, slider3;
};
