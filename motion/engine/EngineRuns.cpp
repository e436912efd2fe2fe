#include "interpreter/exec/MoveGeometry.h"
#include "interpreter/run/Program.h"
#include "interpreter/state/ProgramModes.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "motion/engine/MotorSteps.h"
#include "settings/Settings.h"

using Guard = std::lock_guard<std::recursive_mutex>;

static constexpr size_t mostRunItems = 4;

// ---- Readiness ----

bool MotionEngineCls::IsReadyForCommand()
{
    const Guard guard (engineLock);
    if (! machine.IsBufferEmpty() || ! machine.IsVersionValid() || machine.GetConnectTime() != connectTime)
        return false;
    if (runMode == RunIdle)
        return endEvent == RunWork::Goes; // else the events of the last run come first
    return runMode == ProgramRunning && plannerState == MotionInterp::StateHalted && work.stopPause && CanResume();
}

bool MotionEngineCls::IsIdle()
{
    const Guard guard (engineLock);
    return runMode == RunIdle && IsReadyForCommand();
}

bool MotionEngineCls::Refuse (const char* message, const Callback& done)
{
    ShowError (services.Translate (message));
    if (done)
        done();
    return false;
}

// ---- The loaded program ----

bool MotionEngineCls::StartProgram (Callback done, int firstLine, int lastLine, int loops)
{
    if (! machine.IsBufferEmpty())
        return false;
    if (! machine.IsVersionValid())
        return Refuse ("Firmware version is not correct!", done);

    auto& program = services.GetProgram();
    const char* refusal = nullptr;
    {
        const Guard guard (engineLock);
        if (! IsIdle() || ! prepared.empty() || program.IsLoading())
            refusal = "Motion engine is not ready!";
        else if (! program.IsLoaded())
            refusal = "Program is empty";
        else if (firstLine < 0)
            refusal = "No line is selected!";
        else if (program.state.toolUnknown)
            refusal = Interpreter::unknownToolText;
        else
        {
            PrepareInterpreter (program.interpreter, program.runOptions);
            program.interpreter.SetStartRange (loops, firstLine, lastLine);
            const std::pair<const char*, int> parameters[] = {{"_start_firstline", firstLine >= 1 ? firstLine + 1 : 0},
                                                              {"_start_lastline", lastLine >= 1 ? lastLine + 1 : 0},
                                                              {"_start_loops", loops}};
            for (const auto& [name, value] : parameters)
                program.state.namedValues.SetValue (std::string (name), true, true, -1, true, value);
            if (! Admit (RunRequested, Permission::Current()))
                return false; // stopped before it began
            programDone = std::move (done);
        }
    }
    return refusal == nullptr || Refuse (refusal, done);
}

void MotionEngineCls::PrepareInterpreter (Interpreter::InterpreterCls& interp, const Interpreter::InterpOptions& options)
{
    auto& program = services.GetProgram();
    interp.SetSubsPaths (program.subsPaths);
    interp.SetModalState (&program.state, &program.storedState);
    interp.SetOptions (options);
    interp.SetConsumers (nullptr, nullptr);
}

// ---- Commands ----

Interpreter::InterpreterCls* MotionEngineCls::BeginCommand (Callback done)
{
    if (! machine.IsBufferEmpty())
        return nullptr;
    if (! machine.IsVersionValid())
    {
        Refuse ("Firmware version is not correct!", done);
        return nullptr;
    }
    {
        const Guard guard (engineLock);
        if (IsReadyForCommand() && runItems.size() + prepared.size() < mostRunItems)
        {
            auto item = std::make_unique<RunItem>();
            item->lines = std::make_unique<Interpreter::LineListCls>();
            item->interp =
                std::make_unique<Interpreter::InterpreterCls> (services.GetProgram().errors, services.GetInterpServices());
            item->done = std::move (done);
            PrepareInterpreter (*item->interp, services.GetProgram().commandOptions);
            item->interp->GetOptions()->kind = Interpreter::RunKind::Command;
            item->interp->SetProgram (item->lines.get());
            prepared.push_back (std::move (item));
            return prepared.back()->interp.get();
        }
    }
    Refuse ("Motion engine is not ready!", done);
    return nullptr;
}

bool MotionEngineCls::StartRun (Interpreter::InterpreterCls* interp, bool scanSubs, const RunVars* vars)
{
    const Guard guard (engineLock);
    const auto place = std::find_if (prepared.begin(), prepared.end(), [=] (const auto& p) { return p->interp.get() == interp; });
    if (place == prepared.end() || ! IsReadyForCommand())
        return false;
    (*place)->scanSubs = scanSubs;
    if (vars != nullptr)
        (*place)->vars = *vars;
    if (! StartItem (*place, RunRequested))
        return false;
    prepared.erase (place);
    return true;
}

/** Under engineLock, when ready. The item is taken when its run begins. */
bool MotionEngineCls::StartItem (std::unique_ptr<RunItem>& item, int mode)
{
    const bool nested = runMode == ProgramRunning;
    if (! Admit (mode, item->permission))
        return false;
    item->nested = nested;
    runItems.push_back (std::move (item));
    runItemCount = (int) runItems.size();
    return true;
}

bool MotionEngineCls::EndCommand (Interpreter::InterpreterCls* interp)
{
    const Guard guard (engineLock);
    const auto item = std::find_if (prepared.rbegin(), prepared.rend(),
                                    [=] (const auto& p) { return interp == nullptr || p->interp.get() == interp; });
    if (item == prepared.rend())
        return prepared.empty();
    prepared.erase (std::next (item).base());
    return true;
}

bool MotionEngineCls::RunCode (Callback done, const juce::String& text, bool scanSubs, const RunVars* vars,
                               const juce::String& file)
{
    auto* interp = BeginCommand (done);
    if (interp == nullptr)
        return false;
    if (text.isNotEmpty())
        interp->GetProgram()->LoadLines (Kestrovan::WStringList (text.toWideCharPointer()), file.toWideCharPointer());
    if (file.isNotEmpty())
        interp->GetOptions()->kind = Interpreter::RunKind::Program;
    if (StartRun (interp, scanSubs, vars))
        return true;
    EndCommand (interp);
    if (Permission::Current().Holds())
        return Refuse ("Motion engine is not ready!", done);
    if (done) // stopped before it began: that needs no message
        done();
    return false;
}

// ---- Jogs ----

/** The owner's event may refuse the jog. It runs without a lock: check again after it whether the engine is ready. */
bool MotionEngineCls::AllowJog()
{
    if (! IsReadyForCommand())
        return false;
    if (std::isfinite (services.RunOnJog()))
        return true;
    Print ("|!Abort");
    return false;
}

bool MotionEngineCls::StartJogMove()
{
    auto item = std::make_unique<RunItem>();
    if (! AllowJog())
        return false;
    item->records.push_back (std::make_unique<MotionCmd::Data> (MotionCmd::Jog));
    const Guard guard (engineLock);
    return IsReadyForCommand() && StartItem (item, JogRequested);
}

bool MotionEngineCls::StartJogToTarget (const double* directions, double speed, double step)
{
    constexpr double smallestStep = 0.001;
    constexpr double slowestSpeed = 0.01;
    auto item = std::make_unique<RunItem>();
    if (! AllowJog())
        return false;

    auto record = std::make_unique<MotionCmd::Data> (MotionCmd::MoveLine);
    auto& move = record->move;
    POSITION end = machine.GetPlace (stepEnd);
    bool anyAxis = false;
    for (int i = 0; i < axisCount; ++i)
    {
        const bool given = std::isfinite (directions[i]) && std::abs (directions[i]) >= 1e-13;
        const double perUnit = services.GetSettings().motorStepsPerUnit[i];
        anyAxis = anyAxis || given;
        end.values[i] += given ? directions[i] * std::max (smallestStep, step) : 0.0;
        move.axisGiven[i] = given;
        move.startPosition[i] = machine.GetMotorPositionAxis (i);
        move.endPosition[i] = getMotorStep (end.values[i], perUnit) / perUnit;
    }
    if (! anyAxis)
        return false;
    stepEnd = end;
    Interpreter::CalcMoveGeometry (*record, services.GetSettings(), &machine);
    move.speed = move.feedRate = std::max (slowestSpeed, speed);

    item->records.push_back (std::move (record));
    item->records.push_back (std::make_unique<MotionCmd::Data> (MotionCmd::End));
    const Guard guard (engineLock);
    return IsReadyForCommand() && StartItem (item, JogRequested);
}
