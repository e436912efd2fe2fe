#pragma once

#include "core/Position.h"

#include <cstdint>
#include <cstdio>
#include <map>
#include <string>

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

/**
    The coordinate systems by number. A table belongs to a modal state, whose lock guards it. Pointers to records hold until
    the record is removed or replaced.
*/
class CoordSysTable
{
public:
    /** A place in the walk over a table; it survives changes of the table. */
    class Iterator
    {
        friend class CoordSysTable;
        int64_t next = INT64_MIN;
    };

    /** Also forgets the file name. */
    void Clear();
    size_t GetCount() const { return records.size(); }
    CoordSysTableEntry* Find (int number);
    const CoordSysTableEntry* Find (int number) const;
    POSITION GetOffsets (int number) const; // every axis unset when there is no record
    double GetRotation (int number) const;  // NaN when there is no record
    /** Null when the number exists. */
    CoordSysTableEntry* Add (int number);
    int Remove (int number);
    Iterator Begin() const { return {}; }
    bool Next (Iterator& iterator, CoordSysTableEntry*& record);
    bool Next (Iterator& iterator, const CoordSysTableEntry*& record) const;
    /** Takes the other table's records over, not its file name. */
    void CopyFrom (const CoordSysTable& other);

    bool HasFileName() const { return ! fileName.empty(); }
    const std::wstring& GetFileName() const { return fileName; }
    void SetFileName (const std::wstring& path) { fileName = path; }

    /**
        Binds the table to the file and reads it; the number of lines stored, -1 when it can't be read. Only a file that is
        missing leaves the binding, so that a table which could not be read is never saved over. skippedLines collects what
        was not understood.
    */
    int Load (const std::wstring& path, std::string* skippedLines = nullptr);
    /** Closes the file. */
    int Read (FILE* file, std::string* skippedLines = nullptr);
    /** True when there is no file to save to. The old file stays when the new one can't be written. */
    bool Save (std::string* error = nullptr) const;

private:
    std::map<int, CoordSysTableEntry> records;
    std::wstring fileName;
};
