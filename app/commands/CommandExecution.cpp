/*
 * Runs commands by number and keeps their enabled and checked states up to date. Names and MDI
 * text are first turned into a number on the message thread; then ExecuteIfEnabled refreshes the
 * command's state and calls the function of its table row if it is enabled. ExecuteCommand goes to
 * the table without that check. RunCommand serves callers that wait for an answer and lets
 * runAtOnce try first. Requests for a refresh are gathered by a timer that repeats until a full
 * evaluation succeeds.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/CommandTable.h"
#include "app/commands/StopAtOnce.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "core/MessageThread.h"
#include "core/TextConvert.h"
#include "machine/Transform.h"

// One evaluation follows a burst of requests, and waits while the user interface is not ready.
class CommandsCls::RefreshTimerCls : public juce::Timer
{
public:
    explicit RefreshTimerCls (CommandsCls& owner) : commands (owner) {}
    // Stopped while the object is still whole, so that no callback reaches a half destroyed one.
    ~RefreshTimerCls() override { stopTimer(); }

    void timerCallback() override
    {
        // A stop must never wait for a box to be closed, nor for an expression.
        if (Globals().IsUIReady() && Globals().stateManager->RunAlone ([this] { commands.RefreshAll(); }))
            stopTimer();
        else
            commands.RefreshStopCommands();
    }

private:
    CommandsCls& commands;
};

CommandsCls::CommandsCls()
    : userCommands (std::make_unique<UserDefinedCodeCls>()), userGenerators (std::make_unique<UserDefinedGenCls>()),
      refreshTimer (std::make_unique<RefreshTimerCls> (*this))
{
}

// Defined here because the unique_ptr members need complete types, and RefreshTimerCls is complete
// only in this file.
CommandsCls::~CommandsCls() = default;

int CommandsCls::ExecuteCommand (CommandID id, CommandArgsStruct* args)
{
    return CommandSwitch (id, args);
}

int CommandsCls::CommandSwitch (CommandID id, CommandArgsStruct* args)
{
    const auto* row = findCommandRow (id);
    // Unknown numbers and rows without a function give 0, which callers read as not done.
    return row != nullptr && row->run != nullptr ? row->run (*this, id, args) : 0;
}

void CommandsCls::ExecuteCommandASync (CommandID id, CommandArgsStruct* args, bool* result, juce::WaitableEvent* done)
{
    ExecuteLater ([id] (CommandsCls&) { return id; }, args, result, done);
}

void CommandsCls::ExecCommandFromNameASync (const std::wstring& name, CommandArgsStruct* args, bool* result,
                                            juce::WaitableEvent* done)
{
    // The name is copied into the function, because the lookup may run after the caller's string
    // is gone.
    ExecuteLater ([name] (CommandsCls& commands) { return commands.GetCommandIdFromName (name); }, args, result, done);
}

void CommandsCls::ExecCommandFromNameASync (const std::string& name, CommandArgsStruct* args, bool* result,
                                            juce::WaitableEvent* done)
{
    ExecCommandFromNameASync (utf8ToWide (name), args, result, done);
}

void CommandsCls::ExecCommandFromMDIASync (const std::wstring& text, CommandArgsStruct* args, bool* result,
                                           juce::WaitableEvent* done)
{
    ExecuteLater ([text] (CommandsCls& commands) { return commands.GetCommandIdFromMdi (text); }, args, result, done);
}

void CommandsCls::ExecCommandFromMDIASync (const std::string& text, CommandArgsStruct* args, bool* result,
                                           juce::WaitableEvent* done)
{
    ExecCommandFromMDIASync (utf8ToWide (text), args, result, done);
}

void CommandsCls::ExecuteLater (std::function<CommandID (CommandsCls&)> find, CommandArgsStruct* args, bool* result,
                                juce::WaitableEvent* done)
{
    // The shared pointer takes ownership of args and deletes them with the last copy of the
    // function, even if it is never run. result and done are not owned and must stay valid until
    // the command has finished.
    const auto execute = [this, find, result, done, owned = std::shared_ptr<CommandArgsStruct> (args)]
    {
        ExecuteIfEnabled (find (*this), owned.get(), result);
        if (done != nullptr)
            done->signal();
    };
    // On the message thread the command runs at once: a caller waiting there for done would block
    // the very thread that has to signal it. If posting fails, done is still signalled so that
    // nobody waits forever, and result stays unwritten.
    if (juce::MessageManager::getInstance()->isThisTheMessageThread())
        execute();
    else if (! juce::MessageManager::callAsync (execute) && done != nullptr)
        done->signal();
}

bool CommandsCls::RunCommand (CommandID id, const CommandArgsStruct* args, const std::function<bool()>& stop)
{
    // The command gets its own copy of the arguments, since the wait can end through stop while
    // the request still holds them.
    auto own = args != nullptr ? std::make_shared<CommandArgsStruct> (*args) : nullptr;
    // An empty answer means that the command has to go to the message thread. An answer of false
    // is final and is returned as it is.
    if (const auto done = runAtOnce (id, own.get()))
        return *done;
    return MessageThread::Ask (
               [this, id, own]
               {
                   bool result = false;
                   ExecuteIfEnabled (id, own.get(), &result);
                   return result;
               },
               stop)
        .value_or (false);
}

bool CommandsCls::ExecuteIfEnabled (CommandID id, CommandArgsStruct* args, bool* result)
{
    auto* item = GetCommand (id);
    // result is not written on this path, so callers set it to false beforehand.
    if (item == nullptr || id <= 0)
        return false;
    // While the user interface is not up, the enabled flag counts as it was last set.
    if (Globals().uiUp)
        UpdateCommandStates (id, id);
    const bool done = item->enabled && ExecuteCommand (id, args) != 0;
    if (result != nullptr)
        *result = done;
    return done;
}

int CommandsCls::RefreshCommands (int first, int last)
{
    return Globals().uiUp ? UpdateCommandStates (first, last) : 0;
}

int CommandsCls::RefreshCommand (CommandID id)
{
    return RefreshCommands (id, id);
}

bool CommandsCls::RefreshAll()
{
    if (! Globals().uiUp)
        return false;
    // 0 for both ends stands for the whole range of commands.
    UpdateCommandStates (0, 0);
    RefreshButtons (0);
    return true;
}

void CommandsCls::RefreshStopCommands()
{
    for (const CommandID id : {Command::emergencyStop, Command::stop, Command::mist, Command::flood, Command::spindle})
    {
        RefreshCommand (id);
        RefreshButtons (id);
    }
}

void CommandsCls::RefreshButtons (CommandID id)
{
    if (auto* ui = Globals().userInterface.load())
        ui->RefreshToolbars (id);
}

void CommandsCls::RequestRefresh()
{
    // Starting a running timer begins its interval anew: requests at 0, 40 and 80 ms lead to one
    // evaluation at about 180 ms.
    if (Globals().uiUp)
        refreshTimer->startTimer (100);
}

// A timer that still runs when the toolkit goes would never run again after the next start.
void CommandsCls::CancelRefresh()
{
    refreshTimer->stopTimer();
}
