#pragma once

#include "app/commands/CommandItem.h"
#include "app/commands/FileTypes.h"

class CommandsCls;

// A kind of file that a converter turns into a program. Menu, recent files, command line, a drop on the window and other programs
// all take the same way: through its row.
struct ImportFormat
{
    CommandID command;
    FileTypeEnum fileType;
    // Asks for the options where the format has some, and starts the converter. Null: there is none yet. The text is what a
    // generator hands to its script.
    bool (*open) (const juce::File& file, const juce::String& text);
};

const ImportFormat* findImportFormat (CommandID command);
const ImportFormat* findImportFormat (FileTypeEnum fileType);

// The commands File/Import ...
bool importFile (CommandsCls& commands, CommandID command);
