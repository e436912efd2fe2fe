#pragma once

#include "ui/widgets/Panels.h"

enum DialogResult
{
    DialogClosed, // by the window's own button
    DialogCancel,
    DialogOK,
    DialogOther // another button
};

// The window around a dialog or a separate pane. It owns its content and deletes itself in Close.
class MyDocumentWindow : public juce::DocumentWindow
{
public:
    // Width and height 0: those of the content. With rememberPosition it opens where the last such window was closed.
    // The parent has no effect.
    MyDocumentWindow (juce::Component* parent, juce::Component* content, bool alwaysOnTop, bool resizable, bool showProductTitle,
                      bool allButtons, int width, int height, bool rememberPosition);
    ~MyDocumentWindow() override;

    // The callback of the modal state gets the result while the window still exists, hidden; then it is deleted, once.
    void Close (int result);
    void closeButtonPressed() override;
    void lookAndFeelChanged() override;
    Comp_Base* GetPanel() const; // null: it holds something else
    // The machine can be stopped whatever is open.
    bool canModalEventBeSentToComponent (const juce::Component* target) override { return isStopButton (target); }

    static void CloseAll(); // before the look and feel goes
    static bool IsAnyOpen();
    // The open window that keeps the window of this command from opening, or that window itself. Null: it may open.
    static MyDocumentWindow* FindInTheWay (juce::CommandID command = 0);

    juce::CommandID command = 0; // that opens it

private:
    static MyDocumentWindow* FindOpen (const std::function<bool (const MyDocumentWindow&)>& condition);
    void visibilityChanged() override;
    void StorePosition();

    juce::Component* content;
    const bool rememberPosition;
    bool closing = false;
};

class Form_Dlg : public juce::Component
{
public:
    virtual void WindowShown() {}
};

// Holds a panel in a window.
class Form_Comp : public Form_Dlg, public MyBaseComp::Listener
{
public:
    Form_Comp (Comp_Base* panel, bool ownsPanel);
    ~Form_Comp() override;

    void WindowShown() override;
    void resized() override;
    void lookAndFeelChanged() override; // new settings: the panel takes them over
    juce::String GetTitle() const;
    Comp_Base* GetComponent() const { return panel.getComponent(); }

private:
    juce::Component::SafePointer<Comp_Base> panel; // one that it doesn't own may go first
    const bool ownsPanel;
};

struct DialogOptions
{
    bool alwaysOnTop = true;
    bool resizable = false;
    int width = 0, height = 0; // 0: those of the panel
    bool rememberPosition = true;
    bool ownsPanel = true;
    juce::CommandID command = 0;                         // that opens it, where there is only one such window
    std::function<void (MyDocumentWindow&)> beforeShown; // for other limits or another size
};

// Call this before opening a window that the operator asked for. False: another one is in its way, and has come to the front.
bool makeWay (juce::CommandID command = 0);
// Whether the window of this command can open now, or come to the front.
bool mayOpenWindow (juce::CommandID command);

// Call this before the window is shown: otherwise the window manager may put it behind the parent.
void keepAbove (const juce::Component& window, const juce::Component& parent);
// For a window that blocks the others: it must not be hidden behind one of them.
void keepAboveAll (const juce::Component& window);

// Some window managers put a new window into a corner now and then, where it would cover the buttons that stop the machine.
void keepPlace (juce::Component& shown);

// Call this when a window has just been shown or hidden, before the toolkit moves the focus: the field that had it gets it back,
// also when windows close in another order than they were opened.
void passFocus (const juce::Component& window);

// Without a compositing manager the display shows black where a window is transparent, so this cuts the window to its outline.
// mask: in pixels of the display, with one piece in each row.
void cutToOutline (const juce::Component& window, const juce::Image& mask);

// Shows a panel in a window of its own, named after the panel's title. The window deletes itself when it closes.
MyDocumentWindow* openWindow (Comp_Base* panel, const DialogOptions& options = {});
// The same, blocking all other windows. `closed` gets a DialogResult; the panel still exists then.
MyDocumentWindow* openDialog (Comp_Base* panel, std::function<void (int result)> closed, const DialogOptions& options = {});
