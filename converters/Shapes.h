#pragma once

#include "converters/ImportOptions.h"
#include "core/Units.h"
#include "geometry/PolyList.h"

#include <map>
#include <optional>

namespace Interpreter
{
class LineListCls;
}

// What one tool cuts: polylines in the drawing's units, by a name that is the layer's, pen's, aperture's or tool's.
class ShapeLayer
{
public:
    ShapeLayer (const juce::String& layerName, double largestCoordinate) : name (layerName), limit (largestCoordinate) {}

    const juce::String& GetName() const { return name; }
    int GetTool() const { return tool; } // 0: none was given
    double GetToolDiameter() const { return toolDiameter; }
    void SetTool (int number, double diameter);

    int GetPolyCount() const { return polys.GetCount(); }
    Kestrovan::Poly* GetPoly (int index) const { return polys.GetAt (index); }
    // Takes a finished polyline. One with points that are no numbers or beyond every machine is left out; Z may be unset.
    void AddPoly (std::unique_ptr<Kestrovan::Poly> poly);

    Kestrovan::PolyList polys; // for passes over all
    // For polylines that store only their first vertex: makes the others. False: there is none with this index.
    std::function<bool (const Kestrovan::Poly&, int index, Kestrovan::Vertex&)> makeVertex;

private:
    const juce::String name;
    const double limit;
    int tool = 0;
    double toolDiameter = 0; // mm
};

// Makes a program of layers. The converter sets options and output, fills the layers, then writes: start, layers, stop.
class Shapes
{
public:
    explicit Shapes (int unitsOfProgram); // 0 mm, 1 inches

    // Units are those of the layers; set them and Scale before the first layer. Lengths in here are mm, whatever the layers have.
    // What repeats or prepares a job (Loops, StepDown, InterpolateArcs, Smooth, UseUVW) is the converter's to carry out.
    ImportCADData options;
    bool writeXYZ = true, writeABC = false, writeUVW = false;
    double touching = Kestrovan::touching; // how far apart the ends of joined lines may be, in the layers' units
    Kestrovan::PolyList::Stop stop;        // asked for every polyline; what it ends gives false

    void SetOutput (Interpreter::LineListCls* program) { output = program; }

    ShapeLayer& GetLayer (const juce::String& name); // made when there is none
    bool HasLayer (const juce::String& name) const { return layers.count (name) != 0; }
    std::vector<ShapeLayer*> GetLayers() const; // by tool, then by name
    int GetPolyCount() const;
    void GetBounds (POSITION& low, POSITION& high) const; // an axis without any value is unset
    double GetUnitScale() const;                          // from the layers' units to the program's
    double ToDrawing (double mm) const;                   // the length in a layer that becomes this on the machine

    // Passes over all layers, in their units. An angle is in radians. False: stopped.
    void Translate (const POSITION& offset) { ForAll (&Kestrovan::PolyList::Translate, offset); }
    void ScaleXY (double factor) { ForAll (&Kestrovan::PolyList::ScaleXY, factor); }
    void RotateXY (double angle) { ForAll (&Kestrovan::PolyList::RotateXY, angle); }
    void MirrorX (double width); // X becomes width - X; 0: the width of all layers
    void MirrorY (double height) { ForAll (&Kestrovan::PolyList::MirrorY, height); }
    void ReverseAll() { ForAll (&Kestrovan::PolyList::Reverse); }
    void MoveToUVW() { ForAll (&Kestrovan::PolyList::MoveToUVW); }
    void RotateToYZ() { ForAll (&Kestrovan::PolyList::RotateToYZ); }
    void RotateToXZ() { ForAll (&Kestrovan::PolyList::RotateToXZ); }
    bool Order (bool allowReverse);
    bool Join (double tolerance);
    bool AddTabs (double distance, double size, double first);
    bool Process();                          // as the options say; also false when a shape can't be processed
    void InterpolateArcs (double tolerance); // mm, as below
    void Smooth (double tolerance);
    // Orders, joins, processes, places, and cuts tabs, as the options say. False: a shape can't be processed.
    bool PrepareLayers();

    void WriteStart();
    // At the options' heights of this moment; loop 0: there is only one. A layer that is missing or empty writes nothing.
    bool WriteLayer (const juce::String& name, int loop);
    bool WritePointsLayer (const juce::String& name); // drills at every vertex
    void WriteStop();

    // Single lines, where they change anything. Positions are in the program's units.
    void WriteMove (bool rapid, const POSITION& target);
    // From the start to the centre; the knife's angle in degrees, if it turns along.
    void WriteArc (bool ccw, const POSITION& end, double i, double j, double knife);
    void WriteSpindleOn(); // and the coolant that the options ask for
    void WriteSpindleOff();
    void WriteToolChange (int tool); // tool 0 each time
    void WriteToolLengthOn();        // that of the tool which was changed last
    void WriteToolLengthOff();

    // Other lines: appended to the line that is being written, and ended. Control characters become blanks.
    void Printf (const char* format, ...) __attribute__ ((format (printf, 2, 3)));
    void Print (std::string_view text); // as it is
    void PrintNumber (double value);
    void EndLine();

private:
    struct Actions // at one place of every cut
    {
        bool spindle, flood, mist;
        double delay;
        bool pause;
    };

    template <typename Pass, typename... Arguments>
    void ForAll (Pass pass, const Arguments&... arguments)
    {
        for (auto& row : layers)
            (row.second->polys.*pass) (arguments...);
    }
    bool Process (Kestrovan::PolyList& polys);
    void Place();

    double FromMm (double length) const { return units == 1 ? length / mmPerInch : length; }
    POSITION FromDrawing (const POSITION& drawn) const;
    const ShapeLayer* FindFilled (const juce::String& name) const;
    void WriteLayerStart (const ShapeLayer& layer, int loop);
    void WriteLayerHeader (const ShapeLayer& layer, int loop);
    void WriteTool (int tool);
    bool WritePoly (const ShapeLayer& layer, const Kestrovan::Poly& poly, const POSITION& start);
    void WriteRapidAbove (POSITION target);
    void WritePlunge (double drawnDepth);
    void WriteRetract();
    void WriteHeight (double height, std::optional<double> feed = {}); // without a feed a rapid move
    void WriteSegment (const Kestrovan::Vertex& from, const Kestrovan::Vertex& to);
    void WriteWord (char letter, double value);
    void WriteFeed (double mmPerMinute);
    void WriteLine (const char* text);

    void SwitchOff (const Actions& actions);
    void SwitchOn (const Actions& actions);
    void WaitAndPause (const Actions& actions);
    void StartSpindle();
    void StartFlood();
    void StartMist();
    void StopSpindle();
    void StopCoolant();

    bool HasKnife() const { return options.TangKnifeEnabled && options.Mode == 0; }
    void TurnKnifeAtStart (const Kestrovan::Poly& poly);
    void TurnKnife (double direction, bool atStart);
    double GetKnifeBehind (const Kestrovan::Vertex& from, const Kestrovan::Vertex& to) const;

    const int units;
    Interpreter::LineListCls* output = nullptr;
    std::map<juce::String, std::unique_ptr<ShapeLayer>> layers;

    static constexpr int lineRoom = 512;
    char line[lineRoom] = {}; // being written
    int lineLength = 0;

    // What the program has said so far, in its units: most words are written only when they change.
    struct Written
    {
        POSITION position = POSITION::Invalid();
        double feed = std::numeric_limits<double>::quiet_NaN();
        double knifeAngle = feed; // degrees, winding on past a full turn
        double spindleSpeed = 0;
        bool spindle = false, flood = false, mist = false;
        int tool = -1, lengthOffset = -1; // -1: none yet
        bool anyLayer = false;
        bool repeatXY = true; // in the next move
    } written;
};
