#include "startup/Application.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/CommandLine.h"
#include "app/core/Globals.h"
#include "app/core/Instance.h"
#include "automation/api/Operations.h"
#include "automation/pipe/TextCommands.h"
#include "core/Permission.h"
#include "ui/mainwindow/DisplayEvents.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/mainwindow/Splash.h"
#include "ui/widgets/DialogHost.h"

#include <csignal>
#include <unistd.h>

// Of Xlib, whose header takes names such as Font and Bool.
extern "C" int (*XSetIOErrorHandler (int (*handler) (void* display))) (void* display);

// Xlib ends the process when this returns, whatever the other threads do.
static int endWithoutDisplay (void*)
{
    constexpr unsigned deadlineSeconds = 10;
    static std::atomic_flag begun = ATOMIC_FLAG_INIT;
    if (begun.test_and_set())
        for (;;)
            pause();                                   // the first one ends the process
    std::signal (SIGALRM, [] (int) { std::abort(); }); // which at least stops the machine
    alarm (deadlineSeconds);
    Globals().EndWithoutDisplay();
    _exit (1);
}

// Both the terminal and the open window say why the other machine doesn't open.
static juce::String refuseOtherMachine (const juce::StringArray& arguments)
{
    if (! Globals().IsAnotherWanted (arguments))
        return {};
    const auto text = Globals().profileName + ": " + Translate ("This machine is open. Close it before you start another one.");
    Globals().PostWarning (text);
    return text;
}

static constexpr const char* argumentEnd = "\x1f"; // no argument has one, while a program's text has lines

const juce::String KestrovanApplication::getApplicationName()
{
    return "Kestrovan Xelto";
}

// Only for the toolkit. Users see softwareVersion.
const juce::String KestrovanApplication::getApplicationVersion()
{
    return "3001.21.1115.1";
}

// The launcher has its own lock, because the toolkit's holds for the whole machine.
bool KestrovanApplication::moreThanOneInstanceAllowed()
{
    return true;
}

void KestrovanApplication::initialise (const juce::String& commandLine)
{
    followScaleOfDesktop();
    juce::Component::SafePointer<Splash> splash;
    // Before the start-up changes the working directory.
    const auto arguments = ResolveFileArguments (getCommandLineParameterArray());
    if (commandLine.equalsIgnoreCase ("hide"))
        Globals().startHidden = true;
    else if (! Globals().startHidden)
    {
        constexpr double seconds = 7.5;
        splash = new Splash (seconds);
        juce::MessageManager::getInstance()->runDispatchLoopUntil (20); // shows it before the long start
    }

    XSetIOErrorHandler (endWithoutDisplay); // in place of the toolkit's, which counts on the message loop
    Globals().Init();
    if (splash != nullptr)
        keepAbove (*splash, *Globals().mainWindow);
    processCommandLine (arguments);

    if (auto& instance = Globals().instance)
    {
        instance->refuse = refuseOtherMachine;
        instance->Listen (
            [] (const juce::StringArray& received)
            {
                const auto command = CommandLineRequest (received).command;
                if (TextWord::OnlyStops (command)) // waits for no other thread
                    return Globals().commands->ExecuteTextCommand (command);
                juce::MessageManager::callAsync (
                    [text = received.joinIntoString (argumentEnd), permission = Permission()]
                    {
                        const Permission::Scope scope (permission);
                        if (auto* application = getInstance())
                            application->anotherInstanceStarted (text);
                    });
            });
    }
}

void KestrovanApplication::shutdown()
{
    if (auto& instance = Globals().instance)
        instance->StopListening();
    Globals().Shutdown();
}

void KestrovanApplication::anotherInstanceStarted (const juce::String& commandLine)
{
    const auto arguments = juce::StringArray::fromTokens (commandLine, argumentEnd, {});
    const bool onlyProfile = arguments.size() == 2 && arguments[0].startsWithIgnoreCase ("-p");
    if (onlyProfile || CommandLineRequest (arguments).command.isEmpty()) // a command from a script leaves the window alone
        API_Show();
    processCommandLine (arguments);
}

void KestrovanApplication::systemRequestedQuit()
{
    quit();
}

void KestrovanApplication::processCommandLine (const juce::StringArray& arguments)
{
    const CommandLineRequest request (arguments);
    if (Globals().hostedMode)
        return;
    if (request.missingFile.isNotEmpty())
        return Globals().PostWarning (Translate ("This file doesn't exist:") + "\n" + request.missingFile);
    if (request.programFile == juce::File())
        return Globals().commands->ExecuteTextCommand (request.command);
    juce::MessageManager::callAsync (
        [file = request.programFile]
        {
            auto& commands = *Globals().commands;
            commands.RefreshCommand (Command::openProgram);
            const auto* command = commands.GetCommand (Command::openProgram);
            if (command == nullptr || ! command->enabled || ! Globals().IsUIReady() || commands.IsControllerRunning())
                Globals().PostWarning (Translate ("The program is busy, so this file was not opened:") + "\n" +
                                       file.getFullPathName());
            else if (commands.MayLoseProgram())
                commands.OpenFileByExtension (file, {});
        });
}
