#pragma once

#include <juce_core/juce_core.h>

// What can be run: a file with arguments, or a code, which may work in the namespace of a module's file.
struct PythonScript
{
    juce::File file;
    juce::StringArray arguments;
    juce::String code;

    // "code", "module file|code", or a file's path with a folder in it and, after " -", arguments. Names lie in the folder.
    static PythonScript Parse (const juce::String& text, const juce::File& folder);

    bool CanRun() const { return code.isNotEmpty() || file.existsAsFile(); }
    // Under Python's lock. What goes wrong is printed; SystemExit counts as done.
    bool Run() const;

private:
    bool RunCode() const;
    bool RunFile() const;
};

// The script whose file ran last; none before the first. Takes Python's lock.
juce::File getScriptFile();
