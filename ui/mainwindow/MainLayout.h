#pragma once

#include "ui/mainwindow/PanelManager.h"
#include "ui/mainwindow/ToolbarItems.h"
#include "ui/panels/JogPanel.h"
#include "ui/panels/MidTab.h"
#include "ui/panels/OverridePanels.h"
#include "ui/panels/PositionPanels.h"
#include "ui/panels/StatePages.h"
#include "ui/panels/ViewFrame.h"

class MainForm;

// A click on the background gives the keys back to the main window.
class LayoutPart : public juce::Component
{
public:
    using juce::Component::Component;
    void mouseDown (const juce::MouseEvent&) override;
};

// Positions, overrides, states and jog buttons
class Layout_MainLeft : public LayoutPart
{
public:
    Layout_MainLeft();
    void resized() override;
    void UpdateSettings();

    Comp_PositionTab positions;
    Comp_SpeedPanels speeds;
    Comp_StateTab states;
    Comp_JogPanel jog;
};

// The 3D view above the tabs
class Layout_MainMid : public LayoutPart
{
public:
    Layout_MainMid();
    ~Layout_MainMid() override;
    void resized() override;
    PanelManager& GetPanelManager() { return split; }
    Comp_MidTab& GetMidTab() { return tabs; }
    void SetSplitSize (int size);

private:
    Comp_OpenGComp view;
    Comp_MidTab tabs;
    PanelManager split;
    PanelManagerBar bar;
};

// The middle column beside the listing
class Layout_MainRight : public LayoutPart
{
public:
    Layout_MainRight();
    void resized() override;
    Layout_MainMid& GetMid() { return mid; }
    PanelManager& GetPanelManager() { return split; }
    void SetSplitSize (int size);

private:
    PanelManager split;
    PanelManagerBar bar;
    Layout_MainMid mid;
};

// Everything above the status bar: five toolbars around three columns.
class Layout_Main : public LayoutPart, public juce::Button::Listener
{
public:
    explicit Layout_Main (MainForm& owner);
    ~Layout_Main() override;

    void resized() override;
    void UpdateSettings();
    void UpdateVisibility(); // of the panels, from the settings
    void ResetSizes();
    void UpdateTexts(); // another language

    // Buttons of a command, 0 for all
    void RefreshToolbars (int command);

    Layout_MainLeft& GetLeft() { return left; }
    Layout_MainRight& GetRight() { return right; }
    Layout_MainMid& GetMid() { return right.GetMid(); }
    MyToolbar& GetToolbar (int index) { return toolbars[size_t (index)]->bar; }

    static constexpr int toolbarCount = 5; // top, left, bottom, right, second bottom

private:
    struct Toolbar
    {
        Toolbar (int index, juce::Button::Listener& listener) : place (toolbarPlace (index)), factory (place, listener) {}

        const ToolbarPlace& place;
        MyToolbarItemFactory factory;
        MyToolbar bar;
    };

    void Fill (Toolbar& toolbar);
    void buttonClicked (juce::Button* button) override;
    void buttonStateChanged (juce::Button* button) override;
    void RunOwn (MyToolbarButton& button);
    void RunExpression (MyToolbarButton& button);
    void RunPython (MyToolbarButton& button);
    void ShowResult (const juce::Button& button, const juce::String& text);

    MainForm& form;
    std::array<std::unique_ptr<Toolbar>, toolbarCount> toolbars;
    juce::Component::SafePointer<juce::Button> hinted;
    PanelManager split;
    PanelManagerBar bar;
    Layout_MainLeft left;
    Layout_MainRight right;
};
