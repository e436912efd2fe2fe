#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/commands/MotionCallbacks.h"
#include "app/core/Globals.h"
#include "app/core/PressMoment.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "core/Permission.h"
#include "core/TextConvert.h"
#include "interpreter/parser/Program.h"
#include "interpreter/state/ProgramModes.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "motion/planner/MotionInterp.h"

namespace
{
bool isNumber (const CommandArgsStruct* args)
{
    return args != nullptr && args->kind == CommandArgsStruct::Value;
}

bool isText (const CommandArgsStruct* args)
{
    return args != nullptr && args->kind == CommandArgsStruct::Text && ! args->text.empty() && Globals().uiUp;
}

juce::String textOf (const CommandArgsStruct* args)
{
    return juceStringFromStdString (args->text);
}

// Empty when there is nothing to run.
juce::File fileOf (const CommandArgsStruct* args)
{
    const auto file = Globals().GetProfileFolder().getChildFile (textOf (args));
    return file.existsAsFile() && file.getSize() > 0 ? file : juce::File();
}
}

// A run that neither pauses nor waits for an answer goes on by itself.
bool CommandsCls::IsMachineMoving() const
{
    auto& globals = Globals();
    const auto& engine = *globals.motionEngine;
    auto& machine = *globals.machineState;
    const bool waits = engine.IsRunIdle() || engine.CanResume() || engine.IsBusy() || globals.GetOpenQuestionCount() > 0;
    return globals.jogDevice->IsJogging() ||
           (IsControllerReady() && (! waits || ! machine.IsBufferEmpty() || machine.GetSpindleDir() != 0));
}

// The second of two quick presses takes nothing back, whoever made the first one: people press twice to be sure, and a held key
// repeats.
std::optional<bool> CommandsCls::PressEStop()
{
    constexpr double quickMs = 700;
    const double last = std::max (estopTime.exchange (Clock::Milliseconds()), Globals().motionEngine->GetEStopBegin());
    const double since = 1000.0 * PressMoment::Get() - last;
    const bool inForce = Globals().motionEngine->GetAbortState() >= RunStateCls::EStopRequested;
    const bool goesOn = 1000.0 * PressMoment::GetBegin() < last;                         // the same press still
    const bool isUnseen = inForce && ! PressMoment::HasSeen (PressMoment::ShownSince()); // pressed to close a box
    const bool mayStop = since < 0.0 || IsMachineMoving();                               // also one that arrives late
    if ((since < quickMs || goesOn || isUnseen) && (inForce || ! mayStop))
    {
        if (inForce)
            Permission::Stop(); // he doesn't know whose it is: nobody else may release it, and go on
        return {};
    }
    return ! inForce;
}

int CommandsCls::ExecutePressed (CommandID id, CommandArgsStruct* args)
{
    if (auto* ui = Globals().userInterface.load(); ui != nullptr && id == Command::exitProgram)
        return ui->Leave();
    if (id == Command::start)
    {
        constexpr double moment = 2.0; // s, in which who believes that it goes on may want to hold it
        const int done = ExecuteCommand (id, args);
        if (const double press = Permission::Current().GetPress(); done == 0 && std::isfinite (press))
            pausePress = press + moment;
        return done;
    }
    if (id != Command::emergencyStop || isNumber (args))
        return ExecuteCommand (id, args);
    const auto on = PressEStop();
    return ! on || machine_SetEStop (*on);
}

// The machine stops first; whatever else works gives up after it. Who was stopped himself may still
// stop, but release nothing.
bool CommandsCls::machine_SetEStop (bool on)
{
    if (! on && (MessageThread::MustGiveUp() || ! Permission::Current().IsValid()))
        return false;
    if (on)
        Permission::Stop(); // also when one is in force: whoever was about to release it has asked before
    const bool done = Globals().machineState->CtrlEStop (on);
    if (on)
    {
        estopTime = Clock::Milliseconds();
        threadHandler.Abort();
    }
    RequestRefresh();
    return done;
}

bool CommandsCls::machine_EStop (CommandArgsStruct* args)
{
    // What is no number must never release the stop.
    if (isNumber (args))
        return machine_SetEStop (! (args->value <= 0.0));
    return machine_SetEStop (Globals().motionEngine->GetAbortState() <= RunStateCls::Stopped);
}

bool CommandsCls::machine_Start()
{
    auto& engine = *Globals().motionEngine;
    if (! IsControllerReady())
        return false;
    if (IsControllerRunning())
        return engine.CanResume() && ! engine.IsRunIdle() && engine.RequestResume();
    if (Globals().IsProgramLoaded())
        return engine.StartProgram (_MotionEngine_CB, 0, 0, 1);
    RequestRefresh();
    Globals().RefreshWindow();
    return false;
}

bool CommandsCls::machine_Stop()
{
    auto& engine = *Globals().motionEngine;
    const bool effective = ! engine.IsRunIdle() && engine.GetAbortState() <= RunStateCls::ResumeRequested;
    return engine.RequestStop() && effective; // without a run it still holds for what is about to start
}

bool CommandsCls::ChangePause (bool pause)
{
    auto& engine = *Globals().motionEngine;
    const bool running = ! engine.IsRunIdle();
    const bool done = (pause ? engine.RequestPause() : engine.RequestResume()) && running;
    const auto* text = JogText::Current();
    const std::lock_guard<std::mutex> guard (pauseLock);
    if (pause && (done || text == nullptr))
        pausedBy = text != nullptr ? text->GetName() : std::string();
    return done;
}

// A text that is evaluated again and again tells of a lever, perhaps. It goes on only from the pause that it has made itself:
// neither from a halt nor from somebody else's pause.
bool CommandsCls::MayEndPause()
{
    const auto* text = JogText::Current();
    if (text == nullptr)
        return true;
    const std::lock_guard<std::mutex> guard (pauseLock);
    if (! Globals().machineState->IsPause())
        pausedBy.clear();
    return pausedBy == text->GetName() && Globals().motionEngine->GetPlannerState() != MotionInterp::StateHalted;
}

bool CommandsCls::machine_SetPause (bool pause)
{
    return (pause || MayEndPause()) && ChangePause (pause);
}

bool CommandsCls::machine_Pause (CommandArgsStruct* args)
{
    if (isNumber (args))
        return std::isfinite (args->value) && machine_SetPause (args->value > 0.0);
    // Pressed twice it must not send on a machine that still moves, nor pressed again and again one that has come to rest
    // meanwhile.
    const auto& engine = *Globals().motionEngine;
    const bool paused = engine.GetAbortState() == RunStateCls::Paused;
    const double press = Permission::Current().GetPress();
    const bool insists = std::isfinite (press) && press - pausePress.exchange (press) < Permission::reaction;
    return (! paused || (engine.IsResting() && ! insists)) && ChangePause (! paused);
}

std::optional<bool> CommandsCls::RunStop (CommandID id, CommandArgsStruct* args)
{
    if (Command::isStop (id))
        return ExecuteCommand (id, args) != 0;
    const auto& engine = *Globals().motionEngine;
    const bool rests = engine.GetAbortState() == RunStateCls::Paused && engine.IsResting();
    if (id != Command::pauseOrGoOn || (isNumber (args) ? ! (args->value > 0.0) : rests))
        return {};
    return Globals().machineState->IsPauseEnabled() && machine_SetPause (true);
}

bool CommandsCls::machine_TestFile (CommandArgsStruct* args)
{
    if (! isText (args))
        return false;
    const auto file = fileOf (args);
    int line = 0;
    std::string error;
    return file != juce::File() && Globals().TestFile (file.getFullPathName(), line, error);
}

bool CommandsCls::machine_TestCode (CommandArgsStruct* args)
{
    int line = 0;
    std::string error;
    return isText (args) && Globals().TestCode (args->text, line, error);
}

bool CommandsCls::machine_StartFile (CommandArgsStruct* args)
{
    const auto* item = GetCommand (Command::startFile);
    if (! isText (args) || item == nullptr || ! item->enabled || ! Globals().motionEngine->IsReadyForCommand())
        return false;
    bool answered = false;
    const auto file = Globals().GetProfileFolder().getChildFile (textOf (args));
    if (Globals().program->state.toolUnknown)
    {
        Globals().PostWarning (Translate (Interpreter::unknownToolText));
        return false;
    }
    const auto text = LoadPressedScript (file, answered);
    return text.isNotEmpty() && RunText (text, false, true, file.getFullPathName());
}

bool CommandsCls::machine_StartCode (CommandArgsStruct* args)
{
    const auto* item = GetCommand (Command::startCode);
    return isText (args) && item != nullptr && item->enabled && Globals().motionEngine->IsReadyForCommand() &&
           RunText (textOf (args), false, true);
}
