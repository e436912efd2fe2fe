#include "app/commands/ImportFormats.h"

#include "app/commands/Handlers.h"
#include "app/commands/StartConversion.h"
#include "converters/csv/CSV2GCode.h"
#include "converters/midi/Midi2GCode.h"

namespace
{
bool openScript (const juce::File& file, const juce::String& text)
{
    return Globals().commands->ImportPythonScript (file, text);
}

template <typename Format>
bool openPlain (const juce::File& file, const juce::String&)
{
    return startImport<Format> (file);
}

constexpr ImportFormat formats[] = {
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

constexpr ExportFormat exportFormats[] = {{221, FileDxf, Handlers::exportDxf}, {222, FileCsv, Handlers::exportCsv}};

template <typename Row, size_t count, typename Value>
const Row* find (const Row (&rows)[count], Value Row::*field, Value value)
{
    const auto found = std::find_if (std::begin (rows), std::end (rows), [&] (const auto& row) { return row.*field == value; });
    return found != std::end (rows) ? found : nullptr;
}
}

const ImportFormat* findImportFormat (CommandID command)
{
    return find (formats, &ImportFormat::command, command);
}

const ImportFormat* findImportFormat (FileTypeEnum fileType)
{
    return find (formats, &ImportFormat::fileType, fileType);
}

const ExportFormat* findExportFormat (CommandID command)
{
    return find (exportFormats, &ExportFormat::command, command);
}

bool importFile (CommandsCls& commands, CommandID command)
{
    const auto* format = findImportFormat (command);
    if (format == nullptr || commands.IsControllerRunning())
        return false;
    juce::String extension, filter;
    const juce::File file (commands.ShowFileDialog (format->fileType, {}, false, extension, filter));
    return file.existsAsFile() && format->open (file, {});
}

// A cancelled file dialog gives no name: the options can still be looked at, and nothing is written.
bool exportFile (CommandsCls& commands, CommandID command)
{
    const auto* format = findExportFormat (command);
    if (format == nullptr || commands.IsControllerRunning() || ! Globals().IsProgramLoaded())
        return false;
    juce::String extension, filter;
    return format->save (juce::File (commands.ShowFileDialog (format->fileType, {}, true, extension, filter)));
}
