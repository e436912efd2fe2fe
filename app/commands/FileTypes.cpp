/*
 * Keeps one table of file kinds that serves both the file dialogs and the recognition of files by
 * extension. ShowFileDialog takes extension, filter and start folder from the row of the type,
 * asks through the replaceable function fileDialog while the lock is set, and then checks the
 * answer. An empty path means that no file was chosen. GetFileType searches the same table from
 * top to bottom, and the other two queries build on it.
 */
#include "app/commands/FileTypes.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/FileWorker.h"
#include "core/Files.h"
#include "core/Permission.h"

namespace
{
constexpr const char* allFiles = "|All Files|*";
constexpr const char* gcode = "*.nc;*.tap;*.cnc;*.iso;*.gcode;*.ncf;*.txt";
constexpr const char* gerber = "*.gbr;*.gbl;*.gtl;*.gko;*.grb;*.cmp;*.sol;*.plc;*.pls;*.stc;*.sts;*.smc;*.sms;*.ssc;*.sss";
constexpr const char* plots = "*.plt;*.plo;*.hg;*.hgl;*.hpg;*.hpgl;*.hpgl2";

// The filter is a chain of name and patterns, parted by bars. The extensions are parted by spaces
// and must be in lower case with their dot, as GetFileType compares them with a lower-case
// extension. An empty list keeps a kind out of the recognition.
struct FileKind
{
    FileTypeEnum type;
    const char* extension; // default of a save dialog
    bool lastFolder;       // opens where the last program was
    // No dialog shows it.
    juce::String filter;
    const char* extensions; // by which a file is recognised
};

// Built once, at the first call. The order counts: the first row stands in for a type without one,
// and the first row that lists an extension wins. G-code lists none, so ".nc" falls through to
// FileOfCaller.
const std::vector<FileKind>& fileKinds()
{
    // For example, "SVG Files" with "*.svg" becomes "SVG Files|*.svg|All Files|*".
    const auto kind = [] (const char* name, const char* patterns) { return juce::String (name) + "|" + patterns + allFiles; };
    // clang-format off
    static const std::vector<FileKind> kinds = {
        {FileAny, "", true,
         juce::String ("All Files|*|G-Code Files|") + gcode + "|DXF Files|*.dxf|PLT/HPGL Files|" + plots + "|SVG Files|*.svg|Gerber Files|" + gerber
             + "|NC Drill Files|*.ncd;*.nc;*.drl;*.drd|CSV Files|*.csv|Image Files|*.png;*.jpg",
         "*"},
        {FileGCode, ".nc", true, kind ("G-Code Files", "*.gcode;*.nc;*.tap;*.cnc;*.iso;*.ncf;*.txt"), ""},
        {FileDxf, ".dxf", true, kind ("DXF Files", "*.dxf"), ".dxf"},
        {FilePlot, ".plt", true, kind ("PLT/HPGL Files", plots), ".plt .plo .hg .hgl .hpg .hpgl .hpgl2"},
        {FileSvg, ".svg", false, kind ("SVG Files", "*.svg"), ".svg"},
        {FileGerber, ".gbr", true, kind ("Gerber Files", gerber),
         ".gbr .grb .gko .gm1 .gbo .gbs .gbp .gto .gts .gtp .top .bot .cmp .sol .plc .pls .stc .sts .smc .sms .ssc .sss .gbl .gtl"},
        {FileDrill, ".ncd", true, kind ("NC Drill Files", "*.ncd;*.nc;*.drl;*.drd;*.txt"), ".drl .drd .ncd"},
        {FileCsv, ".csv", true, kind ("CSV Files", "*.csv"), ".csv"},
        {FileImage, ".png", true, kind ("Image Files", "*.png;*.jpg"), ".png .jpg"},
        {FileMidi, ".mid", false, kind ("Midi Files", "*.mid"), ".mid .midi"},
        {FileStl, ".stl", false, kind ("STL Files", "*.stl"), ""},
        {FilePython, ".py", false, kind ("Python Files", "*.py"), ".py"},
        {FileText, ".txt", false, kind ("Text Files", "*.txt"), ""},
        {FileZip, ".zip", false, kind ("Zip Files", "*.zip"), ".zip"},
        {FilePoints, ".csv", false, kind ("Point Files", "*.csv;*.txt"), ""},
        {FileCoordinateSystems, ".txt", false, kind ("CoordinateSystems", "*.txt"), ""},
        {FileToolText, ".txt", false, kind ("ToolTable", "*.txt"), ""},
        {FileToolCsv, ".csv", false, kind ("ToolTable", "*.txt;*.csv|ToolTable CSV|*.csv"), ""},
        {FileToolAll, ".csv", false, kind ("ToolTable", "*.txt;*.csv;*.tsv|ToolTable CSV|*.csv|ToolTable TSV|*.tsv"), ""},
        {FileSettings, ".settings", false, kind ("Settings Files", "*.settings"), ".settings"}};
    return kinds;
}
// clang-format on

/** The profile's folder when the wanted ones are missing or don't answer, as on a computer that sleeps. */
juce::File startFolder (const juce::File& start, bool lastFolder)
{
    constexpr double patience = 500; // ms
    const auto profile = Globals().GetProfileFolder();
    // Shared with the worker, which may still be asking a slow drive after the wait is over. In
    // that case the result is not read, and the profile's folder is returned instead.
    const auto found = std::make_shared<juce::File> (profile);
    FileWorker asks;
    asks.Add (
        [=, last = juce::String (lastFolder ? Settings().fileLastOpen : L"")]
        {
            // An existing file "a/b.nc" gives the folder "a". If the start is no folder, the
            // parent of the last opened file is tried, provided the kind asks for it; if that
            // fails too, the profile's folder stays.
            auto folder = start.existsAsFile() ? start.getParentDirectory() : start;
            if (! folder.isDirectory() && last.isNotEmpty())
                folder = juce::File (last).getParentDirectory();
            if (folder.isDirectory())
                *found = folder;
        });
    return asks.Wait (patience) ? *found : profile;
}

bool mayReplace (const juce::File& file)
{
    // A file that doesn't exist needs no question.
    return ! file.existsAsFile() ||
           juce::AlertWindow::showOkCancelBox (juce::MessageBoxIconType::WarningIcon, Translate ("File already exists"),
                                               file.getFullPathName(), Translate ("Overwrite"), Translate ("Cancel"));
}
}

// Answers as if the operator had cancelled, until another function is assigned.
std::function<juce::File (const FileQuestion&)> fileDialog = [] (const FileQuestion&) { return juce::File(); };

juce::String CommandsCls::ShowFileDialog (FileTypeEnum type, const juce::File& start, bool save, juce::String& extension,
                                          juce::String& filter)
{
    const Permission::Scope newForEachPress;
    bool lastFolder = false;
    // For FileOfCaller, extension and filter are inputs and stay as they are; for other types they
    // are overwritten from the table.
    if (type != FileOfCaller)
    {
        const auto& kinds = fileKinds();
        auto kind = std::find_if (kinds.begin(), kinds.end(), [type] (const FileKind& k) { return k.type == type; });
        if (kind == kinds.end())
            kind = kinds.begin();
        extension = kind->extension;
        filter = kind->filter;
        lastFolder = kind->lastFolder;
    }

    // The lock is given back below only if this call returned true.
    const bool locked = Globals().SetLock (true);
    const auto folder = startFolder (start, lastFolder);
    // An archive begins without a name, a program and what is exported from it with that of the program.
    const bool proposes = save && type != FileZip;
    // With "part.nc" as start, G-code proposes "part.nc" and DXF "part.dxf". Other kinds propose
    // the bare extension, such as ".svg", for the operator to put a name before.
    auto name = extension;
    if (type == FileGCode && start != juce::File())
        name = start.getFileName();
    else if (type == FileDxf || type == FileCsv)
        name = start.getFileNameWithoutExtension() + extension;
    auto file = fileDialog ({Translate (save ? "Save" : "Open"), proposes ? folder.getChildFile (name) : folder, save});
    // This is also what comes back when the proposed bare extension is accepted without a name.
    if (save && file.getFileName() == extension) // a hidden file, which no dialog shows
        file = juce::File();
    // "part" becomes "part.nc" for G-code, while "part.v2" has a dot already and stays. The new
    // name may belong to an existing file, so that question has to be asked here.
    if (save && file != juce::File() && extension.isNotEmpty() && ! file.getFileName().containsChar ('.'))
    {
        // The dialog has asked about the name without the extension.
        file = file.getSiblingFile (file.getFileName() + extension);
        if (! mayReplace (file))
            file = juce::File();
    }
    if (locked)
        Globals().SetLock (false);
    if (! save && ! isRegularFile (file)) // a pipe gives its bytes when somebody writes them, perhaps never
        file = juce::File();
    return file.getFullPathName();
}

FileTypeEnum CommandsCls::GetFileType (const juce::String& extension)
{
    // ".PLT" is found as ".plt" and gives FilePlot. An empty or unlisted extension gives
    // FileOfCaller.
    const auto wanted = extension.toLowerCase();
    for (const auto& kind : fileKinds())
        if (wanted.isNotEmpty() && juce::StringArray::fromTokens (kind.extensions, " ", "").contains (wanted))
            return kind.type;
    return FileOfCaller;
}

FileTypeEnum CommandsCls::GetFileTypeOfFile (const juce::File& file)
{
    return GetFileType (file.getFileExtension());
}

bool CommandsCls::IsOpenableFile (const juce::File& file)
{
    // Shuts out FileSettings, the one type above 1000. FileOfCaller is 0, so a file with an
    // unknown extension counts as openable.
    return GetFileTypeOfFile (file) <= 1000;
}
