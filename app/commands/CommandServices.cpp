/*
 * Helpers that the commands share: progress of worker threads, questions about the controller's
 * condition, access to script files and the transfer of a coordinate argument. The controller
 * questions build on one another, from connected through valid version to running and ready for a
 * command. Script files lie in the profile's Scripts folder and are named after an M number, an O
 * number or a command's path.
 */
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/Clock.h"
#include "core/FileWorker.h"
#include "core/Files.h"
#include "core/ReplaceFile.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

// A worker's first report locks the user interface, its last one unlocks it; in between the display follows now and then.
bool CommandsCls::CommandThreadHandler::ThreadProgress (std::thread::id thread, double progress)
{
    // Static, hence shared by the threads that report, and atomic for that reason.
    static std::atomic<double> lastShown{0.0};
    const double now = Clock::Milliseconds();
    // 0 and values from 100 up always pass; values between pass if more than 200 ms have gone by
    // since the last one shown. After a 10 shown at 1000 ms, a 20 at 1100 ms is dropped and a 30
    // at 1250 ms is shown. Negative values are not shown.
    if (progress >= 100.0 || progress == 0.0 || (progress > 0.0 && now - lastShown > 200.0))
    {
        if (progress > 0.0)
            lastShown = now;
        // Lock and progress display are changed on the message thread only, so other threads post
        // the call.
        if (juce::MessageManager::getInstance()->isThisTheMessageThread())
            ThreadProgress_INT (progress);
        else
            juce::MessageManager::callAsync ([this, progress] { ThreadProgress_INT (progress); });
    }
    return ThreadHandler::ThreadProgress (thread, progress);
}

void CommandsCls::CommandThreadHandler::ThreadProgress_INT (double progress)
{
    Globals().SetProgress (std::max (0.0, progress));
    // 100 still keeps the lock; it takes a report of 0 to release it.
    Globals().SetLock (progress > 0.0);
}

bool CommandsCls::IsControllerInitialized() const
{
    return Globals().machineState->IsInitialized();
}

bool CommandsCls::IsControllerReady() const
{
    return IsControllerInitialized() && Globals().machineState->IsVersionValid();
}

bool CommandsCls::IsControllerRunning() const
{
    // An idle engine is not enough: moves may still wait in the controller's buffer.
    return IsControllerReady() && (! Globals().motionEngine->IsRunIdle() || ! Globals().machineState->IsBufferEmpty());
}

bool CommandsCls::IsControllerReadyForCommand() const
{
    // Relies on the order of the abort states: those after Stopped refuse commands.
    if (! IsControllerReady() || Globals().motionEngine->GetAbortState() > RunStateCls::Stopped)
        return false;
    return ! IsControllerRunning() || Globals().motionEngine->IsReadyForCommand();
}

juce::File CommandsCls::GetScriptFileM (int number)
{
    return Globals().GetProfileFolder().getChildFile ("Scripts/M" + juce::String (number) + ".gcode");
}

juce::File CommandsCls::GetScriptFileO (int number)
{
    return Globals().GetProfileFolder().getChildFile ("Scripts/o" + juce::String (number) + ".gcode");
}

juce::File CommandsCls::GetScriptFile (const CommandItemStruct* item)
{
    // Without a command this is an empty File, which does not exist, so LoadScriptText gives an
    // empty text for it.
    return item != nullptr ? Globals().GetProfileFolder().getChildFile ("Scripts/" + MakeLegalFileName (*item) + ".gcode")
                           : juce::File();
}

juce::String CommandsCls::LoadScriptText (const juce::File& file)
{
    return file.existsAsFile() ? loadText (file) : juce::String();
}

juce::String CommandsCls::LoadPressedScript (const juce::File& file, bool& answered)
{
    constexpr double patience = 500; // ms
    // Shared with the reader, which may still be writing to it when the wait has run out. The text
    // is read only if the reader has answered in time.
    const auto text = std::make_shared<juce::String>();
    FileWorker reader;
    reader.Add ([=] { *text = LoadScriptText (file); });
    answered = reader.Wait (patience);
    if (! answered)
        Globals().PostWarning (Translate ("Unable to open file") + "\n" + file.getFullPathName());
    return answered ? *text : juce::String();
}

bool CommandsCls::SaveScriptText (const juce::File& file, const juce::String& text, bool overwrite)
{
    // An existing file that may not be overwritten counts as success and stays as it is.
    if (! overwrite && file.existsAsFile())
        return true;
    if (! file.getParentDirectory().createDirectory())
        return false;
    // Line ends are made uniform: "a\nb" is written as "a\r\nb".
    const auto lines = juce::StringArray::fromLines (text).joinIntoString ("\r\n");
    return replaceFile (file.getFullPathName().toStdString(), lines.toStdString());
}

bool CommandsCls::OpenScriptInEditor (const juce::File& file)
{
    return file.existsAsFile() && OpenWithDesktop (file.getFullPathName());
}

bool CommandsCls::OpenWithDesktop (const juce::String& fileOrAddress)
{
    // An argument list, so that no character of the name means anything to a shell.
    juce::ChildProcess desktop;
    // With flags of 0 no output is captured. True says that xdg-open was started, not that it
    // opened anything.
    return desktop.start (juce::StringArray{"xdg-open", fileOrAddress}, 0);
}

bool CommandsCls::IsScriptEditKeyDown (bool& shift)
{
    // Asks for the keys held at this moment, not those noted with the last event.
    const auto keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    shift = keys.isShiftDown();
    return keys.isCtrlDown() && keys.isAltDown();
}

bool CommandsCls::IsEditGesture()
{
    bool shift = false;
    return ! Globals().hostedMode && IsScriptEditKeyDown (shift);
}

void CommandsCls::SetCoordinateArgument (const CommandArgsStruct* args)
{
    if (args == nullptr || args->kind != CommandArgsStruct::IndexValue)
        return;
    auto& globals = Globals();
    // Both records are emptied first, so that no axis of an earlier command stays enabled. Index 2
    // with value 5 then sets element 2 to 5 and its enable mark to 1.
    globals.coord = globals.coordEnabled = POSITION();
    if (args->integer >= 0 && args->integer <= 8)
    {
        globals.coord[unsigned (args->integer)] = args->value;
        globals.coordEnabled[unsigned (args->integer)] = 1.0;
    }
    else if (args->integer == 9)
    {
        globals.coordRotation = args->value;
        globals.coordRotationEnabled = true;
    }
}
