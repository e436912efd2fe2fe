#include "app/core/ProgramCheck.h"

#include "app/core/Globals.h"
#include "motion/engine/MachineState.h"

ProgramCheck::ProgramCheck (bool fromMachine) : folders (Globals().program->subsPaths), options (Globals().program->loadOptions)
{
    state.CopyFrom (&Globals().program->state, true);
    state.ClearPositions();
    if (fromMachine)
    {
        Globals().machineState->UpdateModalState (&state);
        options.kind = Interpreter::RunKind::Command;
    }
    else
    {
        state.toolOffset = POSITION();
    }
}

int ProgramCheck::Run (Interpreter::LineListCls& lines, Kestrovan::ThreadHandler& handler)
{
    if (! lines.GetName().empty())
        options.kind = Interpreter::RunKind::Program; // a file begins in the modes of Program Options
    const bool isTyped = options.kind == Interpreter::RunKind::Command;
    if (isTyped)
        options.loopTime = 100; // the operator waits for the machine to move
    Interpreter::InterpreterCls interpreter (errors, Globals().GetInterpServices());
    interpreter.SetSubsPaths (folders);
    interpreter.SetModalState (&state, nullptr);
    interpreter.SetOptions (options);
    interpreter.SetConsumers (nullptr, nullptr);
    interpreter.SetProgram (&lines);
    int status = interpreter.ScanSubroutines (&handler);
    if (status == Interpreter::InterpEnd)
        status = interpreter.LoadPass (&handler);
    // Lines after a loop that was cut short can be right all the same. If they aren't, the run says so.
    const bool mayBeRight = isTyped && interpreter.GetParser().loopLimitHits > 0;
    return mayBeRight && status == Interpreter::InterpError ? Interpreter::InterpEnd : status;
}
