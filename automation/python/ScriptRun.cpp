#include "automation/python/ScriptRun.h"

#include <fstream>
#include <limits>
#include <sstream>
#include <unistd.h>

namespace
{
thread_local std::shared_ptr<ScriptRun> ofThread;
std::shared_ptr<ScriptRun> latest; // guarded by Python's lock
}

/** Seconds since this thread was started, a tick more at the most. */
static double getThreadAge()
{
    constexpr int fieldsBetween = 19; // the state follows the name, which may hold anything
    std::ifstream file ("/proc/thread-self/stat");
    std::string text;
    std::getline (file, text);
    std::istringstream fields (text.substr (text.rfind (')') + 1));
    for (int i = 0; i < fieldsBetween; ++i)
        fields >> text;
    double ticks = 0.0;
    fields >> ticks;
    return Clock::MillisecondsWithSleep() / 1000.0 - ticks / double (sysconf (_SC_CLK_TCK));
}

ScriptRun& ScriptRun::Current()
{
    constexpr double tick = 0.01; // s
    if (ofThread != nullptr)
        return *ofThread;
    ofThread = latest;
    const double started = Clock::Seconds() - getThreadAge();
    if (started + tick < latest->began)
    {
        ofThread = std::make_shared<ScriptRun> (latest->mustEnd);
        ofThread->permission = Permission::For (std::numeric_limits<double>::infinity(), started);
    }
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
