/*
 * Finds the program that a call names and opens a frame for it. FindProgram searches by the kind
 * of O-word and may load a file or a built-in text on the way. ExecCall checks the result, pushes
 * a block and then a frame, and hands over the arguments. The called lines are not run here; they
 * follow from the new frame.
 */
#include "core/StringUtils.h"
#include "core/TextConvert.h"
#include "interpreter/parser/LineParse.h"

namespace Interpreter
{

namespace
{

constexpr int mostFrames = 101; // open before a call
// A letter's place here is its index in the argument vector: index 3 is i, index 6 is d.
constexpr char argumentNames[] = "abcijkdefghlmnopqrstuvwxyz";

std::wstring FolderOf (const std::wstring& path)
{
    size_t end = path.find_last_of (L"/\\");
    return path.substr (0, end);
}

void SetLocal (ContextCls::Data& frame, const std::string& name, double value)
{
    frame.locals.SetValue (name, true, true, -1, false, value);
}

} // namespace

// Where a called program is looked for, in this order; the first record wins. A built-in program means its own helpers,
// whatever the main program has defined under their names.
SubsCls::Data* LineParseCls::FindProgram (const std::string& key, const std::string& nameAsWritten, int number)
{
    SubsCls::Data* record = nullptr;
    // Bad and empty files count as found, so they end the search and ExecCall deals with them,
    // instead of a later place hiding them.
    auto found = [&record] (SubsCls::Data* candidate)
    {
        if (candidate != nullptr && candidate->kind != SubsCls::NoProgram)
            record = candidate;
        return record != nullptr;
    };
    const auto* caller = frames.GetCurrent()->subroutine;
    auto defined = [&] (int kind) { return (caller == nullptr || ! caller->builtIn) && found (subs.Find (key, kind)); };
    auto inFolders = [&] (const std::wstring& extension)
    { return found (subs.FindOrLoadFile (key, extension)) || found (subs.FindOrLoadFile (nameAsWritten, extension)); };
    // A file comes before the built-in program of the same number. From 1000 up there is no
    // built-in one, as AddBuiltInProgram gives null.
    auto numbered = [&]
    {
        return (number > 999 && found (subs.FindOrLoadNumberedFile (number, L".gcode"))) || inFolders (L".gcode") ||
               (number >= 1 && found (AddBuiltInProgram (number)));
    };

    // The chains are run for their effect on record; || stops them at the first hit, so the order
    // of the terms is the order of precedence.
    switch (oWordKind)
    {
        case OWordKind::Exec:
            found (subs.FindOrLoadFile (key, {}, program != nullptr ? FolderOf (program->GetName()) : std::wstring())) ||
                numbered();
            break;
        case OWordKind::SubprogramCall: defined (SubsCls::MainNumber) || numbered(); break;
        case OWordKind::ShapesLoadCall: defined (SubsCls::MainNumber) || inFolders (L".data"); break;
        default:
            found (frames.GetCurrent()->localSubs.Find (key, SubsCls::LocalSub)) || defined (SubsCls::MainSub) ||
                inFolders (L".sub");
    }
    return record;
}

int LineParseCls::ExecCall (const std::string& key, const std::string& nameAsWritten, int number, int repeat,
                            const std::vector<double>* arguments, bool letterNames, SubsCls::Data* record, int code)
{
    // With 101 frames open a call still passes and opens the 102nd; the next one is refused, which
    // ends runaway recursion.
    if (frames.GetCount() > mostFrames)
        return Fail ("ExecCall", "O-word 'call' has too many levels ('%s')", key.c_str());
    const bool isCall =
        oWordKind != OWordKind::Exec && oWordKind != OWordKind::SubprogramCall && oWordKind != OWordKind::ShapesLoadCall;
    const bool isShapes = oWordKind == OWordKind::ShapesLoadCall;
    if (record == nullptr)
    {
        record = FindProgram (key, nameAsWritten, number);
        // This relies on the order of the kinds in SubsCls. A record handed in by the caller skips
        // this block and keeps its callKind.
        if (record != nullptr && record->kind >= SubsCls::MainSub)
            record->callKind = isCall                                   ? SubsCls::CalledByCall
                               : isShapes                               ? SubsCls::CalledForShapes
                               : oWordKind == OWordKind::SubprogramCall ? SubsCls::CalledByNumber
                                                                        : SubsCls::CalledByExec;
        const bool isBuiltIn = record != nullptr && record->program != nullptr && record->program->GetName().empty();
        if (isBuiltIn && record->kind == SubsCls::OwnProgram)
            record->motionMode = modalState->motionMode; // the caller's next words go on with it
    }
    if (record == nullptr)
        return Fail ("ExecCall", "Subprocedure '%s' does not exists", nameAsWritten.c_str());
    if (record->kind == SubsCls::BadFile)
        return Fail ("ExecCall", "%s ('%s')", record->error.c_str(), nameAsWritten.c_str());
    if (record->kind == SubsCls::EmptyFile)
    {
        // No block or frame is pushed for an empty file, so the caller's frame is moved on here.
        frames.NextLine(); // called and returned
        return 0;
    }

    // A called subroutine begins at its sub line, the others with their first one.
    skipTarget = isCall ? key : std::string();
    if (isShapes)
        record->code = code;
    auto* block = blocks.Push (key, isCall ? OWordKind::Call : oWordKind, record->startLine);
    // The pass about to start is not counted: a repeat of 3 leaves 2, while 0 and 1 both leave
    // none.
    block->remaining = repeat > 0 ? repeat - 1 : 0;
    block->afterProgramEnd = record->afterProgramEnd;

    // Taken before Push, since GetCurrent would afterwards give the new frame. It is read again
    // below, so Push must leave open frames in place.
    const auto& caller = *frames.GetCurrent();
    auto& frame = *frames.Push (key, record, record->program, record->startLine);
    if (! record->builtIn)
        for (const auto& [subKey, sub] : caller.localSubs.GetDefinitions())
            frame.localSubs.Add (subKey, SubsCls::LocalSub, sub->program, sub->startLine);

    // Arguments of a shapes call stay in the record and do not become locals of the frame.
    if (isShapes)
    {
        inShapesCall = true;
        if (arguments != nullptr)
            record->values = *arguments;
    }
    else if (arguments != nullptr)
        for (size_t i = 0; i < arguments->size(); i++)
        {
            // Argument i becomes the local i + 1, finite or not; the letter name is set for finite
            // values alone. With letterNames, a 5 at index 3 gives both "4" and "ivalue".
            double value = (*arguments)[i];
            SetLocal (frame, std::to_string (i + 1), value);
            if (letterNames && std::isfinite (value) && i < strlen (argumentNames))
                SetLocal (frame, argumentNames[i] + std::string ("value"), value);
        }
    else
    {
        // Here a value that is not finite leaves no local at all, but keeps its place: 1, NaN, 3
        // sets "1" and "3".
        for (size_t i = 0; i < record->values.size(); i++)
            if (std::isfinite (record->values[i]))
                SetLocal (frame, std::to_string (i + 1), record->values[i]);
        for (const auto& [name, value] : record->namedArguments)
            SetLocal (frame, name, value);
    }
    return 0;
}

SubsCls::Data* LineParseCls::AddTextProgram (const std::string& key, const std::string& programText)
{
    auto lines = std::make_unique<LineListCls>();
    lines->LoadLinesUtf8 (Kestrovan::StringList (programText), {});
    // The earlier record of this key has to go before the new one is added, so that a lookup meets
    // the new text.
    subs.Remove (subs.FindLoaded (key));
    auto* record = subs.AddOwn (key, std::move (lines));
    record->builtIn = true;
    return record;
}

SubsCls::Data* LineParseCls::AddBuiltInProgram (int number)
{
    // An empty text means that there is no such program; the null lets the search in FindProgram
    // fail.
    auto programText = number < 1000 ? services.GetDefaultSubprogram (number) : std::string();
    return programText.empty() ? nullptr : AddTextProgram ("o" + std::to_string (number), programText);
}

} // namespace Interpreter
