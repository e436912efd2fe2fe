/*
 * Brings a profile archive into the profile folder and makes the running application use it.
 * Import first unpacks and checks the wanted entries in memory; then the changed tables are saved,
 * the files written and the settings applied. If writing or applying fails, Undo puts the earlier
 * files back. Parameters are read again at the end, because the running program still holds the
 * old ones.
 */
#include "app/commands/Commands.h"
#include "app/commands/ProfileArchive.h"
#include "app/core/Globals.h"
#include "core/Checksum.h"
#include "core/Files.h"
#include "core/ReplaceFile.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"

namespace
{
// Looked up in the archive without regard to case, but written under exactly this name.
constexpr const char* settingsEntry = "Settings.settings";
constexpr juce::int64 mostBytes = 1 << 30; // of all that is unpacked; a small archive can hold any number of zeros

bool replace (const juce::File& file, const juce::MemoryBlock& content)
{
    // An entry may belong in a folder that doesn't exist yet.
    return file.getParentDirectory().createDirectory() &&
           replaceFile (file.getFullPathName().toStdString(), {static_cast<const char*> (content.getData()), content.getSize()});
}

// The checksums of an archive's entries, which the toolkit does not look at, in their order.
std::vector<uint32_t> readChecksums (const juce::File& file)
{
    juce::MemoryBlock archive;
    file.loadFileAsData (archive);
    const auto* bytes = static_cast<const char*> (archive.getData());
    // Zip numbers have the lowest byte first: the bytes 34 12 in hex give 0x1234. Bytes beyond the
    // end count as zero, so a cut-off archive gives wrong numbers but no access outside the block.
    const auto number = [&] (size_t place, int size)
    {
        uint32_t value = 0;
        for (int i = 0; i < size && place + size_t (i) < archive.getSize(); ++i)
            value |= uint32_t (uint8_t (bytes[place + size_t (i)])) << (8 * i);
        return value;
    };

    std::vector<uint32_t> checksums;
    // The record that ends a zip stands behind all entries, so the search runs from the back.
    const auto end = std::string_view (bytes, archive.getSize()).rfind ("PK\5\6");
    if (end == std::string_view::npos)
        return checksums;
    // The end record holds the start of the directory at offset 16 and the number of entries at
    // offset 10.
    size_t place = number (end + 16, 4);
    // Stops early where the directory's signature is missing. The list may then be shorter than
    // the archive, and Import takes entries without a checksum as damaged.
    for (auto count = number (end + 10, 2); count > 0 && number (place, 4) == 0x02014b50; --count)
    {
        checksums.push_back (number (place + 16, 4));
        // A directory entry has 46 fixed bytes, then the name, the extra field and the comment,
        // whose lengths stand at 28, 30 and 32. With a name of 17 bytes and nothing else, the next
        // one starts 63 bytes on.
        place += 46 + number (place + 28, 2) + number (place + 30, 2) + number (place + 32, 2);
    }
    return checksums;
}

// What an archive brings into the profile: everything is read and checked before the first file is touched, and the files of
// before come back when one can't be written.
class Import
{
public:
    Import (const juce::File& file, const juce::File& profileFolder) : folder (profileFolder)
    {
        juce::ZipFile archive (file);
        // Both follow the order of the archive's directory, so entry i belongs to checksum i.
        const auto checksums = readChecksums (file);
        const int settings = archive.getIndexOfFileName (settingsEntry, true);
        juce::int64 room = mostBytes;
        for (int i = 0; i < archive.getNumEntries(); ++i)
        {
            const auto& entry = *archive.getEntry (i);
            // Backslashes become slashes before IsWanted looks at the name, or it would miss
            // folders written the other way.
            const auto name = i == settings ? juce::String (settingsEntry)
                                            : juceStringFromStdString (entry.filename.toStdString()).replaceCharacter ('\\', '/');
            if (! IsWanted (entry, name))
                continue;
            // The limit is for the sum: after 600,000,000 bytes, 473,741,824 are left, so a second
            // entry of that size ends the import before it is unpacked.
            room -= entry.uncompressedSize;
            tooLarge = room < 0;
            if (tooLarge)
                return;
            Item item{folder.getChildFile (name), {}, {}, false};
            const std::unique_ptr<juce::InputStream> stream (archive.createStreamForEntry (i));
            // Asks for one byte more than the stated size, so an entry that holds more shows up as
            // a mismatch without being unpacked in full.
            if (stream != nullptr)
                stream->readIntoMemoryBlock (item.content, ssize_t (entry.uncompressedSize + 1)); // whatever else it holds
            const auto size = item.content.getSize();
            // The index is checked before the checksum is fetched. The settings must also load
            // into a temporary object, since an intact entry may still hold no valid settings.
            const bool readable =
                stream != nullptr && juce::int64 (size) == entry.uncompressedSize && size_t (i) < checksums.size() &&
                crc32 (static_cast<const uint8_t*> (item.content.getData()), uint32_t (size)) == checksums[size_t (i)] &&
                (i != settings || SettingsUtilsCls().LoadText (item.content.toString()));
            hasSettings = hasSettings || (readable && i == settings);
            if (readable)
                items.push_back (std::move (item));
            else
                damaged.add (name);
        }
    }

    bool HasSettings() const { return hasSettings; }
    bool IsTooLarge() const { return tooLarge; }
    const juce::StringArray& GetDamaged() const { return damaged; }
    bool Holds (const juce::File& file) const
    {
        return std::any_of (items.begin(), items.end(), [&] (const Item& item) { return item.file == file; });
    }

    bool Write()
    {
        for (auto& item : items)
        {
            item.existed = item.file.existsAsFile();
            // The old content is read before the file is replaced. If that fails, the file is left
            // alone, as Undo could not bring it back.
            if ((item.existed && ! item.file.loadFileAsData (item.before)) || ! replace (item.file, item.content))
            {
                failed = item.file.getFullPathName();
                Undo();
                return false;
            }
            // Counts finished files only, so Undo leaves out the one that failed.
            ++written;
        }
        return true;
    }

    void Undo()
    {
        // Goes backwards, so a file that the archive holds twice ends with its first content, not
        // with that of the earlier entry. The count reaches zero, so a second call does nothing.
        for (; written > 0; --written)
        {
            const auto& item = items[written - 1];
            // A file that was not there before is deleted. One that can't be restored doesn't keep
            // the others from coming back.
            const bool back = item.existed ? replace (item.file, item.before) : item.file.deleteFile();
            juce::ignoreUnused (back);
        }
    }

    const juce::String& GetFailed() const { return failed; }

private:
    struct Item
    {
        juce::File file;
        juce::MemoryBlock content, before;
        bool existed;
    };

    // Nothing leaves the folder, and reports stay where they are.
    bool IsWanted (const juce::ZipFile::ZipEntry& entry, const juce::String& name) const
    {
        // A part of two dots is refused wherever it stands, even in a/../b, which would stay
        // inside the folder.
        return ! entry.isSymbolicLink && ! name.endsWithChar ('/') && ! name.startsWith ("Data/") &&
               ! juce::StringArray::fromTokens (name, "/", "").contains ("..") && fileInside (folder, name) != juce::File();
    }

    const juce::File folder;
    std::vector<Item> items;
    // How many items, counted from the front, are on the disk.
    size_t written = 0;
    bool hasSettings = false, tooLarge = false;
    juce::StringArray damaged;
    juce::String failed;
};

bool refuse (const juce::String& reason)
{
    Globals().PostWarning (reason);
    return false;
}
}

bool CommandsCls::file_ProfileImportDialog()
{
    const auto file = askForArchive (*this, false);
    // The questions come only after a file has been chosen, and a refusal ends the command before
    // anything is read.
    return file != juce::File() && MayReplaceSettings() && MayLoseProgram() && file_ProfileImport (file);
}

bool CommandsCls::file_ProfileImport (const juce::File& file)
{
    if (IsControllerRunning() || threadHandler.GetThreadCount() != 0)
        return refuse (Translate ("The profile can't be imported while the machine works or a file is loaded."));
    auto& globals = Globals();
    Import import (file, globals.GetProfileFolder());
    if (import.IsTooLarge())
        return refuse (Translate ("This profile is too large:") + "\n" + file.getFullPathName());
    if (! import.HasSettings())
        return refuse (Translate ("This file holds no readable profile:") + "\n" + file.getFullPathName());
    auto& state = globals.program->state;
    if (! state.SaveChangedTables()) // now, not over the tables of the archive
        return false;
    SettingsUtilsCls own; // the archive may name the controller of another machine, which nobody here watches
    // Has to be loaded before Write, which replaces this very file.
    own.Load (globals.GetSettingsFile());
    if (! import.Write())
        return refuse (Translate ("Error saving file.") + "\n" + import.GetFailed());

    // Read again because the files have changed, and once more after Undo has changed them back.
    ReadKeyFile();
    if (! ApplySettingsFile (globals.GetSettingsFile(), false, &own))
    {
        import.Undo();
        ReadKeyFile();
        return refuse (Translate ("The profile could not be imported."));
    }
    // Otherwise the next run saves the old ones over them.
    if (const auto parameters = globals.GetProfileFolder().getChildFile ("Parameters.txt"); import.Holds (parameters))
    {
        // Reading the parameters overwrites the state, so the earlier values are kept for the
        // comparison below.
        const ModalValues before = state;
        state.ReadParameterFile (toWide (parameters.getFullPathName()));
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        // With tool 3 before and 5 in the file, the values of tool 3 come back; if the tool was 0
        // before, those of the file stay.
        if (before.currentTool != 0 && before.currentTool != state.currentTool) // it is still in the spindle
            state.Take<ToolValues> (before);
        // Comes after the tool values are settled, so that it works with the right ones.
        state.MachineToWork();
    }
    if (! import.GetDamaged().isEmpty())
        globals.PostWarning (Translate ("These files of the profile are damaged and were not imported:") + "\n" +
                             import.GetDamaged().joinIntoString ("\n"));
    return true;
}
