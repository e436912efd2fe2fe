/*
 * Handles the DXF import command: puts the file and format name into CAD options and gives
 * askForOptions the converter's start function, which is passed on rather than called here.
 */
#include "app/commands/Handlers.h"
#include "app/commands/StartConversion.h"
#include "converters/dxf/Dxf2GCode.h"
#include "ui/dialogs/ImportCADDialog.h"
#include "ui/dialogs/OptionsDialog.h"

namespace
{
template <typename Format>
bool importDrawing (const juce::File& file, const char* name)
{
    ImportCADData options;
    options.File = file;
    options.Name = name;
    return askForOptions<Comp_DlgImportCAD, ImportCADData> (options, startImport<Format, ImportCADData>);
}
}

bool Handlers::importDxf (const juce::File& file, const juce::String&)
{
    return importDrawing<Dxf2GCode> (file, "DXF");
}
