#include "core/ReplaceFile.h"
#include "testsupport/FullDisk.h"
#include "testsupport/TempFolder.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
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

    std::string error;
    {
        const FullDisk disk (1000);
        EXPECT_FALSE (replaceFile (path, std::string (100000, 'x'), &error));
    }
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

TEST (ReplaceFile, WhatAKilledProcessLeftGoesAtTheNextStart)
{
    TempFolder folder;
    const auto path = folder.write ("table.txt", "old");
    FileReplacement stillWriting (path);
    const pid_t child = fork();
    if (child == 0)
    {
        FileReplacement file (path);
        file.Write ("half");
        _exit (0);
    }
    waitpid (child, nullptr, 0);
    EXPECT_EQ (std::distance (fs::directory_iterator (folder.path()), {}), 3);

    removeUnfinishedFiles (folder.path());
    EXPECT_EQ (std::distance (fs::directory_iterator (folder.path()), {}), 2);
    stillWriting.Write ("new");
    EXPECT_TRUE (stillWriting.Commit());
    EXPECT_EQ (TempFolder::read (path), "new");
}
