#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MotionEngine.h"

namespace
{
using namespace Command;

bool toolOf (const CommandArgsStruct* args, int& tool)
{
    if (args == nullptr || args->kind != CommandArgsStruct::Value || ! (std::abs (args->value) < 1e9))
        return false;
    tool = int (std::round (args->value));
    return true;
}
}

bool CommandsCls::RunToolScript (CommandID id, int tool)
{
    const auto* item = GetCommand (id);
    if (item == nullptr || ! item->enabled || tool < 0 || ! Globals().motionEngine->IsReadyForCommand())
        return false;
    Globals().toolNumber = tool;
    bool started = false;
    RunScriptCommand (id, true, false, started);
    return started;
}

// clang-format off
bool CommandsCls::machine_ChangeToolNumber (int tool) { return RunToolScript (changeTool, tool); }
bool CommandsCls::machine_SelectToolNumber (int tool) { return RunToolScript (selectTool, tool); }
bool CommandsCls::machine_ChangeToolRow (int row) { return RunToolScript (changeTool, GetToolMenuEntry (row)); }
bool CommandsCls::machine_SelectToolRow (int row) { return RunToolScript (selectTool, GetToolMenuEntry (row)); }
// clang-format on

bool CommandsCls::machine_ChangeTool (CommandArgsStruct* args)
{
    int tool = -1;
    return toolOf (args, tool) && RunToolScript (changeTool, tool);
}

bool CommandsCls::machine_SelectTool (CommandArgsStruct* args)
{
    int tool = -1;
    return toolOf (args, tool) && RunToolScript (selectTool, tool);
}

// Runs the script of the "To ..." command that stands before this one in the menu.
bool CommandsCls::machine_ToValue (CommandID id, CommandArgsStruct* args)
{
    if (args == nullptr || args->kind != CommandArgsStruct::IndexValue || ! std::isfinite (args->value))
        return false;
    Globals().coordRotationEnabled = false; // one of an earlier command
    SetCoordinateArgument (args);
    bool started = false;
    RunScriptCommandEx (id - 1, false, true, id - 1 != moveTo, started);
    return started;
}

bool CommandsCls::machine_SelectCoordinateSystemIndex (int index)
{
    bool started = false;
    if (index >= 0 && index <= 8)
        RunScriptCommand (firstSystem + index, true, true, started);
    return started;
}

bool CommandsCls::machine_ToolOffsetEnable()
{
    auto* item = GetCommand (toolOffset);
    if (IsEditGesture() || item == nullptr || ! item->enabled)
        return false;
    {
        auto& state = Globals().program->state;
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        state.toolOffsetOn = ! state.toolOffsetOn;
        state.MachineToWork();
    }
    Globals().program->state.WriteParameterFile();
    RefreshShown ({toolOffset});
    return true;
}
