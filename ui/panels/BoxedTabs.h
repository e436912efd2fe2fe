#pragma once

#include "settings/Settings.h"

#include <juce_gui_extra/juce_gui_extra.h>

// Tabs on the edge of an outlined box that holds their pages.
class Comp_BoxedTabs : public juce::TabbedComponent
{
public:
    Comp_BoxedTabs (const char* name, juce::TabbedButtonBar::Orientation edge, uint32_t SettingsStruct::*background,
                    float SettingsStruct::*radius);

    int GetCurrentTab() const { return getCurrentTabIndex(); }
    void SelectTab (int index); // nothing when there is none
    void paint (juce::Graphics& g) override;

protected:
    void UpdateTabColours();
    juce::Rectangle<int> GetBox() const;
    juce::Rectangle<int> GetPageArea() const; // inside the outline

private:
    uint32_t SettingsStruct::*const background;
    float SettingsStruct::*const radius;
};
