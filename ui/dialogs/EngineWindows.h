#pragma once

#include "motion/engine/EngineDialogs.h"

#include <juce_gui_basics/juce_gui_basics.h>

class Comp_DlgCustom;
class MyAlertWindow;
class MyDocumentWindow;

// The motion engine's dialogs as windows. It must outlive the message loop: what it posts there comes back to it.
class EngineWindows : public EngineDialogs
{
public:
    EngineWindows();
    ~EngineWindows() override;

    void ShowAlert (Icon icon, const juce::String& title, const juce::String& text,
                    std::function<void (bool ok)> closed) override;
    void ShowScript (const ScriptDialog& description,
                     std::function<void (bool ok, const std::vector<double>& values)> closed) override;
    void CloseScript() override;
    void CloseMessage() override;
    void PressButtons (bool ok, bool cancel, juce::WaitableEvent* done) override;

    /** The application ends, and nobody answers any more. Message thread. */
    void CloseAll();

private:
    void OpenAlert (Icon icon, const juce::String& title, const juce::String& text, std::function<void (bool)> closed);
    void OpenScript (const ScriptDialog& description, std::function<void (bool, const std::vector<double>&)> closed);
    void ScriptClosed();
    void CancelScript();

    // Message thread only
    using AlertCallers = std::vector<std::function<void (bool)>>;
    static void Answer (AlertCallers& callers, bool ok);
    juce::Component::SafePointer<MyAlertWindow> alert;
    juce::String alertText;
    int alertRepeats = 0;
    bool alertWarns = false;
    std::shared_ptr<AlertCallers> alertCallers; // of this alert: it may still be closing when the next one opens

    std::unique_ptr<Comp_DlgCustom> script;
    juce::Component::SafePointer<MyDocumentWindow> scriptWindow;
    std::function<void (bool, const std::vector<double>&)> scriptCaller;
};
