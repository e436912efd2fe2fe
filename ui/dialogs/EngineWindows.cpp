/*
 * Brings the engine's requests for alerts and script dialogs to the message thread and returns the
 * answers through callbacks. Apart from CloseAll, the public calls wrap their work for
 * onMessageThread, so windows and members are touched on one thread and need no lock. An alert
 * that comes while another is open is merged into it, and its caller shares the answer. A second
 * script dialog is refused at once. CloseAll answers whoever still waits with false.
 */
#include "ui/dialogs/EngineWindows.h"

#include "app/core/Language.h"
#include "imaging/PictureFile.h"
#include "ui/dialogs/CustomDialog.h"
#include "ui/dialogs/MeasurePictures.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/MessageBox.h"

namespace
{
// At once on the message thread, else later. False when there is no message loop any more.
bool onMessageThread (std::function<void()> call)
{
    // Asks without creating, so that a call after the shutdown doesn't bring a new manager to
    // life. True means that the call has run or is queued, not that it is finished.
    const auto* manager = juce::MessageManager::getInstanceWithoutCreating();
    if (manager == nullptr)
        return false;
    if (! manager->isThisTheMessageThread())
        return juce::MessageManager::callAsync (std::move (call));
    call();
    return true;
}

// The caption is tried as the name of a built-in picture first; the file is read only if there is
// none.
juce::Image loadPicture (const ScriptDialog::Item& item)
{
    const auto builtIn = getMeasurePicture (item.caption);
    return builtIn.isValid() ? builtIn : readPicture (item.imageFile);
}

// Makes exactly one item for each description, so the values come back in the order of the
// script's items. Any other kind becomes a number field.
void addItem (Comp_DlgCustom& dialog, const ScriptDialog::Item& item)
{
    const auto colour = uint32_t (item.colour);
    switch (item.kind)
    {
        case ScriptDialog::Label: dialog.AddLabel (item.caption, item.x, item.y, item.w, item.h, colour); break;
        case ScriptDialog::Checkbox:
            dialog.AddCheckbox (item.caption, item.choices, juce::roundToInt (item.value), item.x, item.y, item.w, item.h,
                                colour);
            break;
        case ScriptDialog::Image: dialog.AddImage (loadPicture (item), item.caption, item.x, item.y, item.w, item.h); break;
        default:
            dialog.AddInput (item.caption, item.decimals, item.x, item.y, item.w, item.value, item.minimum, item.maximum, item.h,
                             colour, item.moreDecimals);
            break;
    }
}
}

EngineWindows::EngineWindows() = default;
EngineWindows::~EngineWindows() = default;

// ---- Alert ----

void EngineWindows::ShowAlert (Icon icon, const juce::String& title, const juce::String& text,
                               std::function<void (bool ok)> closed)
{
    // The lambda copies all arguments, as it may run after this call has returned. The caller's
    // function is still intact here if posting fails, and is then answered at once.
    if (! onMessageThread ([=] { OpenAlert (icon, title, text, closed); }))
        closed (false);
}

void EngineWindows::OpenAlert (Icon icon, const juce::String& title, const juce::String& text, std::function<void (bool)> closed)
{
    const bool warns = icon == WarningIcon;
    // With false, an alert that lies below another modal window counts as open too.
    if (alert != nullptr && alert->isCurrentlyModal (false))
    {
        alertCallers->push_back (std::move (closed));
        // The counter goes only into the message, not into alertText, so the search keeps working:
        // "A" sent twice shows "A (2)". A new text "B" replaces "A", or is added below it if a
        // warning is among the earlier texts.
        const bool isRepeated = alertText.contains (text);
        if (isRepeated)
            ++alertRepeats;
        else
            alertText = alertWarns ? alertText + "\n\n" + text : text; // a warning stays until it has been read
        // Has to follow the choice of the text, which asks whether the earlier texts held a
        // warning.
        alertWarns = alertWarns || warns;
        alert->setMessage (isRepeated ? alertText + " (" + juce::String (alertRepeats) + ")" : alertText);
        alert->OpensByItself(); // as nobody has read the new text
        return;
    }
    alertText = text;
    alertRepeats = 1;
    alertWarns = warns;
    alertCallers = std::make_shared<AlertCallers> (1, std::move (closed));
    alert = new MyAlertWindow (title, text, warns ? juce::MessageBoxIconType::WarningIcon : juce::MessageBoxIconType::InfoIcon,
                               nullptr);
    alert->addButton (Translate ("OK"), 1, juce::KeyPress (juce::KeyPress::returnKey));
    alert->OpensByItself();
    // The callback holds the list itself and not this object. Result 1 is the OK button; closing
    // with 0 answers false.
    const auto answer = [callers = alertCallers] (int result) { Answer (*callers, result == 1); };
    // The last argument lets the alert delete itself when dismissed, upon which the SafePointer
    // becomes null.
    alert->enterModalState (true, juce::ModalCallbackFunction::create (answer), true);
}

void EngineWindows::Answer (AlertCallers& callers, bool ok)
{
    // The list is emptied before the first call, so nobody is answered twice, and a function that
    // opens a new alert doesn't disturb this loop.
    for (const auto& closed : std::exchange (callers, {}))
        closed (ok);
}

void EngineWindows::CloseMessage()
{
    onMessageThread (
        [this]
        {
            if (alert != nullptr && ! alertWarns)
                alert->exitModalState (0);
        });
}

// ---- Script dialog ----

void EngineWindows::ShowScript (const ScriptDialog& description,
                                std::function<void (bool ok, const std::vector<double>& values)> closed)
{
    if (! onMessageThread ([=] { OpenScript (description, closed); }))
        closed (false, {});
}

void EngineWindows::OpenScript (const ScriptDialog& description, std::function<void (bool, const std::vector<double>&)> closed)
{
    if (script != nullptr)
    {
        closed (false, {});
        return;
    }
    script = std::make_unique<Comp_DlgCustom> (description.title, description.options, description.width, description.height,
                                               description.buttonWidth, description.buttonHeight);
    for (const auto& item : description.items)
        addItem (*script, item);
    // Set before the window opens, so that ScriptClosed finds it however soon the window closes.
    scriptCaller = std::move (closed);
    scriptWindow = openScriptDialog (*script, [this] (int) { ScriptClosed(); });
}

void EngineWindows::ScriptClosed()
{
    if (script == nullptr)
        return; // CloseAll was first
    // Script and caller are moved out first, so the caller may ask for the next dialog from within
    // its callback. The dialog lives on to the end of this function, as its values are still read.
    // They are passed on after a cancel too.
    const auto dialog = std::move (script);
    const auto caller = std::exchange (scriptCaller, nullptr);
    std::vector<double> values;
    for (int i = 0; i < dialog->GetItemCount(); ++i)
        values.push_back (dialog->GetValue (i));
    caller (dialog->GetResult() == DialogOK, values);
}

void EngineWindows::CancelScript()
{
    if (scriptWindow == nullptr || script == nullptr)
        return;
    // Sets the result before the window closes, because ScriptClosed takes it from the dialog and
    // not from the argument of Close.
    script->OnCancel();
    scriptWindow->Close (DialogCancel);
}

void EngineWindows::CloseScript()
{
    onMessageThread ([this] { CancelScript(); });
}

// ---- Buttons pressed by inputs and pendants ----

void EngineWindows::PressButtons (bool ok, bool cancel, juce::WaitableEvent* done)
{
    // One press reaches one window: cancel goes before OK, and the script dialog before the alert.
    const auto press = [=]
    {
        const bool isScript = script != nullptr && scriptWindow != nullptr;
        if (cancel && isScript)
            CancelScript();
        else if (cancel && alert != nullptr)
            alert->exitModalState (0);
        else if (ok && isScript)
            script->PressOK();
        else if (ok && alert != nullptr)
            alert->PressOK();
        // Signals even if no window was open, or the waiting thread would not go on. The event has
        // to exist until then.
        if (done != nullptr)
            done->signal();
    };
    if (! onMessageThread (press) && done != nullptr)
        done->signal();
}

void EngineWindows::CloseAll()
{
    delete alert.getComponent();
    if (alertCallers != nullptr)
        Answer (*alertCallers, false);
    delete scriptWindow.getComponent();
    // The window didn't own the dialog, so its values are still there. If the closing window has
    // already reported, script is null and this does nothing.
    ScriptClosed();
}
