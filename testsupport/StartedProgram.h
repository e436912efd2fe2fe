/*
 * Starts the real program as a child process and gives tests a hold on it. The constructors put
 * settings into the temporary folder if there are any, then Start launches the program and keeps
 * its process number for End. Tests poll with waitUntil, for instance on IsUp, and read the
 * results from the settings file and the collected output.
 */
#pragma once

#include "core/Clock.h"
#include "testsupport/Display.h"
#include "testsupport/Paths.h"
#include "testsupport/TempFolder.h"

#include <csignal>
#include <fcntl.h>
#include <functional>
#include <juce_core/juce_core.h>
#include <sys/wait.h>
#include <unistd.h>

inline bool waitUntil (const std::function<bool()>& condition, int seconds = 60)
{
    // The condition is tested before the first sleep, so one that already holds costs no wait.
    // With seconds 0 it is not tested at all.
    for (const auto end = Clock::Seconds() + seconds; Clock::Seconds() < end; Clock::Sleep (20))
        if (condition())
            return true;
    return false;
}

// The program as a user starts it, with a display, a temporary folder and a profile of its own.
class StartedProgram
{
public:
    explicit StartedProgram (const std::vector<std::string>& extra = {}) { Start (extra); }
    // With these settings, keys in angle brackets.
    explicit StartedProgram (const juce::String& settings, const std::string& otherProgram = {})
    {
        if (! otherProgram.empty())
            program = otherProgram;
        folder.write ("profiles/Test/Settings.settings", "<Settings>" + settings.toStdString() + "</Settings>");
        Start ({});
    }

    void Start (const std::vector<std::string>& extra) { process = Launch ({"-p", folder.file ("profiles/Test")}, extra); }

    pid_t Launch (std::vector<std::string> arguments, const std::vector<std::string>& extra)
    {
        arguments.insert (arguments.end(), extra.begin(), extra.end());
        // These pointers lead into the strings of arguments, which must not change any more before
        // execv has used them.
        std::vector<char*> argv{program.data()};
        for (auto& argument : arguments)
            argv.push_back (argument.data());
        argv.push_back (nullptr);
        const auto output = folder.file ("output.txt");

        const pid_t child = fork();
        if (child == 0)
        {
            setenv ("TMPDIR", folder.path().c_str(), 1);
            // Appending lets several launches from one object share the file without erasing what
            // came before.
            const int file = open (output.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
            dup2 (file, 1);
            dup2 (file, 2);
            execv (program.c_str(), argv.data());
            // Reached only if execv fails. _exit keeps the forked copy from running the test
            // program's exit handlers.
            _exit (127);
        }
        return child;
    }

    // Its exit status; signal 0 only waits.
    int End (int signal)
    {
        if (signal != 0)
            kill (process, signal);
        // Stays -1 if the process outlasts the wait. Otherwise it is waitpid's raw word: exit code
        // 1 arrives as 256.
        int status = -1;
        if (! waitUntil ([&] { return waitpid (process, &status, WNOHANG) == process; }))
            kill (process, SIGKILL);
        return status;
    }

    juce::String SettingsText() const { return TempFolder::read (folder.file ("profiles/Test/Settings.settings")); }
    juce::String Output() const { return TempFolder::read (folder.file ("output.txt")); }

    // Its socket exists from the beginning of a start, the settings file from the load on.
    bool IsUp() const { return juce::File (folder.file ("profiles/Test/Settings.settings")).existsAsFile(); }

    TestDisplay display;
    TempFolder folder;
    std::string program = inBuild ("bin/xelto");
    pid_t process = -1;
};
