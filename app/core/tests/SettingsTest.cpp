#include "app/core/Password.h"
#include "app/core/Profile.h"
#include "settings/SettingsTable.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

namespace
{
// A profile in a folder of its own, with the settings that it loads.
struct TestProfile
{
    explicit TestProfile (const juce::String& content = {}) : profile (settings)
    {
        profile.profilesFolder = juce::String (folder.path()) + "/";
        profile.profileName = "Test";
        profile.GetProfileFolder().createDirectory();
        if (content.isNotEmpty())
            profile.GetSettingsFile().replaceWithText ("<?xml version=\"1.0\"?><settings>" + content + "</settings>");
    }

    juce::String FileText() const { return profile.GetSettingsFile().loadFileAsString(); }

    TempFolder folder;
    SettingsStruct settings;
    ProfileCls profile;
};

juce::String element (const juce::String& key, const juce::String& value)
{
    return "<" + key + ">" + value + "</" + key + ">";
}

juce::String saved (const juce::PropertySet& properties, const char* key)
{
    return properties.getValue (key, "absent");
}
}

// Each value as the file holds it, and as a save writes it back.
TEST (Settings, LoadsByKindAndRange)
{
    const struct
    {
        const char *key, *file, *expected;
    } cases[] = {
        {"fileRecentSize", "12abc", "12"},
        {"fileRecentSize", "abc", "0"}, // not the default
        {"fileRecentSize", "-3", "0"},
        {"displayDlgX", "-20", "-1"},
        {"displayCamZoom", "0", "1"},
        {"connectionPort", "80", "1024"},
        {"connectionAdapterIP", "-939415360", "-939415360"},
        {"units", "2", "1"},
        {"units", "-1", "0"},
        {"uiColorMain", "ff0000ff", "0xff0000ff"},
        {"uiColorMain", "0x0", "0x0"},
        {"speedFeedOverride", "1e300", "10.0"},
        {"speedFeedOverride", "nan", "1.0"}, // a number that is none never reaches the machine
        {"motorMaxSpeed3", "nan", "60.0"},
        {"motorMaxSpeed0", "inf", "40.0"},
        {"programTrans4", "nan", "1.0"},
        {"motorOutputOrder4", "-5", "-1"},
        {"motorStepWidth", "1000", "250"},
        {"jogContinuousStep", "1", "0"},
        {"cycleTime", "5", "0.001"},
        {"importGerber_CutModePasses", "3", "3"},
        {"uiMenuDlgSize", "99", "20"},
        {"exportCSV_Separator", "300", "255"},
    };
    for (const auto& entry : cases)
    {
        juce::PropertySet properties;
        properties.setValue (entry.key, entry.file);
        SettingsStruct settings;
        LoadSettingsRecord (properties, settings);
        SaveSettingsRecord (settings, properties);
        EXPECT_EQ (saved (properties, entry.key), entry.expected) << entry.key << " = " << entry.file;
    }
}

TEST (Settings, ValuesThatFollowFromOthers)
{
    juce::PropertySet properties;
    properties.setValue ("motorBacklash0", 12);
    properties.setValue ("motorBacklash1", 0.0123);
    properties.setValue ("tooloffSafeHeight", 2000000);
    properties.setValue ("uiOutlineRadius", 20);
    SettingsStruct settings;
    LoadSettingsRecord (properties, settings);

    EXPECT_DOUBLE_EQ (settings.motorBacklashRounded[0], 10);
    EXPECT_DOUBLE_EQ (settings.motorBacklashRounded[1], 0.01);
    EXPECT_EQ (settings.motorBacklashType, 1);
    EXPECT_EQ (settings.tooloffRapidHeight, 1000000);
    EXPECT_EQ (settings.uiOutlineRadiusSmall, 6);
    EXPECT_DOUBLE_EQ (settings.jogPotCenterR1, 3.268553127449974);
    EXPECT_DOUBLE_EQ (settings.jogPotCenterR0, 40.47750362844702);
    EXPECT_EQ (settings.cnt, 1);
}

// The potentiometer's curve has no finite value there; the file must never hold one that is none.
// Full speed at reading 0, half of it at the centre, none at the end: also with the centre at the end.
TEST (Settings, ThePotentiometerSlowsDownWhereverItsCentreIs)
{
    for (const int centre : {1, 167, 511, 512, 1022, 1023})
    {
        SettingsStruct settings;
        settings.jogPotCenter = centre;
        settings.UpdateDerived();
        const auto factor = [&] (double reading)
        { return 1 - std::log (reading / settings.jogPotCenterR0 + 1) / settings.jogPotCenterR1; };
        EXPECT_EQ (factor (0), 1) << centre;
        EXPECT_NEAR (factor (std::min (centre, 1022)), 0.5, 1e-6) << centre;
        EXPECT_NEAR (factor (1023), 0, 1e-6) << centre;
    }
}

TEST (Settings, OnlyWhatWasEditedIsTakenOver)
{
    const SettingsStruct opened;
    auto edited = opened, settings = opened;
    settings.speedFeedOverride = 0.5; // meanwhile, as the place of a window
    settings.displayX = 77;
    settings.jogStep = 3;
    settings.jogSpeed = 3;
    edited.jogStepDef = 0.2;
    edited.motorStepsPerUnit[0] = 8000;
    edited.motorBacklash[0] = 5;
    edited.uiSpindleOverrideMax = 1;
    settings.speedSpindleOverride = 2;
    TakeOverChanges (opened, edited, settings);
    EXPECT_EQ (settings.speedFeedOverride, 0.5);
    EXPECT_EQ (settings.displayX, 77);
    EXPECT_EQ (settings.jogStep, 0.2);
    EXPECT_EQ (settings.jogSpeed, 3);
    EXPECT_EQ (settings.motorStepsPerUnit[0], 8000);
    EXPECT_EQ (settings.motorBacklash[0], 4); // no more than the engine can send
    EXPECT_EQ (settings.speedSpindleOverride, 1);
}

TEST (Settings, ValuesComeBack)
{
    TestProfile first;
    std::wcscpy (first.settings.description, L"Fr\u00e4se <&> \"1\"\n\t");
    const double values[] = {1.0 / 3, 1e-5 / 7, 12345678.9012345, -0.1};
    std::copy (std::begin (values), std::end (values), first.settings.simPosition);
    ASSERT_TRUE (first.profile.SaveSettings());

    SettingsStruct again;
    ProfileCls second (again);
    ASSERT_TRUE (second.LoadSettingsFile (first.profile.GetSettingsFile()));
    EXPECT_STREQ (again.description, first.settings.description);
    for (size_t i = 0; i < std::size (values); ++i)
        EXPECT_DOUBLE_EQ (again.simPosition[i], values[i]);
}

TEST (SettingsFile, KeepsUnknownKeysAndMerges)
{
    TestProfile test (element ("older", "a") + element ("description", "Lathe") + element ("units", "1"));
    EXPECT_TRUE (test.profile.LoadSettings());
    EXPECT_STREQ (test.settings.description, L"Lathe");

    const auto other = test.profile.GetProfileFolder().getChildFile ("other.settings");
    other.replaceWithText ("<Settings>" + element ("description", "Mill") + "</Settings>");
    EXPECT_TRUE (test.profile.LoadSettingsFile (other));
    EXPECT_STREQ (test.settings.description, L"Mill");
    EXPECT_EQ (test.settings.units, 1);

    other.replaceWithText ("<Config>" + element ("description", "Saw") + "</Config>");
    EXPECT_FALSE (test.profile.LoadSettingsFile (other));
    EXPECT_STREQ (test.settings.description, L"Mill");

    EXPECT_TRUE (test.profile.SaveSettings());
    EXPECT_TRUE (test.FileText().contains ("<older>a</older>"));
}

TEST (SettingsFile, CutsLongTexts)
{
    TestProfile test (element ("description", juce::String::repeatedString ("x", 300)));
    test.profile.LoadSettings();
    EXPECT_EQ (std::wcslen (test.settings.description), 259u);
}

// The file holds the machine's data, of which there may be no other copy.
TEST (SettingsFile, KeepsAnUnreadableFile)
{
    TestProfile test;
    const juce::String damaged = "<Settings><motorStepsPerUnit0>400</motorStepsPerUnit0>";
    test.profile.GetSettingsFile().replaceWithText (damaged);
    EXPECT_FALSE (test.profile.LoadSettings());
    EXPECT_TRUE (test.profile.settingsWritable);
    const auto copy = test.profile.GetProfileFolder().getChildFile ("Settings.unreadable.settings");
    EXPECT_EQ (copy.loadFileAsString(), damaged);
    EXPECT_TRUE (test.profile.GetSettingsNotice().contains (copy.getFullPathName()));

    TestProfile healthy (element ("units", "1"));
    healthy.profile.LoadSettings();
    EXPECT_TRUE (healthy.profile.GetSettingsNotice().isEmpty());
}

// Steps per unit that became the defaults would move the machine elsewhere.
TEST (SettingsFile, IsWholeOrUnreadable)
{
    TestProfile test (element ("units", "1"));
    test.profile.LoadSettings();
    test.profile.SaveSettings();
    const auto whole = test.FileText().trimEnd();
    for (int length = 0; length < whole.length(); length += 1 + length / 40)
        EXPECT_FALSE (SettingsUtilsCls().LoadText (whole.substring (0, length))) << length;

    const auto inner = element ("units", "1") + "<a/>" + element ("b", "&lt;/Settings&gt;");
    for (const auto& text : {inner, "<a><b>2</b></a>" + inner, inner + "<!-- <x> -->"})
        EXPECT_TRUE (SettingsUtilsCls().LoadText ("<Settings>" + text + "</Settings>\n<!-- mine -->\n")) << text;
    for (const auto& text : {inner + "</x>", inner + "<x>", "</>" + inner, "<a>1</b>" + inner})
        EXPECT_FALSE (SettingsUtilsCls().LoadText ("<Settings>" + text + "</Settings>")) << text;
}

// Each of these files ended the program or held it up for ever.
TEST (SettingsFile, MayComeFromAnybody)
{
    const auto document = [] (const juce::String& entities)
    { return "<!DOCTYPE Settings [" + entities + "]><Settings><v>&a;</v></Settings>"; };
    SettingsUtilsCls file;
    file.LoadText (document ("<!ENTITY a \"x&a;\">"));
    file.LoadText (document ("<!ENTITY a SYSTEM \"/dev/zero\">"));
    EXPECT_LT (file.getValue ("v").length(), 10);
    const auto longText = juce::String::repeatedString ("x", 900);
    const auto used = document ("<!ENTITY a \"" + longText + "\">");
    EXPECT_TRUE (file.LoadText (used));
    EXPECT_EQ (file.getValue ("v"), longText);
    EXPECT_FALSE (file.LoadText (used.replace ("&a;", juce::String::repeatedString ("&a;", 2000))));
    file.LoadText ("<Settings><a><?x?>b</a></Settings>");
    const auto deep = juce::String::repeatedString ("<a>", 200000);
    for (const auto* begin : {"<Settings>", "<Settings><b\"/>", "<Settings><b a=\"/>\">"})
        EXPECT_FALSE (file.LoadText (begin + deep)) << begin;
    for (const auto* cut : {"<v>&#x", "<v a='&#X12", "<v>&#"})
        EXPECT_FALSE (file.LoadText (cut)) << cut;
    const juce::String tail (" and much more than fits behind a zero");
    EXPECT_TRUE (file.LoadText ("<Settings><v>&#x1000000;" + tail + "</v></Settings>"));
    EXPECT_EQ (file.getValue ("v"), "##x1000000;" + tail);
    EXPECT_FALSE (file.Load (juce::File ("/dev/zero")));
}

TEST (SettingsFile, CanBeReadWithAnEditor)
{
    TestProfile test;
    SettingsUtilsCls file;
    const auto name = juce::String::fromUTF8 ("Größe 5 \xe2\x82\xac & <\"#196;\">");
    file.setValue ("description", name);
    ASSERT_TRUE (file.SaveFile (test.profile.GetSettingsFile()));
    EXPECT_TRUE (test.FileText().contains (juce::String::fromUTF8 ("Größe 5 \xe2\x82\xac &amp;"))) << test.FileText();
    SettingsUtilsCls again;
    ASSERT_TRUE (again.Load (test.profile.GetSettingsFile()));
    EXPECT_EQ (again.getValue ("description"), name);
}

TEST (SettingsFile, ANewProfileGetsAnEmptyFile)
{
    TestProfile test;
    EXPECT_FALSE (test.profile.LoadSettings());
    EXPECT_TRUE (test.profile.settingsWritable);
    EXPECT_TRUE (test.FileText().contains ("<Settings"));
    EXPECT_FALSE (test.FileText().contains ("version>"));

    test.settings.saveDisabled = 1;
    test.settings.units = 1;
    EXPECT_TRUE (test.profile.SaveSettings());
    EXPECT_FALSE (test.FileText().contains ("units"));
    EXPECT_FALSE (test.profile.SaveSettingsFile (test.profile.GetProfileFolder()));
}

TEST (SettingsFile, RecentFiles)
{
    const TempFolder files;
    juce::String content = element ("fileRecentSize", "3") + element ("fileRecentCount", "2000000000");
    juce::StringArray expected;
    for (int i = 0; i < 5; ++i)
    {
        const auto name = "part" + juce::String (i) + ".nc";
        const bool exists = i != 1;
        const juce::String path = exists ? files.write (name.toStdString(), "G0") : files.file (name.toStdString());
        content += element ("fileRecent" + juce::String (i), path);
        if (exists && expected.size() < 3)
            expected.add (path);
    }
    TestProfile test (content);
    test.profile.LoadSettings();
    EXPECT_EQ (test.profile.recentFiles, expected);
}

TEST (Password, OnlyItsHashIsSaved)
{
    TestProfile test (element ("password", "secret"));
    test.profile.LoadSettings();
    EXPECT_TRUE (CheckPassword ("secret", juce::String (test.settings.password)));
    test.profile.SaveSettings();
    EXPECT_FALSE (test.FileText().contains ("secret"));

    test.profile.LoadSettings();
    const juce::String stored (test.settings.password);
    EXPECT_TRUE (CheckPassword ("secret", stored));
    EXPECT_FALSE (CheckPassword ("Secret", stored));
    EXPECT_FALSE (CheckPassword (stored, stored));
    EXPECT_NE (HashPassword ("secret"), HashPassword ("secret"));
}
