#pragma once

// What the arguments of a start ask for, besides the profile: a program file, or else a text command.
struct CommandLineRequest
{
    explicit CommandLineRequest (const juce::StringArray& arguments);

    juce::File programFile;
    juce::String missingFile; // an argument that looks like a path, but there is no such file
    juce::String command;
};

// Arguments that name existing files or folders by a path, as full paths: they must still hold when the working directory is
// another one. A name alone may also be a text command, so it stays.
juce::StringArray ResolveFileArguments (const juce::StringArray& arguments);
