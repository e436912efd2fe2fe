#pragma once

#include "app/commands/Commands.h"

struct CommandConditions;

// One command, or a family of them whose paths end in a number (or in the names of axes, behind a "/").
struct CommandRow
{
    using State = void (*) (const CommandConditions&, CommandItemStruct&); // writes enabled and, where there is a mark, checked
    using Run = int (*) (CommandsCls&, CommandID, CommandArgsStruct*);     // non-zero: done

    CommandID first, last;
    const char* path;
    int parent;
    State state; // null: keeps its flags
    Run run;     // null: does nothing
    uint64_t key = 0;
    uint32_t flags = 0;

    juce::String PathOf (CommandID id) const;
};

const std::vector<CommandRow>& commandRows();
// Null for ids without a command.
const CommandRow* findCommandRow (CommandID id);
// Check marks that show a setting or a state. No evaluation writes them before the command has run once.
bool initiallyChecked (CommandID id);

// What many rules ask, evaluated once for all commands of a refresh.
struct CommandConditions
{
    explicit CommandConditions (CommandsCls& commands);

    CommandsCls& commands;
    bool always = true, never = false;
    bool ui, uiIdle, program, programIdle, machine, machineCommand, machineIdle, start, startOrGoOn, running, connected, busy;
    bool controllerReady, jogging, commandReady, programLoaded;
    int abortState;
};

// Rules of their own.
namespace CommandState
{
using Rule = void (const CommandConditions&, CommandItemStruct&);
Rule ImportPython, RunPython, Settings, Redraw, Transformation, Undo, Warp, AxisCopy, CopyLine, EStop, Stop, Pause, SpeedOverride,
    SpindleOverride, PauseEnable, PauseOptional, SingleStep, Motors, SoftLimits, HardLimits, Mist, Flood, Spindle,
    SpindleDirection, Output, SelectedLine, CoordinateSystem, ToolOffset, Measure, GantrySquare, Advanced, ViewOption;

template <bool CommandConditions::*condition>
void When (const CommandConditions& now, CommandItemStruct& item)
{
    item.enabled = now.*condition;
}
}

// How a row calls its handler.
namespace CommandRun
{
using CommandState::When;
using Conditions = CommandConditions;
namespace States = CommandState;

template <typename Result, typename Function>
int asResult (Function function)
{
    if constexpr (std::is_void_v<Result>)
    {
        function();
        return 1;
    }
    else
    {
        return function() ? 1 : 0;
    }
}

template <auto method>
int Call (CommandsCls& commands, CommandID id, CommandArgsStruct* args)
{
    using Method = decltype (method);
    if constexpr (std::is_invocable_v<Method, CommandsCls&, CommandID, CommandArgsStruct*>)
        return asResult<std::invoke_result_t<Method, CommandsCls&, CommandID, CommandArgsStruct*>> (
            [&] { return (commands.*method) (id, args); });
    else if constexpr (std::is_invocable_v<Method, CommandsCls&, CommandArgsStruct*>)
        return asResult<std::invoke_result_t<Method, CommandsCls&, CommandArgsStruct*>> ([&]
                                                                                         { return (commands.*method) (args); });
    else if constexpr (std::is_invocable_v<Method, CommandsCls&, CommandID>)
        return asResult<std::invoke_result_t<Method, CommandsCls&, CommandID>> ([&] { return (commands.*method) (id); });
    else
        return asResult<std::invoke_result_t<Method, CommandsCls&>> ([&] { return (commands.*method)(); });
}

// Families: the handler takes the place in the family, counted from `first`.
template <auto method, int first>
int Row (CommandsCls& commands, CommandID id, CommandArgsStruct*)
{
    return (commands.*method) (id - first) ? 1 : 0;
}

// Two families whose members alternate.
template <auto method, int first>
int EverySecond (CommandsCls& commands, CommandID id, CommandArgsStruct*)
{
    return (commands.*method) ((id - first) / 2) ? 1 : 0;
}

template <bool reload>
int Script (CommandsCls& commands, CommandID id, CommandArgsStruct*)
{
    bool started = false;
    commands.RunScriptCommand (id, true, reload, started);
    return started ? 1 : 0;
}

// Sub-menus whose argument chooses an axis: its member's script runs.
int RunMember (CommandsCls& commands, CommandID parent, const CommandArgsStruct* args, int firstAxis, int lastAxis, bool reload);

template <bool reload>
int AxisScript (CommandsCls& commands, CommandID id, CommandArgsStruct* args)
{
    return RunMember (commands, id, args, 0, 8, reload);
}

int UnwindScript (CommandsCls& commands, CommandID id, CommandArgsStruct* args);
int ToggleMotors (CommandsCls& commands, CommandID id, CommandArgsStruct* args);
int Nothing (CommandsCls& commands, CommandID id, CommandArgsStruct* args);
}
