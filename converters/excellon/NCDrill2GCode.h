#pragma once

#include "converters/BoardConverter.h"

// Drills the holes of a circuit board, tool by tool.
class NCDrill2GCode : public BoardConverter<ImportNCDrillData>
{
public:
    using BoardConverter::BoardConverter;

    // Finds out how the file of the options writes its numbers; what it can't find stays. Reads the file and changes nothing
    // else.
    static void Detect (ImportNCDrillData& options);

private:
    bool Convert() override;
    bool Read (const std::vector<std::string>& fileLines);
    void ReadTool (const std::string& line);
    void ReadCommand (const std::string& command);
    void MoveTo (const std::string& place, bool isStep);
    void AddHole();
    ShapeLayer& GetTool (int number) { return shapes.GetLayer ("Tool: " + juce::String (number)); }
    void WriteHeader();

    bool hasPoints = false; // in its coordinates, which are plain numbers then
    int tool = 0;
    double x = 0, y = 0; // the last place, in the file's units
    bool isRouting = false, isIncremental = false;
    int leftOut = 0; // places
};
