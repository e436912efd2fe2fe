/*
 * Connects file commands with their option dialogs and converters. Each handler puts the file into
 * a fresh options object and hands it to askForOptions, together with the function that starts the
 * conversion. The two templates hold what the drawing imports and the exports have in common;
 * image, Gerber and drill imports fill in their own options type.
 */
#include "app/commands/StartConversion.h"
#include "converters/dxf/Dxf2GCode.h"
#include "converters/excellon/NCDrill2GCode.h"
#include "converters/export/GCode2CSV.h"
#include "converters/export/GCode2Dxf.h"
#include "converters/gerber/Gerber2GCode.h"
#include "converters/hpgl/HPGL2GCode.h"
#include "converters/image/Image2GCode.h"
#include "converters/svg/SVG2GCode.h"
#include "ui/commands/Handlers.h"
#include "ui/dialogs/ExportDialogs.h"
#include "ui/dialogs/ImportBoardDialogs.h"
#include "ui/dialogs/ImportCADDialog.h"
#include "ui/dialogs/ImportImageDialog.h"
#include "ui/dialogs/OptionsDialog.h"

namespace
{
// Format selects the converter, while the dialog and the options type are shared. The name goes
// into the options: importPlot, for example, passes HPGL2GCode with "HPGL/PLT".
template <typename Format>
bool importDrawing (const juce::File& file, const char* name)
{
    ImportCADData options;
    options.File = file;
    options.Name = name;
    return askForOptions<Comp_DlgImportCAD, ImportCADData> (options, startImport<Format, ImportCADData>);
}

// Dialog and Options must belong together, and startExport must accept that pair of Format and
// Options. Both export dialogs get the same resizable window.
template <typename Format, typename Dialog, typename Options>
bool exportAs (const juce::File& target)
{
    Options options;
    options.File = target;
    DialogOptions window;
    window.resizable = true;
    // Set before the window is shown, so that it can't be made smaller than 285 by 245 from the
    // start.
    window.beforeShown = [] (MyDocumentWindow& shown) { shown.setResizeLimits (285, 245, 10000, 10000); };
    return askForOptions<Dialog, Options> (options, startExport<Format, Options>, window);
}
}

bool Handlers::importDxf (const juce::File& file, const juce::String&)
{
    return importDrawing<Dxf2GCode> (file, "DXF");
}

bool Handlers::importPlot (const juce::File& file, const juce::String&)
{
    return importDrawing<HPGL2GCode> (file, "HPGL/PLT");
}

bool Handlers::importSvg (const juce::File& file, const juce::String&)
{
    return importDrawing<SVG2GCode> (file, "SVG");
}

bool Handlers::exportDxf (const juce::File& target)
{
    return exportAs<GCode2Dxf, Comp_DlgExportDXF, ExportDXFData> (target);
}

bool Handlers::exportCsv (const juce::File& target)
{
    return exportAs<GCode2CSV, Comp_DlgExportCSV, ExportCSVData> (target);
}

bool Handlers::importImage (const juce::File& file, const juce::String&)
{
    ImportImageData options;
    options.File = file;
    DialogOptions window;
    window.resizable = true;
    // This dialog needs more room than the exports, so its least size is 550 by 370.
    window.beforeShown = [] (MyDocumentWindow& shown) { shown.setResizeLimits (550, 370, 10000, 10000); };
    return askForOptions<Comp_DlgImportImage, ImportImageData> (options, startImport<Image2GCode, ImportImageData>, window);
}

bool Handlers::importGerber (const juce::File& file, const juce::String&)
{
    ImportGerberData options;
    options.File = file;
    return askForOptions<Comp_DlgImportGerber, ImportGerberData> (options, startImport<Gerber2GCode, ImportGerberData>);
}

bool Handlers::importDrill (const juce::File& file, const juce::String&)
{
    ImportNCDrillData options;
    options.File = file;
    return askForOptions<Comp_DlgImportNCDrill, ImportNCDrillData> (options, startImport<NCDrill2GCode, ImportNCDrillData>);
}
