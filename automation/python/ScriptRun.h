#pragma once

#include "app/core/Scripting.h"
#include "automation/python/PythonLibrary.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "core/Permission.h"

#include <juce_events/juce_events.h>

#include <mutex>

/**
    One script that runs, as the operations know it that it calls. It works under a permission of its own: what it wants to start
    after a stop that it didn't ask for itself begins nothing, until somebody answers one of its dialogs.
*/
class ScriptRun
{
public:
    explicit ScriptRun (std::function<bool()> mustEnd) : mustEnd (std::move (mustEnd)) { permission.GoOn(); }

    /** From now on a thread belongs to the run of the thread that starts it. */
    static bool FollowThreads();
    /** The one that this thread belongs to. */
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
        std::shared_ptr<ScriptRun> previous;
    };

    /** Does what a script calls while other scripts go on. */
    template <typename Function>
    auto Call (Function function)
    {
        const PythonUnlock others;
        CallScope scope (*this);
        return function();
    }

    /** Before whatever may move the machine. False: a stop has come that the script didn't ask for. */
    bool MayStart();
    /** A stop has come that the script didn't ask for. Any thread. */
    bool IsStopped() const;

    // These two are the script's until it has ended.
    ScriptResultStruct result;
    bool done = false; // without an error
    juce::WaitableEvent ended{true};

private:
    class CallScope
    {
    public:
        explicit CallScope (ScriptRun& run);
        ~CallScope();

    private:
        ScriptRun& run;
        Permission permission;
        const Permission::Scope scope{permission};
        const MessageThread::GiveUpWhen giveUp;
    };

    const std::function<bool()> mustEnd;
    const double began = Clock::Seconds();
    mutable std::mutex lock; // guards the rest
    Permission permission = Permission::Current();
    int calls = 0; // that go on: whether a stop is the script's own shows at their end
};
