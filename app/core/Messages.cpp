#include "app/core/Messages.h"

#include "core/MessageThread.h"
#include "core/Permission.h"

namespace
{
bool isMessageThread()
{
    const auto* manager = juce::MessageManager::getInstanceWithoutCreating();
    return manager != nullptr && manager->isThisTheMessageThread();
}
}

// Counts the box from now on, until the operator has answered or it turns out that the box can't be shown any more.
std::function<void()> MessagesCls::MakeBox (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                                            std::function<void()> answered)
{
    auto& open = answered ? openQuestions : openNotes;
    ++open;
    std::shared_ptr<void> counted (nullptr, [&open] (void*) { --open; });
    return [icon, title, text, button = Translate ("OK"), answered = std::move (answered), counted = std::move (counted)]
    {
        auto* callback = juce::ModalCallbackFunction::create (
            [answered, counted] (int) mutable
            {
                counted = nullptr;
                if (answered)
                    answered();
            });
        // Not by AlertWindow::showMessageBoxAsync, whose box opens later in some versions of the toolkit: a stop before that would
        // leave it open.
        juce::LookAndFeel::getDefaultLookAndFeel()
            .createAlertWindow (title, text, button, {}, {}, icon, 1, nullptr)
            ->enterModalState (true, callback, true);
    };
}

void MessagesCls::ShowMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                               const std::function<bool()>& stop, bool takesAlong)
{
    const Permission::Scope newForEachPress;
    if (isMessageThread() && ! stop)
    {
        ++openQuestions;
        juce::AlertWindow::showMessageBox (icon, title, text, Translate ("OK"));
        --openQuestions;
    }
    else
        WaitForBox (icon, title, text, stop, takesAlong);
}

void MessagesCls::WaitForBox (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                              const std::function<bool()>& stop, bool takesAlong)
{
    // The box may outlive a caller that gives up, so it signals an event of its own.
    const auto answered = std::make_shared<juce::WaitableEvent> (true);
    const auto box = std::make_shared<juce::Component::SafePointer<juce::Component>>();
    auto open = [box, show = MakeBox (icon, title, text, [answered] { answered->signal(); })]
    {
        show();
        *box = juce::Component::getCurrentlyModalComponent();
    };
    if (! MessageThread::Run (std::move (open), stop))
        return;
    const bool dispatches = isMessageThread(); // the message thread goes on working in `stop`
    while (! answered->wait (dispatches ? 0 : 10) && ! MessageThread::MustGiveUp() && ! (stop && stop()))
        ;
    if (takesAlong && ! answered->wait (0))
        juce::MessageManager::callAsync (
            [box]
            {
                if (*box != nullptr)
                    (*box)->exitModalState (0);
            });
}

void MessagesCls::ShowMessageTranslated (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text)
{
    ShowMessage (icon, Translate (title), Translate (text));
}

void MessagesCls::ShowMessageAsync (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                                    juce::WaitableEvent* closed)
{
    if (closed != nullptr || isMessageThread())
        ShowMessage (icon, title, text);
    else
        juce::MessageManager::callAsync (MakeBox (icon, title, text, {}));
    if (closed != nullptr)
        closed->signal();
}

void MessagesCls::ShowMessageAsyncTranslated (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                                              juce::WaitableEvent* closed)
{
    ShowMessageAsync (icon, Translate (title), Translate (text), closed);
}

void MessagesCls::PostWarning (const juce::String& text)
{
    juce::MessageManager::callAsync (MakeBox (juce::MessageBoxIconType::WarningIcon, Translate ("Warning"), text, {}));
}

void MessagesCls::WithUserInterface (std::function<void (UserInterface&)> call)
{
    const auto run = [this, call = std::move (call)]
    {
        if (auto* ui = userInterface.load())
            call (*ui);
    };
    if (isMessageThread())
        run();
    else if (userInterface != nullptr)
        juce::MessageManager::callAsync (run);
}

void MessagesCls::SetStatusText (const juce::String& text)
{
    WithUserInterface ([text] (UserInterface& ui) { ui.SetStatusText (text); });
}

void MessagesCls::SetProgressText (const juce::String& text)
{
    WithUserInterface ([text] (UserInterface& ui) { ui.SetProgressText (text); });
}

double MessagesCls::SetProgress (double progress)
{
    WithUserInterface ([progress] (UserInterface& ui) { ui.SetProgramProgress (progress); });
    return progress;
}

double* MessagesCls::GetProgressRef()
{
    auto* ui = userInterface.load();
    return ui != nullptr ? ui->ProgramProgressRef() : nullptr;
}

void MessagesCls::RefreshWindow()
{
    WithUserInterface ([] (UserInterface& ui) { ui.Refresh(); });
}

void MessagesCls::ControllerChanged()
{
    WithUserInterface ([] (UserInterface& ui) { ui.ControllerChanged(); });
}

bool MessagesCls::SetLock (bool lock)
{
    const std::lock_guard<std::mutex> scope (uiLockMutex);
    if (lock == uiLocked)
        return ! lock;
    WithUserInterface ([lock] (UserInterface& ui) { ui.SetLock (lock); });
    uiLocked = lock;
    return true;
}

bool MessagesCls::IsUIReady() const
{
    const auto* ui = userInterface.load();
    return ui != nullptr && ! uiLocked && ! ui->IsBlockingWindowOpen() && ! IsEngineBusy() && ! IsProgramLoading() &&
           GetOpenMessageBoxCount() == 0;
}
