/*
 * Loads a profile's tool table, coordinate systems and parameter file, and turns them back into
 * text for saving. A file stays bound, so that a save may replace it, when it was read whole or
 * doesn't exist yet; a damaged one stays bound only once a copy was kept. Saving goes through
 * MakeContent, which builds the text as of a given point of the program, and then through the
 * files object that writes it. The lock guards the values, while messages to the operator are sent
 * outside the guards taken here.
 */
#include "core/Files.h"
#include "core/NumberText.h"
#include "core/ReplaceFile.h"
#include "core/StringUtils.h"
#include "core/TextConvert.h"
#include "interpreter/state/ModalState.h"
#include "interpreter/state/StateServices.h"
#include "interpreter/state/SystemParameters.h"
#include "interpreter/state/TextFile.h"

// What the state keeps in the profile folder.

namespace Interpreter
{

using Guard = std::lock_guard<StateLock>;

// The numbers for work offset, homes and tool offset are the first of a run with one number per
// axis: axis 2 of the work offset is 122. The writer and hasLineOfItsOwn both count on these runs.
static constexpr int workOffsetNumber = 120, home1Number = 188, home2Number = 197, coordSysNumber = 163;
static constexpr int selectedToolNumber = 65, currentToolNumber = 66, toolOffsetOnNumber = 68, toolOffsetNumber = 69;

// Empty text is dropped here, so callers can pass on the result of a check without testing it
// first.
void ModalStateCls::TellOperator (const std::string& text) const
{
    if (services != nullptr && ! text.empty())
        services->TellOperator (text);
}

namespace
{

/** Whether the file was cut off, because a whole one ends with a line end. The last number of such a file may lack digits. */
bool endsInsideLine (const std::string& path)
{
    FILE* file = openFile (path, "r");
    if (file == nullptr)
        return false;
    // Stepping back one byte fails in an empty file, which therefore doesn't count as cut off. A
    // file that ends in "12.5" without a line end does.
    const bool inside = fseek (file, -1, SEEK_END) == 0 && fgetc (file) != '\n';
    fclose (file);
    return inside;
}

/**
    After a file was read: what the operator must know; empty when all went well. Lines that were not understood stay in a copy,
    because the next save loses them. Without one the file is not bound any more, which keeps it from being saved over.
*/
std::string checkRead (const std::wstring& path, bool& bound, const std::string& skippedLines)
{
    // On entry bound says whether the file could be read or is missing; on return, whether it may
    // be saved over. A whole file without skipped lines leaves early with its binding as it was.
    const std::string file = wideToUtf8 (path);
    const bool cut = bound && endsInsideLine (file);
    if (bound && ! cut && skippedLines.empty())
        return {};
    const std::string copy = bound ? keepUnreadableFile (file) : std::string();
    // The path of the copy decides: when no copy could be made it is empty, and the binding goes
    // with it.
    bound = ! copy.empty();
    if (! bound)
        return file + " can't be read, and is not going to be saved over.";
    return file + (cut ? " ends in the middle of a line, as if it had been cut off." : " holds lines that were not understood.") +
           " It was kept as: " + copy + "\n\n" + skippedLines;
}

// Clears the table, reads it and returns the message for the operator. The table's own file name
// is the binding: Load sets it, and it is taken away again when checkRead finds that the file must
// not be replaced.
template <typename Table>
std::string loadTable (Table& table, const std::wstring& path)
{
    std::string skipped;
    table.Clear();
    table.Load (path, &skipped);
    bool bound = table.HasFileName();
    auto message = checkRead (path, bound, skipped);
    if (! bound)
        table.SetFileName ({});
    return message;
}

} // namespace

void ModalStateCls::LoadTables (const std::wstring& profileFolder)
{
    // This has to come before the tables are cleared, while they still carry the names of the
    // files they came from.
    SaveChangedTables();

    const std::wstring coordSysPath = profileFolder + L"/CoordinateSystem.txt", toolPath = profileFolder + L"/ToolTable.txt";
    std::string messages[2];
    bool first = false;
    {
        const Guard guard (lock);
        first = profileFolder != loadedFolder;
        // What could not be saved is newer than the file.
        const bool keepCoordSystems = ! first && IsUnsaved (StateFiles::CoordSystems);
        // Still unsaved after the attempt above means that saving failed. On a reload of the same
        // folder such a table stays in memory and its file isn't read; with another folder it is
        // given up.
        const bool keepTools = ! first && IsUnsaved (StateFiles::Tools);
        Reset (first, first && ! loadedFolder.empty(), true); // nothing of another profile stays
        loadedFolder = profileFolder;
        ClearNumbers();

        coordSysTableChanged = keepCoordSystems;
        if (! keepCoordSystems)
            messages[0] = loadTable (coordSysTable, coordSysPath);
        toolTableChanged = keepTools;
        if (! keepTools)
            messages[1] = loadTable (toolTable, toolPath);
    }
    // The messages were collected under the lock and are told only after it was given back.
    for (const std::string& message : messages)
        TellOperator (message);

    // The names must be registered before the parameter file is read, because its lines are stored
    // by name.
    RegisterSystemParameters();
    if (first)
    {
        SetValue (coordSysNumber, 0, true, coordSys); // with its offset; the file may not name any
        // The parameters are read only when the folder changes. A reload of the same profile keeps
        // the values in memory.
        ReadParameterFile (profileFolder + L"/Parameters.txt");
    }
    UpdateFromMachine();
}

// Nothing is saved here: changes that are still pending are lost, so save them first. With the
// folder forgotten, the next LoadTables treats a profile as new and reads its parameters too.
void ModalStateCls::UnloadTables()
{
    const Guard guard (lock);
    toolTable.Clear();
    coordSysTable.Clear();
    toolTableChanged = coordSysTableChanged = false;
    namedValues.Clear();
    shapes.Clear();
    loadedFolder.clear();
    parameterFileName.clear();
}

bool ModalStateCls::IsUnsaved (StateFiles::Kind kind) const
{
    // Parameters have no flag for changes, so a bound parameter file always counts as unsaved.
    return files->IsDue (kind) || (kind == StateFiles::Tools          ? toolTableChanged
                                   : kind == StateFiles::CoordSystems ? coordSysTableChanged
                                                                      : HasParameterFile());
}

/** Entries of the tables that were written later are left out: the machine has not come to their lines yet. */
StateFiles::Content ModalStateCls::MakeContent (StateFiles::Kind kind, const ModalValues& reached)
{
    if (kind == StateFiles::Parameters)
    {
        auto content = files->Make (kind, parameterFileName, {}); // before the values are read: later ones are newer
        content.text = MakeParameterText (reached);
        return content;
    }

    const Guard guard (lock);
    // A scratch state takes copies of both tables, so that later entries can be taken back without
    // touching the live ones.
    ModalStateCls then;
    then.toolTable.CopyFrom (toolTable);
    then.coordSysTable.CopyFrom (coordSysTable);
    int count = entriesWritten;
    // Steps back from the newest entry. With 7 entries written and 5 reached, the last two are
    // undone, the newer one first; in that order a record that was written twice ends with its
    // oldest value.
    for (auto kept = keptEntries.rbegin(); count > reached.entriesWritten && kept != keptEntries.rend(); ++kept, --count)
        (*kept) (then);
    const bool isAhead = entriesWritten > reached.entriesWritten;
    if (kind == StateFiles::Tools)
    {
        // The table stays marked as changed while it holds entries that this text leaves out;
        // otherwise they would never be due for a save.
        toolTableChanged = toolTableChanged && isAhead;
        // The name comes from the live table, because CopyFrom takes over the records only.
        return files->Make (kind, toolTable.GetFileName(), then.toolTable.GetText());
    }
    coordSysTableChanged = coordSysTableChanged && isAhead;
    return files->Make (kind, coordSysTable.GetFileName(), then.coordSysTable.GetText());
}

bool ModalStateCls::Save (StateFiles::Kind kind)
{
    const StateLock::Released released (lock);
    // The state itself serves as the point reached, so no entry is ahead of it: the whole table is
    // written and its mark is cleared.
    const bool saved = files->Write (MakeContent (kind, *this));
    TellUnsaved();
    return saved;
}

void ModalStateCls::TellUnsaved() const
{
    for (const std::string& error : files->TakeErrors())
        TellOperator (error);
}

bool ModalStateCls::SaveToolTable()
{
    return Save (StateFiles::Tools);
}

bool ModalStateCls::SaveCoordSysTable()
{
    return Save (StateFiles::CoordSystems);
}

bool ModalStateCls::WriteParameterFile()
{
    return Save (StateFiles::Parameters);
}

bool ModalStateCls::SaveTables()
{
    // All three are saved before the results are combined, so one failure doesn't keep the others
    // from being written.
    const bool coordSystems = SaveCoordSysTable(), tools = SaveToolTable(), parameters = WriteParameterFile();
    return coordSystems && tools && parameters;
}

// A table without changes counts as a success. Parameters are not part of this.
bool ModalStateCls::SaveChangedTables()
{
    const bool tools = ! IsUnsaved (StateFiles::Tools) || SaveToolTable();
    const bool coordSystems = ! IsUnsaved (StateFiles::CoordSystems) || SaveCoordSysTable();
    return tools && coordSystems;
}

// The texts are made now, and the returned function only writes them. It holds the contents and
// its own copy of the files handle but not the state, so later changes to the state don't alter
// what it writes. It reports no errors to the operator; TellUnsaved does that.
std::function<void()> ModalStateCls::MakeSave (const ModalValues& reached)
{
    std::vector<StateFiles::Content> contents;
    for (const auto kind : {StateFiles::Tools, StateFiles::CoordSystems, StateFiles::Parameters})
        if (IsUnsaved (kind))
            contents.push_back (MakeContent (kind, reached));
    return [files = files, contents = std::move (contents)]
    {
        for (const auto& content : contents)
            files->Write (content);
    };
}

// ---- The parameter file: the selected coordinate system, offsets, homes, the tool, then the user's own names ----

namespace
{

// These numbers get their lines from MakeParameterText directly. Without this test they would
// appear a second time among the user's own names.
bool hasLineOfItsOwn (int number)
{
    return number == coordSysNumber || (number >= selectedToolNumber && number < toolOffsetNumber + axisCount) ||
           (number >= workOffsetNumber && number < workOffsetNumber + axisCount) ||
           (number >= home1Number && number < home2Number + axisCount);
}

void addAxes (std::string& content, int firstNumber, const POSITION& values)
{
    // An axis without a finite value gets no line, but a zero is written, unlike in addTool.
    for (int axis = 0; axis < axisCount; ++axis)
        if (std::isfinite (values.values[axis]))
            content += std::string (findSystemParameter (firstNumber + axis)->name) + " " +
                       TextFile::numberText (values.values[axis]) + "\n";
    content += "\n";
}

/** The part's zero was set with this tool's length: without it the next program cuts at another height. */
void addTool (std::string& content, const ModalValues& values)
{
    const auto add = [&] (int number, double value)
    {
        // Zeros are left out. For the current tool and its offset the reader starts from the
        // defaults, so an absent line means none.
        if (std::isfinite (value) && value != 0.0)
            content += std::string (findSystemParameter (number)->name) + " " + TextFile::numberText (value) + "\n";
    };
    add (selectedToolNumber, values.selectedTool);
    // The name without a number is how the file says that the tool is unknown; ReadParameterFile
    // takes it that way. When the length belongs to another tool, that tool follows as a second
    // number: tool 5 with the length of tool 3 gives 5, then 3.
    if (values.toolUnknown)
        content += std::string (findSystemParameter (currentToolNumber)->name) + "\n"; // the tool isn't known
    else if (values.measuredTool != values.currentTool) // older versions read only the first number
        content += std::string (findSystemParameter (currentToolNumber)->name) + " " + TextFile::numberText (values.currentTool) +
                   " " + std::to_string (values.measuredTool) + "\n";
    else
        add (currentToolNumber, values.currentTool);
    // Older versions read only the first number.
    if (values.toolOffsetSign < 0 || values.toolOffsetTool >= 0)
        content += std::string (findSystemParameter (toolOffsetOnNumber)->name) + (values.toolOffsetOn ? " 1.0 " : " 0.0 ") +
                   std::to_string (values.toolOffsetSign) + " " + std::to_string (values.toolOffsetTool) + "\n";
    else
        add (toolOffsetOnNumber, values.toolOffsetOn);
    for (int axis = 0; axis < axisCount; ++axis)
        add (toolOffsetNumber + axis, values.toolOffset.values[axis]);
}

void readToolOffsetSource (const std::vector<std::string>& words, ModalValues& values)
{
    // The words are the name, the switch, the sign and the tool. A line that ends with "1.0 -1 12"
    // gives sign -1 and tool 12; a short or unreadable line leaves the defaults.
    double sign = 1.0, tool = -1.0;
    if (words.size() < 4 || ! tryParseDouble (words[2].c_str(), &sign) || ! tryParseDouble (words[3].c_str(), &tool))
        return;
    values.toolOffsetSign = sign < 0.0 ? -1 : 1;
    // The range is tested before the cast, because a double that doesn't fit an int has no defined
    // result. Anything outside it becomes -1, no tool.
    values.toolOffsetTool = tool >= 0.0 && tool < 1e9 ? (int) tool : -1;
}

} // namespace

// Returns 0 only when the file was opened and stays bound. A missing file gives -1 but is bound
// all the same, so the next save can create it.
int ModalStateCls::ReadParameterFile (const std::wstring& path)
{
    bool missing = false;
    FILE* file = TextFile::openForReading (path, missing);
    const bool opened = file != nullptr;
    bool bound = opened || missing, empty = opened;
    bool damaged = opened && endsInsideLine (wideToUtf8 (path));
    ModalValues left; // the defaults: a file without lines for the tool or its offset means that there is none
    if (opened)
    {
        const Guard guard (lock);
        currentTool = left.currentTool;
        toolOffsetOn = left.toolOffsetOn;
        toolOffset = left.toolOffset;
    }
    std::string line, skipped, measured;
    while (opened && TextFile::readLine (file, line))
    {
        empty = false;
        damaged = damaged || ! TextFile::isText (line);
        if (line.empty() || line[0] == ';')
            continue;
        std::string text = line;
        std::replace (text.begin(), text.end(), '\t', ' ');
        std::vector<std::string> words;
        splitString (text, ' ', words, true);
        if (words.empty())
            continue;
        double value = notSet;
        const bool hasValue = words.size() > 1 && tryParseDouble (words[1].c_str(), &value);
        // A name alone is understood and stands for a value that isn't set. A second word that is
        // no number puts the line among the skipped ones, and the name is still set, without a
        // value.
        if (words[0][0] != '_' || ! TextFile::isText (line) || (words.size() > 1 && ! hasValue))
            TextFile::addSkipped (&skipped, line);
        if (words[0][0] == '_' && TextFile::isText (line))
            namedValues.SetValue (words[0], true, true, -1, true, hasValue ? value : notSet, Kestrovan::NameValueCls::UnitNone,
                                  true);
        if (words[0] == findSystemParameter (currentToolNumber)->name)
        {
            const Guard guard (lock);
            toolUnknown = toolUnknown || ! hasValue;
            measured = words.size() > 2 ? words[2] : "";
        }
        if (words[0] == findSystemParameter (toolOffsetOnNumber)->name)
            readToolOffsetSource (words, left);
    }
    if (opened)
    {
        // The error state has to be asked for before the file is closed. A read error takes the
        // binding away.
        bound = ferror (file) == 0;
        fclose (file);
    }

    TellOperator (checkRead (path, bound, skipped));
    if (bound && empty)
        TellOperator (wideToUtf8 (path) + " is empty. Work offsets and home positions begin at zero!");
    const Guard guard (lock);
    // The work position depends on the offsets that were just read, so it is computed again.
    MachineToWork();
    toolUnknown = toolUnknown || damaged; // its number or length may be what the file has lost
    // A third word names the tool whose length is in use. Without one it is the current tool, and
    // -1 when the tool is unknown.
    measuredTool = toolUnknown ? -1 : measured.empty() ? currentTool : std::atoi (measured.c_str());
    if (opened)
    {
        toolOffsetSign = left.toolOffsetSign;
        toolOffsetTool = left.toolOffsetTool;
    }
    parameterFileName = bound ? path : std::wstring();
    return opened && bound ? 0 : -1;
}

std::string ModalStateCls::MakeParameterText (const ModalValues& reached) const
{
    // The lock is held only for the fixed lines. The walk over the names runs without it, because
    // a name may read from outside the state, which must not happen under the lock.
    const StateLock::Released released (lock);
    std::string content;
    {
        const Guard guard (lock);
        if (reached.coordSys >= 1 && reached.coordSys <= 999)
            content = "_coordsys " + std::to_string (reached.coordSys) + "\n";
        content += "\n";
        addAxes (content, workOffsetNumber, reached.workOffset);
        addAxes (content, home1Number, reached.home1);
        addAxes (content, home2Number, reached.home2);
        addTool (content, reached);
    }

    std::vector<std::string> own;
    const Kestrovan::NameValueCls::Entry* entry = nullptr;
    std::string name;
    for (auto cursor = namedValues.First(); namedValues.Next (cursor, entry, name);)
        if (entry->persistent && ! hasLineOfItsOwn (entry->bindingIndex))
        {
            // The user's own names are read as they are now, not as of the point reached. One
            // without a finite value is written as a bare name, which reads back as not set.
            const double value = namedValues.GetKeyValue (name, true, true, -1);
            own.push_back (name + " " + (std::isfinite (value) ? TextFile::numberText (value) : std::string()) + "\n");
        }
    // Sorting makes the order of the lines independent of the order of the walk.
    std::sort (own.begin(), own.end());
    for (const std::string& line : own)
        content += line;
    return content;
}

} // namespace Interpreter
