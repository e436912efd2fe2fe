#include "automation/python/ModuleFunctions.h"

#include "core/NumberText.h"

static bool appendValue (PyObject* value, std::wstring& text)
{
    std::wstring own;
    if (isA (value, py.PyUnicode_Type))
    {
        if (! readText (value, own))
            return false;
    }
    else if (isA (value, py.PyLong_Type))
        own = std::to_wstring (py.PyLong_AsLongLong (value));
    else if (isA (value, py.PyFloat_Type))
    {
        const double number = py.PyFloat_AsDouble (value);
        own = std::isfinite (number) ? formatFixedW (number, 6, true) : std::to_wstring (number);
    }
    else
        own = L"??" + utf8ToWide (Py_TYPE (value)->tp_name);
    text += own;
    return py.PyErr_Occurred() == nullptr;
}

bool joinValues (PyObject* tuple, std::wstring& text, Py_ssize_t limit)
{
    const auto count = std::min (limit, py.PyTuple_Size (tuple));
    for (Py_ssize_t i = 0; i < count; ++i)
        if (! appendValue (py.PyTuple_GetItem (tuple, i), text))
            return false;
    return true;
}
