/*
 * Fills the option panels for the CSV and DXF export. Each constructor copies the remembered
 * settings into options, adds controls that work on this copy, and calls Update and resized once
 * all of them are there.
 */
#include "ui/dialogs/ExportDialogs.h"

namespace
{
constexpr int width = 285, height = 245;

// Rows are 33 pixels apart: row 2 starts at y 85.
juce::Rectangle<int> row (int number)
{
    return {150, 19 + number * 33, 100, 22};
}
}

Comp_DlgExportCSV::Comp_DlgExportCSV (const ExportCSVData& remembered)
    : OptionsPanel ("ExportCSV", "Export CSV", width, height), options (remembered)
{
    const auto hasNames = [this] { return options.UseAxisNames; };
    // Without names all columns are written: the skips keep their values, but don't count.
    const auto addSkip = [&] (int number, const char* caption, bool& skips)
    {
        // The box shows the skip only while names are on, but the setter writes the plain flag.
        // Switching names off and on again thus brings the old choice back.
        AddBox (
            row (number), caption, "", [this, &skips] { return skips && options.UseAxisNames; },
            [&skips] (bool state) { skips = state; }, hasNames);
    };
    AddRule ({0, 0, 265, 8});
    AddBox (row (0), "Use Axis Names:", "", options.UseAxisNames);
    // The numbers are the character codes that end up in options.Separator.
    AddChoice (row (1), "Separator", {{9, "Tab"}, {32, "Space"}, {59, "Semicolon"}}, options.Separator,
               [this] (int character) { options.Separator = character; });
    addSkip (2, "Skip Unused Value:", options.SkipUnusedValue);
    addSkip (3, "Skip Same Value:", options.SkipSameValue);
    Update();
    resized();
}

Comp_DlgExportDXF::Comp_DlgExportDXF (const ExportDXFData& remembered)
    : OptionsPanel ("ExportDXF", "Export DXF", width, height), options (remembered)
{
    AddRule ({0, 0, 265, 8});
    AddBox (row (0), "Interpolate Arcs:", "", options.InterpolateArcs);
    AddBox (row (1), "Force 2D:", "", options.Force2D);
    Update();
    resized();
}
