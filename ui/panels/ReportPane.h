#pragma once

#include "ui/widgets/Panels.h"

// Shows a report about the computer and what is connected to it, and saves it for support.
class Comp_Log : public Comp_WithToolbar
{
public:
    explicit Comp_Log (bool framed);

    void UpdateSettings() override;
    void ResizedContent (juce::Rectangle<int> area) override;
    void ToolbarButtonClicked (MyToolbarButton* button) override;
    juce::ToolbarItemComponent* CreateToolbarItem (int index) override;

    juce::String GetText() const { return report.getText(); }
    // Shows the section of a button. With an open file it is written there instead, before this returns.
    void BuildReport (int kind, FILE* file = nullptr);

private:
    void ShowSection (bool fromTop); // else the view keeps its place
    void Show (const juce::StringArray& lines, bool fromTop);
    void Save();

    juce::TextEditor report;
    int section;
};
