/*
 * Opens the manuals and the log, and asks a server whether another version is out. The check runs
 * on a thread of its own: askVersionServer fetches the answer, describeVersionAnswer turns it into
 * a report, and checkVersion shows it and may open the download page. Any trouble on the way
 * becomes a status other than 200, so that all failures end in the same warning.
 */
#include "app/commands/HelpCommands.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/Product.h"
#include "core/MessageThread.h"
#include "core/TextConvert.h"

#include <thread>

namespace
{
bool openManual (const char* path)
{
    // Sought from the folder of the executable, so the working directory doesn't matter.
    const auto manual = juce::File::getSpecialLocation (juce::File::currentExecutableFile).getSiblingFile (path);
    if (manual.existsAsFile())
        return CommandsCls::OpenWithDesktop (manual.getFullPathName());
    Globals().ShowMessageTranslated (juce::MessageBoxIconType::WarningIcon, "Warning", "Help file does not exist!");
    return false;
}

// Extra header lines for the request, each a name, a colon and a value, ended by a line break.
juce::String versionRequest()
{
    const auto& s = Settings();
    return juce::String ("Kv-Ver: ") + Product::name + Product::version + "\nKv-Ser: " + juce::String (s.serial) +
           "\nKv-Cnt: " + juce::String (s.cnt) + "\nKv-Tim: " + juce::String (s.tim) + "\nKv-Os: " + juce::String (s.os) +
           "\nKv-Mem: " + juce::String (s.mem) + "\n";
}

void checkVersion (const juce::String& headers)
{
    const auto report = askVersionServer (Product::versionAddress, headers);
    Globals().ShowMessage (report.icon, {}, report.text);
    // The page opens only for a differing version, and not while the program is being left.
    if (report.isOther && ! MessageThread::IsLeaving())
        CommandsCls::OpenWithDesktop (Product::downloadPage);
}
}

VersionReport askVersionServer (const juce::String& address, const juce::String& headers, int patienceMs)
{
    // At most this much is read, so an answer that fills it may have been cut off. 999 bytes still
    // count; 1000 turn the status into 0.
    constexpr int longestAnswer = 1000; // bytes; one without an end is none
    int status = 0;
    const auto options = juce::URL::InputStreamOptions (juce::URL::ParameterHandling::inPostData)
                             .withExtraHeaders (headers)
                             .withConnectionTimeoutMs (patienceMs)
                             .withNumRedirectsToFollow (5)
                             .withStatusCode (&status);
    juce::MemoryBlock answer;
    // Without a stream the status is set back to 0, whatever the attempt left in it.
    if (const auto stream = juce::URL (address).createInputStream (options))
        stream->readIntoMemoryBlock (answer, longestAnswer);
    else
        status = 0;
    return describeVersionAnswer (answer.getSize() < longestAnswer ? status : 0,
                                  juceStringFromUtf8 (static_cast<const char*> (answer.getData()), int (answer.getSize())));
}

// The answer must begin with the product's name, which keeps a foreign page with status 200 from
// passing as a version. The rest is compared for equality only, so an older version on the server
// also counts as another one. The texts put "20" before the version: "24.1" would show as
// "2024.1".
VersionReport describeVersionAnswer (int status, const juce::String& answer)
{
    const juce::String name (Product::name);
    const auto own = "\n\n" + Translate ("Your version is") + ": 20" + Product::version;
    if (status != 200 || ! answer.startsWith (name))
        return {juce::MessageBoxIconType::WarningIcon, Translate ("Unable to check for updates!") + own, false};
    if (answer == name + Product::version)
        return {juce::MessageBoxIconType::InfoIcon, Translate ("You are using latest version") + own, false};
    return {juce::MessageBoxIconType::InfoIcon,
            Translate ("Another version is available!") + own + "\n" + Translate ("Current version is") + ": 20" +
                answer.substring (name.length()).trim(),
            true};
}

bool CommandsCls::help_UserManual()
{
    return openManual ("Doc/Kestrovan_Xelto.pdf");
}

bool CommandsCls::help_GCodeManual()
{
    return openManual ("Doc/Kestrovan_Xelto_GCode.pdf");
}

// The answer may take its time. The message thread must not wait for it: the operator may have to stop the machine.
bool CommandsCls::help_CheckForUpdates()
{
    // The headers are put together on the calling thread, before the new one starts, so the
    // settings are not read from there. Nobody waits for a detached thread, which is why
    // checkVersion gets its own copy of the text.
    std::thread (checkVersion, versionRequest()).detach();
    return true;
}

bool CommandsCls::help_ShowLog()
{
    // Loaded once, so that the test and the call use the same pointer.
    auto* ui = Globals().userInterface.load();
    return Globals().uiUp && ui != nullptr && ui->OpenLog();
}
