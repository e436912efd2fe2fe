#pragma once

#include "interpreter/state/TextFile.h"

#include <cstdint>
#include <map>
#include <string>

/**
    Records by number, with the text file that holds a line for each. Pointers to records hold until the record is removed or
    replaced.
*/
template <typename Entry>
class NumberedTable
{
public:
    /** A place in the walk over a table; it survives changes of the table. */
    class Iterator
    {
        friend class NumberedTable;
        int64_t next = INT64_MIN;
    };

    Entry* Find (int number)
    {
        const auto found = records.find (number);
        return found != records.end() ? &found->second : nullptr;
    }
    const Entry* Find (int number) const { return const_cast<NumberedTable*> (this)->Find (number); }

    /** A new record with the defaults; null when the number exists. */
    Entry* Add (int number)
    {
        const auto [place, added] = records.try_emplace (number);
        place->second.number = number;
        return added ? &place->second : nullptr;
    }
    /** Stores a copy under its number, in place of a record that has it. */
    void Store (const Entry& record) { records[record.number] = record; }
    int Remove (int number) { return (int) records.erase (number); }
    /** Also forgets the file name. */
    void Clear()
    {
        records.clear();
        fileName.clear();
    }
    /** Takes the other table's records over, not its file name. */
    void CopyFrom (const NumberedTable& other) { records = other.records; }

    bool Next (Iterator& iterator, Entry*& record)
    {
        record = nullptr;
        const auto from = (int) std::clamp<int64_t> (iterator.next, INT32_MIN, INT32_MAX);
        const auto place = iterator.next > INT32_MAX ? records.end() : records.lower_bound (from);
        if (place == records.end())
            return false;
        record = &place->second;
        iterator.next = (int64_t) place->first + 1;
        return true;
    }
    bool Next (Iterator& iterator, const Entry*& record) const
    {
        Entry* found = nullptr;
        const bool more = const_cast<NumberedTable*> (this)->Next (iterator, found);
        record = found;
        return more;
    }

    bool HasFileName() const { return ! fileName.empty(); }
    const std::wstring& GetFileName() const { return fileName; }
    void SetFileName (const std::wstring& path) { fileName = path; }

    /**
        Binds the table to the file and reads it; the number of lines stored, -1 when it can't be read. Only a file that is
        missing leaves the binding, so that a table which could not be read is never saved over. skippedLines collects what
        was not understood.
    */
    int Load (const std::wstring& path, std::string* skippedLines = nullptr)
    {
        bool missing = false;
        FILE* file = Interpreter::TextFile::openForReading (path, missing);
        fileName = file != nullptr || missing ? path : std::wstring();
        return Read (file, skippedLines);
    }

    /** Closes the file. */
    int Read (FILE* file, std::string* skippedLines = nullptr)
    {
        if (file == nullptr)
            return -1;
        int count = 0;
        std::string line;
        while (Interpreter::TextFile::readLine (file, line))
        {
            Entry record;
            if (Interpreter::TextFile::isText (line) && record.ParseLine (Interpreter::TextFile::toUtf8 (line)))
            {
                Store (record);
                ++count;
            }
            else
                Interpreter::TextFile::addSkipped (skippedLines, line);
        }
        if (ferror (file) != 0) // what was not read must not be saved over
        {
            fileName.clear();
            count = -1;
        }
        fclose (file);
        return count;
    }

protected:
    std::map<int, Entry> records;
    std::wstring fileName;
};
