#pragma once

#include "app/core/Scripting.h"
#include "automation/python/PythonLibrary.h"
#include "core/MessageThread.h"
#include "core/Permission.h"

#include <juce_events/juce_events.h>

#include <memory>

/**
    One script that runs. From its start to its end it has one permission, shared by its threads and all that work for it: after a
    stop that the script hasn't made itself it starts nothing, until the operator answers one of its questions by OK.
*/
class ScriptRun
{
public:
    ScriptRun (std::function<bool()> mustEnd, std::shared_ptr<Permission> permission)
        : mustEnd (std::move (mustEnd)), permission (std::move (permission))
    {
    }

    /** From now on a thread belongs to the run of the thread that starts it. */
    static bool FollowThreads();
    /** The run that this thread belongs to. A thread that a library has made itself belongs to the last run. */
    static ScriptRun& Current();
    static bool IsOfThisThread();

    /** While one lives, its thread belongs to the run. */
    class Scope
    {
    public:
        explicit Scope (std::shared_ptr<ScriptRun> run);
        ~Scope();
        Scope (const Scope&) = delete;
        Scope& operator= (const Scope&) = delete;

    private:
        const Permission::Scope permission; // also for what it calls past the modules
        std::shared_ptr<ScriptRun> previous;
    };

    /** Calls the function without Python's lock: other scripts go on meanwhile. */
    template <typename Function>
    auto Call (Function function)
    {
        const PythonUnlock others;
        const Permission::Scope scope (permission);
        const MessageThread::GiveUpWhen giveUp (mustEnd);
        return function();
    }

    /** A stop has come that the script hasn't made itself. Any thread. */
    bool IsStopped() const { return ! permission->Holds(); }

    // These two are the script's until it has ended.
    ScriptResultStruct result;
    bool done = false; // without an error
    juce::WaitableEvent ended{true};

private:
    const std::function<bool()> mustEnd;
    const std::shared_ptr<Permission> permission;
};
