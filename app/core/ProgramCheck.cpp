#include "app/core/ProgramCheck.h"

#include "app/core/Globals.h"
#include "motion/engine/MachineState.h"

ProgramCheck::ProgramCheck (bool fromMachine) : folders (Globals().program->subsPaths), options (Globals().program->loadOptions)
{
    state.CopyFrom (&Globals().program->state, true);
    state.ClearPositions();
    state.toolOffset = POSITION();
    if (fromMachine)
    {
        Globals().machineState->UpdateModalState (&state);
        options.kind = Interpreter::RunKind::Command;
    }
}

int ProgramCheck::Run (Interpreter::LineListCls& lines, Kestrovan::ThreadHandler& handler)
{
    Interpreter::InterpreterCls interpreter (errors, Globals().GetInterpServices());
    interpreter.SetSubsPaths (folders);
    interpreter.SetModalState (&state, nullptr);
    interpreter.SetOptions (options);
    interpreter.SetConsumers (nullptr, nullptr);
    interpreter.SetProgram (&lines);
    const int status = interpreter.ScanSubroutines (&handler);
    return status == Interpreter::InterpEnd ? interpreter.LoadPass (&handler) : status;
}
