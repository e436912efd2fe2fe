#pragma once

#include "app/core/Language.h"
#include "app/core/Log.h"
#include "app/core/Messages.h"
#include "app/core/Profile.h"
#include "core/Position.h"
#include "expr/Evaluator.h"
#include "interpreter/state/StateServices.h"

#include <mutex>

namespace Interpreter
{
class ErrorListCls;
class InterpreterPosCls;
class InterpServices;
class LineListCls;
class ProgramCls;
}
class CommandsCls;
class Comp_GCode;
class Comp_OpenGL;
class GCode_Vertices;
class HidManager;
class InstanceCls;
class JogDeviceCls;
class MachineStateCls;
class MidiInDeviceCls;
class MidiOutDeviceCls;
class MotionEngineCls;
class MainWindow;
class NamedPipeReaderCls;
class PluginServices;
class PythonServices;
class SoundCls;
class StateManagerCls;
struct ServiceLinks;

// Owns every long-lived part of the application. It exists from the first use on and is never destroyed, because threads of a
// host may still ask it while the process ends; Init and Shutdown bring the parts up and down.
class MyGlobalsCls : public ProfileCls, public LogCls, public MessagesCls, private Kestrovan::ExpressionUtils::Callback
{
public:
    MyGlobalsCls();

    void Init();
    void Shutdown();

    // The process can't be trusted any more: stops the machine and saves nothing. Any thread, also one that crashed while it
    // held locks.
    void StopAfterCrash();
    // The display has gone, and the message loop with it: stops the machine and saves. Any thread.
    void EndWithoutDisplay();

    bool IsProgramLoaded() const;
    bool HasProgramLines() const;
    std::string PrintGCodeError (const Interpreter::ErrorListCls& errors); // returns its text
    void PrintExpressionError (const std::string& statement, const std::string& message);
    void SetLanguage (int index);
    Interpreter::InterpServices& GetInterpServices() const; // what an interpreter needs around it
    Interpreter::InterpreterPosCls* GetToolPath() const;    // takes the picture of a program that is loaded; may be null

    // Whether a program would run, without moving anything. On failure the line, from 1 on (0: none), and the error's text.
    bool TestLineList (Interpreter::LineListCls& lines, int& line, std::string& error);
    bool TestFile (const juce::String& path, int& line, std::string& error);
    bool TestCode (const std::string& text, int& line, std::string& error);

    bool hostedMode = false; // a host runs the application in its own process
    bool startHidden = false;
    std::atomic<bool> uiUp{false};       // from the end of start-up to the start of shutdown
    std::atomic<bool> appRunning{false}; // the message loop runs
    std::atomic<bool> windowVisible{false};

    // Host callbacks, null until a host sets them. Those for output belong to the log.
    std::atomic<void (*) (int)> initialiseCB{nullptr};
    std::atomic<void (*)()> refreshCB{nullptr};
    std::atomic<void (*) (int)> openCB{nullptr};
    std::atomic<void (*)()> idleCB{nullptr};
    std::atomic<void (*) (int)> lineNumCB{nullptr};

    std::shared_ptr<InstanceCls> instance; // null in a host

    LanguageCls language;

    // Shared pointers, because a forward declaration is enough for them. Null: there is no such part now.
    std::shared_ptr<MachineStateCls> machineState;
    std::shared_ptr<Interpreter::ProgramCls> program;
    std::shared_ptr<CommandsCls> commands;
    std::shared_ptr<NamedPipeReaderCls> pipeServer; // text commands of other programs
    std::shared_ptr<PythonServices> python;
    std::shared_ptr<StateManagerCls> stateManager;
    std::shared_ptr<HidManager> hidManager;
    std::shared_ptr<PluginServices> plugins;
    std::shared_ptr<MotionEngineCls> motionEngine;
    std::shared_ptr<JogDeviceCls> jogDevice;
    std::shared_ptr<SoundCls> sound;
    std::shared_ptr<MidiInDeviceCls> midiIn;
    std::shared_ptr<MidiOutDeviceCls> midiOut;
    std::shared_ptr<Kestrovan::ExpressionUtils::Evaluator> evaluator; // with the application-wide variables

    // From Init to Shutdown, message thread
    std::shared_ptr<MainWindow> mainWindow;
    std::shared_ptr<GCode_Vertices> vertices; // the tool path
    std::shared_ptr<Comp_GCode> listing;
    std::shared_ptr<Comp_OpenGL> view3D;

    // What programs read of the windows. The message thread writes it.
    std::mutex windowValuesLock; // guards the values
    Interpreter::StateServices::WindowValues windowValues;

    // Arguments of the scripts behind the tool and coordinate commands
    int toolNumber = 0;
    POSITION coord;
    POSITION coordEnabled; // 1 on each axis that coord gives
    double coordRotation = 0;
    bool coordRotationEnabled = false;

private:
    void OnResult (const std::string&, const std::string&, double) override {}
    void OnError (const std::string& statement, const std::string& message) override
    {
        PrintExpressionError (statement, message);
    }

    juce::String Translate (const juce::String& text) override { return language.Translate (text); }
    bool IsEngineBusy() const override;
    bool IsProgramLoading() const override;

    std::shared_ptr<ServiceLinks> links; // how the parts reach the application
};

MyGlobalsCls& Globals();
