/*
 * Each timer tick updates the machine's positions, then looks for pressed inputs, and only then
 * runs the loop expressions and the registered components under the guard of RunAlone. Every input
 * word has two separate looks at its pins: HandleStops uses one under inputLock, as other threads
 * call it too, and HandleInputs uses the other to post the remaining commands to the message loop.
 * Both find their commands in the map that SetInputCommand fills. Start and Stop put the init and
 * shutdown expressions around the ticks.
 */
#include "app/core/StateManager.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "sound/Midi.h"

namespace
{
using namespace Command;

// Word 0 is the controller's own inputs; words 1 and 2 are the extension words 0 and 1.
uint32_t readWord (MachineStateCls& machine, int word)
{
    return word == 0 ? machine.GetInputs() : machine.GetExtIn (word - 1);
}
}

StateManagerCls::~StateManagerCls()
{
    // A tick must not reach an object that is already partly destroyed. The shutdown expressions
    // don't run here, only in Stop.
    stopTimer();
}

void StateManagerCls::Start (int intervalMs)
{
    // While the timer runs, another call only changes the interval. After a Stop, the init
    // expressions run again.
    if (! isTimerRunning())
        events.RunList (ExprEventsCls::OnInit);
    if (! beat)
        beat.emplace();
    startTimer (intervalMs);
}

void StateManagerCls::Stop()
{
    if (! isTimerRunning())
        return;
    stopTimer();
    beat.reset();
    events.RunList (ExprEventsCls::OnShutdown);
}

void StateManagerCls::AddUIState (UIState* state)
{
    // A state that is added twice is still updated once per tick. The list doesn't own its states,
    // so each must be removed before it is destroyed.
    if (std::find (states.begin(), states.end(), state) == states.end())
        states.push_back (state);
}

void StateManagerCls::RemoveUIState (UIState* state)
{
    states.erase (std::remove (states.begin(), states.end(), state), states.end());
}

void StateManagerCls::ClearUIStates()
{
    states.clear();
    events.Clear();
}

void StateManagerCls::ClearInputCommands()
{
    const std::lock_guard<std::mutex> guard (inputLock);
    for (auto& word : inputs)
    {
        word.commands.clear();
        // With new commands, a pin that is already high must not count as a press, so the next
        // look only takes note of it.
        word.others.known = false;
    }
}

void StateManagerCls::SetInputCommand (int word, uint32_t pin, int commandId)
{
    const std::lock_guard<std::mutex> guard (inputLock);
    inputs[word].commands[pin] = commandId;
}

int StateManagerCls::GetInputCommand (int word, uint32_t pin) const
{
    const auto found = inputs[word].commands.find (pin);
    return found != inputs[word].commands.end() ? found->second : 0;
}

void StateManagerCls::LoadEventExpressions()
{
    events.LoadProfile (Globals().GetProfileFolder());
}

void StateManagerCls::timerCallback()
{
    Globals().machineState->UpdatePositions();
    HandleInputs();
    // The count is raised before it is compared, so the devices are looked for on every eleventh
    // tick.
    if (++ticksSinceDevices > 10)
    {
        ticksSinceDevices = 0;
        Globals().midiIn->UpdateDevices (false);
        Globals().midiOut->UpdateDevices (false);
    }

    // The stop inputs work whatever else waits.
    RunAlone (
        [this]
        {
            exprTime.Start();
            events.RunList (ExprEventsCls::Loop);
            exprTime.Stop();

            uiTime.Start();
            UpdateStates();
            uiTime.Stop();
            PrintCounters();
        });
}

bool StateManagerCls::RunAlone (const std::function<void()>& work)
{
    if (evaluating)
        return false;
    // The setter puts the flag back even if the work throws; otherwise no later work would run.
    const juce::ScopedValueSetter<bool> setter (evaluating, true);
    work();
    return true;
}

uint32_t StateManagerCls::Look::Rising (uint32_t current)
{
    known = true;
    // Keeps the bits that are set now and were not before: from 5 to 6 it gives 6 & ~5 = 2. The
    // exchange stores the current pins for the next look.
    return current & ~std::exchange (previous, current);
}

// Stops work whatever other inputs, jogs or questions there are. Several threads look for them, but each press counts once.
// An input never takes a stop back: it may be the switch of a door.
void StateManagerCls::HandleStops()
{
    auto& globals = Globals();
    auto& machine = *globals.machineState;
    std::vector<CommandID> pressed;
    {
        const std::lock_guard<std::mutex> guard (inputLock);
        for (int i = 0; i < inputWords; ++i)
        {
            auto& word = inputs[i];
            if (! machine.IsInitialized())
                word.stops = {};
            else if (! word.commands.empty())
            {
                const uint32_t rising = word.stops.Rising (readWord (machine, i));
                for (const auto& [pin, id] : word.commands)
                    if ((rising & pin) != 0 && mayStop (id))
                        pressed.push_back (id);
            }
        }
    }
    // The stops run after the lock is released, so a slow one holds up no other thread that looks
    // at the inputs.
    const auto on = CommandArgsStruct::WithValue (1);
    for (const auto id : pressed)
        globals.commands->RunStop (id, &on);
}

void StateManagerCls::HandleInputs()
{
    HandleStops();
    auto& machine = *Globals().machineState;
    for (int i = 0; i < inputWords; ++i)
    {
        auto& word = inputs[i];
        if (! machine.IsInitialized())
            word.others = {};
        if (! machine.IsInitialized() || word.commands.empty())
            continue;
        // Has to be read before Rising, which sets known. Rising is also called while jogging, so
        // that a press made meanwhile is used up and starts nothing when the jog ends.
        const bool first = ! word.others.known;
        const uint32_t rising = word.others.Rising (readWord (machine, i));
        // A pin that was already high at the first look must not start anything.
        if (first || Globals().jogDevice->IsJogging())
            continue;
        const auto found = word.commands.find (rising);
        if (found != word.commands.end() && ! mayStop (found->second))
            juce::MessageManager::callAsync ( // it may open a dialog, and the tick has to go on
                [id = found->second]
                {
                    // The message arrives later, and the user interface may have been shut down by
                    // then.
                    if (Globals().uiUp)
                        Globals().commands->ExecutePressed (id);
                });
    }
}

void StateManagerCls::UpdateStates()
{
    // A component may come or go while another one is updated.
    for (size_t i = 0; i < states.size(); ++i)
        states[i]->UpdateState();
}

void StateManagerCls::PrintCounters()
{
    const auto& status = Globals().machineState->GetStatus();
    const auto& s = Settings();
    const struct
    {
        uint32_t value;
        int shown;
        const char* label;
    } rows[] = {{uint32_t (status.limitEvents), s.uiCntLimit, "Limit Count: "},
                {uint32_t (status.inputEvents), s.uiCntInput, "Input Count: "},
                {uint32_t (status.jogEvents), s.uiCntJog, "Jog Count: "},
                {uint32_t (status.errorEStopEvents), s.uiCntErrEStp, "Error & EStop Count: "}};
    for (size_t i = 0; i < std::size (rows); ++i)
    {
        if (rows[i].value != counters[i] && rows[i].shown != 0)
            Globals().Print (rows[i].label + juce::String (rows[i].value), true);
        // Also kept for a counter that isn't shown, so that switching it on later doesn't print an
        // old change.
        counters[i] = rows[i].value;
    }
}
