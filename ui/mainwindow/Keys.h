#pragma once

#include "app/commands/CommandItem.h"
#include "app/core/InputStamps.h"
#include "app/core/UserInterface.h"
#include "core/Permission.h"
#include "ui/widgets/HeldKeys.h"

// Turns keys into commands and held jog keys into motion. While the machine moves, a key bound to a stop works whatever has the
// focus: the listener also hangs on whatever could get the key, and sees it first.
class KeyHandler : public juce::KeyListener, public UIState, private juce::FocusChangeListener, private juce::Timer
{
public:
    explicit KeyHandler (juce::Component& mainWindow);
    ~KeyHandler() override;

    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    bool keyStateChanged (bool isKeyDown, juce::Component* origin) override;

    // The direction of the held jog keys: two bits for each axis, minus first.
    int PollJogKeys (bool& step);
    void ReleaseJog();           // nobody can tell any more whether the keys are held
    void UpdateState() override; // a window may have opened without taking the focus

    // For tests
    std::function<bool (int)> isKeyDown = ::isKeyDown;
    std::function<int()> modifiers = [] { return juce::ModifierKeys::getCurrentModifiersRealtime().getRawFlags() & 7; };

private:
    void globalFocusChanged (juce::Component* focused) override;
    void timerCallback() override; // a held key renews its jog
    bool MayJog (int keyModifiers) const;
    int GetHeldDirection (bool& step);
    struct JogKey
    {
        int key, modifiers;
        bool step;
    };
    bool MayCount (const JogKey& now);
    static CommandID FindStop (const juce::KeyPress& key, bool moving);
    bool StopKeyPressed (const juce::KeyPress& key, juce::Component* origin);
    bool PauseKeyPressed (const juce::KeyPress& key, bool atHome);
    bool IsStillForText (const juce::KeyPress& key) const;
    bool IsRepeat (int keyCode); // of a press that is known, or was made elsewhere
    bool IsHeld (int keyCode) const;
    void NoteHeldKeys();
    void ForgetReleasedKeys();

    juce::Component& window;
    juce::SharedResourcePointer<Typing> typing;
    void Watch (juce::Component* component);

    std::vector<juce::Component::SafePointer<juce::Component>> watched; // have this as their key listener
    std::vector<int> heldKeys;   // until they are let go, each is one press for its command
    std::vector<JogKey> jogKeys; // that are held, as they counted last
    int previousDirection = 0, lastModifiers = 0;
    double lastPoll = 0.0;      // s
    double lastHeld = 0.0;      // s; when they asked for a jog
    bool heldElsewhere = false; // jog keys that were pressed for another window or an editor, or not pressed to jog: not before
                                // they are let go
    Permission pressed;         // when the first of the held jog keys was
    double lastStopKey = -1e9;  // ms; a held key repeats
    double textEnd = -1e9;      // s; when Return or Escape has ended one
};

// While one lives, somebody presses in the main window. When that sets the machine in motion he has done with typing: the main
// window takes the keys, among them the one that pauses.
class EndOfTyping
{
public:
    EndOfTyping();
    ~EndOfTyping();
    EndOfTyping (const EndOfTyping&) = delete;
    EndOfTyping& operator= (const EndOfTyping&) = delete;

private:
    const bool stood, idle;
    const int items;
};
