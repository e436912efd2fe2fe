#include "ui/widgets/HeldKeys.h"

#include <algorithm>

static void listenTo (juce::Component& component, juce::KeyListener& listener)
{
    component.addKeyListener (&listener);
    for (auto* child : component.getChildren())
        listenTo (*child, listener);
}

void HeldKeys::Watch (juce::Component& window)
{
    held.clear();
    for (const int key : {juce::KeyPress::returnKey, juce::KeyPress::spaceKey, juce::KeyPress::escapeKey})
        if (juce::KeyPress::isKeyCurrentlyDown (key))
            held.push_back (key);
    if (! held.empty())
        listenTo (window, *this);
}

bool HeldKeys::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    LetGo();
    return std::find (held.begin(), held.end(), key.getKeyCode()) != held.end();
}

// The toolkit's buttons answer when their key goes up.
bool HeldKeys::keyStateChanged (bool, juce::Component*)
{
    return LetGo();
}

bool HeldKeys::LetGo()
{
    const auto isUp = [] (int key) { return ! juce::KeyPress::isKeyCurrentlyDown (key); };
    const auto end = std::remove_if (held.begin(), held.end(), isUp);
    const bool any = end != held.end();
    held.erase (end, held.end());
    return any;
}
