#include "core/Clock.h"
#include "core/Live.h"
#include "core/StringUtils.h"
#include "interpreter/read/Characters.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/run/LineParse.h"
#include "settings/Settings.h"

namespace Interpreter
{

int LineParseCls::ParseLine()
{
    int status = PrepareLine();
    if (status == 1)
        if (const auto trace = errors.GetTrace(); trace.empty() || trace.back() != "ParseLine")
            Trace ("ParseLine");
    return status;
}

/*
    Ends a called program that is over. Then does the first of these that is due: bring the machine's switches back, start a
    called program, go on with the rest of a line, end or restart the run, or read the next line of the innermost frame.
*/
int LineParseCls::PrepareLine()
{
    if (! live && modalState != nullptr)
        skippedWay.highestTip = std::max (skippedWay.highestTip, modalState->machinePosition.Z - modalState->GetTableLength());
    if (endPending)
    {
        if (EndCalledProgram() != 0)
            return 1;
        if (StopsAfterReturn())
        {
            ClearLine();
            stopKind = 0;
            mainLine = currentMainLine;
            return 0;
        }
    }
    if (restoreState != nullptr)
    {
        bool done = false;
        if (RestoreModalStateCmd (*restoreState, false, done) != 0)
            return 1;
        if (! done)
            return 0;
        restoreState.reset();
    }
    if (resumeCode > 0)
        return ResumeShapesLine();

    ClearLine();
    modalState->feedInverseTime = ModalStateCls::notSet;

    auto& frame = *frames.GetCurrent();
    if (! frame.pendingCalls.empty())
        return RunPendingCall (frame);
    if (frame.keptLine != nullptr)
        return ResumeKeptLine (frame);

    int status = 0;
    if (ControlRun (status))
        return status;
    bool found = false;
    if (FetchLine (found) != 0)
        return 1;
    if (! found)
        return EndOfText();

    const bool wasSkipping = IsSkipping();
    while (position < textLength && text[position] != 0)
        if (ReadItem (status, wasSkipping))
            return status;
    return FinishLine (wasSkipping);
}

int LineParseCls::EndCalledProgram()
{
    int failed = ExecEnd_Exec (endKey, endIsEndSub);
    if (frames.GetCurrent()->pendingCalls.empty()) // else the line that made the calls is still in work
        frames.NextLine();
    endPending = endIsEndSub = false;
    endKey.clear();
    return failed;
}

// A single step takes a main line with all the programs that it calls.
bool LineParseCls::StopsAfterReturn() const
{
    const auto& frame = *frames.GetCurrent();
    return readLive (services.GetSettings().singleStepEnabled) != 0 && frames.GetCount() == 1 && frame.pendingCalls.empty() &&
           frame.keptLine == nullptr && ! endSequencePending;
}

// A G6.2 line runs again with its words when its shapes are recorded.
int LineParseCls::ResumeShapesLine()
{
    words.gCodes[GroupMotion] = resumeCode;
    resumeCode = 0;
    for (size_t i = 0; i < resumeWords.size(); i++)
        SetArgument ((int) i + 1, resumeWords[i]);
    resumeWords.clear();
    FetchAgain (frames.GetCurrent()->currentLine - 1);
    return 0;
}

int LineParseCls::RunPendingCall (ContextCls::Data& frame)
{
    auto* record = frame.pendingCalls.front();
    frame.pendingCalls.pop_front();
    const bool synchronise = record->syncOnCall;
    if (record->callKind == SubsCls::CalledByMCode && record->code == 6)
        BeginToolChange();
    oWordKind = OWordKind::Exec;
    if (ExecCall ({oWordKind, record->name, record->name}, 0, nullptr, record) != 0)
        return 1;
    if (synchronise)
    {
        words.gCodes[GroupNonModal] = 90;
        mainLine = currentMainLine;
    }
    return 0;
}

static bool changesTool (const char* line)
{
    for (; *line != 0; ++line)
        if (ToUpper (*line) == 'M' && std::strtol (line + 1, nullptr, 10) == 6)
            return true;
    return false;
}

// Ends, restarts and switches that are due before the next line is read.
bool LineParseCls::ControlRun (int& status)
{
    if (endSequencePending)
    {
        endSequencePending = false;
        status = EndSequence();
        return true;
    }
    auto& frame = *frames.GetCurrent();
    if (nextPassPending)
    {
        if (modalState->toolCompMode != 0)
        {
            status = Cmd_ToolCompensation (0, 0.0); // the last cuts belong to the pass that ends
            return true;
        }
        BeginNextPass();
    }
    const bool inMain = frames.GetCount() == 1;
    if (live && inMain && skippedSwitches != nullptr)
    {
        restoreState = std::move (skippedSwitches);
        return true;
    }
    if (live && inMain && begun == nullptr)
        NoteBegin();
    if (live && runEndLine > 0 && inMain && frame.currentLine > runEndLine)
    {
        if (auto& compensation = cmdQueue.GetCompensation(); compensation.IsActive())
        {
            compensation.FinishCompensation(); // the moves that it holds back still belong to the run
            return true;
        }
        runEndLine = 0;
        cutShort = true;
        status = EndSequence();
        return true;
    }
    const bool starts = ! live && runStartLine > 0 && inMain && frame.currentLine >= runStartLine;
    if (starts)
        FetchAgain (runStartLine); // a refusal names it
    if (starts && IsInSubprogram (runStartLine))
    {
        status = RefuseStartInSubprogram();
        return true;
    }
    // When the start line changes to the tool that is in the spindle already, it is skipped, too.
    const bool isOtherTool = starts && modalState->currentTool != realModalState->currentTool;
    if (isOtherTool && frame.currentLine == runStartLine && changesTool (text))
        return false;
    if (starts && ! IsSkipping()) // a branch that is not taken is no place to begin
    {
        bool stop = false;
        status = StartFromLine (true, stop);
        if (status == 0 && stop)
            status = 2;
        runStartLine = 0;
        return true;
    }
    const bool tooManyLines = options.lineLimit > 0 && linesRead > options.lineLimit;
    if (tooManyLines || (options.timeLimit > 0 && Clock::Milliseconds() - startTimeMs > options.timeLimit * 1000.0))
    {
        limitReached = true;
        status = EndSequence();
        return true;
    }
    return false;
}

void LineParseCls::NoteBegin()
{
    begun = std::make_unique<ModalStateCls>();
    begun->CopyFrom (modalState, false);
}

// Each pass begins as the first one did, without shapes. Offsets and parameters stay: programs count their passes with them.
void LineParseCls::BeginNextPass()
{
    nextPassPending = false;
    programState = 0;
    frames.GetFirst()->currentLine = 0;
    pass = pass + 1;
    highestMainLine = 0;
    runStartLine = runEndLine = 0;
    modalState->ClearShapes();
    modalState->motionMode = begun->motionMode;
    modalState->distanceMode = begun->distanceMode;
    modalState->arcCentreMode = begun->arcCentreMode;
    modalState->rotaryDistanceMode = begun->rotaryDistanceMode;
    modalState->feedMode = begun->feedMode;
    modalState->spindleMode = begun->spindleMode;
}

int LineParseCls::FetchLine (bool& found)
{
    auto* list = GetLineList();
    if (list == nullptr)
        return Fail ("ParseLine", "Unexpected");
    lineIndex = frames.GetCurrent()->currentLine;
    lineDepth = frames.GetCount() - 1;
    textLength = list->GetLine (lineIndex, text, sizeof (text));
    if (textLength < 0)
    {
        if (lineIndex >= list->GetLineCount())
            return 0;
        list->GetLine (lineIndex).copy (text, maxLineLength);
        text[maxLineLength] = 0;
        return Fail ("ParseLine", "Line is longer than %d characters", maxLineLength);
    }
    if (std::strlen (text) < size_t (textLength)) // a damaged file: a number that ends at a zero may be another one
        return Fail ("ParseLine", "Invalid character");
    found = true;
    previousMainLine = currentMainLine;
    currentMainLine = mainLine = frames.GetFirst()->currentLine;
    if (mainLine > highestMainLine)
        highestMainLine = mainLine;
    linesRead++;
    return 0;
}

// One word, comment or statement. True when the whole call is done.
bool LineParseCls::ReadItem (int& status, bool wasSkipping)
{
    const char c = text[position];
    if (IsBlank (c))
    {
        position++;
        return false;
    }
    if (c < ' ' || c > '}')
    {
        status = Fail ("ParseLine", "Invalid character");
        return true;
    }
    if (programState == 0 && position == 0 && c == '#' && text[1] == '!')
    {
        scriptLine = text;
        position = textLength;
        return false;
    }
    if (programState == 2)
    {
        if (c != '!')
            status = ReadScriptText();
        else if (text[position + 1] != '}')
            status = Fail ("ParseLine", "Unknown character '%.1s'", text + position + 1);
        else
        {
            scriptBlockEnded = true;
            programState = 1;
            position += 2;
        }
        return status != 0;
    }
    if (c == '%' && itemCount == 0)
        return ReadPercent (status);

    if (! StartsComment (c)) // which may stand above the '%' that opens the program
    {
        programState = 1;
        frames.GetCurrent()->started = true;
    }
    status = ReadStatement (c);
    if (status == 0 && oWordKind != OWordKind::None && ! (wasSkipping && IsSkipping()))
        status = ReadEOL (true);
    if (IsSkipping() || oWordKind != OWordKind::None)
        position = textLength;
    return status != 0;
}

// The first '%' of a text opens it, the next one closes it.
bool LineParseCls::ReadPercent (int& status)
{
    auto& frame = *frames.GetCurrent();
    const bool opens = programState == 0 || (frames.GetCount() > 1 && ! frame.started);
    frame.started = true;
    if (opens)
    {
        programState = 1;
        position = textLength;
        return false;
    }
    auto* block = blocks.GetTop();
    if (jumpLabel > 0)
        status = Fail ("ParseLine", "Can not jump outside subprocedure");
    else if (block == nullptr)
        status = EndOfProgram();
    else if (frames.GetCount() > 1 && block->kind == OWordKind::Exec)
        MakeEndLine();
    else
        status = Fail ("ParseLine", "Unclosed subprocedure '%s'", block->name.c_str());
    return true;
}

int LineParseCls::ReadStatement (char c)
{
    c = ToUpper (c);
    if (c == 'O')
        return ReadO();
    if (c == 'N')
        return ReadN();
    if (c == 'M' && EndsProgram (text + position + 1))
    {
        frames.GetCurrent()->jumpCache.clear(); // labels belong to one program
        if (jumpLabel > 0)
            return Fail ("ParseLine", "Can not jump outside subprocedure");
    }
    if (IsSkipping())
        return 0;

    return c == 'G' && BeginsLine() && strncmpNoCase (text + position, "goto", 4) == 0 ? ReadGoto() : ReadWordOrComment (c);
}

// M2, M02 and M99 after their letter.
bool LineParseCls::EndsProgram (const char* code)
{
    return (code[0] == '2' && ! IsDigit (code[1])) || strncmp (code, "02", 2) == 0 || strncmp (code, "99", 2) == 0;
}

int LineParseCls::FinishLine (bool wasSkipping)
{
    if (wasSkipping && IsSkipping())
    {
        frames.NextLine();
        return 0;
    }
    switch (oWordKind)
    {
        case OWordKind::None: break;
        case OWordKind::Call:
        case OWordKind::SubprogramCall:
        case OWordKind::Exec: return 0; // the called program's first line comes next
        default:
            if (! endPending)
                frames.NextLine();
            return 0;
    }
    if (IsSkipping())
    {
        frames.NextLine();
        return 0;
    }

    int status = ProcessLine();
    if (status == -1)
        return EndOfProgram();
    const bool isStep = itemCount > 0 && frames.GetCount() == 1 && currentMainLine != previousMainLine &&
                        (restAfterCalls || frames.GetCurrent()->pendingCalls.empty());
    if (status == 0 && isStep && readLive (services.GetSettings().singleStepEnabled) != 0)
        stopKind = 0;
    return status;
}

// The machine stops and its position is taken over before the next line.
void LineParseCls::MakeStopLine()
{
    itemCount++;
    words.gCodes[GroupNonModal] = 90;
    mainLine = currentMainLine;
}

// The called program ends when this line has been executed.
void LineParseCls::MakeEndLine()
{
    if (! IsInsideRecording())
    {
        MakeStopLine();
        inShapesCall = false;
    }
    endKey.clear();
    endPending = true;
    endIsEndSub = false;
}

// The program that records shapes has called another one: the recording goes on after that.
bool LineParseCls::IsInsideRecording() const
{
    const auto* record = frames.GetCurrent()->subroutine;
    return inShapesCall && (record == nullptr || record->callKind != SubsCls::CalledForShapes);
}

int LineParseCls::EndOfText()
{
    auto* block = blocks.GetTop();
    if (frames.GetCount() > 1 && block != nullptr && block->kind == OWordKind::Exec)
    {
        endSequencePending = block->afterProgramEnd;
        MakeEndLine();
        return 0;
    }
    if (jumpLabel > 0)
    {
        FetchAgain (jumpLine);
        return Fail ("ParseLine", "Can not jump outside subprocedure");
    }
    if (frames.GetCount() > 1 || block != nullptr)
    {
        FetchAgain (block != nullptr ? block->line : lineIndex);
        return Fail ("ParseLine", "Unclosed subprocedure '%s'", block != nullptr ? block->name.c_str() : "");
    }
    return EndOfProgram();
}

// The next pass, or the end of the run.
int LineParseCls::EndOfProgram()
{
    const auto& inner = *frames.GetCurrent();
    const bool inProgramOfM2 = frames.GetCount() == 2 && inner.subroutine != nullptr &&
                               inner.subroutine->callKind == SubsCls::CalledByMCode && inner.subroutine->code == 2;
    if (pass >= passCount || (endRequested && frames.GetCount() > 1 && ! inProgramOfM2))
        return EndSequence();
    UnwindFrames();
    ForgetOpenBlocks();
    MakeStopLine();
    nextPassPending = true;
    return 0;
}

// Blocks that the main program has left open must not go on after its end.
void LineParseCls::ForgetOpenBlocks()
{
    blocks.Clear();
    skipTarget.clear();
    jumpLabel = 0;
    if (auto* frame = frames.GetFirst())
    {
        frame->pendingCalls.clear();
        frame->keptLine.reset();
    }
}

int LineParseCls::EndSequence()
{
    if (UnwindFrames())
    {
        endSequencePending = true;
        return 0;
    }
    ForgetOpenBlocks();

    auto& frame = *frames.GetCurrent();
    if (endEventPending && options.runEvents)
    {
        endEventPending = false;
        SubsCls::Data* record = nullptr;
        if (FindEventProgram (services.GetSettings().eventOnEnd, record) != 0)
            return 1;
        if (record != nullptr)
        {
            record->afterProgramEnd = record->syncOnCall = true;
            record->namedArguments = {{"line", frames.GetFirst()->currentLine}};
            frame.pendingCalls.push_back (record);
            return 0;
        }
    }
    return QueueProgramEnd() != 0 ? 1 : -1;
}

int LineParseCls::QueueProgramEnd()
{
    bool stop = false;
    if (! live)
        StartFromLine (false, stop);

    if (commandConsumer != nullptr)
    {
        CmdQueueCls::Record record = MakeRecord (MotionCmd::End);
        record->line = frames.GetCount() > 0 ? frames.GetFirst()->currentLine : mainLine;
        cmdQueue.Push (std::move (record));
    }
    return 0;
}

} // namespace Interpreter
