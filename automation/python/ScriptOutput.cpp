#include "automation/python/ScriptOutput.h"

#include "app/core/Log.h"
#include "automation/python/PythonLibrary.h"
#include "core/StringUtils.h"

// ---- Into the log ----

static void writeOutput (const std::string& text)
{
    std::vector<std::string> pieces;
    splitString (text, '\n', pieces, false);
    for (size_t i = 0; i < pieces.size(); ++i)
    {
        if (i > 0)
            Log().PrintNewLine (false);
        Log().PrintUtf8 (pieces[i], false);
    }
}

static void writeErrors (const std::string& text)
{
    std::vector<std::string> pieces;
    splitString (text, '\n', pieces, false);
    for (size_t i = 0; i < pieces.size(); ++i)
    {
        if (i > 0)
            Log().PrintNewLine (false);
        const bool begins = ! pieces[i].empty() && Log().GetLastLogLineLength() == 0;
        Log().PrintUtf8 ((begins ? "|!|i" : "") + pieces[i], false);
    }
}

// ---- The objects that Python writes to ----

namespace
{
struct OutputObject
{
    PyObject object;
    void (*write) (const std::string&);
};

struct OutputType
{
    PyTypeObject type;
    char later[256]; // what the versions after this header have more
} outputType;

struct Stream
{
    const char* name;
    void (*write) (const std::string&);
    PyObject* before;
} streams[] = {{"stdout", writeOutput, nullptr}, {"stderr", writeErrors, nullptr}};

int users = 0;

// As a function of the module it writes nowhere.
PyObject* write (PyObject* self, PyObject* arguments)
{
    const char* text = nullptr;
    if (py.PyArg_ParseTuple (arguments, "s", &text) == 0)
        return nullptr;
    if (Py_TYPE (self) != &outputType.type)
        return py.PyLong_FromLong (0);
    const std::string copy (text);
    reinterpret_cast<OutputObject*> (self)->write (copy);
    return py.PyLong_FromSize_t (copy.size());
}

PyObject* flush (PyObject*, PyObject*)
{
    return PythonRef::Share (py._Py_NoneStruct).Release();
}

PyMethodDef methods[] = {{"write", write, METH_VARARGS, "sys.stdout/stderr.write"},
                         {"flush", flush, METH_VARARGS, "sys.stdout/stderr.flush"},
                         {nullptr, nullptr, 0, nullptr}};
}

ScriptOutput::ScriptOutput()
{
    if (users++ > 0)
        return;
    for (auto& stream : streams)
    {
        stream.before = PythonRef::Share (py.PySys_GetObject (stream.name)).Release();
        const PythonRef output (py.PyType_GenericNew (&outputType.type, nullptr, nullptr));
        reinterpret_cast<OutputObject*> (output.Get())->write = stream.write;
        py.PySys_SetObject (stream.name, output.Get());
    }
}

ScriptOutput::~ScriptOutput()
{
    if (--users > 0)
        return;
    for (auto& stream : streams)
    {
        py.PySys_SetObject (stream.name, stream.before);
        py.Py_DecRef (std::exchange (stream.before, nullptr));
    }
}

bool addOutputModule()
{
    outputType = {};
    auto& type = outputType.type;
    type.ob_base.ob_base.ob_refcnt = 1;
    type.tp_name = "kestrovan_int.STDIO_Type";
    type.tp_doc = "kestrovan_int.STDIO";
    type.tp_basicsize = sizeof (OutputObject);
    type.tp_flags = Py_TPFLAGS_DEFAULT;
    type.tp_methods = methods;

    auto* module = py.PyImport_AddModule ("kestrovan_int");
    if (module == nullptr || py.PyType_Ready (&type) != 0 || py.PyModule_AddFunctions (module, methods) != 0)
        return false;
    return py.PyModule_AddObject (module, "Stdout", PythonRef::Share (reinterpret_cast<PyObject*> (&type)).Release()) == 0;
}
