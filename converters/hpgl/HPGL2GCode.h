#pragma once

#include "converters/DrawingConverter.h"

// What the pens of a plot draw, a layer for each pen. Labels, fills and line types are left out.
class HPGL2GCode : public DrawingConverter
{
public:
    HPGL2GCode (const ImportCADData& chosen, const ConverterHost& application)
        : DrawingConverter (chosen, application, Drawing::Flat)
    {
    }

private:
    using Numbers = std::vector<double>;
    using Points = std::vector<Kestrovan::Vertex>; // mm
    enum class Parameters
    {
        None, // the scanner skips what stands there
        Numbers,
        Text
    };
    struct Command
    {
        const char* names;
        Parameters parameters;
        void (HPGL2GCode::*action) (const Numbers&); // null: it changes nothing that is drawn
    };
    static const Command commands[];

    bool Read() override;
    void SkipEscape();
    bool RunCommand();
    Numbers ReadNumbers();

    // The actions
    void Initialize (const Numbers&);
    void SetDefaults (const Numbers&);
    void SetScalingPoints (const Numbers& n);
    void SetScalingPercentages (const Numbers& n);
    void SetScale (const Numbers& n);
    void SetRotation (const Numbers& n);
    void SetPaper (const Numbers& n);
    void SelectPen (const Numbers& n);
    void RaisePen (const Numbers& n);
    void LowerPen (const Numbers& n);
    void PlotAbsolute (const Numbers& n);
    void PlotRelative (const Numbers& n);
    void DrawCircle (const Numbers& n);
    void DrawArcAbsolute (const Numbers& n);
    void DrawArcRelative (const Numbers& n);
    void DrawRectangleAbsolute (const Numbers& n);
    void DrawRectangleRelative (const Numbers& n);
    void DropPolygon (const Numbers&) { polygon.clear(); }
    void SetPolygonMode (const Numbers& n);
    void DrawPolygon (const Numbers&);

    VECTOR ToMm (const VECTOR& point) const;
    bool CirclesStayRound() const { return scale.X == scale.Y; }
    void PlotTo (const Numbers& pairs);
    void DrawArc (const VECTOR& centre, double degrees);
    void DrawRound (const VECTOR& centre, double radius, double start, double sweep); // as points
    void DrawRectangle (const VECTOR& corner);
    void Draw (const Points& points); // or keep them for the polygon
    void Add (const Points& points);

    std::string text;
    size_t next = 0; // to be read

    // Plotter units, 0.025 mm each
    VECTOR paper, p1, p2;
    // User units; the scale makes mm of them
    VECTOR scale, position;
    int rotation = 0; // degrees
    bool isRelative = false;
    int pen = 0;
    bool isPenDown = false, isDotPending = false; // it went down and has drawn nothing
    bool isPolygon = false;
    std::vector<Points> polygon; // its lines
};
