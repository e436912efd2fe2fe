/*
 * Declares the top-level window and the title bar buttons that switch panels. The window
 * implements UserInterface mostly by forwarding: status, progress and lock go to the form, panes
 * and toolbars to the form's layout, edit and log windows to its tool windows, and key presses to
 * the key handler. The forwarding methods use the form without testing it, so they may be called
 * only once it exists; GetForm hands out the bare pointer, which callers can test for null.
 */
#pragma once

#include "ui/mainwindow/DisplayEvents.h"
#include "ui/mainwindow/Keys.h"
#include "ui/mainwindow/MainForm.h"
#include "ui/mainwindow/MenuModel.h"
#include "ui/widgets/LookAndFeel.h"

// Shows and hides one of the panels; stands in the title bar.
class MyPanelsButton : public juce::Button
{
public:
    // The last argument is a pointer to an int member of SettingsStruct, so one class serves each
    // panel: the button is told which setting to look at, not given its value.
    MyPanelsButton (const juce::String& name, CommandID command, int SettingsStruct::*shown);
    CommandID GetCommand() const { return command; }
    void paintButton (juce::Graphics& g, bool over, bool down) override;

private:
    const CommandID command;
    // Names the field and not an object; it has to be applied to a settings object whenever the
    // value is needed, so it can't go stale when the settings change.
    int SettingsStruct::*const shown;
    juce::Path hiddenIcon, shownIcon;
};

// The main window: menus and panel buttons in the title bar, the main form below.
class MainWindow : public juce::DocumentWindow, public UserInterface, public MenuTitleBar, private juce::Button::Listener
{
public:
    MainWindow(); // empty and invisible until the settings are applied
    ~MainWindow() override;
    void Open (bool hidden);

    MainForm& GetMainForm() { return *form; }
    KeyHandler& GetKeyHandler() { return keys; }
    void resized() override;
    juce::Rectangle<int> GetMenuBarBounds() const override { return menuBar.getBounds(); }
    juce::String GetProgramFileName() const override;
    // Without a traverser JUCE finds no next component here, so Tab doesn't move the focus among
    // children that ask up to this window.
    std::unique_ptr<juce::ComponentTraverser> createKeyboardFocusTraverser() override { return nullptr; }

    void SetStatusText (const juce::String& text) override { form->SetStatusText (text); }
    juce::String GetStatusText() const override { return form->GetStatusText(); }
    void SetProgressText (const juce::String& text) override { form->SetProgressText (text); }
    void SetProgramProgress (double progress) override { form->GetProgress() = progress; }
    // Points at the same double that SetProgramProgress writes. The form owns it, so the pointer
    // must not be kept beyond the form's life.
    double* ProgramProgressRef() override { return &form->GetProgress(); }
    void SetLock (bool lock) override { form->SetLock (lock); }
    void Refresh() override;
    void UpdateSettings() override;
    void SavePlacement() override;
    bool Leave() override;
    void UpdatePanels() override;
    void ResetPanelSizes() override { form->GetLayout().ResetSizes(); }
    void RefreshToolbars (int command) override { form->GetLayout().RefreshToolbars (command); }
    void UpdateTexts() override;
    void ControllerChanged() override { form->GetLayout().GetLeft().states.RebuildIO(); }
    juce::Component* GetForm() override { return form.get(); }
    void ShowBubble (const juce::String& text, int x, int y, int side) override { form->ShowBubble (text, x, y, side); }
    bool AnyToolWindowOpen() const override { return MyDocumentWindow::IsAnyOpen(); }
    bool MayOpenWindow (int command) const override { return mayOpenWindow (command); }
    bool OpenEdit() override { return form->GetToolWindows().OpenEdit(); }
    bool OpenLog() override { return form->GetToolWindows().OpenLog(); }
    bool OpenScript (const CommandItemStruct* command, const UserDefinedItemStruct* userScript) override;
    bool AskSettingsPassword() override;
    void TakeFocus() override;
    // Feeds the key to the handler directly, with this window as the component it came from.
    void PressKey (const juce::KeyPress& key) override { keys.keyPressed (key, this); }
    void WindowOpens (juce::Component& opened) override { keys.Watch (&opened); }
    void AddToMDIHistory (const juce::String& text, int command) override;
    void TypeIntoMDI (const juce::String& text) override;
    bool IsMDIFocused() const override;
    void ProgramChanged (bool loaded) override;
    void ProgramCompleted() override { form->ProgramCompleted(); }
    int GetSelectedRowCount() const override;
    POSITION GetSelectedPosition() const override;
    bool IsBlockingWindowOpen() const override;
    void UpdateLogPane() override { form->GetLayout().GetMid().GetMidTab().LogChanged(); }

private:
    void UpdateMenus();
    void RestorePlacement();
    void MakeIcon();
    void buttonClicked (juce::Button* button) override;
    void closeButtonPressed() override { Leave(); }
    void visibilityChanged() override;
    void maximiseButtonPressed() override;
    void focusOfChildComponentChanged (FocusChangeType type) override;
    void modifierKeysChanged (const juce::ModifierKeys& modifiers) override;

    MyLookAndFeel lookAndFeel;
    MenuModel menus;
    // Takes the address of the model above, so menus must stay declared first; the bar is then
    // also destroyed before its model.
    juce::MenuBarComponent menuBar{&menus};
    int menuWidth = 0;
    bool maximiseWhenShown = false;
    std::vector<std::unique_ptr<MyPanelsButton>> panelButtons; // left to right
    KeyHandler keys{*this};
    DisplayWatch displayWatch;
    // Declared last and so destroyed first, while the look and feel, the menus and the key handler
    // still exist.
    std::unique_ptr<MainForm> form;
};
