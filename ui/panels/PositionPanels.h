#pragma once

#include "settings/Settings.h"
#include "ui/panels/BasePanel.h"
#include "ui/panels/BoxedTabs.h"

// One axis in one of the positions that the operator can read.
class Comp_PositionPanel : public Comp_BasePanel
{
public:
    enum Kind
    {
        Work = 1,
        Machine,
        Operator,
        GCode
    };

    // What a click on the icon (index 0), a double-click (1) and the menu (all) do.
    struct Action
    {
        CommandID group = 0;   // whose name stands before the command's in the menu
        CommandID command = 0; // 0: nothing
        bool needsValue = false;
    };

    static std::unique_ptr<Comp_PositionPanel> Create (int axis, int kind);

    void UpdateSettings() override;
    void UpdateState() override;

    virtual bool HasButtonAction() const { return false; }
    virtual std::vector<Action> GetActions() const { return {}; }
    Action GetAction (size_t index) const; // command 0 where there is none
    bool Click();                          // false: nothing to do, or it was refused
    void EditValue (CommandID command);    // in a call-out

    int row = -1; // within the stack; -1: not shown

protected:
    Comp_PositionPanel (int axis, const char* kindName, uint32_t SettingsStruct::*colour, uint32_t SettingsStruct::*secondColour);

    virtual void UpdateValues() = 0;
    double ToDisplay (double machineUnits) const;
    void ShowLimits(); // of the machine's axis, by the mark and by the colour of the icon

    const int axis;

private:
    void buttonClicked (juce::Button*) override { Click(); }
    void DoubleClicked() override;
    void ShowPopupMenu (juce::Point<int> screenPosition) override;
    void ValueEntered (const juce::String& text, CommandID command) override;
    void UpdateColours();
    void Run (const Action& action);
    double ReadValue (const juce::String& text) const;

    uint32_t SettingsStruct::*const colour;
    uint32_t SettingsStruct::*const secondColour;
};

// The rows of one position, in the order of the settings.
class Comp_PositionPanels : public juce::Component, public UIState
{
public:
    explicit Comp_PositionPanels (int kind);

    Comp_PositionPanel* GetPanel (int axis) const; // null for no axis
    void SetShowSecondValue (bool show);
    bool GetShowSecondValue() const { return showSecondValue; }
    void UpdateSettings();
    void UpdateState() override;
    void resized() override;
    int GetRowHeight() const { return panels[0]->GetPreferredHeight(); }

private:
    bool showSecondValue = false;
    std::array<std::unique_ptr<Comp_PositionPanel>, axisCount> panels;
};

// The work, machine, operator and program positions.
class Comp_PositionTab : public Comp_BoxedTabs, public UIState
{
public:
    Comp_PositionTab();
    ~Comp_PositionTab() override;

    void UpdateSettings();
    void UpdateTabNames(); // another language
    Comp_PositionPanels* GetCurrentPanels();
    int GetRowHeight() const { return pages[0]->panels.GetRowHeight(); }

    void UpdateState() override;
    void currentTabChanged (int index, const juce::String& name) override;
    void resized() override;

private:
    struct Page
    {
        explicit Page (int kind) : panels (kind) {}

        Comp_PositionPanels panels;
        Comp_TabViewport view{&panels};
    };

    std::vector<std::unique_ptr<Page>> pages;
};
