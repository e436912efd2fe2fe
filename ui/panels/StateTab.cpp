#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "ui/panels/StatePages.h"

Comp_StateTab::Comp_StateTab()
    : Comp_BoxedTabs ("StateTab", juce::TabbedButtonBar::TabsAtTop, &SettingsStruct::uiStateColorBack,
                      &SettingsStruct::uiOutlineRadiusSmall)
{
    Globals().stateManager->AddUIState (this);
}

Comp_StateTab::~Comp_StateTab()
{
    Globals().stateManager->RemoveUIState (this);
    building = true;
    clearTabs();
}

void Comp_StateTab::AddPage (std::unique_ptr<Comp_StatePanels> panels)
{
    const auto name = panels->getName();
    if (name.isEmpty())
        return;
    auto& view = pages.emplace_back (std::make_unique<Page> (std::move (panels)))->view;
    view.setName ("StateTab " + name);
    view.tabIndex = getNumTabs();
    addTab (name, juce::Colours::transparentBlack, &view, false);
}

// StateN.txt, or else StateN_Title.txt. Numbers may be missing up to 29.
void Comp_StateTab::AddFilePages()
{
    constexpr int lastOptional = 29;
    const auto folder = Globals().GetProfileFolder();
    for (int n = 1;; ++n)
    {
        auto title = "State" + juce::String (n);
        auto file = folder.getChildFile (title + ".txt");
        if (! file.existsAsFile())
        {
            auto titled = folder.findChildFiles (juce::File::findFiles, false, title + "_*.txt");
            titled.sort();
            if (titled.isEmpty() && n > lastOptional)
                return;
            if (titled.isEmpty())
                continue;
            file = titled[0];
            title = file.getFileNameWithoutExtension().fromFirstOccurrenceOf ("_", false, false);
        }
        AddPage (std::make_unique<Comp_StateParams> (file, title));
    }
}

void Comp_StateTab::LoadPanels()
{
    auto& s = Settings();
    const int tabsBefore = getNumTabs(), selected = s.displayStateTab;

    building = true;
    clearTabs();
    pages.clear();
    if (s.uiStateGCode != 0)
        AddPage (std::make_unique<Comp_StateGCode>());
    if (s.uiStateIO != 0)
        AddPage (std::make_unique<Comp_StateIO>());
    AddFilePages();
    building = false;

    const bool samePages = tabsBefore == 0 || tabsBefore == getNumTabs();
    s.displayStateTab = samePages && selected < getNumTabs() ? selected : 0;
    SelectTab (s.displayStateTab);

    UpdateTabColours();
    setVisible (getNumTabs() > 0);
    resized();
    repaint();
}

void Comp_StateTab::RebuildIO()
{
    for (auto& page : pages)
        if (auto* io = dynamic_cast<Comp_StateIO*> (page->panels.get()))
            io->Rebuild();
}

void Comp_StateTab::currentTabChanged (int index, const juce::String&)
{
    if (building || index < 0)
        return;
    Settings().displayStateTab = index;
    for (auto& page : pages)
        page->view.recordScroll = false;
    UpdateState();
}

void Comp_StateTab::UpdateState()
{
    const int index = getCurrentTabIndex();
    if (index < 0 || ! isShowing())
        return;
    const juce::WeakReference<juce::Component> view (&pages[size_t (index)]->view);
    pages[size_t (index)]->panels->UpdateState();
    auto* shown = static_cast<Comp_TabViewport*> (view.get());
    if (shown == nullptr || shown->recordScroll)
        return;

    // The page has its height only now that its rows show values.
    const auto& scroll = Settings().displayStateTabScroll;
    if (index < juce::numElementsInArray (scroll))
        shown->setViewPosition (0, scroll[index]);
    shown->recordScroll = true;
}

void Comp_StateTab::resized()
{
    juce::TabbedComponent::resized();
    const auto area = GetPageArea();
    for (auto& page : pages)
    {
        page->view.setBounds (area);
        page->panels->LayOut (area.getWidth());
    }
}
