#pragma once

// What the operator chose last for an import or export, remembered in the settings and read by the converters. Lengths are in mm,
// feeds in mm/min, delays in seconds. The defaults here are for conversions without a dialog; the first dialog begins with those
// of SettingsTable.cpp.

// DXF, PLT or HPGL, and SVG
struct ImportCADOptions
{
    int Units = 0; // of the drawing: 0 mm, 1 inches
    double Scale = 1;
    int Origin = 0; // 0 as drawn, else one of five points of the drawing
    int Loops = 1;  // how often all shapes are cut
    bool InterpolateArcs = false;
    bool Smooth = false;
    bool SortShapes = true;
    bool SortReverseShapes = false;
    bool ProcessShapes = false;
    bool ShapePath = true;
    bool ShapeStroke = false;
    bool ShapeFill = false;
    bool ShapeUnion = false;
    double ShapeOffset = 0; // to the side of the drawn line
    bool ShapeOffsetRound = false;
    double FeedSpeed = 0;
    double PlungeSpeed = 0;
    bool UseToolChange = false;
    bool UseToolChangeOffset = false;
    bool UseToolChangePause = false;
    int Mode = 1;        // 0 2D, 1 3D
    bool UseUVW = false; // only in 3D, as the next
    int Plane = 0;       // 0 as drawn, 1 ZXY, 2 YZX
    bool SafeHeightEnabled = true;
    double SafeHeight = 0;
    double StartHeight = 0;
    double StepDown = 0;     // depth of a pass
    double CutHeight = 0;    // of the last pass
    bool TabEnabled = false; // bridges that hold the part; only in 2D
    double TabDistance = 0;
    double TabSize = 0;
    bool TangKnifeEnabled = false;
    bool UseSpindle = true;
    double SpindleSpeed = 24000;
    bool UseFlood = false;
    bool UseMist = false;

    // Four groups of outputs to switch, each at a place of its own in every cut
    bool BottomOffSpindle = false;
    bool BottomOffFlood = false;
    bool BottomOffMist = false;
    double BottomOffDelay = 0;
    bool BottomOffPause = false;
    bool TopOffSpindle = false;
    bool TopOffFlood = false;
    bool TopOffMist = false;
    double TopOffDelay = 0;
    bool TopOffPause = false;
    bool TopOnSpindle = false;
    bool TopOnFlood = false;
    bool TopOnMist = false;
    double TopOnDelay = 0;
    bool TopOnPause = false;
    bool BottomOnSpindle = false;
    bool BottomOnFlood = false;
    bool BottomOnMist = false;
    double BottomOnDelay = 0;
    bool BottomOnPause = false;
};

struct ImportGerberOptions
{
    double FeedSpeed = 0;
    double PlungeSpeed = 0;
    double SafeHeight = 0;
    double StartHeight = 0;
    bool UseToolChange = false;
    bool UseToolChangeOffset = false;
    bool UseSpindle = true;
    double SpindleSpeed = -1; // below 0: none is written
    bool UseFlood = false;
    bool UseMist = false;
    bool Mirror = false;
    double PCBSizeX = 0; // of the board, to mirror it
    double PCBSizeY = 0; // no effect
    bool UsePolygons = true;
    bool UseTracks = true;
    bool UsePads = true;
    bool UsePadsWithHoles = true;
    bool MarkPadsCircle = false;
    bool MarkPadsRectangle = false;
    bool MarkPadsOval = false;
    bool MarkPadsPolygon = false;
    bool MarkPadsOther = false;
    double MarkPadsCutHeight = 0;
    bool MarkPadsPause = false;
    int MarkPadsToolNumber = 0;
    bool DrillPadsCircle = false;
    bool DrillPadsRectangle = false;
    bool DrillPadsOval = false;
    bool DrillPadsPolygon = false;
    bool DrillPadsOther = false;
    double DrillPadsCutHeight = 0;
    bool DrillPadsPause = false;
    int DrillPadsToolNumber = 0;
    bool CutModeIsolation = true;
    bool CutModeCenterline = false;
    bool CutModeOutline = false;
    int CutModePasses = 1;
    double CutModeCutHeight = 0;
    bool CutModePause = false;
    int CutModeToolNumber = 0;
    double CutModeToolDiameter = 0;
    bool ClearCopperEnabled = false;
    bool ClearCopperOutline = true;
    double ClearCopperBorder = 0;
    double ClearCopperCutHeight = 0;
    bool ClearCopperPause = false;
    int ClearCopperToolNumber = 0;
    double ClearCopperToolDiameter = 0;
};

struct ImportNCDrillOptions
{
    double FeedSpeed = 0;
    double PlungeSpeed = 0;
    double SafeHeight = 0;
    double StartHeight = 0;
    double CutHeight = 0;
    bool UseToolChange = false;
    bool UseToolChangeOffset = false;
    bool UseSpindle = true;
    bool UseFlood = false;
    bool UseMist = false;
    bool Mirror = false;
    double SizeX = 0; // of the board, to mirror it; 0: the extent of the holes
    double SizeY = 0; // no effect
};

struct ImportImageOptions
{
    bool Grayscale = false;
    bool Invert = false;
    int Dither = 0; // 0 none, else one of nine ways
    int DitherColors = 8;
    bool BackgroundColorUse = false;
    int BackgroundColor = -1; // ARGB
    bool Quantize = true;
    int QuantizeColors = 2;
    bool Despeckle = true;
    int DespeckleLevel = 8;
    double DespeckleTightness = 2;
    bool SingleChannel = false;
    int EdgeDetection = 0; // 0 none, 1 outlines, 2 centre lines
    bool UseWidths = false;

    // The rest has no effect; the settings file keeps it.
    double FeedSpeed = 0;
    double PlungeSpeed = 0;
    double SafeHeight = 0;
    double StartHeight = 0;
    double CutHeight = 0;
    bool UseToolChange = false;
    bool UseToolChangeOffset = false;
    bool UseSpindle = true;
    bool UseFlood = false;
    bool UseMist = false;
    bool Mirror = false;
    double SizeX = 0;
    double SizeY = 0;
};

struct ExportDXFOptions
{
    bool InterpolateArcs = false;
    bool Force2D = true;
};

struct ExportCSVOptions
{
    bool UseAxisNames = true;
    int Separator = 9;           // a character code
    bool SkipUnusedValue = true; // this and the next only with axis names
    bool SkipSameValue = true;
};
