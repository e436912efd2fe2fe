/*
 * Words a script's result for the operator and turns the library setting into a path, with
 * PYTHON_LIBRARY as the fallback for the default.
 */
#include "app/core/Scripting.h"

#include "app/core/Globals.h"
#include "settings/SettingsTable.h"

juce::String ScriptResultStruct::Describe() const
{
    if (std::isfinite (value))
        return "Python Result: " + juce::String (value, 6);
    return text.isNotEmpty() ? "Python Result: " + text : juce::String();
}

static bool isDefault (const juce::String& library)
{
    const auto& rows = SettingsTable();
    // The row is found by the field's offset in the settings struct, not by its name.
    return std::any_of (rows.begin(), rows.end(),
                        [&] (const auto& row)
                        { return row.offset == offsetof (SettingsStruct, pythonLib) && library == row.text; });
}

juce::String FindPythonLibrary (const juce::String& setting)
{
    const auto file = Globals().GetProfileFolder().getChildFile (setting);
    // A setting other than the default keeps its path even when no file is there.
    return isDefault (setting) && ! file.existsAsFile() ? PYTHON_LIBRARY : file.getFullPathName();
}
