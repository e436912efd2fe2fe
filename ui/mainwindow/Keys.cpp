#include "ui/mainwindow/Keys.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/commands/KeyText.h"
#include "app/core/Globals.h"
#include "app/core/PressMoment.h"
#include "core/Clock.h"
#include "core/Permission.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MotionEngine.h"
#include "ui/mainwindow/DisplayEvents.h"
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

bool isTextFocused()
{
    auto* focused = juce::Component::getCurrentlyFocusedComponent();
    return dynamic_cast<juce::TextEditor*> (focused) != nullptr ||
           dynamic_cast<juce::CodeEditorComponent*> (focused) != nullptr ||
           (focused != nullptr && focused->findParentComponentOfClass<juce::CodeEditorComponent>() != nullptr);
}

// What only shows something takes no keys.
bool areKeysTaken()
{
    const auto* text = dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent());
    return juce::Component::getCurrentlyModalComponent() != nullptr ||
           (isTextFocused() && (text == nullptr || ! text->isReadOnly()));
}

bool isFunctionKey (const juce::KeyPress& key)
{
    return key.getKeyCode() >= juce::KeyPress::F1Key && key.getKeyCode() <= juce::KeyPress::F35Key;
}

bool deletesNothing (const juce::KeyPress& key)
{
    const auto* text = dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent());
    return key.getKeyCode() == juce::KeyPress::backspaceKey && text != nullptr && text->isEmpty();
}

// No text, menu or dialog has any use for function keys, nor an empty text for one that deletes. Who has just emptied it may
// press once too often.
bool isUseless (const juce::KeyPress& key)
{
    const juce::SharedResourcePointer<Typing> typing;
    return isFunctionKey (key) || (deletesNothing (key) && ! PressMoment::GoesOn() && ! typing->GoesOn());
}

bool hasUseFor (const juce::KeyPress& key, juce::Component* origin)
{
    const auto* window = dynamic_cast<MyDocumentWindow*> (origin->getTopLevelComponent());
    const bool isDialog = window != nullptr && dynamic_cast<Comp_WithButtons*> (window->GetPanel()) != nullptr;
    return ! isUseless (key) && (isDialog || areKeysTaken());
}

// Return ends a text of one line. Elsewhere, and with Shift, it begins a new one.
bool endsText (const juce::KeyPress& key)
{
    const auto* line = dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent());
    return line != nullptr && ! line->getReturnKeyStartsNewLine() && key == juce::KeyPress (juce::KeyPress::returnKey);
}

// These go a step further with each repeat of a held key. What starts, pauses or switches needs a press for each time.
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

// The same key gives another letter with Shift.
int withoutCase (int keyCode)
{
    return keyCode >= 'a' && keyCode <= 'z' ? keyCode - 'a' + 'A' : keyCode;
}

// With Caps Lock a letter keeps its command, as it keeps its jog.
CommandID findCommand (const juce::KeyPress& key)
{
    for (const int code : getSameCodes (key.getKeyCode()))
        if (const CommandID id = commands()->GetCommandIdFromKey (keyOf (juce::KeyPress (code, key.getModifiers(), 0))); id != 0)
            return id;
    return 0;
}
}

static bool stands()
{
    const auto& engine = *Globals().motionEngine;
    return engine.IsRunIdle() || engine.GetAbortState() == RunStateCls::Paused;
}

EndOfTyping::EndOfTyping()
    : stood (stands()), idle (Globals().motionEngine->IsRunIdle()), items (Globals().motionEngine->GetRunItemCount())
{
}

// A command beside a halted program leaves him the keys: behind it, a correction of his text would send that program on.
EndOfTyping::~EndOfTyping()
{
    auto* ui = Globals().userInterface.load();
    if (ui != nullptr && isTextFocused() && stood && ! stands() && (idle || Globals().motionEngine->GetRunItemCount() == items))
        ui->TakeFocus();
}

KeyHandler::KeyHandler (juce::Component& mainWindow) : window (mainWindow)
{
    reportOnlyRealKeyReleases();
    window.addKeyListener (this);
    HeldKeys::stops = [this] (const auto& key, auto* origin) { return StopKeyPressed (key, origin); };
    HeldKeys::menuOpens = [this] (auto& menu) { Watch (&menu); };
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

KeyHandler::~KeyHandler()
{
    HeldKeys::stops = nullptr;
    HeldKeys::menuOpens = nullptr;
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

// A window without any focus gets the key itself.
void KeyHandler::UpdateState()
{
    watched.erase (std::remove_if (watched.begin(), watched.end(), [] (const auto& place) { return place == nullptr; }),
                   watched.end());
    Watch (juce::Component::getCurrentlyFocusedComponent());
    Watch (juce::Component::getCurrentlyModalComponent());
    auto& desktop = juce::Desktop::getInstance();
    for (int i = 0; i < desktop.getNumComponents(); ++i)
        Watch (desktop.getComponent (i));

    if (juce::Component::getCurrentlyModalComponent() != nullptr)
        NoteHeldKeys();

    if (bool step; GetHeldDirection (step) == 0)
        heldElsewhere = heldElsewhere && ! jogKeys.empty();
    else if (! MayJog (modifiers()))
        heldElsewhere = true;
}

void KeyHandler::globalFocusChanged (juce::Component* focused)
{
    UpdateState();
    ForgetReleasedKeys();
    NoteHeldKeys();
    bool step;
    heldElsewhere = heldElsewhere || (previousDirection == 0 && GetHeldDirection (step) != 0);
    if (focused == nullptr || (focused != &window && ! window.isParentOf (focused)))
        ReleaseJog();
}

// A stop key also works while Ctrl is held for a jog, and with Shift or a lock that gives it another code. What is bound to just
// these keys goes first, but where it would do nothing: a jog lets no command through, and a run no jog.
CommandID KeyHandler::FindStop (const juce::KeyPress& key, bool moving)
{
    const CommandID id = findCommand (key);
    const auto& engine = *Globals().motionEngine;
    const bool jogs = Globals().jogDevice->IsJogging(), runs = ! engine.IsRunIdle() && ! engine.CanResume();
    if (mayStop (id) || (id != 0 && (isJog (id) ? jogs || ! runs : ! jogs)))
        return mayStop (id) ? id : 0;

    const bool alone = (keyOf (key) >> 32) == 0;
    for (const int code : getCodesOfKey (key.getKeyCode()))
        if (const CommandID plain = commands()->GetCommandIdFromKey (keyOf (juce::KeyPress (code)));
            mayStop (plain) && (moving || alone || code == key.getKeyCode()))
            return plain;
    return 0;
}

// A stop acts from any window, box or menu. Only a press in the main window itself releases an emergency stop.
bool KeyHandler::StopKeyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    if (commands() == nullptr)
        return false;
    const bool moving = commands()->IsMachineMoving() || PressMoment::WasMoving();
    const CommandID id = FindStop (key, moving);
    if (id == 0)
        return false;

    const bool stopped = Globals().motionEngine->GetAbortState() >= RunStateCls::EStopRequested;
    const bool atHome = (origin == &window || window.isParentOf (origin)) &&
                        juce::Component::getCurrentlyModalComponent() == nullptr && ! isTextFocused();
    if (id == pauseOrGoOn)
        return PauseKeyPressed (key, atHome);
    if (! moving && hasUseFor (key, origin))
    {
        Permission::StopGoingOn();
        return false; // keeps its meaning there
    }

    if (id == stop)
    {
        constexpr double repeatMs = 700;
        const double now = Clock::Milliseconds();
        const bool repeated = now - std::exchange (lastStopKey, now) < repeatMs;
        if (! stopped && (moving || ! repeated))
            commands()->RunCommand (stop);
    }
    else if (const auto on = commands()->PressEStop();
             on && (*on || (atHome && ! PressMoment::GoesOn()))) // a held key may have closed a box
        commands()->machine_SetEStop (*on);
    return true;
}

// Who looks or types elsewhere needn't come back to pause. Only the command itself sends the machine on.
bool KeyHandler::PauseKeyPressed (const juce::KeyPress& key, bool atHome)
{
    const auto& engine = *Globals().motionEngine;
    const bool mayGoOn = findCommand (key) == pauseOrGoOn && ! IsStillForText (key);
    const bool isCommand = atHome && (mayGoOn || Globals().jogDevice->IsJogging());
    if (isCommand || (! isUseless (key) && areKeysTaken()) || engine.IsRunIdle() || engine.CanResume())
        return false;
    commands()->RunStop (pauseOrGoOn, nullptr);
    return true;
}

// Also when Shift or a lock has changed since, and the key gives another code.
bool KeyHandler::IsHeld (int keyCode) const
{
    const auto codes = getCodesOfKey (keyCode);
    return std::any_of (codes.begin(), codes.end(), isKeyDown);
}

void KeyHandler::ForgetReleasedKeys()
{
    const auto isUp = [this] (int key) { return ! IsHeld (key); };
    heldKeys.erase (std::remove_if (heldKeys.begin(), heldKeys.end(), isUp), heldKeys.end());
}

bool KeyHandler::IsRepeat (int keyCode)
{
    const int key = withoutCase (keyCode);
    if (std::find (heldKeys.begin(), heldKeys.end(), key) != heldKeys.end())
        return true;
    heldKeys.push_back (key);
    return false;
}

// What is down while another window has the keys, or as the focus moves, was pressed for something else.
void KeyHandler::NoteHeldKeys()
{
    for (CommandID id = 1; commands() != nullptr && id < commandCount; ++id)
        if (const auto* item = commands()->GetCommand (id); item != nullptr && item->key != 0)
            if (const int key = int (uint32_t (item->key)); IsHeld (key))
                IsRepeat (key);
}

/** Return or Escape has given the keys to the main window. Who goes on typing or correcting may not have seen it. */
bool KeyHandler::IsStillForText (const juce::KeyPress& key) const
{
    const auto with = key.getModifiers();
    const bool isShortcut = isFunctionKey (key) || with.isCtrlDown() || with.isAltDown();
    return ! isShortcut && PressMoment::GetBegin() - textEnd < Permission::reaction;
}

bool KeyHandler::keyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    if (StopKeyPressed (key, origin))
        return true;
    // A key that has jogged belongs to the jog until it goes up, whatever it gives now, and whoever has the focus.
    if (PressMoment::GoesOn() && PressMoment::GetBegin() <= lastHeld)
        return true;
    if (endsText (key) || (isTextFocused() && key == juce::KeyPress (juce::KeyPress::escapeKey)))
        textEnd = PressMoment::Get();
    if (endsText (key))
        typing->End();
    else if (isTextFocused() && Typing::IsText (key) && ! deletesNothing (key))
    {
        typing->KeyCame();
        typing->window = origin->getTopLevelComponent();
    }
    if (origin != &window)
        return false; // the focused component comes first

    const bool repeated = IsRepeat (key.getKeyCode()) || PressMoment::GoesOn();
    const CommandID id = commands() != nullptr && ! IsStillForText (key) ? findCommand (key) : 0;
    auto* ui = Globals().userInterface.load();
    if (id == 0)
    {
        const auto character = key.getTextCharacter();
        if (! PressMoment::GoesOn() && character >= 32 && character <= 127 && ui != nullptr && ! Globals().IsLocked())
            ui->TypeIntoMDI (juce::String::charToString (character));
        return true;
    }
    if (isJog (id) || Globals().jogDevice->IsJogging() || (repeated && ! goesOnWhileHeld (id)))
        return true;
    // Who corrects what he is still typing sends no machine on, though nothing has taken it or its field is gone.
    if (Typing::IsCorrection (key) && typing->MayBeCorrected() && Globals().motionEngine->CanResume())
        return true;

    // The commands check their own conditions, but none of them counts on a worker that has the program.
    commands()->RefreshCommand (id);
    const auto* item = commands()->GetCommand (id);
    if (item != nullptr && (item->enabled || Globals().IsUIReady()))
        MenuModel::ExecuteCommand (id);
    return true;
}

bool KeyHandler::keyStateChanged (bool isDown, juce::Component* origin)
{
    if (! isDown)
        ForgetReleasedKeys();
    if (origin == &window)
    {
        bool step;
        PollJogKeys (step);
    }
    return false;
}

// Raw key states tell nothing of who is being typed to.
bool KeyHandler::MayJog (int keyModifiers) const
{
    constexpr int ctrl = 2;
    if (! window.hasKeyboardFocus (true) || juce::Component::getCurrentlyModalComponent() != nullptr)
        return false;
    auto* ui = Globals().userInterface.load();
    if (ui != nullptr && ui->IsMDIFocused())
        return (keyModifiers & ctrl) != 0;
    return ! isTextFocused();
}

// Who lets go of a modifier first wants to end, not to go on with what the key does without it. Nor does a step become a run.
bool KeyHandler::MayCount (const JogKey& now)
{
    const auto codes = getCodesOfKey (now.key);
    const auto before =
        std::find_if (jogKeys.begin(), jogKeys.end(),
                      [&] (const JogKey& each) { return std::find (codes.begin(), codes.end(), each.key) != codes.end(); });
    if (before == jogKeys.end())
        jogKeys.push_back (now);
    else if ((before->step && ! now.step) || (before->modifiers & ~now.modifiers) != 0)
        return false;
    else
        *before = now;
    return true;
}

int KeyHandler::GetHeldDirection (bool& step)
{
    const auto isUp = [this] (const JogKey& each) { return ! IsHeld (each.key); };
    jogKeys.erase (std::remove_if (jogKeys.begin(), jogKeys.end(), isUp), jogKeys.end());
    step = false;
    int direction = 0;
    const int held = modifiers();
    for (CommandID id = firstJog; commands() != nullptr && id <= lastJog; ++id)
    {
        const auto* item = commands()->GetCommand (id);
        if (item == nullptr || item->key == 0 || int (item->key >> 32 & 7) != held)
            continue;
        if (const int key = int (uint32_t (item->key)); ! isKeyDown (key) || ! MayCount ({key, held, id >= firstStep}))
            continue;
        direction |= jogDirections (id);
        step = step || id >= firstStep;
    }
    return direction;
}

int KeyHandler::PollJogKeys (bool& step)
{
    const double now = Clock::Seconds();
    if (now - std::exchange (lastPoll, now) > JogDeviceCls::longestHoldUp && previousDirection != 0)
        heldElsewhere = true; // what seems to be down may have been let go
    int direction = GetHeldDirection (step);
    // Only a press moves an axis, not another key that is let go, nor one that now means something else. That of a modifier shows
    // before its turn has come.
    const int held = modifiers();
    const bool modifierPressed = (held & ~std::exchange (lastModifiers, held)) != 0;
    const bool isNew = (direction & ~previousDirection) != 0;
    if (isNew && ((PressMoment::GoesOn() && ! modifierPressed) || (held == 0 && now - textEnd < Permission::reaction)))
        heldElsewhere = true;
    if (direction == 0)
        heldElsewhere = heldElsewhere && ! jogKeys.empty(); // it may only mean nothing for a moment, as new settings are read
    else if (heldElsewhere || ! MayJog (held))
    {
        direction = 0;
        step = false;
    }

    auto& jog = *Globals().jogDevice;
    bool stepping = false;
    const bool jogging = jog.IsJoggingKeys (stepping) && jog.GetMode() == JogDeviceCls::SourceKeys; // others end their own jogs
    std::array<double, axisCount> values{};
    dirMaskToUnitValues (direction, values.data());
    if (jogging && direction == 0)
        jog.Reset (true);
    else if (jogging && step)
        jog.Reset (Settings().jogContinuousStep != 0);
    else if (direction == 0)
    {
        if (previousDirection != 0)
            jog.Reset (true);
    }
    else if (! step || ! stepping)
    {
        if (previousDirection == 0)
        {
            pressed = Permission::Current();
            if (pressed.MayJog())
                pressed = pressed.Begun();
        }
        const Permission::Scope scope (pressed); // a stop needs a fresh press
        jog.SetJog (values.data(), step, JogDeviceCls::SourceKeys);
    }

    previousDirection = direction;
    if (direction != 0)
    {
        lastHeld = now;
        startTimer (50);
    }
    else
        stopTimer();
    return direction;
}

void KeyHandler::timerCallback()
{
    bool step;
    if (PollJogKeys (step) != 0)
        Globals().jogDevice->Touch();
}

void KeyHandler::ReleaseJog()
{
    auto& jog = *Globals().jogDevice;
    if (previousDirection != 0 || jog.GetMode() == JogDeviceCls::SourceKeys || jog.GetMode() == JogDeviceCls::SourceButtons)
        jog.Reset (true);
    heldElsewhere = heldElsewhere || previousDirection != 0;
    previousDirection = 0;
    stopTimer();
}
