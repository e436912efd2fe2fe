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
        options.loopTime = 100; // the operator waits for the machine to move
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
    Interpreter::InterpreterCls interpreter (errors, Globals().GetInterpServices());
    interpreter.SetSubsPaths (folders);
    interpreter.SetModalState (&state, nullptr);
    interpreter.SetOptions (options);
    interpreter.SetConsumers (nullptr, nullptr);
    interpreter.SetProgram (&lines);
    const int status = interpreter.ScanSubroutines (&handler);
    return status == Interpreter::InterpEnd ? interpreter.LoadPass (&handler) : status;
}
