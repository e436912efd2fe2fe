#include "automation/python/ScriptRun.h"

namespace
{
thread_local std::shared_ptr<ScriptRun> ofThread;
std::shared_ptr<ScriptRun> latest; // guarded by Python's lock
}

ScriptRun& ScriptRun::Current()
{
    if (ofThread == nullptr)
        ofThread = latest;
    return *ofThread;
}

bool ScriptRun::IsOfThisThread()
{
    return ofThread != nullptr;
}

ScriptRun::Scope::Scope (std::shared_ptr<ScriptRun> run) : previous (std::exchange (ofThread, run))
{
    latest = std::move (run);
}

ScriptRun::Scope::~Scope()
{
    ofThread = std::move (previous);
}

bool ScriptRun::MayStart()
{
    const std::lock_guard<std::mutex> guard (lock);
    permission.GoOn();
    return permission.IsValid();
}

bool ScriptRun::IsStopped() const
{
    const std::lock_guard<std::mutex> guard (lock);
    return calls == 0 && ! permission.IsValid();
}

ScriptRun::CallScope::CallScope (ScriptRun& run)
    : run (run), permission (
                     [&run]
                     {
                         const std::lock_guard<std::mutex> guard (run.lock);
                         ++run.calls;
                         run.permission.GoOn(); // it asks for this by itself
                         return run.permission;
                     }()),
      giveUp (run.mustEnd)
{
}

ScriptRun::CallScope::~CallScope()
{
    const std::lock_guard<std::mutex> guard (run.lock);
    --run.calls;
    run.permission = permission;
}
