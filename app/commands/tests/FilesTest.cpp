/*
 * Checks profile archives, settings files, saved programs and the version request, mostly in a
 * running application whose profile lies in a temporary folder. Pack() builds archives by hand and
 * Read() looks into exported ones, while the profile commands carry the data between archive,
 * folder and memory. Tests therefore compare the files as well as the live values in Settings()
 * and Globals(). Where a person would choose a file, a test replaces the global fileDialog, which
 * the fixture puts back afterwards. The Help tests at the end need no application.
 */
#include "app/commands/tests/RunningApplication.h"

#include "app/commands/FileTypes.h"
#include "app/commands/HelpCommands.h"
#include "app/commands/UserDefined.h"
#include "app/core/Password.h"
#include "core/TextConvert.h"
#include "devices/discovery/ControllerList.h"
#include "interpreter/run/Program.h"
#include "testsupport/FakeNetwork.h"
#include "testsupport/FullDisk.h"
#include "testsupport/HttpServer.h"
#include "testsupport/SimMachine.h"
#include "ui/mainwindow/MainWindow.h"

class FilesTest : public RunningApplication
{
protected:
    // The replacements capture locals of a test by reference, so none may stay in the global after
    // that test.
    ~FilesTest() override { fileDialog = askOperator; }

    // Takes a path relative to the profile folder; an empty name gives the folder itself.
    juce::File Profile (const juce::String& name) const { return Globals().GetProfileFolder().getChildFile (name); }

    // The archive is written by a worker, so the file is looked for only after the start was
    // accepted and no thread is left.
    bool Export (const juce::File& target)
    {
        return commands().file_ProfileExport (target) &&
               Until ([] { return commands().threadHandler.GetThreadCount() == 0 && Globals().IsUIReady(); }) &&
               target.existsAsFile();
    }

    // An absent entry reads as "missing", so a comparison fails with a readable text instead of a
    // null stream.
    static juce::String Read (juce::ZipFile& archive, const juce::String& name)
    {
        const int index = archive.getIndexOfFileName (name);
        const std::unique_ptr<juce::InputStream> stream (index >= 0 ? archive.createStreamForEntry (index) : nullptr);
        return stream != nullptr ? stream->readEntireStreamAsString() : "missing";
    }

    // Entry names go in exactly as given, which lets tests build archives with paths that leave
    // the profile.
    static void Pack (const juce::File& target, const std::vector<std::pair<juce::String, juce::String>>& entries)
    {
        juce::ZipFile::Builder builder;
        // The builder owns the streams it is given, and each stream keeps its own copy of the
        // text.
        for (const auto& [name, text] : entries)
            builder.addEntry (new juce::MemoryInputStream (text.toRawUTF8(), text.getNumBytesAsUTF8(), true), 9, name,
                              juce::Time::getCurrentTime());
        // An output stream on an existing file appends, and several tests pack the same archive
        // again.
        target.deleteFile();
        juce::FileOutputStream stream (target);
        builder.writeToStream (stream, nullptr);
    }

private:
    // Initialised with the fixture, hence before the body of a test can replace the dialog.
    const std::function<juce::File (const FileQuestion&)> askOperator = fileDialog;
};

TEST_F (FilesTest, AProfileIsExportedAndComesBack)
{
    Profile ("Scripts/M6.gcode").replaceWithText ("T1 M6");
    Profile (".secret/x.txt").create();
    // Stored as a hash, so that the export has something to leave out.
    toWide (HashPassword ("geheim")).copy (Settings().password, 127);
    Settings().units = 1;
    ASSERT_TRUE (Globals().SaveSettings());
    // Set in memory and not saved by this test, yet expected back from the archive: an export
    // takes the current state, not just the files. The same goes for the fixture height.
    Globals().program->state.toolTable.Add (3)->diameter = 4;
    const juce::File part (folder.write ("part.nc", "G1 X1 F100\nM30\n"));
    ASSERT_TRUE (commands().OpenFile (part) && Until ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady(); }));

    auto& values = Globals().program->state.namedValues;
    const auto setFixture = [&values] (double height)
    { values.SetValue (std::string ("_fixture"), true, true, -1, true, height, 0, true); };
    setFixture (12.5);

    // The target lies in the folder being exported, so the archive must not pack itself, and its
    // older content has to go.
    const auto target = Profile ("Backup.zip");
    target.replaceWithText ("an older one");
    ASSERT_TRUE (Export (target));
    juce::ZipFile archive (target);
    juce::StringArray names;
    for (int i = 0; i < archive.getNumEntries(); ++i)
        names.add (archive.getEntry (i)->filename);
    EXPECT_TRUE (names.contains ("Scripts/M6.gcode") && names.contains ("Keys.txt"));
    EXPECT_FALSE (names.contains ("Backup.zip") || names.contains (".secret/x.txt"));
    // Compared as one string from the first Data entry to the end, so the order counts and nothing
    // may follow these entries.
    EXPECT_EQ (names.joinIntoString (" ").fromFirstOccurrenceOf (" Data/", true, false),
               " Data/Src/part.nc Data/gcode.txt Data/params.txt Data/trans.txt Data/warp.txt Data/log_system.txt "
               "Data/log_device.txt Data/log_usb.txt");
    // The program text and the copy of its source file hold the same content.
    EXPECT_EQ (Read (archive, "Data/gcode.txt"), Read (archive, "Data/Src/part.nc"));
    EXPECT_TRUE (Read (archive, "Settings.settings").contains ("<password></password>"));
    EXPECT_TRUE (Read (archive, "Data/params.txt").contains ("\n_blendmode\t64.00000000\n"));
    EXPECT_EQ (juce::StringArray::fromLines (Read (archive, "Data/trans.txt")).size(), 35 + 1);
    EXPECT_EQ (Read (archive, "Data/warp.txt"), ";Warp\n");
    EXPECT_TRUE (Read (archive, "Data/log_system.txt").contains ("\n  HW: simulation\n"));

    // From here the script, the units, the height and the diameter all differ from the archive, so
    // each check after the import proves that a value was brought back.
    Profile ("Scripts/M6.gcode").replaceWithText ("changed");
    Settings().units = 0;
    setFixture (99);
    double diameter = 0;
    EXPECT_TRUE (Globals().evaluator->Evaluate ("_tool_dia_num|3 = 6", diameter)); // not saved yet
    ASSERT_TRUE (commands().file_ProfileImport (target));
    EXPECT_EQ (Globals().program->state.toolTable.GetDiameter (3), 4);
    EXPECT_EQ (values.GetValue (std::string ("_fixture"), true, true, -1), 12.5);
    EXPECT_EQ (Profile ("Scripts/M6.gcode").loadFileAsString(), "T1 M6");
    EXPECT_EQ (Settings().units, 1);
    // The Data entries describe the state at the export; an import doesn't unpack them.
    EXPECT_FALSE (Profile ("Data").exists());
}

// The tool length in the archive counts only for the tool it was measured with. With tool 2 in the
// spindle and tool 1 in the archive, the length stays 30; with tool 1 in both it becomes 20; with
// no tool set, tool 1 and its 20 are taken over. An archive that names no tool changes neither.
TEST_F (FilesTest, AnImportLeavesTheToolInTheSpindle)
{
    constexpr double length = 30.0, lengthInArchive = 20.0;
    const char* withTool = "_current_tool 1.0\n_tooloff 1.0\n_tooloff_z 20.0\n";
    const struct
    {
        const char* parameters; // of the archive
        int tool, toolAfterwards;
        double lengthAfterwards;
    } cases[] = {{withTool, 2, 2, length},
                 {"_workoff_x 1.0\n", 2, 2, length},
                 {withTool, 1, 1, lengthInArchive},
                 {withTool, 0, 1, lengthInArchive}}; // a new profile
    const juce::File archive (folder.file ("a.zip"));
    auto& state = Globals().program->state;
    for (const auto& c : cases)
    {
        // The settings entry is needed even though it is empty, because an archive without one is
        // refused.
        Pack (archive, {{"Settings.settings", "<Settings/>"}, {"Parameters.txt", c.parameters}});
        // Set anew in each round, as the import before may have changed tool and length.
        state.currentTool = c.tool;
        state.toolOffsetOn = true;
        state.toolOffset.Z = length;
        ASSERT_TRUE (commands().file_ProfileImport (archive));
        EXPECT_EQ (state.currentTool, c.toolAfterwards) << c.parameters << c.tool;
        EXPECT_EQ (state.toolOffset.Z, c.lengthAfterwards) << c.parameters << c.tool;
    }
}

TEST_F (FilesTest, AnArchiveLacksNoFileInSilenceAndHoldsNoPassword)
{
    // There is no closing tag, so the hash can't be found by reading the file as XML. The archive
    // must end right after the opening tag.
    Profile ("Settings.unreadable.settings").replaceWithText ("<Settings><password>5e8848"); // as it was cut off
    // The byte 0xfc alone is not valid UTF-8. The export still succeeds, but a box has to tell
    // about such a file.
    folder.write ("profiles/Test/M\xfcller.txt", "x");
    BoxCloser closer;
    const juce::File target (folder.file ("a.zip"));
    ASSERT_TRUE (Export (target));
    EXPECT_TRUE (Until ([&] { return closer.sawBox; }));
    juce::ZipFile archive (target);
    EXPECT_EQ (Read (archive, "Settings.unreadable.settings"), "<Settings><password>");
}

TEST_F (FilesTest, AnArchiveWritesNothingElsewhere)
{
    const juce::File archive (folder.file ("a.zip"));
    const juce::String settings ("<Settings><units>1</units></Settings>");
    // Without a settings entry this is no profile: the import is refused and the script is not
    // unpacked either.
    Pack (archive, {{"Scripts/M3.gcode", "M3"}});
    EXPECT_FALSE (commands().file_ProfileImport (archive));
    EXPECT_FALSE (Profile ("Scripts/M3.gcode").exists());

    const auto outside = folder.file ("outside.txt");
    // The profile is two folders below the temporary one, so "../../outside.txt" and the path
    // through Scripts, which climbs three levels after going down one, both lead exactly to the
    // outside file. The settings entry is recognised in spite of its capitals.
    Pack (archive, {{"settings.SETTINGS", settings},
                    {"../../outside.txt", "x"},
                    {"Scripts/../../../outside.txt", "x"},
                    {outside, "x"},
                    {"..\\..\\outside.txt", "x"},
                    {juce::String::fromUTF8 ("a\xaf"), "x"}, // names of old systems
                    {juce::String::fromUTF8 ("G\xe4/b"), "x"},
                    {"new/M3.gcode", "M3"}});
    // Names that lead out of the profile don't make the import fail; the other entries still come.
    EXPECT_TRUE (commands().file_ProfileImport (archive));
    EXPECT_EQ (Settings().units, 1);
    EXPECT_TRUE (Profile ("new/M3.gcode").existsAsFile());
    // The unreadable byte became '#', while the slash still separates folder and file.
    EXPECT_TRUE (Profile ("G#/b").existsAsFile());
    EXPECT_FALSE (juce::File (outside).exists());

    // Damaged: what was there stays.
    const auto before = Profile ("Settings.settings").loadFileAsString();
    // Padded to 100000 characters so that the packed data is long enough to be damaged in the
    // middle.
    Pack (archive, {{"Settings.settings", settings.paddedRight (' ', 100000)}});
    juce::MemoryBlock bytes;
    archive.loadFileAsData (bytes);
    // The local header takes 30 bytes and the name 17, so the data begins at 47 and offset 50
    // damages the data, not the name.
    std::memset (static_cast<char*> (bytes.getData()) + 50, 0xff, 40);
    archive.replaceWithData (bytes.getData(), bytes.getSize());
    EXPECT_FALSE (commands().file_ProfileImport (archive));
    EXPECT_EQ (Profile ("Settings.settings").loadFileAsString(), before);

    // A small file that would fill the memory: its last entry claims 2 GB.
    Pack (archive, {{"Settings.settings", settings}, {"Scripts/M4.gcode", "M4"}});
    auto text = TempFolder::read (archive.getFullPathName().toStdString());
    // The last directory record is that of the script. Its unpacked size is the four bytes at
    // offset 24, lowest byte first, so these bytes read as 0x7fffffff.
    text.replace (text.rfind ("PK\1\2") + 24, 4, "\xff\xff\xff\x7f");
    archive.replaceWithData (text.data(), text.size());
    EXPECT_FALSE (commands().file_ProfileImport (archive));
    // The settings entry itself was intact here, but one impossible size refuses the archive as a
    // whole.
    EXPECT_EQ (Profile ("Settings.settings").loadFileAsString(), before);
}

// An imported profile is there as a whole, or not at all.
TEST_F (FilesTest, AnImportThatFailsChangesNothing)
{
    const juce::File archive (folder.file ("a.zip"));
    const auto import = [&] (const std::vector<std::pair<juce::String, juce::String>>& entries)
    {
        Pack (archive, entries);
        return commands().file_ProfileImport (archive);
    };
    const juce::String settings ("<Settings><units>1</units></Settings>");
    folder.write ("profiles/Test/ToolTable.txt", "T3 D4.0\n");
    BoxCloser closer;
    const auto before = Profile ("Settings.settings").loadFileAsString();
    // Looks at the files and at the settings in memory, because a failed import may touch neither.
    const auto isUntouched = [&]
    {
        return Profile ("ToolTable.txt").loadFileAsString() == "T3 D4.0\n" &&
               Profile ("Settings.settings").loadFileAsString() == before && ! Profile ("new").exists() && Settings().units == 0;
    };

    // The tool table comes before the broken settings, so an import that wrote entry by entry
    // would already have replaced it.
    EXPECT_FALSE (import ({{"ToolTable.txt", "T3 D9.0\n"}, {"Settings.settings", "garbage"}}));
    EXPECT_TRUE (isUntouched());
    {
        // The script comes last and has 6000 bytes, so the small entries ahead of it must not
        // remain when there is no room for it. The scope ends before the files are checked.
        const FullDisk disk (1000);
        EXPECT_FALSE (import ({{"ToolTable.txt", "T3 D9.0\n"},
                               {"Settings.settings", settings},
                               {"Scripts/long.gcode", juce::String::repeatedString ("G0 X1\n", 1000)}}));
    }
    EXPECT_TRUE (isUntouched());
    {
        ASSERT_TRUE (Until ([] { return Load ("G91\nG1 X100 F600\nM30\n"); })); // once the boxes are closed
        ASSERT_TRUE (Until ([] { return Run (Command::start); }));
        ASSERT_TRUE (Until ([] { return WorkPosition().X > 1; }));
        // A good archive is refused as well while a program runs.
        EXPECT_FALSE (import ({{"ToolTable.txt", "T3 D9.0\n"}, {"Settings.settings", settings}}));
        EXPECT_TRUE (isUntouched());
        ASSERT_TRUE (Run (Command::stop));
        ASSERT_TRUE (UntilIdle());
    }
}

TEST_F (FilesTest, DamagedEntriesOfAnArchiveAreNamedAndTheOthersCome)
{
    const juce::File archive (folder.file ("a.zip"));
    const auto script = juce::String::repeatedString ("G0 X1 (one)\n", 50);
    Profile ("Scripts/M6.gcode").replaceWithText ("old");
    Pack (archive, {{"Settings.settings", "<Settings><units>1</units></Settings>"},
                    {"Scripts/M6.gcode", script},
                    {"Scripts/M7.gcode", "M9"}});
    juce::MemoryBlock bytes;
    archive.loadFileAsData (bytes);
    const auto place = std::string_view (static_cast<const char*> (bytes.getData()), bytes.getSize()).find ("Scripts/M6.gcode");
    // The first hit is the name in the local header. Skipping its 16 characters leads to the
    // packed data and 4 more to its fifth byte. The text keeps its length, so only the checksum
    // can show the damage.
    bytes[int (place) + 16 + 4] ^= 4; // another letter, nothing else
    archive.replaceWithData (bytes.getData(), bytes.getSize());

    BoxCloser closer;
    // Still a success, unlike with damaged settings: the script on disk stays as it was, a box
    // tells about it, and the other entries are taken.
    EXPECT_TRUE (commands().file_ProfileImport (archive));
    EXPECT_TRUE (Until ([&] { return closer.sawBox; }));
    EXPECT_EQ (Profile ("Scripts/M6.gcode").loadFileAsString(), "old");
    EXPECT_EQ (Profile ("Scripts/M7.gcode").loadFileAsString(), "M9");
    EXPECT_EQ (Settings().units, 1);
}

TEST_F (FilesTest, AnImportAsksFirstWhenTheProgramWasChangedInTheEditor)
{
    const juce::File archive (folder.file ("a.zip"));
    Pack (archive, {{"Settings.settings", "<Settings><units>1</units></Settings>"}});
    fileDialog = [&] (const FileQuestion&) { return archive; };
    ASSERT_TRUE (commands().OpenProgramBuffer ("G0 X1\n", 6, {}, 1));
    ASSERT_TRUE (Until ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady(); }));
    // Queued beforehand, because the command below doesn't return while its question is open. The
    // message is handled inside that wait and cancels the box.
    juce::MessageManager::callAsync ([] { juce::ModalComponentManager::getInstance()->cancelAllModalComponents(); });
    // A cancelled question ends the command before anything is imported, so program and units
    // stay.
    EXPECT_FALSE (Run (225));
    EXPECT_TRUE (Globals().IsProgramLoaded());
    EXPECT_EQ (Settings().units, 0);
}

// The inputs count at once, not only after the next start: with those of the old profile, a stop button may do nothing.
TEST_F (FilesTest, AnImportedProfileCountsAtOnce)
{
    const juce::File archive (folder.file ("a.zip"));
    // One entry for each kind of data that must take effect without a restart; the checks below
    // read them back from memory.
    Pack (archive, {{"Settings.settings", "<Settings><motorStepsPerUnit0>777</motorStepsPerUnit0></Settings>"},
                    {"Keys.txt", "Machine/Stop=65/\"HALT\"/103\n"},
                    {"ToolTable.txt", "T3 D4.0 Z80.0\n"},
                    {"CoordinateSystem.txt", "N2 X7.0\n"},
                    {"Parameters.txt", "_workoff_y 1.5\n_fixture 12.5\n"},
                    {"Expr.txt", "#OnCmd\nheard = 1\n"},
                    {"BtnTop.txt", "cmd: Machine.Start \"Begin\"\n"},
                    {"UserCmd/Polish.gcode", "G0 X1\n"}});
    EXPECT_EQ (commands().GetCommandIdFromKey (27), Command::emergencyStop);
    // Goes through the main window on each call, so it counts the buttons of the layout as it is
    // then.
    const auto buttons = [] { return Globals().mainWindow->GetMainForm().GetLayout().GetToolbar (0).getNumItems(); };
    const int buttonsBefore = buttons();
    ASSERT_TRUE (commands().file_ProfileImport (archive));
    // The new key file doesn't mention this key, so its old command is gone: the keys are
    // replaced, not merged.
    EXPECT_EQ (commands().GetCommandIdFromKey (27), 0);
    EXPECT_EQ (commands().GetCommandIdFromKey (65), Command::stop);
    EXPECT_EQ (commands().GetCommandIdFromMdi (std::string ("HALT")), 351);

    auto& state = Globals().program->state;
    EXPECT_EQ (Settings().motorStepsPerUnit[0], 777);
    EXPECT_EQ (state.toolTable.Find (3)->offset.Z, 80);
    EXPECT_EQ (state.coordSysTable.GetOffsets (2).X, 7);
    EXPECT_EQ (state.workOffset.Y, 1.5);
    EXPECT_EQ (state.namedValues.GetValue (std::string ("_fixture"), true, true, -1), 12.5);
    EXPECT_EQ (commands().userCommands->GetCount(), 1);
    EXPECT_GT (buttons(), buttonsBefore);

    // Input 3 rises where the tip touches something.
    Settings().probePin[0] = 3;
    auto driver = std::make_unique<SimMachine> (machine());
    // The tip meets the obstacle from X 5 on, well before the 100 that the program aims at.
    driver->AddObstacle ([] (const POSITION& tip) { return tip.X >= 5; });
    ASSERT_TRUE (machine().InstallController (std::move (driver)));
    // The program is loaded only once the new controller and the UI are ready, and all of it is
    // tried again until it succeeds.
    ASSERT_TRUE (Until (
        [] { return Globals().IsUIReady() && commands().IsControllerReady() && Load ("G21 G90\nG53 G1 X100 F600\nM30\n"); }));
    ASSERT_TRUE (Until ([] { return Run (Command::start); }));
    ASSERT_TRUE (UntilIdle());
    // The axis must have reached the obstacle at 5 and stopped soon after; 30 leaves room for
    // braking and is still far from 100.
    EXPECT_GT (machine().GetMotorPositionAxis (0), 4.9);
    EXPECT_LT (machine().GetMotorPositionAxis (0), 30);
}

// Nobody watches the machine that the archive comes from.
TEST_F (FilesTest, AnImportedProfileDrivesNoOtherMachine)
{
    FakeDevice device;
    FakeNetwork network{device};
    const juce::File archive (folder.file ("a.zip")), first (folder.file ("first.settings"));
    auto& s = Settings();
    // The connection type is in the upper 16 bits and the device model in the lower ones.
    s.connectionPrimaryDevice = int (ConnectionType::Net) << 16 | int (DeviceModel::Cirra);
    s.connectionPrimarySerial = 1234;
    s.connectionPrimaryIP = int (FakeNetwork::address);
    s.connectionPrimaryPort = network.GetPort();
    // Written to a separate file, so the archive names the network device while the profile can be
    // given its own values below.
    ASSERT_TRUE (Globals().SaveSettingsFile (first));
    Pack (archive, {{"Settings.settings", first.loadFileAsString()}});

    s.connectionPrimaryDevice = 0;
    s.connectionPrimarySerial = 77;
    ASSERT_TRUE (Globals().SaveSettings());
    // Three serial numbers now compete: 1234 in the archive, 77 in the saved profile and 88 in
    // memory. The saved one has to win.
    s.connectionPrimarySerial = 88; // for now other settings are open
    ASSERT_TRUE (commands().file_ProfileImport (archive));
    EXPECT_EQ (s.connectionPrimaryDevice, 0);
    EXPECT_EQ (s.connectionPrimarySerial, 77);
    // The device must have received nothing, so the connection from the archive may not be used
    // even briefly before the own one is put back.
    EXPECT_TRUE (device.GetWriteOrder().empty()) << "not even for a moment";
}

TEST_F (FilesTest, OtherSettingsApplyAtOnceButNeverDuringARun)
{
    const juce::File other (folder.write (
        "lathe.settings", "<Settings><description>Lathe</description><uiPositionNoOfRows>2</uiPositionNoOfRows>"
                          "<motorLimitPos0>77</motorLimitPos0><gcodeOptionalBlock>1</gcodeOptionalBlock></Settings>"));
    // The program halts at M0 after the move, which gives the run a second phase after the refused
    // settings.
    ASSERT_TRUE (Load ("G91\nG1 X3 F300\nM0\nM30\n"));
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (Until ([] { return WorkPosition().X > 0.5; }));
    // Refused both as a command and by the direct call, and the run goes on.
    EXPECT_FALSE (Run (Command::openFile, CommandArgsStruct::WithText (other.getFullPathName().toStdString())));
    EXPECT_FALSE (commands().ApplySettingsFile (other, false));
    EXPECT_TRUE (commands().IsControllerRunning());
    ASSERT_TRUE (Until ([] { return Run (Command::start); })); // at the halt
    ASSERT_TRUE (UntilIdle());
    // The whole distance of 3 was travelled, so the refused attempts did not disturb the move.
    EXPECT_NEAR (WorkPosition().X, 3, 1e-6);

    ASSERT_TRUE (Run (Command::openFile, CommandArgsStruct::WithText (other.getFullPathName().toStdString())));
    EXPECT_EQ (Globals().mainWindow->getName(), "Lathe");
    EXPECT_EQ (Settings().motionLimitPos[0], 77);
    EXPECT_TRUE (Globals().program->runOptions.runOptionalBlocks);
    EXPECT_TRUE (Until ([] { return commands().IsControllerReady() && Globals().IsUIReady(); }));

    // For now only: the profile keeps its own.
    ASSERT_TRUE (Globals().SaveSettings());
    // Even an explicit save doesn't write the opened settings into the profile.
    EXPECT_FALSE (Profile ("Settings.settings").loadFileAsString().contains ("Lathe"));
}

TEST_F (FilesTest, SettingsAreSavedUnderANameAndOpenedForGood)
{
    // Chosen without an extension; the file is opened further down as "lathe.settings", so saving
    // has to add it.
    juce::File chosen (folder.file ("lathe"));
    fileDialog = [&] (const FileQuestion& question)
    {
        // The dialog has to begin in the profile folder or below it.
        EXPECT_TRUE (question.initial == Profile ({}) || question.initial.isAChildOf (Profile ({})));
        return chosen;
    };
    // Looks at the profile's own file, not at the one that was chosen.
    const auto saved = [this] { return Profile ("Settings.settings").loadFileAsString().contains ("<units>1</units>"); };
    Settings().units = 1;
    ASSERT_TRUE (commands().SaveSettingsFileAs());
    EXPECT_FALSE (saved());
    Settings().units = 0;
    chosen = juce::File (folder.file ("lathe.settings"));
    ASSERT_TRUE (commands().OpenSettingsFile());
    EXPECT_EQ (Settings().units, 1);
    // Settings opened through the dialog are written into the profile at once, unlike those opened
    // as a file in the test above.
    EXPECT_TRUE (saved());
    // An empty file stands for a cancelled dialog, and both commands then report failure.
    chosen = juce::File();
    EXPECT_FALSE (commands().SaveSettingsFileAs() || commands().OpenSettingsFile());
}

// Opening other settings would get past the password, so it is asked for first.
TEST_F (FilesTest, APersonNeedsThePasswordForOtherSettings)
{
    const juce::File other (folder.write ("other.settings", "<Settings><units>1</units></Settings>"));
    toWide (HashPassword ("geheim")).copy (Settings().password, 127);
    // The wrong word comes first, while the units are still 0, so a later 1 can only come from the
    // accepted one.
    for (const auto* typed : {"falsch", "geheim"})
    {
        // Queued before the call, since the box keeps OpenForOperator() waiting; the message then
        // finds the box, types the word and closes it.
        juce::MessageManager::callAsync (
            [typed]
            {
                auto* box = dynamic_cast<juce::AlertWindow*> (juce::ModalComponentManager::getInstance()->getModalComponent (0));
                ASSERT_NE (box, nullptr);
                box->getTextEditor ("password")->setText (typed);
                box->exitModalState (1);
            });
        const bool right = juce::String (typed) == "geheim";
        EXPECT_EQ (commands().OpenForOperator (other), right);
        EXPECT_EQ (Settings().units, int (right));
    }
}

TEST_F (FilesTest, AProgramIsSavedUnderItsNewName)
{
    const juce::File target (folder.file ("copy.nc"));
    // The dialog answers with "copy", yet the program must arrive in "copy.nc".
    fileDialog = [&] (const FileQuestion&) { return target.withFileExtension (""); };
    EXPECT_FALSE (Run (220)); // nothing is open
    ASSERT_TRUE (Load ("G1 X1 F100\nM30\n"));
    EXPECT_TRUE (Run (220));
    // The text ends without the last line break of what was loaded.
    EXPECT_EQ (target.loadFileAsString(), "G1 X1 F100\nM30");
}

TEST_F (FilesTest, AnExportIsNamedAfterTheProgram)
{
    juce::String proposed;
    fileDialog = [&] (const FileQuestion& question)
    {
        proposed = question.initial.getFileName();
        // Only the proposed name matters; the empty answer cancels, so nothing is exported.
        return juce::File();
    };
    ASSERT_TRUE (commands().OpenFile (juce::File (folder.write ("part.nc", "G1 X1 F100\nM30\n"))));
    ASSERT_TRUE (Until ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady(); }));
    Run (222);
    EXPECT_EQ (proposed, "part.csv");
}

TEST_F (FilesTest, AnExtensionIsNoName)
{
    juce::String extension, filter;
    FileQuestion asked;
    fileDialog = [&] (const FileQuestion& question)
    {
        asked = question;
        // The answer has an extension but no name before it, and counts as no choice at all.
        return juce::File (folder.file (".zip"));
    };
    EXPECT_EQ (commands().ShowFileDialog (FileZip, juce::File (folder.path()), true, extension, filter), "");
    EXPECT_TRUE (asked.initial.isDirectory()) << "its name begins empty: " << asked.initial.getFullPathName();
}

TEST (Help, WhatTheVersionServerSays)
{
    const juce::String name ("Kestrovan Xelto 20");
    // Only status 200 with the exact product name is believed: a 404 with a good text and a name
    // in small letters both fail. The rest is compared character by character, so a mere line
    // break at the end makes it another version although both are shown alike.
    const struct
    {
        int status;
        juce::String answer;
        const char* text;
        bool isOther;
        // clang-format off
    } cases[] = {{0, {}, "Unable to check for updates!\n\nYour version is: 2021.11.15", false},
                 {404, name + "21.11.15", "Unable", false},
                 {200, name.toLowerCase() + "21.11.15", "Unable", false},
                 {200, name + "21.11.15", "You are using latest version\n\nYour version is: 2021.11.15", false},
                 {200, name + "21.11.15\n", "Another version is available!\n\nYour version is: 2021.11.15\nCurrent version is: 2021.11.15", true}};
    // clang-format on
    for (const auto& [status, answer, text, isOther] : cases)
    {
        const auto report = describeVersionAnswer (status, answer);
        EXPECT_TRUE (report.text.startsWith (text)) << report.text;
        EXPECT_EQ (report.isOther, isOther);
    }
}

TEST (Help, TheVersionServerMayBeSlowOrBroken)
{
    // Starts a server with one fixed answer for each question and returns only the text of the
    // report.
    const auto ask = [] (const std::string& answer)
    {
        const HttpServer server (answer);
        return askVersionServer (juce::String (server.Address()), "Kv-Ser: 1\n", 1000).text;
    };
    const std::string ok ("HTTP/1.1 200 OK\r\n\r\n"), product ("Kestrovan Xelto 20");
    EXPECT_TRUE (ask (ok + product + "21.11.15").startsWith ("You are using latest version"));
    EXPECT_TRUE (ask (ok + product + "22.01.01").startsWith ("Another version is available!"));
    // An error status, an answer of over ten million characters and an empty one all end in the
    // same message.
    for (const auto& answer : {"HTTP/1.1 500 Error\r\n\r\n" + product, ok + product + std::string (10000000, '1'), std::string()})
        EXPECT_TRUE (ask (answer).startsWith ("Unable to check for updates!"));
    // A server that can't be reached is reported like one that answers badly.
    EXPECT_TRUE (askVersionServer ("http://127.0.0.1:1/a", {}, 1000).text.startsWith ("Unable to check for updates!"));
}
