#include "app/core/Globals.h"
#include "core/StringList.h"
#include "core/TextConvert.h"
#include "interpreter/parser/Program.h"
#include "motion/engine/MachineState.h"

bool MyGlobalsCls::TestLineList (Interpreter::LineListCls& lines, int& line, std::string& error)
{
    Interpreter::ErrorListCls errors;
    Interpreter::InterpreterCls interpreter (errors, GetInterpServices());
    Interpreter::ModalStateCls state;
    state.CopyFrom (&program->state, true);
    state.ClearPositions();
    state.toolOffset = POSITION();
    machineState->UpdateModalState (&state);

    interpreter.SetSubsPaths (program->subsPaths);
    interpreter.SetModalState (&state, nullptr);
    interpreter.SetOptions (program->loadOptions);
    interpreter.SetConsumers (nullptr, nullptr);
    interpreter.SetProgram (&lines);
    const int status = interpreter.Run (false);
    if (status == 0 || status == -1)
        return true;

    errors.GetLine (line);
    ++line;
    error = errors.GetText (false);
    return false;
}

bool MyGlobalsCls::TestFile (const juce::String& path, int& line, std::string& error)
{
    Interpreter::LineListCls lines;
    if (lines.LoadFile (toWide (path)) < 0)
    {
        line = 0;
        error = lines.GetLoadError();
        return false;
    }
    return TestLineList (lines, line, error);
}

bool MyGlobalsCls::TestCode (const std::string& text, int& line, std::string& error)
{
    Interpreter::LineListCls lines;
    lines.LoadLinesUtf8 (Kestrovan::StringList (text), {});
    return TestLineList (lines, line, error);
}
