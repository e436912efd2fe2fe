#pragma once

#include "app/core/UserInterface.h"

#include <atomic>
#include <mutex>

// Message boxes, the status line and the lock of the user interface, for any thread.
class MessagesCls
{
public:
    virtual ~MessagesCls() = default;

    // Returns when the user has closed the box, when the application ends or, off the message thread, when stop says so.
    // Hold no lock that the message thread needs. Whoever asks only for himself takes the box along when he gives up.
    void ShowMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                      const std::function<bool()>& stop = {}, bool takesAlong = false);
    void ShowMessageTranslated (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text);

    // Off the message thread without an event: returns at once. With one: as ShowMessage, and signals it.
    void ShowMessageAsync (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                           juce::WaitableEvent* closed);
    void ShowMessageAsyncTranslated (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                                     juce::WaitableEvent* closed);
    // Never waits, whatever the thread.
    void PostWarning (const juce::String& text);
    int GetOpenMessageBoxCount() const { return openQuestions + openNotes; }
    /** For which somebody waits. */
    int GetOpenQuestionCount() const { return openQuestions; }

    // These do nothing while there is no window. Off the message thread they return at once.
    void SetStatusText (const juce::String& text);
    void SetProgressText (const juce::String& text);
    double SetProgress (double progress);
    double* GetProgressRef();
    void RefreshWindow();
    void ControllerChanged();

    bool SetLock (bool lock); // false when it is locked already
    bool IsLocked() const { return uiLocked; }
    // A new action may begin: no lock, dialog or message box, no busy engine, no program that loads.
    bool IsUIReady() const;

    // Null before the main window stands and after it is gone. Set on the message thread.
    std::atomic<UserInterface*> userInterface{nullptr};

protected:
    virtual juce::String Translate (const juce::String& text) { return text; }
    virtual bool IsEngineBusy() const { return false; }
    virtual bool IsProgramLoading() const { return false; }

private:
    std::function<void()> MakeBox (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                                   std::function<void()> answered);
    void WaitForBox (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                     const std::function<bool()>& stop, bool takesAlong);
    void WithUserInterface (std::function<void (UserInterface&)> call);

    std::atomic<int> openQuestions{0};
    std::atomic<int> openNotes{0};
    std::mutex uiLockMutex; // guards changes of uiLocked
    std::atomic<bool> uiLocked{false};
};

MessagesCls& Messages();
