/*
 * Passes log changes from other threads to a table on the message thread. LogChanged only posts an
 * update, and handleAsyncUpdate then runs UpdateState there, which reads the log anew.
 */
#pragma once

#include "ui/widgets/Panels.h"

#include <juce_gui_extra/juce_gui_extra.h>

// Shows the application's log.
class Comp_Output : public Comp_WithToolbar, private juce::TableListBoxModel, private juce::AsyncUpdater
{
public:
    explicit Comp_Output (bool framed);
    // An update that is still pending must not reach a destroyed pane.
    ~Comp_Output() override { cancelPendingUpdate(); }

    // Calls that come before the update has run are merged into one, so a burst of log lines costs
    // one refresh.
    void LogChanged() { triggerAsyncUpdate(); } // any thread
    void UpdateState() override;
    void UpdateSettings() override;
    void ResizedContent (juce::Rectangle<int> area) override;
    void ToolbarButtonClicked (MyToolbarButton* button) override;
    juce::ToolbarItemComponent* CreateToolbarItem (int index) override;
    void mouseDown (const juce::MouseEvent& event) override;

    // A line without the marks at its beginning.
    struct Line
    {
        // Takes the stored text with its marks and turns them into the flags below.
        explicit Line (const juce::String& stored);

        juce::String text;
        bool bold = false, italic = false, error = false;
    };

private:
    void handleAsyncUpdate() override { UpdateState(); }
    int getNumRows() override;
    void paintRowBackground (juce::Graphics& g, int row, int width, int height, bool selected) override;
    void paintCell (juce::Graphics& g, int row, int column, int width, int height, bool selected) override;

    juce::TableListBox list;
    bool pinned = true; // new lines scroll into view
};
