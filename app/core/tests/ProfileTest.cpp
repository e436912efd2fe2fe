#include "app/core/Profile.h"
#include "testsupport/TempFolder.h"

#include <filesystem>
#include <gtest/gtest.h>

// All below a folder of its own, so that no profile is made beside the program.
TEST (Profile, IsChosenByTheArguments)
{
    const TempFolder folder;
    const juce::File start = juce::File::getCurrentWorkingDirectory();
    const juce::String base (folder.path());
    juce::File (base + "/parts").createDirectory();
    juce::File (base + "/parts/a.nc").replaceWithText ("G0");
    const auto below = [&] (const char* name) { return base + "/profiles/" + name; };

    const struct
    {
        juce::StringArray arguments;
        const char* profile;
    } cases[] = {
        {{"-p", below ("One")}, "One"},
        {{"hide", "/PROFILE", below ("Two")}, "Two"},
        {{"profile=x", below ("Three")}, "Three"},
        {{base + "/parts/a.nc", "-p", below ("Four")}, "Four"},
    };
    for (const auto& entry : cases)
    {
        SettingsStruct settings;
        ProfileCls profile (settings);
        profile.SelectProfile (entry.arguments);
        EXPECT_EQ (profile.GetProfileFolder().getFullPathName(), below (entry.profile));
        EXPECT_TRUE (profile.GetProfileFolder().getChildFile ("Scripts").isDirectory());
    }

    // A host's request wins; a relative one counts from where the program was started.
    juce::File (base).setAsCurrentWorkingDirectory();
    SettingsStruct settings;
    ProfileCls profile (settings);
    profile.requestedProfile = "./profiles/Host";
    profile.SelectProfile ({"-p", below ("One")});
    EXPECT_EQ (profile.GetProfileFolder().getFullPathName(), below ("Host"));
    start.setAsCurrentWorkingDirectory();
}

TEST (Profile, OneWhoseDiskIsMountedLaterIsNotReplaced)
{
    const TempFolder folder;
    const juce::File start = juce::File::getCurrentWorkingDirectory();
    std::filesystem::create_symlink (folder.file ("disk"), folder.file ("nas")); // leads nowhere yet
    SettingsStruct settings;
    ProfileCls profile (settings);
    profile.SelectProfile ({"-p", juce::String (folder.file ("nas")) + "/Lathe"});
    start.setAsCurrentWorkingDirectory();
    EXPECT_FALSE (profile.LoadSettings() || profile.settingsWritable);

    const juce::File stored (folder.file ("disk/Lathe/Settings.settings"));
    ASSERT_TRUE (stored.create());
    EXPECT_FALSE (profile.SaveSettings());
    EXPECT_EQ (stored.getSize(), 0);
}
