#pragma once

#include <cstdio>
#include <string>
#include <string_view>

// Replaces a file as a whole or not at all: the new content is written beside it, checked and flushed to the disk before
// it takes the old one's name. A crash, a power cut or a full disk leaves the old file as it was. While it is written, the new
// file is locked.
class FileReplacement
{
public:
    explicit FileReplacement (const std::string& path);
    ~FileReplacement(); // without Commit the old file stays
    FileReplacement (const FileReplacement&) = delete;
    FileReplacement& operator= (const FileReplacement&) = delete;

    // Null when the new file can't be made. Write errors are noticed by Commit.
    FILE* Stream() const { return stream; }
    void Write (std::string_view text);
    // For libraries that open the file themselves.
    const std::string& TemporaryPath() const { return temporary; }

    // False when anything went wrong since the start; Error() then says what.
    bool Commit();
    const std::string& Error() const { return error; }

private:
    bool Fail (const char* step);

    std::string target, temporary, error;
    FILE* stream = nullptr;
};

bool replaceFile (const std::string& path, std::string_view content, std::string* error = nullptr);

// Removes from a folder what replacements left there whose process was killed.
void removeUnfinishedFiles (const std::string& folder);

// For a file that holds what was not understood, before it is saved over: "Name.ext" stays as "Name.unreadable.ext", with a
// number when there is another. The copy's path; empty when it can't be made.
std::string keepUnreadableFile (const std::string& path);
