#include "converters/Shapes.h"

using Kestrovan::Poly;
using Kestrovan::Vertex;

namespace
{
constexpr double sameHeight = 1e-5;
constexpr double sameTurn = 0.01; // degrees

// True also while nothing was written.
bool differs (double written, double value, double tolerance = POSITION::Tolerance())
{
    return ! (std::abs (written - value) <= tolerance);
}

// The drawing lies in the chosen plane by the letters alone: its X is the plane's first axis.
char letterInPlane (char letter, int plane)
{
    constexpr const char* drawn = "XYZIJK";
    constexpr const char* letters[] = {"XYZIJK", "ZXYKIJ", "YZXJKI"};
    const char* found = std::strchr (drawn, letter);
    return found != nullptr ? letters[juce::jlimit (0, 2, plane)][found - drawn] : letter;
}

double degreesOf (double radians)
{
    return radians * 180 / juce::MathConstants<double>::pi;
}

// From -180 up to, but not, 180.
double shortestTurn (double degrees)
{
    return degrees - 360 * std::floor ((degrees + 180) / 360);
}

double roundedAngle (double degrees)
{
    return std::round (100 * degrees) / 100;
}

bool isZero (double value)
{
    return std::abs (value) < 5e-7; // in the text
}

bool samePlace (const Vertex& a, const Vertex& b)
{
    return std::abs (a.position.X - b.position.X) <= 1e-6 && std::abs (a.position.Y - b.position.Y) <= 1e-6;
}

double startDirection (const Vertex& from, const Vertex& to)
{
    double start, end;
    segmentTangents (from, to, start, end);
    return start;
}
}

POSITION Shapes::FromDrawing (const POSITION& drawn) const
{
    const double s = options.Scale, l = s * GetUnitScale();
    return drawn * POSITION (l, l, l, s, s, s, l, l, l);
}

// Job and layers

void Shapes::WriteStart()
{
    constexpr const char* planes[] = {"G17", "G18", "G19"};
    WriteLine (planes[juce::jlimit (0, 2, options.Plane)]);
    WriteLine (units == 1 ? "G20" : "G21");
    WriteLine ("G90");
    written.anyLayer = false;
    written.repeatXY = true;
    // Tool Change doesn't count when no layer has a tool number: the program would say T0, which has no length, and cut too deep.
    options.UseToolChange = options.UseToolChange && GetLayers().back()->GetTool() > 0;
    if (options.SafeHeightEnabled)
        WriteRetract();
}

// The length of the tool in the spindle stays in force: the next start begins with Safe Height, and goes there with this tool.
void Shapes::WriteStop()
{
    WriteSpindleOff();
}

const ShapeLayer* Shapes::FindFilled (const juce::String& name) const
{
    const auto found = layers.find (name);
    return found != layers.end() && found->second->GetPolyCount() > 0 ? found->second.get() : nullptr;
}

bool Shapes::WriteLayer (const juce::String& name, int loop)
{
    const auto* layer = FindFilled (name);
    if (layer == nullptr)
        return true;

    WriteLayerStart (*layer, loop);
    POSITION start; // an axis without value keeps that of the polyline before
    for (const auto& poly : layer->polys.polys)
    {
        if (stop && stop())
            return false;
        if (poly->GetCount() == 0)
            continue;
        start = POSITION::Merge (FromDrawing (poly->GetFirstVertex()->position), start);
        if (! WritePoly (*layer, *poly, start))
            return false;
    }
    return true;
}

bool Shapes::WritePointsLayer (const juce::String& name)
{
    const auto* layer = FindFilled (name);
    if (layer == nullptr)
        return true;

    WriteLayerStart (*layer, 0);
    for (const auto& poly : layer->polys.polys)
    {
        if (stop && stop())
            return false;
        for (int i = 0; i < poly->GetCount(); ++i)
        {
            const POSITION point = FromDrawing (poly->GetVertex (i)->position);
            WriteRapidAbove (point);
            WritePlunge (point.Z);
            WriteRetract();
        }
    }
    return true;
}

void Shapes::WriteLayerStart (const ShapeLayer& layer, int loop)
{
    if (written.anyLayer && options.SafeHeightEnabled)
        WriteRetract();

    const bool pauses = options.UseToolChangePause, otherTool = options.UseToolChange && layer.GetTool() != written.tool;
    if (pauses || otherTool)
        WriteSpindleOff();
    else if (! written.anyLayer)
        WriteSpindleOn();
    written.anyLayer = true;
    WriteLayerHeader (layer, loop);
    if (pauses)
    {
        WriteLine ("M0");
        if (! otherTool)
            WriteSpindleOn();
        written.position.Z = unset; // the operator may have changed the tool and set Z anew
        const bool lengthFollows = otherTool && options.UseToolChangeOffset; // until then the old tool's length counts
        if (options.SafeHeightEnabled && ! lengthFollows)
            WriteHeight (FromMm (options.SafeHeight));
    }
    if (otherTool)
        WriteTool (layer.GetTool());
    written.repeatXY = true;
}

void Shapes::WriteLayerHeader (const ShapeLayer& layer, int loop)
{
    const char* unit = units == 1 ? "in" : "mm";
    const auto comment = [&] (const char* caption, double value, const char* per = "")
    {
        Printf (";  %s: %s %s%s", caption, juce::String (value, 4).toRawUTF8(), unit, per); // a German printf writes a comma
        EndLine();
    };
    if (loop > 0)
    {
        Printf (";  Loop: %d", loop);
        EndLine();
    }
    Printf (";  Layer: %s", layer.GetName().toRawUTF8());
    EndLine();
    comment ("Feed Speed", FromMm (options.FeedSpeed), "/min");
    comment ("Plunge Speed", FromMm (options.PlungeSpeed), "/min");
    if (options.SafeHeightEnabled)
        comment ("Safe Height", FromMm (options.SafeHeight));
    if (options.Mode == 0)
    {
        comment ("Start Height", FromMm (options.StartHeight));
        comment ("Cut Height", FromMm (options.CutHeight));
    }
    if (HasKnife())
        WriteLine (";  TangentialKnife: Enabled");
    if (layer.GetTool() > 0)
    {
        Printf (";  Tool Number: %d", layer.GetTool());
        EndLine();
    }
    if (layer.GetToolDiameter() > 0)
        comment ("Tool Diameter", FromMm (layer.GetToolDiameter()));
}

void Shapes::WriteTool (int tool)
{
    WriteToolLengthOff();
    WriteToolChange (tool);
    if (options.UseToolChangeOffset)
        WriteToolLengthOn();
    WriteSpindleOn();
    if (options.SafeHeightEnabled)
        WriteHeight (FromMm (options.SafeHeight));
}

// Polylines

bool Shapes::WritePoly (const ShapeLayer& layer, const Poly& poly, const POSITION& start)
{
    const auto readVertex = [&] (int index, Vertex& vertex)
    {
        if (layer.makeVertex)
            return layer.makeVertex (poly, index, vertex);
        if (index < poly.GetCount())
            vertex = *poly.GetVertex (index);
        return index < poly.GetCount();
    };

    WriteRapidAbove (start);
    TurnKnifeAtStart (poly);
    if (options.Mode == 0 || options.SafeHeightEnabled)
        WritePlunge (start.Z);

    Vertex from = *poly.GetFirstVertex(), to;
    for (int i = 1; readVertex (i, to); ++i)
    {
        constexpr int verticesBetweenStops = 4096;
        if (i % verticesBetweenStops == 0 && stop && stop())
            return false;
        if (HasKnife() && (to.IsArc() || ! samePlace (from, to)))
            TurnKnife (startDirection (from, to), false);
        WriteSegment (from, to);
        from = to;
    }

    if (options.Mode == 0 || options.SafeHeightEnabled)
        WriteRetract();
    return true;
}

void Shapes::WriteRapidAbove (POSITION target)
{
    if (options.SafeHeightEnabled)
        target.Z = written.position.Z;
    WriteMove (true, target);
}

void Shapes::WritePlunge (double drawnDepth)
{
    const auto& o = options;
    SwitchOn ({o.TopOnSpindle, o.TopOnFlood, o.TopOnMist, o.TopOnDelay, o.TopOnPause});
    if (o.Mode == 0)
        WriteHeight (FromMm (o.StartHeight));
    WriteHeight (o.Mode == 0 ? FromMm (o.CutHeight) : drawnDepth, o.PlungeSpeed);
    SwitchOn ({o.BottomOnSpindle, o.BottomOnFlood, o.BottomOnMist, o.BottomOnDelay, o.BottomOnPause});
}

void Shapes::WriteRetract()
{
    const auto& o = options;
    const bool anyCut = std::isfinite (written.position.Z);
    if (anyCut)
        SwitchOff ({o.BottomOffSpindle, o.BottomOffFlood, o.BottomOffMist, o.BottomOffDelay, o.BottomOffPause});
    if (o.SafeHeightEnabled)
    {
        const double safe = FromMm (o.SafeHeight);
        if (anyCut && o.Mode == 0 && differs (written.position.Z, safe, sameHeight))
            WriteHeight (FromMm (o.StartHeight), o.FeedSpeed); // out of the material
        WriteHeight (safe);
    }
    SwitchOff ({o.TopOffSpindle, o.TopOffFlood, o.TopOffMist, o.TopOffDelay, o.TopOffPause});
}

void Shapes::WriteHeight (double height, std::optional<double> feed)
{
    if (! std::isfinite (height) || ! differs (written.position.Z, height, sameHeight))
        return;
    Print (feed ? "G01" : "G00");
    WriteWord ('Z', height);
    if (feed)
        WriteFeed (*feed);
    EndLine();
    written.position.Z = height;
}

void Shapes::WriteMove (bool rapid, const POSITION& target)
{
    const bool groups[] = {writeXYZ, writeABC, writeUVW};
    bool any = false;
    for (unsigned axis = 0; axis < axisCount; ++axis)
    {
        const bool isHeight = axis == 2 || axis == 8, isRotary = axis / 3 == 1;
        if (! groups[axis / 3] || ! std::isfinite (target[axis]) || (isHeight && options.Mode == 0))
            continue;
        const bool repeated = written.repeatXY && ! isHeight && ! isRotary;
        if (! repeated && ! differs (written.position[axis], target[axis]))
            continue;
        if (! any)
            Print (rapid ? "G00" : "G01");
        any = true;
        WriteWord (axisLetters[axis], target[axis]);
        written.position[axis] = target[axis];
    }
    written.repeatXY = false;
    if (! any)
        return;
    if (! rapid)
        WriteFeed (options.FeedSpeed);
    EndLine();
}

void Shapes::WriteSegment (const Vertex& from, const Vertex& to)
{
    const POSITION end = FromDrawing (to.position);
    if (! to.IsArc())
    {
        WriteMove (false, end);
        return;
    }
    const POSITION begin = FromDrawing (from.position), toCentre = FromDrawing (POSITION (to.centre)) - begin;
    // A tiny arc would be a full circle in the text, where its ends are the same.
    constexpr double tiny = 1e-5;
    double startAngle, endAngle, sweep;
    segmentAngles (from, to, startAngle, endAngle, sweep);
    const bool isTiny = sweep < juce::MathConstants<double>::pi && begin.DistanceXY (end) < tiny;
    if (isTiny || (isZero (toCentre.X) && isZero (toCentre.Y)))
    {
        WriteMove (false, end);
        return;
    }

    WriteArc (to.dir > 0, end, toCentre.X, toCentre.Y, HasKnife() ? GetKnifeBehind (from, to) : unset);
}

void Shapes::WriteArc (bool ccw, const POSITION& end, double i, double j, double knife)
{
    Print (ccw ? "G03" : "G02");
    WriteWord ('X', end.X);
    WriteWord ('Y', end.Y);
    written.position.SetX (end.X).SetY (end.Y);
    if (options.Mode != 0 && std::isfinite (end.Z) && differs (written.position.Z, end.Z))
    {
        WriteWord ('Z', end.Z);
        written.position.Z = end.Z;
    }
    if (! isZero (i))
        WriteWord ('I', i);
    if (! isZero (j))
        WriteWord ('J', j);
    if (std::isfinite (knife))
    {
        WriteWord ('C', roundedAngle (knife));
        written.knifeAngle = knife;
    }
    WriteFeed (options.FeedSpeed);
    EndLine();
}

// Lines and words

void Shapes::WriteLine (const char* text)
{
    Print (text);
    EndLine();
}

void Shapes::WriteWord (char letter, double value)
{
    const char start[] = {' ', letterInPlane (letter, options.Plane)};
    Print ({start, sizeof (start)});
    PrintNumber (value);
}

void Shapes::WriteFeed (double mmPerMinute)
{
    const double feed = FromMm (mmPerMinute);
    if (feed == written.feed)
        return;
    WriteWord ('F', feed);
    written.feed = feed;
}

// Spindle, coolant, and what is switched at the four places of a cut

void Shapes::StartSpindle()
{
    if (written.spindle)
        return;
    written.spindle = true;
    Print ("M3");
    if (options.SpindleSpeed > 0 && options.SpindleSpeed != written.spindleSpeed)
    {
        WriteWord ('S', options.SpindleSpeed);
        written.spindleSpeed = options.SpindleSpeed;
    }
    EndLine();
}

void Shapes::StartFlood()
{
    if (! std::exchange (written.flood, true))
        WriteLine ("M8");
}

void Shapes::StartMist()
{
    if (! std::exchange (written.mist, true))
        WriteLine ("M7");
}

void Shapes::WriteSpindleOn()
{
    if (options.UseFlood)
        StartFlood();
    if (options.UseMist)
        StartMist();
    if (options.UseSpindle)
        StartSpindle();
}

void Shapes::WriteSpindleOff()
{
    StopSpindle();
    StopCoolant();
}

void Shapes::StopSpindle()
{
    if (std::exchange (written.spindle, false))
        WriteLine ("M5");
}

void Shapes::StopCoolant()
{
    if (written.flood || written.mist)
        WriteLine ("M9");
    written.flood = written.mist = false;
}

void Shapes::WriteToolChange (int tool)
{
    if (tool != 0 && tool == written.tool)
        return;
    Printf ("T%d M06", tool);
    EndLine();
    written.tool = tool;
}

void Shapes::WriteToolLengthOn()
{
    if (written.tool < 0 || written.tool == written.lengthOffset)
        return;
    WriteToolLengthOff();
    Printf ("G43 H%d", written.tool);
    EndLine();
    written.lengthOffset = written.tool;
    // G43 moves nothing: the new tool's tip is at an unknown height.
    written.position.Z = unset;
}

void Shapes::WriteToolLengthOff()
{
    if (std::exchange (written.lengthOffset, -1) >= 0)
        WriteLine ("G49");
}

void Shapes::SwitchOff (const Actions& actions)
{
    if (actions.spindle)
        StopSpindle();
    if ((actions.flood && written.flood) || (actions.mist && written.mist))
        StopCoolant();
    WaitAndPause (actions);
}

void Shapes::SwitchOn (const Actions& actions)
{
    if (actions.spindle)
        StartSpindle();
    if (actions.flood)
        StartFlood();
    if (actions.mist)
        StartMist();
    WaitAndPause (actions);
}

void Shapes::WaitAndPause (const Actions& actions)
{
    if (actions.delay > 0)
    {
        Print ("G04");
        WriteWord ('P', actions.delay);
        EndLine();
    }
    if (actions.pause)
        WriteLine ("M0");
}

// Tangential knife: the C axis follows the direction of the cut. At corners the knife turns above the material.

void Shapes::TurnKnifeAtStart (const Poly& poly)
{
    const Vertex& first = *poly.GetFirstVertex();
    for (int i = 1; HasKnife() && i < poly.GetCount(); ++i)
    {
        if (samePlace (first, *poly.GetVertex (i)))
            continue;
        TurnKnife (startDirection (first, *poly.GetVertex (i)), true);
        return;
    }
}

void Shapes::TurnKnife (double direction, bool atStart)
{
    if (! std::isfinite (direction))
        return;
    const bool first = std::isnan (written.knifeAngle);
    const double before = first ? 0 : written.knifeAngle;
    const double turn = shortestTurn (degreesOf (direction) - before);
    if (! first && std::abs (turn) < sameTurn)
        return;

    if (! atStart)
        WriteRetract();
    if (first)
        WriteLine ("G10 L9 C[#<_machine_c> MOD 360]");
    written.knifeAngle = before + turn;
    Print ("G00");
    WriteWord ('C', roundedAngle (written.knifeAngle));
    EndLine();
    if (! atStart)
        WritePlunge (unset);
}

// The arc's own sweep tells how often the knife goes round, its end direction where it stops.
double Shapes::GetKnifeBehind (const Vertex& from, const Vertex& to) const
{
    double start, end, sweep, startTangent, endTangent;
    segmentAngles (from, to, start, end, sweep);
    segmentTangents (from, to, startTangent, endTangent);
    const double expected = written.knifeAngle + (to.dir > 0 ? 1 : -1) * degreesOf (sweep);
    return expected + shortestTurn (degreesOf (endTangent) - expected);
}
