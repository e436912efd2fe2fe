/*
 * Makes a program from the shapes that a format's Read puts into layers. The order of the work
 * matters: arcs are replaced where needed before the layers are prepared, smoothing follows, and
 * only then are lines written. The options inside shapes are shared state, since the passes change
 * CutHeight there before the layers are written.
 */
#include "converters/DrawingConverter.h"

#include "interpreter/read/InterpServices.h"
#include "interpreter/read/LineList.h"
#include "settings/Settings.h"

DrawingConverter::DrawingConverter (const ImportCADData& chosen, const ConverterHost& application, Drawing kind)
    : ImportConverter (chosen.File, application), shapes (units), drawing (kind)
{
    shapes.options = chosen;
    shapes.options.ProcessShapes = chosen.ProcessShapes && chosen.Mode == 0;
    if (drawing == Drawing::Flat)
        shapes.options.Units = 0;
    // Written as a negation so that NaN becomes 1, as do 0 and negative values; ToDrawing divides
    // by Scale.
    if (! (chosen.Scale > 0))
        shapes.options.Scale = 1;
    shapes.SetOutput (&lines);
    shapes.stop = [this] { return IsAborted(); };
}

bool DrawingConverter::Convert()
{
    return Read() && GenerateGCode();
}

bool DrawingConverter::GenerateGCode()
{
    const auto& o = shapes.options;
    const bool spatial = drawing == Drawing::Spatial;
    if (o.InterpolateArcs || o.ProcessShapes || o.UseUVW || (spatial && o.Plane != 0))
        shapes.InterpolateArcs (curveTolerance);
    if (! shapes.PrepareLayers())
        return false;
    if (o.Smooth && (o.Mode == 0 || ! spatial))
        shapes.Smooth (curveTolerance);
    if (o.UseUVW)
    {
        shapes.writeUVW = true;
        shapes.InterpolateArcs (curveTolerance); // smoothing makes arcs, and an arc has no U and V
        shapes.MoveToUVW();
    }

    lines.AddLine ("%");
    if (shapes.GetPolyCount() == 0)
        lines.AddLine ("(no elements)");
    else if (! WriteJob())
        return false;
    lines.AddLine ("%");
    return ! IsAborted();
}

bool DrawingConverter::WriteJob()
{
    if (services.GetSettings().programDistanceModeIJK == 0) // programs begin in G90.1, but the arcs are written for G91.1
        lines.AddLine ("G91.1");
    shapes.WriteStart();
    if (! WritePasses())
        return false;
    shapes.WriteStop();
    return true;
}

// Down (or up) in equal steps; the last one ends at the cut height.
bool DrawingConverter::WritePasses()
{
    constexpr double smallestStep = 0.001, same = 1e-6;
    auto& o = shapes.options;
    const double end = o.CutHeight, way = end - o.StartHeight, step = std::abs (o.StepDown);
    // A step of 0 would never reach the end, so anything below the smallest step is cut in one
    // pass.
    if (o.Mode != 0 || step < smallestStep)
        return WriteLoops();
    // From 0 to -5 by 2: passes at -2 and -4, then the end at -5. From 0 to -4, the tolerance
    // keeps a rounding error from adding a second pass at -4.
    for (int pass = 1; pass * step < std::abs (way) - same; ++pass)
    {
        o.CutHeight = o.StartHeight + std::copysign (pass * step, way);
        if (! WriteLoops())
            return false;
    }
    o.CutHeight = end;
    return WriteLoops();
}

bool DrawingConverter::WriteLoops()
{
    const int loops = std::max (1, shapes.options.Loops);
    for (int loop = 1; loop <= loops; ++loop)
        for (const auto* layer : shapes.GetLayers())
            if (! shapes.WriteLayer (layer->GetName(), loops > 1 ? loop : 0))
                return false;
    return true;
}
