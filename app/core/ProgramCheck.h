#pragma once

#include "interpreter/run/Interpreter.h"
#include "interpreter/run/Program.h"

/**
    Interprets a program as a preview does: nothing moves, and its limits end endless loops. Made on the message thread from the
    state of the loaded program; runs on any.
*/
class ProgramCheck
{
public:
    /** fromMachine: typed lines, which begin at the machine's position and keep its modes and its tool's offset. */
    explicit ProgramCheck (bool fromMachine);

    /** An InterpStatus; the errors say why it isn't InterpEnd. The handler may cancel. */
    int Run (Interpreter::LineListCls& lines, Kestrovan::ThreadHandler& handler);

    Interpreter::ErrorListCls errors;

private:
    Interpreter::ModalStateCls state;
    const Interpreter::SubsPathCls folders;
    Interpreter::InterpOptions options;
};
