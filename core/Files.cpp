/*
 * Opens, lists, checks and reads files, taking paths as UTF-8, wide or toolkit strings. The
 * openFile forms all end in the one for plain characters, and the fileExists forms go through
 * them. The four list functions share Listing, which walks a folder in UTF-8 and hands every match
 * to a callback; the callback decides between path and bare name and converts to wide text where
 * needed.
 */
#include "core/Files.h"

#include "core/StringUtils.h"
#include "core/TextConvert.h"

#include <climits>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

// Opening

FILE* openFile (const char* path, const char* mode)
{
    return std::fopen (path, mode);
}

FILE* openFile (const std::string& path, const char* mode)
{
    return openFile (path.c_str(), mode);
}

FILE* openFile (const wchar_t* path, const char* mode)
{
    char narrow[4096];
    wideToUtf8Buffer (path, narrow, sizeof (narrow));
    return openFile (narrow, mode);
}

FILE* openFile (const std::wstring& path, const char* mode)
{
    return openFile (path.c_str(), mode);
}

FILE* openFile (const juce::String& path, const juce::String& mode)
{
    return openFile (path.toRawUTF8(), mode.toRawUTF8());
}

namespace
{
// A file that was opened only as a test is closed at once, so the fileExists forms leave no handle
// behind.
bool closeIfOpen (FILE* file)
{
    return file != nullptr && std::fclose (file) == 0;
}
}

bool fileExists (const char* path)
{
    return closeIfOpen (openFile (path, "rb"));
}

bool fileExists (const std::string& path)
{
    return closeIfOpen (openFile (path, "rb"));
}

bool fileExists (const wchar_t* path)
{
    return closeIfOpen (openFile (path, "rb"));
}

bool fileExists (const std::wstring& path)
{
    return closeIfOpen (openFile (path, "rb"));
}

bool fileExists (const juce::String& path)
{
    return closeIfOpen (openFile (path, "rb"));
}

// Listing

namespace
{
// One search: the filters, whether to enter subfolders, and what to do with a match. add gets both
// the path and the bare name, so the walk needn't know which of them the caller wants.
struct Listing
{
    std::string ending, beginning;
    bool recursive;
    std::function<void (const std::string& path, const char* name)> add;

    // A folder that can't be opened adds nothing and reports nothing, so in a recursive search the
    // rest is still listed. Each level keeps its folder open while it works on those below.
    void List (const std::string& dir) const
    {
        const std::unique_ptr<DIR, int (*) (DIR*)> folder (opendir (dir.c_str()), closedir);
        if (folder == nullptr)
            return;
        const std::string prefix = endsWith (dir, "/") || endsWith (dir, "\\") ? dir : dir + "/";
        while (const dirent* entry = readdir (folder.get()))
        {
            const std::string name = entry->d_name;
            // This also drops "." and "..", without which the recursion would never end.
            if (name.empty() || name[0] == '.')
                continue;
            // Links are neither DT_DIR nor DT_REG, so they fall through both branches, and a link
            // back to a parent folder can't cause a loop. The name filters apply to files only;
            // every visible subfolder is entered.
            const int type = TypeOf (folder.get(), *entry);
            if (type == DT_DIR && recursive)
                List (prefix + name);
            else if (type == DT_REG && endsWith (name, ending) && startsWith (name, beginning))
                add (prefix + name, entry->d_name);
        }
    }

    // Some file systems don't give the type with the name.
    static int TypeOf (DIR* folder, const dirent& entry)
    {
        struct stat info;
        // Asks the file system only when readdir gave no type. AT_SYMLINK_NOFOLLOW keeps a link
        // from passing as its target; it ends as DT_UNKNOWN and is skipped, as is an entry whose
        // fstatat fails.
        if (entry.d_type != DT_UNKNOWN || fstatat (dirfd (folder), entry.d_name, &info, AT_SYMLINK_NOFOLLOW) != 0)
            return entry.d_type;
        return S_ISREG (info.st_mode) ? DT_REG : S_ISDIR (info.st_mode) ? DT_DIR : DT_UNKNOWN;
    }
};
}

void listFiles (Kestrovan::StringList& list, const std::string& dir, bool fullPath, const std::string& ending,
                const std::string& beginning)
{
    const auto add = [&] (const std::string& path, const char* name) { list.AddLines (fullPath ? path : name); };
    Listing{ending, beginning, false, add}.List (dir);
}

void listFilesW (Kestrovan::WStringList& list, const std::wstring& dir, bool fullPath, const std::wstring& ending,
                 const std::wstring& beginning)
{
    // The walk runs in UTF-8, so the filters and the folder are converted once on the way in and
    // each match on the way out.
    const auto add = [&] (const std::string& path, const char* name) { list.AddLines (utf8ToWide (fullPath ? path : name)); };
    Listing{wideToUtf8 (ending), wideToUtf8 (beginning), false, add}.List (wideToUtf8 (dir));
}

void listFilesRecursive (Kestrovan::StringList& list, const std::string& dir, const std::string& ending,
                         const std::string& beginning)
{
    const auto add = [&] (const std::string& path, const char*) { list.AddLines (path); };
    Listing{ending, beginning, true, add}.List (dir);
}

void listFilesRecursiveW (Kestrovan::WStringList& list, const std::wstring& dir, const std::wstring& ending,
                          const std::wstring& beginning)
{
    const auto add = [&] (const std::string& path, const char*) { list.AddLines (utf8ToWide (path)); };
    Listing{wideToUtf8 (ending), wideToUtf8 (beginning), true, add}.List (wideToUtf8 (dir));
}

// The toolkit reads folders by this function, as it writes past the end of a name that is no valid text.
extern "C" dirent* readdirForToolkit (DIR* folder)
{
    auto* entry = readdir (folder);
    if (entry != nullptr)
        juceStringFromStdString (entry->d_name).copyToUTF8 (entry->d_name, sizeof (entry->d_name));
    return entry;
}

// Content

namespace
{
using File = std::unique_ptr<FILE, int (*) (FILE*)>;
}

// stat follows links, so a link to a regular file counts as one; a missing file gives false.
bool isRegularFile (const juce::File& file)
{
    struct stat info;
    return stat (file.getFullPathName().toRawUTF8(), &info) == 0 && S_ISREG (info.st_mode);
}

juce::File fileInside (const juce::File& folder, const juce::String& name)
{
    // The toolkit takes "~" for a home folder and never stops looking for it. Of a long name it makes a copy for each folder.
    if (name.isEmpty() || name.startsWithChar ('~') || name.length() >= PATH_MAX)
        return {};
    // getChildFile takes an absolute name as it stands, so the test is made on the resulting path
    // and not on the name.
    const auto file = folder.getChildFile (name);
    return file.isAChildOf (folder) ? file : juce::File();
}

juce::String loadText (const juce::File& file)
{
    return juceStringFromStdString (file.loadFileAsString().toStdString());
}

// Counts by reading to the end instead of asking for the size. After a read error it returns
// false, and size holds what was read until then.
bool countFileBytes (const char* path, uint64_t& size, bool)
{
    size = 0;
    const File file (openFile (path, "rb"), std::fclose);
    if (file == nullptr)
        return false;
    std::vector<char> block (65536);
    // fread gives 0 both at the end and on an error; ferror below tells them apart.
    while (const size_t count = std::fread (block.data(), 1, block.size(), file.get()))
        size += count;
    return std::ferror (file.get()) == 0;
}

int compareTextFiles (const char* pathA, const char* pathB)
{
    const File a (openFile (pathA, "rb"), std::fclose), b (openFile (pathB, "rb"), std::fclose);
    if (a == nullptr || b == nullptr)
        return -1;
    for (int line = 1;; ++line)
    {
        char lineA[260], lineB[260];
        const bool endA = std::fgets (lineA, sizeof (lineA), a.get()) == nullptr;
        const bool endB = std::fgets (lineB, sizeof (lineB), b.get()) == nullptr;
        if (endA && endB)
            return 0;
        if (endA || endB || std::strcmp (lineA, lineB) != 0)
            return line;
    }
}

// strncpy fills the rest of the buffer with zeros after a shorter text, so all `size` bytes are
// written.
char* copyToCharBuffer (const juce::String& text, char* buffer, int size)
{
    return std::strncpy (buffer, text.toRawUTF8(), size_t (size));
}
