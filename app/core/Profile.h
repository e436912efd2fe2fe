#pragma once

#include "settings/Settings.h"
#include "settings/SettingsUtils.h"

// The lines of a text file of the profile. False when there is none; the log names one that can't be read.
bool readProfileFile (const juce::File& file, juce::StringArray& lines);

// The profile folder holds every file that belongs to one machine. This chooses it, and loads and saves its settings.
class ProfileCls
{
public:
    explicit ProfileCls (SettingsStruct& settings);

    // From the host's request or else the arguments (program path not included). Makes the folders that are missing, and the
    // program's folder the working directory.
    void SelectProfile (const juce::StringArray& arguments);

    // Whether the arguments of a later start choose another profile than the one that is open.
    bool IsAnotherWanted (const juce::StringArray& arguments) const;

    juce::File GetProfileFolder() const { return juce::File (profilesFolder + profileName); }
    juce::File GetSettingsFile() const { return GetProfileFolder().getChildFile ("Settings.settings"); }

    // Defaults when there is no readable file. An unreadable one is kept beside the new one: GetSettingsNotice() tells of it.
    bool LoadSettings();
    bool SaveSettings();
    bool LoadSettingsFile (const juce::File& file);
    bool SaveSettingsFile (const juce::File& file);
    void SettingsFromProperties();
    void SettingsToProperties();

    // What the operator must know about the settings that were found at the start, else empty.
    const juce::String& GetSettingsNotice() const { return settingsNotice; }

    juce::String requestedProfile; // by a host, later what the command line asked for
    juce::String profilesFolder;   // ends with a separator
    juce::String profileName;
    juce::String programFolder;
    SettingsUtilsCls settingsStore;
    bool settingsWritable = false;
    juce::StringArray recentFiles; // most recent first
    juce::Time startTime;

    void SetFontName (const juce::String& name); // empty for the toolkit's sans-serif font
    juce::String fontName;

private:
    juce::String ProfileFromArguments (const juce::StringArray& arguments) const;
    bool KeepUnreadableSettings();
    void LoadRecentFiles();
    void LoadKinematics();

    SettingsStruct& settings;
    bool unreadable = false; // the settings file can't be read, and there is no copy of it yet
    juce::String settingsNotice;
};
