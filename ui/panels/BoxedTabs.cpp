/*
 * Frames a tabbed component with an outlined box whose back colour and corner radius come from
 * settings members picked by the constructor's member pointers. Painting reads those settings
 * afresh each time, whereas JUCE keeps its own copies of the tab colours until UpdateTabColours
 * runs again. GetBox is the shared base: paint outlines it and GetPageArea shrinks it.
 */
#include "ui/panels/BoxedTabs.h"

#include "ui/widgets/Drawing.h"

Comp_BoxedTabs::Comp_BoxedTabs (const char* name, juce::TabbedButtonBar::Orientation edge, uint32_t SettingsStruct::*back,
                                float SettingsStruct::*round)
    : juce::TabbedComponent (edge), background (back), radius (round)
{
    setName (name);
    setOutline (0);
    setIndent (0);
    setTabBarDepth (26);
}

void Comp_BoxedTabs::UpdateTabColours()
{
    const juce::Colour back (Settings().*background), outline (Settings().uiColorOutline);
    setColour (backgroundColourId, back);
    setColour (outlineColourId, outline);
    getTabbedButtonBar().setColour (juce::TabbedButtonBar::tabOutlineColourId, back);
    getTabbedButtonBar().setColour (juce::TabbedButtonBar::frontOutlineColourId, outline);
}

void Comp_BoxedTabs::SelectTab (int index)
{
    if (index >= 0 && index < getNumTabs())
        setCurrentTabIndex (index);
}

juce::Rectangle<int> Comp_BoxedTabs::GetBox() const
{
    // Any orientation but TabsAtTop counts as tabs at the bottom, here and in paint.
    return getOrientation() == juce::TabbedButtonBar::TabsAtTop ? getLocalBounds().withTrimmedTop (getTabBarDepth())
                                                                : getLocalBounds().withTrimmedBottom (getTabBarDepth());
}

juce::Rectangle<int> Comp_BoxedTabs::GetPageArea() const
{
    // An outline of 2 takes 2 pixels off the left and 3 off the bottom.
    const int line = int (Settings().uiOutlineThick);
    return GetBox().withTrimmedBottom (line + 1).withTrimmedLeft (line);
}

void Comp_BoxedTabs::paint (juce::Graphics& g)
{
    const auto& s = Settings();
    const auto draw = getOrientation() == juce::TabbedButtonBar::TabsAtTop ? drawBoxOpenTop : drawBoxOpenBottom;
    draw (g, GetBox(), juce::Colour (s.uiColorOutline), juce::Colour (s.*background), s.*radius, s.uiOutlineThick);
}
