#pragma once

#include "converters/Converter.h"
#include "interpreter/run/Interpreter.h"
#include "interpreter/state/ModalState.h"

// Runs the loaded program without a machine, from where the modes stand now, and hears its tool path.
class ExportConverter : public Converter, protected Interpreter::InterpreterPosCls
{
protected:
    enum class Start
    {
        Zero,
        Machine // where it is known
    };
    ExportConverter (const juce::File& targetFile, const ConverterHost& application, Start start);

    bool RunProgram(); // false when it did not come to its end

    const std::string target;
    bool hasFailed = false; // nothing more can be written: the run ends

private:
    const ConverterHost host;
    Interpreter::ModalStateCls state;
};
