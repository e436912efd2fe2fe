#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"

namespace
{
Interpreter::ProgramCls& program()
{
    return *Globals().program;
}
}

void CommandsCls::program_Redraw()
{
    RedrawProgram();
}

void CommandsCls::program_OptionalBlockEnabled()
{
    int& enabled = Settings().gcodeOptionalBlock;
    enabled = enabled == 0;
    program().loadOptions.runOptionalBlocks = program().runOptions.runOptionalBlocks = enabled != 0;
    RefreshCommand (Command::optionalBlocks);
    RedrawProgram();
}

// ---- Transformation ----

void CommandsCls::PushTransformUndo (const Interpreter::TransformCls* transform)
{
    Interpreter::TransformCls copy;
    if (transform != nullptr)
        copy = *transform;
    else
    {
        const std::lock_guard<Interpreter::StateLock> guard (program().state.lock);
        copy = program().state.transform;
    }
    if (transformUndo.empty() || ! transformUndo.back()->IsEqual (copy))
        transformUndo.push_back (std::make_unique<Interpreter::TransformCls> (copy));
}

bool CommandsCls::PopTransformUndo()
{
    if (transformUndo.empty())
        return false;
    {
        const std::lock_guard<Interpreter::StateLock> guard (program().state.lock);
        program().state.transform = *transformUndo.back();
    }
    transformUndo.pop_back();
    return true;
}

// To be called after each change of how the program is mapped to the machine.
void CommandsCls::RedrawTransformed()
{
    program().state.MachineToWork();
    if (Settings().uiAutoRedraw1 != 0)
        RedrawProgram();
}

void CommandsCls::program_Clear()
{
    if (IsControllerRunning())
        return;
    PushTransformUndo();
    {
        const std::lock_guard<Interpreter::StateLock> guard (program().state.lock);
        program().state.transform.SetIdentity();
    }
    RedrawTransformed();
}

void CommandsCls::program_Undo()
{
    if (! IsControllerRunning() && PopTransformUndo())
        RedrawTransformed();
}

// The same choice again ends the copying.
void CommandsCls::CopyAxes (int wanted)
{
    if (IsControllerRunning() || ! GetCommand (Command::firstAxisCopy - 1 + wanted)->enabled)
        return;
    int kind;
    {
        const std::lock_guard<Interpreter::StateLock> guard (program().state.lock);
        kind = program().state.axisSwapKind = program().state.axisSwapKind == wanted ? 0 : wanted;
    }
    for (const int i : {1, 2, 3})
        GetCommand (Command::firstAxisCopy - 1 + i)->checked = i == kind;
    RedrawTransformed();
}

// clang-format off
void CommandsCls::program_CopyXYZtoUVW() { CopyAxes (1); }
void CommandsCls::program_CopyUVWtoXYZ() { CopyAxes (2); }
void CommandsCls::program_SwapXYZUVW() { CopyAxes (3); }
// clang-format on

// ---- Clipboard ----

void CommandsCls::program_CopyToClipboard()
{
    constexpr int mostBytes = 48 << 20;
    juce::SystemClipboard::copyTextToClipboard (juceStringFromStdString (program().lines.GetText (mostBytes)));
}

void CommandsCls::program_PasteFromClipboard()
{
    if (IsControllerRunning())
        return;
    const auto text = juce::SystemClipboard::getTextFromClipboard();
    if (const auto path = text.trim(); juce::File::isAbsolutePath (path) && juce::File (path).existsAsFile())
        OpenForOperator (juce::File (path));
    else if (text.isNotEmpty())
        OpenCode (text);
}
