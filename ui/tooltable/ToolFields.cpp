/*
 * Describes the rows of the tool pages as tables: a row names a control, the tool types it is
 * shown for and, where it has a value, a pair of functions that read and write one number of the
 * record. Each table is built on the first call of its function, which returns the same object
 * from then on. The table of parameters has a second use: clearForeignParameters goes through it
 * to zero what a new type does not show. Integers and switches are carried as double, so the pages
 * deal with one kind of value.
 */
#include "ui/tooltable/ToolFields.h"

#include "core/Position.h"

namespace
{

using Tool = ToolTableEntry;
using Control = ToolControl;
using Range = ToolField::Range;

// ---- Where the numbers stand ----

ToolValue at (double Tool::*field)
{
    return {[field] (const Tool& tool) { return tool.*field; }, [field] (Tool& tool, double value) { tool.*field = value; }};
}

ToolValue at (int Tool::*field)
{
    // Rounds to the nearest integer instead of cutting off: 2.9999 becomes 3, not 2.
    return {[field] (const Tool& tool) { return double (tool.*field); },
            [field] (Tool& tool, double value) { tool.*field = int (std::lround (value)); }};
}

ToolValue at (bool Tool::*field)
{
    return {[field] (const Tool& tool) { return tool.*field ? 1.0 : 0.0; },
            [field] (Tool& tool, double value) { tool.*field = value != 0; }};
}

template <typename Vector>
ToolValue at (Vector Tool::*field, int axis)
{
    return {[=] (const Tool& tool) { return (tool.*field)[axis]; },
            [=] (Tool& tool, double value) { (tool.*field)[axis] = value; }};
}

ToolValue parameter (size_t index)
{
    return {[index] (const Tool& tool) { return tool.par[index]; },
            [index] (Tool& tool, double value) { tool.par[index] = value; }};
}

// ---- Lists ----

constexpr ToolTypes everyType (ToolUnknown, ToolProbe), noType (ToolUnknown), realTypes (EndMill, ToolProbe),
    bodies = mills | drills | probe, coated = ToolTypes (EndMill, DoveTail) | ToolTypes (TwistDrill, ParabolicDrill);

ToolChoices typeChoices (int)
{
    ToolChoices choices = {{ToolUnknown, "---"}};
    for (int type = 1; type < toolTypeCount; ++type)
    {
        // An entry with a null caption goes before the first drill, the first turning tool and the
        // probe, so code that reads the captions must expect null.
        if (type == ToolFirstDrill || type == ToolFirstTurn || type == ToolProbe)
            choices.push_back ({0, nullptr});
        choices.push_back ({type, ToolTypeNames[type]});
    }
    return choices;
}

// The number 0 means "Insert" for the three types with inserts and "---" for the others, so a
// stored 0 can be read only together with the type.
ToolChoices materialChoices (int type)
{
    if (type == InsertMill || type == FaceMill || type == InsertDrill)
        return {{0, "Insert"}};
    ToolChoices choices = {{0, "---"}, {highSpeedSteel, "High-Speed Steel (HSS)"}};
    if (type == TwistDrill || type == ParabolicDrill)
        choices.push_back ({cobalt, "Cobalt"});
    choices.push_back ({carbide, "Carbide"});
    // The same set of types decides where parameterFields shows the coating, so widening it
    // affects both.
    if (coated.Has (type))
        choices.push_back ({diamond, "Advanced (PCD)"});
    return choices;
}

ToolChoices coatingChoices (int)
{
    ToolChoices choices = {{0, "---"}};
    for (int coating = 1; coating < toolCoatingCount; ++coating)
        choices.push_back ({coating, ToolCoatingNames[coating]});
    return choices;
}

ToolChoices coolantChoices (int)
{
    return {{0, "None"}, {1, "Std."}, {2, "TSC"}, {3, "TSCHP"}};
}

ToolChoices onOff (int)
{
    // One entry without text makes a single switch; the caption of the row names it.
    return {{0, ""}};
}

// ---- Rows that several pages have ----

constexpr int beside = -1, left = 100;

// Axes and custom parameters share this range and size, so a change here reaches the offset, tool
// change and custom pages.
ToolField axisField (const char* caption, const ToolValue& value, const char* units)
{
    return {Control::Number, caption, 6, everyType, value, units, Range{-100000, 100000, 0.001, 0.1, 200}, 150, left};
}

// Indexed with the same axis number as Tool::offset and isLinearAxis, so the order must agree with
// theirs.
constexpr const char* axisCaptions[axisCount] = {"X", "Y", "Z", "A", "B", "C", "U", "V", "W"};

}

// clang-format off
const ToolFields& generalFields()
{
    constexpr Range speeds{0, 1000000, 0.01, 0.1, 50};
    // Several rows may lead to the same member under different captions, with sets of types that
    // keep them apart: feed is "Speed Feed" for a cutting tool and "Speed" for a probe.
    static const ToolFields fields = {
        {Control::Heading, "Tool", 11},
        {Control::Number, "No", 11, everyType, at (&Tool::number), "", Range{0, 999, 1, 1, 999}, 100, left},
        {Control::Name, "Name", 11, everyType, {}, "", {}, 305, left},
        {Control::Line, "", 5},
        {Control::Picture, "", beside, everyType, {}, "", {}, 80, 320},
        {Control::Choice, "Tool Type", 21, everyType, at (&Tool::type), "", {}, 190, left, typeChoices},
        {Control::Number, "Diameter", 21, bodies, at (&Tool::diameter), "mm", Range{0, 10000, 0.001, 0.1, 50}, 125, left},
        {Control::Number, "Part Dia.", 21, turningTools, at (&Tool::diameter), "mm", Range{0, 10000, 0.001, 0.1, 50}, 125, left},
        {Control::Line, "", 5},
        {Control::Number, "Speed Feed", 15, cuttingTools, at (&Tool::feed), "mm", speeds, 125, left},
        {Control::Number, "Speed", 15, probe, at (&Tool::feed), "mm", speeds, 125, left},
        {Control::Number, "Speed Feed Z", 15, mills, at (&Tool::feedZ), "mm", speeds, 125, left},
        {Control::Number, "Speed Low", 15, probe, at (&Tool::feedZ), "mm", speeds, 125, left},
        {Control::Number, "Speed Spindle", 15, cuttingTools, at (&Tool::spindleSpeed), "rpm", speeds, 125, left},
    };
    return fields;
}

// Besides the layout, this decides what clearForeignParameters erases. A member may have just one
// Number or Toggles row here: with two rows for different types, the hidden one would zero the
// value that the other shows. Diameter may stand twice because its rows are Display, which is not
// erased.
const ToolFields& parameterFields()
{
    constexpr int x = 80;
    constexpr Range size{0, 10000, 0.001, 0.1, 50}, length{0, 5000, 0.0001, 0.1, 50}, place{-5000, 5000, 0.00001, 0.1, 50};
    static const ToolFields fields = {
        {Control::Heading, "No parameters for this tool type", 11, noType},
        {Control::TypeName, "", 11, realTypes},
        {Control::Choice, "Coating", beside, coated, at (&Tool::coating), "", {}, 100, 340, coatingChoices},
        {Control::Choice, "Material", 11, cuttingTools, at (&Tool::material), "", {}, 180, x, materialChoices},
        {Control::Toggles, "Coolant", 7, cuttingTools, at (&Tool::coolant), "", {}, 68, x, coolantChoices},
        {Control::Line, "", 5, cuttingTools},
        {Control::Drawing, "", beside, realTypes, {}, "", {}, 200, 230},
        {Control::Display, "Diameter", 5, bodies, at (&Tool::diameter), "mm (D)", size, 125, x},
        {Control::Display, "Part Dia.", 5, turningTools, at (&Tool::diameter), "mm (D)", size, 125, x},
        {Control::Line, "", 5, bodies, {}, "", {}, 200},
        {Control::Number, "Total Len.", 5, bodies, at (&Tool::totalLength), "mm (TL)", length, 125, x},
        {Control::Number, "Length", 5, bodies, at (&Tool::length), "mm (SL)", length, 125, x},
        {Control::Number, "Shank Dia.", 5, mills | drills, at (&Tool::shankDiameter), "mm (SD)", size, 125, x},
        {Control::Line, "", 5, mills | drills, {}, "", {}, 200},
        {Control::Number, "Shoulder Len.", 5, mills | drills, at (&Tool::shoulderLength), "mm", length, 125, x},
        {Control::Number, "Shoulder Dia.", 5, mills | drills, at (&Tool::shoulderDiameter), "mm", length, 125, x},
        {Control::Line, "", 5, (mills | drills) - Bore, {}, "", {}, 200},
        {Control::Number, "Flute Len.", 5, (mills | drills) - Bore - AnnularCutter, at (&Tool::fluteLength), "mm (FL)", length, 125, x},
        {Control::Number, "Flute Count", 5, mills | ToolTypes (TwistDrill, InsertDrill) | AnnularCutter, at (&Tool::fluteCount), "", Range{0, 200, 1, 1, 200}, 125, x},
        {Control::Line, "", 5, mills | probe, {}, "", {}, 200},
        {Control::Number, "Corner Radius", 5, mills - BallNose, at (&Tool::cornerRadius), "mm (R)", length, 125, x},
        {Control::Number, "Taper Angle", 5, mills, at (&Tool::taperAngle), "\u00b0", Range{0, 90, 1, 0.1, 90}, 125, x},
        {Control::Number, "Pitch", 5, taps, at (&Tool::pitch), "mm", Range{0, 5000, 0.00001, 0.1, 50}, 125, x},
        {Control::Number, "Size Z", 5, probe, at (&Tool::sizeZ), "mm (Z)", place, 125, x},
        {Control::Line, "", 5, probe, {}, "", {}, 200},
        {Control::Number, "Size X", 5, probe, at (&Tool::sizeX), "mm", place, 125, x},
        {Control::Number, "Size Y", 5, probe, at (&Tool::sizeY), "mm", place, 125, x},
        {Control::Number, "Off X", 5, probe, at (&Tool::offX), "mm", place, 125, x},
        {Control::Number, "Off Y", 5, probe, at (&Tool::offY), "mm", place, 125, x},
        {Control::Number, "Travel", 5, probe, at (&Tool::travel), "mm", Range{-5000, 5000, 0.0001, 0.1, 50}, 125, x},
    };
    return fields;
}

const ToolFields& toolChangeFields()
{
    static const ToolFields fields = {
        {Control::Heading, "Tool Change", 11},
        {Control::Heading, "Toolchange Position", 6},
        axisField ("X", at (&Tool::toolChangePos, 0), "mm"),
        axisField ("Y", at (&Tool::toolChangePos, 1), "mm"),
        axisField ("Z", at (&Tool::toolChangePos, 2), "mm"),
        {Control::Line, "", 5},
        {Control::Toggles, "Skip Tool Change", 6, everyType, at (&Tool::skipChange), "", {}, 80, 130, onOff},
        {Control::Toggles, "Skip Tool Measure", 6, everyType, at (&Tool::skipMeasure), "", {}, 80, 130, onOff},
        {Control::Line, "", 5},
        {Control::Heading, "Sensor Offset", 6},
        axisField ("X", at (&Tool::sensorOffset, 0), "mm"),
        axisField ("Y", at (&Tool::sensorOffset, 1), "mm"),
        axisField ("Z", at (&Tool::sensorOffset, 2), "mm"),
    };
    return fields;
}
// clang-format on

const ToolFields& offsetFields()
{
    // The lambda runs once, on the first call. Linear axes get millimetres and the rest degrees,
    // which also decides what IsLength answers for the row.
    static const ToolFields fields = []
    {
        ToolFields all = {{Control::Heading, "Tool Offset", 11}};
        for (int axis = 0; axis < axisCount; ++axis)
            all.push_back (axisField (axisCaptions[axis], at (&Tool::offset, axis), isLinearAxis (axis) ? "mm" : "\u00b0"));
        return all;
    }();
    return fields;
}

const ToolFields& customFields()
{
    static const ToolFields fields = []
    {
        constexpr const char* captions[] = {"Parameter 1", "Parameter 2", "Parameter 3",
                                            "Parameter 4", "Parameter 5", "Parameter 6"};
        ToolFields all = {{Control::Heading, "Custom Parameters", 11}};
        // Captions count from 1 and par from 0, so "Parameter 1" edits par[0].
        for (size_t index = 0; index < std::size (captions); ++index)
            all.push_back (axisField (captions[index], parameter (index), ""));
        return all;
    }();
    return fields;
}

bool ToolField::IsShownFor (int toolType) const
{
    // A number outside the known types counts as ToolUnknown, so a record with type -1 or
    // toolTypeCount still gets the rows for no type, such as the first heading of parameterFields.
    return types.Has (toolType > 0 && toolType < toolTypeCount ? toolType : int (ToolUnknown));
}

// Just the beginning of the unit is compared, so "mm (TL)" counts like "mm", while "rpm", degrees
// and an empty unit do not. Feeds count too, as their unit is "mm".
bool ToolField::IsLength() const
{
    return std::strncmp (units, "mm", 2) == 0;
}

void clearForeignParameters (ToolTableEntry& tool)
{
    // A record without a known type is left alone; otherwise its parameters would be zeroed just
    // because no type is chosen.
    if (tool.type <= ToolUnknown || tool.type >= toolTypeCount)
        return;
    // Choice and Display rows are skipped, so diameter, material and coating survive a change of
    // type. Zeroed numbers are gone for good: a tap made a probe loses its pitch, and changing it
    // back shows 0.
    for (const auto& field : parameterFields())
        if ((field.control == Control::Number || field.control == Control::Toggles) && ! field.IsShownFor (tool.type))
            field.value.set (tool, 0);
}
