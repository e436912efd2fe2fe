#pragma once

#include "app/core/UserInterface.h"

#include <atomic>
#include <mutex>

// Message boxes, the status line and the lock of the user interface, for any thread.
class MessagesCls
{
public:
    virtual ~MessagesCls() = default;

    // Returns when the operator has closed the box, when the application ends, or when `stop` gives true. Hold no lock that the
    // message thread needs. takesAlong: the box closes when the caller gives up.
    void ShowMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                      const std::function<bool()>& stop = {}, bool takesAlong = false);
    void ShowMessageTranslated (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text);

    // Off the message thread and without an event it returns at once. Else it waits as ShowMessage does, and signals the event.
    void ShowMessageAsync (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                           juce::WaitableEvent* closed);
    void ShowMessageAsyncTranslated (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text,
                                     juce::WaitableEvent* closed);
    // Never waits, whatever the thread.
    void PostWarning (const juce::String& text);
    int GetOpenMessageBoxCount() const { return openQuestions + openNotes; }
    /** Boxes whose answer a caller waits for. */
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
