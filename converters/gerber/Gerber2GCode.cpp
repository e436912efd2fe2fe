#include "converters/gerber/Gerber2GCode.h"

#include "core/NumberText.h"
#include "interpreter/parser/LineList.h"

using Gerber::Element;
using Kestrovan::Poly;
using Kestrovan::Vertex;

namespace
{
constexpr double unset = std::numeric_limits<double>::quiet_NaN();

// The insulation of a large board has millions of points, which would take ten times the room as vertices.
struct ClosedOutline : Poly
{
    explicit ClosedOutline (const ClipperLib::Path& outline) : path (outline) { Add (path.front(), false); }

    void Complete (bool isMirrored)
    {
        for (size_t i = size_t (GetCount()); i < path.size(); ++i)
            Add (path[i], isMirrored);
        Close (0);
    }

private:
    void Add (const ClipperLib::IntPoint& point, bool isMirrored)
    {
        double x = Kestrovan::fromClipperInt (point.X);
        if (isMirrored)
            x = GetFirstVertex()->position.X + Kestrovan::fromClipperInt (path.front().X) - x;
        AddVertex (new Vertex (x, Kestrovan::fromClipperInt (point.Y), unset));
    }

    const ClipperLib::Path path;
};

void addClosed (const ClipperLib::Paths& paths, ShapeLayer& layer)
{
    for (const auto& path : paths)
    {
        if (path.empty())
            continue;
        auto outline = std::make_unique<ClosedOutline> (path);
        if (! layer.completePoly)
            outline->Complete (false);
        layer.AddPoly (std::move (outline));
    }
}
}

Gerber::Progress Gerber2GCode::NextPhase()
{
    const double begin = phase++;
    return [this, begin] (double done) { return Progress (std::min (0.99, (begin + done) / phases)); };
}

bool Gerber2GCode::Convert()
{
    std::string text;
    if (! ReadSource (text))
        return false;
    const bool needsCopper = options.CutModeIsolation || options.ClearCopperEnabled;
    phases =
        1 + needsCopper + (options.CutModeIsolation ? std::max (1, options.CutModePasses) : 0) + 2 * options.ClearCopperEnabled;
    if (! readBoard (text, curveTolerance, board, NextPhase()))
        return false;

    lines.AddLine ("%");
    for (const auto& remark : board.remarks)
        lines.AddLine (remark);
    if (! board.failed)
    {
        if (! AddOperations())
            return false;
        copper = {}; // a large board needs the room
        if (! Arrange())
            return false;
        if (shapes.GetPolyCount() == 0)
            lines.AddLine ("(no elements)");
        else if (! WriteLayers())
            return false;
    }
    lines.AddLine ("%");
    return ! IsAborted();
}

bool Gerber2GCode::AddOperations()
{
    const auto& o = options;
    AddPads ("MarkPads", o.MarkPadsToolNumber,
             {o.MarkPadsOther, o.MarkPadsCircle, o.MarkPadsRectangle, o.MarkPadsOval, o.MarkPadsPolygon});
    AddPads ("DrillPads", o.DrillPadsToolNumber,
             {o.DrillPadsOther, o.DrillPadsCircle, o.DrillPadsRectangle, o.DrillPadsOval, o.DrillPadsPolygon});
    if (o.CutModeCenterline && o.UseTracks)
        AddCenterlines();
    if (o.CutModeOutline && o.UseTracks)
        AddOutlines();
    if (! o.CutModeIsolation && ! o.ClearCopperEnabled)
        return true;
    return Gerber::mergeCopper (board, {o.UsePolygons, o.UseTracks, o.UsePads, o.UsePadsWithHoles}, copper, NextPhase()) &&
           (! o.CutModeIsolation || AddIsolation()) && (! o.ClearCopperEnabled || ClearCopper());
}

// Kinds: which are wanted, in the order of the aperture kinds
void Gerber2GCode::AddPads (const char* name, int tool, const std::array<bool, 5>& kinds)
{
    auto& layer = shapes.GetLayer (name);
    layer.SetTool (tool, 0);
    for (const auto& element : board.elements)
    {
        if (element.kind != Element::Flash)
            continue;
        if (element.aperture == nullptr)
        {
            lines.AddLine (";ERROR: Aperture");
            continue;
        }
        if (! kinds[size_t (element.aperture->kind - Gerber::Aperture::Macro)])
            continue;
        auto point = std::make_unique<Poly>();
        point->AddVertex (new Vertex (element.points[0].x, element.points[0].y, 0));
        layer.AddPoly (std::move (point));
    }
}

ShapeLayer& Gerber2GCode::GetCutLayer (const char* name)
{
    auto& layer = shapes.GetLayer (name);
    layer.SetTool (options.CutModeToolNumber, options.CutModeToolDiameter);
    return layer;
}

void Gerber2GCode::AddCenterlines()
{
    auto& layer = GetCutLayer ("Centerline");
    for (const auto& element : board.elements)
    {
        if (element.kind != Element::Track)
            continue;
        auto line = std::make_unique<Poly>();
        for (const auto& point : element.points)
            line->AddVertex (new Vertex (point.x, point.y, 0));
        layer.AddPoly (std::move (line));
    }
}

// The drawn lines are the edge of the board.
void Gerber2GCode::AddOutlines()
{
    auto& layer = GetCutLayer ("Outline");
    for (const auto& element : board.elements)
    {
        if (element.kind != Element::Track)
            continue;
        ClipperLib::ClipperOffset offset (10, double (Kestrovan::toClipperInt (0.1 * curveTolerance)));
        offset.AddPath (Gerber::toPath (element.points), ClipperLib::jtRound, ClipperLib::etClosedPolygon);
        Paths grown;
        offset.Execute (grown, double (Kestrovan::toClipperInt (options.CutModeToolDiameter / 2)));
        addClosed (grown, layer);
    }
}

bool Gerber2GCode::AddIsolation()
{
    constexpr double widthWithoutTool = 0.2, overlap = 0.8; // of the radius
    auto& layer = GetCutLayer ("Isolation");
    const bool needsWidth = options.Mirror && options.PCBSizeX <= 0; // of all that is drawn
    if (! needsWidth)
        layer.completePoly = [this] (Poly& poly) { static_cast<ClosedOutline&> (poly).Complete (options.Mirror); };
    const double radius = options.CutModeToolDiameter / 2, width = radius == 0 ? widthWithoutTool : std::abs (radius);
    for (int pass = 0; pass < std::max (1, options.CutModePasses); ++pass)
    {
        Paths outlines;
        if (! Gerber::growCopper (copper, radius + overlap * pass * width, curveTolerance, outlines, NextPhase()))
            return false;
        addClosed (outlines, layer);
    }
    return true;
}

bool Gerber2GCode::ClearCopper()
{
    const double diameter = options.ClearCopperToolDiameter;
    for (const char* name : {"ClearCopper", "ClearCopperClean"})
        shapes.GetLayer (name).SetTool (options.ClearCopperToolNumber, diameter);
    Paths outlines;
    if (! Gerber::growCopper (copper, (options.CutModeToolDiameter / 2 + diameter) / 2, curveTolerance, outlines, NextPhase()))
        return false;
    addClosed (outlines, shapes.GetLayer ("ClearCopper"));
    return outlines.empty() || Hatch (outlines);
}

// Rows to and fro over the box of the board, as far as they are free of copper
bool Gerber2GCode::Hatch (const Paths& outlines)
{
    constexpr double rowsPerDiameter = 0.4, shortest = 0.1, sameX = 1e-5;
    const double diameter = options.ClearCopperToolDiameter;
    const double margin = rowsPerDiameter * diameter, step = margin > 0 ? margin : rowsPerDiameter;
    auto& layer = shapes.GetLayer ("ClearCopperClean");

    POSITION low, high;
    shapes.GetLayer ("ClearCopper").polys.GetBounds (low, high);
    const double left = low.X - options.ClearCopperBorder, right = high.X + options.ClearCopperBorder;
    const double bottom = low.Y - options.ClearCopperBorder, top = high.Y + options.ClearCopperBorder;
    if (! (bottom < top))
        return true;

    // Where the rows cross the outlines. A row through a corner crosses one of its sides.
    std::vector<std::vector<double>> crossings (size_t ((top - bottom) / step) + 1);
    const auto rowAbove = [&] (double y) { return std::max (0.0, std::floor ((y - bottom) / step) + 1); };
    for (const auto& path : outlines)
        for (size_t i = 0; i < path.size(); ++i)
        {
            const auto &a = path[i], &b = path[i > 0 ? i - 1 : path.size() - 1];
            const double ax = Kestrovan::fromClipperInt (a.X), ay = Kestrovan::fromClipperInt (a.Y);
            const double bx = Kestrovan::fromClipperInt (b.X), by = Kestrovan::fromClipperInt (b.Y);
            const auto end = size_t (std::min (rowAbove (std::max (ay, by)), double (crossings.size())));
            for (auto row = size_t (rowAbove (std::min (ay, by))); row < end; ++row)
                crossings[row].push_back ((bottom + double (row) * step - ay) / (by - ay) * (bx - ax) + ax);
        }

    const auto progress = NextPhase();
    std::unique_ptr<Poly> line;
    for (size_t row = 0; row < crossings.size(); ++row)
    {
        if (! progress (double (row) / double (crossings.size())))
            return false;
        auto& edges = crossings[row];
        if (edges.size() % 2 != 0)
            continue;
        std::sort (edges.begin(), edges.end());
        edges.insert (edges.begin(), left);
        edges.push_back (right);
        for (size_t i = 0; i < edges.size(); i += 2)
        {
            const bool back = row % 2 != 0;
            const size_t at = back ? edges.size() - 2 - i : i;
            double from = edges[at] + margin, to = edges[at + 1] - margin;
            if (! (from < to) || to - from < shortest * diameter)
                continue;
            if (back)
                std::swap (from, to);
            if (line == nullptr || std::abs (line->GetLastVertex()->position.X - from) > sameX)
            {
                if (line != nullptr)
                    layer.AddPoly (std::move (line));
                line = std::make_unique<Poly>();
            }
            for (const double x : {from, to})
                line->AddVertex (new Vertex (x, bottom + double (row) * step, unset));
        }
    }
    if (line != nullptr)
        layer.AddPoly (std::move (line));
    return true;
}

bool Gerber2GCode::Arrange()
{
    if (options.Mirror)
        shapes.MirrorX (options.PCBSizeX);
    const double diameter = options.ClearCopperToolDiameter;
    for (auto* layer : shapes.GetLayers())
    {
        const bool joins = layer->GetName() == "ClearCopperClean"; // rows that lie beside each other
        if (! layer->polys.Order (true, joins, 0, joins ? 1.4 * diameter : 0, joins ? 0.4 * diameter : 0,
                                  joins ? 0.4 * diameter : 0, shapes.stop))
            return false;
    }
    return true;
}

void Gerber2GCode::WriteHeader()
{
    for (const char* name : {"MarkPads", "DrillPads", "Centerline", "Isolation", "ClearCopper"})
    {
        if (! shapes.HasLayer (name) || shapes.GetLayer (name).GetPolyCount() == 0)
            continue;
        const auto& layer = shapes.GetLayer (name);
        shapes.Printf (";  %-12s: Tool: %d", name, layer.GetTool());
        if (const double diameter = layer.GetToolDiameter(); diameter > 0)
            shapes.Printf ("; Dia: %s %s", formatFixed (units == 1 ? diameter / 25.4 : diameter, 4, false).c_str(),
                           units == 1 ? "in" : "mm");
        shapes.EndLine();
    }
}

bool Gerber2GCode::WriteLayers()
{
    const auto& o = options;
    const auto prepare = [this] (double cutHeight, bool pause)
    {
        shapes.options.CutHeight = cutHeight;
        shapes.options.UseToolChangePause = pause;
    };
    WriteHeader();
    shapes.WriteStart();
    prepare (o.MarkPadsCutHeight, o.MarkPadsPause);
    if (! shapes.WritePointsLayer ("MarkPads"))
        return false;
    prepare (o.DrillPadsCutHeight, o.DrillPadsPause);
    if (! shapes.WritePointsLayer ("DrillPads"))
        return false;
    prepare (o.ClearCopperCutHeight, o.ClearCopperPause);
    if ((o.ClearCopperOutline && ! shapes.WriteLayer ("ClearCopper", 0)) || ! shapes.WriteLayer ("ClearCopperClean", 0))
        return false;
    prepare (o.CutModeCutHeight, o.CutModePause);
    for (const char* name : {"Centerline", "Isolation", "Outline"})
        if (! shapes.WriteLayer (name, 0))
            return false;
    shapes.WriteStop();
    return true;
}
