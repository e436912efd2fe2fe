/*
 * Hosts the panes as tabs, where tab i and panes[i] belong together, so both are added to and
 * removed from in step. AddPane puts the component in its own viewport, adds the tab and selects
 * it. A tab change reaches currentTabChanged, which stores the index in the settings and refreshes
 * that pane. Closing goes through the message queue before RemovePane takes the tab out and then
 * destroys the pane.
 */
#include "ui/panels/MidTab.h"

#include "settings/Settings.h"
#include "ui/panels/OutputPane.h"

namespace
{
constexpr int scrollBarRoom = 14;
}

Comp_MidTab::Comp_MidTab()
    : Comp_BoxedTabs ("MidTab", juce::TabbedButtonBar::TabsAtBottom, &SettingsStruct::uiMidColorBack,
                      &SettingsStruct::uiOutlineRadiusSmall)
{
    // AddPane selects its tab and so overwrites displayMidTab, hence the copy that is put back
    // below.
    const int selected = Settings().displayMidTab;
    auto log = std::make_unique<Comp_Output> (false);
    output = log.get();
    log->setName ("Output");
    AddPane (std::move (log));
    Settings().displayMidTab = selected; // for the panes that are yet to come
}

Comp_MidTab::~Comp_MidTab()
{
    // The tabs point to views that panes owns, so they go first, while the views still exist.
    clearTabs();
}

int Comp_MidTab::AddPane (std::unique_ptr<Comp_Base> component)
{
    auto& pane = *panes.emplace_back (std::make_unique<Pane> (std::move (component)));
    const auto name = pane.component->getName();
    pane.component->UpdateSettings();
    pane.view.setName ("MidTab " + name);
    addTab (name, juce::Colours::transparentBlack, &pane.view, false);
    const int index = getNumTabs() - 1;
    SelectTab (index);
    return index;
}

Comp_Base* Comp_MidTab::FindPane (const juce::String& name, int& index) const
{
    // Index 0 is the log, which can't be found here.
    for (size_t i = 1; i < panes.size(); ++i)
        if (panes[i]->component->getName() == name)
        {
            index = int (i);
            return panes[i]->component.get();
        }
    index = -1;
    return nullptr;
}

void Comp_MidTab::ClosePane (juce::Component* pane)
{
    juce::MessageManager::callAsync (
        [tabs = SafePointer<Comp_MidTab> (this), safe = SafePointer<juce::Component> (pane)]
        {
            if (tabs != nullptr && safe != nullptr)
                tabs->RemovePane (safe);
        });
}

void Comp_MidTab::RemovePane (const juce::Component* pane)
{
    for (size_t i = 1; i < panes.size(); ++i)
        if (panes[i]->component.get() == pane)
        {
            // The left neighbour is selected first. It exists because i is at least 1.
            SelectTab (int (i) - 1);
            removeTab (int (i));
            panes.erase (panes.begin() + std::ptrdiff_t (i));
            return;
        }
}

Comp_Base* Comp_MidTab::GetCurrentPane() const
{
    const int index = getCurrentTabIndex();
    return index >= 0 && index < int (panes.size()) ? panes[size_t (index)]->component.get() : nullptr;
}

void Comp_MidTab::LogChanged()
{
    output->LogChanged();
}

void Comp_MidTab::UpdateColours()
{
    UpdateTabColours();
    resized();
    for (auto& pane : panes)
        pane->component->UpdateSettings();
    repaint();
}

void Comp_MidTab::currentTabChanged (int index, const juce::String&)
{
    if (index < 0)
        return;
    Settings().displayMidTab = index;
    if (auto* pane = GetCurrentPane())
        pane->UpdateState();
}

void Comp_MidTab::resized()
{
    juce::TabbedComponent::resized();
    auto* pane = GetCurrentPane();
    if (pane == nullptr)
        return;

    const int line = int (Settings().uiOutlineThick), edge = int (float (Settings().uiGap) + Settings().uiOutlineThick);
    const auto area = GetBox().withTrimmedTop (edge).withTrimmedBottom (line).reduced (edge, 0);
    panes[size_t (getCurrentTabIndex())]->view.setBounds (area);

    // A height below 1 means the pane fills the area. Otherwise it keeps its own height and the
    // viewport scrolls, with 14 pixels left for the bar.
    const int height = pane->GetPreferredHeight();
    if (height < 1)
        pane->setSize (area.getWidth(), area.getHeight());
    else
        pane->setSize (juce::jmax (0, area.getWidth() - scrollBarRoom), height);
}
