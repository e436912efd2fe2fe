#pragma once

#include "core/Position.h"
#include "core/Vector.h"
#include "interpreter/state/NumberedTable.h"

#include <array>
#include <atomic>
#include <limits>
#include <string>

enum ToolType
{
    ToolUnknown = 0,
    ToolFirstMill = 1,
    ToolLastMill = 12,
    ToolFirstDrill = 13,
    ToolLastDrill = 24,
    ToolFirstTurn = 25,
    ToolLastTurn = 30,
    ToolProbe = 31
};

constexpr int toolTypeCount = 32, toolMaterialCount = 5, toolCoatingCount = 6;
extern const char* const ToolTypeNames[toolTypeCount];
extern const char* const ToolMaterialNames[toolMaterialCount];
extern const char* const ToolCoatingNames[toolCoatingCount];

/** One tool. Lengths are millimetres, angles degrees, feeds mm/min, the spindle speed rpm; NaN means not set. */
struct ToolTableEntry
{
    static constexpr double notSet = unset;

    int number = -1;
    std::string name;
    int type = ToolUnknown;
    double diameter = 0.0; // turning tools: the maximum cut
    POSITION offset;
    POSITION toolChangePos;
    VECTOR sensorOffset{0.0, 0.0, 0.0}; // place of the tool-measure sensor for this tool
    bool skipMeasure = false;
    bool skipChange = false;
    int material = 0;
    int coating = 0;
    double totalLength = 0.0;
    double length = 0.0;
    double shankDiameter = 0.0;
    double shoulderLength = 0.0;
    double shoulderDiameter = 0.0;
    double fluteLength = 0.0;
    int fluteCount = 0;
    double pitch = 0.0;
    double cornerRadius = 0.0;
    int taperAngle = 0;
    double sizeZ = 0.0;
    double sizeX = 0.0;
    double sizeY = 0.0;
    double offX = 0.0;
    double offY = 0.0;
    double travel = 0.0;
    int coolant = 0; // 0 none, 1 standard, 2 "TSC", 3 "TSCHP"
    std::array<double, 6> par{};
    double feed = notSet;
    double feedZ = notSet;
    double spindleSpeed = notSet;

    /** The tool's line of the table's text file, without the line end. */
    std::string FormatLine() const;
    /** Starts from the defaults; false when the line is no tool. */
    bool ParseLine (const std::string& line);
};

using ToolTableIterator = NumberedTable<ToolTableEntry>::Iterator;

/** The tools by number. A table belongs to a modal state, whose lock guards it; only the changed mark may be used without. */
class ToolTable : public NumberedTable<ToolTableEntry>
{
public:
    int Count() const { return (int) records.size(); }
    void Clear();
    ToolTableIterator First() const { return {}; }

    /** Set when a drawn tool may look different; the 3D view takes it. */
    void SetChanged (bool value) { changed = value; }
    bool TakeChanged() { return changed.exchange (false); }

    // ---- Files ----

    /** True when there is no file to save to. The old file stays when the new one can't be written. */
    bool Save (std::string* error = nullptr) const;
    bool SaveAs (const std::wstring& path, std::string* error = nullptr) const;
    /** What its file holds. */
    std::string GetText() const;
    int ReadText (FILE* file, std::string* skippedLines = nullptr) { return Read (file, skippedLines); }

    bool ExportCsv (const std::wstring& path, std::string* error = nullptr) const;
    int ImportCsv (const std::wstring& path);
    int ImportTsv (const std::wstring& path);
    int ReadCsv (FILE* file);
    int ReadTsv (FILE* file);

    // ---- Single fields by tool number; the default of the field's kind when there is no such tool ----

    bool IsMill (int number) const;
    bool IsDrill (int number) const;
    bool IsTurn (int number) const;
    bool IsProbe (int number) const;
    std::string GetName (int number) const;
    double GetDiameter (int number) const;
    POSITION GetOffset (int number) const;
    POSITION GetToolChangePos (int number) const;
    VECTOR GetSensorOffset (int number) const;
    bool GetSkipMeasure (int number) const;
    bool GetSkipChange (int number) const;
    int GetMaterial (int number) const;
    int GetCoating (int number) const;
    int GetFluteCount (int number) const;
    int GetTaperAngle (int number) const;
    int GetCoolant (int number) const;
    double GetTotalLength (int number) const;
    double GetLength (int number) const;
    double GetShankDiameter (int number) const;
    double GetShoulderLength (int number) const;
    double GetShoulderDiameter (int number) const;
    double GetFluteLength (int number) const;
    double GetPitch (int number) const;
    double GetCornerRadius (int number) const;
    double GetSizeZ (int number) const;
    double GetSizeX (int number) const;
    double GetSizeY (int number) const;
    double GetOffX (int number) const;
    double GetOffY (int number) const;
    double GetTravel (int number) const;
    double GetParameter (int number, int index) const; // index 0 to 5
    double GetFeed (int number) const;
    double GetFeedZ (int number) const;
    double GetSpindleSpeed (int number) const;

private:
    bool IsOfType (int number, int first, int last) const;
    template <typename Value>
    Value Get (int number, Value ToolTableEntry::*field, Value missing) const;

    std::atomic<bool> changed{true};
};
