/*
 * Runs the application's program through an interpreter of its own and receives the result as its
 * consumer. The constructor prepares a copy of the modal state, and RunProgram works on this copy.
 */
#include "converters/export/ExportConverter.h"

#include "interpreter/run/Program.h"
#include "machine/MachineStateProvider.h"

ExportConverter::ExportConverter (const juce::File& targetFile, const ConverterHost& application, Start start)
    : target (targetFile.getFullPathName().toStdString()), host (application)
{
    auto& current = host.program.state;
    {
        const std::lock_guard<Interpreter::StateLock> guard (current.lock);
        state.CopyFrom (&current, false);
    }
    state.namedValues.CopyFrom (&current.namedValues);
    // Names must be looked up in the copy, not in the application's state.
    state.namedValues.SetLookup (&state, &state);
    state.toolOffset.SetZero();

    auto* machine = current.GetMachineStateProvider();
    if (start == Start::Machine && machine != nullptr)
        machine->UpdateModalState (&state);
    // Without a machine or a known position the start is left open, even if another one was asked
    // for.
    if (start == Start::Zero || machine == nullptr || ! state.HasPosition())
        state.ClearPositions();
}

bool ExportConverter::RunProgram()
{
    struct Handler : Kestrovan::ThreadHandler
    {
        explicit Handler (ExportConverter& converter) : owner (converter) {}
        bool ThreadProgress (std::thread::id, double progress) override
        {
            // A failure of the converter stops the interpreter, just as an abort does.
            return ! owner.hasFailed && owner.Progress (std::min (progress, 1.0));
        }
        ExportConverter& owner;
    } handler (*this);

    Interpreter::ErrorListCls errors;
    Interpreter::InterpreterCls interpreter (errors, host.services);
    interpreter.SetSubsPaths (host.program.subsPaths);
    interpreter.SetModalState (&state, nullptr);
    interpreter.SetOptions (host.program.runOptions);
    auto& options = *interpreter.GetOptions();
    // Set after SetOptions, so that they override the program's own options.
    options.runEvents = options.drawArrows = false;
    options.tolerateNonFinite = options.drawExtraMoves = options.drawHidden = true;
    interpreter.SetConsumers (nullptr, this);
    interpreter.SetProgram (&host.program.lines);
    Begin (host.program.lines.GetLineCount(), state.machinePosition);
    // Subroutines have to be known before the pass that calls them.
    return interpreter.ScanSubroutines (&handler) == Interpreter::InterpEnd &&
           interpreter.LoadPass (&handler) == Interpreter::InterpEnd && ! hasFailed;
}
