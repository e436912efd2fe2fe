#pragma once

#include "ui/panels/BoxedTabs.h"
#include "ui/widgets/Panels.h"

class Comp_Output;

// The panes under the 3D view. The first one shows the application's log and stays; the others come and go.
class Comp_MidTab : public Comp_BoxedTabs
{
public:
    Comp_MidTab();
    ~Comp_MidTab() override;

    // Adds a tab with the component's name, selects it and gives its index.
    int AddPane (std::unique_ptr<Comp_Base> pane);
    Comp_Base* FindPane (const juce::String& name, int& index) const; // never the first
    void ClosePane (juce::Component* pane);                           // later: its own button may have called
    Comp_Base* GetCurrentPane() const;
    void UpdateColours();
    void LogChanged(); // any thread

    void resized() override;
    void currentTabChanged (int index, const juce::String& name) override;

private:
    struct Pane
    {
        explicit Pane (std::unique_ptr<Comp_Base> component) : component (std::move (component)), view (this->component.get()) {}

        std::unique_ptr<Comp_Base> component;
        Comp_TabViewport view;
    };

    void RemovePane (const juce::Component* pane);

    std::vector<std::unique_ptr<Pane>> panes; // index = tab
    Comp_Output* output;
};
