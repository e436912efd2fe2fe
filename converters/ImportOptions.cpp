/*
 * Copies options between the converters' records and the settings, in either direction, so that
 * the choices of one conversion can come back at the next. A table for each record pairs its
 * fields with their settings; linksOf picks the table by the record's type, and recallOptions and
 * rememberOptions go through it with assign. Both directions read the same table, so one entry is
 * enough for an option to be saved and restored. A field without an entry, such as File, is left
 * as it is.
 */
#include "converters/ImportOptions.h"

#include "settings/Settings.h"

#include <tuple>

namespace
{
// Each option with the setting that remembers it.
// clang-format off
#define OPTION(name) std::pair (&ImportCADData::name, &SettingsStruct::importCAD_##name)
// OPTION (Units) becomes the pair of &ImportCADData::Units and &SettingsStruct::importCAD_Units,
// so a field and its setting must share their name apart from the prefix, or this doesn't compile.
// A tuple holds the pairs because their types differ.
constexpr auto importCADLinks = std::make_tuple (
    OPTION (Units), OPTION (Scale), OPTION (Origin), OPTION (Loops), OPTION (InterpolateArcs), OPTION (Smooth),
    OPTION (SortShapes), OPTION (SortReverseShapes), OPTION (ProcessShapes), OPTION (ShapePath), OPTION (ShapeStroke),
    OPTION (ShapeFill), OPTION (ShapeUnion), OPTION (ShapeOffset), OPTION (ShapeOffsetRound), OPTION (FeedSpeed),
    OPTION (PlungeSpeed), OPTION (UseToolChange), OPTION (UseToolChangeOffset), OPTION (UseToolChangePause), OPTION (Mode),
    OPTION (UseUVW), OPTION (Plane), OPTION (SafeHeightEnabled), OPTION (SafeHeight), OPTION (StartHeight), OPTION (StepDown),
    OPTION (CutHeight), OPTION (TabEnabled), OPTION (TabDistance), OPTION (TabSize), OPTION (TangKnifeEnabled),
    OPTION (UseSpindle), OPTION (SpindleSpeed), OPTION (UseFlood), OPTION (UseMist), OPTION (BottomOffSpindle),
    OPTION (BottomOffFlood), OPTION (BottomOffMist), OPTION (BottomOffDelay), OPTION (BottomOffPause), OPTION (TopOffSpindle),
    OPTION (TopOffFlood), OPTION (TopOffMist), OPTION (TopOffDelay), OPTION (TopOffPause), OPTION (TopOnSpindle),
    OPTION (TopOnFlood), OPTION (TopOnMist), OPTION (TopOnDelay), OPTION (TopOnPause), OPTION (BottomOnSpindle),
    OPTION (BottomOnFlood), OPTION (BottomOnMist), OPTION (BottomOnDelay), OPTION (BottomOnPause));
#undef OPTION

// The macro is made anew for each record, with its own prefix. It has to be undefined in between,
// since a second definition that differs is not allowed.
#define OPTION(name) std::pair (&ImportGerberData::name, &SettingsStruct::importGerber_##name)
constexpr auto importGerberLinks = std::make_tuple (
    OPTION (FeedSpeed), OPTION (PlungeSpeed), OPTION (SafeHeight), OPTION (StartHeight), OPTION (UseToolChange),
    OPTION (UseToolChangeOffset), OPTION (UseSpindle), OPTION (SpindleSpeed), OPTION (UseFlood), OPTION (UseMist),
    OPTION (Mirror), OPTION (PCBSizeX), OPTION (PCBSizeY), OPTION (UsePolygons), OPTION (UseTracks), OPTION (UsePads),
    OPTION (UsePadsWithHoles), OPTION (MarkPadsCircle), OPTION (MarkPadsRectangle), OPTION (MarkPadsOval),
    OPTION (MarkPadsPolygon), OPTION (MarkPadsOther), OPTION (MarkPadsCutHeight), OPTION (MarkPadsPause),
    OPTION (MarkPadsToolNumber), OPTION (DrillPadsCircle), OPTION (DrillPadsRectangle), OPTION (DrillPadsOval),
    OPTION (DrillPadsPolygon), OPTION (DrillPadsOther), OPTION (DrillPadsCutHeight), OPTION (DrillPadsPause),
    OPTION (DrillPadsToolNumber), OPTION (CutModeIsolation), OPTION (CutModeCenterline), OPTION (CutModeOutline),
    OPTION (CutModePasses), OPTION (CutModeCutHeight), OPTION (CutModePause), OPTION (CutModeToolNumber),
    OPTION (CutModeToolDiameter), OPTION (ClearCopperEnabled), OPTION (ClearCopperOutline), OPTION (ClearCopperBorder),
    OPTION (ClearCopperCutHeight), OPTION (ClearCopperPause), OPTION (ClearCopperToolNumber), OPTION (ClearCopperToolDiameter));
#undef OPTION

#define OPTION(name) std::pair (&ImportNCDrillData::name, &SettingsStruct::importNCDrill_##name)
// How the file writes its numbers has no entry here, nor has SpindleSpeed, which therefore keeps
// its -1 unless it is set for this file.
constexpr auto importNCDrillLinks = std::make_tuple (
    OPTION (FeedSpeed), OPTION (PlungeSpeed), OPTION (SafeHeight), OPTION (StartHeight), OPTION (CutHeight),
    OPTION (UseToolChange), OPTION (UseToolChangeOffset), OPTION (UseSpindle), OPTION (UseFlood), OPTION (UseMist),
    OPTION (Mirror), OPTION (SizeX), OPTION (SizeY));
#undef OPTION

#define OPTION(name) std::pair (&ImportImageData::name, &SettingsStruct::importImage_##name)
constexpr auto importImageLinks = std::make_tuple (
    OPTION (Grayscale), OPTION (Invert), OPTION (Dither), OPTION (DitherColors), OPTION (BackgroundColorUse),
    OPTION (BackgroundColor), OPTION (Quantize), OPTION (QuantizeColors), OPTION (Despeckle), OPTION (DespeckleLevel),
    OPTION (DespeckleTightness), OPTION (SingleChannel), OPTION (EdgeDetection), OPTION (UseWidths), OPTION (FeedSpeed),
    OPTION (PlungeSpeed), OPTION (SafeHeight), OPTION (StartHeight), OPTION (CutHeight), OPTION (UseToolChange),
    OPTION (UseToolChangeOffset), OPTION (UseSpindle), OPTION (UseFlood), OPTION (UseMist), OPTION (Mirror), OPTION (SizeX),
    OPTION (SizeY));
#undef OPTION

#define OPTION(name) std::pair (&ExportDXFData::name, &SettingsStruct::exportDXF_##name)
constexpr auto exportDXFLinks = std::make_tuple (
    OPTION (InterpolateArcs), OPTION (Force2D));
#undef OPTION

#define OPTION(name) std::pair (&ExportCSVData::name, &SettingsStruct::exportCSV_##name)
constexpr auto exportCSVLinks = std::make_tuple (
    OPTION (UseAxisNames), OPTION (Separator), OPTION (SkipUnusedValue), OPTION (SkipSameValue));
#undef OPTION

// The argument serves only to choose the overload by its type. A record without an overload here
// can't be used with the two templates below.
constexpr const auto& linksOf (const ImportCADData&) { return importCADLinks; }
constexpr const auto& linksOf (const ImportGerberData&) { return importGerberLinks; }
constexpr const auto& linksOf (const ImportNCDrillData&) { return importNCDrillLinks; }
constexpr const auto& linksOf (const ImportImageData&) { return importImageLinks; }
constexpr const auto& linksOf (const ExportDXFData&) { return exportDXFLinks; }
constexpr const auto& linksOf (const ExportCSVData&) { return exportCSVLinks; }
// clang-format on

template <typename Target, typename Source>
void assign (Target& target, const Source& source)
{
    // The cast makes narrowing explicit where the two types differ: 2.7 kept in an int would come
    // back as 2.
    target = static_cast<Target> (source);
}
void assign (int& target, char source)
{
    // Preferred to the template when both match equally well. Where char is signed, the byte 228
    // is held as -28 and would reach the int as a negative number; this gives 228 again.
    target = static_cast<unsigned char> (source);
}
}

template <typename Options>
void recallOptions (Options& options, const SettingsStruct& settings)
{
    // apply spreads the table into a pack of pairs, and the fold over the comma assigns them one
    // by one, from left to right.
    std::apply ([&] (const auto&... link) { (assign (options.*link.first, settings.*link.second), ...); }, linksOf (options));
}

template <typename Options>
void rememberOptions (const Options& options, SettingsStruct& settings)
{
    // The same links with the sides exchanged. An int that came from a char goes back through the
    // general cast, 228 to -28 where char is signed, so the byte survives the round trip.
    std::apply ([&] (const auto&... link) { (assign (settings.*link.second, options.*link.first), ...); }, linksOf (options));
}

// These templates are defined in this .cpp, so code elsewhere can link only to what is
// instantiated here. A new record needs both lines.
template void recallOptions (ImportCADData&, const SettingsStruct&);
template void rememberOptions (const ImportCADData&, SettingsStruct&);
template void recallOptions (ImportGerberData&, const SettingsStruct&);
template void rememberOptions (const ImportGerberData&, SettingsStruct&);
template void recallOptions (ImportNCDrillData&, const SettingsStruct&);
template void rememberOptions (const ImportNCDrillData&, SettingsStruct&);
template void recallOptions (ImportImageData&, const SettingsStruct&);
template void rememberOptions (const ImportImageData&, SettingsStruct&);
template void recallOptions (ExportDXFData&, const SettingsStruct&);
template void rememberOptions (const ExportDXFData&, SettingsStruct&);
template void recallOptions (ExportCSVData&, const SettingsStruct&);
template void rememberOptions (const ExportCSVData&, SettingsStruct&);
