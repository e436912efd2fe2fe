#include "automation/python/ScriptRun.h"

#include <fstream>
#include <limits>
#include <map>
#include <sstream>
#include <unistd.h>

namespace
{
thread_local std::shared_ptr<ScriptRun> ofThread;

// Guarded by Python's lock.
std::shared_ptr<ScriptRun> latest;
std::map<int, std::shared_ptr<ScriptRun>> starting; // of threads that haven't begun yet
int lastThread = 0;

PyObject* noteRun (PyObject*, PyObject*)
{
    ScriptRun::Current();
    starting[++lastThread] = ofThread;
    return py.PyLong_FromLong (lastThread);
}

PyObject* takeRun (PyObject*, PyObject* arguments)
{
    int thread = 0;
    if (py.PyArg_ParseTuple (arguments, "i", &thread) == 0)
        return nullptr;
    if (auto begun = starting.extract (thread))
        ScriptRun::LetThreadBelongTo (std::move (begun.mapped()));
    return PythonRef::Share (py._Py_NoneStruct).Release();
}

PyMethodDef functions[] = {
    {"noteRun", noteRun, METH_VARARGS, nullptr}, {"takeRun", takeRun, METH_VARARGS, nullptr}, {nullptr, nullptr, 0, nullptr}};

// All threads that Python starts come out of these, whoever asks for them.
constexpr const char* followThreads = R"(
import _thread, threading

def _follow (start):
    def begin (function, *arguments, **options):
        thread = noteRun()
        def run (*given, **named):
            takeRun (thread)
            return function (*given, **named)
        return start (run, *arguments, **options)
    return begin

for _module, _prefix in ((_thread, ""), (threading, "_")):
    for _name in ("start_new_thread", "start_new", "start_joinable_thread"):
        if hasattr (_module, _prefix + _name):
            setattr (_module, _prefix + _name, _follow (getattr (_module, _prefix + _name)))
)";
}

// Seconds since this thread was started, a tick more at the most.
static double getThreadAge()
{
    constexpr int fieldsBetween = 19; // the state and others follow the name, which may hold anything
    std::ifstream file ("/proc/thread-self/stat");
    std::string text;
    if (! std::getline (file, text))
        return 0.0;
    std::istringstream fields (text.substr (text.rfind (')') + 1));
    for (int i = 0; i < fieldsBetween; ++i)
        fields >> text;
    double ticks = 0.0;
    fields >> ticks;
    return Clock::MillisecondsWithSleep() / 1000.0 - ticks / double (sysconf (_SC_CLK_TCK));
}

bool ScriptRun::FollowThreads()
{
    auto* module = py.PyImport_AddModule ("kestrovan_int");
    if (module == nullptr || py.PyModule_AddFunctions (module, functions) != 0)
        return false;
    auto* names = py.PyModule_GetDict (module);
    return bool (PythonRef (py.PyRun_StringFlags (followThreads, Py_file_input, names, names, nullptr)));
}

/** Threads that a library has made itself belong to the last run, but know no more than when they were started. */
ScriptRun& ScriptRun::Current()
{
    constexpr double tick = 0.01; // s
    if (ofThread != nullptr)
        return *ofThread;
    auto run = latest;
    if (const double started = Clock::Seconds() - getThreadAge(); started + tick < latest->began)
        run = std::make_shared<ScriptRun> (latest->mustEnd, Permission::For (std::numeric_limits<double>::infinity(), started));
    LetThreadBelongTo (run);
    return *ofThread;
}

void ScriptRun::LetThreadBelongTo (std::shared_ptr<ScriptRun> run)
{
    Permission::SetScript (run != nullptr ? run->permission : nullptr);
    ofThread = std::move (run);
}

bool ScriptRun::IsOfThisThread()
{
    return ofThread != nullptr;
}

ScriptRun::Scope::Scope (std::shared_ptr<ScriptRun> run) : previous (ofThread)
{
    latest = run;
    LetThreadBelongTo (std::move (run));
}

ScriptRun::Scope::~Scope()
{
    LetThreadBelongTo (std::move (previous));
}
