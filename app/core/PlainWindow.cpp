/*
 * Shows the end of the log above a bottom row with status and progress text, in a window that
 * takes its colour, title and placement from the settings. A change of the log only triggers an
 * asynchronous update, which then reads the newest lines on the message thread; several changes in
 * a row make one update. The two texts go straight into the labels of the content component.
 * SavePlacement writes back to the settings what the constructor reads from them.
 */
#include "app/core/PlainWindow.h"

#include "app/core/Log.h"

class PlainWindow::Content : public juce::Component, private juce::AsyncUpdater
{
public:
    explicit Content (LogCls& log) : log (log)
    {
        text.setMultiLine (true);
        text.setReadOnly (true);
        addAndMakeVisible (text);
        addAndMakeVisible (status);
        addAndMakeVisible (progressText);
        setSize (900, 600);
    }

    // An update that is still queued must not reach a component that is gone.
    ~Content() override { cancelPendingUpdate(); }

    void LogChanged() { triggerAsyncUpdate(); }

    void resized() override
    {
        auto area = getLocalBounds();
        auto bottom = area.removeFromBottom (24);
        progressText.setBounds (bottom.removeFromRight (bottom.getWidth() / 3));
        status.setBounds (bottom);
        text.setBounds (area);
    }

    juce::Label status, progressText;

private:
    void handleAsyncUpdate() override
    {
        juce::String lines;
        // Of 500 log lines it shows those from index 300 on, of 50 all. The loop ends when
        // GetLogLine gives false.
        for (int i = std::max (0, log.GetLogLineCount() - 200); log.GetLogLine (i, lines); ++i)
            lines += "\n";
        text.setText (lines);
        text.moveCaretToEnd();
    }

    LogCls& log;
    juce::TextEditor text;
};

PlainWindow::PlainWindow (SettingsStruct& settings, LogCls& log, bool hidden)
    : juce::DocumentWindow ({}, juce::Colour (settings.uiColorBack), allButtons), settings (settings),
      content (std::make_unique<Content> (log))
{
    look.setUsingNativeAlertWindows (false);
    juce::LookAndFeel::setDefaultLookAndFeel (&look);
    setResizable (true, false);
    // The window fits itself around the content's 900 by 600 and doesn't own it. centreWithSize
    // below uses that size when no placement is stored.
    setContentNonOwned (content.get(), true);
    if (settings.displayW > 0 && settings.displayH > 0)
        setBounds (settings.displayX, settings.displayY, settings.displayW, settings.displayH);
    else
        centreWithSize (getWidth(), getHeight());
    UpdateSettings();
    setVisible (! hidden);
    if (settings.displayState != 0)
        setFullScreen (true);
}

PlainWindow::~PlainWindow()
{
    // JUCE keeps only a pointer to the look, so the default is reset before that member dies.
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}

void PlainWindow::SetStatusText (const juce::String& text)
{
    content->status.setText (text, juce::dontSendNotification);
}

void PlainWindow::SetProgressText (const juce::String& text)
{
    content->progressText.setText (text, juce::dontSendNotification);
}

void PlainWindow::SetLock (bool lock)
{
    content->setEnabled (! lock);
}

void PlainWindow::Refresh()
{
    repaint();
}

void PlainWindow::UpdateLogPane()
{
    content->LogChanged();
}

void PlainWindow::UpdateSettings()
{
    const juce::String description (settings.description);
    setName (juce::JUCEApplication::getInstance()->getApplicationName() + (description.isEmpty() ? "" : " - " + description));
    setBackgroundColour (juce::Colour (settings.uiColorBack));
}

void PlainWindow::SavePlacement()
{
    settings.displayState = isFullScreen() ? 1 : 0;
    // Full screen leaves the stored bounds alone, so that the next start still knows the normal
    // size and position.
    if (isFullScreen())
        return;
    settings.displayX = getX();
    settings.displayY = getY();
    settings.displayW = getWidth();
    settings.displayH = getHeight();
}

void PlainWindow::closeButtonPressed()
{
    juce::JUCEApplication::getInstance()->systemRequestedQuit();
}
