#include "ui/mainwindow/Keys.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/commands/KeyText.h"
#include "app/core/Globals.h"
#include "core/Clock.h"
#include "core/Permission.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MotionEngine.h"
#include "ui/mainwindow/MenuModel.h"
#include "ui/widgets/DialogHost.h"

#include <juce_gui_extra/juce_gui_extra.h>

namespace
{
using namespace Command;

CommandsCls* commands()
{
    return Globals().commands.get();
}

// A text that can't be edited takes no keys.
bool isTextFocused()
{
    auto* focused = juce::Component::getCurrentlyFocusedComponent();
    if (const auto* text = dynamic_cast<juce::TextEditor*> (focused))
        return ! text->isReadOnly();
    return dynamic_cast<juce::CodeEditorComponent*> (focused) != nullptr ||
           (focused != nullptr && focused->findParentComponentOfClass<juce::CodeEditorComponent>() != nullptr);
}

bool areKeysTaken()
{
    return juce::Component::getCurrentlyModalComponent() != nullptr || isTextFocused();
}

// Escape, function keys and shortcuts are no text.
bool isText (const juce::KeyPress& key)
{
    const auto with = key.getModifiers();
    return key.getTextCharacter() != 0 && ! key.isKeyCode (juce::KeyPress::escapeKey) && ! with.isCtrlDown() &&
           ! with.isAltDown();
}

// Texts, menus, boxes and dialogs have a use for all keys but the function keys.
bool hasUseFor (const juce::KeyPress& key, juce::Component* origin)
{
    const auto* window = dynamic_cast<MyDocumentWindow*> (origin->getTopLevelComponent());
    const bool isDialog = window != nullptr && dynamic_cast<Comp_WithButtons*> (window->GetPanel()) != nullptr;
    const bool isFunctionKey = key.getKeyCode() >= juce::KeyPress::F1Key && key.getKeyCode() <= juce::KeyPress::F35Key;
    return ! isFunctionKey && (isDialog || areKeysTaken());
}

// These commands are repeated while their key is held. What starts, pauses or switches something needs a new press each time.
bool goesOnWhileHeld (CommandID id)
{
    constexpr std::pair<CommandID, CommandID> steps[] = {{268, 269},   // Zoom
                                                         {307, 312},   // Lines
                                                         {314, 317},   // Find Next and its like
                                                         {324, 325},   // Bookmarks
                                                         {368, 369},   // Traverse
                                                         {373, 374},   // Feed
                                                         {379, 380},   // Spindle speed
                                                         {391, 392},   // THC
                                                         {999, 1000}}; // Jog Speed
    return std::any_of (std::begin (steps), std::end (steps),
                        [id] (const auto& range) { return id >= range.first && id <= range.second; });
}

bool isJog (CommandID id)
{
    return id >= firstJog && id <= lastJog;
}

// A stop key also works while Ctrl is held for a jog.
CommandID findStop (const juce::KeyPress& key)
{
    const CommandID id = commands() != nullptr ? commands()->GetCommandIdFromKey (keyOf (key)) : 0;
    if (id != 0 && (mayStop (id) || ! Globals().jogDevice->IsJogging()))
        return mayStop (id) ? id : 0;
    const CommandID plain = commands() != nullptr ? commands()->GetCommandIdFromKey (uint32_t (key.getKeyCode())) : 0;
    return mayStop (plain) ? plain : 0;
}

int codeOf (int key)
{
    return int (withoutCase (uint32_t (key)));
}

bool isAmong (const std::vector<int>& keys, int key)
{
    return std::any_of (keys.begin(), keys.end(), [key] (int each) { return codeOf (each) == codeOf (key); });
}
}

KeyHandler::KeyHandler (juce::Component& mainWindow) : window (mainWindow)
{
    reportOnlyRealKeyReleases();
    window.addKeyListener (this);
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

KeyHandler::~KeyHandler()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
    for (const auto& place : watched)
        if (place != nullptr)
            place->removeKeyListener (this);
    window.removeKeyListener (this);
}

void KeyHandler::Watch (juce::Component* component)
{
    if (component == nullptr || component == &window || std::find (watched.begin(), watched.end(), component) != watched.end())
        return;
    component->addKeyListener (this);
    watched.emplace_back (component);
}

// Windows are watched, too: one in which nothing has the focus gets the keys itself.
void KeyHandler::UpdateState()
{
    watched.erase (std::remove_if (watched.begin(), watched.end(), [] (const auto& place) { return place == nullptr; }),
                   watched.end());
    Watch (juce::Component::getCurrentlyFocusedComponent());
    Watch (juce::Component::getCurrentlyModalComponent());
    auto& desktop = juce::Desktop::getInstance();
    for (int i = 0; i < desktop.getNumComponents(); ++i)
        Watch (desktop.getComponent (i));

    ForgetReleasedKeys(); // a text field doesn't pass on the release of a key
    for (const int key : heldKeys())
        if (juce::KeyPress::isKeyCurrentlyDown (key)) // this program got its press, perhaps in a box, list or text
            NotePress (key);
}

void KeyHandler::globalFocusChanged (juce::Component*)
{
    UpdateState();
    NoteHeldKeys();
    constexpr int untilKnown = 100; // ms: Xwayland knows which keys are held only after the window has the keyboard
    juce::Timer::callAfterDelay (untilKnown,
                                 [this, open = juce::Component::SafePointer<juce::Component> (&window)]
                                 {
                                     if (open != nullptr)
                                         NoteHeldKeys();
                                 });
}

// ---- One press ----

// While GNOME's top bar takes the keyboard, the display calls held keys released for a moment. So a key counts as released only
// when the toolkit has heard of its release, too.
void KeyHandler::ForgetReleasedKeys()
{
    const auto held = heldKeys();
    const auto isUp = [&held] (int key) { return ! isAmong (held, key) && ! juce::KeyPress::isKeyCurrentlyDown (key); };
    pressedKeys.erase (std::remove_if (pressedKeys.begin(), pressedKeys.end(), isUp), pressedKeys.end());
}

bool KeyHandler::NotePress (int keyCode)
{
    const int key = codeOf (keyCode);
    if (std::find (pressedKeys.begin(), pressedKeys.end(), key) != pressedKeys.end())
        return true;
    pressedKeys.push_back (key);
    return false;
}

// Keys that are down while another window has the keyboard, or as the focus moves, were pressed for something else.
void KeyHandler::NoteHeldKeys()
{
    for (const int key : heldKeys())
        NotePress (key);
}

// ---- Commands ----

// A stop acts in any window, box or menu. When there is nothing to stop, the key keeps its meaning there, such as Escape that
// closes a box: then nothing may start either that was asked for before.
bool KeyHandler::StopKeyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    const CommandID id = findStop (key);
    if (id == 0)
        return false;
    const auto& engine = *Globals().motionEngine;
    const bool moves = id == pauseOrGoOn ? ! engine.IsRunIdle() && ! engine.CanResume() : commands()->IsMachineMoving();
    const bool isAtHome = (origin == &window || window.isParentOf (origin)) && ! areKeysTaken();
    if (! moves && (isAtHome || hasUseFor (key, origin)))
    {
        const bool isBox = dynamic_cast<juce::AlertWindow*> (juce::Component::getCurrentlyModalComponent()) != nullptr;
        if (isBox && ! isTextFocused())
            Permission::Stop();
        return false;
    }
    const bool isRepeat = NotePress (key.getKeyCode());
    if (id != pauseOrGoOn || ! isRepeat) // a held key that has just resumed the run must not pause it again
        commands()->RunStop (id);
    return true;
}

// What is typed into a text runs no commands, until the typing has paused.
bool KeyHandler::IsTyping() const
{
    constexpr double pause = 0.7; // s
    return isTextFocused() || Clock::Seconds() - lastTyped < pause;
}

bool KeyHandler::keyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    const bool isNew = ! isAmong (pressedKeys, key.getKeyCode());
    if (isNew)
        jogKeys.push_back (key.getKeyCode());
    lastRepeat = isNew ? 0.0 : Clock::Seconds();
    TellJog (isNew);
    if (StopKeyPressed (key, origin))
        return true;
    const bool isTyped = isText (key) && IsTyping();
    if (isTyped)
        lastTyped = Clock::Seconds();
    if (origin != &window)
        return false; // the focused component comes first

    const bool isRepeat = NotePress (key.getKeyCode());
    const CommandID id = commands() != nullptr && ! isTyped ? commands()->GetCommandIdFromKey (keyOf (key)) : 0;
    auto* ui = Globals().userInterface.load();
    if (id == 0)
    {
        const auto character = key.getTextCharacter();
        if (! isRepeat && character >= 32 && character <= 127 && ui != nullptr && ! Globals().IsLocked())
        {
            lastTyped = Clock::Seconds();
            ui->TypeIntoMDI (juce::String::charToString (character));
        }
        return true;
    }
    if (! isJog (id) && ! Globals().jogDevice->IsJogging() && (! isRepeat || goesOnWhileHeld (id)))
        MenuModel::ExecuteCommand (id == findNext ? find : id); // what is typed next is for the search, not for the MDI line
    return true;
}

bool KeyHandler::keyStateChanged (bool isDown, juce::Component*)
{
    if (! isDown)
    {
        ForgetReleasedKeys();
        commands()->NoteKeyRelease();
    }
    TellHeldJog();
    return false;
}

// ---- Jogs ----

void KeyHandler::TellHeldJog()
{
    lastRepeat = 0.0; // the display repeats only the key that was pressed last
    if (isTimerRunning())
        TellJog();
}

// Called again and again while a jog key is held, whichever window has the keyboard by now, and once when all are released. A jog
// only begins in the main window: the display also reports keys that are pressed in other programs.
void KeyHandler::TellJog (bool mayBegin)
{
    constexpr int ctrl = 2, interval = 50; // ms
    const auto isUp = [held = heldKeys()] (int key) { return ! isAmong (held, key); };
    jogKeys.erase (std::remove_if (jogKeys.begin(), jogKeys.end(), isUp), jogKeys.end());
    const int with = modifiers();
    int direction = 0;
    bool isStep = false, isCharacter = false;
    for (CommandID id = firstJog; commands() != nullptr && id <= lastJog; ++id)
    {
        const auto* item = commands()->GetCommand (id);
        const int key = item != nullptr ? int (uint32_t (item->key)) : 0;
        if (key == 0 || int (item->key >> 32 & 7) != with || ! isAmong (jogKeys, key))
            continue;
        direction |= jogDirections (id);
        isStep = isStep || id >= firstStep;
        isCharacter = isCharacter || (key < 0x100 && (with & ctrl) == 0);
    }
    if (direction != 0 && lastRepeat > 0.0 && Clock::Seconds() - lastRepeat > DeadMansHandle::longestSilence)
        return; // a remote desktop has lost its connection: the handle ends a jog that it hears nothing of

    auto* ui = Globals().userInterface.load();
    const bool leavesKey = ui != nullptr && ui->IsMDIFocused() && (with & ctrl) != 0; // with Ctrl the MDI line passes the key on
    const bool isForText = (isTextFocused() && ! leavesKey) || (isCharacter && IsTyping());
    const bool hasKeys = window.hasKeyboardFocus (true) && juce::Component::getCurrentlyModalComponent() == nullptr;
    std::array<double, axisCount> velocities{};
    dirMaskToUnitValues (direction, velocities.data());
    if (auto& jog = Globals().jogDevice)
        jog->SetJog (velocities.data(), isStep, JogDeviceCls::SourceKeys, mayBegin && hasKeys && ! isForText);
    if (direction != 0)
        return startTimer (interval);
    jogKeys.clear();
    stopTimer();
}
