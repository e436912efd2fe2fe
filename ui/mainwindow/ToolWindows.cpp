#include "ui/mainwindow/ToolWindows.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "ui/commands/Handlers.h"
#include "ui/dialogs/PasswordDialog.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/panels/ReportPane.h"
#include "ui/settings/SettingsWindow.h"
#include "ui/widgets/OnDisplay.h"

ToolWindows::~ToolWindows()
{
    for (auto* window : windows)
        if (window != nullptr)
            window->removeComponentListener (this);
}

const ToolWindows::Place& ToolWindows::PlaceOf (int kind)
{
    using S = SettingsStruct;
    static const std::array<Place, kinds> places{
        Place{&S::displayEditX, &S::displayEditY, &S::displayEditW, &S::displayEditH},
        Place{&S::displayScriptX, &S::displayScriptY, &S::displayScriptW, &S::displayScriptH},
        Place{&S::displayLogX, &S::displayLogY, &S::displayLogW, &S::displayLogH},
        Place{&S::displaySetX, &S::displaySetY, &S::displaySetW, &S::displaySetH}};
    return places[size_t (kind)];
}

void ToolWindows::Open (Kind kind, Comp_Base* pane)
{
    auto& s = Settings();
    const auto [x, y, w, h] = PlaceOf (kind);
    DialogOptions options;
    options.resizable = true;
    options.width = s.*w;
    options.height = s.*h;
    options.rememberPosition = false;
    options.beforeShown = [&, x = s.*x, y = s.*y] (MyDocumentWindow& window)
    {
        if (x >= 0 && y >= 0)
            window.setBounds (window.getBounds().withCentre ({x, y}));
    };
    windows[kind] = openWindow (pane, options);
    windows[kind]->addComponentListener (this);
}

void ToolWindows::StorePlacement (int kind) const
{
    const auto [x, y, w, h] = PlaceOf (kind);
    const auto bounds = windows[size_t (kind)]->getBounds();
    auto& s = Settings();
    s.*x = bounds.getCentreX();
    s.*y = bounds.getCentreY();
    s.*w = bounds.getWidth();
    s.*h = bounds.getHeight();
}

void ToolWindows::StorePlacements() const
{
    for (int kind = 0; kind < kinds; ++kind)
        if (windows[size_t (kind)] != nullptr)
            StorePlacement (kind);
}

void ToolWindows::componentBeingDeleted (juce::Component& component)
{
    for (int kind = 0; kind < kinds; ++kind)
        if (windows[size_t (kind)] == &component)
        {
            StorePlacement (kind);
            windows[size_t (kind)] = nullptr;
        }
    settingsOpen = windows[SettingsPages] != nullptr;
}

template <typename Pane>
Pane* ToolWindows::FindPane (Kind kind) const
{
    const auto* window = windows[kind];
    const auto* holder = window != nullptr ? dynamic_cast<Form_Comp*> (window->getContentComponent()) : nullptr;
    return holder != nullptr ? dynamic_cast<Pane*> (holder->GetComponent()) : nullptr;
}

// ---- Program editor ----

Comp_Edit* ToolWindows::FindEdit() const
{
    if (auto* pane = FindPane<Comp_Edit> (Edit))
        return pane;
    int index;
    return dynamic_cast<Comp_Edit*> (tabs.FindPane ("Edit", index));
}

void ToolWindows::ShowTab (int index)
{
    tabs.SelectTab (index);
    if (Settings().displayPanelMid == 0 && Globals().uiUp)
        Globals().commands->ExecuteCommand (Command::panelUtilities);
}

bool ToolWindows::OpenEdit()
{
    const bool asTab = Settings().uiMidUseForEdit != 0;
    if (! asTab && ! makeWay())
        return false;
    if (auto* open = FindEdit())
    {
        int index;
        if (tabs.FindPane ("Edit", index) != nullptr)
            ShowTab (index);
        else
            windows[Edit]->toFront (true);
        open->WhenWorkMayGo ([open] { open->LoadFromProgram(); });
        open->WindowShown();
        return true;
    }

    auto pane = std::make_unique<Comp_Edit> (! asTab);
    auto* edit = pane.get();
    if (asTab)
        ShowTab (tabs.AddPane (std::move (pane)));
    else
        Open (Edit, pane.release());
    edit->LoadFromProgram();
    edit->WindowShown();
    return true;
}

void ToolWindows::OpenLastPanes()
{
    const auto& s = Settings();
    const int selected = s.displayMidTab;
    if (s.uiMidUseForEdit != 0 && s.displayEditVisible != 0 && ! IsEditOpen())
        OpenEdit();
    tabs.SelectTab (selected);
}

// ---- System report ----

bool ToolWindows::OpenLog()
{
    if (Settings().uiMidUseForLog == 0 && ! makeWay())
        return false;
    int index;
    if (tabs.FindPane ("Log", index) != nullptr)
        ShowTab (index);
    else if (windows[Log] != nullptr)
    {
        windows[Log]->toFront (true);
        return false;
    }
    else if (Settings().uiMidUseForLog != 0)
        ShowTab (tabs.AddPane (std::make_unique<Comp_Log> (false)));
    else
        Open (Log, new Comp_Log (true));
    return true;
}

// ---- Script editor ----

bool ToolWindows::OpenScript (const CommandItemStruct* command, int mCode, int subprogram,
                              const UserDefinedItemStruct* userScript)
{
    auto* pane = FindPane<Comp_Script> (Script);
    if (pane == nullptr)
    {
        pane = new Comp_Script (true);
        Open (Script, pane);
    }
    else
        windows[Script]->toFront (true);
    // Above a dialog that blocks the other windows, as that of the settings.
    if (auto* modal = juce::Component::getCurrentlyModalComponent(); modal != nullptr && modal != windows[Script])
        windows[Script]->enterModalState (true);

    const std::shared_ptr<UserDefinedItemStruct> own (userScript != nullptr ? new UserDefinedItemStruct (*userScript) : nullptr);
    pane->WhenWorkMayGo ([=] { pane->OpenScript (command, mCode, subprogram, own.get()); });
    return true;
}

void ToolWindows::WhenWorkMayGo (std::function<void()> then) const
{
    if (const juce::Component::SafePointer<Comp_Script> script = FindPane<Comp_Script> (Script))
        then = [script, then]
        {
            if (script != nullptr)
                script->WhenWorkMayGo (then);
        };
    if (auto* edit = FindEdit())
        edit->WhenWorkMayGo (then);
    else
        then();
}

// ---- Settings ----

bool ToolWindows::OpenSettings()
{
    if (auto* open = windows[SettingsPages])
    {
        open->toFront (true);
        return true;
    }
    if (MyDocumentWindow::IsAnyOpen() || ! askSettingsPassword())
        return false;

    const auto* display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay();
    const int available = display != nullptr ? display->userArea.getHeight() : 0;
    auto& s = Settings();
    s.displaySetW = s.displaySetW < 1 ? 780 : juce::jlimit (780, 4096, s.displaySetW);
    if (s.displaySetH > 0 && s.displaySetH < available)
        s.displaySetH = juce::jlimit (400, 4096, s.displaySetH);
    else
        s.displaySetH = available > 1000 ? 750 : available > 600 ? 600 : available > 480 ? 480 : 400;

    auto* window =
        new MyDocumentWindow (nullptr, new Form_Settings(), false, true, false, false, s.displaySetW, s.displaySetH, false);
    windows[SettingsPages] = window;
    settingsOpen = true;
    if (s.displaySetX >= 0 && s.displaySetY >= 0)
        window->setBounds (onDisplay (window->getBounds().withCentre ({s.displaySetX, s.displaySetY})));
    window->addComponentListener (this);
    keepAboveAll (*window);
    window->setVisible (true);
    window->setResizeLimits (785, 400, 10000, 10000);
    window->enterModalState (true);
    return true;
}

bool Handlers::showSettings()
{
    return Globals().mainWindow->GetMainForm().GetToolWindows().OpenSettings();
}
