#pragma once

#include "converters/Converter.h"
#include "interpreter/run/Program.h"
#include "interpreter/run/tests/RunProgram.h"
#include "settings/SettingsTable.h"

/** What a converter needs of the application: default settings and an empty program. */
struct ConverterApplication
{
    ConverterApplication() { LoadSettingsRecord (juce::PropertySet(), services.settings); }

    std::vector<std::string> Lines() const
    {
        std::vector<std::string> lines;
        for (int i = 0; i < program.lines.GetLineCount(); ++i)
            lines.push_back (program.lines.GetLine (i));
        return lines;
    }
    std::string Text() const // the lines, each with a line feed
    {
        std::string text;
        for (const auto& line : Lines())
            text += line + "\n";
        return text;
    }

    TestServices services;
    Interpreter::ProgramCls program{services};
    const ConverterHost host{program, services};
};

/** Asks for an end after so many progress reports. */
struct ImpatientHandler : Kestrovan::ThreadHandler
{
    explicit ImpatientHandler (int reports) : left (reports) {}
    bool ThreadProgress (std::thread::id, double) override { return left-- > 0; }
    int left;
};
