#pragma once

#include "converters/DrawingConverter.h"

// Points, lines, arcs, ellipses, polylines, splines and blocks of a DXF drawing, a layer each for its layers. A layer whose name
// ends in a number is cut with the tool of that number.
class Dxf2GCode : public DrawingConverter
{
public:
    Dxf2GCode (const ImportCADData& chosen, const ConverterHost& application)
        : DrawingConverter (chosen, application, Drawing::Spatial)
    {
    }

private:
    bool Read() override;
};
