/*
 * Packs the profile folder, the loaded program's text and reports on the running application into
 * one zip file. file_ProfileExport saves settings and tables, collects what only the application
 * knows and starts a worker that runs writeArchive. There the builder first gathers its entries
 * and then writes them through ArchiveStream, which reports progress to the thread handler and
 * learns from it whether to go on. The target is committed only after the whole archive has been
 * written.
 */
#include "app/commands/ProfileArchive.h"

#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/core/Globals.h"
#include "app/core/SystemReport.h"
#include "core/Axis.h"
#include "core/Files.h"
#include "core/ReplaceFile.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"

#include <map>

namespace
{
// The strongest level of zip's range from 0 to 9.
constexpr int compression = 9;

// A text that is no file of the profile, with the path it gets inside the archive.
struct Entry
{
    juce::String name, text;
};

juce::String number (double value)
{
    // Fixed at eight decimals: 1.5 becomes 1.50000000.
    return juce::String (value, 8);
}

juce::String parameterText (const Interpreter::ModalStateCls& state)
{
    // Sorts by name, so the order of the lines doesn't depend on how the table stores its values.
    std::map<std::string, juce::String> values;
    auto place = state.namedValues.First();
    const Kestrovan::NameValueCls::Entry* entry = nullptr;
    // Next moves on and fills in the name until it returns false. Unnamed entries are skipped, as
    // their line could not be told from others.
    for (std::string name; state.namedValues.Next (place, entry, name);)
        if (! name.empty())
            values[name] = number (state.namedValues.GetValue (name, true, true, -1));

    juce::MemoryOutputStream text;
    for (const auto& [name, value] : values)
        text << juceStringFromStdString (name) << "\t" << value << "\n";
    return text.toUTF8();
}

juce::String transformText (const Interpreter::TransformCls& transform)
{
    juce::String forward (";MatrixFor\n"), inverse ("\n;MatrixInv\n");
    // Writes one element a line, row by row, with 16 lines for each matrix: the seventh holds row
    // 1, column 2, counted from 0.
    for (int row = 0; row < 4; ++row)
    {
        for (int column = 0; column < 4; ++column)
        {
            forward << number (transform.GetElement (row, column)) << "\n";
            inverse << number (transform.GetInverseElement (row, column)) << "\n";
        }
    }
    return forward + inverse;
}

juce::String warpText (const Interpreter::WarpPointsCls& points)
{
    juce::String text (";Warp\n");
    for (int i = 0; i < points.GetCount(); ++i)
    {
        const auto point = points.GetPoint (i);
        juce::StringArray groups;
        // A point takes one line with nine groups, each an axis letter with its number directly
        // behind it.
        for (unsigned axis = 0; axis < 9; ++axis)
            groups.add (juce::String::charToString (juce::juce_wchar (axisLetters[axis])) + number (point[axis]));
        text << groups.joinIntoString (" ") << "\n";
    }
    return text;
}

template <typename... Printer>
juce::String reportText (Printer... print)
{
    // The printers append to the same list one after the other, in the order of the arguments.
    juce::StringArray lines;
    (print (lines), ...);
    return lines.joinIntoString ("\n") + "\n";
}

// What only the running application knows.
std::vector<Entry> describeApplication()
{
    const auto& state = Globals().program->state;
    Interpreter::TransformCls transform;
    Interpreter::WarpPointsCls warpPoints;
    {
        // Both are copied under one lock, so that trans.txt and warp.txt describe the same moment.
        // The copies are turned into text after the lock is released.
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        transform = state.transform;
        warpPoints = state.warpPoints;
    }
    return {{"Data/params.txt", parameterText (state)},
            {"Data/trans.txt", transformText (transform)},
            {"Data/warp.txt", warpText (warpPoints)},
            {"Data/log_system.txt", reportText (PrintInfoSystem)},
            {"Data/log_device.txt", reportText (PrintInfoController)}};
}

// Archives are sent to others: the password, though only a hash, stays here. The file may be a damaged one that was kept.
juce::String withoutPassword (const juce::String& settings)
{
    const juce::String tag ("<password>");
    const auto begin = settings.indexOf (tag);
    if (begin < 0)
        return settings;
    // Keeps the text up to the end of the opening tag and then goes on at the next angle bracket,
    // so the element stays but is empty. If a cut-off file has no such bracket, everything behind
    // the tag is dropped.
    const auto hash = begin + tag.length(), end = settings.indexOf (hash, "<");
    return settings.substring (0, hash) + (end < 0 ? juce::String() : settings.substring (end));
}

void addText (juce::ZipFile::Builder& archive, const juce::String& name, const juce::String& text, juce::Time time)
{
    // The stream must keep its own copy, which the true asks for: the builder reads its entries
    // only in writeToStream, when the text may be gone.
    archive.addEntry (new juce::MemoryInputStream (text.toRawUTF8(), text.getNumBytesAsUTF8(), true), compression, name, time);
}

// Gives the files that are left out.
juce::StringArray addProfile (juce::ZipFile::Builder& archive, const juce::File& folder, const juce::File& target)
{
    juce::StringArray leftOut;
    Kestrovan::StringList paths;
    listFilesRecursive (paths, folder.getFullPathName().toStdString(), {}, {});
    for (size_t i = 0; i < paths.GetCount(); ++i)
    {
        const juce::File file (juceStringFromStdString (paths.GetRef (i)));
        const auto name = file.getRelativePathFrom (folder);
        // The target may lie in the profile folder, and an archive must not take itself in.
        if (file == target)
            continue;
        if (! file.existsAsFile())
            leftOut.add (name); // the name on the disk is no valid text
        else if (file.hasFileExtension (".settings"))
            addText (archive, name, withoutPassword (loadText (file)), file.getLastModificationTime());
        else
            archive.addFile (file, compression, name);
    }
    return leftOut;
}

// Tells how far the archive is, and ends it when it isn't wanted any more.
class ArchiveStream : public juce::OutputStream
{
public:
    ArchiveStream (FileReplacement& file, Kestrovan::ThreadHandler& handler) : file (file), handler (handler) {}

    void flush() override {}
    // The archive is written from front to back, without going back to an earlier place.
    bool setPosition (juce::int64) override { return false; }
    juce::int64 getPosition() override { return position; }
    bool write (const void* data, size_t size) override
    {
        file.Write ({static_cast<const char*> (data), size});
        position += juce::int64 (size);
        // Once the handler has refused, wanted stays false and it isn't asked again. writeArchive
        // checks wanted at the end, so a stopped archive is not committed.
        wanted = wanted && handler.ThreadProgress (std::this_thread::get_id(), progress);
        return wanted;
    }

    // Filled by the builder, through the pointer given to writeToStream, and passed on by write.
    double progress = 0.0;
    bool wanted = true;

private:
    FileReplacement& file;
    Kestrovan::ThreadHandler& handler;
    // Must count every byte, since the builder takes the offsets in the zip's directory from it.
    juce::int64 position = 0;
};

bool writeArchive (const juce::File& target, const juce::File& profile, const std::vector<Entry>& texts,
                   Kestrovan::ThreadHandler& handler, juce::StringArray& leftOut)
{
    juce::ZipFile::Builder archive;
    leftOut = addProfile (archive, profile, target);

    auto& lines = Globals().program->lines;
    const juce::String program (lines.GetName().c_str());
    // Only a name that is a full path to an existing file can be packed as a source; the text
    // itself goes into gcode.txt in either case.
    if (juce::File::isAbsolutePath (program) && juce::File (program).existsAsFile())
        archive.addFile (juce::File (program), compression, "Data/Src/" + juce::File (program).getFileName());
    // The entry reads from the present position on, so without this it could lack the beginning.
    lines.Seek (0);
    archive.addEntry (new ZipInputStream (&lines), compression, "Data/gcode.txt", juce::Time::getCurrentTime());
    for (const auto& [name, text] : texts)
        addText (archive, name, text, juce::Time::getCurrentTime());
    // Made here in the worker, not in describeApplication; the lambda puts an empty line between
    // the two reports.
    const auto devices = reportText (
        PrintInfoUsb, [] (juce::StringArray& lines) { lines.add ({}); }, PrintInfoHid);
    addText (archive, "Data/log_usb.txt", devices, juce::Time::getCurrentTime());

    FileReplacement file (target.getFullPathName().toStdString());
    ArchiveStream stream (file, handler);
    // The order matters: Commit is reached only if the builder succeeded and the work was not
    // stopped.
    return archive.writeToStream (stream, &stream.progress) && stream.wanted && file.Commit();
}
}

int ZipInputStream::read (void* buffer, int size)
{
    if (source == nullptr || size <= 0)
        return 0;
    const auto count = source->Read (static_cast<char*> (buffer), static_cast<unsigned long> (size));
    // A read that gives nothing marks the end, even if the source itself doesn't report it.
    ended = count == 0;
    return int (count);
}

bool ZipInputStream::setPosition (juce::int64 position)
{
    // After a move there may be text to read again.
    ended = false;
    return source != nullptr && position >= 0 && source->Seek (static_cast<unsigned long> (position));
}

juce::File askForArchive (CommandsCls& commands, bool save)
{
    juce::String extension, filter;
    const auto path = commands.ShowFileDialog (FileZip, juce::File::getSpecialLocation (juce::File::userHomeDirectory), save,
                                               extension, filter);
    return path.isNotEmpty() ? juce::File (path) : juce::File();
}

bool CommandsCls::file_ProfileExportDialog()
{
    const auto file = askForArchive (*this, true);
    return file != juce::File() && file_ProfileExport (file);
}

bool CommandsCls::file_ProfileExport (const juce::File& file)
{
    if (threadHandler.GetThreadCount() != 0)
        return false;
    // The files of before hold what was true at the start.
    Globals().SaveSettings();
    Globals().program->SaveTables();

    Globals().SetLock (true);
    // The captures are evaluated before the worker starts, so the folder and the texts show the
    // state at this moment, taken on the calling thread.
    const bool started = Kestrovan::StartWorker (
        &threadHandler, nullptr, "Zip",
        [this, file, profile = Globals().GetProfileFolder(), texts = describeApplication()]
        {
            juce::StringArray leftOut;
            if (! writeArchive (file, profile, texts, threadHandler, leftOut))
                Globals().PostWarning (Translate ("Error saving file."));
            else if (! leftOut.isEmpty())
                Globals().PostWarning (Translate ("The archive lacks these files. Give them names without special letters:") +
                                       "\n\n" + leftOut.joinIntoString ("\n"));
            // The result is 0 after a failure too; the operator learns of it through the warning.
            return 0;
        });
    // No worker runs, so the lock set above has to be taken back here.
    if (! started)
        Globals().SetLock (false);
    return started;
}
