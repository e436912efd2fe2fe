/*
 * Keeps the pages of one tool record in step while it is edited. An edit on the General page comes
 * to Edited, which reports a new number through numberTyped and answers a new type or diameter
 * with RefreshPages. The speed and feed page is refreshed while it is current, or else when its
 * tab is opened.
 */
#include "ui/tooltable/ToolEditor.h"

Comp_ToolTableTab::Comp_ToolTableTab (ToolTableEntry& tool, std::function<void()> numberTyped)
    : Comp_BoxedTabs ("ToolTableTab", juce::TabbedButtonBar::TabsAtTop, &SettingsStruct::uiColorMain,
                      &SettingsStruct::uiOutlineRadius),
      tool (tool), numberTyped (std::move (numberTyped)),
      general (generalFields(), tool, [this] (const auto& before) { Edited (before); }),
      offset (offsetFields(), tool, [] (const auto&) {}), toolChange (toolChangeFields(), tool, [] (const auto&) {}),
      custom (customFields(), tool, [] (const auto&) {}), parameters (parameterFields(), tool, [] (const auto&) {}),
      speedFeed (tool)
{
    AddPage ("General", general);
    AddPage ("Offset", offset);
    AddPage ("Tool Change", toolChange);
    AddPage ("Custom", custom);
    AddPage ("Parameters", parameters);
    AddPage ("Speed & Feed", speedFeed);
    UpdateTabColours();
    SelectTab (0);
}

Comp_ToolTableTab::~Comp_ToolTableTab()
{
    // The tabs refer to viewports that views owns, so they must go before the members are
    // destroyed.
    clearTabs();
}

void Comp_ToolTableTab::AddPage (const char* caption, juce::Component& page)
{
    views.push_back (std::make_unique<Comp_TabViewport> (&page));
    views.back()->setName (juce::String ("ToolTableTab ") + caption);
    addTab (toolTableText (caption), juce::Colours::transparentBlack, views.back().get(), false);
}

// The other fields change nothing but themselves.
void Comp_ToolTableTab::Edited (const ToolTableEntry& before)
{
    // A new number comes first: numberTyped is left to deal with it, and no page is refreshed
    // here.
    if (tool.number != before.number)
        numberTyped();
    else if (tool.type != before.type || tool.diameter != before.diameter)
        RefreshPages();
}

void Comp_ToolTableTab::RefreshPages()
{
    // Clears before the pages read the record, so that they show the zeros.
    clearForeignParameters (tool);
    for (auto* page : {&general, &offset, &toolChange, &custom, &parameters})
        page->Refresh();
    if (IsCurrent (speedFeed))
        speedFeed.Refresh();
}

void Comp_ToolTableTab::TakeTyped()
{
    for (auto* page : {&general, &offset, &toolChange, &custom, &parameters})
        page->TakeTyped();
}

bool Comp_ToolTableTab::IsCurrent (const juce::Component& page) const
{
    // With no tab selected the cast yields null, and the answer is false.
    const auto* view = dynamic_cast<Comp_TabViewport*> (getCurrentContentComponent());
    return view != nullptr && view->GetPage() == &page;
}

// One page sets values of the other.
void Comp_ToolTableTab::currentTabChanged (int, const juce::String&)
{
    if (IsCurrent (speedFeed))
        speedFeed.Refresh();
    else if (IsCurrent (general))
        general.Refresh();
}

void Comp_ToolTableTab::resized()
{
    // The base class lays out its content first, so that the bounds set below win.
    juce::TabbedComponent::resized();
    for (auto& view : views)
    {
        view->setBounds (GetPageArea());
        view->GetPage()->setBounds (GetPageArea().withZeroOrigin());
    }
}
