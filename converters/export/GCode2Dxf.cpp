#include "converters/export/GCode2Dxf.h"

bool GCode2Dxf::Convert()
{
    if (! writer.Open (target))
        return false;
    writer.WriteHeader();
    if (! RunProgram())
        return false;
    Flush();
    writer.WriteEnd();
    return writer.Close();
}

void GCode2Dxf::Begin (int, const POSITION& start)
{
    last = PointOf (start);
}

VECTOR GCode2Dxf::PointOf (const POSITION& position) const
{
    const POSITION p = position.ValidOrZero();
    return {p.X, p.Y, options.Force2D ? 0.0 : p.Z};
}

void GCode2Dxf::Flush()
{
    writer.WritePolyline (vertices, form == Form::Planar);
    vertices.clear();
    form = Form::Any;
}

// The current polyline goes on in the wanted form, or ends and another begins.
void GCode2Dxf::Continue (Form wanted)
{
    if (form != wanted && form != Form::Any && wanted != Form::Any)
        Flush();
    if (vertices.empty())
        Add (last);
    if (wanted != Form::Any)
        form = wanted;
}

bool GCode2Dxf::Move (int, const POSITION& position, int kind, int, const char*, int)
{
    using namespace Interpreter;
    const VECTOR end = PointOf (position);
    if (kind == MoveKindArrow)
        return true;
    if (kind == MoveKindFeed || kind == MoveKindArc || kind == MoveKindSpindle)
    {
        if (hasMoved) // else the start of this move is unknown
            LineTo (end);
    }
    else
    {
        Flush();
    }
    last = end;
    hasMoved = true;
    return true;
}

void GCode2Dxf::LineTo (const VECTOR& end)
{
    Continue (last.Z != end.Z ? Form::Spatial : Form::Any);
    if (end != last)
        Add (end);
}

bool GCode2Dxf::Arc (int, const POSITION&, const POSITION& position, const VECTOR& centre, const VECTOR& helix, double sweep,
                     double, double, const VECTOR& normal, int, const char*, int, bool* handled)
{
    *handled = ! options.InterpolateArcs && normal == VECTOR (0, 0, 1) && helix == VECTOR (0, 0, 0);
    if (! *handled)
        return true;

    constexpr double halfCircle = juce::MathConstants<double>::pi;
    const VECTOR end = PointOf (position);
    const auto bulgeTo = [&, dir = sweep > 0 ? 1 : -1] (const VECTOR& point)
    {
        auto& from = vertices.back();
        double bulge = 0;
        Kestrovan::arcToBulge (dir, bulge, from.x, from.y, point.X, point.Y, centre.X, centre.Y);
        from.bulge = sweep != 0 && std::isfinite (bulge) ? bulge : 0;
        Add (point);
    };
    Continue (Form::Planar);
    // A bulge can't say more than a half circle well.
    for (double rest = std::abs (sweep); rest > halfCircle + 1e-9; rest -= halfCircle)
        bulgeTo ({2 * centre.X - vertices.back().x, 2 * centre.Y - vertices.back().y, last.Z});
    bulgeTo (end);
    last = end;
    hasMoved = true;
    return true;
}
