#include "automation/python/ScriptRun.h"

namespace
{
using Run = std::shared_ptr<ScriptRun>;

thread_local Run ofThread;
Run latest; // guarded by Python's lock

Run& runOf (PyObject* capsule)
{
    return *static_cast<Run*> (py.PyCapsule_GetPointer (capsule, nullptr));
}

PyObject* getRun (PyObject*, PyObject*)
{
    ScriptRun::Current();
    return py.PyCapsule_New (new Run (ofThread), nullptr, [] (PyObject* capsule) { delete &runOf (capsule); });
}

PyObject* joinRun (PyObject*, PyObject* arguments)
{
    ofThread = runOf (py.PyTuple_GetItem (arguments, 0));
    return PythonRef::Share (py._Py_NoneStruct).Release();
}

PyMethodDef functions[] = {
    {"getRun", getRun, METH_VARARGS, nullptr}, {"joinRun", joinRun, METH_VARARGS, nullptr}, {nullptr, nullptr, 0, nullptr}};

// All threads that Python starts come out of these, whoever asks for them.
constexpr const char* followThreads = R"(
import _thread, threading

def _follow (start):
    def begin (function, *arguments, **options):
        run = getRun()
        def work (*given, **named):
            joinRun (run)
            return function (*given, **named)
        return start (work, *arguments, **options)
    return begin

for _module, _prefix in ((_thread, ""), (threading, "_")):
    for _name in ("start_new_thread", "start_new", "start_joinable_thread"):
        if hasattr (_module, _prefix + _name):
            setattr (_module, _prefix + _name, _follow (getattr (_module, _prefix + _name)))
)";
}

bool ScriptRun::FollowThreads()
{
    auto* module = py.PyImport_AddModule ("kestrovan_int");
    if (module == nullptr || py.PyModule_AddFunctions (module, functions) != 0)
        return false;
    auto* names = py.PyModule_GetDict (module);
    return bool (PythonRef (py.PyRun_StringFlags (followThreads, Py_file_input, names, names, nullptr)));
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

ScriptRun::Scope::Scope (Run run) : previous (std::exchange (ofThread, run))
{
    latest = std::move (run);
}

ScriptRun::Scope::~Scope()
{
    ofThread = std::move (previous);
}
