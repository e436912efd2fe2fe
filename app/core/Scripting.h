#pragma once

#include <juce_core/juce_core.h>

#include <limits>
#include <string>

namespace Kestrovan
{
class SignalCallback;
class ThreadHandler;
}

// What the application asks of Python and of plug-ins. automation/ implements both; without them the members of the global
// object are null.

struct ScriptResultStruct
{
    double value = std::numeric_limits<double>::quiet_NaN(); // not a number: the script gave none
    juce::String text;

    juce::String Describe() const; // for the operator; empty when there is none
};

class PythonServices
{
public:
    virtual ~PythonServices() = default;

    // Opens the library and binds it, after closing another. False in a host, and when there is none.
    virtual bool Initialise (const juce::String& libraryPath) = 0;
    virtual void Close() = 0;
    virtual bool IsAvailable() const = 0;
    virtual bool IsDisabled() const = 0; // a host runs the application
    virtual bool IsRunning() const = 0;  // a script
    virtual juce::String GetVersion() const = 0;
    // Of a library that scripts could run with; empty for another. The open one stays as it is.
    virtual juce::String GetVersionOf (const juce::String& libraryPath) const = 0;
    virtual juce::String GetPath() const = 0; // where modules are looked for

    // A code, "module file|code", or a script's path with " -" and arguments. Threaded it returns once it has started, without a
    // result. The result may be null.
    virtual bool Run (const juce::String& text, bool threaded, ScriptResultStruct* result) = 0;

    // On a thread of their own; the signal hears 0 or 1 at the end. Handler and signal may be null.
    virtual bool RunFromFileThread (const juce::File& script, const juce::StringArray& arguments,
                                    Kestrovan::ThreadHandler* handler, Kestrovan::SignalCallback* signal) = 0;
    virtual bool RunFromStringThread (const juce::String& code, const juce::File& module, Kestrovan::ThreadHandler* handler,
                                      Kestrovan::SignalCallback* signal) = 0;
};

// The path of the library that the setting names, which may lie in the profile's folder. If that is the default and this system
// lacks it, the version that the system has.
juce::String FindPythonLibrary (const juce::String& setting);

class PluginServices
{
public:
    virtual ~PluginServices() = default;

    // Loads the libraries that the profile lists, in which each may call the application back at once.
    virtual void Load() = 0;
    virtual void Unload() = 0;

    // Calls a function of a loaded plug-in with the value of an expression, rounded; 0 without one or when it fails. False when
    // there is no such plug-in or function. Any thread.
    virtual bool Call (std::string pluginPath, std::string function, std::string expression) = 0;
};
