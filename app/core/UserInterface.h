#pragma once

#include "core/Position.h"

struct CommandItemStruct;
struct UserDefinedItemStruct;

// What the application core asks of the main window and its form, on the message thread unless a line says otherwise.
class UserInterface
{
public:
    virtual ~UserInterface() = default;

    virtual void SetStatusText (const juce::String& text) = 0;
    virtual juce::String GetStatusText() const = 0;
    virtual void SetProgressText (const juce::String& text) = 0;
    virtual void SetProgramProgress (double progress) = 0;
    virtual double* ProgramProgressRef() = 0;
    virtual void SetLock (bool lock) = 0;
    virtual void Refresh() = 0;
    virtual void UpdateSettings() = 0;
    virtual void SavePlacement() = 0;
    // The operator wants to end the program: stops a machine that runs, then asks about text that was typed and not saved.
    virtual bool Leave() { return false; }

    // Buttons of a command, 0 for all.
    virtual void RefreshToolbars (int) {}
    virtual bool AnyToolWindowOpen() const { return false; }
    virtual bool MayOpenWindow (int /*command*/) const { return false; } // the command's window, or it may come to the front
    virtual bool OpenEdit() { return false; }                            // the program editor
    // The script editor, for a command or else for one of the user's own scripts.
    virtual bool OpenScript (const CommandItemStruct*, const UserDefinedItemStruct*) { return false; }

    virtual bool OpenLog() { return false; } // the system report
    // Whether the operator may see or replace the settings: with a password set he has to give it, once.
    virtual bool AskSettingsPassword() { return false; }

    // The keyboard
    virtual void TakeFocus() {}
    virtual void PressKey (const juce::KeyPress&) {} // what it means in the main window
    virtual void WindowOpens (juce::Component&) {}   // a box or menu: a key must be able to stop the machine there, too

    virtual void UpdateTexts() {} // another language
    virtual void ControllerChanged() {}
    virtual void UpdatePanels() {} // the settings say which are shown
    virtual void ResetPanelSizes() {}

    // The MDI line
    virtual void AddToMDIHistory (const juce::String& /*text*/, int /*command*/) {}
    virtual void TypeIntoMDI (const juce::String& /*text*/) {} // at the caret; it gets the focus
    virtual bool IsMDIFocused() const { return false; }

    // The main form, and a short-lived text beside one of its points; the side is a juce::BubbleComponent::BubblePlacement.
    virtual juce::Component* GetForm() { return nullptr; }
    virtual void ShowBubble (const juce::String& /*text*/, int /*x*/, int /*y*/, int /*side*/) {}

    // The program's listing and picture
    virtual void ProgramChanged (bool /*loaded*/) {}
    virtual void ProgramCompleted() {} // ran to its end
    virtual int GetSelectedRowCount() const { return 0; }
    virtual POSITION GetSelectedPosition() const { return POSITION::Invalid(); }

    // Any thread
    virtual bool IsBlockingWindowOpen() const = 0;
    virtual void UpdateLogPane() = 0; // only asks for a repaint
};

// Updated on every tick of the state manager, on the message thread.
class UIState
{
public:
    virtual void UpdateState() = 0;

protected:
    ~UIState() = default;
};
