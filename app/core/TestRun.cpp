/*
 * Checks a program without running it on the message thread. TestFile and TestCode only differ in
 * how they load the lines; TestLineList then creates the ProgramCheck through the message thread
 * and runs it by way of runBeside. There the calling message thread goes on dispatching while it
 * waits, and UntilLeaving tells the check when the application is closing.
 */
#include "app/core/Globals.h"
#include "app/core/ProgramCheck.h"
#include "core/MessageThread.h"
#include "core/Permission.h"
#include "core/StringList.h"
#include "core/TextConvert.h"
#include "core/ThreadHandler.h"

#include <future>

namespace
{
struct UntilLeaving : Kestrovan::ThreadHandler
{
    bool ThreadProgress (std::thread::id, double) override
    {
        const auto* manager = juce::MessageManager::getInstanceWithoutCreating();
        return ! MessageThread::MustGiveUp() && manager != nullptr && ! manager->hasStopMessageBeenSent();
    }
};

// The message thread leaves the work to another one: the window and its stop buttons go on answering.
int runBeside (const std::function<int()>& work)
{
    auto& manager = *juce::MessageManager::getInstance();
    if (! manager.isThisTheMessageThread())
        return work();
    const Permission::Scope newForEachPress;
    auto result = std::async (std::launch::async, work);
    // The work holds references to the caller's variables, so this must not return before it has
    // ended. An exception from the work comes out of get().
    while (result.wait_for (std::chrono::milliseconds (1)) != std::future_status::ready)
        manager.runDispatchLoopUntil (5);
    return result.get();
}
}

bool MyGlobalsCls::TestLineList (Interpreter::LineListCls& lines, int& line, std::string& error)
{
    line = 0;
    const auto check = MessageThread::Ask ([] { return std::make_shared<ProgramCheck> (true); }).value_or (nullptr);
    if (check == nullptr)
        return false;
    UntilLeaving handler;
    if (runBeside ([&] { return check->Run (lines, handler); }) == Interpreter::InterpEnd)
        return true;
    check->errors.GetLine (line);
    ++line;
    error = check->errors.GetText (false);
    return false;
}

bool MyGlobalsCls::TestFile (const juce::String& path, int& line, std::string& error)
{
    Interpreter::LineListCls lines;
    if (lines.LoadFile (toWide (path)) < 0)
    {
        line = 0;
        error = lines.GetLoadError();
        return false;
    }
    return TestLineList (lines, line, error);
}

bool MyGlobalsCls::TestCode (const std::string& text, int& line, std::string& error)
{
    Interpreter::LineListCls lines;
    lines.LoadLinesUtf8 (Kestrovan::StringList (text), {});
    return TestLineList (lines, line, error);
}
