/*
 * Keeps a dialog's controls in step with the machine and lets the dialog try out transformations.
 * A timer greys the registered controls ten times a second, and clicks and the Return key check
 * again for the time between two ticks. TransformPreview writes its trial into the program's state
 * under the lock and remembers both that trial and what it replaced. Comparing the state with the
 * trial tells it whether something else has set a transformation since.
 */
#include "ui/dialogs/TransformDialog.h"

#include "app/commands/CommandTable.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"

Comp_Transforming::Comp_Transforming (const juce::String& name, bool applyMode, bool showOK)
    : Comp_WithButtons (true, applyMode, showOK), name (name)
{
    setName (name);
    title = Text (name);
    GreyWhileRunning (okButton);
    startTimerHz (10);
}

juce::String Comp_Transforming::Text (const juce::String& text) const
{
    return Translate ("Dlg" + name + "/" + text);
}

void Comp_Transforming::AddButton (juce::Button& button, const juce::String& text)
{
    button.setButtonText (Text (text));
    button.addListener (this);
    addAndMakeVisible (button);
}

bool Comp_Transforming::MayChange() const
{
    return CommandConditions (*Globals().commands).uiIdle;
}

bool Comp_Transforming::IsAtRest()
{
    return ! Globals().commands->IsControllerRunning() && ! Globals().program->IsLoading();
}

void Comp_Transforming::timerCallback()
{
    const bool allowed = MayChange();
    for (auto* part : changing)
        part->setEnabled (allowed);
}

// The timer may not have greyed the button yet.
void Comp_Transforming::buttonClicked (juce::Button* button)
{
    if (std::find (changing.begin(), changing.end(), button) != changing.end() && ! MayChange())
        return;
    if (button != &okButton || CanFinish())
        Comp_WithButtons::buttonClicked (button);
}

bool Comp_Transforming::keyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    // True marks the key as handled, so a Return that may not finish the dialog is swallowed here
    // and never reaches the base class.
    return (key.isKeyCode (juce::KeyPress::returnKey) && ! (MayChange() && CanFinish())) ||
           Comp_WithButtons::keyPressed (key, origin);
}

void Comp_Transforming::AddMenuItem (juce::PopupMenu& menu, const juce::String& text, bool enabled, std::function<void()> action)
{
    // The menu runs asynchronously and the dialog may be gone when an item is chosen. The pointer
    // is null by then and the action, which may use the dialog, is skipped.
    menu.addItem (Text (text), enabled, false,
                  [dialog = juce::Component::SafePointer<Comp_Transforming> (this), action = std::move (action)]
                  {
                      if (dialog != nullptr)
                          action();
                  });
}

void Comp_Transforming::ShowMenu (juce::PopupMenu& menu, const juce::MouseEvent& event)
{
    const auto place = juce::Rectangle<int>().withPosition (event.getScreenPosition());
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this).withTargetScreenArea (place));
}

// ---- Preview ----

namespace
{
Interpreter::TransformCls transformNow()
{
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    return state.transform;
}

void setTransform (const Interpreter::TransformCls& transform)
{
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    state.transform = transform;
}
}

TransformPreview::TransformPreview() : before (transformNow()), shown (before) {}

const Interpreter::TransformCls& TransformPreview::Before()
{
    const auto now = transformNow();
    // A state that differs from the trial was set by something else. It becomes both values, so
    // TakeBack then finds nothing to undo.
    if (! now.IsEqual (shown))
        before = shown = now;
    return before;
}

void TransformPreview::Set (const Interpreter::TransformCls& transform)
{
    // Called for its effect: a foreign transformation must become the one to go back to before it
    // is overwritten.
    Before();
    shown = transform;
    setTransform (transform);
}

void TransformPreview::Keep()
{
    Globals().commands->PushTransformUndo (&Before());
}

void TransformPreview::TakeBack (bool mayChange)
{
    if (Before().IsEqual (shown))
        return;
    if (! mayChange)
        return Keep();
    // The argument is the member itself. If Before() adopts a foreign transformation inside Set,
    // that one is written back, not the old one.
    Set (before);
    Globals().commands->RedrawTransformed();
}
