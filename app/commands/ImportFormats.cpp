/*
 * Finds a format's row by command or by file type in two tables and runs the import and export
 * commands through it. The tables are handed in once by address, so setFormats has to come before
 * the first lookup: the pointers start as null and the finders dereference them unchecked.
 */
#include "app/commands/ImportFormats.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"

namespace
{
const std::vector<ImportFormat>* importFormats = nullptr;
const std::vector<ExportFormat>* exportFormats = nullptr;

template <typename Row, typename Value>
const Row* find (const std::vector<Row>& rows, Value Row::*field, Value value)
{
    // A linear search: if two rows share a value, the first one wins.
    const auto found = std::find_if (rows.begin(), rows.end(), [&] (const Row& row) { return row.*field == value; });
    return found != rows.end() ? &*found : nullptr;
}
}

void setFormats (const std::vector<ImportFormat>& imports, const std::vector<ExportFormat>& exports)
{
    // Only the addresses are kept, so both tables must outlive the last lookup.
    importFormats = &imports;
    exportFormats = &exports;
}

const ImportFormat* findImportFormat (CommandID command)
{
    return find (*importFormats, &ImportFormat::command, command);
}

const ImportFormat* findImportFormat (FileTypeEnum fileType)
{
    return find (*importFormats, &ImportFormat::fileType, fileType);
}

const ExportFormat* findExportFormat (CommandID command)
{
    return find (*exportFormats, &ExportFormat::command, command);
}

bool importFile (CommandsCls& commands, CommandID command)
{
    const auto* format = findImportFormat (command);
    if (format == nullptr || commands.IsControllerRunning())
        return false;
    juce::String extension, filter;
    const juce::File file (commands.ShowFileDialog (format->fileType, {}, false, extension, filter));
    // A cancelled dialog gives an empty path, which is no existing file, so the converter is not
    // started.
    return file.existsAsFile() && format->open (file, {});
}

// A cancelled file dialog gives no name: the options can still be looked at, and nothing is written.
bool exportFile (CommandsCls& commands, CommandID command)
{
    const auto* format = findExportFormat (command);
    if (format == nullptr || commands.IsControllerRunning() || ! Globals().IsProgramLoaded())
        return false;
    juce::String extension, filter;
    // The loaded program's own name is what the dialog starts from.
    const juce::File open (juce::String (Globals().program->GetName().c_str()));
    return format->save (juce::File (commands.ShowFileDialog (format->fileType, open, true, extension, filter)));
}
