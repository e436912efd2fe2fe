/*
 * Turns presses, drags, wheel turns and menu choices into new numbers, which reach the value
 * through SetValueNotify. mouseDown resets the state of the gesture, such as dragged and
 * valueOnMouseDown, and the drag, the release and the button click read it. Buttons and wheel
 * share StepBy. A drag is reckoned from the number at the press and not from the last one, so
 * rounding does not add up.
 */
#include "ui/widgets/Sliders.h"

// A press on a button steps the value when it ends where it began. When the mouse moves, it drags the value instead.

namespace
{
constexpr float clickTravel = 4.0f;
// Differs from 0, which the menu returns when it is dismissed, and from the added items, which
// count from 1.
constexpr int defaultItem = -1;
}

void MySliderBase::buttonClicked (juce::Button* button)
{
    // The button also reports a click when a drag ends on it, which must not add a step. A press
    // with Shift or Ctrl held fails the exact comparison.
    if (dragged || mouseDownMods != juce::ModifierKeys (juce::ModifierKeys::leftButtonModifier))
        return;
    StepBy (button == incButton.get() ? step : -step);
}

void MySliderBase::StepBy (double amount)
{
    // With SetPositive, a step of 1 down from 0.5 is refused and the value stays at 0.5.
    if (MayBecome (GetValue() + amount))
        SetValueNotify (juce::sendNotificationSync, GetValue() + amount);
}

void MySliderBase::mouseDown (const juce::MouseEvent& event)
{
    // Cleared before the early return, so a disabled slider does not go on with an old drag.
    dragged = dragAllowed = false;
    mouseDownMods = event.mods;
    dragStart = lastDragPos = event.position;
    if (! isEnabled())
        return;
    if (event.mods.isPopupMenu() && popupEnabled)
        ShowMenu();
    else if (maximum > minimum)
    {
        dragAllowed = true;
        label->hideEditor (true);
        valueOnMouseDown = valueWhenDragged = GetValue();
        ShowBubble();
    }
}

void MySliderBase::mouseDrag (const juce::MouseEvent& event)
{
    if (! isEnabled() || ! dragAllowed || maximum <= minimum || ! label->isEditable())
        return;
    // Screen coordinates grow downwards, hence the swapped order for the vertical way: up raises
    // the number.
    const auto travel = [&] { return dragMode == 1 ? event.position.x - dragStart.x : dragStart.y - event.position.y; };
    if (! dragged)
    {
        if (std::abs (travel()) <= clickTravel || ! event.mouseWasDraggedSinceMouseDown())
            return;
        dragged = true;
        // The travel starts again from here, otherwise the value would jump by the pixels that
        // only told a drag from a click.
        dragStart = event.position;
    }

    const auto way = double (travel());
    incButton->setState (way >= 0 ? juce::Button::buttonDown : juce::Button::buttonNormal);
    decButton->setState (way <= 0 ? juce::Button::buttonDown : juce::Button::buttonNormal);
    event.source.enableUnboundedMouseMovement (true, false);
    lastDragPos = event.position;
    // With 250 pixels for a full drag and a dragRange of 200, 25 pixels up from 10 give 10 + 25 /
    // 250 * 200 = 30.
    const double wanted = valueOnMouseDown + way / pixelsForFullDrag * dragRange;
    if (! MayBecome (wanted))
        return;
    valueWhenDragged = juce::jlimit (minimum, maximum, wanted);
    SetValueNotify (notifyOnRelease ? juce::dontSendNotification : juce::sendNotificationSync, valueWhenDragged);
}

void MySliderBase::mouseUp (const juce::MouseEvent&)
{
    const bool endOfDrag = isEnabled() && dragAllowed && maximum > minimum && dragged;
    // After a click the bubble stays for a while and shows the stepped number; after a drag it
    // goes at once.
    HideBubble (! endOfDrag);
    if (! endOfDrag)
        return;
    // The drag was silent in this mode, so its outcome is reported once, and not at all if it came
    // back to the start.
    if (notifyOnRelease && GetValue() != valueOnMouseDown)
        triggerAsyncUpdate();
    incButton->setState (juce::Button::buttonNormal);
    decButton->setState (juce::Button::buttonNormal);
}

void MySliderBase::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    if (! isEnabled() || ! wheelEnabled)
    {
        // Hands the turn to the parent, so that a page around the slider can scroll.
        juce::Component::mouseWheelMove (event, wheel);
        return;
    }

    // One turn must not reach the next slider when the first has scrolled away.
    static juce::Time lastTurn;
    // The time is shared by all sliders, and an equal one means the same turn.
    if (event.eventTime == lastTurn)
        return;
    lastTurn = event.eventTime;
    if (maximum <= minimum || event.mods.isAnyMouseButtonDown())
        return;
    label->hideEditor (true);

    const float turn =
        (std::abs (wheel.deltaX) > std::abs (wheel.deltaY) ? -wheel.deltaX : wheel.deltaY) * (wheel.isReversed ? -1.0f : 1.0f);
    if (turn == 0)
        return;
    // With step 1 and interval 0.1, a turn changes the value by 1, with Shift by 10, with Ctrl or
    // Alt by 0.1.
    double amount = step;
    if (event.mods.isShiftDown())
        amount = 10 * step;
    else if (event.mods.isCtrlDown())
        amount = step / 10;
    else if (event.mods.isAltDown())
        amount = interval;
    StepBy (turn > 0 ? amount : -amount);
}

// ---- Menu ----

void MySliderBase::AddPopupItem (const juce::String& text)
{
    popupItems.push_back (text);
}

void MySliderBase::ShowMenu()
{
    juce::PopupMenu menu;
    menu.setLookAndFeel (&getLookAndFeel());
    if (std::isfinite (defaultValue))
    {
        menu.addItem (defaultItem, juce::translate ("Default: ") + GetTextFromValue (defaultValue));
        menu.addSeparator();
    }
    for (size_t i = 0; i < popupItems.size(); ++i)
        menu.addItem (int (i) + 1, popupItems[i]);
    if (menu.getNumItems() > 0)
        menu.showMenuAsync (juce::PopupMenu::Options(),
                            [safe = juce::Component::SafePointer<MySliderBase> (this)] (int item)
                            {
                                // The menu returns its choice later, when the slider may be gone.
                                if (safe != nullptr)
                                    safe->MenuChosen (item);
                            });
}

void MySliderBase::MenuChosen (int item)
{
    if (item == defaultItem && std::isfinite (defaultValue))
        SetValueNotify (juce::sendNotificationAsync, defaultValue);
    else if (item > 0)
        CallListeners ([this, item] (Listener& each) { each.PopupItemChosen (this, item); });
}
