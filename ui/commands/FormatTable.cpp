/*
 * Lists the file formats for import and export, each row with a number, a format and the function
 * that does the work. Formats without options go straight to their converter or to the script
 * import, the others through Handlers.
 */
#include "app/commands/StartConversion.h"
#include "converters/csv/CSV2GCode.h"
#include "converters/midi/Midi2GCode.h"
#include "ui/commands/Handlers.h"
#include "ui/commands/Tables.h"

namespace
{
bool openScript (const juce::File& file, const juce::String& text)
{
    return Globals().commands->ImportPythonScript (file, text);
}

// Gives a converter without options the signature that the table needs; the text goes unused.
template <typename Format>
bool openPlain (const juce::File& file, const juce::String&)
{
    return startImport<Format> (file);
}
}

// Built at the first call and kept from then on, so callers may hold the reference.
const std::vector<ImportFormat>& importTable()
{
    // clang-format off
    static const std::vector<ImportFormat> formats = {
        {110, FileDxf, Handlers::importDxf},
        {111, FilePlot, Handlers::importPlot},
        {112, FileSvg, Handlers::importSvg},
        {113, FileGerber, Handlers::importGerber},
        {114, FileDrill, Handlers::importDrill},
        {115, FileCsv, openPlain<CSV2GCode>},
        {116, FileImage, Handlers::importImage},
        {117, FileMidi, openPlain<Midi2GCode>},
        {118, FilePython, openScript},
    };
    // clang-format on
    return formats;
}

const std::vector<ExportFormat>& exportTable()
{
    static const std::vector<ExportFormat> formats = {{221, FileDxf, Handlers::exportDxf}, {222, FileCsv, Handlers::exportCsv}};
    return formats;
}
