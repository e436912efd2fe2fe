#include "core/ReplaceFile.h"
#include "testsupport/TempFolder.h"

#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

TEST (ReplaceFile, ReplacesContentAndKeepsModeAndLink)
{
    TempFolder folder;
    const auto real = folder.write ("real.txt", "old");
    chmod (real.c_str(), 0640);
    fs::create_symlink (real, folder.file ("link.txt"));

    ASSERT_TRUE (replaceFile (folder.file ("link.txt"), "new"));
    EXPECT_EQ (TempFolder::read (real), "new");
    EXPECT_TRUE (fs::is_symlink (folder.file ("link.txt")));
    EXPECT_EQ (static_cast<int> (fs::status (real).permissions()), 0640);
}

TEST (ReplaceFile, AFailedWriteLeavesTheOldFileAndNoRest)
{
    TempFolder folder;
    const auto path = folder.write ("table.txt", "old");

    // A limit on the file size stands for the full disk.
    std::signal (SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit (RLIMIT_FSIZE, &before);
    rlimit small = before;
    small.rlim_cur = 1000;
    setrlimit (RLIMIT_FSIZE, &small);
    std::string error;
    const bool done = replaceFile (path, std::string (100000, 'x'), &error);
    setrlimit (RLIMIT_FSIZE, &before);

    EXPECT_FALSE (done);
    EXPECT_NE (error.find (path), std::string::npos);
    EXPECT_EQ (TempFolder::read (path), "old");
    EXPECT_EQ (std::distance (fs::directory_iterator (folder.path()), {}), 1);
}

TEST (ReplaceFile, WithoutCommitNothingHappens)
{
    TempFolder folder;
    const auto path = folder.write ("a", "old");
    {
        FileReplacement file (path);
        file.Write ("half");
    }
    EXPECT_EQ (TempFolder::read (path), "old");
    EXPECT_FALSE (replaceFile (folder.path(), "a folder is no file"));
    EXPECT_FALSE (replaceFile (folder.file ("missing/folder.txt"), "x"));
    chmod (path.c_str(), 0444);
    EXPECT_EQ (replaceFile (path, "new"), geteuid() == 0); // root may write everything
}
