#pragma once

#include "converters/ImportOptions.h"
#include "converters/export/ExportConverter.h"
#include "core/ReplaceFile.h"

// A row for each move of the program, the axes in the order of the position display.
class GCode2CSV : public ExportConverter
{
public:
    GCode2CSV (const ExportCSVData& chosen, const ConverterHost& application);

private:
    bool Convert() override;
    bool Move (int line, const POSITION& end, int kind, int value, const char* axisGiven, int colour) override;

    const ExportCSVData options;
    std::vector<unsigned> columns; // axes
    FileReplacement file;
    POSITION last = POSITION::Invalid();
};
