#pragma once

#include "converters/ImportOptions.h"
#include "ui/dialogs/OptionsPanel.h"

// What is made of a drawing: DXF, HPGL or SVG.
class Comp_DlgImportCAD : public OptionsPanel
{
public:
    explicit Comp_DlgImportCAD (const ImportCADData& remembered);

    ImportCADData options;

private:
    void AddDrawing();
    void AddShapes();
    void AddTools();
    void AddHeights();
    void AddOutputs();
    void Tidy() override;
    bool IsFlat() const { return options.Mode == 0; }
    bool HasOtherAxes() const { return options.UseUVW || options.Plane != 0; }

    bool wantsSafeHeight; // which only the plain axes have
};
