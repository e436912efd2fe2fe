#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <vector>

// Goes on from one key of a text until none has come for a while, in which the message thread was free to hear it.
class Typing : private juce::Timer
{
public:
    static bool IsText (const juce::KeyPress& key);
    static bool IsCorrection (const juce::KeyPress& key);
    void KeyCame();
    /** Somebody types, or wants to: the next corrections are meant for that. */
    bool MayBeCorrected() const;
    void End();
    bool GoesOn() const { return isTimerRunning(); }

    juce::WeakReference<juce::Component> window; // of the text

private:
    void timerCallback() override;

    int quietTicks = 0;
    double lastKey = -1e9; // s
};

// A key that is down as a window opens, or as another one above it closes, was pressed for something else. It is no answer, nor
// are its repeats, until it has been let go and pressed again. Nor is what somebody types who hasn't seen yet that a window took
// the keys from his text; a field of the window shows it.
class HeldKeys : public juce::KeyListener
{
public:
    // Asked first: a stop is one for the machine, also in a window that has only just opened.
    static std::function<bool (const juce::KeyPress& key, juce::Component* origin)> stops;
    // The same for a menu, whose first key may come before anybody hears of its focus.
    static std::function<void (juce::Component& menu)> menuOpens;

    // As it opens; with everything in it, since the focused part comes first.
    void Watch (juce::Component& window);
    // What is pressed now arrives late: it was meant for something else, or nobody expects an answer by it any more.
    bool IsStale() const;

    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    bool keyStateChanged (bool isDown, juce::Component* origin) override;

private:
    bool LetGo(); // true when one was
    bool IsOlder() const; // the key, than what there is to see

    juce::Component* watched = nullptr;
    double opened = 0.0; // s
    std::vector<int> held;
    Typing typing;                                    // since before the window opened
    juce::SharedResourcePointer<Typing> typingInText; // anywhere
};
