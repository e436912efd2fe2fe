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

// Removes the unfinished files that killed processes have left in a folder.
void removeUnfinishedFiles (const std::string& folder);

// Call it before saving over a file that was not fully understood: copies "Name.ext" to "Name.unreadable.ext", with a number when
// that name is taken. Returns the copy's path, empty when there is none.
std::string keepUnreadableFile (const std::string& path);
