#pragma once

#include "converters/ImportOptions.h"
#include "ui/dialogs/OptionsPanel.h"

// How a layer of a circuit board is milled.
class Comp_DlgImportGerber : public OptionsPanel
{
public:
    explicit Comp_DlgImportGerber (const ImportGerberData& remembered);

    ImportGerberData options;

private:
    void AddCommon();
    void AddPadKinds (int x, int y, std::array<bool*, 5> kinds);
    void AddOperation (int x, int y, double& cutHeight, double preset, double presetInches, bool& pause, int& tool,
                       int presetTool);
    void AddCount (Place place, const juce::String& caption, int& value, const Range& range);
    void AddDiameter (Place place, double& diameter);
    void AddCutting();
    void AddClearing();
};

// How the holes of a circuit board are drilled, and how the file writes its numbers. All lengths are in mm.
class Comp_DlgImportNCDrill : public OptionsPanel
{
public:
    explicit Comp_DlgImportNCDrill (const ImportNCDrillData& remembered);

    ImportNCDrillData options;

private:
    void AddJob();
    void AddNumbers();
};
