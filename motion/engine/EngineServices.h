#pragma once

#include <juce_core/juce_core.h>

#include <functional>
#include <string>

struct SettingsStruct;
class EngineDialogs;

namespace Interpreter
{
class InterpServices;
class ProgramCls;
} // namespace Interpreter

/**
    What machine state, jog logic and motion engine need of the application around them; the defaults stand for "not there".
    Any thread may call. Nothing here waits for the message thread, except where it says so.
*/
class EngineServices
{
public:
    virtual ~EngineServices() = default;

    virtual SettingsStruct& GetSettings() = 0;
    /** The loaded program, with the one modal state of the machine. */
    virtual Interpreter::ProgramCls& GetProgram() = 0;
    /** Also takes the engine's log lines. */
    virtual Interpreter::InterpServices& GetInterpServices() = 0;
    /** Null: alerts are only logged, and answered with OK. */
    virtual EngineDialogs* GetDialogs() { return nullptr; }

    /** Logs the interpreter's recorded error with its line. */
    virtual void PrintGCodeError() {}
    /** Ends the log's current line when it has text. */
    virtual void EndLogLine() {}
    virtual juce::String Translate (const juce::String& text) { return text; }
    virtual void SetStatusText (const juce::String& /*text*/) {}
    virtual void SetProgressText (const juce::String& /*text*/) {}

    // The event expressions. A result that is not finite refuses the jog.
    virtual double RunOnJog() { return 0.0; }
    virtual double RunOnStop() { return 0.0; }
    virtual double RunOnEStop() { return 0.0; }

    /** No window or message waits for an answer, nothing is loading. */
    virtual bool IsUIReady() { return true; }
    /** The commands' enabled and checked states may have changed. */
    virtual void RequestRefresh() {}
    /** After each exchange with the controller, on the thread that made it: its report may be a new one. Has to be quick. */
    virtual void ControllerReported() {}
    /** Another controller, or none: inputs and outputs have to be laid out anew. */
    virtual void ControllerChanged() {}
    virtual void DeselectListing() {}
    /** A run has ended; lineNumber counts from 1, 0 none. */
    virtual void RunEnded (int /*lineNumber*/) {}

    /** The profile's folder. */
    virtual juce::File GetProfileFolder() { return {}; }

    // What comments of a program do outside.
    /** Waits until the text is in the MDI line, or until stop says so. */
    virtual void SetMDIText (const juce::String& /*text*/, const std::function<bool()>& /*stop*/) {}
    virtual void CopyToClipboard (const juce::String& /*text*/) {}
    virtual void QueueHidCommand (const std::string& /*device*/, const std::string& /*command*/) {}

    struct ScriptResult
    {
        bool done = false;
        double number = 0.0; // NaN: none
        juce::String text;
    };
    virtual ScriptResult RunPython (const juce::String& /*script*/, bool /*threaded*/) { return {}; }
};
