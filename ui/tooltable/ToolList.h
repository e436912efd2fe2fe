#pragma once

#include "interpreter/state/ToolTable.h"

#include <vector>

// The tool table as the window edits it. While it is open, programs and pendants go on writing the interpreter's table.
class ToolList
{
public:
    static constexpr int lastNumber = 999;

    explicit ToolList (const ToolTable& table);

    const std::vector<ToolTableEntry>& GetTools() const { return tools; } // by number
    int RowOf (int number) const;                                         // -1: none
    void Store (const ToolTableEntry& tool);                              // in place of one with its number
    void Remove (int row);

    // Tools of the same number are replaced. One that also has the same name keeps what belongs to the machine: offset, places,
    // skip marks and custom parameters. A complete table replaces tools 1 to 499.
    void Merge (const ToolTable& table, bool complete);

    // Only what was added, changed or deleted here. The offset of a changed tool stays unless it was edited too.
    void ApplyTo (ToolTable& live) const;
    void ExportTo (ToolTable& table) const;

private:
    std::vector<ToolTableEntry>::iterator PlaceOf (int number);

    std::vector<ToolTableEntry> tools;
    ToolTable before; // what the interpreter's table held
};
