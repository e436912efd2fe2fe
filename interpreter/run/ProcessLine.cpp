/*
 * Carries out the words of a line that call programs, return from them or save and restore modes.
 * ProcessLine sends macro calls, M98, G6.2 H1 and M99 to their own methods; other lines with M
 * codes go through QueueMCodePrograms, which takes out the codes that have a program and queues
 * those programs on the frame. When programs must run before the motion, the rest of the line
 * waits and ResumeKeptLine takes it up again afterwards. Words are cleared as they are used, so
 * what is still set is what remains to be done.
 */
#include "core/StringUtils.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/read/Numbers.h"
#include "interpreter/run/LineParse.h"
#include "interpreter/state/ProgramModes.h"

namespace Interpreter
{

namespace
{

// M5 stops the spindle after the motion of its line, but first when the line has none or changes the tool.
bool StopsSpindleFirst (const LineWordsStruct& words)
{
    // With G1 and M5 alone this is false and the stop waits for the motion; with M5 and M6 it is
    // true.
    const int motion = words.gCodes[GroupMotion];
    return motion < 0 || motion == 800 || words.mCodes[MGroupTool] == 6;
}

} // namespace

int LineParseCls::ProcessLine()
{
    if (CheckLine() != 0)
        return Trace ("ProcessLine");
    const int motion = words.gCodes[GroupMotion];
    // Calls are handled before the other M codes because they take the words of the line as their
    // own arguments.
    if (words.gCodes[GroupMacroCall] >= 0 || words.mCodes[MGroupProgram] == 98)
        return CallSubprogram();
    if (motion == 62 && ! words.H.present)
        return Fail ("ProcessLine", "Command '%s' without required '%s' word", "G06.2", "H");
    // Any other H passes on to the rest of this method as an ordinary line.
    if (motion == 62 && std::round (words.H.value) == 1.0)
        return CallShapes();
    if (words.mCodes[MGroupProgram] == 99)
        return ReturnFromSubprogram();

    bool queued = false;
    if (words.mCount > 0)
    {
        if (inShapesCall)
            return Fail ("ProcessLine", "Command '%s' can not be used here", "M");
        // Programs are queued only when the frame has none waiting, so those of one line are not
        // added twice.
        if (frames.GetCurrent()->pendingCalls.empty() && QueueMCodePrograms (queued) != 0)
            return 1;
        // The frame must not advance yet: M70 to M73 and the motion of this line come after the
        // queued programs, by way of ResumeKeptLine.
        if (restAfterCalls)
            return 0;
        if (ExecStateWords() != 0)
            return 1;
        if (queued)
            return 0; // the programs advance the line when they return
        int& flow = words.mCodes[MGroupProgram];
        if (flow == 2 || flow == 30)
        {
            // A live run ends here with -1. While lines are skipped the code is only noted in
            // skippedEndLine, and the frame moves on, so that a start line behind an M2 can still
            // be reached.
            flow = -1;
            endRequested = live;
            if (live)
                return -1;
            skippedEndLine = mainLine;
        }
    }
    frames.NextLine();
    return 0;
}

// ---- Calls ----

std::vector<double> LineParseCls::GetArguments() const
{
    std::vector<double> arguments;
    for (int i = 1; i <= argumentCount; i++)
        arguments.push_back (GetArgument (i));
    return arguments;
}

// G65 and M98.
int LineParseCls::CallSubprogram()
{
    const bool isMacro = words.gCodes[GroupMacroCall] >= 0;
    if (inShapesCall)
        return Fail ("ProcessLine", "Command '%s' can not be used here", isMacro ? "MACRO" : "M98");
    int number = 0, repeat = 0;
    // G65 accepts L0, M98 needs at least L1. Without an L word, repeat stays 0 for both.
    const double lowestRepeat = isMacro ? 0.0 : 1.0;
    // The negated comparison also refuses NaN, which a plain "less than 1" would let through.
    if (! words.P.present || ! (words.P.value >= 1.0) || ! RoundToInt (words.P.value, number))
        return Fail ("ProcessLine", "Invalid number %s", "P");
    if (words.L.present && (! (words.L.value >= lowestRepeat) || ! RoundToInt (words.L.value, repeat)))
        return Fail ("ProcessLine", "Invalid number %s", "L");

    // The arguments are read before ClearLetters removes the words they come from.
    const auto arguments = GetArguments();
    if (isMacro)
    {
        words.gCodes[GroupMacroCall] = -1;
        ClearLetters (argumentWords);
    }
    else
        ClearLetters ("PL");
    return CallNumber (OWordKind::SubprogramCall, number, repeat, isMacro ? &arguments : nullptr);
}

int LineParseCls::CallNumber (OWordKind kind, int number, int repeat, const std::vector<double>* arguments)
{
    oWordKind = kind;
    // Number 100 gives the key "o100" and, for messages, the name "O100".
    const auto key = "o" + std::to_string (number);
    return ExecCall ({kind, toUpperCopy (key), key, number}, repeat, arguments) != 0 ? Trace ("ProcessLine") : 0;
}

// G6.2 H1: the moves of the called program are recorded as shapes.
int LineParseCls::CallShapes()
{
    int number = 0;
    if (! words.P.present || ! (words.P.value >= 1.0) || ! RoundToInt (words.P.value, number))
        return Fail ("ProcessLine", "Invalid number %s", "P");
    modalState->ResetShapeState();
    modalState->shapeOffset2 = modalState->PositionToMM (AxisWordsPosition (0.0));
    BeginShape();
    // As with G65, the arguments are taken first; then the motion code and the letters go, so that
    // the line keeps nothing of the call.
    const auto arguments = GetArguments();
    words.gCodes[GroupMotion] = -1;
    ClearLetters (argumentWords);
    return CallNumber (OWordKind::ShapesLoadCall, number, 0, &arguments);
}

// M99. In the main program it starts again from the first line.
int LineParseCls::ReturnFromSubprogram()
{
    if (frames.GetCount() > 1)
    {
        if (ClearLetters ("FSTP") > 0) // CheckLine has refused all others
            return Fail ("ProcessLine", "Command '%s' can not use other words", "M99");
        // Within a called program M99 becomes an end line, so the return takes the same way as the
        // end of the program text.
        words.mCodes[MGroupProgram] = -1;
        itemCount = 0;
        MakeEndLine();
        return 0;
    }
    if (! live)
    {
        skippedEndLine = mainLine;
        if (IsInSubprogram (runStartLine)) // no pass would ever come to it
            return RefuseStartInSubprogram();
    }
    // The jump to the first line leaves open loops and branches behind, and their blocks would
    // otherwise pile up with every restart.
    blocks.Clear();
    words.mCodes[MGroupProgram] = -1;
    // With a loopLimit of 3, restartCount lets three restarts through and the fourth M99 ends the
    // program. A limit of 0 means none.
    if (options.loopLimit > 0 && restartCount >= options.loopLimit)
    {
        loopLimitHits++;
        return -1;
    }
    restartCount++;
    programState = 0;
    frames.GetFirst()->currentLine = 0;
    return 0;
}

// ---- M codes that are programs ----

bool LineParseCls::IsRunning (const SubsCls::Data& record) const
{
    // Frame 0 is the main program, so the search begins with the first called one. An M3 inside
    // the program of M3 is found here, which keeps it from calling itself.
    for (int i = 1; i < frames.GetCount(); i++)
        if (frames.GetItem (i)->subroutine == &record)
            return true;
    return false;
}

// Goes through the M code groups twice, first for programs that run before the motion, then for
// those after it. A code with a program leaves the line and sets queued; one without a program, or
// whose program is already running, stays in the words to be carried out directly. If the first
// round queues something, the second is left for the rest of the line.
int LineParseCls::QueueMCodePrograms (bool& queued)
{
    auto& frame = *frames.GetCurrent();
    const bool stopsFirst = StopsSpindleFirst (words);
    for (bool beforeMotion : {true, false})
    {
        for (int group = MGroupTool; group < mGroupCount; group++)
        {
            int& code = words.mCodes[group];
            const bool runsBeforeMotion = group >= MGroupTool && group <= MGroupEnables && (code != 5 || stopsFirst);
            if (code < 0 || runsBeforeMotion != beforeMotion)
                continue;
            // This is tested before the program is looked for, so it holds for a tool change
            // without a program too.
            if (code == 6 && modalState->toolCompMode != 0) // the moves of a tool change don't belong to the contour
                return Fail ("ProcessLine", "Tool compensation can not be used with %s", "M6");
            if (code == 6 && modalState->toolUnknown && FeedsMachine() && ! IsIn (SubsCls::CalledByMCode, 6))
                return Fail ("ProcessLine", "%s", unknownToolText);
            SubsCls::Data* record = nullptr;
            if (FindMCodeProgram (code, record) != 0)
                return 1;
            if (record == nullptr || IsRunning (*record))
                continue;
            PrepareMCodeProgram (*record, code);
            if (lineIsRest) // its first programs have moved the frame on
                QueueBeforeLine (*record);
            else // M5 before M6
                frame.pendingCalls.insert (code == 5 ? frame.pendingCalls.begin() : frame.pendingCalls.end(), record);
            queued = true;
            // Counting down lets ResumeKeptLine see when no M code is left.
            words.mCount--;
            code = -1;
            if (group == MGroupTool && words.S.present && StartsSpindle (words))
                break; // S is meant for the new tool, so M3 or M4 comes after the change
        }
        if (queued && beforeMotion)
        {
            restAfterCalls = true;
            return 0;
        }
    }
    return 0;
}

// The first file of "m3", "m03", "M3", "M03", else the built-in program.
int LineParseCls::FindMCodeProgram (int code, SubsCls::Data*& record)
{
    const auto digits = std::to_string (code);
    auto* known = subs.FindLoaded ("m" + digits);
    // A NoProgram or EmptyFile entry answers at once, without another look at the files; any other
    // kind is looked up again.
    if (known == nullptr || (known->kind != SubsCls::NoProgram && known->kind != SubsCls::EmptyFile))
    {
        SubsCls::Data* found = nullptr;
        // The prefixes with a zero apply below 10 only: M10 tries "m10" and "M10".
        for (const char* prefix : {"m", "m0", "M", "M0"})
            if (found == nullptr && (code < 10 || prefix[1] == 0))
            {
                found = subs.FindOrLoadFile (prefix + digits, L".gcode");
                if (found != nullptr && found->kind == SubsCls::NoProgram)
                    found = nullptr;
            }
        if (found == nullptr)
        {
            // This entry remembers that there is no file, so a code without a built-in program
            // isn't searched for on each use.
            subs.Add ("m" + digits, SubsCls::NoProgram, nullptr, 0);
            auto builtIn = services.GetDefaultMCodeScript (code);
            if (! builtIn.empty())
                found = AddTextProgram ("m" + digits, builtIn);
        }
        known = found;
    }
    // The record stays null and the result is still 0: the caller then leaves the code in the
    // line.
    if (known == nullptr || known->kind == SubsCls::NoProgram || known->kind == SubsCls::EmptyFile)
        return 0;
    if (known->kind == SubsCls::BadFile)
        return Fail ("ProcessLine", "%s ('%s')", known->error.c_str(), known->name.c_str());
    known->callKind = SubsCls::CalledByMCode;
    known->code = code;
    record = known;
    return 0;
}

// Hands the line's words over to the program as arguments.
void LineParseCls::PrepareMCodeProgram (SubsCls::Data& record, int code)
{
    // The record serves every call of this program, so the arguments of the previous call must go
    // first.
    record.values.clear();
    record.namedArguments.clear();
    // From M100 on, all arguments are handed over, by position and by name. An unset one keeps its
    // place in values but gets no name, so the later ones don't shift.
    if (code >= 100)
    {
        record.values = GetArguments();
        for (int i = 0; i < argumentCount; i++)
            if (std::isfinite (record.values[(size_t) i]))
                record.namedArguments[argumentNames[i] + std::string ("value")] = record.values[(size_t) i];
        ClearLetters ("N*");
        ClearLetters (argumentWords);
        return;
    }
    if (code == 6)
    {
        modalState->toolChangeName = bracketComments.Get (0);
        modalState->ExpandText (modalState->toolChangeName);
    }
    const auto* row = FindMCode (code);
    // A code without a table row hands over P, Q and R: P5 arrives as "pvalue" with 5. Letters
    // that the code doesn't use stay in the line.
    const char* letters = row != nullptr ? row->allowed : "PQR";
    for (const char* letter = letters; *letter != 0; letter++)
        if (const auto& word = *words.Find (*letter); word.present)
            record.namedArguments[(char) tolower (*letter) + std::string ("value")] = word.value;
    ClearLetters (letters);
}

// Puts back the words that waited for the programs before the motion, then queues what still has a
// program and carries out the state words.
int LineParseCls::ResumeKeptLine (ContextCls::Data& frame)
{
    const auto kept = std::move (frame.keptLine);
    words = kept->words;
    bracketComments = kept->bracketComments;
    // The larger kind wins, so a stop from either side is kept: -1 now and 1 in the kept line give
    // 1.
    stopKind = std::max (stopKind, kept->stopKind);
    FetchAgain (kept->lineIndex);
    mainLine = kept->mainLine;
    itemCount = kept->itemCount;
    modalState->feedInverseTime = kept->feedInverseTime;

    // While this is set, QueueMCodePrograms uses QueueBeforeLine, since the frame already stands
    // behind this line. It is cleared before a failure is returned.
    lineIsRest = true;
    bool queued = false;
    int failed = words.mCount > 0 ? QueueMCodePrograms (queued) : 0;
    lineIsRest = false;
    return failed != 0 ? 1 : ExecStateWords();
}

// ---- M70 to M73 ----

int LineParseCls::ExecStateWords()
{
    int& code = words.mCodes[MGroupModalState];
    if (code < 0)
        return 0;
    auto& frame = *frames.GetCurrent();
    // Only the main program of a run with a command consumer may change the state that later runs
    // see.
    const bool storesForLater = commandConsumer != nullptr && storedModalState != nullptr && frames.GetCount() == 1;
    switch (code)
    {
        case 70:
        case 73:
            // The snapshot is a copy, so later mode changes don't reach it. M73 differs from M70
            // only in autoRestore.
            frame.savedState = std::make_shared<const ModalValues> (*modalState);
            frame.autoRestore = code == 73;
            if (storesForLater)
            {
                storedModalState->CopyFrom (modalState, false);
                storedModalState->valid = true;
            }
            break;
        case 71:
            frame.savedState.reset();
            frame.autoRestore = false;
            if (storesForLater)
                storedModalState->valid = false;
            break;
        case 72:
        {
            auto saved = frame.savedState;
            // M72 prefers what this frame has saved; the main program can fall back on the state
            // of an earlier run while that is valid.
            if (saved == nullptr && storesForLater && storedModalState->valid)
                saved = std::make_shared<const ModalValues> (*storedModalState);
            if (saved != nullptr)
            {
                if (RestoreModalStateSet (*saved) != 0)
                    return Trace ("ProcessLine");
                restoreState = saved;
            }
            else if (commandConsumer != nullptr || positionConsumer != nullptr)
                return Fail ("ProcessLine", "Modal state can not be restored");
            break;
        }
        default: return Fail ("ProcessLine", "Unexpected");
    }
    // The code is used up, so a later call on the same words does nothing.
    code = -1;
    return 0;
}

} // namespace Interpreter
