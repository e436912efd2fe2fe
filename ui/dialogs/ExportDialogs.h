/*
 * Declares the two export panels; each holds its own copy of the settings in a public member, from
 * which the caller takes the result.
 */
#pragma once

#include "converters/ImportOptions.h"
#include "ui/dialogs/OptionsPanel.h"

// What is written of the loaded program.
class Comp_DlgExportCSV : public OptionsPanel
{
public:
    explicit Comp_DlgExportCSV (const ExportCSVData& remembered);

    ExportCSVData options;
};

class Comp_DlgExportDXF : public OptionsPanel
{
public:
    explicit Comp_DlgExportDXF (const ExportDXFData& remembered);

    ExportDXFData options;
};
