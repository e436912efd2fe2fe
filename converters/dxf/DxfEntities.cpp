#include "converters/dxf/DxfEntities.h"

#include "core/TextConvert.h"

using Kestrovan::Poly;
using Kestrovan::Vertex;

namespace
{
constexpr double pi = juce::MathConstants<double>::pi;
constexpr int mostPlacedPieces = 5000000; // several times what the largest drawings have

double radians (double degrees)
{
    return degrees * pi / 180;
}

void mirror (Poly& poly)
{
    poly.MirrorX (0);
    for (int i = 0; i < poly.GetCount(); ++i)
    {
        auto& z = poly.GetVertex (i)->position.Z;
        z = 0 - z;
    }
}

bool hasLength (const Poly& poly)
{
    for (int i = 1; i < poly.GetCount(); ++i)
        if (poly.GetVertex (i)->IsArc() || poly.GetPosition (i) != poly.GetPosition (0))
            return true;
    return false;
}

// Some programs end each closed line with one that has no length. It draws nothing; only one that stands alone is a dot.
void dropLinesWithoutLength (Kestrovan::PolyArray& polys)
{
    const auto hasNoLength = [] (const auto& poly) { return poly->GetCount() > 1 && ! hasLength (*poly); };
    if (std::none_of (polys.begin(), polys.end(), hasNoLength))
        return;

    // Sorted along a slanting direction, in which rows and columns of ends don't coincide.
    constexpr double touching = 0.0005;
    const auto along = [] (const POSITION& p) { return 0.83 * p.X + 0.47 * p.Y + 0.29 * p.Z; };
    std::vector<std::pair<double, VECTOR>> ends;
    for (const auto& poly : polys)
        if (hasLength (*poly))
            for (const auto* end : {poly->GetFirstVertex(), poly->GetLastVertex()})
                ends.emplace_back (along (end->position), end->position.GetXYZ());
    const auto isBefore = [] (const auto& a, const auto& b) { return a.first < b.first; };
    std::sort (ends.begin(), ends.end(), isBefore);

    const auto isOnEnd = [&] (const POSITION& place)
    {
        const double at = along (place);
        auto end = std::lower_bound (ends.begin(), ends.end(), std::pair (at - 2 * touching, VECTOR()), isBefore);
        for (; end != ends.end() && end->first <= at + 2 * touching; ++end)
            if ((end->second - place.GetXYZ()).Length() <= touching)
                return true;
        return false;
    };
    polys.erase (std::remove_if (polys.begin(), polys.end(),
                                 [&] (const auto& poly) { return hasNoLength (poly) && isOnEnd (poly->GetPosition (0)); }),
                 polys.end());
}

// The digits that the name ends in.
int toolNumber (const juce::String& name)
{
    constexpr int longest = 9;
    const auto digits = name.substring (name.trimCharactersAtEnd ("0123456789").length());
    return digits.length() <= longest ? digits.getIntValue() : 0;
}
}

// Inserts enlarge blocks, often from inches to mm.
double DxfEntities::Fineness() const
{
    return block != nullptr ? 25.4 : 1.0;
}

DxfEntities::DxfEntities (Shapes& target, DL_Dxf& reader, double curveToleranceMm)
    : shapes (target), library (reader), tolerance (target.ToDrawing (curveToleranceMm))
{
}

ShapeLayer& DxfEntities::GetLayer (const std::string& name)
{
    auto& layer = shapes.GetLayer (juceStringFromStdString (name));
    if (layer.GetTool() < 1)
        layer.SetTool (toolNumber (layer.GetName()), 0);
    return layer;
}

void DxfEntities::Add (PolyPtr poly, const Sheet& sheet)
{
    if (block != nullptr)
        block->items.push_back ({std::move (poly), nullptr});
    else
        Draw (std::move (poly), sheet);
}

void DxfEntities::Draw (PolyPtr poly, const Sheet& sheet)
{
    if (sheet.isPaper)
        paper.emplace_back (std::move (poly), sheet.layer);
    else
        GetLayer (sheet.layer).AddPoly (std::move (poly));
}

bool DxfEntities::End()
{
    Finish();
    if (shapes.GetPolyCount() == 0) // somebody has drawn the part on the page
        for (auto& [poly, layer] : paper)
            GetLayer (layer).AddPoly (std::move (poly));
    paper.clear();
    for (auto* layer : shapes.GetLayers())
        dropLinesWithoutLength (layer->polys.polys);
    return placedPieces <= mostPlacedPieces;
}

// Blocks

void DxfEntities::addBlock (const DL_BlockData& data)
{
    const auto [place, isNew] = blocks.try_emplace (data.name);
    block = &place->second;
    if (isNew)
        block->base.SetXYZValues (data.bpx, data.bpy, data.bpz);
}

void DxfEntities::addInsert (const DL_InsertData& data)
{
    Insert insert{data.name, {data.ipx, data.ipy, data.ipz}, POSITION::One(), radians (data.angle), IsMirrored()};
    insert.scale.SetXYZValues (data.sx, data.sy, data.sz);
    if (block != nullptr)
    {
        block->items.push_back ({nullptr, std::make_unique<Insert> (insert)});
        return;
    }
    if (blocks.count (insert.block) == 0)
        return;
    std::vector<PolyPtr> placed;
    if (HasRoomFor (insert.block) && Place (insert, placed))
        for (auto& poly : placed)
            Draw (std::move (poly), GetSheet());
}

// Asked before anything is copied: each block within a block multiplies what it holds.
bool DxfEntities::HasRoomFor (const std::string& name)
{
    const auto found = blocks.find (name);
    if (found == blocks.end() || found->second.isBeingPlaced)
        return true;
    const juce::ScopedValueSetter<bool> guard (found->second.isBeingPlaced, true);
    for (const auto& item : found->second.items)
    {
        placedPieces += 1 + (item.poly != nullptr ? item.poly->GetCount() : 0);
        if (placedPieces > mostPlacedPieces || (item.insert != nullptr && ! HasRoomFor (item.insert->block)))
            return false;
    }
    return true;
}

// False when the operator has ended the import.
bool DxfEntities::Place (const Insert& insert, std::vector<PolyPtr>& placed)
{
    const auto found = blocks.find (insert.block);
    if (found == blocks.end() || found->second.isBeingPlaced)
        return true; // unknown, or inside itself
    auto& source = found->second;
    const juce::ScopedValueSetter<bool> guard (source.isBeingPlaced, true);

    const size_t first = placed.size();
    for (const auto& item : source.items)
    {
        if (shapes.stop && shapes.stop())
            return false;
        if (item.poly != nullptr)
        {
            placed.push_back (std::make_unique<Poly>());
            item.poly->CopyTo (*placed.back());
        }
        else if (! Place (*item.insert, placed))
        {
            return false;
        }
    }
    for (size_t i = first; i < placed.size(); ++i)
    {
        auto& poly = *placed[i];
        poly.Translate (-source.base);
        poly.MultiplyAxes (insert.scale, tolerance);
        poly.RotateXY (insert.angle);
        poly.Translate (insert.place);
        if (insert.mirrored)
            mirror (poly);
    }
    return true;
}

// Entities of one piece

void DxfEntities::addPoint (const DL_PointData& data)
{
    auto poly = std::make_unique<Poly>();
    poly->AddVertex (new Vertex (data.x, data.y, data.z));
    Add (std::move (poly), GetSheet());
}

void DxfEntities::addLine (const DL_LineData& data)
{
    auto poly = std::make_unique<Poly>();
    poly->AddVertex (new Vertex (data.x1, data.y1, data.z1));
    poly->AddVertex (new Vertex (data.x2, data.y2, data.z2));
    Add (std::move (poly), GetSheet());
}

void DxfEntities::addArc (const DL_ArcData& data)
{
    const VECTOR centre (data.cx, data.cy, data.cz);
    const auto at = [&] (double degrees)
    { return centre + VECTOR (std::cos (radians (degrees)), std::sin (radians (degrees)), 0) * data.radius; };
    auto poly = std::make_unique<Poly>();
    poly->AddVertex (new Vertex (at (data.angle1)));
    poly->AddVertex (new Vertex (at (data.angle2), centre, 1));
    if (IsMirrored())
    {
        mirror (*poly);
        poly->Reverse(); // counter-clockwise all the same
    }
    Add (std::move (poly), GetSheet());
}

void DxfEntities::addCircle (const DL_CircleData& data)
{
    const double side = IsMirrored() ? -1 : 1;
    const VECTOR centre (data.cx * side, data.cy, data.cz * side), up (0, data.radius, 0);
    auto poly = std::make_unique<Poly>();
    poly->AddVertex (new Vertex (centre - up));
    poly->AddVertex (new Vertex (centre + up, centre, 1));
    poly->AddVertex (new Vertex (centre - up, centre, 1));
    Add (std::move (poly), GetSheet());
}

void DxfEntities::addEllipse (const DL_EllipseData& data)
{
    const double a = std::hypot (data.mx, data.my), b = data.ratio * a * (IsMirrored() ? -1 : 1);
    const double c = data.mx / a, s = data.my / a;
    const double sweep = data.angle2 - data.angle1 + (data.angle2 < data.angle1 ? 2 * pi : 0);
    // Small ones keep four sides, large ones end somewhere.
    constexpr double mostSides = 1e6;
    const double sides = std::min (mostSides, std::ceil (sweep / std::acos (std::max (0.0, 1 - tolerance / Fineness() / a))));
    auto poly = std::make_unique<Poly>();
    for (int i = 0; i <= sides; ++i)
    {
        const double t = data.angle1 + sweep * i / sides, x = a * std::cos (t), y = b * std::sin (t);
        poly->AddVertex (new Vertex (data.cx + x * c - y * s, data.cy + x * s + y * c, data.cz));
    }
    Add (std::move (poly), GetSheet());
}

// Polylines and splines: announced, then point by point

void DxfEntities::addPolyline (const DL_PolylineData& data)
{
    Finish();
    constexpr int closed = 1, spatial = 8 | 16, faces = 64;
    if ((data.flags & faces) != 0)
        return; // a body
    open = std::make_unique<Poly>();
    openSheet = GetSheet();
    isSpline = false;
    isClosed = (data.flags & closed) != 0;
    isMirrored = IsMirrored() && (data.flags & spatial) == 0;
    bulge = 0;
}

void DxfEntities::addVertex (const DL_VertexData& data)
{
    constexpr int frame = 16; // control point of a curve whose own points follow
    if (open == nullptr || isSpline || (library.getIntValue (70, 0) & frame) != 0)
        return;
    auto vertex = std::make_unique<Vertex> (data.x, data.y, data.z == 0 ? getExtrusion()->getElevation() : data.z);
    if (const auto* last = open->GetLastVertex(); last != nullptr && bulge != 0)
    {
        double radius, angle, startTangent, endTangent;
        Kestrovan::bulgeToArc (last->position.X, last->position.Y, data.x, data.y, bulge, radius, vertex->centre.X,
                               vertex->centre.Y, angle, startTangent, endTangent);
        vertex->dir = bulge > 0 ? 1 : -1;
    }
    open->AddVertex (vertex.release());
    bulge = data.bulge;
}

void DxfEntities::addSpline (const DL_SplineData& data)
{
    Finish();
    open = std::make_unique<Poly>();
    openSheet = GetSheet();
    isSpline = true;
    spline.Clear();
    spline.degree = int (data.degree);
}

void DxfEntities::addControlPoint (const DL_ControlPointData& data)
{
    if (spline.GetCount() == 0)
        splineZ = data.z;
    *spline.AddPoint() = {data.x, data.y, data.w};
}

void DxfEntities::addKnot (const DL_KnotData& data)
{
    spline.AddKnot (data.k);
}

void DxfEntities::Finish()
{
    if (open == nullptr)
        return;
    if (isSpline)
    {
        FinishSpline();
    }
    else
    {
        if (isClosed)
            open->Close (bulge);
        if (isMirrored)
            mirror (*open);
    }
    Add (std::move (open), openSheet);
}

void DxfEntities::FinishSpline()
{
    constexpr double mmPerSample = 25;
    std::vector<std::unique_ptr<Vertex>> vertices;
    spline.ToVertices (spline.GetSegmentCount (4, Fineness() / shapes.ToDrawing (1), mmPerSample), vertices, splineZ);
    for (auto& vertex : vertices)
        open->AddVertex (vertex.release());
}
