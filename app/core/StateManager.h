#pragma once

#include "app/core/EventExpressions.h"
#include "app/core/UserInterface.h"
#include "app/core/WindowBeat.h"
#include "core/Time.h"

#include <juce_events/juce_events.h>

#include <optional>
#include <unordered_map>

// The heartbeat of the user interface, on the message thread: follows the machine's positions, turns input pins into
// commands, evaluates the #Loop expressions and lets every registered component show what is new.
class StateManagerCls : public juce::Timer
{
public:
    static constexpr int inputWords = 3; // the controller's inputs and two extension words

    ~StateManagerCls() override;

    void Start (int intervalMs); // the first start also runs the #OnInit expressions
    void Stop();                 // and the #OnShutdown ones
    bool IsRunning() const { return isTimerRunning(); }
    void timerCallback() override;

    // Carries out the stops and pauses that an input asks for. Called after every report of the controller, on any thread: a
    // button may be pressed for some milliseconds only, while the windows are busy.
    void HandleStops();

    void AddUIState (UIState* state);
    void RemoveUIState (UIState* state);
    int GetUIStateCount() const { return int (states.size()); }
    void ClearUIStates();

    // A pin is one bit of its word. Rebuilt while settings are applied.
    void ClearInputCommands();
    void SetInputCommand (int word, uint32_t pin, int commandId);
    int GetInputCommand (int word, uint32_t pin) const;

    void LoadEventExpressions();

    // Runs work that evaluates expressions of buttons and panels. One of them may dispatch messages while it waits, and so lead
    // here again: then nothing is done, and the result is false.
    bool RunAlone (const std::function<void()>& work);

    ExprEventsCls events;
    Kestrovan::Stopwatch uiTime, exprTime;

private:
    std::optional<WindowBeat> beat;

    // Finds the pins of one word that have gone high since the last look.
    struct Look
    {
        uint32_t Rising (uint32_t current);

        uint32_t previous = 0;
        bool known = false; // false: the next look only tells which pins are high already
    };
    struct InputWord
    {
        std::unordered_map<uint32_t, int> commands;
        Look stops; // guarded like the commands
        Look others;
    };

    void HandleInputs();
    void UpdateStates();
    void PrintCounters();

    std::vector<UIState*> states; // message thread
    int ticksSinceDevices = 0;    // since the MIDI devices were looked for
    std::mutex inputLock;         // guards the commands of the words
    InputWord inputs[inputWords];
    bool evaluating = false;
    uint32_t counters[4] = {};
};
