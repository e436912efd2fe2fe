/*
 * Writes new content to a locked temporary file in the target's folder and renames it over the
 * target once it is on the disk. The constructor prepares the file, Write or the stream fills it,
 * and Commit decides; without a successful Commit the destructor deletes it. The first error is
 * kept and makes Commit fail. The lock and the name's ending let the cleanup tell abandoned files
 * from those still being written.
 */
#include "core/ReplaceFile.h"
#include "core/TextConvert.h"

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
// A link stays a link: what it points to is replaced.
std::string resolved (const std::string& path)
{
    char full[PATH_MAX];
    // A path that doesn't exist yet can't be resolved and is used as given, so new files can be
    // made too.
    return realpath (path.c_str(), full) != nullptr ? std::string (full) : path;
}

std::string folderOf (const std::string& path)
{
    const auto slash = path.rfind ('/');
    if (slash == std::string::npos)
        return ".";
    return slash == 0 ? "/" : path.substr (0, slash);
}

constexpr std::string_view unfinished = ".unfinished";

mode_t modeFor (const std::string& path)
{
    struct stat info;
    // The temporary file starts readable by its owner only, so it has to be given the old file's
    // permission bits.
    if (stat (path.c_str(), &info) == 0)
        return info.st_mode & 07777;
    // The mask can only be read by setting it, so it is put back at once. With a mask of 022 a new
    // file gets 0644.
    const mode_t mask = umask (0);
    umask (mask);
    return 0666 & ~mask;
}
}

FileReplacement::FileReplacement (const std::string& path) : target (resolved (path))
{
    struct stat info;
    if (stat (target.c_str(), &info) == 0 && ! S_ISREG (info.st_mode))
    {
        error = "Not a regular file: " + target;
        return;
    }
    // A new name in its place would get round the protection of a file that is read-only.
    if (access (target.c_str(), W_OK) != 0 && errno != ENOENT)
    {
        Fail ("Unable to write ");
        return;
    }

    temporary = target + ".XXXXXX" + std::string (unfinished);
    // Replaces the six X by a unique name. The length tells it to leave the 11 characters of the
    // ending alone.
    const int fd = mkostemps (temporary.data(), int (unfinished.size()), O_CLOEXEC);
    if (fd < 0)
    {
        // No file was made, so the destructor must not delete one by this name.
        temporary.clear();
        Fail ("Unable to write beside ");
        return;
    }
    flock (fd, LOCK_EX | LOCK_NB);
    fchmod (fd, modeFor (target));
    stream = fdopen (fd, "wb");
    if (stream == nullptr)
    {
        // Comes before close, which could change the errno that Fail reports.
        Fail ("Unable to write ");
        close (fd);
    }
}

FileReplacement::~FileReplacement()
{
    if (stream != nullptr)
        fclose (stream);
    // Commit empties the name after the rename, so this removes only files that never took the
    // target's place.
    if (! temporary.empty())
        unlink (temporary.c_str());
}

void FileReplacement::Write (std::string_view text)
{
    if (stream != nullptr && ! text.empty() && fwrite (text.data(), 1, text.size(), stream) != text.size())
        Fail ("Unable to write ");
}

bool FileReplacement::Commit()
{
    if (stream == nullptr)
        return false;

    // The order matters: earlier write errors, then the stream's buffer, then the disk. Renaming
    // sooner could leave an incomplete file under the final name after a power cut.
    if (ferror (stream) != 0 || fflush (stream) != 0 || fsync (fileno (stream)) != 0)
        Fail ("Unable to write ");
    if (error.empty() && rename (temporary.c_str(), target.c_str()) != 0)
        Fail ("Unable to replace ");
    if (error.empty())
        temporary.clear();
    // With the stream null, a second Commit returns false and the destructor doesn't close it
    // again.
    fclose (std::exchange (stream, nullptr)); // ends the lock; everything is on the disk
    if (! error.empty())
        return false;

    // The new name itself reaches the disk with its folder.
    const int folder = open (folderOf (target).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0)
    {
        fsync (folder);
        close (folder);
    }
    return true;
}

bool FileReplacement::Fail (const char* step)
{
    // Later failures are often results of the first one, so only that is kept. errno is read here,
    // so call this right after the failing step.
    if (error.empty())
        error = step + target + ": " + std::strerror (errno);
    return false;
}

bool replaceFile (const std::string& path, std::string_view content, std::string* error)
{
    FileReplacement file (path);
    file.Write (content);
    const bool done = file.Commit();
    if (error != nullptr)
        *error = file.Error();
    return done;
}

void removeUnfinishedFiles (const std::string& folder)
{
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator (folder, ignored))
    {
        const std::string path = entry.path().string();
        if (path.size() < unfinished.size() || path.substr (path.size() - unfinished.size()) != unfinished)
            continue;
        const int fd = open (path.c_str(), O_RDONLY | O_CLOEXEC);
        // Getting the lock means that no writer holds it: the system drops a lock when its process
        // ends.
        if (fd >= 0 && flock (fd, LOCK_EX | LOCK_NB) == 0)
            unlink (path.c_str());
        if (fd >= 0)
            close (fd);
    }
}

std::string keepUnreadableFile (const std::string& path)
{
    const juce::File file (juceStringFromStdString (path));
    juce::MemoryBlock content;
    if (! file.loadFileAsData (content))
        return {};
    for (int number = 1;; ++number)
    {
        const auto copy = file.getSiblingFile (file.getFileNameWithoutExtension() + ".unreadable" +
                                               (number > 1 ? juce::String (number) : juce::String()) + file.getFileExtension());
        const auto name = copy.getFullPathName().toStdString();
        // The first free name is taken: "Tool.unreadable.ext", then "Tool.unreadable2.ext" and so
        // on.
        if (! copy.exists())
            return replaceFile (name, {static_cast<const char*> (content.getData()), content.getSize()}) ? name : std::string();
        // An equal copy from an earlier call is reused, so repeated calls don't pile up files.
        if (copy.hasIdenticalContentTo (file))
            return name;
    }
}
