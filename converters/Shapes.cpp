/*
 * Keeps the polylines of a drawing in named layers, prepares them for cutting and gathers the
 * program's text in one buffer until EndLine hands it to the output. A pass that returns bool ends
 * at the first layer that fails or is stopped, and leaves the later ones untouched. Coordinates
 * are in the drawing's units except while Process works on a layer; ToDrawing brings lengths in mm
 * to those units with the help of options.Units and options.Scale.
 */
#include "converters/Shapes.h"

#include "core/NumberText.h"
#include "interpreter/read/LineList.h"

#include <cstdarg>

using Kestrovan::Poly;
using Kestrovan::PolyList;
using Kestrovan::Vertex;

namespace
{
constexpr double largestOnMachine = 1e7; // mm

double mmPerUnit (int units)
{
    return units == 1 ? mmPerInch : 1.0;
}
}

void ShapeLayer::SetTool (int number, double diameter)
{
    tool = number;
    toolDiameter = diameter;
}

void ShapeLayer::AddPoly (std::unique_ptr<Poly> poly)
{
    // A comparison with NaN is false, so this rejects NaN and infinity alike. From the third axis
    // on, NaN passes as unset. A rejected polyline is freed on return, as the list owns it only
    // after the release.
    const auto isUsable = [this] (double value) { return std::abs (value) <= limit; };
    for (int i = 0; i < poly->GetCount(); ++i)
    {
        const Vertex& v = *poly->GetVertex (i);
        for (unsigned axis = 0; axis < axisCount; ++axis)
            if (! isUsable (v.position[axis]) && (axis < 2 || ! std::isnan (v.position[axis])))
                return;
        if (v.IsArc() && ! (isUsable (v.centre.X) && isUsable (v.centre.Y)))
            return;
    }
    polys.Add (poly.release());
}

Shapes::Shapes (int unitsOfProgram) : units (unitsOfProgram) {}

ShapeLayer& Shapes::GetLayer (const juce::String& name)
{
    // A new name gets a null entry here, which is filled at once. The limit is computed only then,
    // so a later change of Units or Scale would not reach it.
    auto& layer = layers[name];
    if (layer == nullptr)
        layer = std::make_unique<ShapeLayer> (name, ToDrawing (largestOnMachine));
    return *layer;
}

std::vector<ShapeLayer*> Shapes::GetLayers() const
{
    std::vector<ShapeLayer*> sorted;
    for (const auto& [name, layer] : layers)
        sorted.push_back (layer.get());
    // The map yields the names in order, and a stable sort keeps that order among layers with the
    // same tool.
    std::stable_sort (sorted.begin(), sorted.end(), [] (const auto* a, const auto* b) { return a->GetTool() < b->GetTool(); });
    return sorted;
}

int Shapes::GetPolyCount() const
{
    return std::accumulate (layers.begin(), layers.end(), 0,
                            [] (int count, const auto& row) { return count + row.second->GetPolyCount(); });
}

void Shapes::GetBounds (POSITION& low, POSITION& high) const
{
    low.SetHighest();
    high.SetLowest();
    for (const auto& [name, layer] : layers)
        layer->polys.ExtendBounds (low, high);
    // An axis that nothing has extended still has its starting limit and becomes invalid; Place
    // checks this before it moves anything.
    low.LimitsToInvalid();
    high.LimitsToInvalid();
}

double Shapes::GetUnitScale() const
{
    return mmPerUnit (options.Units) / mmPerUnit (units);
}

double Shapes::ToDrawing (double mm) const
{
    // An inch drawing at scale 2: 50.8 mm on the machine is 1 unit here.
    return mm / (mmPerUnit (options.Units) * options.Scale);
}

void Shapes::MirrorX (double width)
{
    if (width <= 0)
    {
        POSITION low, high;
        GetBounds (low, high);
        width = high.X - low.X;
    }
    // One width for all layers keeps them aligned: at width 30, X 10 becomes 20 in each.
    ForAll (&PolyList::MirrorX, width);
}

void Shapes::InterpolateArcs (double tolerance)
{
    ForAll (&PolyList::InterpolateArcs, ToDrawing (tolerance));
}

void Shapes::Smooth (double tolerance)
{
    ForAll (&PolyList::Smooth, ToDrawing (tolerance));
}

bool Shapes::Order (bool allowReverse)
{
    return std::all_of (layers.begin(), layers.end(), [&] (auto& row) { return row.second->polys.Order (allowReverse, stop); });
}

bool Shapes::Join (double tolerance)
{
    return std::all_of (layers.begin(), layers.end(), [&] (auto& row) { return row.second->polys.Join (tolerance, stop); });
}

bool Shapes::AddTabs (double distance, double size, double first)
{
    return std::all_of (layers.begin(), layers.end(),
                        [&] (auto& row) { return row.second->polys.AddTabs (distance, size, first, stop); });
}

bool Shapes::Process()
{
    return std::all_of (layers.begin(), layers.end(), [this] (auto& row) { return Process (row.second->polys); });
}

bool Shapes::PrepareLayers()
{
    if (options.SortShapes && ! Order (options.SortReverseShapes || options.ProcessShapes))
        return false;
    if (! Join (touching) || (options.ProcessShapes && ! Process()))
        return false;

    // Comes after processing, since offsets and stroke outlines change the bounds from which the
    // origin is taken.
    Place();

    if (options.Mode != 0 || ! options.TabEnabled || ! (options.TabDistance > 0))
        return true;
    const double distance = ToDrawing (options.TabDistance), size = ToDrawing (options.TabSize);
    return AddTabs (distance, size, size > 0 ? distance / 4 : 0);
}

// Works in mm, in which the fineness of the results is fixed.
bool Shapes::Process (PolyList& polys)
{
    // The mm in one unit of the drawing, 50.8 for inches at scale 2. An early return leaves the
    // layer in mm, so a failure has to end the job.
    const double mm = 1 / ToDrawing (1);
    polys.ScaleXY (mm);

    // The lines of an outline may differ in width. Those of one width have been joined already: if all were joined at once, a
    // thin line that ends at a corner of a thick outline would become part of it, and the outline would stay open.
    const auto& o = options;
    for (auto& poly : polys.polys)
    {
        poly->SetWidth (o.ShapeStroke ? poly->GetWidth() * mm : 0);
        poly->SetFilled (o.ShapeFill && poly->IsFilled());
    }
    // Lines are joined only where one begins at the end of the one before. Closed shapes alone keep the drawing's order.
    const bool anyOpen = std::any_of (polys.polys.begin(), polys.polys.end(), [] (auto& poly) { return ! poly->IsClosed(); });
    if ((anyOpen && ! polys.Order (true, stop)) || ! polys.Join (touching, stop) ||
        ! polys.Process (o.ShapePath, o.ShapeStroke, o.ShapeFill, o.ShapeUnion, o.ShapeOffsetRound, o.ShapeOffset, stop))
        return false;
    polys.ScaleXY (1 / mm);

    // Outlines that are offset but not united keep the order in which Process leaves them, unless
    // strokes are outlined.
    const bool unitedOrInPlace = o.ShapeUnion || std::abs (o.ShapeOffset) < 1e-6;
    const bool reorder = o.ShapeStroke || ((o.ShapePath || o.ShapeFill) && unitedOrInPlace);
    return ! reorder || polys.Order (true, stop);
}

// Moves the chosen point of the whole drawing to 0, 0.
void Shapes::Place()
{
    POSITION low, high;
    GetBounds (low, high);
    if (options.Origin < 1 || options.Origin > 5 || ! low.IsValidXY() || ! high.IsValidXY())
        return;

    const VECTOR middle = (low.GetXYZ() + high.GetXYZ()) / 2.0;
    const VECTOR points[] = {
        {low.X, high.Y, 0}, {high.X, high.Y, 0}, {middle.X, middle.Y, 0}, {low.X, low.Y, 0}, {high.X, low.Y, 0},
    };
    // A drawing from 10, 5 to 30, 15 with Origin 3 moves by -20, -10. Z is 0 in all five points,
    // so heights stay.
    Translate (POSITION (-points[options.Origin - 1]));
}

void Shapes::Printf (const char* format, ...)
{
    const int room = lineRoom - lineLength;
    va_list arguments;
    va_start (arguments, format);
    // Returns the length it wanted, or a negative number on failure. With 500 characters in the
    // line, 12 places are left, and a text of 20 is cut to 11 and the terminating zero.
    const int wanted = vsnprintf (line + lineLength, size_t (room), format, arguments);
    va_end (arguments);

    // After a line end within a name, the rest of the name would be a command.
    const int end = lineLength + juce::jlimit (0, room - 1, wanted);
    // Bytes of UTF-8 beyond ASCII are negative where char is signed, and must not be taken for
    // control characters.
    std::replace_if (
        line + lineLength, line + end, [] (char c) { return (c >= 0 && c < ' ') || c == 127; }, ' ');
    lineLength = end;
}

void Shapes::Print (std::string_view text)
{
    const size_t room = size_t (lineRoom - lineLength - 1);
    lineLength += int (text.copy (line + lineLength, room));
}

void Shapes::PrintNumber (double value)
{
    char* cursor = line + lineLength;
    lineLength += appendNumber (&cursor, lineRoom - lineLength, value);
}

void Shapes::EndLine()
{
    // The length goes with the text, which need not end in a zero. Without an output the line is
    // dropped.
    if (output != nullptr)
        output->AddLine ({line, size_t (lineLength)});
    lineLength = 0;
}
