#include "app/core/Profile.h"
#include "testsupport/TempFolder.h"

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
