#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <vector>

// A key that is down as a window opens was pressed for something else. It is no answer, nor are its repeats, until it has been
// let go and pressed again.
class HeldKeys : public juce::KeyListener
{
public:
    // As it opens; with everything in it, since the focused part comes first.
    void Watch (juce::Component& window);

    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    bool keyStateChanged (bool isDown, juce::Component* origin) override;

private:
    bool LetGo(); // true when one was

    std::vector<int> held;
};
