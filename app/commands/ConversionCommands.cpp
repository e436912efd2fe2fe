/*
 * Runs converters that fill the program or write it to a file, each start being handed in as a
 * function. An import clears the program, starts its worker and ends in ImportEnded, which passes
 * the lines on to the program's own loading. An export notes its target, and ExportEnded enters it
 * in the recent files. Both ends arrive through EndSignal, which brings them to the message
 * thread. The flag importing and the thread count keep an export from starting beside other work.
 */
#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/commands/HostCallback.h"
#include "app/core/Globals.h"
#include "app/core/Scripting.h"
#include "core/Clock.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"

// Converters write the program, or read it, on a thread of their own. What they signal at the end is the same for all.
namespace
{
enum Result
{
    Done = 0,
    Failed = 1, // any other value counts as this
    Aborted = 2
};

Interpreter::ProgramCls& program()
{
    return *Globals().program;
}
}

// A call from another thread queues the same call for the message thread, and only that second
// pass reaches the method behind ended. The signal object must outlive the queued call, which
// holds its bare address. Without a user interface the end is dropped.
void CommandsCls::EndSignal::Signal (int value)
{
    if (! juce::MessageManager::getInstance()->isThisTheMessageThread())
    {
        juce::MessageManager::callAsync ([this, value] { Signal (value); });
        return;
    }
    if (Globals().uiUp && Globals().commands != nullptr)
        ((*Globals().commands).*ended) (value);
}

bool CommandsCls::ImportProgram (const StartConverter& start)
{
    if (! CanLoad())
        return false;
    ClearProgram();
    // Set before the start, so that it already holds while the converter is being started; the
    // result then replaces it, and a refused start leaves it false.
    importing = true;
    importing = start (&threadHandler, &importSignal);
    return importing || LoadRefused();
}

void CommandsCls::ImportEnded (int result)
{
    importing = false;
    auto& lines = program().lines;
    // The order matters: Load is tried only after a complete import with at least one line and no
    // run in progress. Once it has begun, openSignal reports the rest.
    if (result == Done && ! IsControllerRunning() && lines.GetLineCount() > 0 &&
        program().Load (&threadHandler, &openSignal, Globals().GetToolPath(), true, true))
        return;

    // Copied before LoadRefused, so that nothing done there can change the text.
    const auto reason = juceStringFromStdString (program().loadErrors.GetText (true));
    // Half a drawing must not stand there, ready to start.
    LoadRefused();
    // A finished import that could not be loaded tells the host 0 and shows no message here. A
    // failed or aborted one tells -1 and goes on to the warning.
    tellHost (result == Done ? 0 : -1);
    if (result == Done)
        return;
    const char* text = result == Aborted ? "Operation is aborted!" : "Error in import!";
    Globals().ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate (text),
                           reason.isNotEmpty() ? reason : Translate (text));
}

bool CommandsCls::ImportPythonScript (const juce::File& file, const juce::String& code)
{
    const auto& python = Globals().python;
    if (! file.existsAsFile() || ! python->IsAvailable())
        return false;
    // The captures by reference hold, because ImportProgram calls this before it returns. The name
    // is set in here since ImportProgram clears the program first. Given code runs instead of the
    // file's text, yet the file must exist.
    return ImportProgram (
        [&] (Kestrovan::ThreadHandler* handler, Kestrovan::SignalCallback* signal)
        {
            program().lines.SetName (toWide (file.getFullPathName()));
            return code.isNotEmpty() ? python->RunFromStringThread (code, file, handler, signal)
                                     : python->RunFromFileThread (file, {}, handler, signal);
        });
}

// Beside all else: the program stays.
bool CommandsCls::file_RunPythonScript()
{
    juce::String extension, filter;
    const juce::File file (ShowFileDialog (FilePython, {}, false, extension, filter));
    // With neither handler nor signal, ImportEnded is not called for this script and EndWorkers
    // doesn't wait for it.
    return Globals().python->RunFromFileThread (file, {}, nullptr, nullptr);
}

bool CommandsCls::ExportProgram (const juce::File& target, const StartConverter& start)
{
    if (target == juce::File())
        return true; // nowhere to write to
    if (IsControllerRunning() || importing || threadHandler.GetThreadCount() != 0 || ! Globals().IsProgramLoaded())
        return false;
    // Kept in a member, as the signal at the end carries only a number.
    exportTarget = target;
    return start (&threadHandler, &exportSignal);
}

void CommandsCls::ExportEnded (int result)
{
    if (result == Done)
        UpdateRecentFiles (toWide (exportTarget.getFullPathName()));
    else if (result != Aborted)
        Globals().ShowMessageTranslated (juce::MessageBoxIconType::WarningIcon, {}, "Error saving file.");
}

// They write into the program, which goes after them.
void CommandsCls::EndWorkers()
{
    constexpr double patience = 5;
    // Asks again every 10 ms, for at most 5 s, so a worker that doesn't stop can't hold up the end
    // forever.
    for (const double end = Clock::Seconds() + patience; threadHandler.GetThreadCount() != 0 && Clock::Seconds() < end;)
    {
        threadHandler.Abort();
        Clock::Sleep (10);
    }
    importing = false;
}
