#pragma once

#include "expr/ExprServices.h"
#include "interpreter/read/InterpServices.h"
#include "interpreter/state/StateServices.h"
#include "interpreter/state/StepsPerUnit.h"
#include "motion/engine/EngineServices.h"
#include "startup/HidLink.h"
#include "startup/ViewLink.h"
#include "ui/dialogs/EngineWindows.h"

class CommandsCls;
class MyGlobalsCls;

// What the folders below the application need of it, answered by the global object. Any thread may call.

class StateLink : public Interpreter::StateServices
{
public:
    explicit StateLink (MyGlobalsCls& globals) : globals (globals) {}

    SettingsStruct& GetSettings() override;
    Interpreter::MachineStateProviderCls* GetMachineState() override;
    POSITION GetMachineWorkPosition() override;
    POSITION GetDistanceToGo() override;
    PendantValues GetPendantValues() override;
    EngineValues GetEngineValues() override;
    int GetReturnParameter() override;
    void SetReturnParameter (int value) override;
    void SetStepsPerUnit (int axis, double value) override;
    bool GetProgramSummary (Interpreter::ProgramSummary& summary, double& size, int& lineCount) override;
    int GetPointCount() override;
    POSITION GetPoint (int index) override;
    CoordValues GetCoordValues() override;
    int GetToolNumber() override;
    WindowValues GetWindowValues() override;
    void TellOperator (const std::string& text) override;

    // Stores the steps per unit that were set during a run.
    void StoreStepsPerUnit();

private:
    MyGlobalsCls& globals;
    Interpreter::StepsPerUnitChanges stepsPerUnit;
};

class InterpLink : public Interpreter::InterpServices
{
public:
    explicit InterpLink (MyGlobalsCls& globals) : globals (globals) {}

    SettingsStruct& GetSettings() override;
    void Print (const std::string& text, bool newLine) override;
    void ClearLog() override;
    void ReportExpressionError (const std::string& statement, const std::string& message) override;
    Kestrovan::ExpressionUtils::Evaluator* GetEvaluator() override;
    double RunEventList (Interpreter::RunEvent event) override;
    std::string GetDefaultMCodeScript (int code) override;
    std::string GetDefaultSubprogram (int number) override;

private:
    MyGlobalsCls& globals;
};

class EngineLink : public EngineServices
{
public:
    EngineLink (MyGlobalsCls& globals, InterpLink& interp, StateLink& state) : globals (globals), interp (interp), state (state)
    {
    }
    EngineDialogs* GetDialogs() override;
    void CloseDialogs() { dialogs.CloseAll(); }

    SettingsStruct& GetSettings() override;
    Interpreter::ProgramCls& GetProgram() override;
    Interpreter::InterpServices& GetInterpServices() override { return interp; }
    void PrintGCodeError() override;
    void EndLogLine() override;
    void DeselectListing() override;
    juce::String Translate (const juce::String& text) override;
    void QueueHidCommand (const std::string& device, const std::string& command) override;
    double RunOnJog() override;
    double RunOnStop() override;
    double RunOnEStop() override;
    void RequestRefresh() override;
    void ControllerReported() override;
    void ControllerChanged() override;
    void SetStatusText (const juce::String& text) override;
    void SetProgressText (const juce::String& text) override;
    bool IsUIReady() override;
    void RunEnded (int lineNumber) override;
    juce::File GetProfileFolder() override;
    void CopyToClipboard (const juce::String& text) override;
    void SetMDIText (const juce::String& text, const std::function<bool()>& stop) override;
    ScriptResult RunPython (const juce::String& script, bool threaded) override;

private:
    MyGlobalsCls& globals;
    InterpLink& interp;
    StateLink& state;
    EngineWindows dialogs;
};

class ExprLink : public Kestrovan::ExpressionUtils::ExprServices
{
public:
    explicit ExprLink (MyGlobalsCls& globals) : globals (globals) {}

    bool WhileWaiting() override;
    void Print (const std::string& text, bool newLine) override;
    void PrintNewLine (bool force) override;
    void ClearLog() override;
    void ShowMessage (const std::string& text, const Kestrovan::ExpressionUtils::StopWaiting& stop) override;
    void SetStatus (const std::string& text) override;
    bool IsDisplayInch() override;
    bool IsProgramInch() override;
    POSITION GetWorkPosition() override;
    POSITION GetMachinePosition() override;
    POSITION ToMachine (const POSITION& work) override;
    POSITION ToWork (const POSITION& machine) override;
    std::string GetCommandName (int id) override;
    std::string GetCommandMdi (int id) override;
    bool IsStop (const std::string& command, bool isMdi) override;
    bool RunCommand (const std::string& name, const Kestrovan::ExpressionUtils::CommandArguments& arguments,
                     const Kestrovan::ExpressionUtils::StopWaiting& stop) override;
    bool RunMdi (const std::string& mdiText, const Kestrovan::ExpressionUtils::CommandArguments& arguments,
                 const Kestrovan::ExpressionUtils::StopWaiting& stop) override;
    bool StartFile (const std::string& path, const Kestrovan::ExpressionUtils::StopWaiting& stop) override;
    bool StartCode (const std::string& code, const Kestrovan::ExpressionUtils::StopWaiting& stop) override;
    double RunPython (const std::string& code, bool threaded) override;
    double GetLastRest() override;
    bool IsMovedByHand() override;
    bool Start() override;
    bool Stop() override;
    bool SetPause (bool pause) override;
    bool SetOutput (int output, bool on) override;
    JogSettings GetJogSettings() override;
    void SetJog (bool stepMode, const std::array<double, 9>& axes, double speed, double stepOrRound) override;
    juce::File GetProfileFile (const std::string& name) override;
    void QueueDeviceCommand (const std::string& device, const std::string& command) override;
    void PlayTone (int durationMs, bool siren, double frequency, double levelPercent) override;
    std::function<bool()> LoadSound (int slot, const juce::File& file) override;
    void UnloadSound (int slot) override;
    void PlaySound (int slot) override;
    void StopSound (int slot) override;
    bool IsSoundPlaying (int slot) override;
    int SendMidi (const juce::MidiMessage& message) override;
    int GetMidiInChannel() override;
    int GetMidiInProgram() override;
    int GetMidiInNote (int note) override;
    int GetMidiInController (int controller) override;

private:
    // Runs the function on the message thread, where commands belong. The caller goes on polling meanwhile, and gives up when the
    // machine is stopped.
    template <typename Result>
    Result Ask (std::function<Result (CommandsCls&)> function);

    MyGlobalsCls& globals;
};

struct ServiceLinks
{
    explicit ServiceLinks (MyGlobalsCls& globals)
        : state (globals), interp (globals), engine (globals, interp, state), expr (globals), hid (globals), view (globals)
    {
    }

    StateLink state;
    InterpLink interp;
    EngineLink engine;
    ExprLink expr;
    HidLink hid;
    ViewLink view;
};
