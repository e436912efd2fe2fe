/*
 * Moves settings between the stored properties, the settings record and the members that keep a
 * part of their own, such as the recent files. Loading fills the store first and then spreads it
 * by SettingsFromProperties; saving gathers everything with SettingsToProperties before the store
 * is written. KeepUnreadableSettings stands before each write to the profile's own settings file,
 * so that an unreadable one is copied before it is replaced.
 */
#include "app/core/Password.h"
#include "app/core/Profile.h"
#include "app/core/SlowFiles.h"
#include "core/ReplaceFile.h"
#include "machine/Controller.h"
#include "motion/kinematics/Kinematics.h"
#include "settings/SettingsTable.h"

#include <cstdlib>

bool ProfileCls::LoadSettings()
{
    const auto file = GetSettingsFile();
    settingsStore.clear(); // a host may start the application again, with another profile
    const auto loaded = settingsStore.Load (file);
    SettingsFromProperties();

    settingsNotice.clear();
    // A file that doesn't exist isn't unreadable, so nothing is copied and the defaults are saved
    // at once.
    unreadable = file.existsAsFile() && ! loaded;
    settingsWritable = KeepUnreadableSettings() && settingsStore.SaveFile (file);
    return loaded;
}

// What can't be read may still be mended by hand: it holds the machine's data. False when it would be lost.
bool ProfileCls::KeepUnreadableSettings()
{
    if (! unreadable)
        return true;
    const auto file = GetSettingsFile();
    const juce::String copy (keepUnreadableFile (file.getFullPathName().toStdString()));
    // Stays true while the file is there without a copy: a later save then tries again, and writes
    // nothing before that succeeds.
    unreadable = file.existsAsFile() && copy.isEmpty();
    settingsNotice = unreadable
                         ? "The settings file can't be read, and the default settings are in force! It could not be copied, "
                           "so no settings will be saved: " +
                               file.getFullPathName()
                         : "The settings file can't be read, and the default settings are in force! It was kept as: " + copy;
    return ! unreadable;
}

bool ProfileCls::SaveSettings()
{
    SettingsToProperties();
    // Counts as success though nothing is written; the properties are up to date all the same.
    if (settings.saveDisabled != 0)
        return true;
    return KeepUnreadableSettings() && settingsStore.SaveFile (GetSettingsFile());
}

bool ProfileCls::LoadSettingsFile (const juce::File& file)
{
    if (! settingsStore.Load (file))
        return false;
    SettingsFromProperties();
    return true;
}

bool ProfileCls::SaveSettingsFile (const juce::File& file)
{
    SettingsToProperties();
    return settingsStore.SaveFile (file);
}

void ProfileCls::SettingsFromProperties()
{
    // The record comes first: the font, the length of the recent list and the dialog type are
    // taken from it below.
    LoadSettingsRecord (settingsStore, settings);
    SetFontName (juce::String (settings.uiDefaultFont));
    LoadRecentFiles();
    LoadKinematics();

    // The toolkit's native file chooser looks at it.
    if (settings.uiDialogType > 0)
        setenv ("KDE_FULL_SESSION", settings.uiDialogType == 2 ? "true" : "false", 1);
}

void ProfileCls::LoadRecentFiles()
{
    recentFiles.clear();
    // The file may claim any number of entries.
    const auto count = std::min (settingsStore.getIntValue ("fileRecentCount"), settingsStore.getAllProperties().size());
    for (int i = 0; i < count; ++i)
        recentFiles.add (settingsStore.getValue ("fileRecent" + juce::String (i)));
    recentFiles.removeEmptyStrings (false);

    // Until all have answered, the list stands as it was saved.
    const auto missing = std::make_shared<juce::StringArray>();
    // The first function has its own copy of the list and reports through the shared array, so it
    // never touches recentFiles; the second one changes the list.
    askFiles (
        [missing, entries = recentFiles, folder = GetProfileFolder()]
        {
            for (const auto& entry : entries)
                if (! folder.getChildFile (entry).exists())
                    missing->add (entry);
        },
        [this, missing]
        {
            for (const auto& entry : *missing)
                recentFiles.removeString (entry);
            // Cut only after the missing ones are gone: of 7 entries with 2 missing, a size of 5
            // keeps all that exist.
            recentFiles.removeRange (settings.fileRecentSize, recentFiles.size());
        });
}

void ProfileCls::LoadKinematics()
{
    const auto* selected = KinematicsItem::FindByName (settingsStore.getValue ("motionKinematics"));
    // A name that no kinematics has selects the id 1.
    settings.motionKinematicsId = selected != nullptr ? selected->id : 1;

    for (auto* item : KinematicsItem::GetRegistry())
    {
        juce::Array<double> defaults;
        std::unique_ptr<KinematicsBase> (item->Create())->GetParameters (defaults);
        for (int i = 0; i < item->GetParameterCount(); ++i)
        {
            const auto value =
                settingsStore.getDoubleValue ("motionKinematics_" + item->name + "_" + item->GetParameterName (i), defaults[i]);
            // A stored value that is infinite or not a number gives way to the default, which a
            // fresh object has supplied.
            item->SetParameter (i, std::isfinite (value) ? value : defaults[i]);
        }
    }
}

void ProfileCls::SettingsToProperties()
{
    const auto now = juce::Time::getCurrentTime();
    if (startTime != juce::Time())
        settings.tim += juce::roundToInt ((now - startTime).inMinutes());

    const juce::String password (settings.password);
    // A hash is left alone: hashed again, it would no longer match the password it came from.
    if (password.isNotEmpty() && ! IsPasswordHash (password))
    {
        const auto hash = HashPassword (password);
        if (hash.isNotEmpty())
            hash.copyToUTF32 (reinterpret_cast<juce::CharPointer_UTF32::CharType*> (settings.password),
                              sizeof (settings.password));
    }

    settingsStore.setValue ("version", softwareVersion);
    // The key must stay misspelt: stored files have it.
    settingsStore.setValue ("applicatonEnd", now.formatted ("%Y/%m/%d %H:%M:%S"));
    SaveSettingsRecord (settings, settingsStore);

    // When the list shrinks from 5 to 3, fileRecent3 and fileRecent4 stay in the store, but the
    // count keeps them from being loaded.
    settingsStore.setValue ("fileRecentCount", recentFiles.size());
    for (int i = 0; i < recentFiles.size(); ++i)
        settingsStore.setValue ("fileRecent" + juce::String (i), recentFiles[i]);
}
