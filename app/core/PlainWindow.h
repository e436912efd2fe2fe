/*
 * Joins a JUCE document window to the UserInterface calls. The log and the labels sit in a nested
 * class that is only declared here, so users of the header don't depend on it.
 */
#pragma once

#include "app/core/Settings.h"
#include "app/core/UserInterface.h"
#include "ui/widgets/LookAndFeel.h"

class LogCls;

// The main window: title, status line and log.
class PlainWindow : public juce::DocumentWindow, public UserInterface
{
public:
    PlainWindow (SettingsStruct& settings, LogCls& log, bool hidden);
    ~PlainWindow() override;

    void SetStatusText (const juce::String& text) override;
    void SetProgressText (const juce::String& text) override;
    void SetProgramProgress (double newProgress) override { progress = newProgress; }
    // The pointer leads to the member itself: it is valid only as long as the window lives.
    double* ProgramProgressRef() override { return &progress; }
    void SetLock (bool lock) override;
    bool IsBlockingWindowOpen() const override { return false; }
    void Refresh() override;
    void UpdateLogPane() override;
    void UpdateSettings() override;
    void SavePlacement() override;

private:
    class Content;

    void closeButtonPressed() override;

    // Stands before the content, so that it is destroyed after it.
    MyLookAndFeel look;
    SettingsStruct& settings;
    double progress = 0;
    std::unique_ptr<Content> content;
};
