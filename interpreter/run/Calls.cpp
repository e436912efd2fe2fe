#include "core/TextConvert.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/run/LineParse.h"

namespace Interpreter
{

namespace
{

constexpr int mostFrames = 101; // open before a call

std::wstring FolderOf (const std::wstring& path)
{
    size_t end = path.find_last_of (L"/\\");
    return path.substr (0, end);
}

void SetLocal (ContextCls::Data& frame, const std::string& name, double value)
{
    frame.locals.SetValue (name, true, true, -1, false, value);
}

// Under their numbers, and under the letters of the words that gave them.
void SetArguments (ContextCls::Data& frame, const std::vector<double>& arguments)
{
    for (size_t i = 0; i < arguments.size(); i++)
    {
        SetLocal (frame, std::to_string (i + 1), arguments[i]);
        if (std::isfinite (arguments[i]) && i < argumentCount)
            SetLocal (frame, argumentNames[i] + std::string ("value"), arguments[i]);
    }
}

// A program that waited for its call brings its own.
void SetArguments (ContextCls::Data& frame, const SubsCls::Data& record)
{
    for (size_t i = 0; i < record.values.size(); i++)
        if (std::isfinite (record.values[i]))
            SetLocal (frame, std::to_string (i + 1), record.values[i]);
    for (const auto& [name, value] : record.namedArguments)
        SetLocal (frame, name, value);
}

int CallKindOf (OWordKind kind)
{
    switch (kind)
    {
        case OWordKind::Exec: return SubsCls::CalledByExec;
        case OWordKind::SubprogramCall: return SubsCls::CalledByNumber;
        case OWordKind::ShapesLoadCall: return SubsCls::CalledForShapes;
        default: return SubsCls::CalledByCall;
    }
}

} // namespace

// Where a called program is looked for, in this order; the first record wins. A built-in program means its own helpers,
// whatever the main program has defined under their names.
SubsCls::Data* LineParseCls::FindProgram (const OWordLine& call)
{
    SubsCls::Data* record = nullptr;
    auto found = [&record] (SubsCls::Data* candidate)
    {
        if (candidate != nullptr && candidate->kind != SubsCls::NoProgram)
            record = candidate;
        return record != nullptr;
    };
    const auto* caller = frames.GetCurrent()->subroutine;
    auto defined = [&] (int kind) { return (caller == nullptr || ! caller->builtIn) && found (subs.Find (call.key, kind)); };
    auto inFolders = [&] (const std::wstring& extension)
    { return found (subs.FindOrLoadFile (call.key, extension)) || found (subs.FindOrLoadFile (call.name, extension)); };
    auto numbered = [&]
    {
        return (call.number > 999 && found (subs.FindOrLoadNumberedFile (call.number, L".gcode"))) || inFolders (L".gcode") ||
               (call.number >= 1 && found (AddBuiltInProgram (call.number)));
    };

    switch (call.kind)
    {
        case OWordKind::Exec:
            found (subs.FindOrLoadFile (call.key, {}, program != nullptr ? FolderOf (program->GetName()) : std::wstring())) ||
                numbered();
            break;
        case OWordKind::SubprogramCall: defined (SubsCls::MainNumber) || numbered(); break;
        case OWordKind::ShapesLoadCall: defined (SubsCls::MainNumber) || inFolders (L".data"); break;
        default:
            found (frames.GetCurrent()->localSubs.Find (call.key, SubsCls::LocalSub)) || defined (SubsCls::MainSub) ||
                inFolders (L".sub");
    }
    // M98 calls only programs of the owner. A built-in one of the same number may measure, and push the cutter into the part.
    const bool isM98 = words.mCodes[MGroupProgram] == 98;
    return isM98 && record != nullptr && record->builtIn ? nullptr : record;
}

int LineParseCls::ExecCall (const OWordLine& call, int repeat, const std::vector<double>* arguments, SubsCls::Data* record)
{
    if (frames.GetCount() > mostFrames)
        return Fail ("ExecCall", "O-word 'call' has too many levels ('%s')", call.key.c_str());
    bool keepsMotionMode = record != nullptr && record->callKind == SubsCls::CalledByMCode && record->code < 100;
    if (record == nullptr)
    {
        record = FindProgram (call);
        if (record == nullptr)
            return Fail ("ExecCall", "Subprocedure '%s' does not exists", call.name.c_str());
        if (record->kind >= SubsCls::MainSub)
            record->callKind = CallKindOf (call.kind);
        const bool isBuiltIn = record->program != nullptr && record->program->GetName().empty();
        keepsMotionMode = isBuiltIn && record->kind == SubsCls::OwnProgram;
    }
    if (keepsMotionMode)
        record->motionMode = modalState->motionMode; // the caller's next words go on with it
    if (record->kind == SubsCls::BadFile)
        return Fail ("ExecCall", "%s ('%s')", record->error.c_str(), call.name.c_str());
    if (record->kind == SubsCls::EmptyFile)
    {
        frames.NextLine(); // called and returned
        return 0;
    }

    // A called subroutine begins at its sub line, the others with their first one.
    skipTarget = call.kind == OWordKind::Call ? call.key : std::string();
    auto* block = blocks.Push (call.key, call.kind, record->startLine);
    block->remaining = repeat > 0 ? repeat - 1 : 0;
    block->afterProgramEnd = record->afterProgramEnd;

    const auto& caller = *frames.GetCurrent();
    auto& frame = *frames.Push (call.key, record, record->program, record->startLine);
    frame.calledByM98 = call.kind == OWordKind::SubprogramCall && arguments == nullptr;
    if (! record->builtIn)
        for (const auto& [subKey, sub] : caller.localSubs.GetDefinitions())
            frame.localSubs.Add (subKey, SubsCls::LocalSub, sub->program, sub->startLine);

    if (call.kind == OWordKind::ShapesLoadCall)
    {
        inShapesCall = true;
        record->code = 62; // runs again with its words when the shapes are recorded
        record->values = *arguments;
    }
    else if (arguments != nullptr)
        SetArguments (frame, *arguments);
    else
        SetArguments (frame, *record);
    if (record->restoresModes)
    {
        frame.savedState = std::make_shared<const ModalValues> (*modalState);
        frame.autoRestore = true;
    }
    return 0;
}

SubsCls::Data* LineParseCls::AddBuiltInProgram (int number)
{
    auto programText = number < 1000 ? services.GetDefaultSubprogram (number) : std::string();
    return programText.empty() ? nullptr : AddTextProgram ("o" + std::to_string (number), programText);
}

// ---- The end of a called program ----

int LineParseCls::ExecEnd_Exec (const std::string& key, bool isEndSub)
{
    if (frames.GetCount() <= 1)
        return Fail ("ExecEnd_Exec", "Unexpected");
    auto& frame = *frames.GetCurrent();
    auto* block = blocks.GetTop();
    if (isEndSub)
    {
        if (block == nullptr || block->kind != OWordKind::Call || block->name != key)
            return Fail ("ExecEnd_Exec", "Unexpected O-word '%s' ('%s')", "endsub", key.c_str());
    }
    else
    {
        auto isProgram = [] (const OWordBlock* b) { return b->kind == OWordKind::SubprogramCall || b->kind == OWordKind::Exec; };
        if (block == nullptr || ! isProgram (block))
            block = blocks.Find (frame.name);
        if (block == nullptr || (! isProgram (block) && block->kind != OWordKind::ShapesLoadCall))
            return Fail ("ExecEnd_Exec", "Unexpected O-word '%s' ('%s')", "M99", frame.name.c_str());
        while (blocks.GetTop() != block)
            blocks.Pop();
    }

    auto* record = frame.subroutine;
    const bool ownText = record != nullptr && record->kind == SubsCls::OwnProgram;
    const bool repeats = ! HitsLoopLimit (block->count) && block->remaining > 0;
    if (frame.autoRestore && RestoreFrameState (frame) != 0)
        return 1;
    if (repeats)
    {
        block->remaining--;
        block->count++;
        // The line after the start line comes next. That is the O-number's line, which a program file need not have.
        frame.currentLine = ownText ? -1 : block->line;
        frame.started = ! ownText;
        return 0;
    }

    if (record != nullptr)
    {
        if (record->resetProgramState)
            programState = 0;
        if (record->motionMode >= 0)
            modalState->motionMode = record->motionMode;
        if (record->callKind == SubsCls::CalledByMCode && record->code == 6)
            EndToolChange();
        if (block->kind == OWordKind::ShapesLoadCall && record->callKind == SubsCls::CalledForShapes && record->code > 0)
        {
            resumeCode = record->code;
            resumeWords = record->values;
        }
    }
    blocks.Pop();
    frames.Pop();
    if (record != nullptr && record->temporary)
        subs.Remove (record);
    return 0;
}

int LineParseCls::RestoreFrameState (ContextCls::Data& frame)
{
    if (frame.savedState == nullptr)
        return Fail ("ExecEnd_Exec", "Modal state can not be restored");
    if (RestoreModalStateSet (*frame.savedState) != 0)
        return Trace ("ExecEnd_Exec");
    frame.autoRestore = false;
    restoreState = frame.savedState;
    const auto* record = frame.subroutine;
    if (record != nullptr && record->kind == SubsCls::OwnProgram && record->callKind == SubsCls::CalledByCycle)
        modalState->motionMode = frame.savedState->motionMode;
    return 0;
}

/** Leaves all subroutines. True when a saved state is being restored, its commands one a line. */
bool LineParseCls::UnwindFrames()
{
    bool restored = false;
    for (int i = 0; i < frames.GetCount(); ++i)
    {
        ContextCls::Data* frame = frames.GetItem (i);
        if (! frame->autoRestore)
            continue;

        frame->autoRestore = false;
        if (frame->savedState == nullptr)
            break;
        RestoreModalStateSet (*frame->savedState);
        restoreState = frame->savedState;
        restored = true;
        break;
    }
    LeaveFrames();
    return restored;
}

void LineParseCls::LeaveFrames()
{
    while (frames.GetCount() > 1)
    {
        SubsCls::Data* sub = frames.GetCurrent()->subroutine;
        frames.Pop();
        if (sub != nullptr && sub->temporary)
            subs.Remove (sub);
    }
}

} // namespace Interpreter
