/*
 * Declares the tabbed editor of one tool record, which is held by reference and edited in place,
 * so the record must outlive the editor.
 */
#pragma once

#include "ui/panels/BoxedTabs.h"
#include "ui/tooltable/SpeedFeedPage.h"
#include "ui/tooltable/ToolPage.h"

// The pages that show and edit one tool record.
class Comp_ToolTableTab : public Comp_BoxedTabs
{
public:
    Comp_ToolTableTab (ToolTableEntry& tool, std::function<void()> numberTyped);
    ~Comp_ToolTableTab() override;

    void RefreshPages();
    void TakeTyped(); // a number typed and not confirmed counts
    void currentTabChanged (int index, const juce::String& name) override;
    void resized() override;

private:
    void AddPage (const char* caption, juce::Component& page);
    bool IsCurrent (const juce::Component& page) const;
    void Edited (const ToolTableEntry& before);

    ToolTableEntry& tool;
    const std::function<void()> numberTyped;
    ToolPage general, offset, toolChange, custom, parameters;
    SpeedFeedPage speedFeed;
    // Declared after the pages, so the viewports are destroyed before the pages they show.
    std::vector<std::unique_ptr<Comp_TabViewport>> views;
};
