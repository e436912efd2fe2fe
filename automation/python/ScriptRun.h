#pragma once

#include "app/core/Scripting.h"
#include "automation/python/PythonLibrary.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "core/Permission.h"
#include "motion/engine/JogDevice.h"

#include <juce_events/juce_events.h>

#include <memory>

/**
    One script that runs, as the operations know it that it calls. It works under a permission of its own: what it wants to start
    after a stop that it didn't ask for itself begins nothing, until somebody answers one of its dialogs. What its threads ask
   for, and the scripts that it waits for, it has asked for itself.
*/
class ScriptRun
{
public:
    ScriptRun (std::function<bool()> mustEnd, const Permission& permission)
        : mustEnd (std::move (mustEnd)), permission (std::make_shared<Permission> (permission))
    {
    }

    /** From now on a thread belongs to the run of the thread that starts it. */
    static bool FollowThreads();
    /** The one that this thread belongs to. */
    static ScriptRun& Current();
    static bool IsOfThisThread();
    static void LetThreadBelongTo (std::shared_ptr<ScriptRun> run); // null: to none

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
        auto part = Permission::OfPart (permission);
        const Permission::Scope scope (part);
        const JogSender sender ("script"); // one for all: they come and go
        const MessageThread::GiveUpWhen giveUp (mustEnd);
        return function();
    }

    /** A stop has come that the script didn't ask for. Any thread. */
    bool IsStopped() const { return ! permission->IsValid(); }
    /** Whoever has waited for the script goes on. */
    void Leave() { Permission::Leave (*permission); }

    // These two are the script's until it has ended.
    ScriptResultStruct result;
    bool done = false; // without an error
    juce::WaitableEvent ended{true};

private:
    const std::function<bool()> mustEnd;
    const double began = Clock::Seconds();
    const std::shared_ptr<Permission> permission; // of all its threads
};
