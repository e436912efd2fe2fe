#pragma once

#include "core/Position.h"
#include "interpreter/state/NumberedTable.h"

struct CoordSysTableEntry
{
    int number = -1;
    POSITION offsets;      // millimetres and degrees
    double rotation = 0.0; // degrees
    std::string name;

    /** The record's line of the table's file, without the line end. */
    std::string FormatLine() const;
    bool ParseLine (const std::string& line);
};

/** The coordinate systems by number. A table belongs to a modal state, whose lock guards it. */
class CoordSysTable : public NumberedTable<CoordSysTableEntry>
{
public:
    size_t GetCount() const { return records.size(); }
    Iterator Begin() const { return {}; }
    POSITION GetOffsets (int number) const; // every axis unset when there is no record
    double GetRotation (int number) const;  // NaN when there is no record
    /** True when there is no file to save to. The old file stays when the new one can't be written. */
    bool Save (std::string* error = nullptr) const;
    /** What its file holds. */
    std::string GetText() const;
};
