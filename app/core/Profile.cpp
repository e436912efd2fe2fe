/*
 * Finds out which profile folder a run works with, and prepares it. SelectProfile takes a name
 * that is already set, else one from the arguments, else the default; it splits that into folder
 * and name, creates and tidies the directories, and only then changes the working directory.
 * IsAnotherWanted relies on the program folder and the profile that this leaves behind. Apart from
 * that, readProfileFile reads text files and logs what goes wrong.
 */
#include "app/core/Profile.h"

#include "app/core/Log.h"
#include "core/FileLines.h"
#include "core/ReplaceFile.h"

bool readProfileFile (const juce::File& file, juce::StringArray& lines)
{
    if (! file.existsAsFile())
        return false;
    bool isDamaged = false;
    // A damaged file can still count as read: the caller then works with the lines that came
    // through, and only the log tells of the loss.
    const bool read = readFileLines (file, lines, isDamaged);
    if (! read || isDamaged)
        Log().PrintLine ("|!" + file.getFullPathName() + (read ? " is damaged: lines are lost!" : " can't be read"), true);
    return read;
}

ProfileCls::ProfileCls (SettingsStruct& settings) : settings (settings)
{
    SetFontName ({});
}

void ProfileCls::SetFontName (const juce::String& name)
{
    fontName = name.isNotEmpty() ? name : juce::Font::getDefaultSansSerifFontName();
}

juce::String ProfileCls::ProfileFromArguments (const juce::StringArray& arguments) const
{
    for (int i = 0; i < arguments.size(); ++i)
    {
        const auto& argument = arguments[i];
        if (argument.startsWithChar (';'))
            break;
        const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (argument);
        // An existing /m/Mill/Settings.settings gives Mill, the name of its folder; a
        // Mill.settings that doesn't exist gives Mill from its own name.
        if (argument.endsWithIgnoreCase (".settings"))
            return file.existsAsFile() ? file.getParentDirectory().getFileName() : file.getFileNameWithoutExtension();
        if (file.existsAsFile())
            continue; // "/parts/a.gcode" is a program, not a "/p"
        // As the last argument it gives an empty string, which StringArray returns past its end,
        // and so leads to the default profile.
        if (argument.startsWithIgnoreCase ("/p") || argument.startsWithIgnoreCase ("-p") ||
            argument.startsWithIgnoreCase ("profile"))
            return arguments[i + 1];
    }
    return {};
}

bool ProfileCls::IsAnotherWanted (const juce::StringArray& arguments) const
{
    const auto wanted = ProfileFromArguments (arguments).replaceCharacter ('\\', '/');
    // A bare name is looked for under Profiles, one with a slash from the program's folder.
    // Without a wanted name the answer is false.
    const auto profiles = juce::File (programFolder).getChildFile (wanted.containsChar ('/') ? "" : "Profiles");
    return wanted.isNotEmpty() && profiles.getChildFile (wanted) != GetProfileFolder();
}

void ProfileCls::SelectProfile (const juce::StringArray& arguments)
{
    const auto program = juce::File::getSpecialLocation (juce::File::currentExecutableFile).getParentDirectory();
    const auto profiles = program.getChildFile ("Profiles");

    if (requestedProfile.isEmpty())
        requestedProfile = ProfileFromArguments (arguments);

    profilesFolder = profiles.getFullPathName() + juce::File::getSeparatorString();
    profileName = requestedProfile;
    const auto separator =
        profileName.containsChar ('/') ? profileName.lastIndexOfChar ('/') : profileName.lastIndexOfChar ('\\');
    // From ../shop/Mill come the folder ../shop/ and the name Mill.
    if (separator >= 0)
    {
        // Relative to where the program was started: the working directory changes below.
        const auto folder = profileName.substring (0, separator + 1).replaceCharacter ('\\', '/');
        profilesFolder =
            juce::File::addTrailingSeparator (juce::File::getCurrentWorkingDirectory().getChildFile (folder).getFullPathName());
        profileName = profileName.substring (separator + 1);
    }
    else if (profileName.isEmpty())
    {
        // A single Mill.default makes Mill the profile; with none or several it is Default.
        const auto defaults = profiles.findChildFiles (juce::File::findFiles, false, "*.default");
        profileName = defaults.size() == 1 ? defaults[0].getFileNameWithoutExtension() : juce::String ("Default");
    }

    // The profile may be on a disk that is mounted later. This run must not replace it: below /dev/null nothing is saved.
    if (GetProfileFolder().createDirectory().failed() && separator >= 0)
        profilesFolder = "/dev/null" + profilesFolder;

    const auto folder = GetProfileFolder();
    for (const auto* name : {"Scripts", "UserGen", "UserCmd"})
        if (! folder.getChildFile (name).exists())
            folder.getChildFile (name).createDirectory();

    // The empty name stands for the profile folder itself.
    for (const auto* name : {"", "Scripts", "UserGen", "UserCmd"})
        removeUnfinishedFiles (folder.getChildFile (name).getFullPathName().toStdString());

    programFolder = program.getFullPathName();
    program.setAsCurrentWorkingDirectory();
}
