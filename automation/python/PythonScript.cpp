#include "automation/python/PythonScript.h"

#include "app/core/Log.h"
#include "automation/python/PythonLibrary.h"
#include "core/TextConvert.h"

// ---- Parsing ----

PythonScript PythonScript::Parse (const juce::String& text, const juce::File& folder)
{
    const auto tokens = juce::StringArray::fromTokens (text, "|", "\"");
    if (tokens.size() > 1)
        return {folder.getChildFile (tokens[0]), {}, tokens[1]};

    const int extension = text.indexOfIgnoreCase (".py");
    if (extension <= 0 || ! text.containsAnyOf ("\\/:"))
        return {{}, {}, text};
    const int dash = folder.getChildFile (text).existsAsFile() ? -1 : text.indexOf (extension, " -");
    if (dash < 0)
        return {folder.getChildFile (text), {}, {}};
    return {
        folder.getChildFile (text.substring (0, dash)), juce::StringArray::fromTokens (text.substring (dash + 2), "-", "\""), {}};
}

// ---- Errors ----

static juce::String describe (PyObject* object)
{
    const PythonRef text (object != nullptr ? py.PyObject_Repr (object) : nullptr);
    std::wstring wide;
    if (! text || ! readText (text.Get(), wide))
        py.PyErr_Clear();
    return juce::String (wide.c_str());
}

// True when the script only wanted to end.
static bool reportException()
{
    PyObject *type = nullptr, *value = nullptr, *trace = nullptr;
    py.PyErr_Fetch (&type, &value, &trace);
    py.PyErr_NormalizeException (&type, &value, &trace);
    const PythonRef ownType (type), ownValue (value), ownTrace (trace);

    const auto typeText = describe (type), valueText = describe (value);
    const auto typeName = typeText.startsWith ("<class ") ? typeText.substring (7).trimCharactersAtEnd (">") : typeText;
    Log().PrintError ("Python Exception:", {"|!|i  " + (valueText.isNotEmpty() ? valueText : typeName)});
    if (typeText == "<class 'SystemExit'>")
        return true;
    // Not handed back for it: with a SystemExit inside, Python's own report would end the whole program.
    py.PyErr_Display (type, value, trace);
    return false;
}

// ---- Modules ----

static bool addModuleFolder (const juce::File& folder)
{
    auto* paths = py.PySys_GetObject ("path");
    if (paths == nullptr)
        return false;
    const auto name = toWide (folder.getFullPathName());
    for (Py_ssize_t i = py.PyList_Size (paths); --i >= 0;)
    {
        auto* entry = py.PyList_GetItem (paths, i);
        std::wstring text;
        if (isA (entry, py.PyUnicode_Type) && readText (entry, text) && text == name)
            return true;
    }
    return py.PyList_Append (paths, PythonRef (newText (folder.getFullPathName())).Get()) == 0;
}

// The file that an import of this name reads, or has read. Nothing of it runs.
static juce::File findModuleFile (const juce::String& module)
{
    const PythonRef imports (py.PyImport_ImportModule ("importlib")), finder (py.PyImport_ImportModule ("importlib.util"));
    const PythonRef renewed (imports ? py.PyObject_CallMethod (imports.Get(), "invalidate_caches", nullptr) : nullptr);
    const PythonRef spec (finder ? py.PyObject_CallMethod (finder.Get(), "find_spec", "s", module.toRawUTF8()) : nullptr);
    const PythonRef origin (spec ? py.PyObject_GetAttrString (spec.Get(), "origin") : nullptr);
    std::wstring path;
    if (! origin || ! isA (origin.Get(), py.PyUnicode_Type) || ! readText (origin.Get(), path))
        py.PyErr_Clear();
    const juce::String name (path.c_str());
    return juce::File::isAbsolutePath (name) ? juce::File (name) : juce::File();
}

// Read again each time, because the file may have been changed.
static PythonRef loadModule (const juce::File& file)
{
    if (! file.existsAsFile() || ! addModuleFolder (file.getParentDirectory()))
        return PythonRef();
    const auto name = file.getFileNameWithoutExtension();
    const auto found = findModuleFile (name);
    if (found.getFileIdentifier() != file.getFileIdentifier())
    {
        Log().PrintError (
            "Python module " + name + " is another file:",
            {"|!|i  " + file.getFullPathName(), "|!|i  " + (found == juce::File() ? name : found.getFullPathName())});
        return PythonRef();
    }
    const PythonRef loaded = PythonRef::Share (py.PyDict_GetItemString (py.PyImport_GetModuleDict(), name.toRawUTF8()));
    return PythonRef (loaded ? py.PyImport_ReloadModule (loaded.Get()) : py.PyImport_ImportModule (name.toRawUTF8()));
}

// ---- Running ----

static PythonRef namesOf (PyObject* module)
{
    return PythonRef::Share (py.PyModule_GetDict (module));
}

static void setName (const PythonRef& names, const juce::String& name, PyObject* newValue)
{
    py.PyDict_SetItemString (names.Get(), name.toRawUTF8(), PythonRef (newValue).Get());
}

juce::File getScriptFile()
{
    const PythonLock lock;
    std::wstring path;
    auto* file = py.PyDict_GetItemString (py.PyModule_GetDict (py.PyImport_AddModule ("__main__")), "__file__");
    if (file == nullptr || ! isA (file, py.PyUnicode_Type) || ! readText (file, path))
        return {};
    return juce::File (juce::String (path.c_str()));
}

// A script's names outlive it, and with them the files that it has left open. Writes out their buffers, since others may read the
// files now. Pipes are left out: one could keep this thread waiting.
static void writeOpenFiles()
{
    runHidden (R"(
import gc, io

def write():
    for file in gc.get_objects():
        if type (file) in (io.TextIOWrapper, io.BufferedWriter, io.BufferedRandom):
            try:
                if file.seekable(): file.flush()
            except ValueError: pass # it is closed
            except OSError as error: print (file.name, error, sep=": ")
write()
)");
}

bool PythonScript::Run() const
{
    const bool succeeded = code.isNotEmpty() ? RunCode() : RunFile();
    const bool done = py.PyErr_Occurred() != nullptr ? reportException() : succeeded;
    writeOpenFiles();
    return done;
}

bool PythonScript::RunCode() const
{
    const auto module = file == juce::File() ? PythonRef::Share (py.PyImport_AddModule ("__main__")) : loadModule (file);
    if (! module)
        return false;
    const auto names = namesOf (module.Get());
    return bool (PythonRef (py.PyRun_StringFlags (code.toRawUTF8(), Py_file_input, names.Get(), names.Get(), nullptr)));
}

bool PythonScript::RunFile() const
{
    const auto path = file.getFullPathName();
    auto* source = file.existsAsFile() ? std::fopen (path.toRawUTF8(), "rbe") : nullptr;
    if (source == nullptr)
        return false;
    addModuleFolder (file.getParentDirectory());

    const auto names = namesOf (py.PyImport_AddModule ("__main__"));
    setName (names, "__file__", newText (path));
    setName (names, "__cached__", PythonRef::Share (py._Py_NoneStruct).Release());
    setName (names, "__args", py.PyLong_FromLong (arguments.size()));
    for (int i = 0; i < arguments.size(); ++i)
        setName (names, "__arg" + juce::String (i),
                 newText (arguments[i].trim().trimCharactersAtStart ("\"").trimCharactersAtEnd ("\"")));
    constexpr int closeFile = 1;
    return bool (
        PythonRef (py.PyRun_FileExFlags (source, path.toRawUTF8(), Py_file_input, names.Get(), names.Get(), closeFile, nullptr)));
}
