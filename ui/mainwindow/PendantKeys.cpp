/*
 * Turns key words from a handwheel pendant into actions. Press looks the key up in the bindings
 * that Load has filled, and falls back to a built-in command if there is none or the windows
 * aren't ready for it. Stop expressions and commands are dealt with within Press, while other
 * scripts go to one worker thread so that the pendant's thread isn't held up. The bindings are
 * shared between threads under a lock, and each is reference counted, so a reload can't pull one
 * away from a running script.
 */
#include "ui/mainwindow/PendantKeys.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/Scripting.h"
#include "core/Permission.h"
#include "core/TextConvert.h"
#include "ui/mainwindow/ToolbarLine.h"

namespace
{
using namespace Command;

CommandID getOwnCommand (int keyWord)
{
    // A key pressed with the function key arrives one byte higher: 3 is pauseOrGoOn, 0x300 is
    // stop.
    constexpr int withFunction = 0x100;
    struct Row
    {
        int keyWord;
        CommandID work, system; // by what the buttons of the positions set: the work position or the coordinate system
    };
    static const Row rows[] = {{1, emergencyStop, emergencyStop},
                               {2, start, start},
                               {3, pauseOrGoOn, pauseOrGoOn},
                               {3 * withFunction, stop, stop},
                               {4, workOffsetToZero, systemOffsetToZero},
                               {5, workXYToZero, systemXYToZero},
                               {6, workZToZero, systemZToZero},
                               {7, flood, flood},
                               {7 * withFunction, mist, mist},
                               {8, measureWorkHeight, measureSystemHeight},
                               {9, measureToolLength, measureToolLength},
                               {10, moveXYToZero, moveXYToZero},
                               {10 * withFunction, home, home},
                               {11, spindle, spindle}};
    const auto* row =
        std::find_if (std::begin (rows), std::end (rows), [=] (const Row& each) { return each.keyWord == keyWord; });
    if (row == std::end (rows))
        return 0;
    const int mode = Settings().uiPositionWorkBtnMode;
    // Rows with the same command twice don't depend on the setting. For the others, key 4 gives
    // workOffsetToZero in mode 1, systemOffsetToZero in mode 2, and 0, no command, in any other
    // mode.
    if (row->work == row->system)
        return row->work;
    return mode == 1 ? row->work : mode == 2 ? row->system : 0;
}

void run (const ToolbarButtonStruct& entry)
{
    auto& globals = Globals();
    if (entry.kind == ToolbarExpression)
    {
        double result = 0.0;
        // The expression is run for its effects; the result is dropped.
        globals.evaluator->Evaluate (entry.code, result);
    }
    else if (entry.kind == ToolbarPlugin)
        globals.plugins->Call (entry.code, entry.val, entry.param);
    else if (entry.kind == ToolbarPython || entry.kind == ToolbarPythonThread)
        globals.python->Run (juceStringFromStdString (entry.code), entry.kind == ToolbarPythonThread, nullptr);
}
}

PendantKeys::~PendantKeys()
{
    End();
}

void PendantKeys::End()
{
    // A timeout of -1 makes JUCE wait until the script returns instead of killing the thread, so
    // this can block.
    worker.stopThread (-1);
}

void PendantKeys::Load (const juce::File& file)
{
    ToolbarEntries entries;
    loadToolbarFile (file, entries);
    // Taken after the file has been read, so a key press never waits for the disk.
    const std::lock_guard<std::mutex> guard (lock);
    bindings.clear();
    for (auto& entry : entries)
        if (entry->num > 0)
            bindings[entry->num] = std::move (entry);
}

// Returns a shared reference, or null for an unbound key, so the lock needn't be held while the
// binding is used.
PendantKeys::Binding PendantKeys::Find (int keyWord)
{
    const std::lock_guard<std::mutex> guard (lock);
    const auto found = bindings.find (keyWord);
    return found != bindings.end() ? found->second : nullptr;
}

void PendantKeys::Press (int keyWord, bool late)
{
    auto& commands = *Globals().commands;
    const auto bound = Find (keyWord);
    // Stays 0 for scripts, which lets the later branches tell a bound command from a bound script.
    const CommandID boundCommand = bound != nullptr && bound->kind == ToolbarCommand ? bound->id : 0;
    // While the windows can't run what the key is bound to, the key does what is printed on it.
    const bool isBound = bound != nullptr && (isStop (boundCommand) || Globals().IsUIReady());
    const CommandID command = isBound ? boundCommand : getOwnCommand (keyWord);

    // Tested ahead of the fallback, so a key bound to a stop expression works even while the
    // windows aren't ready.
    if (const auto stop = bound != nullptr ? getStopExpression (bound->kind, bound->code) : std::string(); ! stop.empty())
    {
        // Has to be created before the Stop below, because the late case relies on this permission
        // being the older one.
        const Permission pressed;
        if (late)
            Permission::Stop(); // then the expression may stop, but release nothing
        const Permission::Scope scope (pressed);
        runStopExpression (stop);
    }
    else if (late)
        commands.RunStop (command);
    else if (command != 0)
        commands.ExecutePressed (command);
    else if (isBound)
        commands.ExecutePressed (
            [this, bound]
            {
                // A second script key is ignored, not queued, while one is running. This also
                // keeps the worker's function from being replaced while the thread is using it.
                if (IsWorking())
                    return 0;
                // Captures the permission that holds at the press, and the worker puts it in force
                // on its own thread, so a stop in between still counts for the script.
                worker.work = [bound, asked = Permission::Current()]
                {
                    const Permission::Scope scope (asked);
                    run (*bound);
                };
                worker.startThread();
                return 1;
            });
}
