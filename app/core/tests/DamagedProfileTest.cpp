/*
 * Damages the files of a profile, or makes saving impossible, and checks that the application
 * still starts, tells the operator and keeps the old data. SetUp runs the application once so that
 * it writes a profile with values that differ from the defaults. The tests then start and shut
 * down the application themselves, once per kind of damage or obstacle, and compare the files on
 * disk before and after.
 */
#include "app/commands/tests/RunningApplication.h"

#include "testsupport/FullDisk.h"

#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
namespace fs = std::filesystem;

class DamagedProfileTest : public RunningApplication
{
protected:
    void SetUp() override
    {
        Start();
        // Not the default of 100, so a later start shows whether the file was used.
        Settings().motorStepsPerUnit[0] = 777;
        auto& state = Globals().program->state;
        state.toolTable.Add (3)->offset.Z = 80;
        state.coordSysTable.Add (2)->offsets.X = 7;
        state.workOffset.X = 2.5;
        // Writes the files that the tests read back. The two files below are written afterwards,
        // so this can't replace them.
        Globals().Shutdown();
        folder.write ("profiles/Test/Expr.txt", "#OnInit\n1+1\n");
        folder.write ("profiles/Test/BtnTop.txt", "350\n351\n");
    }
    // Replaces the teardown of the base class, because each round of a test has already shut the
    // application down.
    void TearDown() override {}

    void Start()
    {
        // The log must hold only what this start reports, or a message from the round before would
        // satisfy the checks.
        Globals().ClearLog();
        Globals().Init();
        ASSERT_TRUE (Until ([] { return commands().IsControllerReady() && Globals().IsUIReady(); }));
    }

    BoxCloser closer;

    std::string Path (const std::string& name) const { return folder.file ("profiles/Test/" + name); }

    // Looks for the content and not for the name, as a damaged file may be kept under another one.
    // Subfolders are not searched.
    bool IsSomewhere (const std::string& content) const
    {
        for (const auto& entry : fs::directory_iterator (Path ("")))
            if (entry.is_regular_file() && TempFolder::read (entry.path()) == content)
                return true;
        return false;
    }
};
}

TEST_F (DamagedProfileTest, TheApplicationStartsSaysWhatIsWrongAndLosesNothing)
{
    const std::string names[] = {"Settings.settings", "ToolTable.txt", "CoordinateSystem.txt", "Parameters.txt", "Keys.txt",
                                 "Expr.txt",          "BtnTop.txt"};
    std::map<std::string, std::string> whole;
    for (const auto& name : names)
        whole[name] = TempFolder::read (Path (name));

    // Cut keeps the first two thirds, 600 of 900 bytes. Zeros overwrites four bytes in the middle,
    // and the length stays.
    enum Damage
    {
        Cut,
        Zeros,
        Emptied,
        Unreadable
    };
    for (const auto damage : {Cut, Zeros, Emptied, Unreadable})
    {
        for (const auto& [name, content] : whole)
        {
            // A symlink can't be created where a file exists, and a write to a link would go to
            // its target.
            fs::remove (Path (name));
            if (damage == Unreadable)
                fs::create_symlink ("/proc/self/mem", Path (name)); // every attempt to read it fails, also for root
            else if (damage == Emptied)
                folder.write ("profiles/Test/" + name, "");
            else
                folder.write ("profiles/Test/" + name, damage == Cut
                                                           ? content.substr (0, content.size() * 2 / 3)
                                                           : std::string (content).replace (content.size() / 2, 4, 4, '\0'));
        }
        // Read back from the disk before the start, which may replace the files. An unreadable one
        // can't be compared and is checked as a link instead.
        std::map<std::string, std::string> damaged;
        for (const auto& name : names)
            damaged[name] = damage == Unreadable ? "" : TempFolder::read (Path (name));

        Start();
        const auto log = Globals().GetLogText().toStdString();
        EXPECT_TRUE (Globals().GetSettingsNotice().contains ("Settings.")) << damage;
        EXPECT_EQ (Settings().motorStepsPerUnit[0], 100) << damage;
        // An emptied tool table or coordinate system is a valid table without entries.
        // Parameters.txt, names[3], has to be reported even then.
        for (const char* table : {"ToolTable.txt", "CoordinateSystem.txt", "Parameters.txt"})
            if (damage != Emptied || table == names[3]) // the others may be empty
                EXPECT_NE (log.find (table), std::string::npos) << damage << " " << log;
        // 27 is Escape: the key must stop the machine even when Keys.txt is unusable.
        EXPECT_EQ (commands().GetCommandIdFromKey (27), Command::emergencyStop) << damage;
        Globals().Shutdown();

        // Checked after the shutdown, because saving is another moment at which the damaged
        // content could be overwritten.
        for (const auto& name : names)
            EXPECT_TRUE (damage == Unreadable ? fs::is_symlink (Path (name)) : IsSomewhere (damaged[name]))
                << name << " " << damage;
    }
}

// Nobody may write into the profile, root neither.
class ReadOnlyFolder
{
public:
    explicit ReadOnlyFolder (std::string path) : path (std::move (path))
    {
        // The parameter hides the member of the same name and has been moved from, hence
        // this->path. The mode is set before root is given up, as user 65534 couldn't change it.
        chmod (this->path.c_str(), 0555);
        // Permission bits don't hold root back, so root becomes an ordinary user for as long as
        // this object lives.
        if (user == 0)
            EXPECT_EQ (seteuid (65534), 0);
    }
    ~ReadOnlyFolder()
    {
        // Undone in reverse: only the first user may change the mode back.
        EXPECT_EQ (seteuid (user), 0);
        chmod (path.c_str(), 0755);
    }

private:
    const uid_t user = geteuid();
    const std::string path;
};

TEST_F (DamagedProfileTest, WhatCanNotBeSavedIsToldAndCostsNothing)
{
    // Lets user 65534 reach the profile below this folder, so that only writing fails and not
    // reading.
    chmod (folder.path().c_str(), 0755);
    for (const bool full : {true, false})
    {
        Start();
        std::map<std::string, std::string> before;
        for (const auto& entry : fs::directory_iterator (Path ("")))
            if (entry.is_regular_file())
                before[entry.path()] = TempFolder::read (entry.path());
        Globals().program->state.workOffset.X += 1;
        closer.sawBox = false;
        {
            // One of the two obstacles exists until the end of the block. Shutdown lies inside it,
            // so whatever it tries to save meets the same obstacle.
            const auto disk = full ? std::make_unique<FullDisk>() : nullptr;
            const auto locked = full ? nullptr : std::make_unique<ReadOnlyFolder> (Path (""));
            EXPECT_FALSE (Globals().SaveSettings()) << full;
            EXPECT_FALSE (Globals().program->state.SaveTables()) << full;
            EXPECT_TRUE (Until ([&] { return closer.sawBox; })) << full;
            Globals().Shutdown();
        }
        for (const auto& [path, content] : before)
            EXPECT_EQ (TempFolder::read (path), content) << path;
        // No file may be left over from a failed attempt, such as a half-written copy.
        for (const auto& entry : fs::directory_iterator (Path ("")))
            EXPECT_TRUE (entry.is_directory() || before.count (entry.path()) == 1) << entry.path();
    }
}
