#include "app/core/StateManager.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "sound/Midi.h"

namespace
{
constexpr CommandID emergencyStop = 349, start = 350, stop = 351;

bool isStop (int id)
{
    return id == emergencyStop || id == stop;
}

uint32_t readWord (MachineStateCls& machine, int word)
{
    return word == 0 ? machine.GetInputs() : machine.GetExtIn (word - 1);
}
}

StateManagerCls::~StateManagerCls()
{
    stopTimer();
}

void StateManagerCls::Start (int intervalMs)
{
    if (! isTimerRunning())
        events.RunList (ExprEventsCls::OnInit);
    startTimer (intervalMs);
}

void StateManagerCls::Stop()
{
    if (! isTimerRunning())
        return;
    stopTimer();
    events.RunList (ExprEventsCls::OnShutdown);
}

void StateManagerCls::AddUIState (UIState* state)
{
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
        word.known = false;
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
    const juce::ScopedValueSetter<bool> setter (evaluating, true);
    work();
    return true;
}

void StateManagerCls::HandleInputs()
{
    auto& machine = *Globals().machineState;
    if (! machine.IsInitialized())
    {
        for (auto& word : inputs)
        {
            word.previous = 0;
            word.known = false;
        }
        return;
    }
    for (int i = 0; i < inputWords; ++i)
    {
        auto& word = inputs[i];
        if (word.commands.empty())
            continue;
        const uint32_t current = readWord (machine, i);
        const uint32_t rising = current & ~word.previous;
        const bool first = ! word.known;
        // Stored first: a command may open a window whose loop brings the next tick.
        word.previous = current;
        word.known = true;
        if (rising != 0)
            HandleRising (word, rising, first);
    }
}

void StateManagerCls::HandleRising (InputWord& word, uint32_t rising, bool first)
{
    // A stop works whatever else rises, jogs or asks.
    for (uint32_t pin = 1; pin != 0; pin <<= 1)
        if ((rising & pin) != 0)
            if (const auto found = word.commands.find (pin); found != word.commands.end() && isStop (found->second))
            {
                if (first && found->second == emergencyStop)
                    Globals().commands->machine_SetEStop (true); // nobody has pressed it: it must not release
                else
                    RunInputCommand (found->second);
            }

    // A pin that was high before anybody watched it must not start anything.
    if (first || Globals().jogDevice->IsJogging())
        return;
    if (const auto found = word.commands.find (rising); found != word.commands.end() && ! isStop (found->second))
        RunInputCommand (found->second);
}

void StateManagerCls::RunInputCommand (int id)
{
    auto& globals = Globals();
    if (globals.motionEngine->IsBusy() && (isStop (id) || id == start))
        globals.motionEngine->SendDialogButtonsASync (id == start, id != start, nullptr);
    if (id == emergencyStop)
        globals.commands->ExecutePressed (id);
    else if (isStop (id))
        globals.commands->ExecuteCommandASync (id, nullptr, nullptr, nullptr);
    else if (globals.IsUIReady())
        juce::MessageManager::callAsync (
            [id] // it may open a dialog, and the tick has to go on
            {
                if (Globals().uiUp)
                    Globals().commands->ExecuteCommandASync (id, nullptr, nullptr, nullptr);
            });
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
        counters[i] = rows[i].value;
    }
}
