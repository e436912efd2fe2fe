#include "startup/Services.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/Scripting.h"
#include "app/core/StateManager.h"
#include "app/macros/MCodeScripts.h"
#include "app/macros/ProbeLibrary.h"
#include "core/MessageThread.h"
#include "core/TextConvert.h"
#include "devices/hid/HidManager.h"
#include "expr/Wait.h"
#include "interpreter/run/Program.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "sound/Midi.h"
#include "sound/Sound.h"
#include "ui/panels/ProgramListing.h"

// ---- Modal state and system parameters ----

SettingsStruct& StateLink::GetSettings()
{
    return Settings();
}

Interpreter::MachineStateProviderCls* StateLink::GetMachineState()
{
    return globals.machineState.get();
}

// The program's offsets are those of the line that is read now, ahead of the machine. They count only where the program itself
// asks, on the engine's thread.
POSITION StateLink::GetMachineWorkPosition()
{
    const POSITION place = globals.machineState->GetMotorPosition();
    return globals.motionEngine->IsThisThread() ? globals.program->state.ToWork (place) : globals.machineState->ToWork (place);
}

POSITION StateLink::GetDistanceToGo()
{
    return globals.machineState->GetDistanceToGo();
}

StateLink::PendantValues StateLink::GetPendantValues()
{
    const auto pendant = globals.machineState->GetPendantState();
    return {pendant.mode, pendant.axis, pendant.key, pendant.delta, pendant.value, pendant.axisNum, pendant.velocity};
}

StateLink::EngineValues StateLink::GetEngineValues()
{
    const auto& engine = *globals.motionEngine;
    const auto& queue = engine.GetQueue();
    return {queue.GetUsedCount(), queue.GetFreeCount(), queue.GetUnreadCount(), engine.GetRunItemCount(), engine.GetLastLine()};
}

int StateLink::GetReturnParameter()
{
    return globals.machineState->GetStatus().resultWord;
}

void StateLink::SetReturnParameter (int value)
{
    globals.machineState->GetStatus().resultWord = value;
}

void StateLink::SetStepsPerUnit (int axis, double value)
{
    stepsPerUnit.Set (axis, value);
    if (globals.motionEngine->IsRunIdle())
        StoreStepsPerUnit();
}

void StateLink::StoreStepsPerUnit()
{
    if (stepsPerUnit.Store (Settings(), globals.machineState->GetStatus()))
        globals.program->state.UpdateFromMachine();
}

StateLink::WindowValues StateLink::GetWindowValues()
{
    WindowValues values;
    {
        const std::lock_guard<std::mutex> guard (globals.windowValuesLock);
        values = globals.windowValues;
    }
    values.ready = globals.uiUp;
    // The picture's points are not good enough to move to, so the place is counted from the line's exact end.
    if (values.selectedPosition.IsValid())
    {
        globals.program->GetLineEnd (values.selectedLine, values.selectedPosition);
        values.selectedPosition += values.fromLineEnd;
    }
    return values;
}

bool StateLink::GetProgramSummary (Interpreter::ProgramSummary& summary, double& size, int& lineCount)
{
    return globals.program->GetResults (summary, size, lineCount);
}

int StateLink::GetPointCount()
{
    const std::lock_guard guard (globals.program->pointsLock);
    return globals.program->points.GetCount();
}

POSITION StateLink::GetPoint (int index)
{
    const std::lock_guard guard (globals.program->pointsLock);
    return globals.program->points.GetPosition (index);
}

StateLink::CoordValues StateLink::GetCoordValues()
{
    CoordValues values;
    for (int axis = 0; axis < 9; ++axis)
    {
        values.value[axis] = globals.coord.values[axis];
        values.given[axis] = globals.coordEnabled.values[axis] == 1;
    }
    values.value[9] = globals.coordRotation;
    values.given[9] = globals.coordRotationEnabled;
    return values;
}

int StateLink::GetToolNumber()
{
    return globals.toolNumber;
}

void StateLink::TellOperator (const std::string& text)
{
    globals.PrintUtf8 ("|!" + text, true);
    globals.PostWarning (juceStringFromStdString (text));
}

// ---- Interpreter ----

SettingsStruct& InterpLink::GetSettings()
{
    return Settings();
}

void InterpLink::Print (const std::string& text, bool newLine)
{
    globals.PrintUtf8 (text, newLine);
}

void InterpLink::ClearLog()
{
    globals.ClearLog();
}

void InterpLink::ReportExpressionError (const std::string& statement, const std::string& message)
{
    globals.PrintExpressionError (statement, message);
}

double InterpLink::RunEventList (Interpreter::RunEvent event)
{
    const auto list = event == Interpreter::RunEvent::OnStart ? ExprEventsCls::OnStart
                      : event == Interpreter::RunEvent::OnEnd ? ExprEventsCls::OnEnd
                                                              : ExprEventsCls::OnCmd;
    return globals.stateManager->events.RunList (list);
}

std::string InterpLink::GetDefaultMCodeScript (int code)
{
    return ::GetDefaultMCodeScript (code);
}

std::string InterpLink::GetDefaultSubprogram (int number)
{
    return ::GetDefaultSubprogram (number);
}

Kestrovan::ExpressionUtils::Evaluator* InterpLink::GetEvaluator()
{
    return globals.evaluator.get();
}

// ---- Machine state, jog device and motion engine ----

SettingsStruct& EngineLink::GetSettings()
{
    return Settings();
}

Interpreter::ProgramCls& EngineLink::GetProgram()
{
    return *globals.program;
}

void EngineLink::PrintGCodeError()
{
    globals.PrintGCodeError (globals.program->errors);
}

void EngineLink::QueueHidCommand (const std::string& device, const std::string& command)
{
    globals.hidManager->QueueCommand (device, command);
}

double EngineLink::RunOnJog()
{
    return globals.stateManager->events.RunList (ExprEventsCls::OnJog);
}

double EngineLink::RunOnStop()
{
    return globals.stateManager->events.RunList (ExprEventsCls::OnStop);
}

double EngineLink::RunOnEStop()
{
    return globals.stateManager->events.RunList (ExprEventsCls::OnEStop);
}

void EngineLink::RequestRefresh()
{
    if (globals.commands != nullptr)
        globals.commands->RequestRefresh();
}

void EngineLink::ControllerReported()
{
    if (globals.uiUp)
        globals.stateManager->HandleStops();
}

void EngineLink::ControllerChanged()
{
    globals.ControllerChanged();
}

EngineDialogs* EngineLink::GetDialogs()
{
    return globals.userInterface != nullptr ? &dialogs : nullptr;
}

void EngineLink::DeselectListing()
{
    juce::MessageManager::callAsync (
        []
        {
            if (auto* ui = Globals().userInterface.load())
                ui->ProgramCompleted();
        });
}

void EngineLink::EndLogLine()
{
    globals.PrintNewLine (false);
}

juce::String EngineLink::Translate (const juce::String& text)
{
    return globals.language.Translate (text);
}

void EngineLink::SetStatusText (const juce::String& text)
{
    globals.SetStatusText (text);
}

void EngineLink::SetProgressText (const juce::String& text)
{
    globals.SetProgressText (text);
}

bool EngineLink::IsUIReady()
{
    return globals.IsUIReady();
}

void EngineLink::RunEnded (int lineNumber)
{
    state.StoreStepsPerUnit();
    if (auto* callback = globals.lineNumCB.load())
        callback (lineNumber);
    if (auto* callback = globals.idleCB.load())
        callback();
}

juce::File EngineLink::GetProfileFolder()
{
    return globals.GetProfileFolder();
}

void EngineLink::CopyToClipboard (const juce::String& text)
{
    juce::MessageManager::callAsync ([text] { juce::SystemClipboard::copyTextToClipboard (text); });
}

void EngineLink::SetMDIText (const juce::String& text, const std::function<bool()>& stop)
{
    MessageThread::Run (
        [&all = globals, text]
        {
            if (all.listing != nullptr)
                all.listing->GetMDI().setText (text);
        },
        stop);
}

EngineLink::ScriptResult EngineLink::RunPython (const juce::String& script, bool threaded)
{
    ScriptResultStruct result;
    const bool done = globals.python->Run (script, threaded, &result);
    return {done, result.value, result.text};
}

// ---- Expressions ----

bool ExprLink::WhileWaiting()
{
    const auto* manager = juce::MessageManager::getInstanceWithoutCreating();
    if (globals.motionEngine->IsThisThread())
        globals.motionEngine->WhileWaiting();
    else if (manager != nullptr && manager->isThisTheMessageThread())
    {
        const Permission::Scope newForEachPress;
        if (! juce::MessageManager::getInstance()->runDispatchLoopUntil (1))
            return false; // the application is asked to end
    }
    return ! MessageThread::MustGiveUp();
}

void ExprLink::Print (const std::string& text, bool newLine)
{
    globals.PrintUtf8 (text, newLine);
}

void ExprLink::PrintNewLine (bool force)
{
    globals.PrintNewLine (force);
}

void ExprLink::ClearLog()
{
    globals.ClearLog();
}

void ExprLink::ShowMessage (const std::string& text, const Kestrovan::ExpressionUtils::StopWaiting& stop)
{
    const bool isRun = globals.motionEngine->IsThisThread();
    globals.ShowMessage (juce::MessageBoxIconType::InfoIcon, {}, juceStringFromStdString (text), stop, isRun);
}

void ExprLink::SetStatus (const std::string& text)
{
    globals.SetStatusText (juceStringFromStdString (text));
}

bool ExprLink::IsDisplayInch()
{
    return Settings().units == 1;
}

bool ExprLink::IsProgramInch()
{
    return globals.program->state.units == Interpreter::UnitsInches;
}

// The program's place: while it runs, the machine is still on its way there.
POSITION ExprLink::GetWorkPosition()
{
    const auto& state = globals.program->state;
    const std::lock_guard guard (state.lock);
    return state.workPosition;
}

POSITION ExprLink::GetMachinePosition()
{
    const auto& state = globals.program->state;
    const std::lock_guard guard (state.lock);
    return state.machinePosition;
}

POSITION ExprLink::ToMachine (const POSITION& work)
{
    return globals.program->state.ToMachine (work);
}

POSITION ExprLink::ToWork (const POSITION& machine)
{
    return globals.program->state.ToWork (machine);
}

template <typename Result>
Result ExprLink::Ask (std::function<Result (CommandsCls&)> function)
{
    Kestrovan::ExpressionUtils::Wait wait (*this, Permission()); // outputs may be switched after a stop, too
    return MessageThread::Ask ([&all = globals, function] { return function (*all.commands); }, wait.GetStop())
        .value_or (Result());
}

std::string ExprLink::GetCommandName (int id)
{
    return Ask<std::string> (
        [id] (CommandsCls& commands)
        {
            const auto* item = commands.GetCommand (id);
            return item != nullptr ? MakeLegalFileName (*item).toStdString() : std::string();
        });
}

std::string ExprLink::GetCommandMdi (int id)
{
    return Ask<std::string> (
        [id] (CommandsCls& commands)
        {
            const auto* item = commands.GetCommand (id);
            return item != nullptr ? item->mdiText.toStdString() : std::string();
        });
}

static CommandArgsStruct commandArgs (const Kestrovan::ExpressionUtils::CommandArguments& a)
{
    return {a.kind, a.integer, a.value, a.value2, a.text}; // the kinds have the same numbers
}

static CommandID findCommand (const CommandsCls& commands, const std::string& command, bool isMdi)
{
    return isMdi ? commands.GetCommandIdFromMdi (command) : commands.GetCommandIdFromName (command);
}

bool ExprLink::IsStop (const std::string& command, bool isMdi)
{
    return Command::mayStop (findCommand (*globals.commands, command, isMdi));
}

bool ExprLink::RunCommand (const std::string& name, const Kestrovan::ExpressionUtils::CommandArguments& arguments,
                           const Kestrovan::ExpressionUtils::StopWaiting& stop)
{
    const auto args = commandArgs (arguments);
    return globals.commands->RunCommand (globals.commands->GetCommandIdFromName (name), args.kind != 0 ? &args : nullptr, stop);
}

bool ExprLink::RunMdi (const std::string& mdiText, const Kestrovan::ExpressionUtils::CommandArguments& arguments,
                       const Kestrovan::ExpressionUtils::StopWaiting& stop)
{
    const auto args = commandArgs (arguments);
    return globals.commands->RunCommand (globals.commands->GetCommandIdFromMdi (mdiText), args.kind != 0 ? &args : nullptr, stop);
}

bool ExprLink::StartFile (const std::string& path, const Kestrovan::ExpressionUtils::StopWaiting& stop)
{
    const auto args = CommandArgsStruct::WithText (path);
    return globals.commands->RunCommand (Command::startFile, &args, stop);
}

bool ExprLink::StartCode (const std::string& code, const Kestrovan::ExpressionUtils::StopWaiting& stop)
{
    const auto args = CommandArgsStruct::WithText (code);
    return globals.commands->RunCommand (Command::startCode, &args, stop);
}

double ExprLink::RunPython (const std::string& code, bool threaded)
{
    ScriptResultStruct result;
    if (! globals.uiUp || ! globals.python->Run (juceStringFromStdString (code), threaded, &result))
        return std::numeric_limits<double>::quiet_NaN();
    return std::isfinite (result.value) ? result.value : 0.0;
}

double ExprLink::GetLastRest()
{
    return globals.motionEngine->GetLastRest();
}

bool ExprLink::IsMovedByHand()
{
    auto& machine = *globals.machineState;
    return ! machine.IsIdle() && ! machine.IsProg();
}

bool ExprLink::Start()
{
    return Ask<bool> ([] (CommandsCls& commands) { return commands.machine_Start(); });
}

// These two never wait for the message thread.
bool ExprLink::Stop()
{
    return globals.commands->machine_Stop();
}

bool ExprLink::SetPause (bool pause)
{
    return (pause || ! MessageThread::MustGiveUp()) && globals.commands->machine_SetPause (pause);
}

bool ExprLink::SetOutput (int output, bool on)
{
    return Ask<bool> ([output, on] (CommandsCls& commands) { return commands.machine_SetOutput (output, on); });
}

ExprLink::JogSettings ExprLink::GetJogSettings()
{
    const auto& settings = Settings();
    return {settings.jogSpeed, settings.jogStep, settings.jogRound};
}

void ExprLink::SetJog (bool stepMode, const std::array<double, 9>& axes, double speed, double stepOrRound)
{
    if (! MessageThread::MustGiveUp())
        globals.jogDevice->SetExpressionJog (stepMode, axes.data(), speed, stepOrRound);
}

juce::File ExprLink::GetProfileFile (const std::string& name)
{
    return globals.GetProfileFolder().getChildFile (juceStringFromStdString (name));
}

void ExprLink::QueueDeviceCommand (const std::string& device, const std::string& command)
{
    globals.hidManager->QueueCommand (device, command);
}

// ---- Sound and MIDI ----

void ExprLink::PlayTone (int durationMs, bool siren, double frequency, double levelPercent)
{
    globals.sound->Tone().Play (durationMs, siren, frequency, levelPercent);
}

std::function<bool()> ExprLink::LoadSound (int slot, const juce::File& file)
{
    return [=, sound = globals.sound] { return sound->Load (slot, file); };
}

// clang-format off
void ExprLink::UnloadSound (int slot) { globals.sound->Slot (slot).Unload(); }
void ExprLink::PlaySound (int slot) { globals.sound->Slot (slot).Play(); }
void ExprLink::StopSound (int slot) { globals.sound->Slot (slot).Stop(); }
bool ExprLink::IsSoundPlaying (int slot) { return globals.sound->Slot (slot).IsPlaying(); }
int ExprLink::SendMidi (const juce::MidiMessage& message) { return globals.midiOut->SendToAll (message); }
int ExprLink::GetMidiInChannel() { return globals.midiIn->GetChannel(); }
int ExprLink::GetMidiInProgram() { return globals.midiIn->GetProgram(); }
int ExprLink::GetMidiInNote (int note) { return globals.midiIn->GetNote (note); }
int ExprLink::GetMidiInController (int controller) { return globals.midiIn->GetController (controller); }
// clang-format on
