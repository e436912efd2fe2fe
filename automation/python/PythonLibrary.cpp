#include "automation/python/PythonLibrary.h"

#include "core/TextConvert.h"

#include <dlfcn.h>

PythonLibrary py;

// Modules that scripts have imported keep their library when it is closed. Another one beside it would mix with it.
static bool isStillLoaded (const juce::String& path)
{
    void* library = path.isNotEmpty() ? dlopen (path.toRawUTF8(), RTLD_LAZY | RTLD_NOLOAD) : nullptr;
    if (library != nullptr)
        dlclose (library);
    return library != nullptr;
}

bool PythonLibrary::Load (const juce::String& path)
{
    library = dlopen (path.toRawUTF8(), RTLD_NOW);
    if (library != nullptr && Bind())
        return true;
    Close();
    return false;
}

bool PythonLibrary::Open (const juce::String& path)
{
    if ((path != openedPath && isStillLoaded (openedPath)) || ! Load (path))
        return false;
    // Python's own modules, as decimal and ssl, look for its functions among those of the whole program.
    dlclose (std::exchange (library, dlopen (path.toRawUTF8(), RTLD_NOW | RTLD_GLOBAL)));
    openedPath = path;
    return true;
}

bool PythonLibrary::Bind()
{
    const auto bind = [this] (auto& member, const char* name)
    {
        member = reinterpret_cast<std::decay_t<decltype (member)>> (dlsym (library, name));
        return member != nullptr;
    };
#define BIND_OPTIONAL(name) bind (name, #name);
#define BIND(name) &&bind (name, #name)
    PYTHON_OPTIONAL (BIND_OPTIONAL)
    return true PYTHON_FUNCTIONS (BIND) PYTHON_OBJECTS (BIND);
#undef BIND_OPTIONAL
#undef BIND
}

void PythonLibrary::Close()
{
    if (library != nullptr)
        dlclose (library);
    const auto path = openedPath;
    *this = {};
    openedPath = path;
}

PythonRef runHidden (const char* code, int start)
{
    auto* names = py.PyModule_GetDict (py.PyImport_AddModule ("kestrovan_int"));
    PythonRef result (py.PyRun_StringFlags (code, start, names, names, nullptr));
    if (! result)
        py.PyErr_Clear();
    return result;
}

bool readText (PyObject* object, std::wstring& text)
{
    Py_ssize_t length = 0;
    wchar_t* characters = py.PyUnicode_AsWideCharString (object, &length);
    if (characters == nullptr)
        return false;
    text.assign (characters, size_t (length));
    py.PyMem_Free (characters);
    return true;
}

PyObject* newText (const juce::String& text)
{
    const auto wide = toWide (text);
    return py.PyUnicode_FromWideChar (wide.c_str(), Py_ssize_t (wide.size()));
}
