#pragma once

#include "converters/ImportOptions.h"
#include "converters/tests/ConverterApplication.h"

#include <fstream>

/** Options that leave nothing but the shapes in the program, as and where they were drawn. */
inline ImportCADData plainOptions()
{
    ImportCADData options;
    options.SortShapes = options.SafeHeightEnabled = options.UseSpindle = false;
    options.Mode = 1;
    options.FeedSpeed = options.PlungeSpeed = 1000;
    return options;
}

template <typename Format>
struct PlainDrawing
{
    explicit PlainDrawing (const std::string& content, ImportCADData options = plainOptions())
    {
        const juce::TemporaryFile file;
        std::ofstream (file.getFile().getFullPathName().toStdString(), std::ios::binary) << content;
        options.File = file.getFile();
        result = Format (options, application.host).Run (nullptr);
        bool started = false;
        for (const auto& line : application.Lines())
        {
            if (started && line[0] != ';')
                moves += line == "%" ? "" : line + "|";
            started = started || line == "G90" || line == "(no elements)";
        }
    }

    ConverterApplication application;
    int result;
    std::string moves; // each with a bar after it
};
