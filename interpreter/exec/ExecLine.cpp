#include "core/Live.h"
#include "interpreter/exec/Consumers.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"
#include "machine/MachineStateProvider.h"
#include "settings/Settings.h"

namespace Interpreter
{

// A program that waits in a loop while its moves wait for the next corner would fill the memory.
static constexpr size_t mostHeldCommands = 10000;

/**
    A line runs in one fixed order, whatever the order of its words: modes, feed and speed, tables, tool, spindle,
    coolant, outputs, offsets, comments, motion, dwell, pause. Every step sees the state that the earlier ones left.
*/
int LineExecCls::ExecCode()
{
    words.hasN = false;
    if (inShapesCall)
        return RedirectCmds();
    if (CheckAxisValues() != 0)
        return 1;
    if (cmdQueue.GetCompensation().GetHeldCount() > mostHeldCommands)
        return Fail ("ExecCode", "Tool compensation can not be used with %s", "that many commands between two moves");

    if (ExecModes() != 0 || ExecTables() != 0 || ExecToolSelection() != 0)
        return 1;
    if (restAfterCalls)
    {
        KeepRestOfLine();
        return 0;
    }

    if (ExecToolChange() != 0 || ExecSpindle() != 0 || ExecCoolant() != 0 || ExecInOut() != 0)
        return 1;
    DropUnknownMCode();
    if (ExecEnables() != 0 || ExecProgramFlow() != 0)
        return 1;
    words.gCodes[GroupMacroCall] = -1; // the parser has made the call

    if (ExecPositionDeclaration() != 0 || ExecBlending() != 0 || ExecToolOffset() != 0 || ExecToolComp() != 0 ||
        ExecCoordSystem() != 0 || ExecWorkOffset() != 0 || ExecAxisOffset() != 0 || ExecScale() != 0 || ExecRotation() != 0)
        return 1;

    if (bracketComments.GetCount() > 0 && ExecComments() != 0)
        return 1;

    if (words.gCodes[GroupMotion] >= 0)
    {
        const bool isCycle = IsCycleCode (words.gCodes[GroupMotion]);
        if (ExecMotion() != 0)
            return 1;
        if (isCycle)
        {
            KeepPause();
            return 0;
        }
    }

    ExecDwell();
    if (words.gCodes[GroupNonModal] == 530)
        words.gCodes[GroupNonModal] = -1;
    QueuePendingPause();
    return 0;
}

/** The moves of a cycle come from a program that runs after this line; the machine pauses after them. */
void LineExecCls::KeepPause()
{
    if (stopKind < 0)
        return;
    auto rest = std::make_unique<ContextCls::KeptLine>();
    rest->stopKind = stopKind;
    rest->lineIndex = lineIndex;
    rest->mainLine = mainLine;
    frames.GetCurrent()->keptLine = std::move (rest);
}

int LineExecCls::CheckAxisValues()
{
    for (int axis = 0; axis < axisCount; ++axis)
        if (const LineWord& word = words.Axis (axis); word.present && ! (std::abs (word.value) <= farthestPosition))
            return Fail ("ExecCode", "Invalid number %s", std::string (1, axisLetterFromIndex (axis)).c_str());
    return 0;
}

/** The line's M-code program runs before the machine codes, offsets and moves of the line. */
void LineExecCls::KeepRestOfLine()
{
    restAfterCalls = false;

    auto rest = std::make_unique<ContextCls::KeptLine>();
    rest->words = words;
    rest->bracketComments = bracketComments;
    rest->stopKind = stopKind;
    rest->lineIndex = lineIndex;
    rest->mainLine = mainLine;
    rest->itemCount = itemCount;
    rest->feedInverseTime = modalState->feedInverseTime;
    if (ContextCls::Data* frame = frames.GetCurrent())
        frame->keptLine = std::move (rest);

    words.Clear();
    bracketComments.Clear();
    stopKind = -1;
}

CmdQueueCls::Record LineExecCls::MakeRecord (int type)
{
    CmdQueueCls::Record record = cmdQueue.Make (type, mainLine);
    if (commandConsumer == nullptr)
        return record;
    if (toolToLoad >= 0 && MayChangeTool (*record))
    {
        modalState->toolUnknown = true;
        TouchTool();
    }
    if (lineValues == nullptr)
        lineValues = std::make_shared<ModalValues>();
    record->values = lineValues;
    record->callerValues = restoreState;
    for (int i = frames.GetCount(); --i >= 0;) // as UnwindFrames: the outermost decides
        if (const auto* frame = frames.GetItem (i); frame->autoRestore)
            record->callerValues = frame->savedState;
    return record;
}

void LineExecCls::SetRecordModes()
{
    if (const auto filled = std::move (lineValues))
        *filled = *modalState;
}

bool LineExecCls::OfferQueuedCommand()
{
    MotionCmd::Data* record = FrontCommand();
    if (record == nullptr)
        return false;

    if (! live && record->IsMove() && record->type != MotionCmd::MoveTraverse &&
        record->move.speedMode < MotionCmd::SpeedSynchronised) // these follow the spindle, which doesn't turn
        NoteSkippedFeed (record->move);
    // Of skipped lines only a question to the operator goes out.
    auto* consumer = ! live && record->type == MotionCmd::Comment ? savedCommandConsumer : commandConsumer;
    if (consumer == nullptr || consumer->Command (record) != 0)
        cmdQueue.Pop();
    return true;
}

void LineExecCls::NoteSkippedFeed (const MotionCmd::MoveData& move)
{
    constexpr double level = 0.001;
    skippedWay.feed = move.speed;
    const bool isDown = move.startDir[2] < -level || move.endPosition[2] < move.startPosition[2] - level;
    if (isDown && (skippedWay.feedDown == 0.0 || move.speed < skippedWay.feedDown))
        skippedWay.feedDown = move.speed;
}

MotionCmd::Data* LineExecCls::FrontCommand()
{
    // The feed of skipped lines goes by the programmed spindle speed: the spindle itself stands.
    return cmdQueue.Front (services.GetSettings(), live && realModalState != nullptr ? realModalState->machineState : nullptr);
}

int LineExecCls::QueueBegin()
{
    modalState->UpdateFromMachine();
    if (commandConsumer == nullptr)
        return 0;

    CmdQueueCls::Record record = MakeRecord (MotionCmd::Begin);
    modalState->machinePosition.ToArray (record->begin.startPosition);
    if (MachineStateProviderCls* machine = modalState->machineState)
        for (int axis = 0; axis < 9; ++axis)
            record->begin.backlashState[axis] = machine->GetMotorBacklashAxis (axis);
    cmdQueue.Push (std::move (record));
    SetRecordModes(); // this record carries the modes as they are now
    return 0;
}

int LineExecCls::Cmd_Pause (bool optional)
{
    if (! optional || readLive (services.GetSettings().pauseOptionalEnabled) != 0)
        skippedWay.staysUp = true; // in the pause the operator may put in another tool
    if (commandConsumer != nullptr)
    {
        TouchTool(); // in a tool change the operator may put in the next one
        CmdQueueCls::Record record = MakeRecord (MotionCmd::Pause);
        record->pause.optional = optional;
        cmdQueue.Push (std::move (record));
    }
    return 0;
}

int LineExecCls::Cmd_Delay (double seconds)
{
    if (commandConsumer != nullptr)
    {
        CmdQueueCls::Record record = MakeRecord (MotionCmd::Delay);
        record->delay.seconds = seconds;
        cmdQueue.Push (std::move (record));
    }
    return 0;
}

int LineExecCls::Cmd_Synchronize (bool refreshPosition)
{
    if (commandConsumer != nullptr)
    {
        CmdQueueCls::Record record = MakeRecord (MotionCmd::Synchronize);
        record->synchronize.refreshPosition = refreshPosition;
        cmdQueue.Push (std::move (record));
    }
    return 0;
}

/** An M code that nobody knows is an error, unless the options let it pass together with its arguments. */
void LineExecCls::DropUnknownMCode()
{
    if (words.mCodes[MGroupUnknown] < 0 || options.reportUndefinedMCodes)
        return;
    words.mCodes[MGroupUnknown] = -1;
    ClearLetters ("XYZABCUVWIJKPQRDEHL");
}

int LineExecCls::ExecProgramFlow()
{
    int& code = words.mCodes[MGroupProgram];
    switch (code)
    {
        case -1: return 0;
        case 0:
            ++cmdsSincePause;
            stopKind = 0;
            break;
        case 1:
            ++cmdsSincePause;
            if (stopKind == -1)
                stopKind = 1;
            break;
        case 98:
        case 99: break;
        default: return Fail ("ExecCode", "Unexpected");
    }
    code = -1;
    return 0;
}

void LineExecCls::ExecDwell()
{
    if (words.gCodes[GroupNonModal] != 40)
        return;
    if (words.P.present && words.P.value > 0.0)
        Cmd_Delay (words.P.value);
    words.P.present = false;
    words.gCodes[GroupNonModal] = -1;
}

/** The pause comes after the line's other records, so the machine stops after the motion of the line. */
void LineExecCls::QueuePendingPause()
{
    if (stopKind < 0 || cmdsSincePause == 0 || modalState->inBlock)
        return;
    Cmd_Pause (stopKind == 1);
    cmdsSincePause = 0;
}

// ---- Programs of a line ----

SubsCls::Data* LineExecCls::AddTextProgram (const std::string& key, const std::string& programText)
{
    auto lines = std::make_unique<LineListCls>();
    lines->LoadLinesUtf8 (Kestrovan::StringList (programText), {});
    subs.Remove (subs.FindLoaded (key));
    auto* record = subs.AddOwn (key, std::move (lines));
    record->builtIn = true;
    return record;
}

// The return from the last of the calls moves the frame on by one line.
void LineExecCls::QueueBeforeLine (SubsCls::Data& record, bool first)
{
    auto& frame = *frames.GetCurrent();
    if (frame.pendingCalls.empty())
        frame.currentLine--;
    frame.pendingCalls.insert (first ? frame.pendingCalls.begin() : frame.pendingCalls.end(), &record);
}

} // namespace Interpreter
