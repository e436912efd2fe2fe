#include "converters/gerber/Gerber2GCode.h"

#include "core/NumberText.h"
#include "interpreter/read/LineList.h"

using Gerber::Element;
using Kestrovan::Poly;
using Kestrovan::Vertex;

namespace
{
// The insulation of a large board has millions of points, which would take ten times the room as vertices.
struct ClosedOutline : Poly
{
    explicit ClosedOutline (ClipperLib::Path outline) : path (std::move (outline))
    {
        AddVertex (new Vertex (Kestrovan::fromClipperInt (path[0].X), Kestrovan::fromClipperInt (path[0].Y), unset));
    }

    bool MakeVertex (int index, bool isMirrored, Vertex& vertex) const
    {
        if (size_t (index) >= path.size())
        {
            vertex = *GetFirstVertex();
            return size_t (index) == path.size();
        }
        const auto& point = path[size_t (index)];
        double x = Kestrovan::fromClipperInt (point.X);
        if (isMirrored)
            x = GetFirstVertex()->position.X + Kestrovan::fromClipperInt (path[0].X) - x;
        vertex = {x, Kestrovan::fromClipperInt (point.Y), unset};
        return true;
    }

private:
    const ClipperLib::Path path;
};

// Closed outlines, by the height at which their sides lie
class Contours
{
public:
    Contours (const Kestrovan::PolyList& outlines, double heightOfBand) : height (heightOfBand)
    {
        for (const auto& outline : outlines.polys)
            for (int i = 1; i < outline->GetCount(); ++i)
            {
                const Side side = {PointOf (outline->GetPosition (i - 1)), PointOf (outline->GetPosition (i))};
                const auto [low, high] = std::minmax ({BandOf (side.a), BandOf (side.b)});
                for (int band = low; band <= high; ++band)
                    bands[band].push_back (side);
            }
    }

    // Whether a straight way crosses one
    bool Cross (const POSITION& start, const POSITION& end) const
    {
        const Point from = PointOf (start), to = PointOf (end);
        const auto isLeft = [] (Point a, Point b, Point p) { return (b.x - a.x) * (p.y - a.y) > (b.y - a.y) * (p.x - a.x); };
        const auto [low, high] = std::minmax ({BandOf (from), BandOf (to)});
        for (int band = low; band <= high; ++band)
            if (const auto found = bands.find (band); found != bands.end())
                for (const auto& [a, b] : found->second)
                    if (isLeft (from, to, a) != isLeft (from, to, b) && isLeft (a, b, from) != isLeft (a, b, to))
                        return true;
        return false;
    }

private:
    using Point = Gerber::Point;
    struct Side
    {
        Point a, b;
    };
    static Point PointOf (const POSITION& position) { return {position.X, position.Y}; }
    int BandOf (Point point) const { return int (std::floor (point.y / height)); }

    const double height;
    std::unordered_map<int, std::vector<Side>> bands;
};

double rowStep (double toolDiameter)
{
    constexpr double rowsPerDiameter = 0.4;
    return rowsPerDiameter * (toolDiameter > 0 ? toolDiameter : 1);
}

void addClosed (ClipperLib::Paths paths, ShapeLayer& layer)
{
    for (auto& path : paths)
    {
        if (path.empty())
            continue;
        auto outline = std::make_unique<ClosedOutline> (std::move (path));
        Vertex vertex;
        for (int i = 1; ! layer.makeVertex && outline->MakeVertex (i, false, vertex); ++i)
            outline->AddVertexCopy (&vertex);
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
    phases = 1 + options.CutModeOutline + needsCopper + (options.CutModeIsolation ? std::max (1, options.CutModePasses) : 0) +
             2 * options.ClearCopperEnabled;
    if (! readBoard (text, curveTolerance, *board, NextPhase()))
        return false;

    lines.AddLine ("%");
    for (const auto& remark : board->remarks)
        lines.AddLine (remark);
    if (! board->failed)
    {
        if (! AddOperations())
            return false;
        copper.reset(); // a large board needs the room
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
    if (o.CutModeOutline && o.UseTracks && ! AddOutlines())
        return false;
    // With Outline, Clear Copper doesn't count: the thin line of the board's edge would be the only copper that stays.
    if (o.CutModeOutline || (! o.CutModeIsolation && ! o.ClearCopperEnabled))
        return true;
    return MergeCopper (board, {o.UsePolygons, o.UseTracks, o.UsePads, o.UsePadsWithHoles}) &&
           (! o.CutModeIsolation || AddIsolation()) && (! o.ClearCopperEnabled || ClearCopper());
}

bool Gerber2GCode::MergeCopper (std::shared_ptr<Gerber::Board> drawn, Gerber::CopperParts parts)
{
    copper = std::make_shared<Gerber::Areas>();
    const Kestrovan::Job merge = [=, copper = copper] (const Gerber::Progress& progress)
    { return Gerber::mergeCopper (*drawn, parts, *copper, progress); };
    return Kestrovan::runJob (merge, NextPhase());
}

// Kinds: which are wanted, in the order of the aperture kinds
void Gerber2GCode::AddPads (const char* name, int tool, const std::array<bool, 5>& kinds)
{
    auto& layer = shapes.GetLayer (name);
    layer.SetTool (tool, 0);
    for (const auto& element : board->elements)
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
    for (const auto& element : board->elements)
    {
        if (element.kind != Element::Track)
            continue;
        auto line = std::make_unique<Poly>();
        for (const auto& point : element.points)
            line->AddVertex (new Vertex (point.x, point.y, 0));
        layer.AddPoly (std::move (line));
    }
}

// The drawn lines are the edges of the board and of its holes. A pen that closes small gaps between them draws them anew.
bool Gerber2GCode::AddOutlines()
{
    constexpr double pen = 0.2, toMiddle = 0.51 * pen; // mm; a little beyond it, so that a line that encloses nothing vanishes
    const auto drawn = std::make_shared<Gerber::Board> (*board);
    drawn->apertures = {*Gerber::makeAperture ('C', {pen}, {})};
    for (auto& element : drawn->elements)
        element.aperture = &drawn->apertures[0];
    if (! MergeCopper (drawn, {false, true, false, false}))
        return false;

    Kestrovan::PolyList outlines;
    for (const auto& edge : *copper)
    {
        ClipperLib::ClipperOffset offset;
        offset.ArcTolerance = double (Kestrovan::toClipperInt (0.1 * curveTolerance));
        offset.AddPath (edge.paths[0], ClipperLib::jtRound, ClipperLib::etClosedPolygon);
        Paths inside;
        offset.Execute (inside, -double (Kestrovan::toClipperInt (toMiddle)));
        for (const auto& path : inside)
        {
            outlines.Add (new Poly);
            outlines.PeekLast()->AppendClipperPath (path, 0);
            outlines.PeekLast()->Close (0);
        }
    }
    if (! outlines.Process (true, false, false, false, true, options.CutModeToolDiameter / 2, shapes.stop))
        return false;
    for (auto& outline : outlines.polys)
        GetCutLayer ("Outline").AddPoly (std::move (outline));
    return true;
}

bool Gerber2GCode::AddIsolation()
{
    constexpr double widthWithoutTool = 0.2, step = 0.8; // of the radius
    constexpr double nearer = 0.005; // mm; else the paths of both sides of a gap as wide as the tool would vanish
    auto& layer = GetCutLayer ("Isolation");
    const bool needsWidth = options.Mirror && options.PCBSizeX <= 0; // of all that is drawn
    if (! needsWidth)
        layer.makeVertex = [this] (const Poly& poly, int index, Vertex& vertex)
        { return static_cast<const ClosedOutline&> (poly).MakeVertex (index, options.Mirror, vertex); };
    const double radius = options.CutModeToolDiameter / 2, width = radius == 0 ? widthWithoutTool : std::abs (radius);
    for (int pass = 0; pass < std::max (1, options.CutModePasses); ++pass)
    {
        Paths outlines;
        if (! GrowCopper (radius + step * pass * width - nearer, outlines))
            return false;
        addClosed (std::move (outlines), layer);
    }
    return true;
}

bool Gerber2GCode::GrowCopper (double distance, Paths& outlines)
{
    const auto result = std::make_shared<Paths>();
    const Kestrovan::Job grow = [=, copper = copper, tolerance = curveTolerance] (const Gerber::Progress& progress)
    { return Gerber::growCopper (*copper, distance, tolerance, *result, progress); };
    if (! Kestrovan::runJob (grow, NextPhase()))
        return false;
    outlines = std::move (*result);
    return true;
}

bool Gerber2GCode::ClearCopper()
{
    const double diameter = options.ClearCopperToolDiameter;
    for (const char* name : {"ClearCopper", "ClearCopperClean"})
        shapes.GetLayer (name).SetTool (options.ClearCopperToolNumber, diameter);
    Paths outlines;
    if (! GrowCopper ((options.CutModeToolDiameter / 2 + diameter) / 2, outlines))
        return false;
    addClosed (outlines, shapes.GetLayer ("ClearCopper"));
    return outlines.empty() || Hatch (outlines);
}

// Rows over the box of the board, as far as they are free of copper
bool Gerber2GCode::Hatch (const Paths& outlines)
{
    constexpr double shortest = 0.1;
    const double diameter = options.ClearCopperToolDiameter, step = rowStep (diameter), margin = diameter > 0 ? step : 0;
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
            const double from = edges[i] + margin, to = edges[i + 1] - margin;
            if (! (from < to) || to - from < shortest * diameter)
                continue;
            auto piece = std::make_unique<Poly>();
            for (const double x : {from, to})
                piece->AddVertex (new Vertex (x, bottom + double (row) * step, unset));
            layer.AddPoly (std::move (piece));
        }
    }
    return true;
}

bool Gerber2GCode::Arrange()
{
    if (options.Mirror)
        shapes.MirrorX (options.PCBSizeX);
    if (! shapes.Order (true))
        return false;
    if (options.ClearCopperEnabled)
        JoinRows();
    return true;
}

// The tool goes to and fro: pieces of neighbouring rows are one line where no copper is between them.
void Gerber2GCode::JoinRows()
{
    constexpr double farthest = 1.4, slack = 1e-5; // of the diameter; mm
    const double diameter = options.ClearCopperToolDiameter, step = rowStep (diameter);
    const Contours contours (shapes.GetLayer ("ClearCopper").polys, step);
    Kestrovan::PolyArray joined;
    for (auto& row : shapes.GetLayer ("ClearCopperClean").polys.polys)
    {
        if (! joined.empty())
        {
            auto& line = *joined.back();
            const POSITION end = line.GetLastVertex()->position, start = row->GetFirstVertex()->position;
            if (std::abs (std::abs (start.Y - end.Y) - step) <= slack &&
                std::abs (start.X - end.X) <= farthest * diameter + slack && ! contours.Cross (end, start))
            {
                row->CopyTo (line);
                continue;
            }
        }
        joined.push_back (std::move (row));
    }
    shapes.GetLayer ("ClearCopperClean").polys.polys = std::move (joined);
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
            shapes.Printf ("; Dia: %s %s", formatFixed (units == 1 ? diameter / mmPerInch : diameter, 4, false).c_str(),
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
