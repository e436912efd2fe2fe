#pragma once

#include "app/commands/CommandItem.h"
#include "app/core/UserInterface.h"
#include "ui/mainwindow/DisplayEvents.h"

#include <functional>

// Turns keys into commands and tells which jog keys are held. A key that stops the machine works in every window: the handler
// also listens to each component that could get the key, and sees it first.
class KeyHandler : public juce::KeyListener, public UIState, private juce::FocusChangeListener, private juce::Timer
{
public:
    explicit KeyHandler (juce::Component& mainWindow);
    ~KeyHandler() override;

    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    bool keyStateChanged (bool isKeyDown, juce::Component* origin) override;
    void UpdateState() override; // a window may have opened without taking the focus
    void Watch (juce::Component* component);
    void TellJog (bool mayBegin = true); // which jog keys are held; mayBegin false: they were pressed for something else
    void TellHeldJog();                  // after a release, Ctrl or Alt: a jog goes on or ends, but none begins

    // For tests
    std::function<std::vector<int>()> heldKeys = getHeldKeys;
    std::function<int()> modifiers = [] { return juce::ModifierKeys::getCurrentModifiersRealtime().getRawFlags() & 7; };

private:
    void globalFocusChanged (juce::Component* focused) override;
    void timerCallback() override { TellJog(); }
    bool StopKeyPressed (const juce::KeyPress& key, juce::Component* origin);
    bool IsTyping() const;
    bool NotePress (int keyCode); // true: the key was down already
    void NoteHeldKeys();
    void ForgetReleasedKeys();

    juce::Component& window;
    std::vector<juce::Component::SafePointer<juce::Component>> watched; // the components that have this as their key listener
    std::vector<int> pressedKeys;                                       // until it is let go, a key is one press for its command
    std::vector<int> jogKeys; // pressed for a jog and still held; the display may also call keys held that nobody holds
    double lastRepeat = 0.0;  // s; of the key that was pressed last, 0 while it hasn't repeated
    double lastTyped = -1e9;  // s
};
