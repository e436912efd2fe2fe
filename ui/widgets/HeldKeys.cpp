#include "ui/widgets/HeldKeys.h"

#include "app/core/InputStamps.h"
#include "app/core/PressMoment.h"
#include "core/Clock.h"

#include <algorithm>

// ---- Typing ----

// Return ends a line of it. Escape, function keys and shortcuts are meant for the program.
bool Typing::IsText (const juce::KeyPress& key)
{
    const auto modifiers = key.getModifiers();
    return key.getTextCharacter() != 0 && ! key.isKeyCode (juce::KeyPress::escapeKey) && ! modifiers.isCtrlDown() &&
           ! modifiers.isAltDown();
}

bool Typing::IsCorrection (const juce::KeyPress& key)
{
    return key.isKeyCode (juce::KeyPress::backspaceKey) || key.isKeyCode (juce::KeyPress::deleteKey);
}

bool Typing::MayBeCorrected() const
{
    constexpr double glance = 5.0, longAgo = 60.0; // s; he may have read a box in between
    const double now = Clock::Seconds();
    return now - lastKey < longAgo && now - PressMoment::ShownSince (lastKey) < glance;
}

void Typing::KeyCame()
{
    lastKey = Clock::Seconds();
    constexpr int tick = 100; // ms
    quietTicks = 0;
    startTimer (tick);
}

void Typing::End()
{
    lastKey = -1e9;
    stopTimer();
}

void Typing::timerCallback()
{
    constexpr int pause = 7;
    if (++quietTicks >= pause)
        stopTimer();
}

// ---- HeldKeys ----

static void listenTo (juce::Component& component, juce::KeyListener& listener)
{
    component.addKeyListener (&listener);
    for (auto* child : component.getChildren())
        listenTo (*child, listener);
}

void HeldKeys::Watch (juce::Component& window)
{
    watched = &window;
    opened = Clock::Seconds();
    held.clear();
    for (const int key : {juce::KeyPress::returnKey, juce::KeyPress::spaceKey, juce::KeyPress::escapeKey})
        if (isKeyDown (key))
            held.push_back (key);
    typing.window = typingInText->window;
    if (typingInText->GoesOn())
        typing.KeyCame();
    listenTo (window, *this);
}

// Pressed for something else, be it a window above this one that has closed since.
bool HeldKeys::IsOlder() const
{
    return PressMoment::GetBegin() < PressMoment::ShownSince (opened);
}

bool HeldKeys::IsStale() const
{
    return PressMoment::HasLapsed() || PressMoment::Get() < PressMoment::ShownSince (opened);
}

std::function<bool (const juce::KeyPress&, juce::Component*)> HeldKeys::stops;
std::function<void (juce::Component&)> HeldKeys::menuOpens;

bool HeldKeys::keyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    if (stops != nullptr && stops (key, origin))
        return true;
    if (IsStale())
    {
        held.push_back (key.getKeyCode()); // going up, it is no answer either
        return true;
    }
    LetGo();
    const bool forField = dynamic_cast<juce::TextEditor*> (origin) != nullptr && ! key.isKeyCode (juce::KeyPress::returnKey);
    if (forField && typing.window.wasObjectDeleted())
        typing.End(); // whose text is gone can only mean this one
    const bool typed = typing.GoesOn() && Typing::IsText (key);
    // Letters and corrections keep it going, also a letter that nothing in the window takes. Whoever only presses Return means
    // the window at last.
    const bool isLetter = key.getTextCharacter() > ' ' && Typing::IsText (key);
    const bool isCorrection =
        Typing::IsCorrection (key) || key.isKeyCode (juce::KeyPress::leftKey) || key.isKeyCode (juce::KeyPress::rightKey);
    if ((isLetter && (typed || origin == watched)) || (isCorrection && typing.GoesOn()))
    {
        typing.KeyCame();
        typingInText->KeyCame();
    }
    return (typed && ! forField) || IsOlder() || std::find (held.begin(), held.end(), key.getKeyCode()) != held.end();
}

// The toolkit's buttons answer when their key goes up.
bool HeldKeys::keyStateChanged (bool, juce::Component*)
{
    return LetGo() || typing.GoesOn() || IsOlder() || IsStale();
}

bool HeldKeys::LetGo()
{
    const auto isUp = [] (int key) { return ! isKeyDown (key); };
    const auto end = std::remove_if (held.begin(), held.end(), isUp);
    const bool any = end != held.end();
    held.erase (end, held.end());
    return any;
}
