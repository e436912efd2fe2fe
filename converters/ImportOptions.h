#pragma once

#include "settings/Settings.h"

#include <juce_core/juce_core.h>

// What a converter is told: the options that the settings keep for the next time, the file, and what holds for this file alone.
// The dialog changes the record, the converter reads it.

template <typename Options, Options SettingsStruct::*last>
struct RememberedOptions : Options
{
};

struct ImportCADData : RememberedOptions<ImportCADOptions, &SettingsStruct::importCAD>
{
    juce::File File;
    juce::String Name; // of the format, as the dialog shows it
};

struct ImportGerberData : RememberedOptions<ImportGerberOptions, &SettingsStruct::importGerber>
{
    juce::File File;
};

struct ImportNCDrillData : RememberedOptions<ImportNCDrillOptions, &SettingsStruct::importNCDrill>
{
    juce::File File;

    // How the file writes its numbers: found out or asked for each file
    bool Metric = true;
    bool LeadingZeroes = true;
    bool TrailingZeroes = true;
    int IntegerDigits = 0; // 0: not known, as the next
    int DecimalDigits = 0;

    double SpindleSpeed = -1; // below 0: none is written
};

struct ImportImageData : RememberedOptions<ImportImageOptions, &SettingsStruct::importImage>
{
    juce::File File;
};

struct ExportDXFData : RememberedOptions<ExportDXFOptions, &SettingsStruct::exportDXF>
{
    juce::File File;
};

struct ExportCSVData : RememberedOptions<ExportCSVOptions, &SettingsStruct::exportCSV>
{
    juce::File File;
};

// Takes over what was chosen last, and keeps it for the next time.
template <typename Options, Options SettingsStruct::*last>
void recallOptions (RememberedOptions<Options, last>& options, const SettingsStruct& settings)
{
    static_cast<Options&> (options) = settings.*last;
}
template <typename Options, Options SettingsStruct::*last>
void rememberOptions (const RememberedOptions<Options, last>& options, SettingsStruct& settings)
{
    settings.*last = options;
}
