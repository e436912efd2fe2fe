/*
 * Runs a G-code editor with a toolbar, checks its text on request and guards unsaved changes.
 * Verify starts or aborts the check, and the button's toggle state is always read from the check
 * itself. Closing goes through WhenWorkMayGo, which runs the given action at once, after the
 * operator's answer or not at all, so whatever depends on the answer belongs inside that action.
 */
#include "ui/panels/CodePanes.h"

#include "app/core/Globals.h"
#include "ui/panels/MidTab.h"
#include "ui/widgets/LookAndFeel.h"

Comp_CodePane::Comp_CodePane (bool framed) : Comp_WithToolbar (framed)
{
    // A new CodeDocument counts as changed until it has a save point, so without this an untouched
    // pane would ask whether to discard changes.
    document.setSavePoint();
    editor.setTabSize (2, true);
    editor.setOpaque (false);
    addAndMakeVisible (editor);
}

void Comp_CodePane::UpdateSettings()
{
    Comp_WithToolbar::UpdateSettings();
    const auto& s = Settings();
    editor.setColourScheme (tokeniser.getDefaultColourScheme());
    editor.setColour (juce::CodeEditorComponent::defaultTextColourId,
                      juce::Colour (IsUnframed() ? s.uiMidColorText : s.uiColorText));
    editor.setColour (juce::CodeEditorComponent::backgroundColourId, juce::Colours::transparentBlack);
    editor.setColour (juce::CodeEditorComponent::highlightColourId, juce::Colour (s.uiMidColorBack).contrasting (0.15f));
    editor.setColour (juce::CodeEditorComponent::lineNumberBackgroundId, juce::Colours::grey.withAlpha (0.2f));
    editor.setColour (juce::CodeEditorComponent::lineNumberTextId, juce::Colour (s.uiGCodeColorLineNo));
    editor.setFont (makeCodeFont (16));
}

void Comp_CodePane::ResizedContent (juce::Rectangle<int> area)
{
    editor.setBounds (area.withTrimmedLeft (4));
}

// The window manager first gives the focus back to where it was before the menu that opened the pane.
void Comp_CodePane::WindowShown()
{
    constexpr int patienceMs = 150;
    // The delay makes this grab come after the window manager's. Meanwhile the pane may be
    // deleted, hidden or blocked by a dialog, and each of these cancels it.
    juce::Timer::callAfterDelay (patienceMs,
                                 [safe = SafePointer<juce::Component> (&editor)]
                                 {
                                     if (safe != nullptr && safe->isShowing() &&
                                         ! safe->isCurrentlyBlockedByAnotherModalComponent())
                                         safe->grabKeyboardFocus();
                                 });
}

MyToolbarButton* Comp_CodePane::FindButton (int itemId)
{
    // Finds only what is on the toolbar at this moment, so callers must expect nullptr.
    for (int i = 0; i < GetToolbar().getNumItems(); ++i)
        if (GetToolbar().getItemId (i) == itemId)
            return dynamic_cast<MyToolbarButton*> (GetToolbar().getItemComponent (i));
    return nullptr;
}

MyToolbarButton* Comp_CodePane::NewVerifyButton() const
{
    auto* button = NewButton (verifyButton, "Verify", "Verify");
    // The toolbar may create the button while a check is already running.
    button->setToggleState (check.IsRunning(), juce::dontSendNotification);
    return button;
}

void Comp_CodePane::ToolbarButtonClicked (MyToolbarButton* button)
{
    // Comp_Edit handles its own buttons first and passes the others on to here.
    if (button->getItemId() == verifyButton)
        Verify();
    else if (button->getItemId() == closeButton)
        if (auto* tabs = findParentComponentOfClass<Comp_MidTab>())
            WhenWorkMayGo ([this, tabs] { tabs->ClosePane (this); });
}

void Comp_CodePane::Verify()
{
    // Looks the button up on each call instead of keeping a pointer. The check's callback takes a
    // copy of this lambda, as it may run after Verify has returned.
    const auto showRunning = [this]
    {
        if (auto* button = FindButton (verifyButton))
            button->setToggleState (check.IsRunning(), juce::dontSendNotification);
    };
    if (check.IsRunning())
        check.Abort();
    else
        check.Start (GetText(), false,
                     [showRunning] (const juce::String& error)
                     {
                         showRunning();
                         if (error.isNotEmpty())
                             Globals().ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate ("Error in G-Code!"), error);
                     });
    showRunning();
}

void Comp_CodePane::WhenWorkMayGo (std::function<void()> then)
{
    // Here the action has already run when the call returns; with the question below it has not.
    if (! HasUnsavedWork())
        return then();
    // The pane may vanish while the question is open; then the action is dropped, as it is with
    // the answer 0.
    const auto answered = [then = std::move (then), safe = SafePointer<Comp_CodePane> (this)] (int result)
    {
        if (result != 0 && safe != nullptr)
            then();
    };
    // Opened directly, as in MessagesCls::MakeBox.
    getLookAndFeel()
        .createAlertWindow (Translate ("The text in the editor has changed."), Translate ("Discard the changes?"),
                            Translate ("Discard"), Translate ("Cancel"), {}, juce::MessageBoxIconType::QuestionIcon, 2, this)
        ->enterModalState (true, juce::ModalCallbackFunction::create (answered), true);
}
