/*
 * Sorts the arguments of a start into a program file, a text command or a path with nothing behind
 * it. The constructor takes the first argument that names an existing file by a path and stops
 * there, so command and missingFile stay empty. Otherwise, what follows the last .settings
 * argument becomes the command.
 */
#include "app/core/CommandLine.h"

namespace
{
bool isFilePath (const juce::String& argument)
{
    return argument.containsAnyOf ("/\\") && juce::File::getCurrentWorkingDirectory().getChildFile (argument).existsAsFile();
}
}

juce::StringArray ResolveFileArguments (const juce::StringArray& arguments)
{
    auto resolved = arguments;
    for (auto& argument : resolved)
        if (const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (argument);
            argument.containsAnyOf ("/\\") && file.exists())
            argument = file.getFullPathName();
    return resolved;
}

CommandLineRequest::CommandLineRequest (const juce::StringArray& arguments)
{
    int commandStart = 0;
    for (int i = 0; i < arguments.size(); ++i)
    {
        if (arguments[i].endsWithIgnoreCase (".settings"))
            commandStart = i + 1; // it chose the profile
        else if (isFilePath (arguments[i]))
        {
            programFile = juce::File (arguments[i]);
            return;
        }
    }
    command = arguments.joinIntoString (" ", commandStart);

    // Text commands have no folders in their first word.
    const bool profileFirst = arguments.size() == commandStart + 3;
    // A lone jobs/part.nc counts as a missing file: it has a slash, no space, equals sign or
    // bracket, and a dot after the last slash. It stays in command as well.
    if (const auto& last = arguments[arguments.size() - 1]; (profileFirst || arguments.size() == commandStart + 1) &&
                                                            last.containsChar ('/') && ! last.containsAnyOf (" =()[]") &&
                                                            last.fromLastOccurrenceOf ("/", false, false).containsChar ('.'))
        missingFile = last;
}
