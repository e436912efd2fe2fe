#pragma once

#include "converters/ImportOptions.h"
#include "converters/export/ExportConverter.h"
#include "geometry/DxfWriter.h"

// What the program cuts as polylines of a drawing, one from each rapid move to the next. Arcs need a planar polyline, changes of
// height a spatial one: there a new one begins.
class GCode2Dxf : public ExportConverter
{
public:
    GCode2Dxf (const ExportDXFData& chosen, const ConverterHost& application)
        : ExportConverter (chosen.File, application, Start::Machine), options (chosen)
    {
    }

private:
    enum class Form
    {
        Any,
        Spatial,
        Planar
    };

    bool Convert() override;
    void Begin (int lineCount, const POSITION& start) override;
    bool Move (int line, const POSITION& end, int kind, int value, const char* axisGiven, int colour) override;
    bool Arc (int line, const POSITION& start, const POSITION& end, const VECTOR& centre, const VECTOR& helix, double sweep,
              double radius, double tolerance, const VECTOR& normal, int value, const char* axisGiven, int colour,
              bool* handled) override;

    VECTOR PointOf (const POSITION& position) const;
    void LineTo (const VECTOR& end);
    void Continue (Form wanted);
    void Add (const VECTOR& point) { vertices.push_back ({point.X, point.Y, point.Z, 0.0, 0}); }
    void Flush();

    const ExportDXFData options;
    DxfWriter writer;
    std::vector<DxfVertex> vertices;
    Form form = Form::Any;
    VECTOR last; // where the next vertex starts from
    bool hasMoved = false;
};
