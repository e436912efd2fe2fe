#pragma once

#include "app/commands/CommandItem.h"
#include "app/commands/FileTypes.h"

class CommandsCls;

// A kind of file that a converter turns into a program. Menu, recent files, command line, a drop on the window and other programs
// all open such a file through its row.
struct ImportFormat
{
    CommandID command;
    FileTypeEnum fileType;
    // Asks for the options where the format has some (askForOptions in ui/dialogs), and starts the converter
    // (CommandsCls::ImportProgram). Null: there is none yet. The text is what a generator hands to its script.
    bool (*open) (const juce::File& file, const juce::String& text);
};

// The other way: what can be made of a program.
struct ExportFormat
{
    CommandID command;
    FileTypeEnum fileType;
    bool (*save) (const juce::File& target); // null: there is no converter yet
};

// Their tables lie in ui/commands, as the table of commands does.
void setFormats (const std::vector<ImportFormat>& imports, const std::vector<ExportFormat>& exports);

const ImportFormat* findImportFormat (CommandID command);
const ImportFormat* findImportFormat (FileTypeEnum fileType);
const ExportFormat* findExportFormat (CommandID command);

// The commands File/Import ... and File/Export ...
bool importFile (CommandsCls& commands, CommandID command);
bool exportFile (CommandsCls& commands, CommandID command);
