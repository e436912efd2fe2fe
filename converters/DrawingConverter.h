#pragma once

#include "converters/Converter.h"
#include "converters/Shapes.h"

// What DXF, plots and SVG have in common: the format reads its shapes into layers, this makes the program of them.
class DrawingConverter : public ImportConverter
{
protected:
    // Only DXF chooses its units and may have heights. The others come in mm.
    enum class Drawing
    {
        Flat,
        Spatial
    };
    DrawingConverter (const ImportCADData& chosen, const ConverterHost& application, Drawing kind);

    virtual bool Read() = 0; // false: the file can't be read, or the import was aborted

    Shapes shapes; // its options are ready when Read begins

private:
    bool Convert() override;
    bool GenerateGCode();
    bool WriteJob();
    bool WritePasses();
    bool WriteLoops();

    const Drawing drawing;
};
