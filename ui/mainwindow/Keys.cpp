#include "ui/mainwindow/Keys.h"

#include "app/commands/Commands.h"
#include "app/commands/KeyText.h"
#include "app/core/Globals.h"
#include "core/Clock.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "ui/mainwindow/DisplayEvents.h"
#include "ui/mainwindow/MenuModel.h"

#include <juce_gui_extra/juce_gui_extra.h>

namespace
{
constexpr CommandID firstJog = 1001, firstStep = 1027, lastJog = 1052;
constexpr CommandID emergencyStop = 349, stop = 351;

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

bool isStop (CommandID id)
{
    return id == emergencyStop || id == stop;
}

// Or about to: a run that neither pauses nor waits for an answer goes on by itself.
bool isMachineMoving()
{
    auto& globals = Globals();
    const auto& engine = *globals.motionEngine;
    auto& machine = *globals.machineState;
    const bool waits = engine.IsRunIdle() || engine.CanResume() || engine.IsBusy() || globals.GetOpenMessageBoxCount() > 0;
    return globals.jogDevice->IsJogging() ||
           (commands()->IsControllerReady() && (! waits || ! machine.IsBufferEmpty() || machine.GetSpindleDir() != 0));
}

// Where to, of each axis; both directions cancel each other.
std::array<double, 9> unitValues (int direction)
{
    std::array<double, 9> values{};
    for (int axis = 0; axis < 9; ++axis)
        values[size_t (axis)] = (direction >> (2 * axis + 1) & 1) - (direction >> (2 * axis) & 1);
    return values;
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
    Watch (focus, nullptr);
    Watch (modal, nullptr);
    window.removeKeyListener (this);
}

int KeyHandler::DirectionOf (CommandID id)
{
    const int member = (id - firstJog) % (firstStep - firstJog);
    constexpr int pairs[] = {0x5, 0x9, 0x6, 0xa, 0x5000, 0x9000, 0x6000, 0xa000};
    return member < 18 ? 1 << member : pairs[member - 18];
}

void KeyHandler::Watch (Watched& place, juce::Component* component)
{
    if (place == component)
        return;
    const auto previous = place;
    place = component;
    if (previous != nullptr && previous != &window && previous != focus && previous != modal)
        previous->removeKeyListener (this);
    if (component != nullptr && component != &window)
        component->addKeyListener (this);
}

void KeyHandler::UpdateState()
{
    Watch (modal, juce::Component::getCurrentlyModalComponent());
}

void KeyHandler::globalFocusChanged (juce::Component* focused)
{
    Watch (focus, focused);
    UpdateState();
    if (focused == nullptr || (focused != &window && ! window.isParentOf (focused)))
        ReleaseJog();
}

// A stop key also works while Ctrl is held for a jog. With other keys the command that they have on their own counts, at rest.
CommandID KeyHandler::FindStop (const juce::KeyPress& key, bool moving)
{
    const CommandID id = commands()->GetCommandIdFromKey (keyOf (key));
    const CommandID plain = commands()->GetCommandIdFromKey (keyOf (juce::KeyPress (key.getKeyCode())));
    return isStop (id) ? id : isStop (plain) && (moving || id == 0) ? plain : 0;
}

// A stop acts on a fresh press, from any window, box or menu. Only a press in the main window itself releases an emergency stop.
bool KeyHandler::StopKeyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    constexpr double repeatMs = 700;
    if (commands() == nullptr)
        return false;
    const bool moving = isMachineMoving();
    const CommandID id = FindStop (key, moving);
    if (id == 0)
        return false;

    const bool stopped = Globals().motionEngine->GetAbortState() >= RunStateCls::EStopRequested;
    const bool atHome = (origin == &window || window.isParentOf (origin)) &&
                        juce::Component::getCurrentlyModalComponent() == nullptr && ! isTextFocused();
    if (! moving && ! atHome)
        return false; // keeps its meaning in editors, menus and boxes

    const double now = Clock::Milliseconds();
    const bool repeated = now - std::exchange (id == stop ? lastStopKey : lastEStopKey, now) < repeatMs;
    if (stopped ? atHome && id == emergencyStop && ! repeated : moving || ! repeated)
    {
        const auto on = CommandArgsStruct::WithValue (stopped ? 0 : 1); // never a release by chance
        commands()->RunCommand (id, id == emergencyStop ? &on : nullptr);
    }
    return true;
}

bool KeyHandler::keyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    if (StopKeyPressed (key, origin))
        return true;
    if (origin != &window)
        return false; // the focused component comes first

    const CommandID id = commands() != nullptr ? commands()->GetCommandIdFromKey (keyOf (key)) : 0;
    auto* ui = Globals().userInterface.load();
    if (id == 0)
    {
        const auto character = key.getTextCharacter();
        if (character >= 32 && character <= 127 && ui != nullptr && ! Globals().IsLocked())
            ui->TypeIntoMDI (juce::String::charToString (character));
        return true;
    }
    if ((id >= firstJog && id <= lastJog) || Globals().jogDevice->IsJogging())
        return true;

    // The commands check their own conditions, but none of them counts on a worker that has the program.
    commands()->RefreshCommand (id);
    const auto* item = commands()->GetCommand (id);
    if (item != nullptr && (item->enabled || Globals().IsUIReady()))
        MenuModel::ExecuteCommand (id);
    return true;
}

bool KeyHandler::keyStateChanged (bool, juce::Component* origin)
{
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

int KeyHandler::PollJogKeys (bool& step)
{
    step = false;
    int direction = 0;
    const int held = modifiers();
    for (CommandID id = firstJog; commands() != nullptr && id <= lastJog; ++id)
    {
        const auto* item = commands()->GetCommand (id);
        if (item == nullptr || item->key == 0 || int (item->key >> 32 & 7) != held || ! isKeyDown (int (uint32_t (item->key))) ||
            ! MayJog (held))
            continue;
        direction |= DirectionOf (id);
        step = step || id >= firstStep;
    }

    auto& jog = *Globals().jogDevice;
    bool stepping = false;
    const bool jogging = jog.IsJoggingKeys (stepping) && jog.GetMode() == JogDeviceCls::SourceKeys; // others end their own jogs
    const auto values = unitValues (direction);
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
            pressed = Permission();
        const Permission::Scope scope (pressed); // a stop needs a fresh press
        jog.SetJog (values.data(), step, JogDeviceCls::SourceKeys);
    }

    previousDirection = direction;
    if (direction != 0)
        startTimer (50);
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
    previousDirection = 0;
    stopTimer();
}
