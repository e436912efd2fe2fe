/*
 * Keeps the number of a slider in step with its text, its bubble and its listeners. A number that
 * is typed, set by code, written to the value object or forced by a new range ends in Apply, which
 * rounds and limits it with Constrain, compares it with lastValue and refreshes what is shown.
 * Apply tells no listener: SetValueNotify does that afterwards, at once or through the message
 * loop. The label and the buttons are deleted and built anew when the look, the colours or the
 * drag mode change, so a pointer from GetLabel must not be kept.
 */
#include "ui/widgets/Sliders.h"

#include "app/core/Globals.h"
#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/NumberLabel.h"
#include "ui/widgets/TypedNumber.h"

namespace
{
constexpr double noValue = std::numeric_limits<double>::quiet_NaN();
constexpr int mostDecimals = 7;

int decimalsOf (double interval)
{
    const double scaled = std::round (std::abs (interval) * 1e7);
    // Negated so that NaN ends here too. An interval of 0 means no rounding, so the text gets the
    // most decimals.
    if (! (scaled >= 1))
        return mostDecimals;
    int decimals = mostDecimals;
    for (double rest = scaled; decimals > 0 && std::fmod (rest, 10) == 0; rest /= 10)
        --decimals;
    return decimals;
}
}

// Its menu is that of the slider.
class MySliderBase::MySliderBaseLabelComp : public NumberLabel
{
public:
    explicit MySliderBaseLabelComp (MySliderBase& owner) : owner (owner) {}

    void mouseDown (const juce::MouseEvent& event) override
    {
        // A left press is not handed on: on the text it starts no drag and shows no bubble.
        if (event.mods.isPopupMenu())
            owner.mouseDown (event);
    }

private:
    MySliderBase& owner;
};

// The slider owns the bubble, yet the bubble can end itself: the timer of DeleteLater clears the
// owner's pointer.
class MySliderBase::BoubleDisplayComponent : public juce::BubbleComponent, private juce::Timer
{
public:
    explicit BoubleDisplayComponent (MySliderBase& owner) : owner (owner)
    {
        setAlwaysOnTop (true);
        setAllowedPlacement (above | below | left | right);
    }

    void SetText (const juce::String& newText)
    {
        text = newText;
        // Asks getContentSize for the size, so the new text must already be stored.
        setPosition (&owner, 15, 10);
        repaint();
    }

    void DeleteLater() { startTimer (2000); }

    void getContentSize (int& width, int& height) override
    {
        width = font.getStringWidth (text) + 18;
        height = int (font.getHeight() * 1.6f);
    }

    void paintContent (juce::Graphics& g, int width, int height) override
    {
        g.setFont (font);
        g.setColour (owner.findColour (juce::TooltipWindow::textColourId, true));
        g.drawFittedText (text, {width, height}, juce::Justification::centred, 1);
    }

private:
    // Deletes this object, so nothing that uses a member may follow.
    void timerCallback() override { owner.bubble = nullptr; }

    MySliderBase& owner;
    const juce::Font font = makeFont (15.0f);
    juce::String text;
};

MySliderBase::MySliderBase() : allowExpressions (Settings().enableExprEval != 0), defaultValue (noValue)
{
    setWantsKeyboardFocus (false);
    setMouseClickGrabsKeyboardFocus (false);
    setRepaintsOnMouseActivity (true);
    BuildControls();
    ShowValueText();
    value.addListener (this);
}

MySliderBase::~MySliderBase()
{
    value.removeListener (this);
}

// ---- Controls ----

void MySliderBase::BuildControls()
{
    // Read before the old label is deleted below, so a rebuild keeps the text. The first call has
    // no label yet and formats the value.
    const auto text = label != nullptr ? label->getText() : GetTextFromValue (GetValue());
    const auto textColour = findColour (juce::Slider::textBoxTextColourId);
    const auto back = findColour (juce::Slider::textBoxBackgroundColourId);
    const auto outline = findColour (juce::Slider::textBoxOutlineColourId);
    const auto none = juce::Colours::transparentBlack;

    label = std::make_unique<MySliderBaseLabelComp> (*this);
    label->setFont (makeFont (15.0f));
    label->setJustificationType (juce::Justification::centred);
    label->setKeyboardType (juce::TextInputTarget::decimalKeyboard);
    // The colours are set on the label and not on the slider, whose colourChanged would call this
    // method again.
    label->setColour (juce::Label::textColourId, textColour);
    label->setColour (juce::Label::backgroundColourId, back);
    label->setColour (juce::Label::outlineColourId, outline);
    label->setColour (juce::Label::textWhenEditingColourId, textColour);
    label->setColour (juce::Label::backgroundWhenEditingColourId, back);
    label->setColour (juce::Label::outlineWhenEditingColourId, outline.contrasting (0.15f));
    label->setColour (juce::TextEditor::textColourId, textColour);
    label->setColour (juce::TextEditor::highlightedTextColourId, textColour);
    label->setColour (juce::TextEditor::backgroundColourId, back);
    label->setColour (juce::TextEditor::highlightColourId, back.contrasting (0.15f));
    label->setColour (juce::TextEditor::outlineColourId, none);
    label->setColour (juce::TextEditor::focusedOutlineColourId, none);
    addAndMakeVisible (*label);
    label->setWantsKeyboardFocus (false);
    label->setMouseClickGrabsKeyboardFocus (false);
    label->setText (text, juce::dontSendNotification);
    label->setTooltip (getTooltip());
    // Has to follow setWantsKeyboardFocus (false): setEditable turns the focus on again for a
    // label that can be edited, and without it the Tab key would pass by.
    UpdateEditable();
    label->addListener (this);

    for (auto* button : {&incButton, &decButton})
    {
        *button = std::make_unique<juce::TextButton> (button == &incButton ? "+" : "-");
        addAndMakeVisible (**button);
        (*button)->addListener (this);
        (*button)->setWantsKeyboardFocus (false);
        (*button)->setMouseClickGrabsKeyboardFocus (false);
        (*button)->setTooltip (getTooltip());
        // With a drag mode the slider also hears the mouse events of its buttons, so its own
        // mouseDown, mouseDrag and mouseUp run for a press on them.
        if (dragMode != 0)
            (*button)->addMouseListener (this, false);
        else
            (*button)->setRepeatSpeed (300, 100, 20);
    }
    setComponentEffect (nullptr);
    // Places the label and both buttons, so all three must exist by now.
    resized();
    repaint();
}

// The text is reached by a click or with the Tab key, which opens it for typing.
void MySliderBase::UpdateEditable()
{
    const bool editable = isEnabled() && ! readOnly;
    if (label->isEditable() != editable)
        label->setEditable (editable, false, false);
}

void MySliderBase::resized()
{
    // At 100 by 24 pixels the text gets 60 and the buttons 32 of the remaining 40. As 24 is less
    // than 32 they stand side by side, 16 each, minus at the left. At a height of 40 they are
    // stacked instead, plus on top.
    const int columnWidth = juce::jmin (40, getWidth());
    auto area = getLocalBounds();
    auto buttons = area.removeFromRight (columnWidth);
    label->setBounds (area);

    buttons = buttons.withTrimmedLeft (4).withWidth (juce::jmax (0, columnWidth - 8));
    const bool sideBySide = buttons.getHeight() < buttons.getWidth();
    if (sideBySide)
    {
        decButton->setBounds (buttons.removeFromLeft (buttons.getWidth() / 2));
        decButton->setConnectedEdges (juce::Button::ConnectedOnRight);
        incButton->setConnectedEdges (juce::Button::ConnectedOnLeft);
    }
    else
    {
        decButton->setBounds (buttons.removeFromBottom (buttons.getHeight() / 2));
        decButton->setConnectedEdges (juce::Button::ConnectedOnTop);
        incButton->setConnectedEdges (juce::Button::ConnectedOnBottom);
    }
    incButton->setBounds (buttons);
}

void MySliderBase::lookAndFeelChanged()
{
    BuildControls();
}

void MySliderBase::colourChanged()
{
    BuildControls();
}

void MySliderBase::enablementChanged()
{
    UpdateEditable();
    repaint();
}

void MySliderBase::SetReadOnly (bool newReadOnly)
{
    readOnly = newReadOnly;
    UpdateEditable();
}

void MySliderBase::SetDragMode (int mode)
{
    if (dragMode == mode)
        return;
    dragMode = mode;
    BuildControls();
}

juce::Label* MySliderBase::GetLabel() const
{
    return label.get();
}

void MySliderBase::ShowEditor()
{
    label->showEditor();
}

void MySliderBase::HideEditor (bool discard)
{
    label->hideEditor (discard);
    if (discard)
        ShowValueText();
}

// ---- Value ----

juce::String MySliderBase::GetTextFromValue (double number) const
{
    if (! std::isfinite (number))
        return "---";
    // The limit keeps the number within the range of long long, beyond which llround has no
    // defined result.
    return decimals > 0 ? juce::String (number, decimals) : juce::String (std::llround (juce::jlimit (-9e18, 9e18, number)));
}

void MySliderBase::ShowValueText()
{
    const auto text = GetTextFromValue (GetValue());
    if (text != label->getText())
        label->setText (text, juce::dontSendNotification);
}

void MySliderBase::SetRange (double newMinimum, double newMaximum, double newInterval, double newStep, double newDragRange,
                             double newDefaultValue)
{
    if (newMinimum == minimum && newMaximum == maximum && newInterval == interval && newStep == step && newDragRange == dragRange)
        return;
    minimum = newMinimum;
    maximum = newMaximum;
    interval = newInterval;
    step = newStep != 0 ? newStep : interval;
    dragRange = newDragRange != 0 ? newDragRange : maximum - minimum;
    defaultValue = newDefaultValue;
    // Must precede Apply, which may already write the text with these decimals.
    decimals = decimalsOf (interval);
    Apply (GetValue());
    // Apply leaves early when the number stays the same, but its text can still change: 5 becomes
    // 5.0 when the interval goes from 1 to 0.1.
    ShowValueText();
}

// Rounds to the nearest point of the grid that starts at the minimum, halves upwards, then limits.
// With minimum 1, interval 2 and maximum 10, 4.3 gives 5, while 10 rounds to 11 and is cut back to
// 10: the maximum can be reached even off the grid.
double MySliderBase::Constrain (double candidate) const
{
    // NaN and infinity pass unchanged, which is how a slider can hold no value and show "---".
    if (! std::isfinite (candidate))
        return candidate;
    if (interval > 0)
        candidate = std::floor ((candidate - minimum) / interval + 0.5) * interval + minimum;
    // The minimum also wins when the range is empty or reversed.
    return minimum >= candidate || minimum >= maximum ? minimum : juce::jmin (candidate, maximum);
}

bool MySliderBase::Apply (double candidate)
{
    const double next = Constrain (candidate);
    // NaN differs from itself, so without the second test each NaN after another would count as a
    // change.
    if (next == lastValue || (! std::isfinite (next) && ! std::isfinite (lastValue)))
        return false;

    // Drops what is being typed: it was meant to replace the former number.
    label->hideEditor (true);
    // Set before the value object is written. When that reports back to valueChanged, Apply finds
    // the same number and stops.
    lastValue = next;
    if (GetValue() != next)
        value = next;
    ShowValueText();
    repaint();
    UpdateBubble();
    return true;
}

void MySliderBase::SetValue (double newValue)
{
    // Kept even when Apply changes nothing. With minimum 0 and interval 0.1, 0.123 shows as 0.1,
    // and GetExactValue still returns 0.123 as long as the value stays there.
    exactValue = newValue;
    Apply (newValue);
}

void MySliderBase::SetValueNotify (juce::NotificationType notification, double newValue)
{
    // No change, no call: a number that rounds to the present one is not reported.
    if (! Apply (newValue) || notification == juce::dontSendNotification)
        return;
    // Called directly, the handler also cancels a queued update, so listeners do not hear of the
    // same change twice. Queued updates merge into one.
    if (notification == juce::sendNotificationSync)
        handleAsyncUpdate();
    else
        triggerAsyncUpdate();
}

// The value object was changed from outside.
void MySliderBase::valueChanged (juce::Value& changed)
{
    // Listeners are not told of a change that comes this way.
    if (changed.refersToSameSourceAs (value))
        Apply (GetValue());
}

// NaN when any part of the text is no number. The field's own units may follow it.
double MySliderBase::GetValueFromText (const juce::String& text)
{
    auto typed = text.trim();
    // A cast across to the other base of a field such as MySlider. A slider that is no MyBaseComp
    // gives null and has no units. With units "mm", "12 MM" loses its last two characters before
    // it is read.
    if (const auto* field = dynamic_cast<const MyBaseComp*> (this))
        if (const auto units = field->GetUnitsText().trim(); units.isNotEmpty() && typed.endsWithIgnoreCase (units))
            typed = typed.dropLastCharacters (units.length());
    return allowExpressions ? typedNumber (typed, *Globals().evaluator) : typedNumber (typed);
}

void MySliderBase::labelTextChanged (juce::Label*)
{
    // A listener called below may delete the slider.
    const juce::Component::SafePointer<MySliderBase> safe (this);
    const double typed = GetValueFromText (label->getText());
    // With SetPositive and a range from 0, a typed 0 passes here although MayBecome refuses it; a
    // typed -3 does not.
    const bool allowed = MayBecome (typed) || (typed == 0 && minimum == 0);
    if (std::isfinite (typed) && typed != GetValue() && allowed)
        SetValueNotify (juce::sendNotificationSync, typed);
    // Also after a refused or rounded entry, so that the label does not keep text that differs
    // from the value.
    if (safe != nullptr)
        ShowValueText();
}

// ---- Listeners ----

void MySliderBase::AddListener (Listener* newListener)
{
    // Null and duplicates are ignored, so one RemoveListener is enough. The pointer is not owned
    // and must be removed before the listener dies.
    if (newListener != nullptr && std::find (listeners.begin(), listeners.end(), newListener) == listeners.end())
        listeners.push_back (newListener);
}

void MySliderBase::RemoveListener (Listener* oldListener)
{
    listeners.erase (std::remove (listeners.begin(), listeners.end(), oldListener), listeners.end());
}

// From the last to the first. A listener may remove others, or delete this.
void MySliderBase::CallListeners (const std::function<void (Listener&)>& call)
{
    // This call takes the place of an update still in the queue.
    cancelPendingUpdate();
    const juce::Component::SafePointer<MySliderBase> safe (this);
    for (size_t i = listeners.size(); i > 0 && safe != nullptr;)
    {
        // The list may have shrunk during the last call. If the third of three removes itself and
        // the second, i falls from 2 to 1 and the first is next; with an empty list the loop ends.
        i = juce::jmin (i, listeners.size());
        if (i > 0)
            call (*listeners[--i]);
    }
}

void MySliderBase::handleAsyncUpdate()
{
    CallListeners ([this] (Listener& each) { each.ValueChanged (this); });
}

// ---- Bubble with the value, while the mouse is down ----

void MySliderBase::SetBubbleEnabled (bool enabled, juce::Component* parent)
{
    bubbleEnabled = enabled;
    bubbleParent = parent;
}

juce::Component* MySliderBase::GetBubble() const
{
    return bubble.get();
}

void MySliderBase::ShowBubble()
{
    if (! bubbleEnabled)
        return;
    bubble = std::make_unique<BoubleDisplayComponent> (*this);
    if (bubbleParent != nullptr)
        bubbleParent->addChildComponent (*bubble);
    else
        bubble->addToDesktop (juce::ComponentPeer::windowIsTemporary | juce::ComponentPeer::windowIgnoresKeyPresses);
    // Follows the choice of parent or desktop, because the position is worked out within it, and
    // precedes setVisible, so the bubble appears in its place with its text.
    UpdateBubble();
    bubble->setVisible (true);
}

void MySliderBase::UpdateBubble()
{
    if (bubble != nullptr)
        bubble->SetText (GetTextFromValue (lastValue));
}

void MySliderBase::HideBubble (bool later)
{
    if (! later)
        bubble = nullptr;
    else if (bubble != nullptr)
        bubble->DeleteLater();
}
