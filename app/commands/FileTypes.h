#pragma once

#include <functional>
#include <juce_core/juce_core.h>

enum FileTypeEnum : int
{
    FileOfCaller = 0, // extension and filter are the caller's; of a file found: a G-code program
    FileAny = 1,
    FileGCode = 2,
    FileDxf = 3,
    FilePlot = 4,
    FileSvg = 5,
    FileGerber = 10,
    FileDrill = 11,
    FileCsv = 12,
    FileImage = 13,
    FileMidi = 20,
    FileStl = 21,
    FilePython = 22,
    FileText = 29,
    FileZip = 30,
    FilePoints = 40,
    FileCoordinateSystems = 50,
    FileToolText = 60,
    FileToolCsv = 61,
    FileToolAll = 62,
    FileSettings = 1001
};

struct FileQuestion
{
    juce::String title;
    juce::File initial; // folder, or for a save the proposed file
    bool save;
};

// Asks the operator, where there are windows; no file when he cancels. Tests answer in his place.
extern std::function<juce::File (const FileQuestion&)> fileDialog;
