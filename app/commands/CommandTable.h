#pragma once

#include "app/commands/Commands.h"

struct CommandConditions;

// One command, or a family of them whose paths end in a number (or in the names of axes, after a "/").
// A command that needs a value also stands in withoutShortcut (KeyFile.cpp).
struct CommandRow
{
    using State = void (*) (const CommandConditions&, CommandItemStruct&); // writes enabled and, where there is a mark, checked
    using Run = int (*) (CommandsCls&, CommandID, CommandArgsStruct*);     // non-zero: done

    CommandID first, last;
    const char* path;
    int parent;
    State state; // null: enabled and checked stay as they are
    Run run;     // any function; null: a sub-menu ("@"), or a command that is never enabled
    uint64_t key = 0;
    uint32_t flags = 0;

    juce::String PathOf (CommandID id) const;
};

// All commands. Their rows name functions of the windows, so the table lies in ui/commands; startup/ hands it over before the
// first command is looked up.
void setCommandRows (const std::vector<CommandRow>& rows);
const std::vector<CommandRow>& commandRows();
// Null for ids without a command.
const CommandRow* findCommandRow (CommandID id);
// The setting that a command switches; null for others.
int* switchedSetting (CommandID id);
// Whether a command shows now that its setting or its part of the machine is on.
bool isMarked (CommandID id);

// What may be done now, evaluated once for all commands of a refresh. Any thread.
struct CommandConditions
{
    explicit CommandConditions (CommandsCls& commands);

    CommandsCls& commands;
    bool always = true, never = false;
    bool ui, uiIdle, program, programIdle, machine, machineCommand, machineIdle, start, startOrGoOn, stop, running, connected,
        busy;
    bool controllerReady, jogging, commandReady, programLoaded;
    int abortState;
};

// Values for the column `state` that are more than one condition.
namespace CommandState
{
using Rule = void (const CommandConditions&, CommandItemStruct&);
Rule Window, Import, Export, RunPython, Settings, Redraw, Transformation, Undo, Warp, AxisCopy, CopyLine, EStop, Pause,
    HardLimits, Mist, Flood, Spindle, SpindleDirection, Output, SelectedLine, CoordinateSystem, ToolOffset, Measure, GantrySquare,
    Advanced, FirmwareUpdate;

template <bool CommandConditions::*condition>
void When (const CommandConditions& now, CommandItemStruct& item)
{
    item.enabled = now.*condition;
}

template <bool CommandConditions::*condition>
void Marked (const CommandConditions& now, CommandItemStruct& item)
{
    item.enabled = now.*condition;
    item.checked = isMarked (item.id);
}
}

// How a row calls its handler.
namespace CommandRun
{
using CommandState::Marked;
using CommandState::When;
using Conditions = CommandConditions;
namespace States = CommandState;

template <auto handler, typename... Arguments>
int asResult (Arguments&&... arguments)
{
    if constexpr (std::is_void_v<std::invoke_result_t<decltype (handler), Arguments...>>)
    {
        std::invoke (handler, arguments...);
        return 1;
    }
    else
    {
        return std::invoke (handler, arguments...) ? 1 : 0;
    }
}

// The handler is a member of CommandsCls, or a free function whose first parameter is the CommandsCls. Either may also take the
// command's number, its arguments, or both. A free function may also take nothing.
template <auto handler>
int Call (CommandsCls& commands, CommandID id, CommandArgsStruct* args)
{
    using Handler = decltype (handler);
    if constexpr (std::is_invocable_v<Handler, CommandsCls&, CommandID, CommandArgsStruct*>)
        return asResult<handler> (commands, id, args);
    else if constexpr (std::is_invocable_v<Handler, CommandsCls&, CommandArgsStruct*>)
        return asResult<handler> (commands, args);
    else if constexpr (std::is_invocable_v<Handler, CommandsCls&, CommandID>)
        return asResult<handler> (commands, id);
    else if constexpr (std::is_invocable_v<Handler, CommandsCls&>)
        return asResult<handler> (commands);
    else
        return asResult<handler>();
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

// For a sub-menu whose argument chooses an axis: runs the script of that axis's command.
int RunMember (CommandsCls& commands, CommandID parent, const CommandArgsStruct* args, int firstAxis, int lastAxis, bool reload);

template <bool reload>
int AxisScript (CommandsCls& commands, CommandID id, CommandArgsStruct* args)
{
    return RunMember (commands, id, args, 0, 8, reload);
}

int UnwindScript (CommandsCls& commands, CommandID id, CommandArgsStruct* args);
int ToggleMotors (CommandsCls& commands, CommandID id, CommandArgsStruct* args);
int Nothing (CommandsCls& commands, CommandID id, CommandArgsStruct* args);
// A click does nothing: for commands that show a value or jog while a key is held, and sub-menus whose path lacks the "@".
int Passive (CommandsCls& commands, CommandID id, CommandArgsStruct* args);
}
