/*
 * Checks how the arguments of a start become a program file to open, a command to run, or the name
 * of a file that is missing. A table of arguments with the expected results covers the split, and
 * a second test covers which arguments are turned into full paths.
 */
#include "app/core/CommandLine.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

TEST (CommandLine, AsksForAProgramOrACommand)
{
    const TempFolder folder;
    const juce::String file = folder.write ("a part.nc", "G0");
    const struct
    {
        juce::StringArray arguments;
        // Rows that leave out the last value expect no missing file.
        juce::String programFile, command, missingFile = {};
    } cases[] = {
        {{file}, file, ""},
        {{"-p", "Lathe", file}, file, ""},
        {{"Lathe.settings", "status", "1"}, "", "status 1"},
        {{"Lathe.settings", file}, file, ""},
        {{"Lathe.settings"}, "", ""},
        {{"hide"}, "", "hide"},
        {{"/missing/part.nc"}, "", "/missing/part.nc", "/missing/part.nc"},
        {{"-p", "/profiles/Lathe", "./part.nc"}, "", "-p /profiles/Lathe ./part.nc", "./part.nc"},
        {{"-p", "/profiles/Lathe.1"}, "", "-p /profiles/Lathe.1"},
        {{"=3/1.5"}, "", "=3/1.5"},
        {{}, "", ""},
    };
    for (const auto& entry : cases)
    {
        // A settings file is dropped and the remaining words are joined with blanks:
        // "Lathe.settings", "status", "1" becomes "status 1". A path to a missing program stays in
        // the command and is reported as missing as well.
        const CommandLineRequest request (entry.arguments);
        EXPECT_EQ (request.programFile.getFullPathName(), entry.programFile);
        EXPECT_EQ (request.command, entry.command);
        EXPECT_EQ (request.missingFile, entry.missingFile);
    }
}

TEST (CommandLine, OnlyPathsAreResolved)
{
    const TempFolder folder;
    const auto start = juce::File::getCurrentWorkingDirectory();
    const auto file = folder.write ("start", "G0");
    juce::File (folder.path()).setAsCurrentWorkingDirectory();
    // "start" exists as a file but has no slash, so it may be a command and stays. "./other"
    // doesn't exist and stays, too.
    EXPECT_EQ (ResolveFileArguments ({"start", "./start", "./other", "./"}),
               juce::StringArray ("start", juce::String (file), "./other", juce::String (folder.path())));
    // The working directory belongs to the whole process, and the folder is about to be deleted.
    start.setAsCurrentWorkingDirectory();
}
