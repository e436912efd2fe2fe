#pragma once

#include "ui/panels/CodePanes.h"
#include "ui/panels/MidTab.h"
#include "ui/widgets/DialogHost.h"

struct SettingsStruct;

// The windows beside the main window. There is one of each kind, and it opens where it was closed last.
class ToolWindows : private juce::ComponentListener
{
public:
    explicit ToolWindows (Comp_MidTab& tabs) : tabs (tabs) {}
    ~ToolWindows() override;

    // False when it can't be opened. An open one takes the new text.
    bool OpenEdit();
    bool IsEditOpen() const { return FindEdit() != nullptr; }
    bool OpenLog(); // false too when its window stands already
    bool OpenScript (const CommandItemStruct* command, int mCode, int subprogram, const UserDefinedItemStruct* userScript);

    bool OpenSettings();                                  // asks for the password before
    bool AreSettingsOpen() const { return settingsOpen; } // any thread

    // At once, or when the operator agrees to lose what he has typed in the editors.
    void WhenWorkMayGo (std::function<void()> then) const;

    void OpenLastPanes(); // those that were tabs when the program last ended
    void StorePlacements() const;

private:
    enum Kind
    {
        Edit,
        Script,
        Log,
        SettingsPages,
        kinds
    };
    using Place = std::array<int SettingsStruct::*, 4>; // centre, width, height
    static const Place& PlaceOf (int kind);

    template <typename Pane>
    Pane* FindPane (Kind kind) const;
    Comp_Edit* FindEdit() const;
    void Open (Kind kind, Comp_Base* pane);
    void ShowTab (int index);
    void StorePlacement (int kind) const;
    void componentBeingDeleted (juce::Component& component) override;

    Comp_MidTab& tabs;
    std::array<MyDocumentWindow*, kinds> windows{};
    std::atomic<bool> settingsOpen{false};
};
