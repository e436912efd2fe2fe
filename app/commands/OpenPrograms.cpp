/*
 * Opens, interprets again, closes and exports the one program that can be loaded, and keeps the
 * list of recent files. The methods that open a program first ask CanLoad, then clear the old
 * program and start the load with the thread handler and the signal they share. ProgramLoaded
 * deals with the outcome by the program's status: it informs the window and the host and reports
 * errors. OpenFileByExtension chooses between settings, a converter and plain G-code, and
 * OpenForOperator puts the password question for settings in front of it.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/commands/HostCallback.h"
#include "app/commands/ImportFormats.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "app/core/SlowFiles.h"
#include "core/Permission.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "view3d/Vertices.h"

#include <malloc.h>

namespace
{
// This bit in the value given to ProgramLoaded marks a mere redraw: the host is not told, and a
// failure leaves the program in place.
constexpr int keepProgram = Interpreter::ProgramCls::SignalRedraw;

Interpreter::ProgramCls& program()
{
    return *Globals().program;
}

bool isText (const CommandArgsStruct* args)
{
    return args != nullptr && args->kind == CommandArgsStruct::Text && ! args->text.empty();
}

// Files that the application makes for itself, which the recent files leave out.
bool isOwnFile (const juce::String& path)
{
    const auto profile = Globals().GetProfileFolder();
    return path.startsWith (juce::File::getSpecialLocation (juce::File::tempDirectory).getFullPathName()) ||
           path.startsWith (profile.getChildFile ("UserGen").getFullPathName()) ||
           path.startsWith (profile.getChildFile ("UserCmd").getFullPathName()) ||
           path.startsWith (profile.getChildFile ("Samples").getFullPathName());
}
}

void CommandsCls::ProgramChanged (bool loaded)
{
    if (auto* ui = Globals().userInterface.load())
        ui->ProgramChanged (loaded);
    RequestRefresh();
    Globals().RefreshWindow();
}

void CommandsCls::ClearToolPath()
{
    if (auto& vertices = Globals().vertices)
        vertices->Clear();
}

void tellHost (int lines)
{
    // Loaded once into a local, so the pointer that was tested is the one that is called.
    if (auto* callback = Globals().openCB.load())
        callback (lines);
}

// One program is loaded at a time, and never while the machine works on one.
bool CommandsCls::CanLoad()
{
    if (! Globals().uiUp || IsControllerRunning())
        return false;
    // A worker thread, a load and a running import each block a new load. Only this refusal
    // refreshes the window; the one above returns without a sign.
    if (threadHandler.GetThreadCount() == 0 && ! program().IsLoading() && ! importing)
        return true;
    ProgramChanged (true);
    return false;
}

void CommandsCls::ClearProgram()
{
    constexpr long large = 1000000;
    // Has to be counted before Clear, which empties the lines.
    const bool isLarge = program().lines.GetLineCount() > large;
    ClearToolPath();
    program().Clear();
    changedInEditor = false;
    // The allocator keeps most of the memory. Giving it back takes a while: never do that while the machine moves.
    if (isLarge && ! IsControllerRunning())
        std::thread ([] { malloc_trim (0); }).detach();
    Globals().RefreshWindow(); // a long one takes its time to come
}

// A program can't be loaded, and the one before it was closed for it: none is left.
bool CommandsCls::LoadRefused()
{
    ClearProgram();
    ProgramChanged (true);
    return false;
}

bool CommandsCls::OpenProgramFile (const juce::File& file)
{
    if (! CanLoad())
        return false;
    // The old program goes before the file is looked for, so a missing file leaves no program at
    // all.
    ClearProgram();
    if (! mayExist (file))
        return LoadRefused();
    return program().LoadFromFile (&threadHandler, &openSignal, Globals().GetToolPath(), true, toWide (file.getFullPathName()));
}

bool CommandsCls::OpenCode (const juce::String& text)
{
    auto lines = juce::StringArray::fromLines (text);
    // Empty lines are dropped, lines of blanks stay: "G0 X1", an empty line and "M30" become two
    // lines. If nothing is left, the size is 0 and OpenProgramBuffer refuses it.
    lines.removeEmptyStrings (false);
    const auto code = lines.joinIntoString ("\n").toStdString();
    return OpenProgramBuffer (code.data(), code.size(), {}, 0);
}

// A source other than 0 means that the text comes from the editor and counts as not yet saved.
bool CommandsCls::OpenProgramBuffer (const void* data, size_t size, const juce::String& name, int source)
{
    if (! CanLoad())
        return false;
    if (size == 0)
        return LoadRefused();
    ClearProgram();
    // Must follow ClearProgram, which resets the flag.
    changedInEditor = source != 0;
    return program().LoadFromText (&threadHandler, &openSignal, Globals().GetToolPath(), true, static_cast<const char*> (data),
                                   size, toWide (name), source != 0);
}

bool CommandsCls::OpenProgramLineList (const Interpreter::LineListCls* lines)
{
    if (! CanLoad())
        return false;
    if (lines == nullptr || lines->GetLineCount() == 0)
        return LoadRefused();
    // The list handed in must not be the program's own, as its lines are gone after this call.
    ClearProgram();
    return program().LoadFromLineList (&threadHandler, &openSignal, Globals().GetToolPath(), true, lines);
}

// Interprets the lines already there again. Unlike the opening methods it clears only the tool
// path, never the lines. While something else is loading it touches neither and just refreshes the
// window.
bool CommandsCls::ReinterpretProgram (bool reset)
{
    if (! Globals().uiUp || IsControllerRunning())
        return false;
    const bool free = threadHandler.GetThreadCount() == 0 && ! program().IsLoading() && ! importing;
    if (free)
        ClearToolPath();
    if (free && ! Globals().IsLocked() && (Globals().IsProgramLoaded() || Globals().HasProgramLines()))
        return program().Load (&threadHandler, &openSignal, Globals().GetToolPath(), true, reset);
    ProgramChanged (true);
    return false;
}

bool CommandsCls::RedrawProgram()
{
    return ReinterpretProgram (false);
}

bool CommandsCls::CloseProgram()
{
    // A running machine keeps its program: nothing is closed, though the result is true.
    if (IsControllerRunning())
        return true;
    if (program().IsLoading() || importing)
    {
        // Its signal empties the program.
        threadHandler.Abort();
        return true;
    }
    if (threadHandler.GetThreadCount() != 0)
        return false;
    // Used here for its effect, clearing and telling the window; the host then hears of 0 lines.
    LoadRefused();
    tellHost (0);
    return true;
}

void CommandsCls::ProgramLoaded (int value)
{
    auto& globals = Globals();
    const bool keep = (value & keepProgram) != 0;
    // Puts the program, the window and the host in their final state before the message is shown.
    // After a redraw the program stays and only the tool path goes.
    const auto fail = [&] (const juce::String& title, const juce::String& text)
    {
        ClearToolPath();
        if (! keep)
            program().Clear();
        ProgramChanged (true);
        if (! keep)
            tellHost (-1);
        globals.PrintNewLine (false);
        globals.Print (title, true);
        globals.ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate (title), text);
    };

    switch (program().GetStatus())
    {
        case 0:
        // Both values count as loaded.
        case -1:
        {
            // Programs without a name get no further than UpdateRecentFiles, which ignores an
            // empty path.
            if (program().size > 0)
                UpdateRecentFiles (program().GetName());
            const auto& summary = program().summary;
            // clang-format off
            const std::pair<const char*, int> counters[] = {
                {"ToolCompError", summary.toolCompErrors}, {"LineLimitCount", summary.lineLimitCount}, {"LoopLimitCount", summary.loopLimitCount}};
            for (const auto& [name, count] : counters)
                if (count != 0)
                    globals.Print (Translate ("Warning") + ": " + name + "=" + juce::String (count), true);
            ProgramChanged (true);
            if (! keep)
                tellHost (program().lineCount);
            if (! keep && summary.unknownLengthLine >= 0)
            {
                const auto text = Translate ("The tool table has no length for a tool of this program. It is taken as 0.") + " Line " + juce::String (summary.unknownLengthLine + 1);
                globals.PrintNewLine (false);
                globals.Print (text, true);
                globals.ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate ("Warning"), text);
            }
            // Failed tool compensation is reported, but the program stays loaded and the host has
            // already been given its line count.
            if (summary.toolCompErrors != 0)
            {
                globals.PrintNewLine (false);
                globals.Print ("Error in G-Code!", true);
                globals.Print (Translate ("Tool compensation failed.") + " Line " + juce::String (summary.toolCompErrorLine + 1), true);
                globals.ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate ("Error in G-Code!"), Translate ("Tool compensation failed."));
            }
            // clang-format on
            break;
        }
        case 1:
        {
            const auto text = juceStringFromStdString (globals.PrintGCodeError (program().loadErrors));
            fail ("Error in G-Code!", text.isNotEmpty() ? text : Translate ("Unknown error!"));
            break;
        }
        // An aborted load ends here, including one that CloseProgram has aborted: the program is
        // emptied and the host gets -1.
        case 2: fail ("Operation is aborted!", Translate ("Operation is aborted!")); break;
        default: break;
    }
}

void CommandsCls::ShowRecentFiles()
{
    const auto& recent = Globals().recentFiles;
    for (int i = 0; i < std::min (100, recent.size()); ++i)
        SetCommandText (Command::firstRecentFile + i, recent[i]);
}

void CommandsCls::UpdateRecentFiles (const std::wstring& name)
{
    // The list is only changed on the message thread. Other threads post the call with a copy of
    // the name.
    if (! juce::MessageManager::getInstance()->isThisTheMessageThread())
    {
        juce::MessageManager::callAsync ([this, name] { UpdateRecentFiles (name); });
        return;
    }
    const juce::String path (name.c_str());
    if (path.isEmpty() || isOwnFile (path))
        return;
    auto& recent = Globals().recentFiles;
    // Removing before inserting moves a known file to the front instead of listing it twice.
    recent.removeString (path);
    recent.insert (0, path);
    // The count may exceed what is there, as JUCE clips the range. With a limit of 10 and 11
    // entries, the one at index 10 goes.
    recent.removeRange (Settings().fileRecentSize, recent.size());
    ShowRecentFiles();

    auto& last = Settings().fileLastOpen;
    std::fill (std::begin (last), std::end (last), L'\0');
    // One element fewer than the array holds, so the zero from the fill above ends the name even
    // when it is cut.
    name.copy (last, std::size (last) - 1);
}

bool CommandsCls::OpenRecentFile (int index)
{
    auto& recent = Globals().recentFiles;
    if (IsControllerRunning() || index < 0 || index >= recent.size())
        return false;
    // getChildFile returns an absolute path as it is; a relative one is looked for in the profile
    // folder.
    const auto file = Globals().GetProfileFolder().getChildFile (recent[index]);
    bool shift = false;
    if (! IsScriptEditKeyDown (shift) && mayExist (file))
        return OpenForOperator (file);

    // Reached when the key is held down or the file is not there: the entry leaves the list and
    // nothing is opened.
    recent.remove (index);
    ShowRecentFiles();
    RequestRefresh();
    return false;
}

bool CommandsCls::RunGenerator (int index)
{
    const auto* entry = userGenerators->GetItem (index);
    if (IsControllerRunning() || entry == nullptr || ! entry->file.existsAsFile() || ! IsOpenableFile (entry->file))
        return false;
    const bool opened = OpenFileByExtension (entry->file, entry->exec);
    // A failure with no thread at work clears the previous program. With a thread still running,
    // the program is left alone.
    if (! opened && threadHandler.GetThreadCount() == 0)
        LoadRefused();
    return opened;
}

bool CommandsCls::OpenFileByExtension (const juce::File& file, const juce::String& text)
{
    if (! Globals().uiUp || IsControllerRunning())
        return false;
    const auto type = GetFileTypeOfFile (file);
    if (type == FileSettings)
        return ApplySettingsFile (file, true);
    if (const auto* format = findImportFormat (type))
        return format->open != nullptr && format->open (file, text);
    return OpenProgramFile (file);
}

bool CommandsCls::OpenFile (const juce::File& file)
{
    return ! IsControllerRunning() && mayExist (file) && OpenFileByExtension (file, {});
}

bool CommandsCls::MayReplaceSettings()
{
    auto* ui = Globals().userInterface.load();
    // Without a window nobody can be asked for the password, so the answer is no.
    return ui != nullptr && ui->AskSettingsPassword();
}

bool CommandsCls::OpenForOperator (const juce::File& file)
{
    // The password is asked for only when the file holds settings.
    return (GetFileTypeOfFile (file) != FileSettings || MayReplaceSettings()) && OpenFileByExtension (file, {});
}

bool CommandsCls::file_Close()
{
    return CloseProgram();
}

bool CommandsCls::file_Open()
{
    if (IsControllerRunning())
        return false;
    juce::String extension, filter;
    const auto path = ShowFileDialog (FileAny, {}, false, extension, filter);
    // The machine is checked again, since it may have started while the dialog was open.
    return path.isNotEmpty() && ! IsControllerRunning() && mayExist (juce::File (path)) && OpenForOperator (juce::File (path));
}

bool CommandsCls::file_ImportGCode()
{
    if (IsControllerRunning())
        return false;
    juce::String extension, filter;
    const auto path = ShowFileDialog (FileGCode, {}, false, extension, filter);
    // The file is read as G-code whatever its extension, past the choice of a converter.
    return path.isNotEmpty() && mayExist (juce::File (path)) && OpenProgramFile (juce::File (path));
}

bool CommandsCls::file_OpenLastFile()
{
    if (IsControllerRunning() || Globals().recentFiles.isEmpty())
        return false;
    const auto file = Globals().GetProfileFolder().getChildFile (Globals().recentFiles[0]);
    return IsOpenableFile (file) && mayExist (file) && OpenFileByExtension (file, {});
}

bool CommandsCls::file_OpenFile (CommandArgsStruct* args)
{
    if (IsControllerRunning() || ! isText (args))
        return false;
    const auto file = Globals().GetProfileFolder().getChildFile (juceStringFromStdString (args->text));
    return mayExist (file) && OpenFileByExtension (file, {});
}

bool CommandsCls::file_OpenCode (CommandArgsStruct* args)
{
    return ! IsControllerRunning() && isText (args) && OpenCode (juceStringFromStdString (args->text));
}

// The shutdown stops the machine first.
bool CommandsCls::file_Exit()
{
    if (updatingFirmware)
        return false;
    juce::JUCEApplicationBase::quit();
    // If a box was open in this command, the toolkit would wait for the mouse before it reads the request to quit.
    const Permission::Scope newForEachPress;
    juce::MessageManager::getInstance()->runDispatchLoopUntil (0);
    return true;
}

bool CommandsCls::SelectLanguage (int index)
{
    Globals().SetLanguage (index);
    return true;
}

bool CommandsCls::file_ExportGCode()
{
    if (IsControllerRunning())
        return false;
    if (! Globals().IsProgramLoaded())
    {
        RequestRefresh();
        return false;
    }
    // The name of a drawing belongs to the drawing.
    juce::File open (juce::String (program().GetName().c_str()));
    // Otherwise the export would suggest overwriting the source: if .dxf is an import format,
    // part.dxf is offered as part.nc.
    if (findImportFormat (GetFileTypeOfFile (open)) != nullptr)
        open = open.withFileExtension (".nc");
    juce::String extension, filter;
    const auto path = ShowFileDialog (FileGCode, open, true, extension, filter);
    return path.isNotEmpty() && ExportGCode (juce::File (path));
}

bool CommandsCls::ExportGCode (const juce::File& file)
{
    if (IsControllerRunning() || threadHandler.GetThreadCount() != 0 || file == juce::File())
        return false;
    const int size = program().lines.SaveFile (toWide (file.getFullPathName()));
    if (size < 0)
        Globals().ShowMessageTranslated (juce::MessageBoxIconType::WarningIcon, {}, "Error saving file.");
    // Only a save that wrote something clears the flag. Size 0 shows no message, but returns false
    // and leaves the program marked as changed.
    changedInEditor = changedInEditor && size <= 0;
    return size > 0;
}

// True means that the current program may be replaced or closed.
bool CommandsCls::MayLoseProgram()
{
    if (! changedInEditor || ! Globals().IsProgramLoaded())
        return true;
    const Permission::Scope newForEachPress;
    enum
    {
        // The order matches JUCE's results: 0 for cancel, 1 for the first button and 2 for the
        // second.
        Cancel,
        Save,
        Discard
    };
    const int answer = juce::AlertWindow::showYesNoCancelBox (
        juce::MessageBoxIconType::QuestionIcon, Translate ("The program was changed in the editor."), Translate ("Save it?"),
        Translate ("Save"), Translate ("Discard"), Translate ("Cancel"));
    // Save counts only if the export succeeds, so cancelling its file dialog keeps the program
    // too.
    return answer == Discard || (answer == Save && file_ExportGCode());
}
