/*
 * Shows the operator's axis positions on four tabs, one for each kind of position, with one row
 * per axis. The settings decide how many rows there are and which axis stands in each. Laying out
 * gives every panel its row number or -1, and that number then decides whether the panel is
 * visible and whether it gets state updates. State updates reach only the page on the current tab,
 * so a change of tab updates the new page at once and stores its index in the settings.
 */
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "ui/panels/PositionPanels.h"

namespace
{
constexpr int scrollBarWidth = 18;
// In the order of Kind, which counts from 1, so the index is kind - 1: GCode is 4 and takes entry
// 3.
constexpr std::array<const char*, 4> tabNames{"Work", "Machine", "Operator", "GCode"};

juce::String tabTitle (size_t tab)
{
    return Translate (juce::String ("Wnd/") + tabNames[tab]);
}
}

// ---- Comp_PositionPanels ----

Comp_PositionPanels::Comp_PositionPanels (int kind)
    : juce::Component (juce::String ("PositionPanels ") + tabNames[size_t (kind - 1)])
{
    // A panel is made for every axis and stays hidden until resized() gives it a row, so a change
    // of the settings only has to lay them out again.
    for (int axis = 0; axis < axisCount; ++axis)
    {
        auto& panel = panels[size_t (axis)] = Comp_PositionPanel::Create (axis, kind);
        addChildComponent (panel.get());
    }
}

Comp_PositionPanel* Comp_PositionPanels::GetPanel (int axis) const
{
    return axis >= 0 && axis < axisCount ? panels[size_t (axis)].get() : nullptr;
}

void Comp_PositionPanels::SetShowSecondValue (bool show)
{
    showSecondValue = show;
    for (auto& panel : panels)
        panel->ShowSecondValue (show);
}

void Comp_PositionPanels::UpdateSettings()
{
    for (auto& panel : panels)
        panel->UpdateSettings();
    // The order or number of rows may have changed while the size is the same, and then the
    // toolkit wouldn't call this.
    resized();
}

void Comp_PositionPanels::UpdateState()
{
    for (auto& panel : panels)
        if (panel->row >= 0)
            panel->UpdateState();
}

void Comp_PositionPanels::resized()
{
    const auto& s = Settings();
    auto area = getLocalBounds();
    area.removeFromLeft (s.uiGap);
    area.removeFromRight (scrollBarWidth);

    // Cleared first, so that an axis no longer in the order ends up hidden. For an axis listed
    // twice the later row wins and the earlier place stays empty.
    for (auto& panel : panels)
        panel->row = -1;
    for (int row = 0; row < s.uiPositionNoOfRows; ++row)
    {
        const auto place = area.removeFromTop (GetRowHeight());
        area.removeFromTop (s.uiGap2);
        // A number that is no axis leaves its row blank, but the space is already taken.
        if (auto* panel = GetPanel (s.uiPositionAxisOrder[row]))
        {
            panel->row = row;
            panel->setBounds (place);
        }
    }
    for (auto& panel : panels)
        panel->setVisible (panel->row >= 0);
}

// ---- Comp_PositionTab ----

Comp_PositionTab::Comp_PositionTab()
    : Comp_BoxedTabs ("PositionTab", juce::TabbedButtonBar::TabsAtTop, &SettingsStruct::uiPositionColorBack,
                      &SettingsStruct::uiOutlineRadius)
{
    for (int kind = Comp_PositionPanel::Work; kind <= Comp_PositionPanel::GCode; ++kind)
    {
        auto& page = *pages.emplace_back (std::make_unique<Page> (kind));
        page.view.setName (juce::String ("PositionTab ") + tabNames[size_t (kind - 1)]);
    }
    const int selected = Settings().displayPosTab;
    for (size_t i = 0; i < pages.size(); ++i)
        addTab (tabTitle (i), juce::Colours::transparentBlack, &pages[i]->view, false);
    SelectTab (selected);
    Globals().stateManager->AddUIState (this);
}

Comp_PositionTab::~Comp_PositionTab()
{
    Globals().stateManager->RemoveUIState (this);
    // The tabs refer to the views without owning them, and the pages are destroyed before the base
    // class, so the tabs have to go first.
    clearTabs();
}

void Comp_PositionTab::UpdateTabNames()
{
    for (size_t i = 0; i < pages.size(); ++i)
        setTabName (int (i), tabTitle (i));
}

void Comp_PositionTab::UpdateSettings()
{
    UpdateTabColours();
    for (auto& page : pages)
        page->panels.UpdateSettings();
    SelectTab (Settings().displayPosTab);
    resized();
    repaint();
}

Comp_PositionPanels* Comp_PositionTab::GetCurrentPanels()
{
    const int index = getCurrentTabIndex();
    return index >= 0 ? &pages[size_t (index)]->panels : nullptr;
}

void Comp_PositionTab::UpdateState()
{
    if (auto* panels = GetCurrentPanels())
        panels->UpdateState();
}

void Comp_PositionTab::currentTabChanged (int index, const juce::String&)
{
    // The toolkit makes the first added tab current and reports -1 when the tabs are cleared.
    // Either would overwrite the stored choice.
    if (index < 0 || getNumTabs() < int (pages.size())) // while they are added or removed
        return;
    Settings().displayPosTab = index;
    UpdateState();
}

void Comp_PositionTab::resized()
{
    juce::TabbedComponent::resized();
    const auto area = GetPageArea();
    for (auto& page : pages)
    {
        page->view.setBounds (area);
        // The height matches what the rows use up: 6 rows of 40 with a gap of 4 make 264. What
        // exceeds the view is scrolled.
        page->panels.setSize (area.getWidth(), Settings().uiPositionNoOfRows * (GetRowHeight() + Settings().uiGap2));
    }
}
