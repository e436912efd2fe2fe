#pragma once

#include "app/core/Scripting.h"

#include <juce_events/juce_events.h>

#include <atomic>
#include <mutex>
#include <thread>

class ScriptRun;
struct PythonScript;

namespace Kestrovan
{
namespace ExpressionUtils
{
class ExprServices;
}

/**
    Python inside the application. The library is opened at run time. A thread of its own starts the interpreter, runs scripts, as
    others do while it is busy, and ends the interpreter. Any thread may ask for a script.
*/
class PythonCls : public PythonServices
{
public:
    /** While a script runs for the message thread or the engine's thread, `services` goes on with that thread's other work. */
    explicit PythonCls (ExpressionUtils::ExprServices& services) : services (services) {}
    ~PythonCls() override { Close(); }

    bool Initialise (const juce::String& libraryPath) override;
    /** Interrupts the scripts that run. Those that don't end in time keep the interpreter, and the host stays open. */
    void Close() override;
    bool IsAvailable() const override { return state == Opened; }
    bool IsDisabled() const override;
    bool IsRunning() const override { return running > 0; }
    juce::String GetVersion() const override { return about.version; }
    juce::String GetVersionOf (const juce::String& libraryPath) const override;
    juce::String GetPath() const override { return about.path; }

    // Only tests call these.
    juce::String GetBuildInfo() const { return about.buildInfo; }
    juce::String GetPlatform() const { return about.platform; }
    juce::String GetCopyright() const { return about.copyright; }
    juce::String GetPrefix() const { return about.prefix; }
    juce::String GetExecPrefix() const { return about.execPrefix; }
    juce::String GetProgramName() const { return about.programName; }
    juce::String GetProgramFullPath() const { return about.programFullPath; }
    juce::String GetPythonHome() const { return about.pythonHome; }
    juce::String GetLibraryPath() const { return openedPath; }

    bool Run (const juce::String& text, bool threaded, ScriptResultStruct* result) override;
    bool RunFromFileThread (const juce::File& script, const juce::StringArray& arguments, ThreadHandler* handler,
                            SignalCallback* signal) override;
    bool RunFromStringThread (const juce::String& code, const juce::File& module, ThreadHandler* handler,
                              SignalCallback* signal) override;
    /** Waits for its end. The module may be none, and the result null. Only tests call it. */
    bool RunFromStringLocked (const juce::String& code, ScriptResultStruct* result, const juce::File& module);

private:
    enum State
    {
        Closed,
        Opened,
        Closing,   // scripts are interrupted, and none begins
        Finalising // none runs any more
    };

    // The interpreter's thread
    void Live();
    bool EndScripts();
    void ObeyAbort();

    bool RunAndWait (const PythonScript& script, ScriptResultStruct* result);
    bool RunBeside (const PythonScript& script, ThreadHandler* handler, SignalCallback* signal);
    std::shared_ptr<ScriptRun> NewRun() const;
    void RunCounted (const std::function<void()>& work);
    bool Execute (const PythonScript& script, const std::shared_ptr<ScriptRun>& run);
    void CountRun (int change);

    ExpressionUtils::ExprServices& services;
    std::atomic<int> state{Closed};
    std::atomic<int> running{0}; // scripts
    std::atomic<bool> refreshPosted{false};

    // The script that works for a handler, as an import does: there is one at a time.
    struct Worker
    {
        ThreadHandler* handler = nullptr;
        std::thread::id thread;
        unsigned long pythonThread = 0;
    };
    void SetWorker (const Worker& newWorker);
    std::mutex workerLock; // guards worker
    Worker worker;

    juce::String openedPath;
    /** What the interpreter tells of itself; empty without one. */
    struct About
    {
        void Read();

        juce::String version, path, buildInfo, platform, copyright, prefix, execPrefix, programName, programFullPath, pythonHome;
    };
    About about;
    juce::WaitableEvent started, close, ended;
};
}
