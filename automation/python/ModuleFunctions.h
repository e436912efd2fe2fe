#pragma once

#include "automation/api/Operations.h"
#include "automation/python/PythonLibrary.h"
#include "automation/python/ScriptRun.h"
#include "core/TextConvert.h"

#include <optional>
#include <tuple>
#include <vector>

// Makes functions of Python modules out of plain ones: call<API_GetCmdId> takes a text and gives a number, because that one does.
// Scripts go on meanwhile on other threads.

// ---- Arguments: a letter of PyArg_ParseTuple, where it writes to, and what the function takes ----

template <typename Type, char letterOf, typename Parsed = Type>
struct PlainArgument
{
    static constexpr char letter = letterOf;
    Parsed parsed{};
    bool Convert() const { return true; }
    Type Get() const { return Type (parsed); }
};

template <typename Type>
struct Argument;
template <>
struct Argument<int> : PlainArgument<int, 'i'>
{
};
template <>
struct Argument<bool> : PlainArgument<bool, 'i', int>
{
};
template <>
struct Argument<double> : PlainArgument<double, 'd'>
{
};
template <>
struct Argument<uint32_t> : PlainArgument<uint32_t, 'I', unsigned>
{
};
template <>
struct Argument<uint64_t> : PlainArgument<uint64_t, 'K', unsigned long long>
{
};
template <>
struct Argument<const char*> : PlainArgument<const char*, 's'>
{
};
template <>
struct Argument<const wchar_t*> : PlainArgument<const wchar_t*, 'U', PyObject*>
{
    std::wstring text;
    bool Convert() { return readText (parsed, text); }
    const wchar_t* Get() const { return text.c_str(); }
};

// ---- Results. Without an object the script gets an error. ----

inline PyObject* noObject (const char* reason)
{
    if (py.PyErr_Occurred() == nullptr)
        py.PyErr_SetString (*py.PyExc_RuntimeError, reason);
    return nullptr;
}

// clang-format off
inline PyObject* toPython (bool value) { return py.PyBool_FromLong (value); }
inline PyObject* toPython (int value) { return py.PyLong_FromLong (value); }
inline PyObject* toPython (double value) { return py.PyFloat_FromDouble (value); }
inline PyObject* toPython (uint64_t value) { return py.PyLong_FromUnsignedLongLong (value); }
inline PyObject* toPython (const juce::String& value) { return newText (value); }
// clang-format on

// A text that its library keeps.
inline PyObject* toPython (const wchar_t* text)
{
    return text != nullptr ? py.PyUnicode_FromWideChar (text, -1) : noObject ("There is no such text.");
}

// One of the script's own.
inline PyObject* toPython (wchar_t* text)
{
    auto* object = toPython (const_cast<const wchar_t*> (text));
    API_FreeStringW (text);
    return object;
}

template <typename Element>
PyObject* toPython (const std::vector<Element>& values)
{
    PythonRef list (py.PyList_New (Py_ssize_t (values.size())));
    for (size_t i = 0; i < values.size(); ++i)
        py.PyList_SetItem (list.Get(), Py_ssize_t (i), toPython (values[i]));
    return list.Release();
}

template <typename Type>
PyObject* toPython (const std::optional<Type>& value)
{
    return value ? toPython (*value) : noObject ("There is nothing.");
}

inline PyObject* none()
{
    return PythonRef::Share (py._Py_NoneStruct).Release();
}

/** Calls the function without Python's lock, and gives its result to the script. */
template <typename Function>
PyObject* callOutside (Function function)
{
    if constexpr (std::is_void_v<std::invoke_result_t<Function>>)
    {
        ScriptRun::Current().Call (function);
        return none();
    }
    else
        return toPython (ScriptRun::Current().Call (function));
}

// ---- Functions ----

template <auto function>
struct ModuleFunction;

template <typename Result, typename... Arguments, Result (*function) (Arguments...)>
struct ModuleFunction<function>
{
    static PyObject* Call (PyObject*, PyObject* given)
    {
        std::tuple<Argument<Arguments>...> arguments;
        if constexpr (sizeof...(Arguments) > 0)
        {
            const char format[] = {Argument<Arguments>::letter..., 0};
            const auto read = [&] (auto&... each)
            { return py.PyArg_ParseTuple (given, format, &each.parsed...) != 0 && (each.Convert() && ...); };
            if (! std::apply (read, arguments))
                return nullptr;
        }
        return callOutside ([&] { return std::apply ([] (auto&... each) { return function (each.Get()...); }, arguments); });
    }
};

template <auto function>
PyObject* call (PyObject* self, PyObject* arguments)
{
    return ModuleFunction<function>::Call (self, arguments);
}

/** For functions that may set the machine in motion: after a stop that the script didn't ask for, they interrupt it. */
template <auto function>
PyObject* start (PyObject* self, PyObject* arguments)
{
    if (ScriptRun::Current().IsStopped())
    {
        py.PyErr_SetString (*py.PyExc_KeyboardInterrupt, "The machine was stopped.");
        return nullptr;
    }
    return ModuleFunction<function>::Call (self, arguments);
}

// The values of a tuple side by side, the first `limit` of them. False, with Python's error, when one can't be read.
bool joinValues (PyObject* tuple, std::wstring& text, Py_ssize_t limit = std::numeric_limits<Py_ssize_t>::max());

/** The function takes all values as one text. */
template <auto function>
PyObject* withText (PyObject*, PyObject* values)
{
    std::wstring text;
    if (! joinValues (values, text))
        return nullptr;
    return callOutside ([&text] { return function (text.c_str()); });
}

constexpr PyMethodDef row (const char* name, PyCFunction function, const char* help = nullptr)
{
    return {name, function, METH_VARARGS, help};
}
