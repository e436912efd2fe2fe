#include "app/commands/ImportFormats.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"

namespace
{
bool openScript (const juce::File& file, const juce::String& text)
{
    return Globals().commands->ImportPythonScript (file, text);
}

constexpr ImportFormat formats[] = {
    {110, FileDxf, nullptr},    {111, FilePlot, nullptr},  {112, FileSvg, nullptr},
    {113, FileGerber, nullptr}, {114, FileDrill, nullptr}, {115, FileCsv, nullptr},
    {116, FileImage, nullptr},  {117, FileMidi, nullptr},  {118, FilePython, openScript},
};

template <typename Value>
const ImportFormat* find (Value ImportFormat::*field, Value value)
{
    const auto found =
        std::find_if (std::begin (formats), std::end (formats), [&] (const auto& row) { return row.*field == value; });
    return found != std::end (formats) ? found : nullptr;
}
}

const ImportFormat* findImportFormat (CommandID command)
{
    return find (&ImportFormat::command, command);
}

const ImportFormat* findImportFormat (FileTypeEnum fileType)
{
    return find (&ImportFormat::fileType, fileType);
}

bool importFile (CommandsCls& commands, CommandID command)
{
    const auto* format = findImportFormat (command);
    if (format == nullptr || format->open == nullptr || commands.IsControllerRunning())
        return false;
    juce::String extension, filter;
    const juce::File file (commands.ShowFileDialog (format->fileType, {}, false, extension, filter));
    return file.existsAsFile() && format->open (file, {});
}
